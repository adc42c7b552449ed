/*
 * Drives a configured list of sellers against a fresh set of five rows, checking first what it
 * shows and then what it saves. The fixture fills the table before each test, and each test
 * configures its own list before showing it. Answers to the record card are registered before the
 * click that opens it, and the saved row is then checked both in the database and in the list.
 */
#include "frame/session.h"
#include "frame/sql.h"
#include "screens/fieldeditor.h"
#include "screens/grlconsulta.h"
#include "screens/grledicao.h"
#include "screens/grlfichaalter.h"
#include "screens/listgrid.h"
#include "screens/listrows.h"
#include "tests/support/answers.h"
#include "tests/support/picture.h"
#include "tests/support/testdatabase.h"

#include <gtest/gtest.h>

#include <QLineEdit>
#include <QTest>

class ListTest : public testing::Test
{
protected:
    ListTest()
    {
        SetCurrentCompanyId(1);
        ExecSQL("DELETE FROM VENDEDORES");
        // Chosen so that plain byte order would fail: it would put "beatriz" after "Zulmira" and
        // "Álvaro" last. Codes follow this order, so Zulmira is V1 and Ana is V5.
        const char *const names[] = {"Zulmira Água", "Álvaro Sá", "beatriz Lopes", "Carlos d'Almeida", "Ana Antunes"};
        int code = 0;
        for (const char *name : names) {
            ExecSQL("INSERT INTO VENDEDORES (ID_EMPRESA, CODIGO, DESCRICAO) VALUES (1, :CODE, :NAME)",
                    {{"CODE", QString("V%1").arg(++code)}, {"NAME", name}});
        }
    }

    // The reference table as the program configures it.
    void Configure(TGrlEdicao &list, Cfg::Flags flags = Cfg::KeepOpen)
    {
        list.SetEditCfg({.table = "Vendedores",
                         .orderFields = {4},
                         .sql = "SELECT VENDEDORES.*, ZONAS.DESCRICAO AS ZDESCRICAO FROM VENDEDORES"
                                " LEFT JOIN ZONAS ON ZONAS.CODIGO_ZONA = VENDEDORES.CODIGO_ZONA WHERE VENDEDORES.ID_EMPRESA = 1",
                         .title = "Vendedores",
                         .flags = flags});
        list.SetEditFld({.fieldName = "ID_EMPRESA", .flags = Fld::Hidden | Fld::Key | Fld::Unique});
        // No field is named here, so this call has to follow directly the SetEditFld it belongs
        // to.
        list.SetEditFldEvents({.defaultValue = "1"});
        list.SetEditFld({.fieldName = "CODIGO_VENDEDOR", .flags = Fld::Hidden | Fld::ReadOnly});
        list.SetEditFld({.fieldName = "CODIGO", .caption = "Código", .flags = Fld::Required | Fld::Unique | Fld::UpperCase, .width = 10});
        list.SetEditFld({.fieldName = "DESCRICAO", .caption = "Nome", .flags = Fld::Required | Fld::Stretch});
        list.SetEditFld({.fieldName = "VND_ATIVO", .caption = "Ativo", .flags = Fld::NotInNew, .width = 1});
        list.SetEditFldEvents({.defaultValue = "S",
                               .lookup = "SELECT DES_CODIGO, DES_DESCR FROM DESCRICOES WHERE DES_TIPO = 'S/N' ORDER BY DES_DESCR",
                               .keyField = "DES_CODIGO",
                               .displayField = "DES_DESCR"});
        // The sorting test depends on this condition: a seller whose VND_ATIVO is N is expected to
        // be left out.
        list.SetEditFldCond(-1, "S", "S");
    }

    QStringList Names(const TGrlEdicao &list)
    {
        QStringList names;
        // The result is dropped, but the call comes first because the loop below runs only up to
        // FetchedCount.
        list.QueryEdicao->RecordCount();
        for (int row = 0; row < list.QueryEdicao->FetchedCount(); ++row)
            names << list.QueryEdicao->ValueAt(row, list.QueryEdicao->FieldIndex("DESCRICAO")).toString();
        return names;
    }

    static void Type(QWidget *card, const char *field, const QString &text)
    {
        // The cast is unchecked, so the widget passed in must really be a TGrlFichaAlter.
        QWidget *control = static_cast<TGrlFichaAlter *>(card)->Editor(field)->Control();
        control->setFocus();
        // Selects what the field already holds, so that the typed text replaces it instead of
        // being added to it.
        QTest::keyClick(control, Qt::Key_A, Qt::ControlModifier);
        QTest::keyClicks(control, text);
    }

    TTestDatabase database;
    Answers answers;
};

TEST_F(ListTest, SortsAsPeopleReadAndFiltersAsConfigured)
{
    ExecSQL("UPDATE VENDEDORES SET VND_ATIVO = 'N' WHERE CODIGO = 'V5'");
    TGrlEdicao list;
    Configure(list);
    list.show();
    EXPECT_EQ(Names(list), QStringList({"Álvaro Sá", "beatriz Lopes", "Carlos d'Almeida", "Zulmira Água"}));
    // The count may appear after the rows, so events are processed until it does or the wait times
    // out.
    EXPECT_TRUE(QTest::qWaitFor([&] { return list.CountText() == "4 Reg."; }));
    SavePicture(&list, "list");
}

TEST_F(ListTest, NewRecordIsTypedSavedAndCurrent)
{
    TGrlEdicao list;
    Configure(list);
    list.show();
    answers.Expect("Vendedores [Novo]", [](QWidget *card) {
        SavePicture(card, "card");
        Type(card, "CODIGO", "v9");
        Type(card, "DESCRICAO", "Nuno");
        // Return goes to the field typed last, which still has the focus.
        QTest::keyClick(card->focusWidget(), Qt::Key_Return);
    });
    QTest::mouseClick(list.btNovo, Qt::LeftButton);
    const auto row = TDatabase::Main().Row("SELECT CODIGO, VND_ATIVO, ID_EMPRESA FROM VENDEDORES WHERE DESCRICAO = 'Nuno'");
    ASSERT_TRUE(row);
    // The typed v9 is stored in upper case, while S and 1 were never typed and match the
    // configured defaults.
    EXPECT_EQ(*row, (QVariantList{"V9", "S", 1}));
    EXPECT_EQ(list.QueryEdicao->Value("DESCRICAO").toString(), "Nuno");
    EXPECT_GT(list.QueryEdicao->Value("CODIGO_VENDEDOR").toInt(), 0);
}
