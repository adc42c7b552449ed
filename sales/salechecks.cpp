#include "sales/salechecks.h"

#include "certification/taxrules.h"
#include "documents/linefamilies.h"
#include "documents/print/printtexts.h"
#include "documents/reported.h"
#include "frame/company/company.h"
#include "frame/company/documentchecks.h"
#include "frame/company/numbering.h"
#include "frame/data/adminlog.h"
#include "frame/data/appprops.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"
#include "frame/values/period.h"
#include "frame/values/rounding.h"
#include "masterdata/articles/articleprices.h"
#include "platform/text/mask.h"
#include "printing/settings/doctypeparams.h"
#include "printing/settings/printsettings.h"
#include "sales/givingback.h"
#include "sales/import/importedlines.h"
#include "sales/noteregime.h"
#include "sales/salelines.h"
#include "sales/salestock.h"

#include <cmath>
#include <set>
#include <utility>

static const char *const LinesControl = "DBGridDump";

// Sums of cents carry binary rests, which must not decide a comparison.
static long double Plain(long double amount)
{
    return VarRound(amount, LineDecimals);
}

static TVerdict CheckClientGiven(const TSale &sale)
{
    using namespace ClientType;
    const TClientType type = sale.Type();
    const bool needsNone = IsSettledAtIssue(type) || IsOneOf(type, {TransportGuide, DeliveryGuide})
                           || (sale.imported && IsOneOf(type, {DebitNote, CreditNote}));
    if (!sale.IsNew() || sale.doc.client != 0 || needsNone)
        return {};
    return TRefusal{
        QString("Este tipo de documento necessita de ficha de ") + (sale.IsSupplierOrder() ? "fornecedor" : "cliente"),
        "btnEntidade"};
}

// A template's date is the user's choice, whatever the day.
static TVerdict CheckSystemDateChange(TSale &sale, TAsk &ask)
{
    const QDate today = ServerNow().date();
    if (!sale.IsNew() || std::exchange(sale.WorkDay, today) == today || sale.IsTemplate())
        return {};
    SetIssueDate(sale, sale.DocDate());
    if (!sale.ChoosesSeries())
        return {};
    const int chosen = sale.series.chosenId;
    LoadSaleSeries(sale, ask);
    sale.series.chosenId = chosen;
    if (!sale.series.Chosen())
        sale.series.chosenId = 0;
    return TRefusal{DayChangedText, "lstSerie"};
}

// A document that gives no quantity any more leaves altogether, with the lines that name it.
static TVerdict CheckImportedLines(TSale &sale, TAsk &ask)
{
    std::vector<TDocLine> &rows = sale.doc.lines.rows;
    std::set<int> giving{0};
    for (int row = 0; row < std::ssize(rows); ++row) {
        if (rows[size_t(row)].quantity != 0 || NamesCopiedGoods(sale.doc.lines, row))
            giving.insert(rows[size_t(row)].source.associated);
    }
    const auto leaves = [&giving](const TDocLine &line) { return !giving.contains(line.source.associated); };
    if (std::ranges::none_of(rows, leaves))
        return {};
    if (std::ranges::all_of(rows, leaves)) {
        rows.clear();
        return TRefusal{
            "Foram eliminadas todas as linhas do documento importado.\r\r"
            "Impossivel continuar, deverá \"Cancelar\" o documento."};
    }
    // The grid behind the question still shows its rows.
    const bool goOn = ask.Confirm("Foram eliminadas linhas do documento importado.\r\rContinuar?", TAsk::Preset::No);
    std::erase_if(rows, leaves);
    return goOn ? TVerdict() : TRefusal();
}

static TVerdict CheckTotals(const TClientDoc &doc)
{
    const TDocTotals &totals = doc.totals;
    const long double quantity = TotalQuantity(doc.lines);
    const bool negativeVAT =
        std::ranges::any_of(SumLines(doc.lines, RateOf), [](const auto &rate) { return Plain(rate.second.vat) < 0; });
    const std::pair<bool, const char *> rules[] = {
        {Plain(totals.total.first) < 0, "O \"Total do documento\" tem de ser igual ou superior a zero!"},
        {Plain(totals.gross.first) < 0, "O \"Total Ilíquido\" tem de ser igual ou superior a zero!"},
        {Plain(totals.total.first - totals.vat.first) < 0,
         "O valor do documento sem impostos tem de ser igual ou superior a zero!"},
        {!IsBelowAmountLimit(totals.total.first), "\"Total do documento\" superior ao permitido!"},
        {!IsBelowAmountLimit(totals.gross.first), "\"Total Ilíquido\" superior ao permitido!"},
        {!IsBelowAmountLimit(quantity), "Quantidade total de documento superior ao permitido!"},
        {!IsBelowAmountLimit(totals.total.second), "\"Total do documento 2\" superior ao permitido!"},
        {!IsBelowAmountLimit(totals.gross.second), "\"Total Ilíquido 2\" superior ao permitido!"},
        {doc.lines.rows.empty(), "O documento tem de ter pelo menos uma linha associada!"},
        {Plain(quantity) <= 0, "O documento tem de ter quantidade total superior a zero"},
        {negativeVAT,
         "Os valores de IVA por taxa têm de ser superiores ou iguais a zero\r\r"
         "Na linha com valor negativo, escolha o IVA dos artigos a que ela se refere."},
    };
    for (const auto &[broken, text] : rules) {
        if (broken)
            return TRefusal{text, LinesControl};
    }
    return {};
}

// Two documents that are taken into one may both name it.
static TVerdict CheckSerialNumbers(const TSale &sale)
{
    std::set<std::pair<int, QString>> others;
    const std::vector<TDocLine> &rows = sale.doc.lines.rows;
    for (size_t row = 0; row < rows.size() && sale.FollowsUnits(); ++row) {
        const TDocLine &line = rows[row];
        for (const QString &serial : line.serials) {
            if (others.contains({line.article, serial}))
                return TRefusal{"O número de série \"" + serial + "\" de \"" + line.description
                                    + "\" está em duas linhas deste documento.",
                                LinesControl, int(row)};
        }
        for (const QString &serial : line.serials)
            others.emplace(line.article, serial);
    }
    return {};
}

static TVerdict CheckLines(TSale &sale, TAsk &ask)
{
    DropBlankLines(sale.doc.lines);
    // A debit note names its invoice and takes nothing from it.
    const TVerdict refusal = sale.Type() == ClientType::DebitNote ? TVerdict() : CheckImportedLines(sale, ask);
    SetExchangeRate(sale, sale.doc.lines.pricing.exchangeRate);
    if (refusal)
        return refusal;
    const TVerdict doubled = CheckSerialNumbers(sale);
    return doubled ? doubled : CheckTotals(sale.doc);
}

TVerdict CheckRightToInvoice()
{
    constexpr int RightToInvoice = 100;
    return HasOtherRight(RightToInvoice) ? TVerdict() : TRefusal{"Utilizador sem permissões para emitir Fatura."};
}

static bool IsPaidLater(const TSale &sale)
{
    return sale.doc.dueDate > sale.doc.issueDate && Plain(sale.doc.totals.total.first) != 0;
}

// In January, last year's are offered too.
static TVerdict CheckUsableSeries(const TSale &sale)
{
    const std::vector<TSeries> &offered = sale.series.offered;
    if (offered.empty())
        return CheckSeriesChosen(sale.series, sale.Type(), sale.WorkDay);
    const auto lacksCode = [&sale](const TSeries &series) {
        return LacksThisYearsCode(series.id, sale.Type(), sale.WorkDay);
    };
    return std::ranges::all_of(offered, lacksCode)
               ? CheckSeriesRegistration(sale.Type(), offered.front().id, sale.WorkDay)
               : TVerdict();
}

static TRefusal TurnIntoInvoice(TSale &sale, bool isPaid, TAsk &ask)
{
    if (const TVerdict refusal = CheckRightToInvoice())
        return *refusal;
    if (sale.doc.client == 0)
        return {"É necessário indicar o cliente da Fatura.", "btnEntidade"};
    TSale invoice = sale;
    invoice.doc.type = ClientType::Invoice;
    LoadSaleSeries(invoice, ask);
    // It could neither be issued nor turned back.
    if (const TVerdict refusal = CheckUsableSeries(invoice))
        return {refusal->text + "\r\rO documento continua \"Fatura Simplificada\"."};
    sale = std::move(invoice);
    sale.settleAtIssue = sale.OffersSettlement() && isPaid;
    RefreshCredit(sale);
    // What it was until now counts as paid.
    const QString payment = sale.OffersSettlement() && !sale.settleAtIssue
                                ? "\r\rFica por liquidar: se já foi paga, marcar \"Liquidar ao emitir\"."
                                : "";
    return {"Por favor confirme a série que deseja usar para lançar a Fatura." + payment, "lstSerie"};
}

static TVerdict CheckSimplifiedLimit(TSale &sale, TIssueAsk &ask)
{
    constexpr int Limit = 100, RetailLimit = 1000;
    const long double net = Plain(sale.doc.totals.Net().first);
    if (!sale.IsNew() || sale.Type() != ClientType::SimplifiedInvoice || net <= Limit
        || GetAppProp("DOCS_LimFS", AppPropOwner::Everybody).prop1 == "0")
        return {};
    const bool retailMay = net <= RetailLimit;
    const QString reason = retailMay
                               ? "Outras transmissões de bens e prestações de serviços têm um limite de 100€, sem IVA."
                               : "Transmissão de bens efetuados por retalhistas ou vendedores ambulantes a adquirentes"
                                 " não sujeitos passivos têm um limite de 1000€, sem IVA.";
    const auto answer = ask.AskYesOrCancel("O total da \"Fatura Simplificada\" ultrapassa os "
                                               + QString::number(retailMay ? Limit : RetailLimit) + "€.\r\r" + reason
                                               + "\r\rEmitir Fatura, em alternativa?",
                                           retailMay);
    if (answer == TIssueAsk::Answer::Yes)
        return TurnIntoInvoice(sale, PrintSettings().SettlesAtIssue(), ask);
    return answer == TIssueAsk::Answer::No && retailMay ? TVerdict() : TRefusal();
}

// Goods on account, of which no list would say that they are owed.
static TVerdict CheckSimplifiedDueDate(TSale &sale, TAsk &ask)
{
    // What was written on paper is what it is.
    if (!sale.IsNew() || sale.Type() != ClientType::SimplifiedInvoice || sale.doc.client == 0 || sale.InRecovery()
        || !IsPaidLater(sale))
        return {};
    const auto becomesInvoice = ask.ConfirmOrCancel(
        "A \"Fatura Simplificada\" fica paga ao emitir, embora vença em " + DateText(sale.doc.dueDate)
        + ": não conta como dívida do cliente. Se ele só paga depois, emitir Fatura, em alternativa?"
        + "\r\rSe paga sempre logo, escolher \"Pronto pagamento\" na ficha dele.");
    if (!becomesInvoice)
        return TRefusal();
    return *becomesInvoice ? TurnIntoInvoice(sale, false, ask) : TVerdict();
}

// What only a document that is going to be numbered has to pass.
static TVerdict CheckNumbering(TSale &sale)
{
    if (!sale.IsNew() || sale.IsTemplate())
        return {};
    const TClientDoc &doc = sale.doc;
    if (sale.ChoosesSeries()) {
        if (const TVerdict refusal = CheckSeriesRegistration(doc.type, sale.series.chosenId, sale.WorkDay))
            return refusal;
    }
    if (const TVerdict refusal = CheckCopiedNumber(sale.series, doc.type, doc.issueDate))
        return refusal;
    // Simplified invoices have taken their place.
    if (IsOneOf(doc.type, {ClientType::CashSale, ClientType::SalesTicket}))
        return TRefusal{"Este tipo de documento só pode ser emitido até " + DateText(QDate(2012, 12, 31)) + '.'};
    return CheckLastIssueDate(doc.type, sale.series.Chosen(), doc.issueDate);
}

static TVerdict CheckLoadingDate(const TClientDoc &doc)
{
    if (IsTransportDoc(doc.type) && doc.issueDate > doc.transportStart.date())
        return TRefusal{"Data de carga tem de ser superior ou igual à de emissão!", "Data"};
    return {};
}

TVerdict Pre_Posta(TSale &sale, TIssueAsk &ask)
{
    const TClientDoc &doc = sale.doc;
    if (!sale.LinesEditable())
        return doc.transportStart == sale.loaded.transportStart ? TVerdict() : CheckLoadingDate(doc);

    TVerdict refusal = CheckIssuer();
    if (!refusal)
        refusal = CheckClientGiven(sale);
    if (!refusal && sale.ChoosesSeries())
        refusal = CheckSeriesChosen(sale.series, doc.type, sale.WorkDay);
    if (!refusal)
        refusal = CheckSystemDateChange(sale, ask);
    if (!refusal && sale.IsNew() && !sale.IsTemplate())
        refusal = ConfirmToday(doc.type, sale.WorkDay, ask);
    if (!refusal && doc.dueDate < doc.issueDate)
        refusal = TRefusal{"Data de vencimento não pode ser inferior à data de emissão", "DocDataVenc"};
    if (!refusal)
        refusal = CheckLines(sale, ask);
    if (!refusal)
        refusal = CheckNoteRegime(sale);
    if (!refusal)
        refusal = CheckSimplifiedLimit(sale, ask);
    if (!refusal)
        refusal = CheckSimplifiedDueDate(sale, ask);
    if (!refusal && !ask.ConfirmPayment())
        refusal = TRefusal();
    if (!refusal)
        refusal = CheckNumbering(sale);
    return refusal ? refusal : CheckLoadingDate(doc);
}

namespace {

// All lines of one article.
struct TArticleSold
{
    int code = 0;
    QString description = {};
    long double cost = 0;
    long double net = 0;
    long double quantity = 0;
    bool isListed = false;  // with a price, in the sale's price list
};

}  // namespace

// Gives the lines their costs, and answers the articles in the order of their first lines.
static std::vector<TArticleSold> NoteCosts(TDocLines &lines, int priceList)
{
    std::vector<TArticleSold> sold;
    std::map<int, size_t> places;
    for (TDocLine &line : lines.rows) {
        if (line.article == 0 || line.IsText())
            continue;
        const auto [place, isNew] = places.try_emplace(line.article, sold.size());
        if (isNew) {
            const auto row = ReadRow(
                "SELECT A.DESCRICAO, A.ULTIMO_PRECO_CUSTO1, P.PRECO_MOEDA1 FROM ARTIGOS A"
                " LEFT JOIN PRECARIOS P ON P.CODIGO_PRECO = A.ID_ARTIGO AND P.CODIGO_PRECARIO = :PRECARIO"
                " WHERE A.ID_ARTIGO = :ARTIGO",
                {{"PRECARIO", priceList}, {"ARTIGO", line.article}});
            sold.push_back({.code = line.article});
            if (row) {
                sold.back().description = row->Text("DESCRICAO");
                sold.back().cost = row->Number("ULTIMO_PRECO_CUSTO1");
                sold.back().isListed = row->Number("PRECO_MOEDA1") != 0;
            }
        }
        TArticleSold &article = sold[place->second];
        line.cost = lines.pricing.InBoth(article.cost);
        article.net += LineSums(line, lines.pricing).net;
        article.quantity += line.quantity;
    }
    return sold;
}

static QString PriceWarning(const TSale &sale, const TArticleSold &article)
{
    // A note corrects what was charged, and sells nothing.
    if (article.cost <= 0 || article.quantity == 0
        || IsOneOf(sale.Type(), {ClientType::DebitNote, ClientType::CreditNote}))
        return {};
    const QString &mask = Company().maskPr;
    const long double price = VarRound(article.net / article.quantity, mask);
    const long double cost = VarRound(article.cost, mask);
    const QString opening = "• Artigo \"" + article.description + "\" - Preço real (" + FormatMask(mask, price);
    // The cost itself, rounded with VAT in it, may look a cent dearer without.
    const long double rounding = std::pow(10.0L, -MaskDecimals(mask)) / 2;
    if (sale.IsSupplierOrder() && price > cost && article.net / article.quantity - article.cost > rounding)
        return opening + ") é superior ao último preço de custo. (" + FormatMask(mask, cost) + ")\r\r";
    if (!sale.IsSupplierOrder() && price < cost)
        return opening + ") é inferior ao último preço de custo (" + FormatMask(mask, cost) + ").\r\r";
    return {};
}

static bool Charges(const TSale &sale)
{
    using namespace ClientType;
    return IsOneOf(sale.Type(), {Invoice, SimplifiedInvoice, DebitNote, Quote, ProForma, Order});
}

// Where the list has no price the cursor waits for one, and a quantity that is typed out of habit becomes the price.
// What was agreed in another document or a subscription is none.
static QString TypedPriceWarning(const TSale &sale, const TArticleSold &article)
{
    if (article.isListed || !Charges(sale) || sale.subscription != 0)
        return {};
    QList<TArticlePrice> listed = LoadArticlePrices(article.code);
    listed.removeIf([](const TArticlePrice &price) { return price.price1 == 0; });
    if (listed.isEmpty())
        return {};
    const auto [lowest, highest] = std::ranges::minmax(listed, {}, &TArticlePrice::price1);
    for (const TDocLine &line : sale.doc.lines.rows) {
        const long double price = line.price.first;
        const bool isTyped =
            line.article == article.code && line.Counts() && line.source == TLineSource() && price != 0;
        if (!isTyped || (price >= lowest.price1 / 2 && price <= highest.price1 * 2))
            continue;
        const TArticlePrice &usual = price < lowest.price1 ? lowest : highest;
        const QString &mask = Company().maskPr;
        return "• A linha \"" + line.description + "\" tem o preço " + FormatMask(mask, price) + ", e no preçário \""
               + usual.name + "\" custa " + FormatMask(mask, usual.price1) + ". Não será a quantidade?\r\r";
    }
    return {};
}

// What costs nothing because nobody gave it a price, or a discount took all of it. Articles whose cost has told already
// are not named again.
static QString UnpricedWarnings(const TSale &sale, const std::set<int> &named)
{
    // Guides often have no prices, but a work sheet's free lines have no card to take one from later.
    const bool charges = Charges(sale);
    QString warnings;
    for (const TDocLine &line : sale.doc.lines.rows) {
        const bool needsPrice = charges || (line.source.IsWorkSheet() && line.article == 0);
        const bool isFree = line.price.first == 0 || DiscountFactor(line) == 0;
        if (!needsPrice || !line.Counts() || !isFree || line.IsEcoTax() || named.contains(line.article))
            continue;
        const QString warning = "• A linha \"" + line.description + "\" "
                                + (line.price.first == 0 ? "não tem preço" : "tem 100% de desconto") + ".\r\r";
        if (!warnings.contains(warning))
            warnings += warning;
    }
    return warnings;
}

// A line below zero withholds nothing, so of an advance that it takes off the client withholds twice.
static QString WithholdingWarnings(const TSale &sale)
{
    if (!Charges(sale) || sale.subscription != 0 || sale.doc.totals.withholding.first == 0)
        return {};
    QString warnings;
    for (const TDocLine &line : sale.doc.lines.rows) {
        if (line.article == 0 || !line.Counts() || line.price.first >= 0)
            continue;
        const double rate =
            ReadValue("SELECT RET_FONTE_CLI FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO", {{"ARTIGO", line.article}})
                .toDouble();
        const long double tooMuch = -LineSums(line, sale.doc.lines.pricing).net * rate / 100;
        if (tooMuch > 0)
            warnings += "• A linha \"" + line.description + "\" tem preço negativo e não baixa a retenção: são retidos "
                        + FormatMask(Company().mask1, tooMuch)
                        + " a mais. Em vez dela, fature só o que falta, numa só linha, ou o orçamento por fases.\r\r";
    }
    return warnings;
}

// The quantity may have been a slip, and the goods would leave for nothing.
static QString UncountedWarnings(const TDocLines &lines)
{
    QString warnings;
    for (const TDocLine &line : lines.rows) {
        if (line.quantity == 0 && line.HasTerms() && line.kind == TLineKind::Own)
            warnings += "• A linha \"" + line.description + "\" não tem quantidade.\r\r";
    }
    return warnings;
}

// Notes for whoever resumes the sale, and not for the client.
static QString NotTakenWarnings(const TDocLines &lines)
{
    QString warnings;
    for (const TDocLine &line : lines.rows) {
        if (line.IsText() && line.description.startsWith(NotTaken))
            warnings += "• Falta resolver a linha \"" + line.description + "\".\r\r";
    }
    return warnings;
}

// Some businesses note the numbers only when they sell, so others of the article have to be there. A pro forma and, by
// default, a consignment name units that stay in stock.
static bool HasLeftStock(int article, const QString &serial)
{
    return RowExists(
        "SELECT MAX(N.NS_DISPONIVEL) FROM NUM_SERIE N LEFT JOIN DOC_DUMP_CLI L"
        " ON L.CODIGO_DUMP = N.NS_DOC_SAI_LIN AND L.CODIGO_DOCUMENTO + 0 = N.NS_DOC_SAI_CLI"
        " WHERE N.NS_ID_ARTIGO = :ARTIGO AND N.NS_NUM_SERIE = :NUMERO"
        " AND EXISTS (SELECT 1 FROM NUM_SERIE O WHERE O.NS_ID_ARTIGO = N.NS_ID_ARTIGO AND O.NS_DISPONIVEL = 'S')"
        " HAVING MAX(N.NS_DISPONIVEL) = 'N' AND MAX(COALESCE(L.MOVIMENTA_STOCK, 'S')) = 'S'",
        {{"ARTIGO", article}, {"NUMERO", serial}});
}

// Of units that are followed one by one, some would leave or come back unnoticed, and one that a pending bill or
// another till named too would leave twice.
static QString SerialWarnings(const TSale &sale, bool typeMovesStock)
{
    const bool takesUnits = sale.IsNew() && typeMovesStock && !BringsGoodsIn(sale.Type());
    QString warnings;
    for (const TDocLine &line : sale.doc.lines.rows) {
        for (const QString &serial : line.serials) {
            if (takesUnits && line.movesStock && HasLeftStock(line.article, serial))
                warnings +=
                    "• O número de série \"" + serial + "\" de \"" + line.description + "\" já não está em stock.\r\r";
        }
        if (!line.serials.isEmpty() && line.quantity > line.serials.size())
            warnings += "• A linha \"" + line.description + "\" tem a quantidade " + QuantityText(line.quantity)
                        + " e só " + QString::number(line.serials.size())
                        + (line.serials.size() == 1 ? " número" : " números") + " de série.\r\r";
    }
    return warnings;
}

// By default a consignment moves no stock: a return that was typed would add to it what never left.
static QString ReturnWarnings(const TSale &sale, bool typeMovesStock)
{
    if (!typeMovesStock || sale.Type() != ClientType::ReturnNote || sale.doc.client == 0)
        return {};
    QString warnings;
    std::set<int> seen;
    for (const TDocLine &line : sale.doc.lines.rows) {
        if (!line.movesStock || line.IsText() || line.source.line != 0 || !seen.insert(line.article).second)
            continue;
        const QVariant guide = ReadValue(
            "SELECT MAX(D.NUMERO) FROM DOC_CAB_CLI D JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
            " WHERE D.CODIGO_CLIENTE = :CLIENTE AND D.ID_EMPRESA + 0 = :EMPRESA AND D.CODIGO_TIPO + 0 = :TIPO"
            " AND D.CODIGO_ESTADO + 0 = :ABERTA AND L.ID_ARTIGO + 0 = :ARTIGO AND L.MOVIMENTA_STOCK = 'N'",
            {{"CLIENTE", sale.doc.client},
             {"EMPRESA", sale.doc.company},
             {"TIPO", ClientType::ConsignmentGuide},
             {"ABERTA", DocState::Open},
             {"ARTIGO", line.article}});
        if (!guide.isNull())
            warnings +=
                "• \"" + line.description + "\" está na guia de consignação nº " + FormatDocNumber(guide.toLongLong())
                + ", que não o tirou do stock: se vem dela, traga-o com \"Duplicar\", ou o stock fica a mais.\r\r";
    }
    return warnings;
}

// The client may be chosen after the invoice was copied.
static QString DeliveredToAnotherWarning(const TSale &sale)
{
    QString warnings;
    for (const TDocLine &line : sale.doc.lines.rows) {
        if (!sale.IsNew() || sale.doc.client == 0 || line.source.line != TLineSource::Copied)
            continue;
        const int client = LoadClientDocHeader(line.source.associated).value_or(TClientDoc()).client;
        if (client != 0 && client != sale.doc.client)
            warnings += "• \"" + line.description
                        + "\" é de outro cliente: a mercadoria saiu do stock com ela, e não sai"
                        + (IsTransportDoc(sale.Type()) ? " com esta guia.\r\r" : " com esta fatura.\r\r");
    }
    return warnings;
}

static QString GivenBackWarning(const TSale &sale)
{
    const long double tooMuch = sale.Type() == ClientType::CreditNote ? GivenBackTooMuch(sale.doc.lines) : 0;
    if (tooMuch == 0)
        return {};
    return "• Devolve mais " + FormatMask(Company().mask1, tooMuch)
           + " do que foi faturado: falta o desconto que a fatura tem numa linha própria. Para o trazer, cancele e volte a importar a fatura.\r\r";
}

// Cash VAT covers only sales to taxable persons. A private person's own number looks like a trader's.
static QString CashVATWarning(const TSale &sale)
{
    const TSeries *series = sale.series.Chosen();
    if (sale.Type() != ClientType::Invoice || !series || series->kind != SeriesKind::CashVAT || sale.settleAtIssue
        || sale.doc.totals.vat.first == 0 || BuyerTaxId(sale.doc).number != FinalConsumerNIF)
        return {};
    return "• O regime de IVA de caixa não abrange vendas a consumidor final: o IVA desta fatura é devido já, paga ou"
           " não. Escolha uma série normal.\r\r";
}

// Who ticks "Liquidar ao emitir" himself knows that the money has come, and a run of subscriptions asks for it.
static QString PaidTooEarlyWarning(const TSale &sale)
{
    if (!sale.settleAtIssue || !sale.OffersSettlement() || sale.subscription != 0 || !IsPaidLater(sale)
        || !PrintSettings().SettlesAtIssue())
        return {};
    return "• A fatura fica paga, embora só vença em " + DateText(sale.doc.dueDate)
           + ". Se o cliente paga depois, desmarque \"Liquidar ao emitir\".\r\r";
}

static bool UsesCredit(const TSale &sale, const TDocTypeParams &type)
{
    return sale.IsNew() && sale.Type() == ClientType::Invoice && sale.doc.client != 0 && type.inAccount
           && !sale.settleAtIssue;
}

static QString CreditWarning(const TSale &sale)
{
    const TSaleCredit &credit = sale.client.credit;
    const long double excess = Plain(credit.inUse + sale.doc.totals.total.first - credit.limit);
    if (credit.control != TSaleCredit::Limited || excess <= 0)
        return {};
    return "• O Cliente \"" + sale.doc.name
           + "\" excedeu o limite de crédito em: " + FormatMask(Company().mask1, excess) + "\r\r";
}

// A day may belong to another year where it is far ahead, and so may the first one of a whole year that has passed:
// that may have been invoiced elsewhere. An older subscription may have ended before an invoice that is due.
static TVerdict ConfirmSubscriptionDays(const TSale &sale, TAsk &ask)
{
    constexpr int Yearly = 12;
    const QDate end = sale.doc.subscriptionEnd, next = sale.doc.issueDate, today = Today();
    const bool startsInDoubt = sale.doc.issue.number >= Yearly ? next < today : next > today.addMonths(6);
    if (sale.IsNew() && startsInDoubt
        && !ask.Confirm("A avença é faturada pela primeira vez em " + DateText(next) + ".\r\rO ano está certo?",
                        TAsk::Preset::No))
        return TRefusal{{}, "DataEmis"};
    const bool isFarAhead = end >= today.addMonths(10) && end < next.addYears(1);
    const bool endsInDoubt =
        sale.IsNew() ? end < next : end != sale.loaded.subscriptionEnd && (end < today || next <= today || isFarAhead);
    if (!end.isValid() || !endsInDoubt
        || ask.Confirm(sale.IsNew() ? "A avença termina antes do primeiro processamento, e nunca será faturada."
                                      "\r\rGuardar mesmo assim?"
                                    : "A avença termina em " + DateText(end) + ".\r\rO ano está certo?",
                       TAsk::Preset::No))
        return {};
    return TRefusal{{}, "DataFim"};
}

// Each run would invoice another month of the rest.
static TVerdict ConfirmRestIsInvoiced(const TSale &sale, TAsk &ask)
{
    const QDate next = sale.doc.issueDate;
    const bool rested = !sale.IsNew() && sale.loaded.state != DocState::Open && sale.doc.state == DocState::Open;
    if (!rested || next != sale.loaded.issueDate || next >= Today()
        || ask.Confirm("A avença esteve parada, e a próxima fatura ainda é a de " + DateText(next)
                           + ". Faturar também o tempo em que parou? Se não, mude \"Data de processam.\"",
                       TAsk::Preset::No))
        return {};
    return TRefusal{{}, "DataEmis"};
}

TVerdict Confirma(TSale &sale, TIssueAsk &ask)
{
    if (!sale.LinesEditable())
        return {};
    for (TDocLine &line : sale.doc.lines.rows) {
        if (line.shortDescription.isEmpty())
            line.shortDescription = line.description;
    }
    if (sale.IsTemplate()) {
        const TVerdict refusal = ConfirmRestIsInvoiced(sale, ask);
        return refusal ? refusal : ConfirmSubscriptionDays(sale, ask);
    }

    const TDocTypeParams type = DocTypeParams(sale.Type());
    const TStockWarnings stock = CheckStock(sale, type.movesStock);
    const std::vector<TArticleSold> sold = NoteCosts(sale.doc.lines, sale.priceList);
    QString priceWarnings;
    std::set<int> named;
    for (const TArticleSold &article : sold) {
        const QString warning = PriceWarning(sale, article);
        if (!warning.isEmpty())
            named.insert(article.code);
        priceWarnings += warning.isEmpty() ? TypedPriceWarning(sale, article) : warning;
    }
    QString warnings = stock.text + NotTakenWarnings(sale.doc.lines) + UncountedWarnings(sale.doc.lines)
                       + SerialWarnings(sale, type.movesStock) + ReturnWarnings(sale, type.movesStock)
                       + DeliveredToAnotherWarning(sale) + GivenBackWarning(sale) + CashVATWarning(sale)
                       + PaidTooEarlyWarning(sale) + UnpricedWarnings(sale, named) + WithholdingWarnings(sale)
                       + priceWarnings;
    QString creditWarning;
    if (UsesCredit(sale, type)) {
        // Other tills may have sold to the client since he was chosen.
        RefreshCredit(sale);
        if (sale.client.credit.control == TSaleCredit::Blocked)
            return TRefusal{"O Cliente \"" + sale.doc.name + "\" tem o " + sale.client.credit.text};
        creditWarning = CreditWarning(sale);
        warnings += creditWarning;
    }

    if (stock.forbidden)
        return TRefusal{warnings.trimmed(), LinesControl};
    if (!warnings.isEmpty() && !ask.AcceptWarnings(warnings + "Continuar?"))
        return TRefusal{{}, LinesControl};
    if (!creditWarning.isEmpty()) {
        AdminLog(
            LogCategory::Settings, 0,
            "Autorização para exceder o limite de crédito do cliente \"" + QString::number(sale.doc.client) + "\".");
    }
    return {};
}
