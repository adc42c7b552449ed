// The account of a supplier with 5,000 documents: supplieraccountbench VOLUME.fdb (made by makevolume). It works on a
// copy, in which it gives the first supplier that many more, all of the last year and a third of them paid.

#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "masterdata/parties/balances.h"
#include "purchases/account/analiseforndlg.h"
#include "purchases/account/analiseforndlg2.h"
#include "purchases/payments/payment.h"
#include "purchases/samegoods.h"
#include "tests/benchmarks/stopwatch.h"

#include <iostream>

// Two suppliers keep the loads apart: the first gets the 5,000 documents, the second the guides.
// So the search for earlier goods can be timed against either.
static constexpr int Supplier = 1, GuidesSupplier = 2;
static constexpr int Documents = 5000;

static void FillAccount()
{
    const QDate today = ServerNow().date();
    TTransaction transaction;
    for (int i = 0; i < Documents; ++i) {
        // Every third document, from i = 0 on, is paid: 1,667 of the 5,000.
        const bool paid = i % 3 == 0;
        // The remainder keeps the sign of -i, so the dates run from today back to 359 days ago and
        // then start again: i = 725 gives 5 days ago. The total of 123 fits the five lines below,
        // 5 × 20 plus 23% VAT.
        TParams header{{"ID_EMPRESA", 1},
                       {"CODIGO_FORNECEDOR", Supplier},
                       {"CODIGO_TIPO", SupplierType::Invoice},
                       {"NUMERO", 2000'000'001.0 + i},
                       {"DATA_EMISSAO", today.addDays(-i % 360)},
                       {"DATA_VENCIMENTO", today},
                       {"VALOR_TOTAL1", 123},
                       {"VALOR_LIQUIDADO1", paid ? 123 : 0},
                       {"CODIGO_ESTADO", paid ? DocState::Settled : DocState::Open}};
        const int code = InsertRow("DOC_CAB_FORN", header, "CODIGO_DOCUMENTO");
        for (int line = 1; line <= 5; ++line)
            InsertRow("DOC_DUMP_FORN", {{"CODIGO_DOCUMENTO", code},
                                        {"ID_ARTIGO", line},
                                        {"REFERENCIA", QString::number(line)},
                                        {"QUANTIDADE", 2},
                                        {"PRECO1", 10},
                                        {"SUB_TOTAL1", 20},
                                        {"IVA", 23}});
        // The payment reuses the header of its invoice, so number, dates and amounts agree.
        // DOC_REF leads back to the invoice, which is why its code had to be read first.
        header.Add({{"CODIGO_TIPO", SupplierType::Payment}, {"CODIGO_ESTADO", DocState::Closed}, {"DOC_REF", code}});
        if (paid)
            InsertRow("DOC_CAB_FORN", header);
    }
    transaction.Commit();
}

// Each guide with the invoice that was typed for it.
static void FillGuides()
{
    constexpr int Papers = 1000;
    const QDate today = ServerNow().date();
    TTransaction transaction;
    for (int i = 0; i < Papers; ++i) {
        // Guides and invoices alternate. The guide's line moves stock; the invoice's line does not
        // and carries GoodsMovedBefore instead. The dates rise from 360 days ago at i = 0, over
        // 180 days at i = 500, to today at the end.
        const bool charges = i % 2 == 1;
        const int code = InsertRow("DOC_CAB_FORN",
                                   {{"ID_EMPRESA", 1},
                                    {"CODIGO_FORNECEDOR", GuidesSupplier},
                                    {"CODIGO_TIPO", charges ? SupplierType::Invoice : SupplierType::DeliveryGuide},
                                    {"NUMERO", 2100'000'001.0 + i},
                                    {"DATA_EMISSAO", today.addDays((i - Papers) * 360 / Papers)},
                                    {"CODIGO_ESTADO", DocState::Open}},
                                   "CODIGO_DOCUMENTO");
        InsertRow("DOC_DUMP_FORN", {{"CODIGO_DOCUMENTO", code},
                                    {"ID_ARTIGO", 1},
                                    {"QUANTIDADE", 2},
                                    {"MOVIMENTA_STOCK", !charges},
                                    {"DOC_REF_DUMP", charges ? GoodsMovedBefore : 0}});
    }
    transaction.Commit();
}

static int OpenInvoice()
{
    // Takes the highest code in that state, whatever its supplier or type. Without such a document
    // MAX gives NULL, which becomes 0.
    return ReadValue("SELECT MAX(CODIGO_DOCUMENTO) FROM DOC_CAB_FORN WHERE CODIGO_ESTADO = 1").toInt();
}

// Each Lap prints the time since the watch was last started and starts it again, so whatever
// stands between two laps counts for the second. Where preparation should not count, the watch is
// replaced just before the step.
static void UseAccount()
{
    TStopwatch watch;
    TAnaliseFornDlg window(LoadSupplier(Supplier).value(), nullptr);
    window.show();
    // Rendering the window into a picture makes its painting part of the time, even when there is
    // no screen.
    window.grab();
    watch.Lap("open the account");

    window.chkTodos->click();
    window.grab();
    watch.Lap("show all documents");

    const int steps = 100;
    // Lap divides by the number of steps, so 500 ms for the whole loop is printed as 5.0 ms for a
    // document.
    for (int row = 1; row <= steps; ++row) {
        window.DBGridLista->selectRow(row);
        window.grab();
    }
    watch.Lap("next document", steps);

    TPayment payment = NewPayment({OpenInvoice()}).value();
    // Finding the invoice and building its payment is not part of paying.
    watch = {};
    // A refusal is reported but does not end the run; the lap then tells how long the refused
    // posting took.
    if (const TVerdict refusal = PostPayment(payment))
        std::cerr << refusal->text.toStdString() << '\n';
    watch.Lap("pay");

    const QDate today = ServerNow().date();
    LoadSupplierStatement(Supplier, {today.addYears(-1), today}, false);
    watch.Lap("read the statement");

    TAnaliseFornDlg2 purchases(LoadSupplier(Supplier).value(), nullptr);
    purchases.show();
    purchases.grab();
    watch.Lap("open a month's purchases");

    ReadRows(SupplierBalancesSQL(today));
    watch.Lap("balances of all suppliers");

    TPurchase invoice = NewPurchase(SupplierType::Invoice);
    invoice.doc.supplier = Supplier;
    invoice.doc.lines.rows = {{.article = 1, .description = "Artigo", .quantity = 2, .movesStock = true}};
    TWindowAsk ask;
    watch = {};
    ConfirmOtherGoods(invoice, ask);
    watch.Lap("look for goods that came before");
    // The invoice stays the same but for its supplier, so the two laps differ by what that
    // supplier has behind it.
    invoice.doc.supplier = GuidesSupplier;
    watch = {};
    ConfirmOtherGoods(invoice, ask);
    watch.Lap("the same behind 1,000 guides and their typed invoices");
}

int main(int argc, char **argv)
{
    // A platform set by the caller is kept, so the windows can be watched on a screen. It has to
    // be set before QApplication is constructed, which reads it.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    ApplyTheme(application);
    const QTemporaryDir folder;
    // The count is tested first, so the argument is not read when it is missing. A copy that fails
    // ends with the same message.
    if (argc < 2 || !QFile::copy(QFile::decodeName(argv[1]), folder.filePath("dados.fdb"))) {
        std::cerr << "supplieraccountbench VOLUME.fdb\n";
        return 1;
    }
    TDatabase::Main().Connect({.database = folder.filePath("dados.fdb")});
    SetCurrentUser(1);
    SetCurrentCompanyId(1);
    LoadCompany(1);
    FillGuides();
    FillAccount();
    // The first round also loads fonts and the tables' descriptions.
    for (int round = 0; round < 2; ++round)
        UseAccount();
    // Closes the copy before the temporary folder is deleted at the end of main.
    TDatabase::Main().Disconnect();
}
