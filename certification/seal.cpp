#include "certification/seal.h"

#include "certification/keys.h"
#include "certification/text.h"
#include "frame/appprops.h"
#include "frame/sql.h"
#include "platform/cipher.h"
#include "platform/text1252.h"

#include <QCryptographicHash>
#include <QDateTime>

// A change in these lists, or in the order, breaks every seal that was ever written.
static const char *const HeaderColumns =
    "CODIGO_DOCUMENTO, ID_EMPRESA, CODIGO_TIPO, CODIGO_SUBTIPO, DCC_SRS_ID, DCC_SRSV_ID, NUMERO, DATA_EMISSAO, DATA_REGISTO,"
    " DATAHORA, CLIENTE_NOME, CLIENTE_NIF, VALOR_ILIQUIDO1, VALOR_DESCONTO1, VALOR_IVA1, RET1, VALOR_TOTAL1, ATCUD, HASH,"
    " HASHCONTROL, DCC_MORADA_FAT, DCC_LOCAL_FAT, DCC_CPOSTAL_FAT, DCC_ID_NACION_FAT, MORADA_ENT, LOCAL_ENT, CPOSTAL_ENT,"
    " DCC_ID_NACION_ENT, DCC_MORADA_CAR, DCC_LOCAL_CAR, DCC_CPOSTAL_CAR, DCC_ID_NACION_CAR, VEICULO, DCC_ATDOCCODEID,"
    " DCC_USER_ANUL, DCC_DATA_ANUL, DCC_ANUL_REASON";
static const char *const LineColumns =
    "CODIGO_DUMP, ID_ARTIGO, REFERENCIA, DESCRICAO, QUANTIDADE, UNIDADE, PRECO1, DESCONTO, DESCONTO2, DESCONTO3, IVA, RET,"
    " SUB_TOTAL1, TXT_IVAISE, TXT_IVAISE_COD, IVA_REGION";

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
    const QByteArray digest = QCryptographicHash::hash(ToAnsi(texts.join(';')), QCryptographicHash::Sha1);
    return EncryptSealText(digest.toHex());
}

void SealDoc(int docCode, Sealing sealing)
{
    ExecSQL(QString("UPDATE DOC_CAB_CLI SET DCC_CHK = :SELO WHERE CODIGO_DOCUMENTO = :DOC")
                + (sealing == Sealing::OnlyIfSealed ? " AND DCC_CHK <> ''" : ""),
            {{"SELO", ComputeDocSeal(docCode)}, {"DOC", docCode}});
}

// Documents up to this code were issued before there were seals.
static int LastUnsealedDoc()
{
    const QString text = GetAppProp("LOG_TYPE", AppPropOwner::Everybody).prop1;
    if (text.isEmpty())
        return 0;
    try {
        return DecryptStr(text, GetPassPhrase(PassPhrase::Seal)).toInt();
    } catch (const EDatabaseError &error) {
        if (error.GetKind() == EDatabaseError::Conversion)
            return 0;
        throw;
    }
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

QString EncryptSealText(const QString &text)
{
    return EncryptStr(text, GetPassPhrase(PassPhrase::Seal));
}
