/*
 * Reads a client's account from the database and adds it up. LoadClientAccount takes the client's
 * documents, keeps those whose type moves the account, sorts them and derives the credit figures
 * from them. Two further readers go through the lines of receipts, one from the client to what
 * each receipt settled, the other from a document to what settled it. All three share
 * TAccountDocReader, which supplies the common columns and turns a row into a document.
 */
#include "receivables/account/clientaccount.h"

#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"

#include <map>

using namespace ClientType;

namespace {

// The names of types and states, read once rather than joined to thousands of documents.
class TAccountDocReader
{
public:
    // A query that uses these must give DOC_CAB_CLI the alias D. Read finds them by name, so
    // others may be added behind them.
    static constexpr char Columns[] =
        "D.CODIGO_DOCUMENTO, D.CODIGO_TIPO, D.NUMERO, D.CODIGO_ESTADO, D.DATA_EMISSAO, D.DATA_VENCIMENTO,"
        " D.DATA_REGISTO, D.VALOR_TOTAL1, D.VALOR_LIQUIDADO1, D.VOSSAREF";

    TAccountDocReader()
    {
        // The company's own row comes last, and holds.
        ForEachRow(
            "SELECT CODIGO_TIPO, DESCRICAO, CC, ID_EMPRESA FROM TIPOS_DOCUMENTO"
            " WHERE ID_EMPRESA IN (-1, :EMPRESA) ORDER BY ID_EMPRESA",
            {{"EMPRESA", CurrentCompanyId()}}, [this](const TRow &row) {
                // The later row overwrites the earlier one, hence the order by company. The flag
                // counts only on the company's own row: a type that has just the common row of
                // company -1 keeps its name but stays out of the account, even with CC set.
                m_types[row.Int("CODIGO_TIPO")] = {row.Text("DESCRICAO"), row.Flag("CC") && row.Int("ID_EMPRESA") > 0};
            });
        ForEachRow("SELECT CODIGO_ESTADO, DESCRICAO FROM ESTADOS", {},
                   [this](const TRow &row) { m_states[row.Int("CODIGO_ESTADO")] = row.Text("DESCRICAO"); });
    }

    // An unknown type gets an empty name, as [] adds an entry for it, and does not count as in the
    // account.
    QString TypeName(int type) { return m_types[type].name; }

    bool MovesAccount(TClientType type)
    {
        // These move the account whatever the company has set; the types below do so only if it
        // has flagged them. A type in neither list stays out, flag or not.
        const bool always =
            IsOneOf(type, {Invoice, CashSale, DebitNote, CreditNote, SimplifiedInvoice, DebitEntry, CreditEntry});
        const bool byChoice =
            IsTransportDoc(type) || IsOneOf(type, {Quote, ProForma, InternalOut, InternalIn, SalesTicket});
        return always || (byChoice && m_types[type].inAccount);
    }

    TAccountDoc Read(const TRow &row)
    {
        const int type = row.Int("CODIGO_TIPO");
        const int state = row.Int("CODIGO_ESTADO");
        return {.code = row.Int("CODIGO_DOCUMENTO"),
                .type = TClientType(type),
                .typeName = TypeName(type),
                .number = row.Large("NUMERO"),
                .state = TDocState(state),
                .stateName = m_states[state],
                .issueDate = row.Date("DATA_EMISSAO"),
                .dueDate = row.Date("DATA_VENCIMENTO"),
                .registered = row.Date("DATA_REGISTO"),
                .total = row.Number("VALOR_TOTAL1"),
                .settled = row.Number("VALOR_LIQUIDADO1"),
                .reference = row.Text("VOSSAREF")};
    }

private:
    struct TType
    {
        QString name;
        bool inAccount = false;
    };

    std::map<int, TType> m_types;
    std::map<int, QString> m_states;
};

}  // namespace

int TAccountDoc::Sign() const
{
    // Totals are stored without a sign, so this gives them one. A credit entry of 100 with 30
    // settled has -70 owed, where an invoice would have 70.
    return BringsGoodsIn(type) || type == CreditEntry ? -1 : 1;
}

bool TAccountView::Shows(const TAccountDoc &doc) const
{
    // Both ends of the period belong to it, and it goes by the issue date, not the due date.
    return doc.issueDate >= period.from && doc.issueDate <= period.to && (!onlyPending || doc.IsPending());
}

static QString CreditStateText(TCreditState state)
{
    switch (state) {
    case TCreditState::Granted: return "Crédito concedido.";
    case TCreditState::Suspended: return "Crédito suspenso.";
    case TCreditState::Cancelled: return "Crédito cancelado.";
    case TCreditState::UnderReview: return "Crédito em avaliação.";
    case TCreditState::Unlimited: return "Sem limite de crédito.";
    }
    // Reached when the stored state is none of the known ones, as the switch has no default.
    return "Situação desconhecida.";
}

static void AddUpCredit(TClientAccount &account, const QDate &today)
{
    TCreditSituation &credit = account.credit;
    // Each amount is rounded to the decimals that are shown before it is added, so that the sums
    // agree with the figures in the list.
    const int decimals = MaskDecimals(Company().mask1);
    for (const TAccountDoc &doc : account.docs) {
        if (doc.IsCancelled())
            continue;
        // Take an invoice of 100 with 30 paid, due yesterday, and an open credit entry of 50 due
        // next month. The volume is 100 - 50 = 50, the balance 70 - 50 = 20, and overdue is 70.
        credit.salesVolume += doc.Sign() * VarRound(doc.total, decimals);
        const long double open = VarRound(doc.Owed(), decimals);
        credit.balance += open;
        // A document without a due date counts in the balance but is never overdue.
        if (doc.dueDate.isValid() && doc.dueDate <= today)
            credit.overdue += open;
    }
    // Or a settled account would be red by the rests of binary fractions.
    for (long double *sum : {&credit.salesVolume, &credit.consignments, &credit.balance, &credit.overdue})
        *sum = VarRound(*sum, decimals);
}

TClientAccount LoadClientAccount(int client)
{
    // Asked first, as a client without documents would otherwise look the same as one who is gone.
    const std::optional<TClient> card = LoadClient(client);
    if (!card)
        throw EDatabaseError(EDatabaseError::NotFound, "O cliente já não existe.");
    TClientAccount account{.client = *card,
                           .credit = {.state = CreditStateText(card->creditState), .limit = card->creditLimit}};
    // Or a compensation that is issued meanwhile might show on only one of its documents.
    const TSnapshot snapshot;
    TAccountDocReader reader;
    ForEachRow(QString("SELECT ") + reader.Columns + " FROM DOC_CAB_CLI D WHERE D.CODIGO_CLIENTE = :CLIENTE",
               {{"CLIENTE", client}}, [&](const TRow &row) {
                   TAccountDoc doc = reader.Read(row);
                   // Added up whether or not the type moves the account, and before the document
                   // is moved into the list. AddUpCredit only rounds this sum.
                   if (doc.type == ConsignmentGuide && doc.state == DocState::Open)
                       account.credit.consignments += doc.total;
                   if (reader.MovesAccount(doc.type))
                       account.docs.push_back(std::move(doc));
               });
    // Number and code settle the order of documents that fall due on the same day, so that it is
    // the same at each reading.
    std::ranges::sort(account.docs, std::greater(),
                      [](const TAccountDoc &doc) { return std::tuple(doc.dueDate, doc.number, doc.code); });
    // The server's date decides what is overdue, so a wrong clock at a workstation does not
    // matter.
    AddUpCredit(account, ServerNow().date());
    return account;
}

// "+ 0" here and below: a client has few receipts and a document fewer, but a type has many.
std::vector<TAccountPayment> ReadAccountPayments(int client)
{
    TAccountDocReader reader;
    std::vector<TAccountPayment> payments;
    // One row comes for each line of a receipt, not for each receipt: one of 150 that settles 100
    // and 50 of two documents gives two payments. The settled document's type and number need
    // names of their own, as D has columns of the same name.
    const QString sql = QString("SELECT ") + reader.Columns
                        + ", L.SUB_TOTAL1, S.CODIGO_TIPO AS TIPO_LIQUIDADO, S.NUMERO AS NUMERO_LIQUIDADO"
                        + " FROM DOC_CAB_CLI D"
                        + " JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO + 0 AND L.SUB_TOTAL1 > 0"
                        + " JOIN DOC_CAB_CLI S ON S.CODIGO_DOCUMENTO = L.DOC_ASS + 0"
                        + " WHERE D.CODIGO_CLIENTE = :CLIENTE AND D.CODIGO_TIPO + 0 IN " + SQLList(ClientType::Receipts)
                        + " ORDER BY L.CODIGO_DUMP + 0";
    ForEachRow(sql, {{"CLIENTE", client}}, [&](const TRow &row) {
        TAccountPayment payment{reader.Read(row), TClientType(row.Int("TIPO_LIQUIDADO"))};
        // Replaces the receipt's own total by the part of this line. Total and settled are equal,
        // so nothing is owed on it, and a cancelled receipt stays in the list with zero.
        payment.receipt.total = payment.receipt.settled = payment.receipt.IsCancelled() ? 0 : row.Number("SUB_TOTAL1");
        payment.receipt.reference =
            reader.TypeName(payment.settledType) + ' ' + FormatDocNumber(row.Large("NUMERO_LIQUIDADO"));
        payments.push_back(std::move(payment));
    });
    return payments;
}

std::vector<TSettlingDoc> ReadSettlingDocs(const TAccountDoc &doc)
{
    // Other types give an empty list without a query.
    if (!IsOwedDoc(doc.type))
        return {};
    TAccountDocReader reader;
    std::vector<TSettlingDoc> found;
    // DISTINCT keeps a receipt with several lines for this document from being listed more than
    // once. LINHAS counts its lines above zero for whatever document, and more than one makes it
    // grouped. The left join keeps documents that have no payment mode.
    const QString sql = QString("SELECT ") + reader.Columns
                        + ", D.VALOR_IVA1, M.DESCRICAO AS MODO, D.CHEQUEBANCO, D.CHEQUENUMERO, D.CHEQUEDATA,"
                        + " (SELECT COUNT(*) FROM DOC_DUMP_CLI O"
                        + " WHERE O.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO AND O.SUB_TOTAL1 > 0) AS LINHAS"
                        + " FROM (SELECT DISTINCT CODIGO_DOCUMENTO + 0 AS CODIGO FROM DOC_DUMP_CLI"
                        + " WHERE DOC_ASS = :DOC AND SUB_TOTAL1 > 0) L"
                        + " JOIN DOC_CAB_CLI D ON D.CODIGO_DOCUMENTO = L.CODIGO"
                        + " LEFT JOIN MODOPAG M ON M.CODIGO_MODO_PAG = D.CODIGO_MODO_PAG"
                        + " WHERE D.CODIGO_TIPO + 0 IN " + SQLList({Receipt, Compensation, CashVATRectification})
                        + " ORDER BY D.DATA_EMISSAO DESC, D.CODIGO_DOCUMENTO DESC";
    ForEachRow(sql, {{"DOC", doc.code}}, [&](const TRow &row) {
        TSettlingDoc settling{.doc = reader.Read(row),
                              .grouped = row.Int("LINHAS") > 1,
                              .paymentMode = row.Text("MODO"),
                              .bank = row.Text("CHEQUEBANCO"),
                              .chequeNumber = row.Text("CHEQUENUMERO"),
                              .chequeDate = row.Date("CHEQUEDATA")};
        // Has to follow Read, which has put VALOR_TOTAL1 there.
        if (settling.doc.type == CashVATRectification)
            settling.doc.total = row.Number("VALOR_IVA1");
        found.push_back(std::move(settling));
    });
    return found;
}
