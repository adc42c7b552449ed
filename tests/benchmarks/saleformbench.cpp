// What a cashier waits for: saleformbench VOLUME.fdb (made by makevolume). Nothing is written.

#include "frame/company/company.h"
#include "frame/start/session.h"
#include "sales/form/documentosaidadlg.h"
#include "sales/form/salelineentry.h"
#include "tests/benchmarks/volumebench.h"

#include <QTest>

#include <ctime>
#include <iostream>

namespace {

// Keeps the elapsed and processor time of each run and prints the medians. Print needs at least
// one Measure before it, since it reads the middle element: the fifth of 9 values, the eleventh of
// 20.
class TTimes
{
public:
    void Measure(const std::function<void()> &work)
    {
        QElapsedTimer timer;
        timer.start();
        const std::clock_t start = std::clock();
        work();
        // Handles pending events inside the measured time, so that the painting they ask for
        // counts as well.
        QCoreApplication::processEvents();
        m_processor.push_back(1000.0 * double(std::clock() - start) / CLOCKS_PER_SEC);
        m_elapsed.push_back(double(timer.nsecsElapsed()) / 1e6);
    }

    void Print(const char *what)
    {
        // Each list is sorted on its own, so the two medians may come from different runs.
        std::ranges::sort(m_elapsed);
        std::ranges::sort(m_processor);
        std::printf("%-45s %8.1f ms (processor %.1f ms)\n", what, m_elapsed[m_elapsed.size() / 2],
                    m_processor[m_processor.size() / 2]);
    }

private:
    std::vector<double> m_elapsed;
    std::vector<double> m_processor;
};

}  // namespace

static std::unique_ptr<TDocumentoSaidaDlg> OpenForm()
{
    TWindowAsk ask;
    auto form = std::make_unique<TDocumentoSaidaDlg>(NewSale({.type = ClientType::Invoice}, ask), nullptr);
    form->show();
    return form;
}

static void MeasureScans(const std::vector<TRow> &articles, bool pricesIncludeVAT)
{
    constexpr size_t Lines = 1000;
    constexpr size_t Measured = 20;
    const auto form = OpenForm();
    // The keys below go to the form's focus widget, which is why the window gets time to become
    // active first. A timeout is ignored.
    std::ignore = QTest::qWaitForWindowActive(form.get());
    form->Sale().referenceKind = TReferenceKind::Barcode;
    form->Sale().doc.lines.pricing.includesVAT = pricesIncludeVAT;
    TTimes first;
    TTimes last;
    for (size_t line = 0; line < Lines; ++line) {
        for (const QChar digit : articles[line % articles.size()].Text("REFERENCIA_COD_BARRAS"))
            QTest::keyClick(form->focusWidget(), digit.toLatin1());
        const auto enter = [&] { QTest::keyClick(form->focusWidget(), Qt::Key_Return); };
        if (line < Measured || line >= Lines - Measured)
            (line < Measured ? first : last).Measure(enter);
        else
            enter();
    }
    std::printf("%zu lines, prices %s VAT\n", form->Sale().doc.lines.rows.size(),
                pricesIncludeVAT ? "with" : "without");
    first.Print("  from a scan to the painted total, at first");
    last.Print("  the same at line 1,000");
}

int main(int argc, char **argv)
{
    TVolumeBench application(argc, argv);
    SetCurrentUser(1);

    for (const auto &[what, runs] : {std::pair{"the form opens, the first time", 1}, {"the form opens", 9}}) {
        TTimes opening;
        for (int run = 0; run < runs; ++run) {
            // Declared outside the measured work, so that destroying the form isn't counted.
            std::unique_ptr<TDocumentoSaidaDlg> form;
            opening.Measure([&] { form = OpenForm(); });
        }
        opening.Print(what);
    }
    const auto articles = ReadRows(
        "SELECT FIRST 1000 REFERENCIA_COD_BARRAS FROM ARTIGOS"
        " WHERE ID_EMPRESA = 1 AND ACTIVO = 'S' AND REFERENCIA_COD_BARRAS > ''");
    // Without articles the remainder in MeasureScans would divide by zero.
    if (articles.empty()) {
        std::cerr << "No article has a barcode.\n";
        return 1;
    }
    MeasureScans(articles, false);
    MeasureScans(articles, true);
}
