/*
 * Works out what is owed to a supplier, as balances and as a statement of movements, in the
 * company's first currency. LoadSupplierBalances sums document headers in the database.
 * LoadSupplierStatement goes through the rows one at a time: MovementOf gives a row its plain
 * effect on the balance, and EffectInPeriod corrects it with the parts that GatheredParts has
 * collected beforehand. Those parts say which document took over how much of another, and when, so
 * that a debt moved between documents is counted once. Both loaders hold a snapshot while they run
 * their several queries.
 */
#include "purchases/account/supplieraccount.h"

#include "documents/amounts.h"
#include "documents/pendingdocs.h"
#include "documents/purchaseamounts.h"
#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/values/rounding.h"
#include "purchases/openlines.h"
#include "purchases/supplierdocstate.h"

using namespace SupplierType;

static long double Rounded(long double amount)
{
    return VarRound(amount, Company().mask1);
}

// How the total of a document moves the balance. What is settled at its issue does not.
static int SignInBalance(int type)
{
    // A credit note of 50 moves the balance by -50 and an owed document of 50 by +50. Other types
    // give 0, and so does a payment of one, since MovementOf takes its sign from here.
    return type == CreditNote ? -1 : IsOwedDoc(TSupplierType(type)) ? 1 : 0;
}

QString SupplierAccountTitle(const TSupplier &supplier)
{
    return "Conta Corrente do Fornecedor: " + supplier.name.left(50);
}

QString SupplierAccountTypes()
{
    return SQLList(SupplierType::Invoicing);
}

namespace {

// What one document charges of another.
struct TGatheredPart
{
    // The document that loses the part, issued on issueDate; gatherer is the one that takes it, on
    // the date in gathered. For money paid ahead, doc is the payment itself.
    int doc = 0;
    QDate issueDate = {};
    bool closed = false;  // nothing of it is left
    int gatherer = 0;
    QDate gathered = {};
    long double worth = 0;  // with its sign in the balance
};

}  // namespace

// Together they come to what the document has lost, also to the cents by which its own total differs from its lines.
static void AddPartsOf(std::vector<TGatheredPart> &parts, TGatheredPart part, int type, long double lost)
{
    const int sign = SignInBalance(type);
    std::map<int, std::vector<TDocLine>> lines;
    for (const TOpenLine &line : OpenLines(part.doc)) {
        // Gatherer 0 marks a line that no other document has taken.
        if (line.gatherer != 0)
            lines[line.gatherer].push_back(line.line);
    }
    for (const auto &[gatherer, charged] : lines) {
        part.gatherer = gatherer;
        part.gathered = LoadSupplierDocHeader(gatherer).value().issueDate;
        // The last gatherer, by code, gets whatever remains. With 100.01 lost and lines worth 60
        // under document 7 and 40 under document 9, 7 gets 60 and 9 gets 40.01.
        const bool last = gatherer == lines.rbegin()->first;
        part.worth = last ? lost : ChargedFor(charged);
        // Must come before the sign is applied, since lost is kept unsigned.
        lost -= part.worth;
        part.worth *= sign;
        parts.push_back(part);
    }
}

// What is paid ahead counts from the day of its document, as in the lists of what is pending: as if that document took
// the payment over.
static std::vector<TGatheredPart> PaidAhead(int supplier)
{
    std::vector<TGatheredPart> parts;
    // A grouped payment gives a row for each of its documents with the amount settled there; a
    // single one falls back on DOC_REF and its own total. Only documents dated after the payment
    // stay. The parts are marked closed because MovementOf already counts the payment in full,
    // with nothing to take off.
    for (const TRow &row : ReadRows(
             "SELECT R.CODIGO_DOCUMENTO AS PAGAMENTO, R.DATA_EMISSAO AS PAGO, D.CODIGO_DOCUMENTO, D.DATA_EMISSAO,"
             " D.CODIGO_TIPO, COALESCE(G.RA_VALOR_LIQUIDADO1, R.VALOR_TOTAL1) AS VALOR FROM DOC_CAB_FORN R"
             " LEFT JOIN RECIBOS_AGRUP_FORN G ON G.RA_CODIGO_DOCUMENTO = R.DOC_REF AND G.RA_ID_EMPRESA = R.ID_EMPRESA"
             " LEFT JOIN DOC_CAB_FORN D ON D.CODIGO_DOCUMENTO = COALESCE(G.RA_DOC_ASS, R.DOC_REF)"
             " WHERE R.CODIGO_FORNECEDOR = :FORNECEDOR AND R.CODIGO_TIPO + 0 = :PAGAMENTO"
             " AND D.DATA_EMISSAO > R.DATA_EMISSAO",
             {{"FORNECEDOR", supplier}, {"PAGAMENTO", Payment}}))
        parts.push_back({.doc = row.Int("PAGAMENTO"),
                         .issueDate = row.Date("PAGO"),
                         .closed = true,
                         .gatherer = row.Int("CODIGO_DOCUMENTO"),
                         .gathered = row.Date("DATA_EMISSAO"),
                         .worth = SignInBalance(row.Int("CODIGO_TIPO")) * Rounded(row.Number("VALOR"))});
    return parts;
}

static std::vector<TGatheredPart> GatheredParts(int supplier)
{
    std::vector<TGatheredPart> parts = PaidAhead(supplier);
    // K are the supplier's documents that gathered others, L the lines they took and D the
    // documents those lines came from. DISTINCT is needed because AddPartsOf reads all lines of a
    // document itself: one that came back twice would have its parts counted twice.
    for (const TRow &row :
         ReadRows("SELECT DISTINCT D.CODIGO_DOCUMENTO, D.CODIGO_TIPO, D.CODIGO_ESTADO, D.DATA_EMISSAO,"
                  " D.VALOR_LIQUIDADO1"
                  " FROM DOC_CAB_FORN K"
                  " LEFT JOIN DOC_DUMP_FORN L ON L.CODIGO_DOC_ASSOC = K.CODIGO_DOCUMENTO"
                  " LEFT JOIN DOC_CAB_FORN D ON D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO"
                  " WHERE K.CODIGO_FORNECEDOR = :FORNECEDOR AND K.DOC_ASS = 'S' AND D.CODIGO_TIPO + 0 IN "
                      + SQLList(SupplierType::Owed) + " AND D.CODIGO_ESTADO + 0 IN "
                      + SQLList({DocState::Settled, DocState::PartlySettled, DocState::Closed}),
                  {{"FORNECEDOR", supplier}})) {
        const int code = row.Int("CODIGO_DOCUMENTO");
        // What was settled without being paid was lost to other documents: 70 settled with 30 paid
        // leaves 40 to share out.
        AddPartsOf(parts,
                   {.doc = code,
                    .issueDate = row.Date("DATA_EMISSAO"),
                    .closed = row.Int("CODIGO_ESTADO") == DocState::Closed},
                   row.Int("CODIGO_TIPO"), row.Number("VALOR_LIQUIDADO1") - PaidAmount(code).value_or(0));
    }
    return parts;
}

TSupplierBalances LoadSupplierBalances(int supplier, const TPeriod &period)
{
    const TSnapshot snapshot;
    const TParams params{{"FORNECEDOR", supplier}, {"DE", period.from}, {"ATE", period.to.addDays(1)}};
    const QString total = Purchased::Total().replace('#', '1');
    const QString owed = SignedPurchase("D.VALOR_TOTAL1 - D.VALOR_LIQUIDADO1");
    // Keeps the dates out of the WHERE, so one pass over the documents gives both the sums of all
    // times and those of the period.
    const QString inPeriod = "IIF(D.DATA_EMISSAO >= :DE AND D.DATA_EMISSAO < :ATE, %1, 0)";
    const TRow sums =
        ReadRow(
            "SELECT SUM(" + total + ") AS VOLUME, SUM(" + owed + ") AS SALDO, SUM(" + inPeriod.arg(total)
                + ") AS TOTAL, SUM(" + inPeriod.arg(owed)
                + ") AS DIVIDA FROM DOC_CAB_FORN D WHERE D.CODIGO_FORNECEDOR = :FORNECEDOR AND D.CODIGO_TIPO + 0 IN "
                + SupplierAccountTypes() + " AND D.CODIGO_ESTADO <> " + QString::number(DocState::Cancelled),
            params)
            .value();
    // Open consignment guides of any date; the period does not apply to them.
    const QVariant consignments = ReadValue(
        "SELECT SUM(" + OpenAmountToInvoice() + ") FROM DOC_CAB_FORN D WHERE D.CODIGO_FORNECEDOR = :FORNECEDOR"
            + " AND D.CODIGO_TIPO + 0 = :TIPO AND D.CODIGO_ESTADO + 0 = :ESTADO",
        {{"FORNECEDOR", supplier}, {"TIPO", ConsignmentGuide}, {"ESTADO", DocState::Open}});
    // In the order of the fields of TSupplierBalances. All are of one type, so the compiler would
    // not notice two that were swapped.
    return {Rounded(sums.Number("VOLUME")), Rounded(sums.Number("SALDO")), Rounded(sums.Number("TOTAL")),
            Rounded(sums.Number("DIVIDA")), Rounded(consignments.toDouble())};
}

static TSupplierMovement MovementOf(const TRow &row)
{
    TSupplierMovement movement{.issueDate = row.Date("DATA_EMISSAO"),
                               .dueDate = row.Date("DATA_VENCIMENTO"),
                               .number = row.Large("NUMERO"),
                               .total = Rounded(row.Number("VALOR_TOTAL1"))};
    if (row.Int("CODIGO_TIPO") == Payment) {
        // A negative DOC_REF stands for a grouped receipt, which has no single paid document to
        // name or to take a sign from; it counts as the payment of an invoice.
        const bool grouped = row.Int("DOC_REF") < 0;
        movement.typeName = "Pagamento";
        movement.reference =
            grouped ? "Recibo Agrupado" : row.Text("DESCRICAO") + ' ' + FormatDocNumber(row.Large("NUMERO_PAGO"));
        if (const QDate paid = row.Date("DATA_PAGO"); !grouped && paid > movement.issueDate)
            movement.reference += " de " + DateText(paid);
        // The opposite of what was paid: 80 paid on an invoice gives -80, 80 on a credit note
        // gives +80.
        movement.effect = -SignInBalance(grouped ? Invoice : row.Int("TIPO_PAGO")) * movement.total;
        return movement;
    }
    movement.typeName = row.Text("DESCRICAO");
    movement.settled = row.Number("VALOR_LIQUIDADO1");
    movement.stateName = row.Text("DESCEST");
    movement.reference = row.Text("NOSSA_REFERENCIA");
    // Closed and cancelled documents keep an effect of 0 but are still listed. EffectInPeriod
    // gives a closed one its worth back for as long as no other document had taken it.
    if (!IsOneOf(row.Int("CODIGO_ESTADO"), {DocState::Closed, DocState::Cancelled}))
        movement.effect = SignInBalance(row.Int("CODIGO_TIPO")) * movement.total;
    return movement;
}

// A debt that another document took over counts until then where it arose. Where that was before the period, the
// opening balance has it, and the other adds only the rest.
static long double EffectInPeriod(const TSupplierMovement &movement, int code, const TPeriod &period,
                                  const std::vector<TGatheredPart> &gathered)
{
    // Take document A of 100, issued in January and still not closed, of which B, of 150, gathers
    // 40 in February. A January statement leaves A at 100. One of both months gives A 60 and B
    // 150. One of February opens with 100 and gives B 110. One of March opens with 60 and 150.
    // Whenever B is included, the balance comes to 210.
    const bool before = movement.issueDate < period.from;
    long double effect = movement.effect;
    for (const TGatheredPart &part : gathered) {
        const bool later = before ? part.gathered >= period.from : part.gathered > period.to;
        if (part.doc == code)
            effect += (later ? part.worth : 0) - (part.closed ? 0 : part.worth);
        else if (part.gatherer == code && !before && part.issueDate < period.from)
            effect -= part.worth;
    }
    return effect;
}

TSupplierStatement LoadSupplierStatement(int supplier, const TPeriod &period, bool onlyPending)
{
    const TSnapshot snapshot;
    // The pending ones are listed as they are today, with what is owed on each.
    const auto gathered = onlyPending ? std::vector<TGatheredPart>() : GatheredParts(supplier);
    // Only the pending list starts at the first day. The full statement also reads everything
    // older, because its opening balance is built from those rows.
    const QString pending = " AND D.DATA_EMISSAO >= :DE AND D.CODIGO_ESTADO + 0 IN " + SQLList(DocState::Unsettled);
    TSupplierStatement statement;
    // Of a payment, the type's name is that of the document which it paid.
    ForEachRow(
        "SELECT D.CODIGO_DOCUMENTO, D.CODIGO_TIPO, D.CODIGO_ESTADO, D.NUMERO, D.DATA_EMISSAO, D.DATA_VENCIMENTO,"
        " D.VALOR_TOTAL1, D.VALOR_LIQUIDADO1, D.NOSSA_REFERENCIA, D.DOC_REF,"
        " P.CODIGO_TIPO AS TIPO_PAGO, P.NUMERO AS NUMERO_PAGO, P.DATA_EMISSAO AS DATA_PAGO, T.DESCRICAO, E.DESCRICAO AS DESCEST"
        " FROM DOC_CAB_FORN D"
        " LEFT JOIN DOC_CAB_FORN P ON P.CODIGO_DOCUMENTO = IIF(D.CODIGO_TIPO = :PAGAMENTO, D.DOC_REF, 0)"
        " LEFT JOIN TIPOS_DOCUMENTO T ON T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = COALESCE(P.CODIGO_TIPO, D.CODIGO_TIPO)"
        " LEFT JOIN ESTADOS E ON E.CODIGO_ESTADO = D.CODIGO_ESTADO"
        " WHERE D.CODIGO_FORNECEDOR = :FORNECEDOR AND D.DATA_EMISSAO < :ATE"
        " AND (D.CODIGO_TIPO + 0 = :PAGAMENTO OR D.CODIGO_TIPO + 0 IN "
            + SupplierAccountTypes() + ")" + (onlyPending ? pending : QString()) + " ORDER BY "
            + (onlyPending ? "D.DATA_VENCIMENTO" : "D.DATA_EMISSAO")
            + ", IIF(D.CODIGO_TIPO = :PAGAMENTO, 1, 0), D.NUMERO, D.CODIGO_DOCUMENTO",
        {{"FORNECEDOR", supplier}, {"DE", period.from}, {"ATE", period.to.addDays(1)}, {"PAGAMENTO", Payment}},
        [&](const TRow &row) {
            TSupplierMovement movement = MovementOf(row);
            movement.effect = Rounded(EffectInPeriod(movement, row.Int("CODIGO_DOCUMENTO"), period, gathered));
            // Older rows are only added up and not listed; the correction above must already be in
            // the effect, or the opening balance would miss it.
            if (movement.issueDate < period.from)
                statement.openingBalance = Rounded(statement.openingBalance + movement.effect);
            else
                statement.movements << movement;
        });
    return statement;
}
