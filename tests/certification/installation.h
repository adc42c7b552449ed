/*
 * Sets up the ground shared by the certification tests: an installation in a temporary folder,
 * documents stamped and stored in its database, and a check that their signatures form a chain.
 * The fixture makes keys and registers a series first, because a stamp needs both. WriteHeader
 * then stores what the stamp answered, and FirstBrokenSignature rebuilds each signed text from the
 * stored row, so a value saved differently from how it was signed shows up as a broken number.
 */
#pragma once

#include "certification/docstamp.h"
#include "certification/keys.h"
#include "certification/signature.h"
#include "frame/company/numbering.h"
#include "frame/data/sql.h"
#include "frame/start/session.h"
#include "tests/certification/signaturecheck.h"
#include "tests/support/testdatabase.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

inline TDocStamp StampLocked(const TDocToStamp &doc)
{
    // Lock, stamp and commit share one transaction. A refused stamp is committed too, so callers
    // must look at the refusal themselves.
    TTransaction transaction;
    LockDocTypeForNumbering(doc.docType);
    const TDocStamp stamp = StampDoc(doc);
    transaction.Commit();
    return stamp;
}

// A stamped header without lines; answers its code.
inline int WriteHeader(const QDateTime &moment, long double total, int docType)
{
    // The values stamped here must equal those inserted below, since the signature is later
    // checked against the columns.
    const TDocStamp stamp = StampLocked(
        {.docType = docType, .seriesId = 1, .issueDate = moment.date(), .registered = moment, .total = total});
    EXPECT_EQ(stamp.refusal, "");
    return TDatabase::Main()
        .Row(
            "INSERT INTO DOC_CAB_CLI (ID_EMPRESA, CODIGO_TIPO, DCC_SRS_ID, DCC_SRSV_ID, NUMERO, DATA_EMISSAO,"
            " DATA_REGISTO, CLIENTE_NOME, DCC_MORADA_FAT, VALOR_TOTAL1, ATCUD, HASH, HASHCONTROL)"
            " VALUES (1, :TIPO, 1, :REGISTO, :NUMERO, :EMISSAO, :MOMENTO, 'Ana; Rui', 'Rua 1', :TOTAL, :ATCUD,"
            " :HASH, :CONTROL) RETURNING CODIGO_DOCUMENTO",
            {{"TIPO", docType},
             {"REGISTO", stamp.registrationId},
             {"NUMERO", stamp.number},
             {"EMISSAO", moment.date()},
             {"MOMENTO", moment},
             {"TOTAL", double(total)},
             {"ATCUD", stamp.atcud},
             {"HASH", stamp.hash},
             {"CONTROL", stamp.hashControl}})
        ->first()
        .toInt();
}

// The number of the first invoice that does not fit into the chain; 0 when all do.
inline qint64 FirstBrokenSignature()
{
    // The first document is checked against an empty previous hash. The query does not filter by
    // type or series, so a test's documents must belong to one chain.
    QString previous;
    TQuery docs;
    docs.Open("SELECT * FROM DOC_CAB_CLI ORDER BY NUMERO");
    for (; !docs.Eof(); docs.Next()) {
        const QString hash = docs.Value("HASH").toString();
        const QString text = SignatureText({.docType = docs.Value("CODIGO_TIPO").toInt(),
                                            .number = docs.Value("NUMERO").toLongLong(),
                                            .issueDate = docs.Value("DATA_EMISSAO").toDate(),
                                            .registered = docs.Value("DATA_REGISTO").toDateTime(),
                                            .total = docs.Value("VALOR_TOTAL1").toDouble(),
                                            .previousHash = previous});
        if (!VerifyDocHash(text, hash, docs.Value("HASHCONTROL").toString()))
            return docs.Value("NUMERO").toLongLong();
        previous = hash;
    }
    return qint64(0);
}

// An installation of its own: keys and a database whose series is registered for this year's invoices.
class InstallationTest : public testing::Test
{
protected:
    InstallationTest()
    {
        // Set before the keys are made, because the key folder follows this variable.
        qputenv("MERCALO_DATA", folder.path().toUtf8());
        SetCurrentCompanyId(1);
        EXPECT_EQ(EnsureInstallationKeys(), "");
        Register(1, 2026, "AAJFF8VTT7");
    }
    ~InstallationTest() override { qunsetenv("MERCALO_DATA"); }

    void Register(int docType, int year, const QString &code)
    {
        ExecSQL(
            "INSERT INTO SERIES_VAL (SRSV_SRS_ID, SRSV_CODIGO_TIPO, SRSV_ANO, SRSV_CODIGO) VALUES (1, :TIPO, :ANO, :CODIGO)",
            {{"TIPO", docType}, {"ANO", year}, {"CODIGO", code}});
    }

    QTemporaryDir folder;
    TTestDatabase database;
};
