/*
 * Supplies the text or picture that each item of a template prints. Items that need no document
 * get theirs once, in the constructor; fields are asked of the owner's callback, either at the
 * start of a copy or again at each row. The answers lie in one map keyed by the item's address, so
 * the template must outlive the object and its list of items must not change meanwhile. A copy
 * goes through StartCopy, GoToRow for its rows and EndCopy, and Of reads what the last of these
 * steps left.
 */
#include "printing/render/templatevalues.h"

#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "platform/files/pictures.h"
#include "platform/text/mask.h"
#include "printing/fields/postalline.h"

static const char *const DateFormat = "dd-MM-yyyy";

// A receipt printer would obey a control character in a client's name.
static QString Printable(QString text)
{
    // The pair goes first; otherwise each "\r\n" would become two line breaks.
    text.replace("\r\n", "\n").replace('\r', '\n');
    // A blank takes the place of the character, so that words parted by a tab stay apart.
    for (QChar &character : text) {
        if (character != '\n' && character.category() == QChar::Other_Control)
            character = ' ';
    }
    // Takes line breaks at the end too. A value of nothing but blanks becomes empty, and
    // WithCaption then drops its caption as well.
    while (!text.isEmpty() && text.back().isSpace())
        text.chop(1);
    return text;
}

// The keys are the last characters of the item codes that begin with E: "E4" prints DESIGN. G, P,
// M and J are put together here from several columns or formatted.
static QHash<QChar, QString> ReadCompany()
{
    static constexpr std::pair<char, const char *> Columns[] = {
        {'A', "CONTRIBUINTE"}, {'3', "NOME"},      {'4', "DESIGN"},        {'5', "MORADA"},  {'6', "LOCALIDADE"},
        {'7', "COD_POSTAL"},   {'8', "TELEFONE"},  {'9', "FAX"},           {'D', "MORADA2"}, {'E', "LOCALIDADE2"},
        {'F', "COD_POSTAL2"},  {'H', "N_REGISTO"}, {'1', "CONSERVATORIA"}, {'K', "WWW"},     {'L', "EMAIL"},
        {'B', "TEXTO1"},       {'C', "TEXTO2"},
    };
    // These two are read as a number and a date, not as text like the columns in the table.
    QString select = "SELECT CAPITAL, DT_REGISTO";
    for (const auto &[code, column] : Columns)
        select += QString(", ") + column;
    const auto row = ReadRow(select + " FROM EMPRESA WHERE ID_EMPRESA = :COMPANY", {{"COMPANY", CurrentCompanyId()}});
    if (!row)
        return {};

    QHash<QChar, QString> texts;
    for (const auto &[code, column] : Columns)
        texts[code] = Printable(row->Text(column));
    // Without a capital there is no G, and the line under J leaves it out.
    if (row->Number("CAPITAL") != 0)
        texts['G'] = FormatMask(Company().mask1, row->Number("CAPITAL"));
    texts['P'] = PostalLine(texts.value('7'), texts.value('6'));
    texts['M'] = row->Date("DT_REGISTO").toString(DateFormat);
    // Empty parts go before the joining, so no separator stands alone: with only H "512" and 1
    // "Lisboa" the result is "512 / Lisboa".
    QStringList registration = {texts.value('G'), texts.value('H'), texts.value('1'), texts.value('M')};
    registration.removeAll(QString());
    texts['J'] = registration.join(" / ");
    return texts;
}

QString TFixedValues::CompanyText(QChar code)
{
    // Read when the first item needs it, so a template without such items costs no query. When no
    // row was found the map stays empty, and the next item asks again.
    if (m_company.isEmpty())
        m_company = ReadCompany();
    return m_company.value(code);
}

TItemValue TFixedValues::Of(const TTemplateItem &item)
{
    if (item.code == "T.")
        return {Printable(item.text.isEmpty() ? item.description : item.text)};
    if (item.code == "I.")
        return {.image = ReadPicture(item.picture)};
    // With an alpha channel a PDF file keeps it without loss; as a photograph its white would turn grey.
    if (item.code == "EI")
        return {.image = Company().logo.convertToFormat(QImage::Format_ARGB32)};
    // Must come after the test for "EI", which begins with E as well.
    if (item.code.startsWith('E'))
        return {CompanyText(item.code.back())};
    return {};
}

TTemplateValues::TTemplateValues(const TTemplate &printed, const TTemplateValueFnc &onValue, const QString &freeText,
                                 bool chained)
    : m_template(printed)
    , m_onValue(onValue)
    , m_call{.kind = printed.kind,
             .subType = printed.subType,
             .group = printed.group,
             .pass = TTemplatePass::Start,
             .chained = chained,
             .printed = &printed}
    , m_freeText(Printable(freeText))
{
    // One object for all items, so that they share the company row it has read.
    TFixedValues fixed;
    for (const TTemplateItem &item : printed.items) {
        if (item.active)
            m_values[&item] = fixed.Of(item);
        const bool onDocument = printed.kind == TTemplateKind::Document || printed.kind == TTemplateKind::Ticket;
        if (item.active && item.code == "EA" && onDocument)
            AddIssuerCountry(m_values[&item].text);
    }
}

// With the answer "PT", "123456789" becomes "PT123456789", while "pt123456789" stays as it is. The
// constructor calls this, so the owner is asked before it has had a Start pass.
void TTemplateValues::AddIssuerCountry(QString &taxNumber)
{
    QImage none;
    const QString country = Ask(TTemplatePass::Value, IssuerCountryField, QString(""), none).toString();
    if (!taxNumber.isEmpty() && !taxNumber.startsWith(country, Qt::CaseInsensitive))
        taxNumber.prepend(country);
}

bool TTemplateValues::IsRepeated(TZone zone) const
{
    // The two sides of a card.
    if (m_template.kind == TTemplateKind::PvcCards)
        return zone == TZone::Title || zone == TZone::Summary;
    return zone == TZone::Detail;
}

// The value given is what the owner finds, and what comes back when it leaves it alone or there is
// no callback. That is why StartCopy gives 0 and the fields an empty text. m_call is shared by all
// passes and keeps its copyIndex from StartCopy.
QVariant TTemplateValues::Ask(TTemplatePass pass, int fieldId, QVariant value, QImage &image)
{
    m_call.pass = pass;
    m_call.fieldId = fieldId;
    if (m_onValue)
        m_onValue(m_call, value, image);
    return value;
}

QVariant TTemplateValues::Ask(TTemplatePass pass, const QVariant &value)
{
    QImage none;
    return Ask(pass, 0, value, none);
}

static bool IsPageBreakField(const TTemplateItem &item)
{
    return item.IsField()
           && (item.fieldId == BroughtForwardField || item.fieldId == CarriedForwardField
               || item.fieldId == ContinuationField);
}

// With false, the fields that hold for the whole copy; with true, those of the present row. Page
// break fields belong to the rows whatever their zone, because their text changes with each row
// and PlaceRow records it.
void TTemplateValues::AskFields(bool repeated)
{
    for (const TTemplateItem &item : m_template.items) {
        if (!item.active || !item.IsField() || (IsRepeated(item.zone) || IsPageBreakField(item)) != repeated)
            continue;
        TItemValue value;
        value.text = Printable(Ask(TTemplatePass::Value, item.fieldId, QString(""), value.image).toString());
        // Pages keep such a picture sharp; one in colours they would blur and store as a photograph.
        if (item.fieldId == QrCodeField)
            value.image.convertTo(QImage::Format_Mono, Qt::MonoOnly | Qt::ThresholdDither);
        m_values[&item] = value;
    }
}

// Judges by the values of the present row, so GoToRow comes first. Without number items in the
// detail zone no row is a heading; if all of them are empty it is one; otherwise the owner
// decides.
bool TTemplateValues::IsHeadingRow()
{
    const auto isNumber = [](const TTemplateItem &item) { return item.zone == TZone::Detail && item.code == "CN"; };
    const auto isEmpty = [this](const TTemplateItem &item) { return m_values.value(&item).text.isEmpty(); };
    auto numbers = m_template.items | std::views::filter(isNumber);
    if (numbers.empty() || std::ranges::all_of(numbers, isEmpty))
        return !numbers.empty();
    QImage none;
    return !Ask(TTemplatePass::Value, HeadingField, QString(""), none).toString().isEmpty();
}

// The Start pass comes before the fields, and its answer is the number of rows; a negative one
// counts as 0.
int TTemplateValues::StartCopy(int copyIndex)
{
    m_call.copyIndex = copyIndex;
    m_atEndOfPage.clear();
    m_row = 0;
    m_rows = std::max(0, Ask(TTemplatePass::Start, 0).toInt());
    AskFields(false);
    return m_rows;
}

void TTemplateValues::GoToRow(int row)
{
    // Start already stands on the first row, so going to it first sends nothing. Rows 0, 1 and 2
    // in turn send NextRow with 2 and 3; going back to row 0 later sends 1.
    if (row > 0 || m_row > 0)
        Ask(TTemplatePass::NextRow, row + 1);
    m_row = row + 1;
    AskFields(true);
}

// Call it after GoToRow for the same row. Later rows overwrite earlier ones on that page, so the
// text of the page's last row remains.
void TTemplateValues::PlaceRow(int page)
{
    for (const TTemplateItem &item : m_template.items) {
        if (IsPageBreakField(item))
            m_atEndOfPage[&item][page] = m_values.value(&item).text;
    }
}

TItemValue TTemplateValues::AtPageBreak(const TTemplateItem &item, int page, int pages) const
{
    // A carried forward text shows the state at the end of this page, the others that at the end
    // of the page before. The last page carries nothing forward.
    const int ended = item.fieldId == CarriedForwardField ? page : page - 1;
    // A page may have no row of its own.
    const QMap<int, QString> texts = m_atEndOfPage.value(&item);
    // Steps back to the last page up to that one that has a text. With texts for pages 1 and 3,
    // page 3 brings forward that of page 1; page 1 itself finds none.
    const auto later = texts.upperBound(ended);
    return {ended >= pages || later == texts.begin() ? QString() : *std::prev(later)};
}

void TTemplateValues::EndCopy()
{
    // Moves the owner past the last row: after three rows it gets 4. A copy whose rows were never
    // visited goes straight to End.
    if (m_row > 0)
        Ask(TTemplatePass::NextRow, m_row + 1);
    Ask(TTemplatePass::End);
}

TItemValue TTemplateValues::Of(const TTemplateItem &item, int page, int pages) const
{
    // The map holds only the text of the row asked last, which may belong to another page.
    if (IsPageBreakField(item))
        return AtPageBreak(item, page, pages);
    if (!item.code.startsWith('D'))
        return m_values.value(&item);
    // The usual words stand in only where the item has no text of its own, since WithCaption adds
    // that text: page 2 gives "Nº Página 2" or just "2".
    const auto named = [&item](const char *usual, const QString &number) {
        return TItemValue{item.text.isEmpty() ? usual + number : number};
    };
    switch (item.code.back().toLatin1()) {
    // The time is taken when the object is made, so all pages and copies show the same.
    case 'D': return {m_started.toString(DateFormat)};
    case 'H': return {m_started.toString("HH:mm")};
    case 'S': return {m_started.toString(DateFormat) + m_started.toString(" HH:mm")};
    case 'N': return named("Nº Página ", QString::number(page));
    case 'O': return named("Nº Total Pág. ", QString::number(pages));
    case 'P': return named("Nº Página / Nº Total Pág. ", QString("%1/%2").arg(page).arg(pages));
    case 'L': return {QString::number(m_row)};
    case 'T': return {QString::number(m_rows)};
    case 'X': return {m_freeText};
    }
    return {};
}

bool IsPageItem(const TTemplateItem &item)
{
    return item.code == "DN" || item.code == "DO" || item.code == "DP" || IsPageBreakField(item);
}

bool MustStayWhole(const TTemplateItem &item)
{
    constexpr int CertificateField = 1000;
    return item.code == "CN" || item.code == "EA"
           || (item.IsField() && (item.fieldId == AtcudField || item.fieldId == CertificateField));
}

// True for "0,00"; false for "10,00" and for a text without digits.
static bool IsZero(const QString &amount)
{
    return amount.contains('0')
           && std::ranges::none_of(amount, [](QChar digit) { return digit >= '1' && digit <= '9'; });
}

TCaptionedText WithCaption(const TTemplateItem &item, const QString &value)
{
    if (item.code == "T." || item.text.isEmpty() || value.isEmpty())
        return {.text = value};
    // The caption becomes a single line without blanks at its end. Its place is therefore read
    // from the last character of item.text: a line break puts it above, a tab beside, and
    // otherwise it goes before the value, so "Total " and "5,00" give "Total 5,00".
    const QString caption = Printable(item.text).replace('\n', ' ');
    if (item.text.endsWith('\n'))
        return {.above = caption, .text = value};
    // Stands after the test for a caption above, so a zero under such a caption is printed, while
    // with any other caption both vanish.
    if (item.code == "CN" && IsZero(value))
        return {};
    if (item.text.endsWith('\t'))
        return {.beside = caption, .text = value};
    return {.text = caption + (item.text.endsWith(' ') ? " " : "") + value};
}
