// The account of the client with the most documents, and the question at his credit notes: accountbench VOLUME.fdb
// (made by makevolume). It writes nothing.

#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "mainwindow/alerts.h"
#include "printing/preview/grlimpres.h"
#include "receivables/account/clientesccdlg.h"
#include "receivables/account/statementprint.h"
#include "sales/returnedgoods.h"
#include "tests/benchmarks/stopwatch.h"
#include "tests/benchmarks/volumebench.h"

static void UseAccount(int client)
{
    TStopwatch watch;
    TClientesCCDlg window(client, nullptr);
    window.show();
    window.grab();
    watch.Lap("open the account");

    window.DocDataDe->SetDate({2000, 1, 1});
    window.TODOS->click();
    window.grab();
    watch.Lap("show all documents");
    std::printf("%-40s %8d\n", "  documents", window.DBGridLista->model()->rowCount());

    const int steps = 100;
    for (int row = 1; row <= steps; ++row) {
        window.DBGridLista->selectRow(row);
        window.grab();
    }
    watch.Lap("next document", steps);

    const TClientStatement statement = ReadClientStatement(client, {{{2000, 1, 1}, ServerNow().date()}, false});
    watch.Lap("read the statement");
    std::printf("  it ends on %.2Lf; the account has %.2Lf\n", statement.lines.back().balance,
                statement.credit.balance);
    QTimer closer;
    QObject::connect(&closer, &QTimer::timeout, [] {
        if (GrlImpres->isVisible())
            GrlImpres->close();
    });
    closer.start(10);
    PreviewClientStatement(statement);
    watch.Lap("preview it");
}

// Of goods that a return note has brought as well, so that all of the client's papers since then are read.
static void CreditOldestInvoice(int client)
{
    struct : TAsk
    {
        void Tell(const QString &, Tone) override {}
        bool Confirm(const QString &, Preset) override { return asked = true; }
        std::optional<QString> Input(const QString &, const QString &, int) override { return {}; }
        bool asked = false;
    } ask;
    const int invoice = ReadValue(
                            "SELECT FIRST 1 CODIGO_DOCUMENTO FROM DOC_CAB_CLI WHERE CODIGO_CLIENTE = :CLIENTE"
                            " AND CODIGO_TIPO + 0 = :FATURA ORDER BY DATA_EMISSAO",
                            {{"CLIENTE", client}, {"FATURA", ClientType::Invoice}})
                            .toInt();
    TTransaction transaction;
    TClientDoc doc = LoadClientDoc(invoice).value();
    doc.type = ClientType::ReturnNote;
    doc.issueDate = ServerNow().date();
    InsertClientDoc(doc);
    TSale note{.doc = doc};
    note.doc.code = 0;
    note.doc.type = ClientType::CreditNote;
    for (TDocLine &line : note.doc.lines.rows)
        line.source = {.doc = invoice, .line = 1};
    TStopwatch watch;
    LeaveOutReturnedGoods(note, ask);
    watch.Lap(ask.asked ? "ask about returned goods" : "NOT asked about returned goods");
}

int main(int argc, char **argv)
{
    TVolumeBench application(argc, argv);
    SetCurrentUser(1);

    // As in the program, the overview comes first and brings the engine's buffers into use. All is overdue by now, so
    // it has to agree with the clients' cards.
    const auto overdue = std::ranges::find(Alerts(), 11, &TAlert::number);
    std::printf("overdue in the overview %.2f, owed by all clients %.2f\n", CountAlert(*overdue).amount,
                ReadValue("SELECT SUM(CREDITO_ACTUAL) FROM CLIENTES").toDouble());

    // The first also loads fonts and the tables' descriptions.
    const int smallClient = 2, bestClient = 1;
    for (const int client : {smallClient, bestClient, bestClient})
        UseAccount(client);
    CreditOldestInvoice(bestClient);
}
