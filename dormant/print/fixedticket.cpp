/*
 * Builds a till's ticket in one of two ways: as lines of text sent raw to the printer, or as a
 * report whose texts are placed on a roll just long enough for them. Imprime_Talao picks the way
 * by the kind of printer in the workstation's settings. Both take their heading, issuer, client
 * and subtotals from the same helpers, so a change there shows on both; the line tables and widths
 * are their own. Every text of a row passes through Printable on either way.
 */
#include "dormant/print/fixedticket.h"

#include "documents/print/printtexts.h"
#include "frame/company/company.h"
#include "frame/dialogs/rawprint.h"
#include "frame/values/text.h"
#include "platform/text/text1252.h"

using Kind = TTicketPrinterKind;

// A printer would take control characters in a name for commands.
static QString Printable(QString text)
{
    // Line breaks and tabs go as well, so a text cannot split the row it stands in.
    return text.removeIf([](QChar c) { return c < ' '; });
}

static QString Title(const TFixedDoc &fixed)
{
    using namespace ClientType;
    static const QHash<int, QString> titles{{Invoice, "Fatura"},
                                            {CashSale, "Venda a Dinheiro"},
                                            {DebitNote, "Nota de Débito"},
                                            {CreditNote, "Nota de Crédito"},
                                            {Order, "Encomenda de Cliente"},
                                            {InvoiceReceipt, "Fatura/recibo"}};
    // Types outside the table, sales tickets among them, read "Talão de Venda".
    return titles.value(fixed.doc.type, "Talão de Venda") + " nº: " + fixed.number;
}

static QStringList Heading(const TFixedDoc &fixed)
{
    QStringList rows;
    if (fixed.IsCancelled())
        rows = {"DOCUMENTO ANULADO", ""};
    return rows << Title(fixed) << "Data de Emissão: " + fixed.issueDate << fixed.company.Text("NOME");
}

static QStringList Issuer(const TRow &company)
{
    const std::pair<const char *, const char *> columns[] = {
        {"", "MORADA"}, {"", "LOCALIDADE"}, {"", "COD_POSTAL"}, {"Telefone: ", "TELEFONE"}, {"NIF: ", "CONTRIBUINTE"}};
    QStringList lines;
    // A column without text gives no row, so a prompt never stands alone.
    for (const auto &[prompt, column] : columns) {
        if (!company.Text(column).isEmpty())
            lines << prompt + company.Text(column);
    }
    return lines;
}

static QStringList Client(const TClientDoc &doc)
{
    return {"Cliente: " + doc.name, "NIF: " + doc.taxNumber};
}

// Those above the total.
static QList<std::pair<QString, TMoney>> Subtotals(const TClientDoc &doc)
{
    // In these amounts first is in the company's first currency and second in its other one. Apart
    // from the gross total, a subtotal of zero is left out.
    const TDocTotals &totals = doc.totals;
    QList<std::pair<QString, TMoney>> rows{{"TOTAL ILIQUIDO", totals.gross}};
    if (totals.discount.first != 0)
        rows.append({"TOTAL DESCONTO", totals.discount});
    if (totals.withholding.first != 0 && !doc.lines.pricing.includesVAT)
        rows.append({"TOTAL RETENÇÃO", totals.withholding});
    if (totals.vat.first != 0)
        rows.append({"TOTAL IVA", totals.vat});
    return rows;
}

static QString Fitted(const QString &text, int width)
{
    // The control characters go before the padding; taken out afterwards, they would leave the
    // column short and shift what follows.
    return PadRight(Printable(text), width);
}

static QString Price(long double price)
{
    return LineAmountText(Company().maskPr, price);
}

static QStringList TextLine(const TDocLine &line, const TPricing &pricing, Kind kind)
{
    const QString reference = Fitted(line.reference, 10) + ' ';
    const QString quantity = QuantityText(line.quantity);
    // The sum gives up as many places as the quantity takes, so the row ends at the same column: a
    // quantity of 3 characters leaves 17 of 20 for the sum. Text comes to 17 + 3 + 20 = 40
    // characters, the other kinds to 11 + 3 + 25 = 39.
    const auto amounts = [&quantity](const QString &price, int priceWidth, const QString &sum, int restWidth) {
        return PadLeft(price, priceWidth) + " X " + quantity + PadLeft(sum, restWidth - int(quantity.size()));
    };
    if (kind == Kind::Text) {
        // The first row fills the 40 columns: 10 for the reference, a space, 25 for the
        // description, a space, 2 for the rate and the percent sign.
        return {reference + Fitted(line.shortDescription, 25) + ' ' + PadLeft(QuantityText(line.vat.rate), 2) + '%',
                amounts(Price(line.price.first), 17, Amount1(GrossAmount(line).first), 20)};
    }
    // Text shows the rate beside each line, but the kinds below do not, so prices without VAT are
    // raised by the line's factor first. With a factor of 1.23, a price of 10.00 would print as
    // 12.30.
    const long double factor = pricing.includesVAT ? 1 : line.vat.Factor();
    const TMoney price = line.price * factor, sum = GrossAmount(line) * factor;
    // Without a rate the description gets 29 places, again 40 with the reference. Text2 takes the
    // first currency, Text3 the second.
    return {reference + Fitted(line.shortDescription, 29),
            kind == Kind::Text2 ? amounts(Price(price.first), 11, Amount1(sum.first), 25)
                                : amounts(Amount2(price.second), 11, Amount2(sum.second), 25)};
}

QByteArray TicketText(const TFixedDoc &fixed, Kind kind)
{
    constexpr int Width = 40, LinesToCutter = 8;
    const TClientDoc &doc = fixed.doc;
    const QString rule(Width, '-');
    QStringList rows = Heading(fixed) + Issuer(fixed.company);
    rows << rule << Client(doc) << rule
         << PadRight("Referencia Descricao", Width - 3) + (kind == Kind::Text ? "IVA" : "   ");
    for (const TDocLine &line : doc.lines.rows)
        rows << TextLine(line, doc.lines.pricing, kind);
    rows << "" << PadLeft("TOTAL--", Width, "-");
    // The amount fills what the caption leaves of the row, so it ends at column 40 whatever the
    // caption's width. The second currency gets a row of its own below.
    const auto total = [&rows](const QString &caption, int captionWidth, const TMoney &amount) {
        rows << PadRight("     " + caption, captionWidth) + PadLeft(Amount1(amount.first), Width - captionWidth);
        if (Company().twoCurrencies)
            rows << PadLeft(Amount2(amount.second), Width);
    };
    // Text lists the subtotals, Text2 has the VAT summary further down instead, and Text3 shows
    // the total alone.
    if (kind == Kind::Text) {
        for (const auto &[caption, amount] : Subtotals(doc))
            total(caption, 20, amount);
    }
    total("TOTAL", 19, doc.totals.total);
    rows << "";
    if (kind == Kind::Text2)
        rows << fixed.VATSummary() << ""
             << "";
    rows << "Modo de Pagam.: " + fixed.paymentMode << rule;
    if (kind == Kind::Text)
        rows << fixed.company.Text("TEXTO1");
    rows << "       Processado por computador        " << rule;

    // The control bytes at the start and the end are added outside the loop, because Printable
    // would strip them from a row.
    QByteArray bytes = "\a";
    for (const QString &row : std::as_const(rows))
        bytes += ToAnsi(FoldAccents(Printable(row)), '?') + '\n';
    // The empty lines feed the last printed row past the cutter; without them the cut would fall
    // within the text.
    return bytes + QByteArray(LinesToCutter, '\n') + (kind == Kind::Text3 ? "" : "\x1b\x64\x01");
}

namespace {

// A roll on which texts are drawn row by row, at places counted in the printer's dots.
struct TRoll
{
    static constexpr int Large = 11, Small = 8;
    static constexpr double Width = 80;  // millimetres

    // Selects the dot sizes and the row gap in Row, and the columns that the callers pass.
    const bool narrow;
    QList<TPlacedText> texts = {};
    // Millimetres used so far: where the next row starts and, at the end, the height of the
    // ticket.
    double length = 0;

    void Row(int size, const QList<std::pair<int, QString>> &cells)
    {
        // Millimetres per dot: 25.4 to the inch, at 160 by 72 dots on the narrow roll and 180 by
        // 180 on the other. So x = 160 on the narrow one and x = 180 on the other both lie 25.4 mm
        // from the edge.
        const double across = 25.4 / (narrow ? 160 : 180), down = 25.4 / (narrow ? 72 : 180);
        for (const auto &[x, text] : cells)
            texts.append({x * across, length, Width - x * across, Printable(text), Qt::AlignLeft, size});
        // The size counts as dots here, plus a gap. A Large row takes 12 dots of 1/72 inch, about
        // 4.2 mm, on the narrow roll, and 31 of 1/180 inch, about 4.4 mm, on the other.
        length += (size + (narrow ? 1 : 20)) * down;
    }
    void Rows(int size, const QStringList &rows)
    {
        for (const QString &row : rows)
            Row(size, {{0, row}});
    }
};

void DrawLines(TRoll &roll, const TDocLines &lines)
{
    // Columns are in dots, so they differ by printer to land at nearly the same place: 140 of 160
    // and 160 of 180 are both about 22 mm.
    const int description = roll.narrow ? 140 : 160;
    roll.Row(TRoll::Small, {{0, "Referência"}, {description, "Descrição"}, {roll.narrow ? 365 : 470, "IVA"}});
    for (const TDocLine &line : lines.rows) {
        roll.Row(TRoll::Small, {{0, Fitted(line.reference, 15)}, {description, Fitted(line.shortDescription, 30)}});
        roll.Row(TRoll::Small, {{0, PadLeft(Price(line.price.first), 25)},
                                {roll.narrow ? 160 : 190, " X " + QuantityText(line.quantity)},
                                {roll.narrow ? 200 : 285, PadLeft(Amount1(GrossAmount(line).first), 20)},
                                {roll.narrow ? 330 : 430, " + " + PadLeft(QuantityText(line.vat.rate), 5) + '%'}});
    }
}

}  // namespace

void LayOutTicket(TReport &report, const TFixedDoc &fixed, Kind kind)
{
    constexpr int FooterWidth = 50;
    const TClientDoc &doc = fixed.doc;
    TRoll roll{kind == Kind::EpsonTMU2};
    const QString rule(roll.narrow ? 50 : 57, '-');
    roll.Rows(TRoll::Large, Heading(fixed));
    roll.Rows(TRoll::Small, Issuer(fixed.company));
    roll.Rows(TRoll::Large, {rule});
    roll.Rows(TRoll::Small, Client(doc));
    roll.Rows(TRoll::Large, {rule});
    DrawLines(roll, doc.lines);
    roll.Rows(TRoll::Large, {QString(roll.narrow ? 38 : 45, '-') + "TOTAL--"});
    const int amountAt = roll.narrow ? 215 : kind == Kind::EpsonTM88 ? 305 : 300;
    auto totals = Subtotals(doc);
    // The total goes through the same loop as the subtotals, and has to come last.
    totals.append({"TOTAL", doc.totals.total});
    for (const auto &[caption, amount] : std::as_const(totals)) {
        roll.Row(TRoll::Small, {{50, caption}, {amountAt, PadLeft(Amount1(amount.first), 30)}});
        if (Company().twoCurrencies)
            roll.Row(TRoll::Small, {{amountAt, PadLeft(Amount2(amount.second), 30)}});
    }
    roll.Rows(TRoll::Large, {"Modo de Pagam.: " + fixed.paymentMode, rule});
    // Cuts the text every 50 characters, even within a word: 120 characters give rows of 50, 50
    // and 20, and an empty text gives none.
    for (QString footer = fixed.company.Text("TEXTO1"); !footer.isEmpty(); footer.remove(0, FooterWidth))
        roll.Rows(TRoll::Large, {footer.left(FooterWidth)});
    roll.Rows(TRoll::Large, {QString(roll.narrow ? 6 : 9, ' ') + "Processado por computador", rule});

    report.title = Title(fixed);
    // The paper can only be sized once all rows are placed. It leaves 5 mm below the last one, and
    // ExactMatch keeps Qt from taking a standard size that is close.
    report.page.paper =
        QPageSize(QSizeF(TRoll::Width, roll.length + 5), QPageSize::Millimeter, {}, QPageSize::ExactMatch);
    // Without margins the places in the roll count from the paper's edge.
    report.page.margins = {};
    AddBand(report, TReportBand::Detail, roll.length, roll.texts);
}

void Imprime_Talao(const TFixedDoc &fixed)
{
    const TPrintSettings settings = PrintSettings();
    if (settings.ticketPrinter.isEmpty())
        throw EOutputError("Não foi selecionada nenhuma impressora de talões!");
    // Makes an exception of the failure text, which PrintFixed shows to the user.
    const auto send = [&settings](const QByteArray &bytes, const QString &job) {
        if (const QString failure = PrintRaw(settings.ticketPrinter, bytes, {job}); !failure.isEmpty())
            throw EOutputError(failure);
    };
    const Kind kind = settings.ticketPrinterKind;
    if (kind == Kind::Text || kind == Kind::Text2 || kind == Kind::Text3)
        return send(TicketText(fixed, kind), Title(fixed));
    // This goes as a raw job of its own ahead of the ticket; if it fails, the exception leaves the
    // ticket unprinted.
    if (kind == Kind::SamsungSRP350)
        send("\x1bp48,0", "ABERTURA DA GAVETA");
    TReport report;
    LayOutTicket(report, fixed, kind);
    report.printer.name = settings.ticketPrinter;
    report.Print();
}
