/*
 * Converts a template and its items to maps of column names and values, and back. Header and Item,
 * with the helpers they call, walk the columns once for both directions and hand each name and
 * value to a functor: TWriter puts the value in its map, TReader overwrites the value from one.
 * What a functor cannot take as it stands goes through a local that is offered and then assigned
 * back, whichever way the walk goes. The public functions at the end pick the functor and give it
 * a copy or a newly made object to walk.
 */
#include "printing/template/templatecolumns.h"

#include "platform/text/text1252.h"

#include <cmath>

// Stored codes, in the order of their enumerations.
static const QStringList TypeCodes = {"E", "C", "D", "P", "GT"};
// The writer uses the enumerator as an index and the reader turns the index it finds back into an
// enumerator. A code put in the middle of a list would therefore change the meaning of those after
// it in rows already stored.
static const QStringList ZoneCodes = {"CB", "TL", "CD", "DT", "SM", "RD", "RL"};
static const QStringList StateCodes = {"S", "N", "E"};
static const QStringList SizingCodes = {"N", "S", "A"};
static const QStringList ShapeCodes = {"C", "R", "LH", "LV", "ED", "TF"};
static const QStringList FillCodes = {"T", "S", "C", "CD", "DC", "DB", "H", "V"};
static const QStringList ContourCodes = {"T", "S", "TR", "TP", "PP", "P", "MI"};
static const QStringList ActionCodes = {"A", "B", "K", "L"};  // nothing, cut, drawer, both

// The kind must be one of the enumerators, as its number is the index: Ticket is 4 and gives GT.
// ListTemplates compares the same code with CIC_TIPO.
QString TemplateTypeCode(TTemplateKind kind)
{
    return TypeCodes[int(kind)];
}

// Sheet also builds column names from this code, so changing one renames columns as well as the
// value in CID_ZONA.
QString ZoneCode(TZone zone)
{
    return ZoneCodes[int(zone)];
}

namespace {

// Searched by value when writing and by name when reading. The numbers are red, green, blue
// without alpha, so the writer masks the alpha off before it compares.
constexpr std::pair<const char *, QRgb> NamedColors[] = {
    {"clBlack", 0x000000},  {"clMaroon", 0x800000},  {"clGreen", 0x008000}, {"clOlive", 0x808000},
    {"clNavy", 0x000080},   {"clPurple", 0x800080},  {"clTeal", 0x008080},  {"clGray", 0x808080},
    {"clSilver", 0xc0c0c0}, {"clRed", 0xff0000},     {"clLime", 0x00ff00},  {"clYellow", 0xffff00},
    {"clBlue", 0x0000ff},   {"clFuchsia", 0xff00ff}, {"clAqua", 0x00ffff},  {"clWhite", 0xffffff},
};

// Both directions are one list of columns (see Header and Item below), walked by a writer or by a reader.
class TWriter
{
public:
    // Starts empty, or with the defaults that ItemColumns puts in; a column that the walk offers
    // replaces its default.
    QVariantMap columns;

    void operator()(const QString &name, int value) { columns[name] = value; }
    // Rounds to hundredths, so 2.346 becomes 2.35. Adding 0.0 turns a negative zero, which
    // rounding gives for -0.001, into a plain one.
    void operator()(const QString &name, double value) { columns[name] = std::round(value * 100) / 100 + 0.0; }
    void operator()(const QString &name, bool value) { columns[name] = value ? "S" : "N"; }
    void operator()(const QString &name, const QString &value) { columns[name] = value; }
    void operator()(const QString &name, const QByteArray &value) { columns[name] = value; }
    void operator()(const QString &name, const QColor &value)
    {
        const auto named =
            std::ranges::find(NamedColors, value.rgb() & 0xffffff, &std::pair<const char *, QRgb>::second);
        // A colour without a name is written with blue first: red 0x12, green 0x34 and blue 0x56
        // give $00563412.
        columns[name] = named != std::end(NamedColors)
                            ? QString(named->first)
                            : QString::asprintf("$00%02X%02X%02X", value.blue(), value.green(), value.red());
    }
    // T may be an enumeration, a bool or a plain number, as long as it is an index into codes.
    // With the codes P and L, a landscape of false gives P and true gives L.
    template <typename T>
    void operator()(const QString &name, T value, const QStringList &codes)
    {
        columns[name] = codes[int(value)];
    }
};

// The value passed in is both the default and the target, so what the caller has constructed
// decides what stays when a column brings nothing. The map is held by reference and must outlive
// the reader; indexing it while const does not insert missing names.
class TReader
{
public:
    const QVariantMap &columns;

    void operator()(const QString &name, int &value) const { value = Has(name) ? columns[name].toInt() : value; }
    void operator()(const QString &name, double &value) const
    {
        // No paper is that large.
        constexpr double Longest = 5000;
        // A length beyond 5000 either way leaves the default, and so does a NaN, for which the
        // comparison is false.
        if (Has(name) && std::abs(columns[name].toDouble()) <= Longest)
            value = columns[name].toDouble();
    }
    // Once there is a value, anything but S counts as false; the default stays only for a missing
    // or null column.
    void operator()(const QString &name, bool &value) const { value = Has(name) ? Code(name) == "S" : value; }
    void operator()(const QString &name, QString &value) const { value = Has(name) ? columns[name].toString() : value; }
    // Unlike the other overloads this one also takes a missing or null column, as an empty array.
    // StoreTemplate relies on that when it writes empty contents as null.
    void operator()(const QString &name, QByteArray &value) const { value = columns[name].toByteArray(); }
    void operator()(const QString &name, QColor &value) const
    {
        const QString text = Code(name);
        if (text.startsWith('$')) {
            // The lowest byte holds the red, and that is the one qBlue takes: $00563412 gives
            // qBlue 0x12, qGreen 0x34 and qRed 0x56, which go to QColor as red, green and blue.
            const uint blueFirst = text.sliced(1).toUInt(nullptr, 16);
            value = QColor(qBlue(blueFirst), qGreen(blueFirst), qRed(blueFirst));
        }
        // A name that is not in the table leaves the value as it was. QColor ignores the alpha
        // bits of a QRgb, so these colours come out opaque.
        for (const auto &[colorName, rgb] : NamedColors) {
            if (text.compare(QLatin1String(colorName), Qt::CaseInsensitive) == 0)
                value = QColor(rgb);
        }
    }
    template <typename T>
    void operator()(const QString &name, T &value, const QStringList &codes) const
    {
        // An unknown code gives -1 and leaves the default, so no number outside the list reaches
        // the enumeration.
        if (const qsizetype index = codes.indexOf(Code(name)); index >= 0)
            value = T(index);
    }

private:
    bool Has(const QString &name) const { return !columns[name].isNull(); }
    // Trimmed so that a code padded with blanks still matches.
    QString Code(const QString &name) const { return columns[name].toString().trimmed(); }
};

// The edges are bits of one flag set, while each has a column of its own, so every edge passes
// through a bool. With the prefix CID_ the top edge is CID_MOLDURA_TOP.
void Sides(auto &column, const QString &prefix, Qt::Edges &sides)
{
    for (const auto &[name, edge] :
         {std::pair{"TOP", Qt::TopEdge}, {"ESQ", Qt::LeftEdge}, {"DIR", Qt::RightEdge}, {"FUN", Qt::BottomEdge}}) {
        bool drawn = sides.testFlag(edge);
        column(prefix + "MOLDURA_" + name, drawn);
        sides.setFlag(edge, drawn);
    }
}

void Frame(auto &column, const QString &prefix, TTemplateFrame &frame)
{
    Sides(column, prefix, frame.sides);
    column(prefix + "MOLDURA_COR", frame.color);
    column(prefix + "MOLDURA_ESP", frame.width);
}

// Tickets keep their settings in the three columns in which sheets have their paper.
void Output(auto &column, TTemplate &t)
{
    if (t.kind != TTemplateKind::Ticket) {
        column("CIC_ORIENTACAO", t.landscape, {"P", "L"});
        column("CIC_TPPAPEL", t.paper);
        column("CIC_SAIDA", t.outputBin);
        return;
    }
    // Packs two flags into an index of ActionCodes: the cutter is bit 0 and the drawer bit 1.
    // Drawer alone is 2 and gives K, both are 3 and give L; the masks below take them apart again.
    int actions = 2 * t.openDrawer + t.cutPaper;
    int mode = int(t.ticketMode);
    // An int rather than a bool, so that the column gets 1 or 0 and not S or N.
    int lineBreaks = t.lineBreaks;
    column("CIC_ORIENTACAO", actions, ActionCodes);
    column("CIC_TPPAPEL", mode);
    column("CIC_SAIDA", lineBreaks);
    t.openDrawer = actions & 2;
    t.cutPaper = actions & 1;
    // The stored number is checked before the cast; one outside the enumeration falls back to
    // Text.
    t.ticketMode = mode >= 0 && mode <= int(TTicketMode::Seiko) ? TTicketMode(mode) : TTicketMode::Text;
    t.lineBreaks = lineBreaks == 1;
}

void Sheet(auto &column, TTemplate &t)
{
    double left = t.margins.left(), top = t.margins.top(), right = t.margins.right(), bottom = t.margins.bottom();
    column("CIC_MARGEM_ESQ", left);
    column("CIC_MARGEM_TOP", top);
    column("CIC_MARGEM_DIR", right);
    column("CIC_MARGEM_FUN", bottom);
    t.margins = {left, top, right, bottom};
    column("CIC_NCOLS", t.columns);
    column("CIC_COLS_ESP", t.columnSpacing);
    Frame(column, "CIC_", t.frame);
    column("CIC_CB_INICIO", t.headerOnFirstPage);
    column("CIC_RD_INTERM", t.footerOnMiddlePages);
    column("CIC_RD_FIM", t.footerOnLastPage);
    // Each band has its own set of columns, named by its code: one with the code RD would have
    // CIC_RD_ALT, CIC_RD_COR and the frame columns that begin with CIC_RD_MOLDURA_.
    for (const TZone zone : BandZones) {
        const QString prefix = "CIC_" + ZoneCode(zone) + "_";
        column(prefix + "ALT", t.Zone(zone).height);
        column(prefix + "COR", t.Zone(zone).color);
        Frame(column, prefix, t.Zone(zone).frame);
    }
}

void Header(auto &column, TTemplate &t)
{
    // The column holds the group as text, which is also how ListTemplates looks for it.
    QString group = QString::number(t.group);
    int recomputed = t.codeRecomputed;
    column("CIC_ID", t.id);
    column("CIC_ID_EMPRESA", t.company);
    column("CIC_TIPO", t.kind, TypeCodes);
    column("CIC_SUBTIPO", t.subType);
    column("CIC_GRUPO", group);
    column("CIC_ORDEM", t.order);
    column("CIC_DESCRICAO", t.description);
    column("CIC_ACTIVO", t.state, StateCodes);
    column("CIC_EDITAVEL", t.editable);
    column("CIC_DOC_CHK", t.validationCode);
    column("CIC_DOC_CHK_CTRL", recomputed);
    column("CIC_IMPRESSORA", t.printer);
    column("CIC_COPIAS", t.copies);
    column("CIC_PREVER", t.preview, {"N", "S"});
    column("CIC_DOC_ENCAD", t.chained);
    t.group = group.toUInt();
    t.codeRecomputed = recomputed != 0;
    // Must come after CIC_TIPO has been offered: on reading, the kind decides what the three
    // output columns mean.
    Output(column, t);
    Sheet(column, t);
}

// Texts, pictures and shapes each have their own use for the columns of the font.
void Look(auto &column, TTemplateItem &item)
{
    // Item calls this last, so these tests see an item whose own columns have already been read.
    if (item.IsShape()) {
        column("CID_FONTE_N", item.shape, ShapeCodes);
        column("CID_FONTE_I", item.fill, FillCodes);
        column("CID_FONTE_S", item.contour, ContourCodes);
        column("CID_FONTE_TAM", item.lineWidth);
    } else if (item.IsPicture()) {
        column("CID_FONTE_N", item.stretch);
        column("CID_FONTE_I", item.center);
        column("CID_IMAGEM", item.picture);
    } else {
        // Text shares CID_IMAGEM with the pictures, as the bytes that ToAnsi makes. When writing,
        // the way back through FromAnsi touches only the copy that ItemColumns walks.
        QByteArray text = ToAnsi(item.text, '?');
        column("CID_FONTE", item.fontName);
        column("CID_FONTE_TAM", item.fontSize);
        column("CID_FONTE_N", item.bold);
        column("CID_FONTE_I", item.italic);
        column("CID_FONTE_S", item.underline);
        column("CID_FONTE_R", item.strikeOut);
        column("CID_IMAGEM", text);
        item.text = FromAnsi(text);
    }
    column("CID_FONTE_COR", item.color);
    column("CID_COR", item.background);
    Sides(column, "CID_", item.frame);
}

void Item(auto &column, TTemplateItem &item)
{
    static constexpr std::array Alignments = {Qt::AlignLeft, Qt::AlignHCenter, Qt::AlignRight};
    // An index into both Alignments and the codes L, C and R, so the two must keep the same order.
    // Right is tested before centre, and anything else counts as left.
    size_t alignment = item.alignment & Qt::AlignRight ? 2 : item.alignment & Qt::AlignHCenter ? 1 : 0;
    double left = item.box.left(), top = item.box.top(), width = item.box.width(), height = item.box.height();
    column("CID_ID", item.id);
    column("CID_TIPO", item.code);
    column("CID_ZONA", item.zone, ZoneCodes);
    column("CID_ACTIVO", item.active);
    column("CID_ORDEM", item.order);
    column("CID_ESQ", left);
    column("CID_TOP", top);
    column("CID_LARG", width);
    column("CID_ALT", height);
    column("CID_DESCRICAO", item.description);
    column("CID_CAMPO_ID", item.fieldId);
    column("CID_DIM_TST", item.characters);
    column("CID_TAM_AUTO", item.sizing, SizingCodes);
    column("CID_ALINHA", alignment, {"L", "C", "R"});
    // The box is stored as corner and size, not as two corners.
    item.box = {left, top, width, height};
    item.alignment = Alignments[alignment];
    Look(column, item);
}

}  // namespace

QVariantMap HeaderColumns(const TTemplate &from)
{
    TWriter writer;
    // The walk assigns to what it visits even when writing, so it gets a copy.
    TTemplate walked = from;
    Header(writer, walked);
    return writer.columns;
}

QVariantMap ItemColumns(const TTemplateItem &item)
{
    // Every item has all columns, whatever its kind makes of them.
    static const QVariantMap Unused = {{"CID_FONTE", ""},
                                       {"CID_FONTE_TAM", 0},
                                       {"CID_FONTE_S", "N"},
                                       {"CID_FONTE_R", "N"},
                                       {"CID_IMAGEM", QByteArray()}};
    // The walk replaces the defaults that the kind uses: a shape leaves only CID_FONTE,
    // CID_FONTE_R and CID_IMAGEM as they are here. LoadItems builds its SELECT from these keys, so
    // none may be missing.
    TWriter writer{Unused};
    TTemplateItem walked = item;
    Item(writer, walked);
    return writer.columns;
}

TTemplate TemplateFromColumns(const QVariantMap &columns)
{
    TReader reader{columns};
    TTemplate read;
    Header(reader, read);
    return read;
}

TTemplateItem ItemFromColumns(const QVariantMap &columns)
{
    TReader reader{columns};
    TTemplateItem read;
    Item(reader, read);
    return read;
}
