// How long the first page of the selection dialog takes: selectionbench VOLUME.fdb (made by makevolume).

#include "frame/dialogs/selectionquery.h"
#include "platform/database/datasetmodel.h"
#include "platform/database/query.h"

#include <iostream>

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    if (argc < 2) {
        std::cerr << "selectionbench VOLUME.fdb\n";
        return 1;
    }
    TDatabase::Main().Connect({.database = QFileInfo(QFile::decodeName(argv[1])).absoluteFilePath()});
    const struct
    {
        const char *name;
        TSelectionQuery search;
    } cases[] = {
        {"clients", {.mode = SelMode::Clients}},
        {"clients whose name begins with \"jose\"", {.mode = SelMode::Clients, .field = 1, .text = "jose"}},
        {"articles", {.mode = SelMode::Articles}},
        {"articles whose reference begins with \"a\"", {.mode = SelMode::Articles, .text = "a"}},
        {"article of a barcode",
         {.mode = SelMode::ArticlesByBarcode, .text = "5601234", .match = TSelectionQuery::Whole}},
        {"articles with \"inox\" in the description", {.mode = SelMode::Articles, .field = 1, .text = "*inox"}},
        {"articles by description", {.mode = SelMode::Articles, .order = "2"}},
        {"orders to suppliers", {.mode = SelMode::SupplierOrders}},
    };
    for (const auto &c : cases) {
        // The cases are constant, so the search is copied, and the copy gets the company in one
        // place.
        TSelectionQuery search = c.search;
        search.companyId = 1;
        std::vector<double> times;
        // The median of five, the third after sorting, is printed, so that one slow run, such as
        // the first with cold caches, doesn't decide the figure.
        for (int run = 0; run < 5; ++run) {
            QElapsedTimer timer;
            timer.start();
            // Each run gets a new query and model, so no rows are left from the one before. They
            // are destroyed after the time is taken, so closing isn't counted.
            TQuery rows;
            rows.Open(search.SQL());
            TDataSetModel model(&rows);
            // An empty index stands for the root of the model: this asks for the first batch of
            // rows, as a view does when it fills itself.
            model.fetchMore({});
            times.push_back(double(timer.nsecsElapsed()) / 1e6);
        }
        std::sort(times.begin(), times.end());
        std::printf("%-45s %8.1f ms\n", c.name, times[times.size() / 2]);
    }
}
