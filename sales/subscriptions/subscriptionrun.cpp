/*
 * Finds the subscriptions that are due and invoices them one by one with nobody to answer
 * questions. RunSubscriptions calls Process for each; that starts a new sale, has Invoice fill it
 * from the stored subscription and issue it, and sorts the outcome. Throughout, an empty verdict
 * means go on, one with text is a refusal to report, and one without text stops the run.
 * TUnattendedAsk gives the fixed answers and keeps what was said, and the verdicts on series are
 * shared by the whole run.
 */
#include "sales/subscriptions/subscriptionrun.h"

#include "frame/data/sql.h"
#include "frame/start/session.h"
#include "sales/salelines.h"
#include "sales/saleposting.h"

QString DueCondition()
{
    // A last period may be invoiced after the end, but nobody who left long ago gets one. Who leaves with a month owes
    // the invoice of its last day too, unless that is for a year ahead.
    constexpr int MonthsAfterEnd = 3;
    const QDate today = ServerNow().date();
    // On 15 June %3 is that day and %4 is 15 March. An end on 31 March with the next date on 1
    // March is still due, as the end is later than the date. With both on 31 March it is due if
    // NUMERO is below 12, because the day after the end is the first of a month; with both on 30
    // March it is not.
    return QString(
               "A.ID_EMPRESA = %1 AND A.CODIGO_ESTADO = %2 AND A.DATA_EMISSAO <= %3"
               " AND (A.DATA_FIM IS NULL OR A.DATA_FIM >= %3 OR (A.DATA_FIM >= %4 AND (A.DATA_FIM > A.DATA_EMISSAO"
               " OR (A.DATA_FIM = A.DATA_EMISSAO AND A.NUMERO < 12 AND EXTRACT(DAY FROM A.DATA_FIM + 1) = 1))))")
        .arg(CurrentCompanyId())
        .arg(DocState::Open)
        .arg(SQLDate(today), SQLDate(today.addMonths(-MonthsAfterEnd)));
}

QList<TDueSubscription> DueSubscriptions()
{
    QList<TDueSubscription> due;
    ForEachRow(
        "SELECT CODIGO_DOCUMENTO, DATA_EMISSAO, DATA_VENCIMENTO, CLIENTE_NOME, CODIGO_MODO_PAG"
        " FROM DOC_CAB_CLI_AV A WHERE "
            + DueCondition() + " ORDER BY DATA_EMISSAO, CODIGO_DOCUMENTO",
        {}, [&due](const TRow &row) {
            const QDate date = row.Date("DATA_EMISSAO");
            // Dated 1 March and payable on 1 March, with a mode of payment, it counts as paid at
            // once; payable on 31 March, or without a mode, it does not.
            due.append({row.Int("CODIGO_DOCUMENTO"), date, row.Text("CLIENTE_NOME"),
                        row.Int("CODIGO_MODO_PAG") != 0 && row.Date("DATA_VENCIMENTO") <= date});
        });
    return due;
}

namespace {

// Nobody attends a thousand invoices: what would be said is kept, and what would be chosen is not.
class TUnattendedAsk : public TLineAsk, public TIssueAsk
{
public:
    explicit TUnattendedAsk(bool acceptsWarnings) : m_acceptsWarnings(acceptsWarnings) {}

    QStringList told;
    // Filled only when warnings were declined. Process tells a warning from a refusal by it.
    QString declinedWarnings;

    void Tell(const QString &text, Tone) override { told << text; }
    // The subscription's values were confirmed when they were typed.
    bool Confirm(const QString &, Preset) override { return true; }
    // From here on each answer is the one that picks nothing: no text, no authority, no rate,
    // price, article or serial number.
    std::optional<QString> Input(const QString &, const QString &, int) override { return {}; }
    bool Authorise(const QString &) override { return false; }
    int ChooseVATRate(long double) override { return 0; }
    std::optional<long double> ChoosePrice(int) override { return {}; }
    std::optional<TArticleKey> ChooseAlternative(const std::vector<TArticleKey> &) override { return {}; }
    QStringList ChooseSerialNumbers(const TDocLine &) override { return {}; }
    Answer AskYesOrCancel(const QString &, bool) override { return Answer::Cancel; }
    bool AcceptWarnings(const QString &question) override
    {
        if (!m_acceptsWarnings)
            declinedWarnings = question.section("\r\r", 0, -2);
        return m_acceptsWarnings;
    }

private:
    bool m_acceptsWarnings;
};

// What is known of each series, so that a question about it comes once in a run.
using TSeriesVerdicts = std::map<int, TVerdict>;

// Who the client is comes from his card of today; what was agreed with him, from the subscription.
void CopyHeader(TSale &sale, const TClientDoc &agreed, TAsk &ask)
{
    // The client is loaded first, so that the agreed values written below stand wherever both fill
    // the same field.
    Carrega_Cliente(sale, agreed.client, ask);
    TClientDoc &doc = sale.doc;
    // With a head office, the billing stays as loading the client left it.
    if (!sale.client.hasHeadOffice)
        doc.billing = agreed.billing;
    doc.delivery = agreed.delivery;
    doc.loading = agreed.loading;
    doc.project = agreed.project;
    doc.salesman = agreed.salesman;
    doc.paymentMode = agreed.paymentMode;
    doc.shippingMode = agreed.shippingMode;
    doc.cheque = {agreed.cheque.bank, agreed.cheque.number, doc.issueDate};
    doc.clientReference = agreed.clientReference;
    doc.notes = agreed.notes;
    doc.vehicle = agreed.vehicle;
    doc.exemptDiscounts = agreed.exemptDiscounts;
    // Without a term, the same number of days is given as was agreed: a subscription dated 1 March
    // and due on 11 March gives 10 days, so an invoice of 5 March is due on 15 March.
    if (agreed.paymentTerm != 0)
        SetPaymentTerm(sale, agreed.paymentTerm);
    else
        SetDueDate(sale, doc.issueDate.addDays(agreed.issueDate.daysTo(agreed.dueDate)));
}

// Prices and discounts stay as they were agreed; rates and descriptions have to be those of today.
TVerdict CopyLines(TSale &sale, const TClientDoc &agreed, TLineAsk &ask)
{
    TDocLines &lines = sale.doc.lines;
    // Only the rows are replaced. The sale keeps its own pricing, and the agreed lines are turned
    // into lines with VAT when that pricing includes it.
    lines.rows = (lines.pricing.includesVAT ? WithVAT(agreed.lines) : agreed.lines).rows;
    for (TDocLine &line : lines.rows) {
        // The check gets a copy, so that whatever else it changes in the line is lost. Only the
        // description and the VAT are taken from it, and prices and discounts stay as agreed.
        TDocLine checked = line;
        if (CheckSaleLine(sale, checked, ask))
            return TRefusal{"A taxa de IVA de \"" + line.description + "\" já não existe. Corrigir a avença."};
        // The code came with the subscription's stored line, and the invoice's line must not carry
        // it.
        line.code = 0;
        line.description = checked.description;
        line.vat = checked.vat;
    }
    return {};
}

TVerdict ChooseSeries(TSale &sale, int series, TSeriesVerdicts &known)
{
    sale.series.chosenId = series;
    // A cash VAT series is told apart from the other unusable ones because the user has something
    // else to do about it.
    if (!sale.series.Chosen()) {
        if (!UsesCashVAT(sale.WorkDay)
            && RowExists("SELECT 1 FROM DOC_SERIES WHERE SRS_ID = :SERIE AND SRS_TIPO = :TIPO",
                         {{"SERIE", series}, {"TIPO", SeriesKind::CashVAT}}))
            return TRefusal{
                "A série da avença é de IVA de caixa, regime que a empresa já não tem. Escolher na avença"
                " uma série normal."};
        return TRefusal{QString("A série da avença não está ativa ou não tem registo AT para faturas. Escolher outra na"
                                " avença, ou aceder a ")
                        + SeriesMenu + '.'};
    }
    // An empty verdict is remembered too, so a good series is also checked once. The test has to
    // be contains: reading known[series] first would add an empty verdict, which passes for a good
    // one.
    if (!known.contains(series))
        known[series] = CheckSeriesRegistration(sale.Type(), series, sale.WorkDay);
    return known[series];
}

TVerdict Invoice(TSale &sale, const TDueSubscription &due, TUnattendedAsk &ask, TSeriesVerdicts &series)
{
    std::optional<TClientDoc> agreed;
    {
        // The snapshot lasts for the loading only and is gone before the invoice is posted.
        const TSnapshot snapshot;
        agreed = LoadClientDoc(due.code, TDocTables::Subscriptions);
    }
    if (!agreed)
        return TRefusal{"A avença foi eliminada noutro posto."};
    if (RowExists("SELECT 1 FROM CLIENTES WHERE CODIGO_CLIENTE = :CLIENTE AND CLI_ATIVO = 'N'",
                  {{"CLIENTE", agreed->client}}))
        return TRefusal{
            "A ficha do cliente não está ativa. Se ele saiu, tirar o visto de \"Ativa\" na avença; se não, voltar a pôr"
            " o de \"Ativo\" na ficha."};
    sale.subscription = due.code;
    // The date as it was listed, not the one just loaded, so that a period invoiced in the
    // meantime can be refused.
    sale.subscriptionDate = due.date;
    CopyHeader(sale, *agreed, ask);
    // A refused series skips the lines, and any refusal skips the issue.
    TVerdict refusal = ChooseSeries(sale, agreed->series, series);
    if (!refusal)
        refusal = CopyLines(sale, *agreed, ask);
    return refusal ? refusal : IssueSale(sale, ask);
}

// False when the user gave up waiting for another workstation.
bool Process(const TDueSubscription &due, const TSubscriptionRun &run, TSeriesVerdicts &series,
             TSubscriptionResult &result)
{
    // Each subscription has its own answers and its own sale, so nothing said about one is
    // reported under the next.
    TUnattendedAsk ask(run.despiteWarnings);
    TSale sale = NewSale({.type = ClientType::Invoice}, ask);
    // About the series that would be proposed, which is not the one used.
    ask.told.clear();
    sale.settleAtIssue = run.withReceipts && due.paidAtOnce;
    const TVerdict refusal = Invoice(sale, due, ask, series);
    if (!refusal) {
        result.invoices << sale.doc.code;
        for (const QString &text : std::as_const(ask.told))
            result.remarks.append({due, text});
    } else if (!ask.declinedWarnings.isEmpty()) {
        result.warned.append({due, ask.declinedWarnings});
    } else if (!refusal->text.isEmpty()) {
        result.refused.append({due, refusal->text});
    } else {
        return false;
    }
    return true;
}

}  // namespace

TSubscriptionResult RunSubscriptions(const QList<TDueSubscription> &due, const TSubscriptionRun &run)
{
    TSubscriptionResult result;
    TSeriesVerdicts series;
    try {
        // The progress is asked first, and its false keeps Process from being called. If it
        // answers false at 3 of 10, three were dealt with and seven were not tried.
        for (int done = 0; done < due.size() && !result.stopped; ++done)
            result.stopped = (run.goOn && !run.goOn(done)) || !Process(due[done], run, series, result);
    } catch (const EDatabaseError &error) {
        // What was done before the error stays in the result. The subscription that met it is in
        // none of the lists, and the text in failure sets this apart from a stop by the user.
        result.stopped = true;
        result.failure = error.Text();
    }
    return result;
}
