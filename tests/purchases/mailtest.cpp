/*
 * Prints or previews seven documents and statements, presses the preview's e-mail button and
 * compares the attachment name, subject and recipient handed to the mail program. Client papers
 * must go to the client's address and purchase papers to the supplier's, even though all of them
 * pass through the same preview window. The fixture registers what the preview shall do before it
 * opens, and reads the recorded call after it has closed.
 */
#include "purchases/account/supplieraccount.h"
#include "purchases/account/supplierstatementprint.h"
#include "purchases/payments/paymentprint.h"
#include "purchases/print/purchaseprint.h"
#include "receivables/account/statementprint.h"
#include "receivables/receipt/receiptposting.h"
#include "receivables/receipt/receiptprint.h"
#include "sales/print/saleprint.h"
#include "tests/purchases/suppliers.h"
#include "tests/support/mailprogram.h"

class MailTest : public SuppliersTest
{
protected:
    // "file | subject | recipient" of the message that the preview's button opens.
    std::string Sent(const std::function<void()> &show)
    {
        // The expectation has to stand before show runs, since the preview is answered while it is
        // open.
        ExpectWindow<TGrlImpres>("Pré-visualização", [](TGrlImpres &preview) {
            preview.tbEmail->click();
            preview.close();
        });
        show();
        const QStringList asked = mail.Asked();
        // An option's value is the argument right behind it. A missing option gives index -1, and
        // so the first argument, which shows up as a mismatch rather than a crash. The recipient
        // has no option and is read by position.
        const auto after = [&asked](const char *option) { return asked.value(asked.indexOf(option) + 1); };
        return (QFileInfo(after("--attach")).fileName() + " | " + after("--subject") + " | " + asked.value(5))
            .toStdString();
    }

    const MailProgram mail;
};

TEST_F(MailTest, EachReportGoesToThoseWhomItIsAbout)
{
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", bakery}}, {{"EMAIL", "padaria@example.pt"}, {"CLI_CONS_EMAIL", true}});
    UpdateRow("FORNECEDORES", {{"CODIGO_FORNECEDOR", supplier}},
              {{"EMAIL", "armazens@example.pt"}, {"FORN_CONS_EMAIL", true}});
    const int invoice = Issue(ClientType::Invoice, bakery, {{hammer}});
    const int order = Issue(ClientType::SupplierOrder, supplier, {{hammer}});
    TReceiptDraft receipt = NewReceipt({.doc = invoice}, ask).value();
    ASSERT_EQ(Outcome(SaveReceipt(receipt, ask)), "ok");
    const int purchase = Owe(20);
    const int payment = Pay({purchase});
    const TPeriod march{{2026, 3, 1}, {2026, 3, 31}};
    const struct
    {
        // Held back as a function, so that the window opens only inside Sent.
        std::function<void()> show;
        const char *sent;
    } cases[] = {
        {[&] { PrintSale(invoice, ask); },
         "Fatura n1 2601000001 (NIF501964843).pdf | Fatura nº 1 2601/000001 | padaria@example.pt"},
        {[&] { PrintSale(order, ask); },
         "Encomenda a Fornecedores n24 2026000001 (NIF502011475).pdf | Encomenda a Fornecedores nº 24 2026/000001 | armazens@example.pt"},
        {[&] { PrintReceipt(receipt.header.code, ask); },
         "Recibo n13 2601000001 (NIF501964843).pdf | Recibo nº 13 2601/000001 | padaria@example.pt"},
        {[&] { PreviewClientStatement(ReadClientStatement(bakery, {march})); },
         "Conta Corrente do Cliente Padaria Central.pdf | Conta Corrente do Cliente: Padaria Central | padaria@example.pt"},
        {[&] { PrintPurchase(purchase, ask); },
         "Fatura de Fornecedor n2026000001.pdf | Fatura de Fornecedor nº 2026000001 | armazens@example.pt"},
        {[&] { PreviewPayment(payment); },
         "Pagamento 2026000001.pdf | Conta Corrente do Fornecedor: Armazéns do Norte | armazens@example.pt"},
        {[&] { PreviewSupplierStatement(LoadSupplier(supplier).value(), march, false); },
         "Conta Corrente do Fornecedor Armazéns do Norte.pdf | Conta Corrente do Fornecedor: Armazéns do Norte | armazens@example.pt"},
    };
    // The invoice's original leaves first, and then the second copy.
    ExpectWindow<TGrlImpres>("Pré-visualização", [this](TGrlImpres &original) {
        // Meant for the invoice, which must therefore stay the first case. The message compared
        // there is that of the second copy.
        original.tbEmail->click();
        EXPECT_NE(mail.Asked(), QStringList());
        original.tbEmail->click();
    });
    answers.Expect("Preparar uma segunda via?", "Sim");
    for (const auto &c : cases)
        EXPECT_EQ(Sent(c.show), c.sent);
}
