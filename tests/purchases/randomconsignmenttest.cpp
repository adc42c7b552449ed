#include "documents/pendingdocs.h"
#include "purchases/account/supplieraccount.h"
#include "purchases/openlines.h"
#include "purchases/purchaseimport.h"
#include "tests/purchases/purchases.h"

#include <random>

// Consigns, gives back, credits, invoices and cancels at random. Whatever was done, a guide's invoice charges what the
// lists and the supplier's account say of it. MERCALO_STEPS=3000 is the long run; MERCALO_SEED gives another one.

using namespace SupplierType;

class RandomConsignments : public PurchasesTest, public testing::WithParamInterface<bool>
{
protected:
    int Random(int from, int to) { return std::uniform_int_distribution(from, to)(m_random); }
    int OneOf(const QList<int> &codes) { return codes.isEmpty() ? 0 : codes[Random(0, int(codes.size()) - 1)]; }

    bool Consign()
    {
        if (guides.size() >= 8)
            return Cancel(guides);
        std::vector<TItem> items;
        for (const int article : {hammer, bread, wine}) {
            if (items.empty() || Random(0, 1))
                items.push_back({article, Random(1, 120) / 10.0L, Random(1, 3000) / 100.0L, Random(0, 2) * 7.5L});
        }
        guides << Buy(ConsignmentGuide, items);
        return true;
    }
    bool GiveBack()
    {
        const int guide = OneOf(guides);
        TPurchase note = Purchase(ReturnNote, {});
        ImportConsignment(note, guide);
        for (int row = 0; row < int(note.doc.lines.rows.size()); ++row) {
            const long double open = note.doc.lines.rows[size_t(row)].source.open;
            if (open <= 0 || Random(0, 1))
                continue;
            // Whatever price the note gives.
            if (Random(0, 3) == 0)
                note.doc.lines.rows[size_t(row)].price.first *= Random(0, 3);
            SetQuantity(note, row, Random(0, 2) ? open * Random(1, 9) / 10 : open);
        }
        if (Save(note) != "ok")
            return false;
        notes << note.doc.code;
        return true;
    }
    bool Gather(TSupplierType type, const QList<int> &docs)
    {
        TPurchase purchase = Gathering(type, {OneOf(docs)});
        if (type == Invoice && purchase.doc.lines.rows.size() > 1 && Random(0, 1)) {
            ReleaseLines(purchase, {purchase.doc.lines.rows.front().code});
            CalcTotais(purchase);
        }
        if (purchase.doc.lines.rows.empty() || Save(purchase) != "ok")
            return false;
        gatherings << purchase.doc.code;
        return true;
    }
    bool Cancel(QList<int> &codes)
    {
        const int code = OneOf(codes);
        if (code == 0 || CancelPurchase(code))
            return false;
        codes.removeOne(code);
        return true;
    }

    double ToInvoice(int guide)
    {
        const std::vector<TGatherableDoc> offered = GatherableDocs(Purchase(Invoice, {}), ConsignmentGuide);
        const auto offer = std::ranges::find(offered, guide, &TGatherableDoc::code);
        if (offer == offered.end())
            return 0;
        const TPurchase invoice = Gathering(Invoice, {guide});
        const double charged = double(invoice.doc.totals.total.first);
        EXPECT_NEAR(double(offer->total), charged, Hair);
        double sum = 0;
        for (const TGatherableDoc &doc : GatheredDocs(invoice))
            sum += double(doc.total);
        EXPECT_NEAR(sum, charged, m_roundsApart);
        return charged;
    }
    void Check()
    {
        double all = 0;
        for (const int guide : guides) {
            const auto listed = [guide](const QString &amount, const char *lines) {
                return ReadValue("SELECT SUM(" + amount + ") FROM DOC_CAB_FORN D" + lines
                                     + " WHERE D.CODIGO_DOCUMENTO = :DOC",
                                 {{"DOC", guide}})
                    .toDouble();
            };
            static const char *const Lines = " LEFT JOIN DOC_DUMP_FORN L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO";
            const double charged = ToInvoice(guide);
            SCOPED_TRACE("Guide " + std::to_string(guide));
            EXPECT_NEAR(listed(OpenAmountToInvoice(), ""), charged, Hair);
            EXPECT_NEAR(listed(OpenLineToInvoice(), Lines), charged, m_roundsApart);
            double quantity = 0;
            for (const TOpenLine &line : OpenLines(guide))
                quantity += double(line.ToInvoice());
            EXPECT_NEAR(listed(OpenQuantityToInvoice(), Lines), quantity, 1e-5);
            all += charged;
        }
        EXPECT_NEAR(double(LoadSupplierBalances(supplier, {}).consignments), all, Hair);
    }

    QList<int> guides, notes, gatherings;

private:
    static constexpr double Hair = 1e-4;
    // Documents and lines without VAT in their prices round each for itself.
    const double m_roundsApart = GetParam() ? Hair : 0.06;
    std::mt19937 m_random{unsigned(qEnvironmentVariableIntValue("MERCALO_SEED"))};
};

TEST_P(RandomConsignments, AreInvoicedAsTheyAreListed)
{
    SetCompany({{"IVA_INC_FORN", GetParam()}});
    // The islands' rates, at which net amount and VAT can both end in half a cent.
    for (const auto &[vat, rate] : {std::pair(Reduced, 4), std::pair(Intermediate, 12)})
        UpdateRow("IVAS", {{"IVA_ID", vat}}, {{"IVA_TAX", rate}});
    const std::function<bool()> steps[] = {[this] { return Consign(); },
                                           [this] { return GiveBack(); },
                                           [this] { return GiveBack(); },
                                           [this] { return Gather(CreditNote, notes); },
                                           [this] { return Gather(Invoice, guides); },
                                           [this] { return Cancel(gatherings); },
                                           [this] { return Cancel(notes); }};
    Consign();
    const int count = qEnvironmentVariableIsSet("MERCALO_STEPS") ? qEnvironmentVariableIntValue("MERCALO_STEPS") : 100;
    for (int done = 0; done < count && !HasFailure();) {
        const int step = Random(0, int(std::size(steps)) - 1);
        if (!steps[step]())
            continue;
        ++done;
        SCOPED_TRACE("Step " + std::to_string(done) + " of kind " + std::to_string(step));
        if (done % 5 == 0)
            Check();
    }
}

INSTANTIATE_TEST_SUITE_P(PricesWithAndWithoutVAT, RandomConsignments, testing::Bool());
