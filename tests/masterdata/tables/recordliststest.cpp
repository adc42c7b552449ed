/*
 * Checks two record lists, the loading places of a company and the annexes of a record, together
 * with the default loading place of a workstation. New records are made through the general card,
 * filling in just a field or two, and the stored row then shows what the program added by itself.
 * ExpectList comes before the call that opens the list, and the work in it runs during that call.
 * The lists return the picked key, or 0 when closed without a pick.
 */
#include "frame/company/company.h"
#include "frame/data/appprops.h"
#include "frame/data/sql.h"
#include "frame/start/session.h"
#include "masterdata/company/loadingplaces.h"
#include "masterdata/tables/annexes.h"
#include "screens/cards/fieldeditor.h"
#include "screens/cards/grlfichaalter.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"
#include "tests/support/picture.h"
#include "tests/support/screentest.h"

#include <QTest>

class RecordLists : public ScreenTest
{
protected:
    void SetUp() override
    {
        SetCurrentUser(1);
        SetCurrentCompanyId(1);
        LoadCompany(1);
    }
    void TearDown() override { SetCurrentUser(0); }

    void ExpectList(const QString &title, std::function<void(TGrlEdicao &)> work)
    {
        answers.Expect(title, [work](QWidget *window) {
            // The cast is not checked, so the title has to belong to a list window.
            auto &list = static_cast<TGrlEdicao &>(*window);
            work(list);
            // A list closed by a pick is left alone. Any other has to be closed here so that the
            // call that opened it can return.
            if (list.isVisible())
                list.close();
        });
    }
};

TEST_F(RecordLists, LoadingPlaceOfTheWorkstation)
{
    // The setting is kept per company and computer: the 1 is the company, followed by the name of
    // the machine.
    const QString setting = "EndCargaEmp_1_" + QSysInfo::machineHostName();
    EXPECT_EQ(GetDefaultLoadingPlace(), 0);
    ExecSQL("INSERT INTO EMP_LOCAIS_CARGA (ELC_ID, ELC_ID_EMPRESA, ELC_CODIGO) VALUES (7, 1, 'A')");
    ASSERT_TRUE(SetAppProp(setting, {.prop1 = "7"}, AppPropOwner::Everybody));
    EXPECT_EQ(GetDefaultLoadingPlace(), 7);
    // The setting still says 7, but a place that no longer exists must not be offered.
    ExecSQL("DELETE FROM EMP_LOCAIS_CARGA");
    EXPECT_EQ(GetDefaultLoadingPlace(), 0) << "it was deleted meanwhile";
}

TEST_F(RecordLists, NewLoadingPlaceIsInPortugalAndCanBePicked)
{
    int routed = 0;
    ExpectList("Dependências", [this](TGrlEdicao &list) {
        answers.Expect("Dependências [Novo]", [](QWidget *window) {
            auto *card = static_cast<TGrlFichaAlter *>(window);
            SavePicture(card, "loadingplace");
            QTest::keyClicks(card->Editor("ELC_CODIGO")->Control(), "ARM2");
            QTest::keyClicks(card->Editor("ELC_NOME")->Control(), "Pedrulha");
            card->btGuardar->click();
        });
        list.btNovo->click();
        SavePicture(&list, "loadingplaces");
        // Hands the current place to onRoute while the list stays open for the pick that follows.
        list.btReDef1->click();
        list.btSelec->click();
    });
    const int picked = ShowLoadingPlaces({.select = true, .onRoute = [&routed](int place) { routed = place; }});
    // Only code and name were typed. The join shows that the country was filled in as Portugal,
    // and the other columns that company and user were too.
    const auto row = TDatabase::Main().Row(
        "SELECT P.ELC_ID, P.ELC_ID_EMPRESA, N.NAC_ABREV, P.ELC_NEW_USER_ID FROM EMP_LOCAIS_CARGA P"
        " JOIN LIVRO_NACION N ON N.ID_NACION = P.ELC_ID_NACION WHERE P.ELC_CODIGO = 'ARM2'");
    ASSERT_TRUE(row);
    EXPECT_EQ(*row, (QVariantList{picked, 1, "PT", 1}));
    EXPECT_EQ(routed, picked);

    ExpectList("Dependências", [](TGrlEdicao &list) { EXPECT_FALSE(list.btNovo->isVisible()); });
    // The list opens without a button for new records, and closing it picks nothing, hence 0.
    EXPECT_EQ(ShowLoadingPlaces({.allowEdit = false}), 0);
}

TEST_F(RecordLists, AnnexesBelongToTheirRecord)
{
    ExpectList("Anexos", [this](TGrlEdicao &list) {
        answers.Expect("Anexos [Novo]", [](QWidget *window) {
            auto *card = static_cast<TGrlFichaAlter *>(window);
            SavePicture(card, "annex");
            // The apostrophe checks that the text is stored whole. In the SQL below it is doubled,
            // as a literal requires.
            QTest::keyClicks(card->Editor("ANX_DESCR")->Control(), "Ordem d'entrega");
            card->btGuardar->click();
        });
        list.btNovo->click();
        SavePicture(&list, "annexes");
    });
    ShowAnnexes("TabCLIENTES", 42, "Cliente: Ana");
    // Firebird counts timestamp differences in days, so 0.01 allows 14.4 minutes between the
    // registration and this query.
    const auto row = TDatabase::Main().Row(
        "SELECT ID_EMPRESA, ANX_REL_GROUP, ANX_REL_ID, ANX_DATE, IIF(ANX_IMG IS NULL, 1, 0),"
        " IIF(ANX_REGIST_DATE BETWEEN CURRENT_TIMESTAMP - 0.01 AND CURRENT_TIMESTAMP, 1, 0) FROM ANNEXES"
        " WHERE ANX_DESCR = 'Ordem d''entrega'");
    ASSERT_TRUE(row);
    // The date of the annex is today at midnight, and the first 1 says that there is no image.
    EXPECT_EQ(*row, (QVariantList{1, "TabCLIENTES", 42, QDate::currentDate().startOfDay(), 1, 1}));

    // Without a record the list shows the annexes of the whole group, but nothing can be added, as
    // a new annex would have no record to belong to. The single row is the one made above for
    // record 42.
    const struct
    {
        const char *group;
        std::optional<int> record;
        int rows;
        bool canAdd;
    } cases[] = {
        {"TabCLIENTES", 42, 1, true},
        {"TabCLIENTES", 43, 0, true},
        {"TabCLIENTES", {}, 1, false},
        {"TabFORNECEDORES", {}, 0, false},
    };
    for (const auto &c : cases) {
        ExpectList("Anexos", [&c](TGrlEdicao &list) {
            EXPECT_EQ(list.QueryEdicao->RecordCount(), c.rows) << c.group;
            EXPECT_EQ(list.btNovo->isVisible(), c.canAdd) << c.group;
        });
        ShowAnnexes(c.group, c.record, {});
    }
}
