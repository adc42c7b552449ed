/*
 * Prints a list window through the one shared report, GrlImpres, as a table of its rows or as a
 * page of text about them. Both ways start from InitRep, let ApplyEditPrintFlags put the layout's
 * options on the bands, and end in ShowReport. For the table, Build sets what holds for any paper
 * and leaves widths, font and items to PlaceColumns, which runs before each printing. As rows
 * pass, the bands' callbacks feed m_totals and m_breakTexts, which the subtotal and summary texts
 * read. A height of zero on bDetalhe and bQuebraH means totals without rows.
 */
#include "screens/output/printedlist.h"

#include "frame/values/text.h"
#include "platform/forms/waitcursor.h"
#include "printing/preview/grlimpres.h"
#include "screens/list/grlconsulta.h"
#include "screens/list/grledicao.h"
#include "screens/list/listgrid.h"
#include "screens/list/listreader.h"
#include "screens/list/listtotals.h"

#include <QScopeGuard>

namespace {

// FitFont goes no lower than this; from here on Squeeze narrows the columns instead.
constexpr int LeastFont = 6;
constexpr double ColumnGap = 10;

// From a subtotal's rule to its text.
constexpr double UnderRule = 3;

// The options of a layout, by their place in EditPrintFlags.
enum class Option { Logo = 0, RowLines, Footer, DateTime, PageNumber, OnlyTotals, PageCount, Selection, PagePerGroup };

// One character for each option, '1' for on. Options past the end of a short string count as off:
// "101" turns on Logo and Footer, and nothing from DateTime on.
bool Has(const TGrlEdicao &list, Option option)
{
    return list.EditPrintFlags.size() > int(option) && list.EditPrintFlags[int(option)] == '1';
}

// Has to run after InitRep and before the band heights are read, because OnlyTotals is handed on
// to Build and PlaceColumns as a height of zero.
void ApplyEditPrintFlags(const TGrlEdicao &list)
{
    // With neither a picture nor a text to show, the title band keeps its usual layout even if the
    // option is on.
    if (Has(list, Option::Logo) && !(list.EditLogo.isNull() && list.EditHeaderText.isEmpty())) {
        // Titles and header text move right to clear the picture, or start at the edge when there
        // is none.
        const double left = list.EditLogo.isNull() ? 0 : 79;
        GrlImpres->bTitulo->height = 81;
        auto *header = GrlImpres->bTitulo->Add<TReportText>("qrEdLogoHeader1");
        header->text = list.EditHeaderText;
        const auto font = [](int size) { return QFont("Verdana", size, QFont::Bold); };
        int size = 15;
        // Shrinks the header text from 15 points until it fits beside the logo. At 7 it is taken
        // as it is, even if still too wide.
        while (size > 7 && TReportFont::Of(font(size)).Width(header->text) > GrlImpres->bTitulo->Width() - left)
            --size;
        header->font = font(size);
        header->autoSize = true;
        header->left = GrlImpres->qrTitulo->left = GrlImpres->qr2Titulo->left = left;
        GrlImpres->qrTitulo->top = 37;
        GrlImpres->qrTitulo->font = QFont("Verdana", 13, QFont::Bold);
        GrlImpres->qr2Titulo->top = 64;
        if (!list.EditLogo.isNull()) {
            auto *logo = GrlImpres->bTitulo->Add<TReportImage>("qrEdImg1");
            logo->image = list.EditLogo.toImage();
            logo->top = 5;
            logo->width = list.EditLogo.width();
            logo->height = list.EditLogo.height();
            logo->stretch = true;
        }
    }
    GrlImpres->bDetalhe->frame.bottom = Has(list, Option::RowLines);
    GrlImpres->bDetalhe->frame.color = QColor(0xb0b0b0);
    GrlImpres->bRodape->enabled = Has(list, Option::Footer);
    GrlImpres->qrDataHora->enabled = Has(list, Option::DateTime);
    GrlImpres->qrNumPag->enabled = Has(list, Option::PageNumber);
    if (Has(list, Option::OnlyTotals))
        GrlImpres->bDetalhe->height = GrlImpres->bQuebraH->height = 0;
}

// Shows the shared report, which then stands ready for the next caller whatever happened.
void ShowReport(TGrlEdicao &list)
{
    // Runs on an exception as well, so the next user of the shared report doesn't inherit these
    // bands and callbacks.
    const auto ready = qScopeGuard([&list] {
        GrlImpres->InitRep();
        list.DBGridEdicao->setFocus();
    });
    GrlImpres->QuickRepEdicao->title = list.windowTitle();
    if (!GrlImpres->SetQuickRep(*GrlImpres->QuickRepEdicao, {.allowed = list.CanExport()}).isEmpty())
        list.NoteExport();
}

// Lays the grid's columns out on the shared report, anew for each paper that the user tries in the preview.
class TPrintedList
{
public:
    // The totals are bound to the rows read here, so the members must be initialised in this
    // order: rows before totals.
    explicit TPrintedList(TGrlEdicao &list)
        : m_list(list), m_rows(ReadListRows(list)), m_totals(list, *m_rows), m_breaks(BreakFields(list))
    {
    }

    void Build();

private:
    struct TColumn
    {
        int fieldNo;
        double width = 0;
    };

    // Runs before each printing and starts from nothing, since another paper changes the room and
    // with it the font, the widths and the columns left out.
    void PlaceColumns();
    int FitFont(std::vector<TColumn> &columns) const;
    void Squeeze(std::vector<TColumn> &columns, double excess) const;
    void Widen(std::vector<TColumn> &columns) const;
    double WidthOf(const TEditField &field, const TReportFont &font) const;
    void AddColumn(const TColumn &column, double x);
    void AddSubtotal(const TColumn &column, double x);
    void AddBreakValue(const TColumn &column, double x, Qt::Alignment alignment);
    void AddTotals();

    TGrlEdicao &m_list;
    // Declared before m_totals, which is built on these rows and must not outlive them.
    std::unique_ptr<TQuery> m_rows;
    TListTotals m_totals;
    QList<int> m_breaks;
    // Keyed by field number. A text stays empty until a row of the group has something to show,
    // and is emptied again when the subtotal line prints it.
    QHash<int, QString> m_breakTexts;  // of the current group
};

// The callbacks set here and in PlaceColumns hold this object, so it has to live until the preview
// is closed; PrintList keeps it on its stack for that long.
void TPrintedList::Build()
{
    GrlImpres->InitRep();
    ApplyEditPrintFlags(m_list);
    GrlImpres->qrTitulo->text = m_list.windowTitle();
    // Without its conditions, a part of the rows would pass for all of them.
    QStringList scope{m_list.lb2Cab->text(), m_list.EditConsulta->Description()};
    // An empty part would leave a stray "; " in the subtitle.
    scope.removeAll(QString());
    GrlImpres->qr2Titulo->text = scope.join("; ");
    GrlImpres->QuickRepEdicao->dataSet = m_rows.get();
    GrlImpres->QuickRepEdicao->beforePrint = [this] { PlaceColumns(); };
    GrlImpres->bCabCol->frame.bottom = true;
    if (Has(m_list, Option::PageCount))
        GrlImpres->qrNumPag->kind = TReportSystemText::PageOfPages;
    if (Has(m_list, Option::PagePerGroup)) {
        // With totals only, the group header is 0 high and no new page is forced, so the subtotal
        // lines follow one another instead of taking a page each.
        GrlImpres->bQuebraH->forceNewPage = GrlImpres->bSumario->forceNewPage = GrlImpres->bQuebraH->height > 0;
        GrlImpres->bQuebraH->reprintOnNewPage = GrlImpres->bQuebraH->height <= 0;
    }
    if (!m_totals.Totals().empty())
        AddTotals();
}

// Widths are counted in letters "X". A field of 80 gets 60 of them; one of 12 captioned "Nome"
// gets 12; one of 5 captioned "Quantidade" gets the width of its caption plus 5. A memo without a
// width of its own counts as 60.
double TPrintedList::WidthOf(const TEditField &field, const TReportFont &font) const
{
    const auto letters = [&font](int count) { return font.Width(QString(count, 'X')); };
    const int wide = 60;
    if (field.width > wide || (field.width <= 0 && field.type == TFieldType::Memo))
        return letters(wide);
    if (field.width > field.caption.size())
        return letters(field.width);
    return font.Width(field.caption) + 5;
}

static double RoomFor(size_t columns)
{
    // The 8 is the left margin from which PlaceColumns starts. One gap is added back because n
    // columns have n - 1 gaps between them: a band of 700 with five columns leaves 700 - 8 + 10 -
    // 50 = 652.
    return GrlImpres->bCabCol->Width() - 8 + ColumnGap - ColumnGap * double(columns);
}

// Answers the largest size from 10 down at which all columns fit, and leaves their widths at that
// size in the columns. Squeeze may also remove some of them, so the caller must not count on the
// number it passed in.
int TPrintedList::FitFont(std::vector<TColumn> &columns) const
{
    const double room = RoomFor(columns.size());
    for (int size = 10;; --size) {
        // Measured in the heading's font, which is wider than the Arial of the values, so one
        // width serves both.
        const TReportFont &font = TReportFont::Of(QFont("Arial Black", size));
        double line = 0;
        for (TColumn &column : columns)
            line += column.width = WidthOf(m_list.EditField(column.fieldNo), font);
        if (line <= room)
            return size;
        if (size == LeastFont) {
            Squeeze(columns, line - room);
            return size;
        }
    }
}

// Few texts are as wide as a line of "X": narrower columns serve better than missing ones. First goes what no value
// fills, then empty columns, from the last; then values break between words and, if need be, within them. Headings
// break too, anywhere over an empty column.
void TPrintedList::Squeeze(std::vector<TColumn> &columns, double excess) const
{
    // Measuring stops after this many rows to keep the preview quick on long lists.
    constexpr int Looked = 5'000;
    constexpr double EmptyColumn = 20;
    const TReportFont &letters = TReportFont::Of(QFont("Arial Black", LeastFont));
    std::vector<double> values(columns.size()), words(columns.size()), headings(columns.size());
    const auto widestWord = [&letters](const QString &text) {
        double widest = 0;
        for (const QStringView word : QStringView(text).split(' '))
            widest = std::max(widest, letters.Width(word));
        return widest;
    };
    // Leaves the rows where the measuring stopped, so that Eof() further down tells whether all of
    // them were looked at.
    for (m_rows->First(); !m_rows->Eof() && m_rows->Row() < Looked; m_rows->Next()) {
        for (size_t i = 0; i < columns.size(); ++i) {
            const QString text = m_rows->DisplayText(m_list.EditField(columns[i].fieldNo).name);
            values[i] = std::max(values[i], letters.Width(text));
            words[i] = std::max(words[i], widestWord(text));
        }
    }
    for (size_t i = 0; i < columns.size(); ++i) {
        const double heading = widestWord(m_list.EditField(columns[i].fieldNo).caption) + 1;
        // An empty column needs no more than 20 for its heading, which may break anywhere over it.
        headings[i] = values[i] > 0 ? heading : std::min(heading, EmptyColumn);
    }
    // Each round lowers the floor under the widths: whole values, then the longest word, then the
    // heading alone. The heading's need holds in all three.
    for (const std::vector<double> *needed : {&values, &words, &headings}) {
        const auto spare = [&](size_t i) {
            return std::max(0.0, columns[i].width - std::max((*needed)[i], headings[i]));
        };
        double all = 0;
        for (size_t i = 0; i < columns.size(); ++i)
            all += spare(i);
        // The cut is shared in proportion to what each column can spare. With 200 and 50 to spare
        // and 125 too much, the first gives 100 and the second 25.
        const double taken = std::clamp(excess, 0.0, all);
        for (size_t i = 0; i < columns.size() && all > 0; ++i)
            columns[i].width -= spare(i) * taken / all;
        // What is still too much after the last round stays; PlaceColumns then leaves out the
        // columns that run over the edge.
        excess -= taken;
        // A row that was not looked at may have something in them.
        for (size_t i = columns.size(); needed == &values && m_rows->Eof() && excess > 0 && i-- > 0;) {
            // A group's column stays even when empty, since AddColumn registers the group's field
            // along with it. Dropping another gives back its gap as well, which can bring the
            // excess below zero; the later rounds then take nothing.
            if (values[i] == 0 && !m_breaks.contains(columns[i].fieldNo))
                excess -= std::exchange(columns[i].width, 0) + ColumnGap;
        }
    }
    std::erase_if(columns, [](const TColumn &column) { return column.width == 0; });
}

// The columns that take the rest of the window take that of the sheet too, up to twice their width: what follows a name
// should not stand far from it.
void TPrintedList::Widen(std::vector<TColumn> &columns) const
{
    double room = RoomFor(columns.size());
    for (const TColumn &column : columns)
        room -= column.width;
    std::vector<TColumn *> stretched;
    for (const TListColumn &shown : m_list.DBGridEdicao->Columns()) {
        // Looked up by field, since the grid may show columns that Squeeze has dropped or that
        // were never put on paper.
        const auto column = std::ranges::find(columns, shown.fieldNo, &TColumn::fieldNo);
        if (shown.flags & Fld::Stretch && column != columns.end() && !m_breaks.contains(shown.fieldNo))
            stretched.push_back(&*column);
    }
    // Equal shares, none larger than the column itself: with 300 free, columns of 100 and 250 grow
    // to 200 and 400, and the last 50 stays blank. Negative room adds nothing.
    for (TColumn *column : stretched)
        column->width += std::clamp(room / double(stretched.size()), 0.0, column->width);
}

void TPrintedList::PlaceColumns()
{
    // An earlier printing may have stopped in the middle of a group, and its sums must not run
    // into this one.
    m_totals.Clear();
    m_breakTexts.clear();
    for (TReportBand *band : {GrlImpres->bCabCol, GrlImpres->bDetalhe, GrlImpres->bQuebraH, GrlImpres->bQuebraF})
        band->Clear();
    GrlImpres->bQuebraH->groupFields.clear();
    GrlImpres->bQuebraH->enabled = !m_breaks.isEmpty();
    // Set before the columns are added, because AddColumn asks this band whether subtotals are
    // wanted.
    GrlImpres->bQuebraF->enabled = !m_breaks.isEmpty() && !m_totals.Totals().empty();

    std::vector<TColumn> columns;
    for (const int fieldNo : m_list.EditGridFields) {
        if (m_list.EditField(fieldNo).type != TFieldType::Blob)
            columns.push_back({fieldNo});
    }
    // FitFont must come first: Widen shares out what is left beside the widths it has set.
    const int size = FitFont(columns);
    Widen(columns);
    GrlImpres->bCabCol->font = QFont("Arial Black", size);
    GrlImpres->bCabCol->height = 2 * size;
    // The rule above a subtotal needs extra height, but it is drawn only where the groups have a
    // visible header.
    GrlImpres->bQuebraF->height = 2 * size + (GrlImpres->bQuebraH->height > 0 ? UnderRule : 0);
    for (TReportBand *band : {GrlImpres->bDetalhe, GrlImpres->bQuebraF, GrlImpres->bQuebraH})
        band->font = QFont("Arial", size);
    // A height of zero is the mark of a layout with totals only and must survive this.
    if (GrlImpres->bDetalhe->height > 0)
        GrlImpres->bDetalhe->height = GrlImpres->bQuebraH->height = 2 * size;

    double x = 8;
    QStringList leftOut;
    for (const TColumn &column : columns) {
        // After the first column that doesn't fit, all later ones are left out too, even narrow
        // ones, so that the sheet shows the grid's columns without a hole. The half unit forgives
        // rounding in the widths.
        if (!leftOut.isEmpty() || x + column.width > GrlImpres->bCabCol->Width() + 0.5) {
            leftOut << m_list.EditField(column.fieldNo).caption;
            continue;
        }
        AddColumn(column, x);
        x += column.width + ColumnGap;
    }
    GrlImpres->ShowNote(leftOut.isEmpty() ? QString() : "Não couberam na folha: " + leftOut.join(", "));
    // The summed columns may all be among those left out, and an empty band would only take up
    // room.
    if (GrlImpres->bQuebraF->Items().empty())
        GrlImpres->bQuebraF->enabled = false;
    // Closes the group before the band's texts ask for its sums.
    GrlImpres->bQuebraF->beforePrint = [this](bool &) { m_totals.EndGroup(); };
    GrlImpres->bDetalhe->beforePrint = [this](bool &) {
        m_totals.AddRow();
        for (auto text = m_breakTexts.begin(); text != m_breakTexts.end(); ++text) {
            // Keeps the first text of the group that isn't empty.
            if (text->isEmpty())
                *text = m_rows->DisplayText(m_list.EditField(text.key()).name);
        }
    };
    GrlImpres->bSumario->beforePrint = [this](bool &) {
        // Looked up at print time, because AddTotals adds the block only when the list has a
        // summary.
        auto *block = static_cast<TReportText *>(GrlImpres->bSumario->Find("qrSumSumario"));
        if (!block)
            return;
        // Padding the caption to the length of the total lines keeps it over their left edge,
        // although the block stands right.
        block->text =
            (QStringList{m_list.EditTotalsCaption.leftJustified(m_totals.LineWidth())} + m_totals.Lines()).join('\n');
    };
}

void TPrintedList::AddColumn(const TColumn &column, double x)
{
    const TEditField &field = m_list.EditField(column.fieldNo);
    const Qt::Alignment alignment = m_rows->FieldByName(field.name).Alignment() & Qt::AlignHorizontal_Mask;
    // Taken from the field's place in the grid, so an item keeps its name when columns before it
    // are dropped.
    const QString number = QString::number(m_list.EditGridFields.indexOf(column.fieldNo));
    const bool isBreak = m_breaks.contains(column.fieldNo);

    auto *caption = GrlImpres->bCabCol->Add<TReportText>("qrEdCabCol" + number);
    caption->text = field.caption;
    // A group's value goes into the group header, to be printed once for the group and not on each
    // row.
    auto *value = (isBreak ? GrlImpres->bQuebraH : GrlImpres->bDetalhe)->Add<TReportField>("qrEdLinCol" + number);
    value->field = field.name;
    value->top = 1;
    for (TReportText *text : {caption, static_cast<TReportText *>(value)}) {
        text->stretch = true;
        text->left = x;
        text->width = column.width;
        text->alignment = alignment;
    }
    if (isBreak) {
        value->font = QFont("Arial", GrlImpres->bQuebraH->font.pointSize(), QFont::Bold);
        GrlImpres->bQuebraH->groupFields << field.name;
    }
    // Where the group header has no height its value would not be seen, so it is printed on the
    // subtotal line instead.
    if (GrlImpres->bQuebraF->enabled && m_totals.Find(column.fieldNo))
        AddSubtotal(column, x);
    else if (GrlImpres->bQuebraF->enabled && isBreak && GrlImpres->bQuebraH->height <= 0)
        AddBreakValue(column, x, alignment);
}

void TPrintedList::AddSubtotal(const TColumn &column, double x)
{
    auto *sum = GrlImpres->bQuebraF->Add<TReportText>("qrEdSumCol" + QString::number(column.fieldNo));
    sum->left = x;
    sum->top = 1;
    sum->width = column.width;
    sum->alignment = Qt::AlignRight;
    if (GrlImpres->bQuebraH->height > 0) {
        QFont bold = GrlImpres->bQuebraF->font;
        bold.setBold(true);
        sum->font = bold;
        // A frame of the text's own would touch its digits.
        auto *rule = GrlImpres->bQuebraF->Add<TReportShape>();
        rule->kind = TReportShape::HorizontalLine;
        rule->left = x;
        rule->width = column.width;
        rule->height = 1;
        sum->top = UnderRule;
    }
    // Takes the field number by value, as the column itself is gone when printing starts.
    // AddColumn has checked that Find knows this field.
    sum->onPrint = [this, fieldNo = column.fieldNo](QString &text) {
        const TListTotals::TTotal *total = m_totals.Find(fieldNo);
        text = total->Text(total->ended);
    };
}

void TPrintedList::AddBreakValue(const TColumn &column, double x, Qt::Alignment alignment)
{
    auto *value = GrlImpres->bQuebraF->Add<TReportText>("qrlEdSumCol" + QString::number(column.fieldNo));
    value->left = x;
    value->top = 1;
    value->width = column.width;
    value->alignment = alignment;
    // The empty entry tells the detail band's callback to collect this field's text.
    m_breakTexts.insert(column.fieldNo, QString());
    value->onPrint = [this, fieldNo = column.fieldNo](QString &text) {
        text = std::exchange(m_breakTexts[fieldNo], QString());
    };
}

void TPrintedList::AddTotals()
{
    if (!m_list.HasSummary())
        return;
    GrlImpres->bSumario->enabled = true;
    auto *block = GrlImpres->bSumario->Add<TReportText>("qrSumSumario");
    // The lines are aligned with blanks, which needs a font whose letters are all equally wide.
    block->font = QFont("Courier New", 9, QFont::Bold);
    block->top = 8;
    block->autoSize = block->alignToBand = true;
    block->alignment = Qt::AlignRight;
}

}  // namespace

void PrintList(TGrlEdicao &list)
{
    const TWaitCursor wait;
    TPrintedList printed(list);
    printed.Build();
    ShowReport(list);
}

// What the conditions dialog holds, under a heading for one value or for from and to.
static QStringList ConditionLines(const TGrlConsulta &conditions)
{
    // Captions take 23 characters in heading and lines alike: two blanks and 21, or a blank, 21
    // and a blank. The values then stand under their headings.
    const bool interval = conditions.Interval();
    const QString heading = QString(21, ' ')
                            + (interval ? PadRight("Maior ou Igual a", 50) + "  " + PadRight("Menor ou Igual a", 50)
                                        : PadRight("Igual a", 100));
    QStringList lines = {"  " + heading, "  " + QString(heading.size(), '-')};
    for (int i = 0; i < conditions.Fields().size(); ++i) {
        const QString from = conditions.Understood(i, conditions.From(i));
        const QString to = interval ? conditions.Understood(i, conditions.To(i)) : QString();
        // A field without a condition gets no line.
        if (from.isEmpty() && to.isEmpty())
            continue;
        lines << " " + PadRight(conditions.Fields()[i].column.caption, 21) + " "
                     + (interval ? PadRight(from, 50) + "  " + PadRight(to, 50) : PadRight(from, 100));
    }
    return lines;
}

// The order of the records, and beside it the fields that start a group.
static QStringList OrderLines(const TGrlEdicao &list)
{
    QStringList lines;
    // A negative field number means descending order.
    for (const int fieldNo : list.EditOrderFields)
        lines << "  " + list.EditField(fieldNo).caption + (fieldNo < 0 ? " (Desc.)" : "");
    const QList<int> breaks = BreakFields(list);
    // Sets the groups beside the order line by line, which needs at least as many order fields as
    // group fields.
    for (qsizetype i = 0; i < breaks.size(); ++i)
        lines[i] = PadRight(lines[i], 60) + list.EditField(breaks[i]).caption;
    return lines;
}

void PrintSummary(TGrlEdicao &list)
{
    const TWaitCursor wait;
    // Before the shared report is touched: the user may give up waiting for the sums.
    QStringList lines;
    if (!list.EditTotalsSelected.isEmpty()) {
        // These rows serve the sums alone and are gone before the report is shown.
        const auto rows = ReadListRows(list);
        TListTotals totals(list, *rows);
        totals.AddAll();
        lines << list.EditTotalsCaption << totals.Lines() << ""
              << "";
    }
    GrlImpres->InitRep();
    ApplyEditPrintFlags(list);
    // The whole page is one block of text in the summary band, so the bands for rows and column
    // headings are switched off.
    GrlImpres->bDetalhe->enabled = false;
    GrlImpres->bCabCol->enabled = false;
    GrlImpres->bSumario->enabled = true;
    GrlImpres->qrTitulo->text = "Sumário de " + list.windowTitle();
    GrlImpres->qr2Titulo->text = list.lb2Cab->text();

    lines << "Número de Registos: " + list.CountText() << ""
          << ""
          << "Condições de Consulta:"
          << "";
    lines << ConditionLines(*list.EditConsulta) << ""
          << "";
    lines << PadRight("Ordem dos Registos:", 60) + "Quebra dos Registos:" << "" << OrderLines(list);

    auto *block = GrlImpres->bSumario->Add<TReportText>("qrSumSumario");
    // Fixed pitch keeps the padded columns of conditions and order in line.
    block->font = QFont("Courier New", 7, QFont::Bold);
    block->top = 1;
    block->autoSize = true;
    block->text = lines.join('\n');
    ShowReport(list);
}
