#pragma once

#include "certification/keys.h"
#include "frame/session.h"
#include "frame/sql.h"
#include "tests/support/testdatabase.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

// An installation of its own: keys and a database whose series is registered for this year's invoices.
class InstallationTest : public testing::Test
{
protected:
    InstallationTest()
    {
        qputenv("MERCALO_DATA", folder.path().toUtf8());
        SetCurrentCompanyId(1);
        EXPECT_EQ(EnsureInstallationKeys(), "");
        Register(1, 2026, "AAJFF8VTT7");
    }
    ~InstallationTest() override { qunsetenv("MERCALO_DATA"); }

    void Register(int docType, int year, const QString &code)
    {
        ExecSQL("INSERT INTO SERIES_VAL (SRSV_SRS_ID, SRSV_CODIGO_TIPO, SRSV_ANO, SRSV_CODIGO) VALUES (1, :TIPO, :ANO, :CODIGO)",
                {{"TIPO", docType}, {"ANO", year}, {"CODIGO", code}});
    }

    QTemporaryDir folder;
    TTestDatabase database;
};
