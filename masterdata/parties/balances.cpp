/*
 * Builds the statements that add up what was open for each party at the end of a day, split into
 * due and not yet due, and shows the result in a read-only list. The client and supplier functions
 * each describe their documents in a TOpenDocs, and BalancesSQL puts the common filters, rounding
 * and grouping around it. The two Show functions ask for the day, build the statement for it and
 * pass both on to ShowBalances.
 */
#include "masterdata/parties/balances.h"

#include "documents/amounts.h"
#include "documents/pendingdocs.h"
#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/data/sql.h"
#include "frame/dialogs/grldatade_adlg.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "masterdata/parties/partydetails.h"
#include "platform/forms/waitcursor.h"
#include "screens/list/totalsline.h"

#include <QCheckBox>

namespace {

// The documents D that count.
struct TOpenDocs
{
    // Has to give the documents the alias D, because BalancesSQL names columns of D itself.
    QString from;
    QString party;
    QString condition;
    QString open;  // what was not settled of one
};

QString Rounded(const QString &amount)
{
    // With two decimals in the company's mask this gives ROUND(amount, 2).
    return QString("ROUND(%1, %2)").arg(amount).arg(MaskDecimals(Company().mask1));
}

// Dates carry a time.
QString ByEndOf(const QString &column, const QDate &day)
{
    // For 5 March the test is "before 6 March", so a document of 5 March at 18:00 still counts;
    // comparing with 5 March itself would lose it.
    return column + " < " + SQLDate(day.addDays(1));
}

// Of the receipt or payment R.
QString CountsAt(const QDate &day)
{
    // A receipt issued after the day is ignored, so a past balance shows the debt as it stood
    // then.
    return QString("R.CODIGO_ESTADO <> %1 AND ").arg(DocState::Cancelled) + ByEndOf("R.DATA_EMISSAO", day);
}

// The inner statement gives at most two rows for a party, one with DUE 1 and one with DUE 0. With
// 100 due and 40 not yet due, the products with DUE and 1 - DUE yield 100 and 40, and the plain
// sum 140.
QString BalancesSQL(const TPartyKind &kind, const TOpenDocs &docs, const QDate &day, bool onlyUnbalanced)
{
    // All pieces go into the text below through one call of arg, which replaces in a single pass
    // and leaves any percent sign inside an inserted piece alone. That call takes strings, hence
    // the converted numbers.
    const QString due = ByEndOf("D.DATA_VENCIMENTO", day);
    // Summed apart from the rest, so that each document's settlements are read once.
    const QString sums =
        QString(
            "SELECT %1 AS PARTY, IIF(%2, 1, 0) AS DUE, SUM(%3) AS AMOUNT FROM %4"
            " WHERE D.ID_EMPRESA = %5 AND D.CODIGO_ESTADO <> %6 AND %7 AND D.DATA_VENCIMENTO IS NOT NULL AND (%2 OR %8)"
            " GROUP BY 1, 2")
            .arg(docs.party, due, Rounded(docs.open), docs.from, QString::number(CurrentCompanyId()),
                 QString::number(DocState::Cancelled), docs.condition, ByEndOf("D.DATA_EMISSAO", day));
    // Also the HAVING test, so a remainder that rounds to 0 counts as balanced.
    const QString general = Rounded("SUM(S.AMOUNT)");
    // The LEFT JOIN keeps amounts whose party has no record; they fall together into one line with
    // empty party columns.
    return QString(
               "SELECT P.NUMERO, P.NOME, P.CONTRIBUINTE, %1 AS SALDOVENC, %2 AS SALDOVINC, %3 AS SALDOGERAL"
               " FROM (%4) S LEFT JOIN %5 P ON P.%6 = S.PARTY"
               " GROUP BY P.NUMERO, P.NOME, P.CONTRIBUINTE")
               .arg(Rounded("SUM(S.DUE * S.AMOUNT)"), Rounded("SUM((1 - S.DUE) * S.AMOUNT)"), general, sums, kind.table,
                    kind.key)
           + (onlyUnbalanced ? " HAVING " + general + " <> 0" : QString());
}

void ShowBalances(const TPartyKind &kind, const QString &title, const QString &sql, const QDate &day, QWidget *owner,
                  const QString &remark = {})
{
    const TWaitCursor wait;
    const auto amount = [](const char *field, const char *caption) {
        return TCardColumn{{field, caption + (" " + Company().symbol1), {}, 14, Company().mask1}};
    };
    TGrlEdicao list(owner);
    SetUpCardList(list,
                  {.table = kind.table,
                   .sql = sql,
                   .title = title,
                   .subTitle = "Em: " + day.toString("dd-MM-yyyy") + remark,
                   .flags = Cfg::ViewOnly | Cfg::KeepOpen},
                  {{{"NUMERO", "Número"}},
                   {{"CONTRIBUINTE", "NIF", {}, 15}},
                   {{"NOME", "Nome", Fld::Stretch, 25}},
                   amount("SALDOVENC", "S.Vencido"),
                   amount("SALDOVINC", "S.Vincendo"),
                   amount("SALDOGERAL", "S.Geral")},
                  "NUMERO");
    // These are the positions of the three amounts, counting the columns above from 1. They must
    // change when a column is added before them or moved.
    list.SetEditTotals({4, 5, 6}, {4, 5, 6});
    AddTotalsLine(list);
    ShowPersonalData(list, kind);
}

}  // namespace

// The open part of a document is its total less the receipt lines that point to it through
// DOC_ASS: 100 with receipts of 30 and 20 by the day leaves 50. COALESCE is needed because the sum
// over no receipts is NULL and would make the whole difference NULL.
QString ClientBalancesSQL(const QDate &day, int client)
{
    using namespace ClientType;
    // "+ 0": a document has few receipts, a type has many.
    const QString settled =
        "SELECT SUM(L.SUB_TOTAL1) FROM DOC_DUMP_CLI L JOIN DOC_CAB_CLI R ON R.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO"
        " WHERE L.DOC_ASS = D.CODIGO_DOCUMENTO AND R.CODIGO_TIPO + 0 IN "
        + SQLList(ClientType::Receipts) + " AND " + CountsAt(day);
    const QString types = SQLList({Invoice, DebitNote, CreditNote, Quote, ProForma, TransportGuide, DeliveryGuide,
                                   ReturnNote, InternalOut, InternalIn, DebitEntry, CreditEntry, ConsignmentGuide});
    // The join matches the company as well as the type, since a type code alone could match the
    // rows of several companies and count a document more than once.
    const TOpenDocs docs{
        .from = "DOC_CAB_CLI D JOIN TIPOS_DOCUMENTO T ON T.CODIGO_TIPO = D.CODIGO_TIPO AND T.ID_EMPRESA = D.ID_EMPRESA",
        .party = "D.CODIGO_CLIENTE",
        .condition = "T.CC = 'S' AND D.CODIGO_TIPO IN " + types + " AND D.CODIGO_CLIENTE "
                     + (client == 0 ? "> 0" : "= " + QString::number(client)),
        .open = SignedSale("D.VALOR_TOTAL1 - COALESCE((" + settled + "), 0)")};
    return BalancesSQL(ClientKind(), docs, day, client == 0);
}

QString SupplierBalancesSQL(const QDate &day)
{
    const QString endOfDay = SQLDateTime(QDateTime(day, QTime(23, 59, 59)));
    // The company is put into the text in place of :EMPRESA, because the finished statement is
    // handed on as plain SQL without parameters.
    const TOpenDocs docs{.from = PendingDocs("DOC_CAB_FORN", PurchasesSettledAfter(endOfDay))
                                     .replace(":EMPRESA", QString::number(CurrentCompanyId())),
                         .party = "D.CODIGO_FORNECEDOR",
                         .condition = "D.CODIGO_FORNECEDOR > 0 AND D.CODIGO_TIPO + 0 IN " + SQLList(SupplierType::Owed),
                         .open = SignedPurchase(QString("D.VALOR_TOTAL1 - ") + SettledThen)};
    return BalancesSQL(SupplierKind(), docs, day, true);
}

void ShowClientBalances(int client, QWidget *owner)
{
    TGrlDataDe_ADlg question(owner);
    // The day proposed comes from the server, not from the workstation's clock.
    question.AskOneDate("Em:", ServerNow().date());
    question.chkTodos->show();
    if (question.ShowModal() != mrOk)
        return;
    // Ticking the box passes 0 for the client, which ClientBalancesSQL takes as all clients with a
    // balance.
    const QDate day = question.Period().to;
    ShowBalances(ClientKind(), "Saldos de Clientes",
                 ClientBalancesSQL(day, question.chkTodos->isChecked() ? 0 : client), day, owner,
                 " (com os lançamentos em conta; sem os documentos sem ficha de cliente)");
}

void ShowSupplierBalances(QWidget *owner)
{
    TGrlDataDe_ADlg question(owner);
    question.AskOneDate("Em:", ServerNow().date());
    if (question.ShowModal() != mrOk)
        return;
    const QDate day = question.Period().to;
    ShowBalances(SupplierKind(), "Saldos de Fornecedores", SupplierBalancesSQL(day), day, owner);
}
