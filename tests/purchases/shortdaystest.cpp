/*
 * Checks which year, and sometimes which month, a date field gives to a date typed without them.
 * The answer depends on the form, the current day and dates already in the form. Each case names a
 * day, a factory for a form, and the fields to fill with the dates expected; the loop sets the
 * day, opens a fresh form, commits the fields in order and then reads them back.
 */
#include "frame/dialogs/grldatade_adlg.h"
#include "purchases/batches/proplotedlg.h"
#include "purchases/form/documentoentradadlg.h"
#include "receivables/account/clientesccdlg.h"
#include "receivables/receipt/docpagdlg.h"
#include "sales/form/documentosaidadlg.h"
#include "tests/purchases/purchases.h"

TEST_F(PurchasesTest, ADayWithoutItsYearIsTheOneThatItsFieldMeans)
{
    Issue(ClientType::Invoice, garage, {{hammer}});
    const auto account = [this] { return new TClientesCCDlg(garage, nullptr); };
    const auto period = [] { return new TGrlDataDe_ADlg(nullptr); };
    const auto sale = [this] { return new TDocumentoSaidaDlg(Draft(ClientType::Invoice, garage, {}), nullptr); };
    // The same dialog as for a sale, but a template is tested through DataEmis and DataFim instead
    // of Data and DocDataVenc.
    const auto contract = [this] {
        return new TDocumentoSaidaDlg(Draft(ClientType::Invoice, garage, {}, {.isTemplate = true}), nullptr);
    };
    // A stored one, by the day that was chosen, its next invoice and the months of its period.
    const auto running = [this](const QDate &chosen, const QDate &next, int period = 1) {
        // The factory runs later, in the loop, when the dates passed to running are gone, so it
        // copies them. Example with a period of 12, on 27-04-2028: if the next invoice is
        // 02-04-2029, "14-4" means 2029, as this year's is done; if it is still 02-04-2028, the
        // same text means 2028.
        return [=, this] {
            TSale stored = Draft(ClientType::Invoice, garage, {}, {.isTemplate = true});
            // The mode, not a save in this lambda, makes the draft pass for a stored contract.
            stored.mode = TSaleMode::Edit;
            stored.doc.issue.moment = chosen.startOfDay();
            // In a template the number carries the months between invoices: 1, 6 or 12 in the
            // cases below.
            stored.doc.issue.number = period;
            SetIssueDate(stored, next);
            return new TDocumentoSaidaDlg(stored, nullptr);
        };
    };
    const auto receipt = [&] { return new TDocPagDlg(NewReceipt({.client = garage}, ask).value(), nullptr); };
    // The due date follows the issue date typed before it: on 04-01-2028, "20-10" is taken as
    // 2027, and "19-11" then falls in 2027 too.
    const auto purchase = [this] {
        return new TDocumentoEntradaDlg(Purchase(SupplierType::Invoice, {{hammer}}), nullptr);
    };
    // The two dates of a batch look in opposite directions: on 28-12-2027, "30-9" is 2027 in
    // DataLote but 2028 in DataValidade.
    const auto batch = [this] {
        return new TPropLoteDlg(BlankBatch(wine), TPropLoteDlg::Mode::PropertiesOnly, nullptr);
    };

    using TFields = std::vector<std::array<const char *, 3>>;  // name, what is typed, what it means
    const struct
    {
        // The same field can look back or stay in the current year by this day: in dtDe, "1-1" on
        // 04-01-2028 is 2028, while "1-9" on 16-08-2028 is 2027, since September has not come yet.
        QDate today;
        // A factory and not a form, because the form must be built after SetDay to start from the
        // right day.
        std::function<TGrlForm *()> open;
        // Order counts, as a field may be read in the light of one filled before it: on
        // 16-08-2028, "31-12" in dtA means 2027 after "1-12" in dtDe, but 2028 after "1-1".
        TFields fields;
    } cases[] = {
        {{2027, 12, 28}, account, {{"DocDataDe", "1-6-26", "01-06-2026"}, {"DocDataAte", "31-10", "31-10-2027"}}},
        {{2027, 12, 28}, account, {{"Data", "30-12", "30-12-2027"}}},
        {{2027, 12, 28}, account, {{"DocDataDe", "1-1", "01-01-2027"}, {"DocDataAte", "31-12", "31-12-2027"}}},
        {{2027, 12, 28}, period, {{"dtDe", "1", "01-12-2027"}, {"dtA", "31", "31-12-2027"}}},
        {{2027, 12, 28}, sale, {{"DocDataVenc", "10-2", "10-02-2028"}, {"Data", "26-12", "26-12-2027"}}},
        // None is due before its issue.
        {{2027, 12, 28}, sale, {{"DocDataVenc", "26-12", "28-12-2027"}, {"ChequeData", "20-1", "20-01-2028"}}},
        {{2027, 12, 28}, contract, {{"DataEmis", "2-1", "02-01-2028"}, {"DataFim", "31-12", "31-12-2028"}}},
        {{2027, 12, 28}, receipt, {{"ChequeData", "20-1", "20-01-2028"}}},
        {{2027, 12, 28}, receipt, {{"ChequeData", "24", "24-12-2027"}}},
        {{2028, 3, 3}, sale, {{"DocDataVenc", "1", "01-04-2028"}, {"ChequeData", "1", "01-03-2028"}}},
        {{2027, 12, 28}, purchase, {{"DocDataEmiss", "3-1", "03-01-2028"}, {"DocDataVenc", "15-2", "15-02-2028"}}},
        {{2027, 12, 28}, purchase, {{"DocDataEmiss", "31", "31-12-2027"}, {"DocDataVenc", "31", "31-12-2027"}}},
        {{2027, 12, 28}, batch, {{"DataLote", "30-9", "30-09-2027"}, {"DataValidade", "30-9", "30-09-2028"}}},
        {{2028, 1, 4}, account, {{"DocDataAte", "29-12", "29-12-2027"}, {"Data", "28", "28-12-2027"}}},
        {{2028, 1, 4}, period, {{"dtDe", "1-1", "01-01-2028"}, {"dtA", "31-12", "31-12-2028"}}},
        // Whichever is typed first.
        {{2028, 1, 9}, period, {{"dtA", "30-11", "30-11-2027"}, {"dtDe", "1-10", "01-10-2027"}}},
        {{2028, 1, 9}, contract, {{"DataFim", "31-3", "31-03-2029"}, {"DataEmis", "1-4", "01-04-2028"}}},
        // A new contract reaches back to the first of last month, and has not ended.
        {{2027, 1, 8}, contract, {{"DataFim", "31-12", "31-12-2027"}, {"DataEmis", "31-12", "31-12-2026"}}},
        {{2027, 2, 9}, contract, {{"DataFim", "31-1", "31-01-2028"}, {"DataEmis", "1-1", "01-01-2027"}}},
        {{2027, 1, 8}, contract, {{"DataEmis", "1-12", "01-12-2026"}, {"DataFim", "30-11-27", "30-11-2027"}}},
        {{2027, 1, 8}, contract, {{"DataEmis", "30-11", "30-11-2027"}, {"DataFim", "29-11", "29-11-2028"}}},
        {{2027, 1, 8}, contract, {{"DataEmis", "31", "31-01-2027"}}},
        {{2027, 12, 28}, running({2028, 1, 1}, {2028, 1, 1}), {{"DataFim", "31-12", "31-12-2028"}}},
        // One that runs ends before its next invoice, or has just ended.
        {{2027, 6, 8}, running({2026, 1, 1}, {2027, 7, 1}), {{"DataFim", "30-6", "30-06-2027"}}},
        {{2027, 6, 8}, running({2026, 1, 1}, {2027, 7, 1}), {{"DataFim", "31-5", "31-05-2027"}}},
        {{2027, 12, 28}, running({2027, 1, 1}, {2028, 1, 1}), {{"DataFim", "31-12", "31-12-2027"}}},
        {{2028, 1, 4}, running({2027, 1, 1}, {2028, 2, 1}), {{"DataFim", "31-12", "31-12-2028"}}},
        {{2028, 1, 4}, running({2027, 1, 1}, {2028, 2, 1}), {{"DataEmis", "1-12", "01-12-2027"}}},
        // This year's invoice of a yearly one has been issued.
        {{2028, 1, 20}, running({2026, 12, 15}, {2028, 12, 15}, 12), {{"DataEmis", "1-12", "01-12-2028"}}},
        {{2028, 6, 9}, running({2027, 8, 15}, {2028, 8, 15}, 12), {{"DataEmis", "1-5", "01-05-2029"}}},
        {{2028, 4, 27}, running({2027, 4, 2}, {2029, 4, 2}, 12), {{"DataEmis", "14-4", "14-04-2029"}}},
        {{2028, 4, 27}, running({2027, 4, 2}, {2029, 4, 2}, 12), {{"DataEmis", "30-4", "30-04-2029"}}},
        {{2028, 4, 27}, running({2027, 4, 2}, {2029, 4, 2}, 12), {{"DataEmis", "14", "14-04-2029"}}},
        {{2028, 1, 10}, running({2027, 11, 28}, {2028, 5, 28}, 6), {{"DataEmis", "14-12", "14-12-2028"}}},
        // It may have been moved before.
        {{2028, 4, 27}, running({2029, 4, 9}, {2029, 4, 9}, 12), {{"DataEmis", "2-4", "02-04-2029"}}},
        // Not while it waits, nor before its first one.
        {{2028, 4, 27}, running({2027, 4, 2}, {2028, 4, 2}, 12), {{"DataEmis", "14-4", "14-04-2028"}}},
        {{2028, 4, 27}, running({2028, 5, 2}, {2028, 5, 2}, 12), {{"DataEmis", "14-4", "14-04-2028"}}},
        {{2028, 1, 4}, purchase, {{"DocDataEmiss", "20-10", "20-10-2027"}, {"DocDataVenc", "19-11", "19-11-2027"}}},
        {{2028, 8, 16}, period, {{"dtDe", "1-12", "01-12-2027"}, {"dtA", "31-12", "31-12-2027"}}},
        {{2028, 8, 16}, period, {{"dtDe", "1-1", "01-01-2028"}, {"dtA", "31-12", "31-12-2028"}}},
        {{2028, 8, 16}, period, {{"dtDe", "1-9", "01-09-2027"}, {"dtA", "10-9", "10-09-2027"}}},
    };
    for (const auto &c : cases) {
        SetDay(c.today);
        // Takes ownership of what the factory made, so a form is gone before the next case changes
        // the day.
        const std::unique_ptr<TGrlForm> form(c.open());
        for (const auto &[name, typed, meant] : c.fields) {
            // The names in the table must be the object names of TDateEdit children; findChild
            // answers null for others, and the next line uses the result unchecked.
            auto *field = form->findChild<TDateEdit *>(name);
            field->setText(typed);
            // Settles the typed text as a date before the next field is filled, which may depend
            // on it.
            field->Commit();
        }
        // Read in a second pass, so that a field altered by a later one would be noticed.
        for (const auto &[name, typed, meant] : c.fields) {
            const auto *field = form->findChild<TDateEdit *>(name);
            EXPECT_EQ(DateText(field->Date()), meant)
                << name << ' ' << typed << " on " << c.today.toString(Qt::ISODate).toStdString();
        }
    }
}
