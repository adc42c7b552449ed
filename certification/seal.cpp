#include "certification/seal.h"

#include "frame/company/doctypes.h"
#include "certification/keys.h"
#include "certification/lastdocs.h"
#include "certification/text.h"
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
static const qsizetype LineColumnCount = QByteArray(LineColumns).count(',') + 1;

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

struct TSealedHeader
{
    int docCode = 0;
    QString seal = {};
    QVariantList values = {};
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

static TSealedHeader ReadHeader(int docCode, bool lock = false)
{
    static const QString sql = "SELECT DCC_CHK, " + HeaderColumns + " FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :DOC";
    const auto row = TDatabase::Main().Row(lock ? sql + " WITH LOCK" : sql, {{"DOC", docCode}});
    if (!row)
        throw EDatabaseError(EDatabaseError::NotFound, "O documento não existe.");
    return {docCode, row->first().toString(), row->mid(1)};
}

static TSeal ComputeSeal(const TSealedHeader &header, const TSealKey &key, const QString &lostSeal)
{
    static const QString sql =
        QString("SELECT ") + LineColumns + " FROM DOC_DUMP_CLI WHERE CODIGO_DOCUMENTO = :DOC ORDER BY CODIGO_DUMP";
    QStringList texts{SealText(lostSeal)};
    for (const QVariant &value : header.values)
        texts << SealText(value);
    ForEachRow(sql, {{"DOC", header.docCode}}, [&texts](const TRow &line) {
        for (int i = 0; i < LineColumnCount; ++i)
            texts << SealText(line.At(i));
    });
    return {key.id, Authenticate(texts.join(';'), key), lostSeal};
}

static void WriteSeal(const TSealedHeader &header, const QString &lostSeal = {})
{
    ExecSQL("UPDATE DOC_CAB_CLI SET DCC_CHK = :SELO WHERE CODIGO_DOCUMENTO = :DOC",
            {{"SELO", ComputeSeal(header, SealKey(), lostSeal).Text()}, {"DOC", header.docCode}});
}

// A mark names the last document of some kind. It is sealed itself, so that nobody moves it by hand.
static void SetMark(const QString &name, int docCode)
{
    const QString code = QString::number(docCode);
    if (!SetAppProp(name, {.prop1 = code, .prop2 = Authenticate(name + code, SealKey())}, AppPropOwner::Everybody))
        throw EDatabaseError(EDatabaseError::Other, "Erro ao registar o último documento sem selo.");
}

// Without a mark that is no document, not even one that was given a code below the first.
static bool IsUpToMark(int docCode, const QString &name)
{
    const TAppProps mark = GetAppProp(name, AppPropOwner::Everybody);
    return docCode > 0 && docCode <= mark.prop1.toInt() && mark.prop2 == Authenticate(name + mark.prop1, SealKey());
}

static SealState StateOf(const TSealedHeader &header)
{
    if (header.seal.isEmpty())
        return SealState::Absent;
    const TSeal seal = TSeal::Read(header.seal);
    const std::optional<TSealKey> key = FindSealKey(seal.keyId);
    if (!key)
        return IsUpToMark(header.docCode, LastOfLostKeysProp) ? SealState::KeyLost : SealState::Broken;
    if (ComputeSeal(header, *key, seal.lostSeal).code != seal.code)
        return SealState::Broken;
    return seal.lostSeal.isEmpty() ? SealState::Intact : SealState::KeyLost;
}

static bool Passes(int docCode, SealState state, bool allowLegacy)
{
    if (state == SealState::Absent)
        return allowLegacy || IsUpToMark(docCode, LastUnsealedProp);
    return state != SealState::Broken;
}

void SealDoc(int docCode)
{
    const TSealedHeader header = ReadHeader(docCode);
    if (!header.seal.isEmpty())
        throw EDatabaseError(EDatabaseError::RecordChanged, "O documento já está selado.");
    WriteSeal(header);
}

SealState CheckDocSeal(int docCode)
{
    return StateOf(ReadHeader(docCode));
}

bool VerifyDocSeal(int docCode, bool allowLegacy)
{
    // 0 stands for a document that is not stored yet, unless somebody has stored one under it.
    if (docCode == 0 && !RowExists("SELECT 1 FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = 0"))
        return true;
    return Passes(docCode, CheckDocSeal(docCode), allowLegacy);
}

bool ChangeSealedDoc(int docCode, SealRule rule, const std::function<void()> &change)
{
    TTransaction transaction;
    const TSealedHeader before = ReadHeader(docCode, true);
    const SealState state = StateOf(before);
    const bool passes = Passes(docCode, state, rule != SealRule::Strict);
    if (!passes && rule != SealRule::ChangeAnyway)
        return false;
    change();
    if (state == SealState::Intact) {
        WriteSeal(ReadHeader(docCode));
    } else if (state == SealState::KeyLost) {
        const TSeal seal = TSeal::Read(before.seal);
        WriteSeal(ReadHeader(docCode), seal.lostSeal.isEmpty() ? before.seal : seal.lostSeal);
    }
    transaction.Commit();
    return passes;
}

void SetLastUnsealedDoc(int docCode)
{
    SetMark(LastUnsealedProp, docCode);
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
