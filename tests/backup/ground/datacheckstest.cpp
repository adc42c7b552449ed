#include "backup/ground/datachecks.h"
#include "frame/data/appprops.h"
#include "frame/data/sql.h"
#include "tests/support/screentest.h"

class DataChecks : public ScreenTest
{
protected:
    static void AddDoc(int code, int type, const QString &issued, int version)
    {
        ExecSQL(
            "INSERT INTO DOC_CAB_CLI (CODIGO_DOCUMENTO, ID_EMPRESA, CODIGO_TIPO, NUMERO, DATA_EMISSAO, DCC_APP_VER)"
            " VALUES (:CODE, 1, :TYPE, :NUMBER, :ISSUED, :VERSION)",
            {{"CODE", code},
             {"TYPE", type},
             {"NUMBER", 2601000000.0 + code},
             {"ISSUED", issued},
             {"VERSION", version}});
    }
};

TEST_F(DataChecks, NewDatabaseIsWhole)
{
    EXPECT_FALSE(CheckDataIntegrity());
    EXPECT_TRUE(FindDocsWithoutLines(TDatabase::Main()).empty());
    EXPECT_TRUE(DisableInconsistentTemplates());
}

TEST_F(DataChecks, FindsWhatTheKeysNoLongerKeepOut)
{
    ExecSQL("ALTER INDEX CLIENTES_UQ1 INACTIVE");
    EXPECT_FALSE(CheckDataIntegrity());
    for (int i = 0; i < 2; ++i)
        ExecSQL("INSERT INTO CLIENTES (ID_EMPRESA, NUMERO, NOME) VALUES (1, 7, 'Ana')");
    const auto problem = CheckDataIntegrity();
    ASSERT_TRUE(problem);
    EXPECT_EQ(problem->code, 106);
    EXPECT_EQ(problem->text, "Cliente duplicado.");
}

TEST_F(DataChecks, NoticesAGeneratorThatFellBehind)
{
    ExecSQL("INSERT INTO DOC_CAB_FORN (CODIGO_DOCUMENTO, ID_EMPRESA, CODIGO_TIPO, NUMERO) VALUES (500, 1, 1, 1)");
    ASSERT_TRUE(CheckDataIntegrity());
    EXPECT_EQ(CheckDataIntegrity()->text, "Gerador de documentos de fornecedor inválido.");
}

TEST_F(DataChecks, NamesADocumentThatHasLostItsLines)
{
    AddDoc(1, 92, "2026-01-05", 200);  // an account entry
    AddDoc(2, 1, "2018-12-31", 200);
    AddDoc(3, 1, "2026-01-05", 143);
    EXPECT_TRUE(FindDocsWithoutLines(TDatabase::Main()).empty());
    AddDoc(4, 1, QDate::currentDate().addDays(-5).toString(Qt::ISODate), 200);
    const auto docs = FindDocsWithoutLines(TDatabase::Main());
    ASSERT_EQ(docs.size(), 1u);
    EXPECT_EQ(docs[0].name, "Fatura 2601/000004");
    EXPECT_TRUE(FindDocsWithoutLines(TDatabase::Main(), 4).empty()) << "found whole before";
}

TEST_F(DataChecks, NamesOlderDocumentsBesideTheNewOneThatHasLostItsLines)
{
    const QString today = QDate::currentDate().toString(Qt::ISODate);
    AddDoc(4, 1, today, 200);
    ASSERT_TRUE(SetAppProp(WholeDocsMark, {.prop1 = "4"}, AppPropOwner::Everybody));
    EXPECT_TRUE(FindNewDocsWithoutLines(TDatabase::Main()).empty());
    AddDoc(5, 1, today, 200);
    EXPECT_EQ(FindNewDocsWithoutLines(TDatabase::Main()).size(), 2u);
}

TEST_F(DataChecks, TemplatesWithOneNumberAreSwitchedOff)
{
    for (const int id : {1, 2, 2})
        ExecSQL(
            "INSERT INTO CONFIG_IMPR_CAB (CIC_ID, CIC_ID_EMPRESA, CIC_TIPO, CIC_DESCRICAO) VALUES (:ID, 1, 'D', 'Fatura')",
            {{"ID", 9000 + id}});
    EXPECT_FALSE(DisableInconsistentTemplates());
    EXPECT_EQ(GetFldVal("CONFIG_IMPR_CAB", "CIC_ID = 9001", "CIC_ACTIVO").toString(), "S");
    EXPECT_EQ(GetCountVal("CONFIG_IMPR_CAB", "*", "CIC_ID = 9002 AND CIC_ACTIVO = 'N'").toInt(), 2);
}
