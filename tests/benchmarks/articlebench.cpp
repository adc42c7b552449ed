// The list and the card over 20,000 articles: articlebench VOLUME.fdb (made by makevolume).

#include "frame/company/company.h"
#include "frame/start/session.h"
#include "masterdata/articles/card/fichaartigodlg.h"
#include "masterdata/articles/card/fichacompostodlg.h"
#include "masterdata/articles/lists/articleslist.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"
#include "tests/benchmarks/volumebench.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QFileInfo>

#include <ctime>

// Times the articles list, the labels list and the article card in windows that are shown and
// grabbed, so that their painting counts. One list stays open throughout: the card takes its key
// and its rows from that list's query, and the later steps reuse the same card, so they have to
// run in this order. Each figure pairs elapsed time with processor time.
static void Measure(const char *what, const std::function<void()> &work)
{
    QElapsedTimer timer;
    timer.start();
    const std::clock_t started = std::clock();
    work();
    std::printf("%-40s %8.1f ms, processor %8.1f ms\n", what, double(timer.nsecsElapsed()) / 1e6,
                double(std::clock() - started) * 1000 / CLOCKS_PER_SEC);
}

// grab() renders the window before it returns, so the painting falls inside the measured time
// instead of being left to the event loop.
static void Show(QWidget &window)
{
    window.show();
    window.grab();
}

int main(int argc, char **argv)
{
    TVolumeBench application(argc, argv);

    // Fonts and glyphs are loaded by the first window of the program, whichever that is.
    TGrlEdicao list;
    QLabel first("Mercalo");
    Show(first);
    Measure("open the list", [&] {
        SetUpArticlesList(list);
        Show(list);
    });
    Measure("open the list of labels", [] {
        TGrlEdicao labels;
        SetUpArticleLabelsList(labels);
        Show(labels);
    });
    // Kept apart from the card, which moves to other records below; the composition window at the
    // end loads this same article.
    const int id = list.QueryEdicao->Value("ID_ARTIGO").toInt();
    // The optional lets the card be built inside the measured work and still be there for the
    // steps after it.
    std::optional<TFichaArtigoDlg> card;
    Measure("open the card",
            [&] { Show(card.emplace(TCardRequest{.key = id, .rows = list.QueryEdicao, .keyField = "ID_ARTIGO"})); });
    Measure("next record", [&] {
        card->btRegSeg->click();
        card->grab();
    });
    Measure("last documents", [&] { card->FlatTabControl2->setCurrentIndex(1); });
    Measure("last purchase and sale", [&] { card->FlatTabControl2->setCurrentIndex(2); });
    Measure("last record", [&] { card->btUltReg->click(); });

    // Built before the clock starts, so that only the search set off by the text is timed.
    TFichaCompostoDLG composition(LoadArticle(id).value(), false, nullptr);
    Measure("search a component that is not there", [&] { composition.FPesquisa->setText("zzz"); });
}
