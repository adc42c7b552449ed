#include "certification/seal.h"

#include "certification/keys.h"
#include "certification/lastdocs.h"
#include "certification/text.h"
#include "frame/company/doctypes.h"
#include "frame/data/appprops.h"
#include "frame/data/rows.h"
#include "platform/text/text1252.h"

#include <QDateTime>
#include <QMessageAuthenticationCode>

static const char *const LastUnsealedProp = "LOG_TYPE";
static const char *const LastOfLostKeysProp = "SelosSemChave";

// A change in these lists, or in the order, breaks every seal that was ever written. The state of a document goes on
// changing, but nothing may make it cancelled or take that back.
static const QString HeaderColumns =
    "CODIGO_DOCUMENTO, ID_EMPRESA, CODIGO_TIPO, CODIGO_SUBTIPO, DCC_SRS_ID, DCC_SRSV_ID, NUMERO, DATA_EMISSAO, DATA_REGISTO,"
    " DATAHORA, CODIGO_CLIENTE, CLIENTE_NOME, CLIENTE_NIF, VALOR_ILIQUIDO1, VALOR_DESCONTO1, VALOR_IVA1, RET1, VALOR_TOTAL1, ATCUD, HASH,"
    " HASHCONTROL, DCC_MORADA_FAT, DCC_LOCAL_FAT, DCC_CPOSTAL_FAT, DCC_ID_NACION_FAT, MORADA_ENT, LOCAL_ENT, CPOSTAL_ENT,"
    " DCC_ID_NACION_ENT, DCC_MORADA_CAR, DCC_LOCAL_CAR, DCC_CPOSTAL_CAR, DCC_ID_NACION_CAR, VEICULO, DCC_ATDOCCODEID,"
    " DCC_USER_ANUL, DCC_DATA_ANUL, DCC_ANUL_REASON, IIF(CODIGO_ESTADO = "
    + QString::number(DocState::Cancelled) + ", 1, 0)";
static const char *const LineColumns =
    "CODIGO_DUMP, ID_ARTIGO, REFERENCIA, DESCRICAO, QUANTIDADE, UNIDADE, PRECO1, DESCONTO, DESCONTO2, DESCONTO3, IVA, RET,"
    " SUB_TOTAL1, TXT_IVAISE, TXT_IVAISE_COD, IVA_REGION";

namespace {

// DCC_CHK is "key:code". A document that was changed after its key was lost has "key:code:first seal": it is guarded
// again from then on, but never passes for one that is known to be as it was issued.
struct TSeal
{
    QString keyId = {};
    QString code = {};
    QString lostSeal = {};

    static TSeal Read(const QString &text)
    {
        return {text.section(':', 0, 0), text.section(':', 1, 1), text.section(':', 2)};
    }
    QString Text() const { return keyId + ':' + code + (lostSeal.isEmpty() ? QString() : ':' + lostSeal); }
};

struct TSealedDoc
{
    int code = 0;
    QString seal = {};
    QStringList texts = {};  // of the header, then of each line
};

}  // namespace

// Only who has the key can make it, and it fits no other text.
static QString Authenticate(const QString &text, const TSealKey &key)
{
    return QString::fromLatin1(
        QMessageAuthenticationCode::hash(ToAnsi(text), key.phrase, QCryptographicHash::Sha256).toBase64());
}

QString SealOf(const QString &text)
{
    const TSealKey key = SealKey();
    return key.id + ':' + Authenticate(text, key);
}

bool IsSealOf(const QString &seal, const QString &text)
{
    const std::optional<TSealKey> key = FindSealKey(seal.section(':', 0, 0));
    return key && seal.section(':', 1) == Authenticate(text, *key);
}

static QString SealText(const QVariant &value)
{
    switch (value.typeId()) {
    case QMetaType::QDateTime: {
        const QDateTime moment = value.toDateTime();
        return moment.toString(moment.time() == QTime(0, 0) ? "yyyy-MM-dd" : "yyyy-MM-dd HH:mm:ss");
    }
    case QMetaType::QString:
        // A ";" moved from one column into the next must show.
        return value.toString().replace('\\', "\\\\").replace(';', "\\;");
    default: return value.isNull() ? QString() : FormatFloatDot(value.toDouble(), 6);
    }
}

static std::vector<TSealedDoc> ReadDocs(const QString &which, const TParams &params = {}, bool lock = false)
{
    const QString those = " WHERE CODIGO_DOCUMENTO " + which;
    std::vector<TSealedDoc> docs;
    TDatabase::Main().Rows("SELECT DCC_CHK, " + HeaderColumns + " FROM DOC_CAB_CLI" + those
                               + (lock ? " WITH LOCK" : " ORDER BY CODIGO_DOCUMENTO"),
                           params, [&docs](const auto &, const QVariantList &header) {
                               TSealedDoc &doc = docs.emplace_back(header[1].toInt(), header[0].toString());
                               for (const QVariant &value : header.sliced(1))
                                   doc.texts << SealText(value);
                               return true;
                           });
    auto doc = docs.begin();
    TDatabase::Main().Rows(QString("SELECT CODIGO_DOCUMENTO, ") + LineColumns + " FROM DOC_DUMP_CLI" + those
                               + " ORDER BY CODIGO_DOCUMENTO, CODIGO_DUMP",
                           params, [&](const auto &, const QVariantList &line) {
                               doc = std::find_if(doc, docs.end(), [code = line[0].toInt()](const TSealedDoc &its) {
                                   return its.code >= code;
                               });
                               if (doc == docs.end())
                                   return false;
                               if (doc->code == line[0].toInt()) {
                                   for (const QVariant &value : line.sliced(1))
                                       doc->texts << SealText(value);
                               }
                               return true;
                           });
    return docs;
}

static TSealedDoc ReadDoc(int code, bool lock = false)
{
    const std::vector<TSealedDoc> found = ReadDocs("= :DOC", {{"DOC", code}}, lock);
    if (found.empty())
        throw EDatabaseError(EDatabaseError::NotFound, "O documento não existe.");
    return found.front();
}

static TSeal ComputeSeal(const TSealedDoc &doc, const TSealKey &key, const QString &lostSeal)
{
    return {key.id, Authenticate((QStringList{SealText(lostSeal)} + doc.texts).join(';'), key), lostSeal};
}

static void WriteSeal(const TSealedDoc &doc, const QString &lostSeal = {})
{
    ExecSQL("UPDATE DOC_CAB_CLI SET DCC_CHK = :SELO WHERE CODIGO_DOCUMENTO = :DOC",
            {{"SELO", ComputeSeal(doc, SealKey(), lostSeal).Text()}, {"DOC", doc.code}});
}

// A mark names the last document of some kind. It is sealed itself, so that nobody moves it by hand.
static void SetMark(const QString &name, int docCode)
{
    const QString code = QString::number(docCode);
    if (!SetAppProp(name, {.prop1 = code, .prop2 = Authenticate(name + code, SealKey())}, AppPropOwner::Everybody))
        throw EDatabaseError(EDatabaseError::Other, "Erro ao registar o último documento sem selo.");
}

namespace {

// Read once for many documents. Without a mark that is no document, not even one that was given a code below the first.
class TMarks
{
public:
    bool IsUpTo(const QString &name, int docCode)
    {
        if (docCode > 0 && !m_last.contains(name)) {
            const TAppProps mark = GetAppProp(name, AppPropOwner::Everybody);
            m_last[name] = mark.prop2 == Authenticate(name + mark.prop1, SealKey()) ? mark.prop1.toInt() : 0;
        }
        return docCode > 0 && docCode <= m_last[name];
    }

private:
    QMap<QString, int> m_last;
};

}  // namespace

static SealState StateOf(const TSealedDoc &doc, TMarks &marks)
{
    if (doc.seal.isEmpty())
        return SealState::Absent;
    const TSeal seal = TSeal::Read(doc.seal);
    const std::optional<TSealKey> key = FindSealKey(seal.keyId);
    if (!key)
        return marks.IsUpTo(LastOfLostKeysProp, doc.code) ? SealState::KeyLost : SealState::Broken;
    if (ComputeSeal(doc, *key, seal.lostSeal).code != seal.code)
        return SealState::Broken;
    return seal.lostSeal.isEmpty() ? SealState::Intact : SealState::KeyLost;
}

static bool Passes(int docCode, SealState state, bool allowLegacy, TMarks &marks)
{
    if (state == SealState::Absent)
        return allowLegacy || marks.IsUpTo(LastUnsealedProp, docCode);
    return state != SealState::Broken;
}

void SealDoc(int docCode)
{
    const TSealedDoc doc = ReadDoc(docCode);
    if (!doc.seal.isEmpty())
        throw EDatabaseError(EDatabaseError::RecordChanged, "O documento já está selado.");
    WriteSeal(doc);
}

SealState CheckDocSeal(int docCode)
{
    TMarks marks;
    return StateOf(ReadDoc(docCode), marks);
}

bool VerifyDocSeal(int docCode, bool allowLegacy)
{
    // 0 stands for a document that is not stored yet, unless somebody has stored one under it.
    if (docCode == 0 && !RowExists("SELECT 1 FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = 0"))
        return true;
    TMarks marks;
    return Passes(docCode, StateOf(ReadDoc(docCode), marks), allowLegacy, marks);
}

// The engine compares each row with a whole list. Where most of a stretch is wanted, its ends are enough.
static QString Those(const QList<int> &sortedCodes)
{
    if (sortedCodes.last() - sortedCodes.first() < 2 * sortedCodes.size())
        return QString("BETWEEN %1 AND %2").arg(sortedCodes.first()).arg(sortedCodes.last());
    QStringList codes;
    for (const int code : sortedCodes)
        codes << QString::number(code);
    return "IN (" + codes.join(", ") + ')';
}

QSet<int> FindChangedDocs(QList<int> docCodes)
{
    constexpr qsizetype AtOnce = 200;
    std::ranges::sort(docCodes);
    TMarks marks;
    QSet<int> changed;
    for (qsizetype i = 0; i < docCodes.size(); i += AtOnce) {
        const QList<int> codes = docCodes.mid(i, AtOnce);
        for (const TSealedDoc &doc : ReadDocs(Those(codes))) {
            if (std::ranges::binary_search(codes, doc.code) && !Passes(doc.code, StateOf(doc, marks), false, marks))
                changed << doc.code;
        }
    }
    return changed;
}

bool ChangeSealedDoc(int docCode, SealRule rule, const std::function<void()> &change)
{
    TTransaction transaction;
    TMarks marks;
    const TSealedDoc before = ReadDoc(docCode, true);
    const SealState state = StateOf(before, marks);
    const bool passes = Passes(docCode, state, rule != SealRule::Strict, marks);
    if (!passes && rule != SealRule::ChangeAnyway)
        return false;
    change();
    if (state == SealState::Intact) {
        WriteSeal(ReadDoc(docCode));
    } else if (state == SealState::KeyLost) {
        const TSeal seal = TSeal::Read(before.seal);
        WriteSeal(ReadDoc(docCode), seal.lostSeal.isEmpty() ? before.seal : seal.lostSeal);
    }
    transaction.Commit();
    return passes;
}

void SetLastUnsealedDoc(int docCode)
{
    SetMark(LastUnsealedProp, docCode);
}

bool IsOlderThanSeals(int docCode)
{
    return TMarks().IsUpTo(LastUnsealedProp, docCode);
}

void AcceptLostSeals()
{
    const int newest = ReadValue("SELECT MAX(CODIGO_DOCUMENTO) FROM DOC_CAB_CLI").toInt();
    SetMark(LastOfLostKeysProp, newest);
    // The older mark was sealed under the lost key too.
    if (const int unsealed = GetAppProp(LastUnsealedProp, AppPropOwner::Everybody).prop1.toInt())
        SetMark(LastUnsealedProp, std::min(unsealed, newest));
    AcceptLastDocs();
}
