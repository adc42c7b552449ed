#include "backup/upgrade/steps/purchasesteps.h"

#include "backup/upgrade/conversionrun.h"
#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/values/rounding.h"
#include "purchases/openlines.h"
#include "purchases/purchaseimport.h"
#include "purchases/supplierdocstate.h"

namespace Upgrade {

using namespace SupplierType;

// The rows of a payment of several documents, which its negative DOC_REF names.
static const QString OfGroup = " WHERE RA_ID_EMPRESA = :ID_EMPRESA AND RA_CODIGO_DOCUMENTO = :DOC_REF";

void RenumberPurchases(TConversionRun &run)
{
    constexpr qint64 NumbersOfYear = 1'000'000;
    const std::vector<TRow> docs = ReadRows(
        "SELECT ID_EMPRESA, CODIGO_TIPO, DATA_EMISSAO, CODIGO_DOCUMENTO, DOC_REF FROM DOC_CAB_FORN ORDER BY 1, 2, 3, 4");
    std::map<std::tuple<int, int, int>, int> counters;
    qint64 done = 0;
    for (const TRow &doc : docs) {
        const int year = doc.Date("DATA_EMISSAO").year();
        const qint64 number = year * NumbersOfYear + ++counters[{doc.Int("ID_EMPRESA"), doc.Int("CODIGO_TIPO"), year}];
        TParams changes{{"NUMERO", number}};
        if (doc.Int("CODIGO_TIPO") == Payment && doc.Int("DOC_REF") < 0) {
            // Positive for now, so that no row is taken for that of a payment still to come.
            TParams params = doc.Columns();
            params.Set("NUMERO", number);
            ExecSQL("UPDATE RECIBOS_AGRUP_FORN SET RA_CODIGO_DOCUMENTO = :NUMERO" + OfGroup, params);
            changes.Set("DOC_REF", -number);
        }
        UpdateRow("DOC_CAB_FORN", {{"CODIGO_DOCUMENTO", doc.Int("CODIGO_DOCUMENTO")}}, changes);
        run.Advance(++done, std::ssize(docs));
    }
    ExecSQL("UPDATE RECIBOS_AGRUP_FORN SET RA_CODIGO_DOCUMENTO = -RA_CODIGO_DOCUMENTO WHERE RA_CODIGO_DOCUMENTO > 0");
}

void SettleCashPurchases(TConversionRun &)
{
    ExecSQL(
        "UPDATE DOC_CAB_FORN SET VALOR_LIQUIDADO1 = VALOR_TOTAL1, VALOR_LIQUIDADO2 = VALOR_TOTAL2,"
        " CODIGO_ESTADO = :LIQUIDADO WHERE CODIGO_TIPO = :TIPO AND VALOR_LIQUIDADO1 = 0 AND CODIGO_ESTADO <> :ANULADO",
        {{"LIQUIDADO", DocState::Settled}, {"TIPO", CashPurchase}, {"ANULADO", DocState::Cancelled}});
}

void DropRepeatedPaymentRows(TConversionRun &)
{
    for (const TRow &payment :
         ReadRows("SELECT ID_EMPRESA, DOC_REF FROM DOC_CAB_FORN P WHERE CODIGO_TIPO = :PAGAMENTO AND DOC_REF < 0"
                  " AND VALOR_TOTAL1 < (SELECT SUM(RA_VALOR_LIQUIDADO1) FROM RECIBOS_AGRUP_FORN"
                  " WHERE RA_ID_EMPRESA = P.ID_EMPRESA AND RA_CODIGO_DOCUMENTO = P.DOC_REF)",
                  {{"PAGAMENTO", Payment}})) {
        const std::vector<TRow> rows =
            ReadRows("SELECT DISTINCT * FROM RECIBOS_AGRUP_FORN" + OfGroup, payment.Columns());
        ExecSQL("DELETE FROM RECIBOS_AGRUP_FORN" + OfGroup, payment.Columns());
        for (const TRow &row : rows)
            InsertRow("RECIBOS_AGRUP_FORN", row.Columns());
    }
}

void SettlePurchasesWithoutValue(TConversionRun &)
{
    ExecSQL("UPDATE DOC_CAB_FORN SET CODIGO_ESTADO = :LIQUIDADO WHERE VALOR_TOTAL1 = 0 AND CODIGO_TIPO IN "
                + SQLList(SupplierType::Owed) + " AND CODIGO_ESTADO IN " + SQLList({DocState::Open, DocState::Closed}),
            {{"LIQUIDADO", DocState::Settled}});
}

void DropPaymentsOfCancelled(TConversionRun &)
{
    const TParams codes{{"PAGAMENTO", Payment}, {"ANULADO", DocState::Cancelled}};
    ExecSQL(
        "DELETE FROM DOC_CAB_FORN P WHERE CODIGO_TIPO = :PAGAMENTO"
        " AND EXISTS(SELECT 1 FROM DOC_CAB_FORN WHERE CODIGO_DOCUMENTO = P.DOC_REF AND CODIGO_ESTADO = :ANULADO)",
        codes);
    for (const TRow &part :
         ReadRows("SELECT P.CODIGO_DOCUMENTO, P.ID_EMPRESA, P.DOC_REF, R.RA_DOC_ASS, R.RA_VALOR_LIQUIDADO1 AS VALOR"
                  " FROM DOC_CAB_FORN P"
                  " JOIN RECIBOS_AGRUP_FORN R ON R.RA_CODIGO_DOCUMENTO = P.DOC_REF AND R.RA_ID_EMPRESA = P.ID_EMPRESA"
                  " JOIN DOC_CAB_FORN D ON D.CODIGO_DOCUMENTO = R.RA_DOC_ASS"
                  " WHERE P.CODIGO_TIPO = :PAGAMENTO AND P.DOC_REF = -P.NUMERO AND D.CODIGO_ESTADO = :ANULADO",
                  codes)) {
        const TParams params = part.Columns();
        ExecSQL(
            "UPDATE DOC_CAB_FORN SET VALOR_TOTAL1 = VALOR_TOTAL1 - :VALOR, VALOR_TOTAL2 = VALOR_TOTAL2"
            " - COALESCE(VALOR_TOTAL2 / NULLIF(VALOR_TOTAL1, 0), 0) * :VALOR WHERE CODIGO_DOCUMENTO = :CODIGO_DOCUMENTO",
            params);
        ExecSQL("DELETE FROM RECIBOS_AGRUP_FORN" + OfGroup + " AND RA_DOC_ASS = :RA_DOC_ASS", params);
        if (!RowExists("SELECT 1 FROM RECIBOS_AGRUP_FORN" + OfGroup, params))
            ExecSQL("DELETE FROM DOC_CAB_FORN WHERE CODIGO_DOCUMENTO = :CODIGO_DOCUMENTO", params);
    }
}

// A line counts for the document that has gathered it, beside that document's own.
void SumWithholdings(TConversionRun &)
{
    for (const TRow &sum : ReadRows("SELECT IIF(CODIGO_DOC_ASSOC > 0, CODIGO_DOC_ASSOC, CODIGO_DOCUMENTO) AS DOC,"
                                    " SUM(SUB_TOTAL1 * (1 - COALESCE(DESCONTO, 0) / 100) * RET / 100) AS RET1,"
                                    " SUM(SUB_TOTAL2 * (1 - COALESCE(DESCONTO, 0) / 100) * RET / 100) AS RET2"
                                    " FROM DOC_DUMP_FORN WHERE RET > 0 GROUP BY 1")) {
        ExecSQL("UPDATE DOC_CAB_FORN SET VALOR_RET1 = :RET1, VALOR_RET2 = :RET2 WHERE CODIGO_DOCUMENTO = :DOC",
                {{"RET1", VarRound(sum.Value("RET1"), 2)},
                 {"RET2", VarRound(sum.Value("RET2"), 2)},
                 {"DOC", sum.Int("DOC")}});
    }
}

// The line of the same goods that has enough left of them, and of several the one nearest in price. Else that which has
// the most left.
static TOpenLine *ConsignedLine(std::vector<TOpenLine> &consigned, const TDocLine &returned)
{
    const auto order = [&returned](const TOpenLine &line) {
        const long double offPrice = std::abs(line.line.price.first - returned.price.first);
        return line.Left() >= returned.quantity ? std::pair(0, offPrice) : std::pair(1, -line.Left());
    };
    TOpenLine *found = nullptr;
    for (TOpenLine &line : consigned) {
        const TDocLine &goods = line.line;
        const bool same = goods.Counts() && goods.article == returned.article && goods.batch == returned.batch
                          && (goods.article != 0 || goods.description == returned.description);
        if (same && (!found || order(line) < order(*found)))
            found = &line;
    }
    return found;
}

// A returned line did not name the line of its guide, and the first return closed a guide for good.
void TieReturnsToConsignments(TConversionRun &run)
{
    const std::vector<TRow> guides = ReadRows(
        "SELECT DISTINCT DOC_REF FROM DOC_CAB_FORN WHERE CODIGO_TIPO = :DEVOLUCAO AND DOC_REF > 0"
        " AND CODIGO_ESTADO <> :ANULADO",
        {{"DEVOLUCAO", ReturnNote}, {"ANULADO", DocState::Cancelled}});
    QStringList reopened;
    qint64 done = 0;
    for (const TRow &row : guides) {
        const int guide = row.Int("DOC_REF");
        std::vector<TOpenLine> consigned = OpenLines(guide);
        // Who charges them does not matter here.
        for (TOpenLine &line : consigned)
            line.gatherer = 0;
        for (const int note : ReturnNotesOf(guide)) {
            const TSupplierDoc returned = LoadSupplierDoc(note).value();
            for (const TDocLine &line : returned.lines.rows) {
                TOpenLine *origin = line.Counts() && line.source.line == 0 ? ConsignedLine(consigned, line) : nullptr;
                if (!origin)
                    continue;
                origin->returned += line.quantity;
                UpdateRow("DOC_DUMP_FORN", {{"CODIGO_DUMP", line.code}}, {{"DOC_REF_DUMP", origin->line.code}});
            }
        }
        const bool wasClosed = IsClosedByHand(guide);
        UpdateSupplierDocState(guide);
        if (wasClosed)
            reopened << SupplierDocTitle(LoadSupplierDocHeader(guide).value());
        run.Advance(++done, std::ssize(guides));
    }
    run.NoticeOf(reopened,
                 "Estavam fechadas desde a primeira devolução, embora falte devolver ou faturar mercadoria, e voltam a"
                 " estar em aberto. As que já não interessam fecham-se em \"Estado\"",
                 "Consignação de novo em aberto");
}

// The last return closed a guide although a credit note had taken its goods off the debt, and no invoice could charge
// them any more.
void ReopenCreditedConsignments(TConversionRun &run)
{
    const auto isHere = [](const TOpenLine &line) { return line.line.Counts() && line.Left() > 0; };
    QStringList reopened;
    for (const TRow &row :
         ReadRows("SELECT DISTINCT G.CODIGO_DOCUMENTO FROM DOC_CAB_FORN N"
                  " JOIN DOC_CAB_FORN G ON G.CODIGO_DOCUMENTO = N.DOC_REF"
                  " WHERE N.CODIGO_TIPO = :DEVOLUCAO AND N.CODIGO_ESTADO <> :ANULADO AND G.CODIGO_ESTADO = :FECHADO",
                  {{"DEVOLUCAO", ReturnNote}, {"ANULADO", DocState::Cancelled}, {"FECHADO", DocState::Closed}})) {
        const int guide = row.Int("CODIGO_DOCUMENTO");
        // With goods that are still here, only the user can have closed it.
        if (!IsClosedByHand(guide) || std::ranges::any_of(OpenLines(guide), isHere))
            continue;
        UpdateSupplierDocState(guide);
        reopened << SupplierDocTitle(LoadSupplierDocHeader(guide).value());
    }
    run.NoticeOf(
        reopened,
        "Uma nota de crédito descontou mercadoria devolvida que nenhuma fatura cobrou. Estas consignações voltam"
        " a estar em aberto, para que a fatura a cobre",
        "Consignação creditada de novo em aberto");
}

// What the supplier's account shows of a purchase.
static long double OwedOn(int code)
{
    const TSupplierDoc doc = LoadSupplierDocHeader(code).value();
    const bool owed = IsOwedDoc(doc.type) && IsOneOf(doc.state, DocState::Unsettled);
    return owed ? std::abs(VarRound(doc.totals.total.first - doc.settled.first, 2)) : 0;
}

// A document stayed closed when the one that had gathered it let it go, and was then owed by nobody. But what the
// business took for paid stays so, also where no payment shows it: it must not be paid twice.
void RestatePurchases(TConversionRun &run)
{
    if (run.HasPresentRules())
        return;
    const std::vector<TRow> docs = ReadRows(
        "SELECT D.ID_EMPRESA, D.CODIGO_DOCUMENTO, D.CODIGO_ESTADO, D.NUMERO, T.DESCRICAO"
        " FROM DOC_CAB_FORN D LEFT JOIN TIPOS_DOCUMENTO T ON T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = D.CODIGO_TIPO"
        " WHERE D.CODIGO_TIPO <> :PAGAMENTO ORDER BY 1, 2",
        {{"PAGAMENTO", Payment}});
    QStringList reopened;
    QStringList withoutPayment;
    int company = 0;
    qint64 done = 0;
    for (const TRow &doc : docs) {
        // Its decimals round the amounts.
        if (std::exchange(company, doc.Int("ID_EMPRESA")) != doc.Int("ID_EMPRESA"))
            LoadCompany(company);
        const int code = doc.Int("CODIGO_DOCUMENTO");
        const bool wasClosed = doc.Int("CODIGO_ESTADO") == DocState::Closed;
        const long double before = OwedOn(code);
        TTransaction attempt;
        // The business has closed its old guides, and they are not to come back.
        UpdateSupplierDocState(code, IsClosedByHand(code));
        const bool owesMore = OwedOn(code) > before;
        if (owesMore)
            (wasClosed ? reopened : withoutPayment)
                << doc.Text("DESCRICAO") + ' ' + FormatDocNumber(doc.Large("NUMERO"));
        if (!owesMore || wasClosed)
            attempt.Commit();
        run.Advance(++done, std::ssize(docs));
    }
    const QString check = "Conferir a conta corrente dos fornecedores.\r\r";
    run.NoticeOf(reopened, check + "Estavam fechados sem que outro documento os cobrasse, e voltam a estar em dívida",
                 "Compra de novo em dívida");
    run.NoticeOf(withoutPayment, check + "Continuam dados como pagos, no todo ou em parte, sem haver pagamento",
                 "Compra liquidada sem pagamento");
}

// An order that its user had opened again for the rest of its goods went on counting as received. Conversions have kept
// those rows until now.
void RestateReopenedOrders(TConversionRun &run)
{
    QStringList awaited;
    for (const TRow &order :
         ReadRows("SELECT CODIGO_DOCUMENTO, NUMERO FROM DOC_CAB_CLI"
                  " WHERE CODIGO_TIPO = :ENCOMENDA AND CODIGO_ESTADO = :ABERTO AND DCC_IMPORTED = 'S' ORDER BY 1",
                  {{"ENCOMENDA", ClientType::SupplierOrder}, {"ABERTO", DocState::Open}})) {
        const int code = order.Int("CODIGO_DOCUMENTO");
        RestateOrder(code);
        if (LoadClientDocHeader(code)->importState != "S")
            awaited << FormatDocNumber(order.Large("NUMERO"));
    }
    run.NoticeOf(
        awaited,
        "Há encomendas a fornecedores que foram recebidas em parte e abertas de novo. O que falta delas volta a"
        " contar como encomendado. As que já não interessam fecham-se em \"Estado\"",
        "Encomenda a fornecedor ainda por receber");
}

}  // namespace Upgrade
