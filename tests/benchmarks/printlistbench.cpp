// Printing a list window over the documents of a shop, to the moment when the preview stands: printlistbench VOLUME.fdb
// (made by makevolume).

#include "frame/start/session.h"
#include "platform/database/database.h"
#include "printing/preview/grlimpres.h"
#include "screens/list/grledicao.h"
#include "screens/output/printedlist.h"
#include "tests/benchmarks/volumebench.h"

int main(int argc, char **argv)
{
    TVolumeBench application(argc, argv);
    // The fixed WHERE limits the list by the document's code, so the two passes list documents
    // coded up to 10,000 and then up to 100,000, and the two times show how printing grows with
    // the list.
    for (const int documents : {10'000, 100'000}) {
        TGrlEdicao list;
        list.SetEditCfg({.table = "DOC_CAB_CLI",
                         .orderFields = {1},
                         .title = "Documentos",
                         .flags = Cfg::KeepOpen | Cfg::ViewOnly,
                         .fixedWhere = "CODIGO_DOCUMENTO <= " + QString::number(documents)});
        list.SetEditFld({.fieldName = "CODIGO_DOCUMENTO", .caption = "Código", .flags = Fld::Key});
        list.SetEditFld({.fieldName = "NUMERO", .caption = "Número", .width = 12});
        list.SetEditFld({.fieldName = "DATA_EMISSAO", .caption = "Data", .width = 10});
        list.SetEditFld({.fieldName = "CLIENTE_NOME", .caption = "Nome", .width = 40});
        list.SetEditFld({.fieldName = "VALOR_TOTAL1", .caption = "Total", .width = 12, .displayFormat = "#,##0.00"});
        list.SetEditTotals({5}, {5});
        list.show();
        // Lets the list handle its pending show and paint events before the clock starts, so that
        // opening the window isn't counted as printing.
        QCoreApplication::processEvents();

        QElapsedTimer timer;
        timer.start();
        QTimer look;
        // The preview has to be caught while PrintList runs, so this poll is started before it. It
        // reads the clock at the first tick that finds the preview visible, then closes it so that
        // the next size can follow.
        QObject::connect(&look, &QTimer::timeout, [&] {
            if (!GrlImpres->isVisible())
                return;
            look.stop();
            std::printf("%s: %.2f s\n", qPrintable(GrlImpres->lbTotal->text()), double(timer.elapsed()) / 1000);
            GrlImpres->CloseWith(mrOk);
        });
        look.start(1);
        PrintList(list);
    }
    return 0;
}
