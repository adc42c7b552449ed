/*
 * Imports the tax authority's answer to a transport file: ImportTransportAnswer chooses the file,
 * parse_resp_docs_trans reads it whole into memory, StoreTransportAnswer writes it, and
 * TellOutcome reports. Nothing touches the guides until the parsing has succeeded. Guides are
 * matched by the number in the text, then receive a code, or only a state where the authority took
 * note without giving one. TAnswerOutcome gathers the counts and problems on the way, for both the
 * log and the final message.
 */
#include "taxfiles/transport/transportanswer.h"

#include "certification/ataccess.h"
#include "certification/seal.h"
#include "documents/posting.h"
#include "frame/company/doctypes.h"
#include "frame/data/appprops.h"
#include "frame/data/rows.h"
#include "frame/dialogs/filechooser.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "frame/values/text.h"
#include "platform/files/archive.h"
#include "platform/forms/waitcursor.h"
#include "platform/text/text1252.h"
#include "taxfiles/transport/pendingguides.h"
#include "taxfiles/transport/sendlog.h"
#include "taxfiles/xmlrecords.h"

#include <QBuffer>
#include <QFileInfo>

static bool HasSuffix(const QString &fileName, const char *suffix)
{
    return fileName.endsWith(suffix, Qt::CaseInsensitive);
}

// The extension alone decides how the file is read. The device is returned unopened, and the
// caller opens it.
static std::unique_ptr<QIODevice> AnswerIn(const QString &fileName)
{
    if (!HasSuffix(fileName, ".zip"))
        return std::make_unique<QFile>(fileName);
    QStringList names = ArchiveNames(fileName);
    names.removeIf([](const QString &name) { return !HasSuffix(name, ".xml"); });
    // Only the first XML by name is read. Sorting makes that choice independent of the order
    // inside the archive: with b.xml and A.XML it is A.XML. An archive without any XML leaves the
    // buffer empty.
    names.sort(Qt::CaseInsensitive);
    auto buffer = std::make_unique<QBuffer>();
    if (!names.isEmpty())
        buffer->setData(ReadArchiveFile(fileName, names.first()));
    return buffer;
}

// A missing element raises EXmlError, but one that is present and empty passes as an empty text.
// StoreCode relies on this for answers that carry no code.
static QString Required(const TXmlRecord &record, const char *name)
{
    if (!record.texts.contains(name))
        throw EXmlError(QString("Falta o elemento ") + name + '.');
    return StorableText(record.texts[name]).trimmed();
}

std::optional<Tresp_docs_trans> parse_resp_docs_trans(const QString &fileName)
{
    Tresp_docs_trans answer;
    QHash<QString, size_t> errorAt;
    const auto take = [&](const TXmlRecord &record) {
        if (record.texts.isEmpty())
            return;
        if (record.name == "DocumentInfo") {
            answer.Docs.push_back({Required(record, "DocumentNumber"), Required(record, "ATDocCodeID")});
        } else if (const QString message = Required(record, "ErrorMessage"); errorAt.contains(message)) {
            answer.Errors[errorAt[message]].LineNumbers += ',' + Required(record, "LineNumber");
        } else {
            // Taken before push_back, the size is the index that the new entry gets.
            errorAt[message] = answer.Errors.size();
            answer.Errors.push_back({message, Required(record, "LineNumber")});
        }
    };
    // Any standard exception, such as that of a missing element, discards the whole answer, even
    // records already taken. The cause goes only to the program's log; the caller just sees
    // nothing.
    try {
        const std::unique_ptr<QIODevice> file = AnswerIn(fileName);
        if (!file->open(QIODevice::ReadOnly))
            return {};
        ReadXmlRecords(*file, {"FileProcResult/DocumentInfo", "FileProcResult/Error"}, take);
        return answer;
    } catch (const std::exception &error) {
        qWarning("Answer to a transport file: %s", error.what());
        return {};
    }
}

// The company's guide whose number the text begins with; 0 when there is none.
static int GuideNamedIn(const QString &text)
{
    // "7 2401/000123" gives type 7, "2401" and "000123", joined below to 2401000123. The slash may
    // be missing, and the last part must have exactly six digits: a seventh makes the match fail
    // instead of naming another guide.
    static const QRegularExpression number("^(\\d{1,2}) +(\\d{3,4})/?(\\d{6})(?!\\d)");
    const QRegularExpressionMatch match = number.match(text);
    if (!match.hasMatch() || !IsTransportDoc(TClientType(match.captured(1).toInt())))
        return 0;
    // The number goes as a double because ten digits can exceed a 32-bit int: 2401000123 is above
    // 2147483647.
    return ReadValue(
               "SELECT CODIGO_DOCUMENTO FROM DOC_CAB_CLI WHERE ID_EMPRESA = :EMPRESA AND CODIGO_TIPO = :TIPO AND NUMERO = :NUMERO",
               {{"EMPRESA", CurrentCompanyId()},
                {"TIPO", match.captured(1).toInt()},
                {"NUMERO", (match.captured(2) + match.captured(3)).toDouble()}})
        .toInt();
}

// Sending also closes an open guide, except a consignment guide, which stays open. Guides in
// another state, such as cancelled, keep it.
static void MarkSent(int guide, int sendState)
{
    ExecSQL(
        "UPDATE DOC_CAB_CLI SET EST_ENV_DIR = :ENVIO,"
        " CODIGO_ESTADO = IIF(CODIGO_ESTADO = :ABERTO AND CODIGO_TIPO <> :CONSIGNACAO, :FECHADO, CODIGO_ESTADO)"
        " WHERE CODIGO_DOCUMENTO = :DOC",
        {{"ENVIO", sendState},
         {"ABERTO", DocState::Open},
         {"CONSIGNACAO", ClientType::ConsignmentGuide},
         {"FECHADO", DocState::Closed},
         {"DOC", guide}});
}

// The guide was cancelled, in time, after the file that is answered had gone: the tax authority takes it for valid. No
// file tells of a cancellation before the guide has its code.
static bool OwesCancellation(int guide, const QDateTime &now)
{
    // The second alternative is the state StoreCode leaves behind: code stored, both sending
    // fields null. Importing the same answer again thus still finds the cancellation owed, instead
    // of marking the guide as registered.
    return RowExists(
        "SELECT 1 FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :DOC AND CODIGO_ESTADO = :ANULADO AND DATAHORA > :AGORA"
        " AND (COALESCE(DCC_ATDOCCODEID, '') = '' OR (EST_ENV_DIR IS NULL AND LOG_ENV_DIR IS NULL))",
        {{"DOC", guide}, {"ANULADO", DocState::Cancelled}, {"AGORA", now}});
}

static void StoreCode(int guide, const Tresp_docs_trans::Tdoc &doc, const QDateTime &now, QStringList &problems)
{
    // Must be asked before the code is stored, since an empty code is one of the signs it looks
    // for.
    if (OwesCancellation(guide, now)) {
        UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", guide}}, {{"EST_ENV_DIR", {}}, {"LOG_ENV_DIR", {}}});
        problems << doc.DocumentNumber + ": foi anulado depois de exportado. Falta comunicar a anulação.";
    } else {
        MarkSent(guide, SendState::Registered);
    }
    // Only defined here; ChangeSealedDoc receives it below. When that reports false, the user is
    // told that the content differs, while the code is kept.
    const auto store = [&] {
        UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", guide}}, {{"DCC_ATDOCCODEID", doc.ATDocCodeID}});
    };
    // The answer to a cancellation need not repeat the code.
    if (!doc.ATDocCodeID.isEmpty() && !ChangeSealedDoc(guide, SealRule::ChangeAnyway, store))
        problems << doc.DocumentNumber
                        + ": o código ficou guardado, mas o conteúdo do documento está diferente do original.";
}

// The log of the file that carried these guides, or else the latest.
static std::optional<TRow> AnsweredLog(const std::set<int> &guides)
{
    const QString logs =
        "SELECT FIRST 1 LEV_ID, LEV_DOCS_PROC FROM LOG_ENV WHERE ID_EMPRESA = :EMPRESA AND LEV_TYPE_ID = :TIPO";
    TParams params{{"EMPRESA", CurrentCompanyId()}, {"TIPO", TSendLog::TransportFile}};
    // The first guide, by ascending id, that points to a transport file log of this company
    // decides. Guides without a log, or with one of another kind, are passed over.
    for (const int guide : guides) {
        params.Set("DOC", guide);
        if (auto log = ReadRow(
                logs + " AND LEV_ID = (SELECT LOG_ENV_DIR FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :DOC)", params))
            return log;
    }
    return ReadRow(logs + " ORDER BY LEV_ID DESC", params);
}

static void CompleteLog(int log, const Tresp_docs_trans &answer, const TAnswerOutcome &outcome, const QDateTime &now)
{
    // Each error ends with its lines in brackets, as in "message [4,9]", followed by the program's
    // own problems. The text replaces what the log held, so a second import does not add to the
    // first.
    QString errors = "";
    for (const auto &[message, lines] : answer.Errors)
        errors += message + " [" + lines + "]\r\n";
    for (const QString &problem : outcome.problems)
        errors += problem + "\r\n";
    UpdateRow("LOG_ENV", {{"LEV_ID", log}},
              {{"LEV_DOCS_REGIST", outcome.registered}, {"LEV_LOG_ERR", errors}, {"LEV_DT_END", now}});
}

TVerdict StoreTransportAnswer(const Tresp_docs_trans &answer, TAnswerOutcome &outcome)
{
    outcome = {};
    // An answer without documents and errors is no refusal: nothing is written and the counts stay
    // at zero.
    if (answer.Docs.empty() && answer.Errors.empty())
        return {};
    // Held until the function returns, so it covers the matching of the guides as well as the
    // posting.
    const auto lock = BloquearComunicacao(TransportSendingLock);
    if (!lock)
        return TRefusal{LockedElsewhere};

    constexpr int LongestCode = 200;
    // Keyed by guide, and insert keeps what is there: if the answer names a guide twice, its first
    // code counts.
    std::map<int, Tresp_docs_trans::Tdoc> coded;
    for (const auto &doc : answer.Docs) {
        if (const int guide = GuideNamedIn(doc.DocumentNumber); guide == 0)
            outcome.problems << doc.DocumentNumber.left(60) + ": o documento não existe nesta empresa.";
        else if (doc.ATDocCodeID.size() > LongestCode)
            outcome.problems << doc.DocumentNumber.left(60) + ": o código não é válido.";
        else
            coded.insert({guide, doc});
    }
    // It takes note of a transport that has begun, gives no code, and says so among its errors.
    std::set<int> noted;
    for (const auto &error : answer.Errors) {
        // An error with this phrase and a known guide is good news and goes to the noted ones.
        // Everything else counts as a refusal, once for each different message and not for each
        // line.
        const int guide =
            error.ErrorMessage.contains(" mera comunicação de dados ") ? GuideNamedIn(error.ErrorMessage) : 0;
        if (guide == 0)
            ++outcome.refusals;
        else if (!coded.contains(guide))
            noted.insert(guide);
    }
    // No guide is in both groups, as the loop above leaves out those with a code, so the sum
    // counts each one once.
    outcome.registered = int(coded.size() + noted.size());

    TPostingLocks locks{.clientDocs = noted};
    for (const auto &[guide, doc] : coded)
        locks.clientDocs.insert(guide);
    return RunPosting(locks, outcome, [&](TAnswerOutcome &stored, const QDateTime &now) {
        // Looked up before the codes are stored: StoreCode can clear LOG_ENV_DIR, the link by
        // which the log is found.
        const auto log = AnsweredLog(locks.clientDocs);
        for (const auto &[guide, doc] : coded)
            StoreCode(guide, doc, now, stored.problems);
        for (const int guide : noted)
            MarkSent(guide, SendState::OnlyNoted);
        // Without a log the codes and states are stored all the same; sent then stays 0, which
        // means not known.
        if (log) {
            stored.sent = log->Int("LEV_DOCS_PROC");
            CompleteLog(log->Int("LEV_ID"), answer, stored, now);
        }
        return TVerdict();
    });
}

static void TellOutcome(const TAnswerOutcome &outcome, QWidget *owner)
{
    constexpr int MostNamed = 10;
    QString text = "Operação concluída.\r\rDocumentos registados: " + QString::number(outcome.registered);
    // With 12 sent and 9 registered it reports 3 with errors. An unknown number sent is 0, never
    // above the registered, so the remark is left out.
    if (outcome.sent > outcome.registered)
        text += "\rDocumentos com erros.: " + QString::number(outcome.sent - outcome.registered);
    if (!outcome.problems.isEmpty())
        text += "\r\r" + FirstOf(MostNamed, outcome.problems, "\r");
    // Only refusals and problems lead to the warning and the offer of the log. A difference
    // between sent and registered is mentioned but does not by itself raise the question.
    if (outcome.refusals == 0 && outcome.problems.isEmpty())
        return TWindowAsk(owner).Tell(text, TAsk::Tone::Information);
    text +=
        "\r\rOcorreram erros na submissão dos documentos de transporte.\r\rVisualizar o \"Log de exportação e importação via e-fatura\"?";
    if (ShowGrlMessage(text, GrlKind::Warning, gbYes | gbNo, {.owner = owner}) == mrYes)
        ShowATSendLog(TSendLog::TransportFile, owner);
}

void ImportTransportAnswer(QWidget *owner)
{
    const char *const folderProp = "SAFT_IMP_DIR";
    TWindowAsk ask(owner);
    const QString fileName =
        ChooseFileToOpen({.title = "Importar ficheiro de resposta dos docum. de transporte",
                          .filter = "Ficheiro de resposta compactado (*.zip);;Ficheiro de resposta (*.xml)",
                          .path = GetAppProp(folderProp, AppPropOwner::Everybody).prop1,
                          .owner = owner});
    if (fileName.isEmpty())
        return;
    // Checked before the folder is remembered, so a file with another extension does not change
    // the folder offered next time. A damaged file with a right extension does, as it is parsed
    // only later.
    if (!HasSuffix(fileName, ".xml") && !HasSuffix(fileName, ".zip"))
        return ask.Tell("Ficheiro com extensão incorreta!");
    (void)SetAppProp(folderProp, {.prop1 = QFileInfo(fileName).absolutePath() + '/'}, AppPropOwner::Everybody);

    const TWaitCursor wait;
    const auto answer = parse_resp_docs_trans(fileName);
    if (!answer)
        return ask.Tell("Ficheiro incorreto ou danificado!");
    TAnswerOutcome outcome;
    // A refusal with an empty text ends the import without a message. An EDatabaseError is not
    // caught here and goes on to the caller.
    if (const TVerdict refusal = StoreTransportAnswer(*answer, outcome); !refusal)
        TellOutcome(outcome, owner);
    else if (!refusal->text.isEmpty())
        ask.Tell(refusal->text);
}
