#include "certification/seal.h"

#include "certification/keys.h"
#include "certification/text.h"
#include "frame/data/appprops.h"
#include "frame/data/sql.h"
#include "platform/text/text1252.h"

#include <QDateTime>
#include <QMessageAuthenticationCode>

static const char *const LastUnsealedProp = "LOG_TYPE";

// A change in these lists, or in the order, breaks every seal that was ever written. The state of a document goes on
// changing, but nothing may make it cancelled or take that back.
static const char *const HeaderColumns =
    "CODIGO_DOCUMENTO, ID_EMPRESA, CODIGO_TIPO, CODIGO_SUBTIPO, DCC_SRS_ID, DCC_SRSV_ID, NUMERO, DATA_EMISSAO, DATA_REGISTO,"
    " DATAHORA, CLIENTE_NOME, CLIENTE_NIF, VALOR_ILIQUIDO1, VALOR_DESCONTO1, VALOR_IVA1, RET1, VALOR_TOTAL1, ATCUD, HASH,"
    " HASHCONTROL, DCC_MORADA_FAT, DCC_LOCAL_FAT, DCC_CPOSTAL_FAT, DCC_ID_NACION_FAT, MORADA_ENT, LOCAL_ENT, CPOSTAL_ENT,"
    " DCC_ID_NACION_ENT, DCC_MORADA_CAR, DCC_LOCAL_CAR, DCC_CPOSTAL_CAR, DCC_ID_NACION_CAR, VEICULO, DCC_ATDOCCODEID,"
    " DCC_USER_ANUL, DCC_DATA_ANUL, DCC_ANUL_REASON, IIF(CODIGO_ESTADO = 6, 1, 0)";
static const char *const LineColumns =
    "CODIGO_DUMP, ID_ARTIGO, REFERENCIA, DESCRICAO, QUANTIDADE, UNIDADE, PRECO1, DESCONTO, DESCONTO2, DESCONTO3, IVA, RET,"
    " SUB_TOTAL1, TXT_IVAISE, TXT_IVAISE_COD, IVA_REGION";

// Only who has the key can make it, and it fits no other text.
static QString Authenticate(const QString &text)
{
    return QString::fromLatin1(QMessageAuthenticationCode::hash(
                                   ToAnsi(text), GetPassPhrase(PassPhrase::Seal).toLatin1(), QCryptographicHash::Sha256)
                                   .toBase64());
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

static void AddRow(QStringList &texts, const QVariantList &row)
{
    for (const QVariant &value : row)
        texts << SealText(value);
}

QString ComputeDocSeal(int docCode)
{
    const auto header = TDatabase::Main().Row(
        QString("SELECT ") + HeaderColumns + " FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", docCode}});
    if (!header)
        throw EDatabaseError(EDatabaseError::NotFound, "O documento não existe.");
    QStringList texts;
    AddRow(texts, *header);
    TQuery lines;
    lines.Open(
        QString("SELECT ") + LineColumns + " FROM DOC_DUMP_CLI WHERE CODIGO_DOCUMENTO = :DOC ORDER BY CODIGO_DUMP",
        {{"DOC", docCode}});
    for (; !lines.Eof(); lines.Next()) {
        for (int i = 0; i < lines.FieldCount(); ++i)
            texts << SealText(lines.Value(i));
    }
    return Authenticate(texts.join(';'));
}

void SealDoc(int docCode, Sealing sealing)
{
    ExecSQL(QString("UPDATE DOC_CAB_CLI SET DCC_CHK = :SELO WHERE CODIGO_DOCUMENTO = :DOC")
                + (sealing == Sealing::OnlyIfSealed ? " AND DCC_CHK <> ''" : ""),
            {{"SELO", ComputeDocSeal(docCode)}, {"DOC", docCode}});
}

void SetLastUnsealedDoc(int docCode)
{
    const QString code = QString::number(docCode);
    if (!SetAppProp(LastUnsealedProp, {.prop1 = code, .prop2 = Authenticate(LastUnsealedProp + code)},
                    AppPropOwner::Everybody))
        throw EDatabaseError(EDatabaseError::Other, "Erro ao registar o último documento sem selo.");
}

static int LastUnsealedDoc()
{
    const TAppProps last = GetAppProp(LastUnsealedProp, AppPropOwner::Everybody);
    return last.prop2 == Authenticate(LastUnsealedProp + last.prop1) ? last.prop1.toInt() : 0;
}

bool VerifyDocSeal(int docCode, bool allowLegacy)
{
    if (docCode == 0)
        return true;
    const auto stored =
        TDatabase::Main().Row("SELECT DCC_CHK FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", docCode}});
    if (!stored)
        throw EDatabaseError(EDatabaseError::NotFound, "O documento não existe.");
    const QString seal = stored->first().toString();
    if (seal.isEmpty())
        return allowLegacy || docCode <= LastUnsealedDoc();
    return seal == ComputeDocSeal(docCode);
}
