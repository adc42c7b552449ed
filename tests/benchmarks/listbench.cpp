// The list window over 500,000 documents: listbench VOLUME.fdb (made by makevolume).

#include "frame/start/session.h"
#include "platform/database/database.h"
#include "screens/list/grledicao.h"
#include "screens/list/listgrid.h"
#include "screens/list/listrows.h"
#include "tests/benchmarks/volumebench.h"

#include <QTest>

// Times what a user does in one list window with a large table behind it: opening, counting,
// paging, dragging, sorting, finding and summing. The steps share the list, so each starts from
// the state that the one before left, and their order matters. For counting and paging it also
// keeps the longest single wait, since a total does not tell how long the window failed to answer.
// Memory is reported as growth since before the list was configured.
static void Measure(const char *what, const std::function<void()> &work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    std::printf("%-55s %8.1f ms\n", what, double(timer.nsecsElapsed()) / 1e6);
}

// The second field of statm is the resident size in pages, taken here as 4,096 bytes each: 25,000
// pages give 102.4 MB. The answer is 0 where the file cannot be opened.
static double Megabytes()
{
    QFile file("/proc/self/statm");
    if (!file.open(QIODevice::ReadOnly))
        return 0;
    return file.readAll().split(' ').at(1).toDouble() * 4096 / 1e6;
}

int main(int argc, char **argv)
{
    TVolumeBench application(argc, argv);

    TGrlEdicao list;
    // Taken once the empty window exists, so that the later figures show what the rows add and not
    // the program itself.
    const double before = Megabytes();
    Measure("configure and open", [&] {
        // The left joins keep a document whose type or user has no row, so it is still listed and
        // counted.
        list.SetEditCfg(
            {.table = "DOC_CAB_CLI",
             .orderFields = {1},
             .sql = "SELECT DOC_CAB_CLI.*, TIPOS_DOCUMENTO.DESCRICAO AS TIPO_DESCRICAO, USERS.NOME AS USER_NOME"
                    " FROM DOC_CAB_CLI"
                    " LEFT JOIN TIPOS_DOCUMENTO ON TIPOS_DOCUMENTO.CODIGO_TIPO = DOC_CAB_CLI.CODIGO_TIPO"
                    " AND TIPOS_DOCUMENTO.ID_EMPRESA = DOC_CAB_CLI.ID_EMPRESA"
                    " LEFT JOIN USERS ON USERS.CODIGO_UTILIZADOR = DOC_CAB_CLI.CODIGO_UTILIZADOR"
                    " WHERE DOC_CAB_CLI.ID_EMPRESA = 1",
             .title = "Documentos",
             .flags = Cfg::KeepOpen | Cfg::ViewOnly});
        // The order of these calls gives the numbers by which fields are named further down: 1 is
        // CODIGO_DOCUMENTO and 6 is VALOR_TOTAL1.
        list.SetEditFld({.fieldName = "CODIGO_DOCUMENTO", .caption = "Código", .flags = Fld::Key});
        list.SetEditFld({.fieldName = "TIPO_DESCRICAO", .caption = "Documento"});
        list.SetEditFld({.fieldName = "NUMERO", .caption = "Número"});
        list.SetEditFld({.fieldName = "DATA_EMISSAO", .caption = "Data"});
        list.SetEditFld({.fieldName = "CLIENTE_NOME", .caption = "Nome", .flags = Fld::Stretch});
        list.SetEditFld({.fieldName = "VALOR_TOTAL1", .caption = "Total", .displayFormat = "#,##0.00"});
        list.show();
        // The limit of 1 ms lets the window handle its first events without spending this
        // measurement on the idle counting, which is timed next.
        QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
        list.grab();
    });
    double longest = 0;
    Measure("count all rows while idle", [&] {
        // Count() stays below 0 until the counting is done. That goes on inside the event loop, so
        // the events have to be processed here or the wait would not end.
        while (list.QueryEdicao->Count() < 0) {
            QElapsedTimer slice;
            slice.start();
            QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
            // A pass through the events is the time for which a click would have to wait, so the
            // longest pass is what the user feels.
            longest = std::max(longest, double(slice.nsecsElapsed()) / 1e6);
        }
    });
    std::printf("%-55s %8.1f ms\n", "  longest the user waits meanwhile", longest);
    std::printf("%-55s %8d\n", "  rows", list.QueryEdicao->Count());
    std::printf("%-55s %8.1f MB\n", "  memory", Megabytes() - before);
    Measure("End: last row painted", [&] {
        QTest::keyClick(list.DBGridEdicao, Qt::Key_End);
        list.grab();
    });
    longest = 0;
    Measure("200 pages down from the top", [&] {
        QTest::keyClick(list.DBGridEdicao, Qt::Key_Home);
        for (int i = 0; i < 200; ++i) {
            QElapsedTimer page;
            page.start();
            QTest::keyClick(list.DBGridEdicao, Qt::Key_PageDown);
            // Paints each page before its clock is read; otherwise the painting of several pages
            // could fall together into one.
            list.DBGridEdicao->grab();
            longest = std::max(longest, double(page.nsecsElapsed()) / 1e6);
        }
    });
    std::printf("%-55s %8.1f ms\n", "  longest page", longest);
    Measure("drag to the middle", [&] {
        // Jumps straight to the middle, so the rows between are not paged through.
        list.DBGridEdicao->verticalScrollBar()->setValue(list.DBGridEdicao->verticalScrollBar()->maximum() / 2);
        list.DBGridEdicao->grab();
    });
    Measure("sort by a column without index (Total)", [&] {
        list.EditOrderFields = {6};
        list.ApplyShape();
        list.grab();
    });
    Measure("sort newest first", [&] {
        // The minus sign turns the order round: field 1, the document code, from the highest down.
        list.EditOrderFields = {-1};
        list.ApplyShape();
        list.grab();
    });
    Measure("type to find a client", [&] {
        // Goes back to the ascending order first, so this time covers undoing the sort of the step
        // before as well as the search.
        list.EditOrderFields = {1};
        list.ApplyShape();
        list.QueryEdicao->Find("CLIENTE_NOME", "mar");
        list.grab();
    });
    Measure("sum of a column", [&] { list.Totals({6}); });
    std::printf("%-55s %8.1f MB\n", "memory at the end", Megabytes() - before);
}
