/*
 * Prints receipts, compensations and cash VAT rectifications to PDF and looks for the expected
 * texts in the pages, and compares the tax part of the QR code with amounts worked out by hand.
 * Export loads a stored receipt and prints it through the template of its type and group; Printed
 * and the QR check read that file back. Refusal goes the other way: it takes fields out of a
 * default template and returns what the check before printing complains about.
 */
#include "documents/print/qrcode.h"
#include "printing/defaults/defaulttemplates.h"
#include "printing/fields/receiptfields.h"
#include "receivables/receipt/receiptfields.h"
#include "tests/printing/printed.h"
#include "tests/receivables/receivables.h"

#include <gmock/gmock.h>

using namespace ClientType;
using testing::HasSubstr;
using testing::Not;

namespace {

class ReceiptPrint : public ReceivablesTest
{
protected:
    static quint32 GroupOf(int type)
    {
        return type == CashVATRectification ? TemplateGroup::Rectifications : TemplateGroup::Receipts;
    }
    QString Export(int code)
    {
        const TReceipt receipt = LoadReceipt(code).value();
        TReceiptFields fields(receipt, ask);
        const QString file = dataFolder.filePath(QString::number(code) + ".pdf");
        const int type = receipt.header.type;
        EXPECT_NE(ExportTemplatePdf({.subType = type, .onValue = fields.OnValue(), .group = GroupOf(type)}, file), 0);
        return file;
    }
    std::string Printed(int code) { return PdfTexts(Export(code)).join(' ').toStdString(); }
    // From the document's type to its withholding.
    static std::string Coded(int code)
    {
        const QString content = BuildQRCodeContentATReceipt(LoadReceipt(code).value());
        // Joins the three characters after D with the stretch from I1 to Q. A receipt that
        // declares no rates gives "RG*" and "0*L:49.00...", one under cash VAT "RC*" and
        // "PT*I3:50.00...".
        return (content.section("*D:", 1).left(3) + content.section("*I1:", 1).section("*Q:0*", 0, 0)).toStdString();
    }
    // What the check of the program's own template says once these fields are taken out of it.
    std::string Refusal(int code, TTemplateKind kind, const std::vector<TReceiptField> &removed)
    {
        const TReceipt receipt = LoadReceipt(code).value();
        const QList<TTemplate> all = DefaultTemplates();
        // Works on a copy, so the fields are missing only here. A default template must exist for
        // this kind, type and group, as the result of the search is used at once.
        TTemplate printed = *std::ranges::find_if(all, [&](const TTemplate &one) {
            return one.kind == kind && one.subType == receipt.header.type && one.group == GroupOf(one.subType);
        });
        printed.items.removeIf(
            [&](const TTemplateItem &item) { return std::ranges::count(removed, TReceiptField(item.fieldId)) > 0; });
        // Emptied first, so that only what this check says is returned.
        ask.heard.clear();
        if (!removed.empty())
            ask.Expect("Por exigência da certificação");
        QVariant value;
        QImage image;
        TReceiptFields(receipt, ask)
            .DocumEvPrn({.kind = kind, .pass = TTemplatePass::Before, .printed = &printed}, value, image);
        // A value of -1 is how the event stops the printing; with the full template it must not
        // appear.
        EXPECT_EQ(value == -1, !removed.empty());
        return ask.heard.join("").toStdString();
    }
};

}  // namespace

TEST_F(ReceiptPrint, APlainReceiptAndACompensation)
{
    TSale sale = Draft(Invoice, garage, {{repair, 1, 100}});
    TDocLine line = sale.doc.lines.rows.at(0);
    line.withholding = 25;
    line.withholdingCode = "IRS";
    PutSaleLine(sale, 0, line, ask);
    const int receipt = Settle({{Issue(sale), 49}});
    // 123.00 with VAT less 25.00 withheld leaves 98.00 to pay. 49.00 is half of that, so half of
    // the rest goes with it: 61.50 before withholding and 12.50 withheld.
    EXPECT_EQ(Coded(receipt), "RG*0*L:49.00*N:0.00*O:61.50*P:12.50");
    EXPECT_EQ(CodeOnPage(Export(receipt), 1), BuildQRCodeContentATReceipt(LoadReceipt(receipt).value()));
    for (const char *text :
         {"Recibo", "13 2601/000001", "Original", "Oficina do Largo", "245678905", "Fatura 1 2601/000001", "12,50",
          "49,00", "ATCUD:", "Emitido por Computador. Este documento não serve de fatura"})
        EXPECT_THAT(Printed(receipt), HasSubstr(text));
    EXPECT_THAT(Printed(receipt), Not(testing::AnyOf(HasSubstr("Incidência"), HasSubstr("Anulado"))));
    Cancel(receipt);
    EXPECT_THAT(Printed(receipt), HasSubstr("Anulado"));

    // Under cash VAT its lines have rates, which it does not declare.
    AdoptCashVAT();
    const int compensation = Settle({{Issue(CreditNote, bakery, {{hammer}})}});
    EXPECT_EQ(Coded(compensation), "RG*0*L:12.30*N:0.00*O:12.30");
    EXPECT_THAT(Printed(compensation), testing::AllOf(HasSubstr("Compensação"), HasSubstr("-12,30"),
                                                      HasSubstr("Regularização"), Not(HasSubstr("Incidência"))));
    EXPECT_EQ(Refusal(receipt, TTemplateKind::Ticket, {}) + Refusal(compensation, TTemplateKind::Ticket, {}), "");
    // VATRegime is taken out too but is not among the complaints: a receipt outside cash VAT can
    // do without it.
    const std::string refusal = Refusal(receipt, TTemplateKind::Document,
                                        {TReceiptField::Type, TReceiptField::QRCode, TReceiptField::VATRegime});
    EXPECT_THAT(refusal, HasSubstr("• \"Docum.: Tipo\".\r• \"Docum.: Código QR AT\".\r\rImpossível"));
}

TEST_F(ReceiptPrint, CashVATIsShownByRateWithCreditNotesTakenOff)
{
    AdoptCashVAT();
    const int receipt =
        Settle({{Issue(Invoice, garage, {{repair, 1, 100}, {bread, 25}})}, {Issue(CreditNote, garage, {{hammer}})}});
    // At 23%, 100.00 of repair less 10.00 for the credited hammer make 90.00 and 20.70 of VAT; at
    // 6%, 25 loaves make 50.00 and 3.00. Together that is 163.70.
    EXPECT_EQ(Coded(receipt), "RC*PT*I3:50.00*I4:3.00*I7:90.00*I8:20.70*N:23.70*O:163.70");
    for (const char *text : {"IVA - regime de caixa", "6%", "90,00", "20,70", "163,70"})
        EXPECT_THAT(Printed(receipt), HasSubstr(text));
    EXPECT_EQ(Refusal(receipt, TTemplateKind::Ticket, {}), "");
    // On the ticket the VAT table is missed by itself; on the document it is reported together
    // with the bases, as alternatives.
    EXPECT_THAT(Refusal(receipt, TTemplateKind::Ticket, {TReceiptField::VATTable}),
                HasSubstr("• \"Docum.: IVAS: Taxas/Incid./Valores\".\r"));
    EXPECT_THAT(Refusal(receipt, TTemplateKind::Document, {TReceiptField::VATTable, TReceiptField::VATBases}),
                HasSubstr("alternativos"));

    // The earlier invoice is settled, so the rectification shows this one: 200.00 + 46.00 of VAT =
    // 246.00.
    Issue(Invoice, garage, {{repair, 1, 200}});
    const int rectification = Rectify(garage);
    for (const char *text : {"Retificação de RIC", "40 2601/000001", "IVA - regime de caixa", "246,00", "46,00"})
        EXPECT_THAT(Printed(rectification), HasSubstr(text));
    EXPECT_EQ(Refusal(rectification, TTemplateKind::Ticket, {}), "");
}

TEST_F(ReceiptPrint, ACopyNamesItsOriginal)
{
    // Invoice and receipt are both issued as copies, so the series is registered for each type.
    const int copies = AddSeries("05", SeriesKind::Copy);
    Register(copies, Invoice);
    Register(copies, Receipt);
    const QDate day(2026, 3, 1);
    TSale sale = Draft(Invoice, garage, {{repair}}, {.recoveryDate = day});
    // The invoice and the receipt name different originals, so the text found below proves that
    // the receipt prints its own.
    sale.series.copiedNumber = "2601000007";
    TReceiptDraft draft = NewReceipt({.doc = Issue(sale), .recoveryDate = day}, ask).value();
    draft.series.copiedNumber = "2601/000123";
    EXPECT_THAT(Printed(Save(draft)),
                HasSubstr("por Computador. Cópia do documento original-RCD 13 2601/000123. Este documento"));
}
