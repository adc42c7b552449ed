/*
 * Follows transport guides from their export to the answer that brings their codes. ExportedGuides
 * issues guides and logs them as sent, parse_resp_docs_trans reads an answer from an XML file or
 * an archive, and StoreTransportAnswer puts the codes into the documents and tells the outcome.
 * Pending then shows which guides still have to go into a file, and the list windows show the same
 * to the user. An answer only makes sense after the export was logged, so the tests keep that
 * order.
 */
#include "certification/seal.h"
#include "certification/sending.h"
#include "platform/files/archive.h"
#include "receivables/cancel.h"
#include "taxfiles/transport/pendingguides.h"
#include "taxfiles/transport/sendlog.h"
#include "taxfiles/transport/transportanswer.h"
#include "taxfiles/transport/transportscreen.h"
#include "tests/sales/business.h"
#include "tests/taxfiles/mangle.h"
#include "tests/taxfiles/shownlist.h"

// Codes for the first two guides and for a number that was never issued, a notice that names the
// third guide, and one error text given on two lines. A fourth guide is not mentioned at all.
static const QByteArray Answer =
    "<?xml version='1.0' encoding='UTF-8'?><FileProcResult>"
    "<DocumentInfo><DocumentNumber>7 2601/000001</DocumentNumber><ATDocCodeID>111</ATDocCodeID></DocumentInfo>"
    "<DocumentInfo><DocumentNumber>7 2601/000002</DocumentNumber><ATDocCodeID>222</ATDocCodeID></DocumentInfo>"
    "<DocumentInfo><DocumentNumber>7 2601/000099</DocumentNumber><ATDocCodeID>999</ATDocCodeID></DocumentInfo>"
    "<Error><LineNumber>80</LineNumber><ErrorMessage>7 2601/000003 - será uma mera comunicação de dados à AT</ErrorMessage></Error>"
    "<Error><LineNumber>90</LineNumber><ErrorMessage>Morada inválida</ErrorMessage></Error>"
    "<Error><LineNumber>95</LineNumber><ErrorMessage>Morada inválida</ErrorMessage></Error>"
    "</FileProcResult>";

class TransportAnswerTest : public BusinessTest
{
protected:
    // Replaces an older file of the same name. The file closes when the function returns, so the
    // caller finds the whole content on disk.
    QString Saved(const QByteArray &content, const QString &name = "resposta.xml") const
    {
        QFile file(dataFolder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
        return file.fileName();
    }
    QString Zipped(const QList<TArchiveFile> &files) const
    {
        CreateArchive(dataFolder.filePath("resposta.zip"), files);
        return dataFolder.filePath("resposta.zip");
    }
    std::vector<int> ExportedGuides(int count)
    {
        // The guides come back in the order of issue, so guides[0] is the one numbered 000001 in
        // Answer. Each starts an hour from now, and one log entry covers them all.
        std::vector<int> guides;
        for (int i = 0; i < count; ++i) {
            TSale sale = Draft(ClientType::TransportGuide, bakery, {{hammer, 2}});
            sale.doc.loading = {"Rua da Sofia, 12", "Coimbra", "3000-389", 182};
            sale.doc.transportStart = ServerNow().addSecs(3600);
            guides.push_back(Issue(sale));
        }
        LogTransportFile(guides, ServerNow());
        return guides;
    }
    static std::vector<int> Pending()
    {
        // Ordered by document code, so that the result can be compared directly with guides in
        // their order of issue.
        std::vector<int> guides;
        ForEachRow("SELECT CODIGO_DOCUMENTO FROM DOC_CAB_CLI D WHERE " + PendingGuidesCondition(TGuideRoute::File)
                       + " ORDER BY 1",
                   {{"EMPRESA", 1}}, [&guides](const TRow &row) { guides.push_back(row.At(0).toInt()); });
        return guides;
    }
};

TEST_F(TransportAnswerTest, StoresTheCodesAndReportsTheRest)
{
    const std::vector<int> guides = ExportedGuides(4);
    // Changing the name behind the seal's back breaks the seal. Storing the code must not mend it:
    // the guide gets 222, stays Broken, and the log mentions it.
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", guides[1]}}, {{"CLIENTE_NOME", "Outro"}});

    TAnswerOutcome outcome;
    // The answer is found although another XML file and a text file lie beside it and its ending
    // is in capitals.
    const QString archive = Zipped({{"", "z.xml", "<other/>"}, {"", "leia-me.txt", "?"}, {"", "A.XML", Answer}});
    ASSERT_EQ(Outcome(StoreTransportAnswer(parse_resp_docs_trans(archive).value(), outcome)), "ok");
    // Three of the four sent guides are registered: two by their codes and the third by the
    // notice. The fourth stays pending.
    EXPECT_EQ(std::tuple(outcome.registered, outcome.sent, outcome.refusals), std::tuple(3, 4, 1));
    EXPECT_EQ(CheckDocSeal(guides[0]), SealState::Intact);
    EXPECT_EQ(CheckDocSeal(guides[1]), SealState::Broken);
    EXPECT_EQ(Stored(guides[2]).sendState, SendState::OnlyNoted);
    EXPECT_EQ(Pending(), std::vector{guides[3]});
    const QString logged = ReadValue("SELECT LEV_LOG_ERR FROM LOG_ENV").toString();
    for (const char *expected :
         {"Morada inválida [90,95]", "000099: o documento não existe", "000002: o código ficou guardado"})
        EXPECT_TRUE(logged.contains(expected)) << expected;

    // The empty text belongs to the guide that was only noted, and "(aguarda AT)" to the one
    // without an answer.
    answers.Expect("Códigos de documentos de transporte",
                   Sees({{"CODIGO_AT", {"", "(aguarda AT)", "111", "222"}}, {"TIPOENV", QStringList(4, "Export.")}}));
    ShowTransportDocs(true, nullptr);
    // The row is found by its 3 registered guides. Its button opens the detail window, whose
    // answer must therefore be queued next.
    answers.Expect("Log de exportação", OpensDetail("LEV_DOCS_REGIST", 3));
    answers.Expect("Detalhe da exportação", Sees({{"ESTENV", {"", "Reg.", "Reg.", "Reg."}}}));
    ShowATSendLog(TSendLog::TransportFile, nullptr);
}

TEST_F(TransportAnswerTest, TheListSaysWhyAGuideHasNoCode)
{
    const std::vector<int> guides = ExportedGuides(5);
    // Four guides get a state and the fifth keeps its own. The texts are compared sorted, so the
    // test fixes which texts appear and how often, not which guide shows which.
    for (const auto &[guide, state] : {std::pair(guides[0], -6), {guides[1], -3}, {guides[2], 1007}, {guides[3], -10}})
        UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", guide}}, {{"EST_ENV_DIR", state}});
    answers.Expect("Códigos de documentos de transporte",
                   Sees({{"CODIGO_AT", {"(aguarda AT)", "(recusado)", "(reenviar)", "(reenviar)", "(ver na AT)"}}}));
    ShowTransportDocs(true, nullptr);
}

TEST_F(TransportAnswerTest, AnOlderAnswerDoesNotBuryACancellation)
{
    const std::vector<int> guides = ExportedGuides(2);
    const Tresp_docs_trans answer{.Docs = {{"7 2601/000001", "111"}, {"7 2601/000002", "222"}}};
    TAnswerOutcome outcome;
    // The first before it has its code; the second after, and then the same answer is read again.
    std::vector<int> cancelled;
    // After the first round only guides[0] is pending, because guides[1] has just received its
    // code. Once that one is cancelled too, reading the same answer again must leave both pending.
    for (const int guide : guides) {
        ASSERT_EQ(Outcome(PostCancellation(guide, TSentTransports::Cancelled, "Engano")), "ok");
        cancelled.push_back(guide);
        ASSERT_EQ(Outcome(StoreTransportAnswer(answer, outcome)), "ok");
        EXPECT_EQ(Pending(), cancelled);
        // The same outcome object serves each call, yet the count is 1, then 2, then none below,
        // so storing an answer starts the list of problems afresh.
        EXPECT_EQ(outcome.problems.size(), qsizetype(cancelled.size()));
    }

    // Now the cancellations are logged as sent, and the very same answer settles both guides.
    LogTransportFile(guides, ServerNow());
    ASSERT_EQ(Outcome(StoreTransportAnswer(answer, outcome)), "ok");
    EXPECT_EQ(Pending(), std::vector<int>());
    EXPECT_EQ(outcome.problems, QStringList());
}

TEST_F(TransportAnswerTest, RefusesWhatIsNoAnswer)
{
    // A cut end tag, a foreign root element, documents without their code element, and a document
    // type with an external entity.
    for (const QByteArray &content :
         {Answer.chopped(3), QByteArray("<AuditFile/>"), QByteArray(Answer).replace("ATDocCodeID", "Code"),
          QByteArray("<!DOCTYPE a [<!ENTITY x SYSTEM 'file:///etc/passwd'>]><FileProcResult>&x;</FileProcResult>")})
        EXPECT_FALSE(parse_resp_docs_trans(Saved(content))) << content.constData();
    EXPECT_FALSE(parse_resp_docs_trans(Saved(Answer, "false.zip")));
    EXPECT_FALSE(parse_resp_docs_trans(Zipped({{"", "leia-me.txt", Answer}})));
    // Spaces after the root element are still valid XML, so it is the unpacked size of more than
    // 65 MiB that matters here.
    EXPECT_FALSE(parse_resp_docs_trans(Zipped({{"", "bomb.xml", Answer + QByteArray(65 << 20, ' ')}})));
}

TEST_F(TransportAnswerTest, SurvivesMangledFilesAndArchives)
{
    QFile archive(Zipped({{"", "a.xml", Answer}}));
    ASSERT_TRUE(archive.open(QIODevice::ReadOnly));
    const QByteArray zipped = archive.readAll();
    // The fixed seed gives the same sequence of random numbers in each run, so a failing round can
    // be repeated.
    QRandomGenerator random(7);
    for (int round = ManglingRounds(); round > 0; --round) {
        // Odd rounds damage the XML and even rounds the archive. A refusal is fine; what is still
        // accepted must be stored without an error.
        const QString file = round % 2 ? Saved(Mangled(Answer, random)) : Saved(Mangled(zipped, random), "mangled.zip");
        TAnswerOutcome outcome;
        if (const auto answer = parse_resp_docs_trans(file))
            EXPECT_EQ(Outcome(StoreTransportAnswer(*answer, outcome)), "ok");
    }
}
