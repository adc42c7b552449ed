#include "frame/session.h"
#include "frame/sql.h"
#include "mainwindow/docbar.h"
#include "mainwindow/mainform.h"
#include "masterdata/configuracaoempresadlg.h"
#include "tests/support/answers.h"
#include "tests/support/picture.h"
#include "tests/support/testdatabase.h"

#include <gtest/gtest.h>

#include <QTabWidget>
#include <QTest>

class MainFormTest : public testing::Test
{
protected:
    MainFormTest()
    {
        QLocale::setDefault(QLocale(QLocale::Portuguese, QLocale::Portugal));
        SetCurrentUser(1);
        SetCurrentCompanyId(1);
    }

    void FillDocs(int count)
    {
        TTransaction transaction;
        for (int i = 0; i < count; ++i) {
            const QDate issued = QDate::currentDate().addDays(i - count);
            ExecSQL("INSERT INTO DOC_CAB_CLI (ID_EMPRESA, CODIGO_TIPO, NUMERO, CLIENTE_NOME, CLIENTE_NIF, VOSSAREF, DATA_EMISSAO,"
                    " DATA_VENCIMENTO, VALOR_TOTAL1, CODIGO_ESTADO, DCC_SRS_ID)"
                    " VALUES (1, 1, :N, :NOME, :NIF, :REF, :EMIS, :VENC, :TOTAL, :ESTADO, 1)",
                    {{"N", 2601000001.0 + i}, {"NOME", i % 3 ? "Oliveira & Filhos, Lda." : "Construções do Vouga, S.A."},
                     {"NIF", i % 3 ? "501234560" : "502345671"}, {"REF", i % 4 ? "" : "Enc. " + QString::number(i)},
                     {"EMIS", issued}, {"VENC", issued.addDays(30)}, {"TOTAL", 37.9 * (i + 3)}, {"ESTADO", i % 9 == 4 ? 6 : i % 2 ? 3 : 1}});
        }
        transaction.Commit();
    }

    TTestDatabase database;
    Answers answers;
};

TEST_F(MainFormTest, ShowsDocumentsAndWhatIsDue)
{
    FillDocs(60);
    TMainForm form;
    form.ShowForUser();
    QTest::qWait(500);
    SavePicture(&form, "mainform-overview");
    auto *bar = form.findChild<TDocBar *>();
    bar->Select(&DocKinds()[0]);
    QTest::qWait(300);
    SavePicture(&form, "mainform-docs");
    form.resize(1024, 740);
    QTest::qWait(100);
    SavePicture(&form, "mainform-docs-1024");
}

TEST_F(MainFormTest, FirstStart)
{
    ExecSQL("UPDATE EMPRESA SET NOME = '', CONTRIBUINTE = '', ESP_FISCAL = 0");
    TConfiguracaoEmpresaDlg settings(nullptr, true);
    settings.show();
    QTest::qWait(100);
    for (int tab = 0; tab < 6; ++tab) {
        settings.FlatTabControl1->setCurrentIndex(tab);
        SavePicture(&settings, "company-" + QString::number(tab));
    }
    TMainForm form;
    form.ShowForUser();
    QTest::qWait(300);
    SavePicture(&form, "mainform-new");
}
