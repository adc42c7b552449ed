/*
 * Checks the promises made for an issued document: its number runs on within type, series and
 * year, its signature continues the chain, and its seal shows later changes. Most tests issue a
 * document through the fixture, alter its row with plain SQL as if from outside the program, and
 * compare what the checks then answer. The expected numbers and texts depend on the fixture's
 * fixed moment in March 2026 and on one series registered for document type 1. Changes that must
 * not last are made in a transaction that is never committed.
 */
#include "certification/docstamp.h"
#include "certification/seal.h"
#include "certification/series.h"
#include "certification/signature.h"
#include "frame/company/numbering.h"
#include "platform/system/installation.h"
#include "tests/certification/installation.h"

class CertificationTest : public InstallationTest
{
protected:
    // As an issue does it: stamped, written with its lines and sealed in one transaction.
    int Issue(const QDateTime &registered, long double total = 123, int docType = 1)
    {
        TTransaction transaction;
        const int code = WriteHeader(registered, total, docType);
        for (int i = 1; i <= 2; ++i)
            ExecSQL(
                "INSERT INTO DOC_DUMP_CLI (CODIGO_DOCUMENTO, REFERENCIA, DESCRICAO, QUANTIDADE, PRECO1, IVA)"
                " VALUES (:DOC, 'M1', 'Martelo', 1, 50, 23)",
                {{"DOC", code}});
        // The seal covers the lines too, so they must all be written before it. A line added
        // afterwards would belong to a document whose seal no longer fits.
        SealDoc(code);
        transaction.Commit();
        return code;
    }

    // Reads the column from the database at each call, so a test sees what is stored after its own
    // SQL.
    static QVariant Header(int code, const QString &column)
    {
        return GetFldVal("DOC_CAB_CLI", "CODIGO_DOCUMENTO = " + QString::number(code), column);
    }

    // The year gives the leading 26 of the expected numbers, and the seconds show up in the signed
    // text.
    const QDateTime moment{QDate(2026, 3, 2), QTime(10, 30, 5)};
};

TEST_F(CertificationTest, NumbersRunWithinTypeSeriesAndYear)
{
    const int first = Issue(moment);
    // The number is built as year 26, series 01 and six digits that count from 000001. The ATCUD
    // joins the code of the registered series with the same count.
    EXPECT_EQ(Header(first, "NUMERO").toLongLong(), 2601000001);
    EXPECT_EQ(Header(first, "ATCUD"), "AAJFF8VTT7-000001");
    EXPECT_EQ(Header(Issue(moment.addDays(40)), "ATCUD"), "AAJFF8VTT7-000002");
    // A clock that was wrong does not make a number come back.
    EXPECT_EQ(Header(Issue(moment.addDays(-10)), "NUMERO").toLongLong(), 2601000003);

    // Asking for the next number does not use it up. Type 4 counts for itself, and a new year
    // starts again at 1 with no previous hash, so the chain starts anew as well.
    EXPECT_EQ(NextDocNumber(4, 1, moment.date()).number, 2601000001);
    EXPECT_EQ(NextDocNumber(1, 1, QDate(2027, 1, 1)).number, 2701000001);
    EXPECT_EQ(NextDocNumber(1, 1, QDate(2027, 1, 1)).previousHash, "");
    // Without a series, the number begins with the full year instead: 2026, then 000001.
    EXPECT_EQ(NextDocNumber(24, 0, moment.date()).number, 2026000001);

    // 999999 is the last count that six digits hold. One more would give 2602000000, which reads
    // as series 02, so the stamp has to be refused.
    ExecSQL("UPDATE DOC_CAB_CLI SET NUMERO = 2601999999 WHERE NUMERO = 2601000003");
    const TDocStamp full = StampLocked({.docType = 1, .seriesId = 1, .issueDate = moment.date(), .registered = moment});
    EXPECT_EQ(full.refusal, "Não é possivel lançar mais documentos deste tipo com esta série.");
}

TEST_F(CertificationTest, CopiesNameTheirOriginal)
{
    ExecSQL("INSERT INTO DOC_SERIES (SRS_ID, SRS_ID_EMPRESA, SRS_CODIGO, SRS_TIPO) VALUES (9, 1, '09', 101)");
    // Moves the existing registration to the new series, so that stamping finds one there.
    ExecSQL("UPDATE SERIES_VAL SET SRSV_SRS_ID = 9");
    const TDocStamp copy = StampLocked(
        {.docType = 1, .seriesId = 9, .issueDate = moment.date(), .registered = moment, .copyOf = "FTM A/123"});
    // The control text names the original after "1-", while the number comes from the copy's own
    // series: 26, 09 and 000001.
    EXPECT_EQ(copy.hashControl, "1-FTM A/123");
    EXPECT_EQ(copy.seriesKind, 101);
    EXPECT_EQ(copy.number, 2609000001);
}

TEST_F(CertificationTest, OnlyRegisteredSeriesIssue)
{
    // Type 4 has no registration here and series 9 does not exist; the two cases have different
    // messages, because the user can do something about the first.
    EXPECT_EQ(FindSeriesRegistration(4, 1, moment.date()).problem,
              "Sem registo AT para esta combinação de Série (01), Ano (2026) e Tipo de documento (Nota de Crédito).");
    EXPECT_EQ(FindSeriesRegistration(4, 9, moment.date()).problem,
              "Erro de configuração de série, contactar a Orvik. Impossível continuar.");
    // An issue date in 2022 passes without a registration, and so does type 24, which has no
    // series.
    EXPECT_EQ(FindSeriesRegistration(4, 1, QDate(2022, 12, 31)).problem, "");
    EXPECT_EQ(FindSeriesRegistration(24, 0, moment.date()).problem, "");

    // Counts the series that the filter would offer for a document type on the first of June of a
    // year.
    const auto series = [](int docType, bool allowPrevYear, int year) {
        return GetCountVal("DOC_SERIES", "*", RegisteredSeriesFilter(docType, allowPrevYear, QDate(year, 6, 1)))
            .toInt();
    };
    // The one registration is for type 1 in 2026. In 2027 it is found only if the previous year is
    // allowed, and that permission does not help type 4.
    EXPECT_EQ(series(1, false, 2026), 1);
    EXPECT_EQ(series(1, false, 2027), 0);
    EXPECT_EQ(series(1, true, 2027), 1);
    EXPECT_EQ(series(4, true, 2026), 0);
    // Registered by another program.
    ExecSQL("UPDATE SERIES_VAL SET SRSV_NUM_SOFTWARE = 1234");
    EXPECT_EQ(series(1, false, 2026), 0);
}

TEST_F(CertificationTest, OpenSSLAcceptsTheSignature)
{
    // The total is written with two decimals, so 123.004 becomes 123.00, and the last six digits
    // of the number are set off by a slash. One different character gives another signature, so
    // the format has to stay exactly as it is.
    const QString text = SignatureText({.docType = 1,
                                        .number = 2601000001,
                                        .issueDate = moment.date(),
                                        .registered = moment,
                                        .total = 123.004L,
                                        .previousHash = "abc"});
    EXPECT_EQ(text, "2026-03-02;2026-03-02T10:30:05;1 2601/000001;123.00;abc");
    const QString signature = SignDocHash(text);
    // 128 bytes in Base64 take 43 groups of 4 characters, 172 in all, which is an RSA signature of
    // 1024 bits.
    EXPECT_EQ(signature.size(), 172);

    // The file is closed when the function returns, so the content is on disk before openssl reads
    // it.
    const auto write = [this](const QString &name, const QByteArray &content) {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
    };
    write("text", text.toLatin1());
    write("signature", QByteArray::fromBase64(signature.toLatin1()));
    // Answers an empty text when the program cannot be started, does not finish in time or ends
    // with an error. The last check of this test relies on that: a signature that does not fit
    // gives "".
    const auto openssl = [this](const QStringList &arguments) {
        QProcess process;
        process.setWorkingDirectory(folder.path());
        process.start("openssl", arguments);
        return process.waitForFinished() && process.exitCode() == 0 ? process.readAllStandardOutput().trimmed()
                                                                    : QByteArray();
    };
    // Takes the public key from the private one in the key folder, so the signature is verified by
    // a program that shares no code with the one that signed.
    openssl({"pkey", "-in", KeyFolder() + "/assinatura.pem", "-pubout", "-out", "public.pem"});
    const QStringList verify{"dgst", "-sha1", "-verify", "public.pem", "-signature", "signature", "text"};
    EXPECT_EQ(openssl(verify), "Verified OK");
    write("text", text.toLatin1() + ' ');
    EXPECT_EQ(openssl(verify), "");
}

TEST_F(CertificationTest, ChainBreaksAtTheAlteredDocument)
{
    constexpr int Count = 1000;
    TTransaction transaction;
    // The documents are a second apart with totals from 0 to 999, so no two signed texts are
    // alike.
    for (int i = 0; i < Count; ++i)
        WriteHeader(moment.addSecs(i), i, 1);
    transaction.Commit();

    // 0 says that the whole chain holds; otherwise the answer is the number of the first document
    // that does not.
    EXPECT_EQ(FirstBrokenSignature(), 0);
    // A cent is the smallest change that shows in a text with two decimals. The documents after it
    // still fit the stored hash, so the answer must be this number and not a neighbour's.
    ExecSQL("UPDATE DOC_CAB_CLI SET VALOR_TOTAL1 = VALOR_TOTAL1 + 0.01 WHERE NUMERO = 2601000700");
    EXPECT_EQ(FirstBrokenSignature(), 2601000700);
}

TEST_F(CertificationTest, SealFindsEveryChangeOfWhatWasIssued)
{
    const int doc = Issue(moment);
    const QString header = " WHERE CODIGO_DOCUMENTO = " + QString::number(doc);
    // Changes one column to a value it cannot have had, asks whether the seal notices, and takes
    // the change back. The condition on the document's code fits the header table and the table of
    // lines alike.
    const auto changes = [&](const QString &table, const QString &column) {
        const auto type = TDatabase::Main().Row(
            "SELECT F.RDB$FIELD_TYPE FROM RDB$RELATION_FIELDS R JOIN RDB$FIELDS F"
            " ON F.RDB$FIELD_NAME = R.RDB$FIELD_SOURCE WHERE R.RDB$RELATION_NAME = :T"
            " AND R.RDB$FIELD_NAME = :C",
            {{"T", table}, {"C", column}});
        const int kind = type->first().toInt();
        // Firebird's field types 37 and 14 are VARCHAR and CHAR, 35 is TIMESTAMP. Text gets an X,
        // timestamps move by a day, all else goes up by 1. COALESCE is needed because NULL plus 1
        // stays NULL and would change nothing; TRIM drops the padding of a CHAR, which would leave
        // no room for the X.
        const QString value = kind == 37 || kind == 14 ? "COALESCE(NULLIF(TRIM(" + column + "), ''), '') || 'X'"
                              : kind == 35             ? "COALESCE(" + column + ", CURRENT_TIMESTAMP) + 1"
                                                       : "COALESCE(" + column + ", 0) + 1";
        // Never committed, so the change is gone at the end of the function and the next column is
        // tried on the document as it was sealed. The seal is checked before that, while the
        // change is still visible.
        TTransaction undone;
        ExecSQL("UPDATE " + table + " SET " + column + " = " + value + header);
        return !VerifyDocSeal(doc, true);
    };
    // Stops the test if the seal does not hold at first, since every change below would then seem
    // to be found.
    ASSERT_TRUE(VerifyDocSeal(doc, false));
    // Each of these columns has to be covered by the seal. If one drops out of it, the failure
    // names the column.
    for (const char *column : {"ID_EMPRESA",
                               "CODIGO_TIPO",
                               "CODIGO_SUBTIPO",
                               "DCC_SRS_ID",
                               "DCC_SRSV_ID",
                               "NUMERO",
                               "DATA_EMISSAO",
                               "DATA_REGISTO",
                               "DATAHORA",
                               "CODIGO_CLIENTE",
                               "CLIENTE_NOME",
                               "CLIENTE_NIF",
                               "VALOR_ILIQUIDO1",
                               "VALOR_DESCONTO1",
                               "VALOR_IVA1",
                               "RET1",
                               "VALOR_TOTAL1",
                               "ATCUD",
                               "HASH",
                               "HASHCONTROL",
                               "DCC_MORADA_FAT",
                               "DCC_LOCAL_FAT",
                               "DCC_CPOSTAL_FAT",
                               "DCC_ID_NACION_FAT",
                               "MORADA_ENT",
                               "LOCAL_ENT",
                               "CPOSTAL_ENT",
                               "DCC_ID_NACION_ENT",
                               "DCC_MORADA_CAR",
                               "DCC_LOCAL_CAR",
                               "DCC_CPOSTAL_CAR",
                               "DCC_ID_NACION_CAR",
                               "VEICULO",
                               "DCC_ATDOCCODEID",
                               "DCC_USER_ANUL",
                               "DCC_DATA_ANUL",
                               "DCC_ANUL_REASON"})
        EXPECT_TRUE(changes("DOC_CAB_CLI", column)) << column;
    for (const char *column :
         {"ID_ARTIGO", "REFERENCIA", "DESCRICAO", "QUANTIDADE", "UNIDADE", "PRECO1", "DESCONTO", "DESCONTO2",
          "DESCONTO3", "IVA", "RET", "SUB_TOTAL1", "TXT_IVAISE", "TXT_IVAISE_COD", "IVA_REGION"})
        EXPECT_TRUE(changes("DOC_DUMP_CLI", column)) << column;

    // Work on an issued document goes on.
    for (const char *column : {"CODIGO_ESTADO", "VALOR_LIQUIDADO1", "VALOR_LIQUIDADO2", "DOC_ASS", "DCC_SIT_ID",
                               "EST_ENV_DIR", "LOG_ENV_DIR", "DCC_DATA_HORA_EMIS", "DCC_PRINTED"})
        EXPECT_FALSE(changes("DOC_CAB_CLI", column)) << column;
    EXPECT_FALSE(changes("DOC_DUMP_CLI", "QUANT_IMPORT"));

    // Like the function above, for a whole statement. The condition is appended, so the statement
    // must not bring a WHERE of its own.
    const auto finds = [&](const QString &change) {
        TTransaction undone;
        ExecSQL(change + header);
        return !VerifyDocSeal(doc, true);
    };
    EXPECT_TRUE(finds("DELETE FROM DOC_DUMP_CLI"));
    EXPECT_TRUE(finds("UPDATE DOC_CAB_CLI SET CODIGO_ESTADO = 6"));  // cancelled by nobody
    // Unlike state 6 above, this state needs no other column to go with it.
    EXPECT_FALSE(finds("UPDATE DOC_CAB_CLI SET CODIGO_ESTADO = 3"));
    EXPECT_TRUE(finds("UPDATE DOC_CAB_CLI SET CLIENTE_NOME = 'Ana', CLIENTE_NIF = ' Rui;'"));
}

TEST_F(CertificationTest, DocumentsFromBeforeTheSealsPass)
{
    const int doc = Issue(moment);
    // NULL means that there is no seal. The strict check refuses that, and the lenient one lets it
    // pass.
    ExecSQL("UPDATE DOC_CAB_CLI SET DCC_CHK = NULL");
    EXPECT_FALSE(VerifyDocSeal(doc, false));
    EXPECT_TRUE(VerifyDocSeal(doc, true));
    // The change is allowed, but it does not give the document a seal: the strict check still
    // fails afterwards.
    EXPECT_TRUE(ChangeSealedDoc(doc, SealRule::AllowLegacy, [] {}));
    EXPECT_FALSE(VerifyDocSeal(doc, false));
    // From here on this document passes the strict check without a seal, while one with a higher
    // code still fails.
    SetLastUnsealedDoc(doc);
    EXPECT_TRUE(VerifyDocSeal(doc, false));
    const int later = Issue(moment);
    ExecSQL("UPDATE DOC_CAB_CLI SET DCC_CHK = NULL");
    EXPECT_FALSE(VerifyDocSeal(later, false));
    // Nobody makes later documents old by hand.
    ExecSQL("UPDATE APP_PROPS SET PROP1 = '999' WHERE PROPNAME = 'LOG_TYPE'");
    EXPECT_FALSE(VerifyDocSeal(later, false));
    // Code 0 passes as long as there is no such row, while an unknown code above it is an error.
    EXPECT_TRUE(VerifyDocSeal(0, false));
    EXPECT_THROW(VerifyDocSeal(999, true), EDatabaseError);
}

TEST_F(CertificationTest, ACodeBelowTheFirstMakesNoDocumentOld)
{
    Issue(moment);
    // Both codes lie below the first real one, so a plain comparison with the last unsealed
    // document would let them through. The one document is renumbered in each round, with an empty
    // seal and with a made-up one.
    for (const int code : {-1, 0}) {
        for (const char *seal : {"", "0123456789ab:x"}) {
            ExecSQL("UPDATE DOC_CAB_CLI SET CODIGO_DOCUMENTO = :DOC, DCC_CHK = :SELO", {{"DOC", code}, {"SELO", seal}});
            EXPECT_FALSE(VerifyDocSeal(code, false)) << code << " under \"" << seal << '"';
        }
    }
}

TEST_F(CertificationTest, OnlyWhatVerifiedIsSealedAgain)
{
    // For each case: what is done to the row first, the rule for the change that follows, what
    // ChangeSealedDoc answers, whether the change was written, and the seal's state at the end.
    // Answer and writing are separate because ChangeAnyway writes and still answers false.
    const struct
    {
        const char *name;
        const char *tampering;
        SealRule rule;
        bool passes;
        bool changed;
        SealState after;
    } cases[] = {
        {"untouched", "DCC_PRINTED = 1", SealRule::Strict, true, true, SealState::Intact},
        {"altered", "VALOR_TOTAL1 = 1", SealRule::AllowLegacy, false, false, SealState::Broken},
        {"altered, and the answer must be kept", "VALOR_TOTAL1 = 1", SealRule::ChangeAnyway, false, true,
         SealState::Broken},
        {"seal wiped", "DCC_CHK = ''", SealRule::Strict, false, false, SealState::Absent},
        {"never sealed", "DCC_CHK = NULL", SealRule::AllowLegacy, true, true, SealState::Absent},
        {"a key that never was is not a lost one", "DCC_CHK = 'abc:def'", SealRule::Strict, false, false,
         SealState::Broken},
        {"nor is a lost seal that is made up", "DCC_CHK = DCC_CHK || ':abc:def'", SealRule::Strict, false, false,
         SealState::Broken},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        const int doc = Issue(moment);
        const auto set = [doc](const QString &change) {
            ExecSQL("UPDATE DOC_CAB_CLI SET " + change + " WHERE CODIGO_DOCUMENTO = " + QString::number(doc));
        };
        set(c.tampering);
        // The value 77 shows whether the change was written. A document that was altered before
        // must not come out with a fitting seal, or the change would hide the alteration.
        EXPECT_EQ(ChangeSealedDoc(doc, c.rule, [&] { set("DCC_ATDOCCODEID = '77'"); }), c.passes);
        EXPECT_EQ(Header(doc, "DCC_ATDOCCODEID") == "77", c.changed);
        EXPECT_EQ(CheckDocSeal(doc), c.after);
    }
    // Issue has sealed the document already, and a second seal is an error.
    EXPECT_THROW(SealDoc(Issue(moment)), EDatabaseError);
}

TEST_F(CertificationTest, ASealUnderALostKeyOutlivesAChange)
{
    const int doc = Issue(moment);
    // The seal names a key that this installation does not have. AcceptLostSeals is called while
    // it is stored, and the document then counts as KeyLost and not as Broken.
    ExecSQL("UPDATE DOC_CAB_CLI SET DCC_CHK = 'perdida:abc'");
    AcceptLostSeals();
    // Two changes in a row, since the second meets a seal that already carries the lost one. What
    // follows the second colon must still be the lost seal, once and unaltered.
    for (const char *code : {"77", "78"}) {
        EXPECT_TRUE(ChangeSealedDoc(doc, SealRule::Strict, [code] {
            ExecSQL("UPDATE DOC_CAB_CLI SET DCC_ATDOCCODEID = :CODE", {{"CODE", code}});
        }));
        EXPECT_EQ(CheckDocSeal(doc), SealState::KeyLost);
        EXPECT_EQ(Header(doc, "DCC_CHK").toString().section(':', 2), "perdida:abc");
    }
    // The lost seal cannot be checked any more, but the one put before it by the change can, so a
    // later alteration is found.
    ExecSQL("UPDATE DOC_CAB_CLI SET VALOR_TOTAL1 = 1");
    EXPECT_EQ(CheckDocSeal(doc), SealState::Broken);
}

TEST_F(CertificationTest, ANumberIsGivenOnceAndOnlyUnderTheLock)
{
    TDocToStamp doc{.docType = 1, .seriesId = 1, .issueDate = moment.date(), .registered = moment};
    // Neither call may be made without the protection that StampLocked gives; otherwise two tills
    // could get the same number.
    EXPECT_THROW(StampDoc(doc), std::logic_error);
    EXPECT_THROW(LockDocTypeForNumbering(1), std::logic_error);
    // A total that is not a number is refused with a message, not with an exception.
    doc.total = std::nan("");
    EXPECT_NE(StampLocked(doc).refusal, "");

    Issue(moment);
    // The number was given to the document issued above. The database itself refuses it a second
    // time, even when the issue date is missing or lies in another year.
    for (const QDate &issued : {QDate(), moment.date().addYears(-1)})
        EXPECT_THROW(InsertRow("DOC_CAB_CLI", {{"ID_EMPRESA", 1},
                                               {"CODIGO_TIPO", 1},
                                               {"DCC_SRS_ID", 1},
                                               {"NUMERO", 2601000001.0},
                                               {"DATA_EMISSAO", issued}}),
                     EDatabaseError);
    // Type 1 already has its registration for 2026, so another code for the same year is refused.
    EXPECT_THROW(Register(1, 2026, "BBJFF8VTT7"), EDatabaseError);
}
