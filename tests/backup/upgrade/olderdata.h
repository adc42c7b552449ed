#pragma once

#include "backup/ground/catalog.h"
#include "backup/upgrade/conversion.h"
#include "certification/seal.h"
#include "platform/database/sqlscript.h"
#include "tests/receivables/receivables.h"

// The small business as an older version would have left it: documents are issued as today, and then what that version
// lacked is taken back.
class OlderDataTest : public ReceivablesTest
{
protected:
    ~OlderDataTest() override
    {
        TDatabase::Main().Disconnect();
        QFile::remove(converted.database);
    }

    // Statements parted by ";".
    static void Run(const QString &script) { RunSqlScript(TDatabase::Main(), script); }
    // The seal stays sound. "#" stands for the document's code.
    static void TakeBack(int doc, QString script)
    {
        EXPECT_TRUE(
            ChangeSealedDoc(doc, SealRule::AllowLegacy, [&] { Run(script.replace('#', QString::number(doc))); }));
    }
    static void DropColumns(const QString &table, const QStringList &columns)
    {
        Run("ALTER TABLE " + table + " DROP " + columns.join(", DROP ") + ";");
    }
    // Without triggers, views and unique indexes, columns can go and rows can be as wrong as they were.
    void BecomeVersion(int version)
    {
        TDatabase &main = TDatabase::Main();
        main.Connect(database.Login());
        QString script = "DROP PROCEDURE DELETE_EMPRESA;";
        for (const QString &name :
             ReadNames(main, "SELECT RDB$TRIGGER_NAME FROM RDB$TRIGGERS WHERE RDB$SYSTEM_FLAG = 0"))
            script += "DROP TRIGGER " + name + ";";
        for (const QString &name : ReadNames(main,
                                             "SELECT RDB$RELATION_NAME FROM RDB$RELATIONS"
                                             " WHERE RDB$VIEW_BLR IS NOT NULL ORDER BY RDB$RELATION_ID DESC"))
            script += "DROP VIEW " + name + ";";
        for (const QString &name :
             ReadNames(main, "SELECT RDB$INDEX_NAME FROM RDB$INDICES WHERE RDB$INDEX_NAME SIMILAR TO '%UQ[0-9] *'"))
            script += "DROP INDEX " + name + ";";
        for (const QString table : {"CHAVES_SELO", "CHAVES_ASSINATURA", "CHAVES_SUPERVISOR", "CUSTOS_ANTERIORES"})
            script += "DROP TABLE " + table + ";";
        Run(script + "UPDATE ZOR SET VERSAOBD = " + QString::number(version) + ";");
    }

    // The program then works on the converted database.
    TConversionReport Convert()
    {
        TDatabase older;
        older.Connect(database.Login());
        const auto problem = CheckRestoredData(older);
        EXPECT_EQ(problem ? problem->code : 0, 0);
        const TConversionReport report = ConvertDataAfterUpgrade(older, converted);
        EXPECT_EQ(TDatabase::Main().Login().database, database.Path());
        TDatabase::Main().Connect(converted);
        EXPECT_EQ(EnsureInstallationKeys(), "");
        LoadCompany(1);
        return report;
    }

    // "a b; c d" for two rows of two columns.
    static std::string Rows(const QString &select)
    {
        QStringList rows;
        TDatabase::Main().Rows("SELECT " + select, {}, [&rows](const auto &, const QVariantList &values) {
            QStringList texts;
            for (const QVariant &value : values)
                texts << (value.isNull() ? "null" : value.toString());
            rows << texts.join(' ');
            return true;
        });
        return rows.join("; ").toStdString();
    }
    static std::string OfDoc(int code, const QString &columns)
    {
        return Rows(columns + " FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = " + QString::number(code));
    }
    static std::string OfLines(int code, const QString &columns)
    {
        return Rows(columns + " FROM DOC_DUMP_CLI WHERE CODIGO_DOCUMENTO = " + QString::number(code)
                    + " ORDER BY CODIGO_DUMP");
    }
    static std::string Text(const QStringList &texts) { return texts.join('\n').toStdString(); }

    TDatabaseLogin converted{.database = database.Path() + "_Conv"};
};
