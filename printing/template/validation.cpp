/*
 * Reduces a template to a text of what it prints and decides by hashes of that text whether it
 * counts as validated. The SHA-1 is the fingerprint kept as its code; the SHA-256 goes into the
 * text that is signed, and into the comparison with templates in the database. For a received
 * template the code is first read as a signature and then replaced by AcceptValidation.
 */
#include "printing/template/validation.h"

#include "frame/data/rows.h"
#include "platform/system/settings.h"
#include "platform/text/signedtext.h"
#include "printing/template/templatecolumns.h"
#include "printing/template/templatestore.h"

#include <QCryptographicHash>

// Each value follows its length, so that no text can pass for the next column.
static QByteArray RowText(const QVariantMap &columns)
{
    // The map is sorted by name, so the order in which columns were added does not matter.
    QByteArray text;
    for (auto column = columns.begin(); column != columns.end(); ++column) {
        // Doubles have two fixed decimals: a left margin of 7.5 becomes CIC_MARGEM_ESQ=4:7.50.
        const QByteArray value = column->typeId() == QMetaType::Double ? QByteArray::number(column->toDouble(), 'f', 2)
                                                                       : column->toByteArray();
        text += column.key().toLatin1() + '=' + QByteArray::number(value.size()) + ':' + value + '\n';
    }
    return text;
}

// What the template prints.
static QByteArray TemplateText(const TTemplate &checked)
{
    QVariantMap header = HeaderColumns(checked);
    for (const char *name :
         {"CIC_ID", "CIC_ID_EMPRESA", "CIC_SUBTIPO", "CIC_ORDEM", "CIC_DESCRICAO", "CIC_ACTIVO", "CIC_EDITAVEL",
          "CIC_IMPRESSORA", "CIC_COPIAS", "CIC_PREVER", "CIC_DOC_ENCAD", "CIC_DOC_CHK", "CIC_DOC_CHK_CTRL"})
        header.remove(name);
    // On a sheet CIC_SAIDA is the output bin; on a ticket it holds the line breaks and stays in
    // the text.
    if (checked.kind != TTemplateKind::Ticket) {
        header.remove("CIC_SAIDA");
    } else {
        // Drawer, cutter and make are the counter's own. On paper it matters only whether there are pictures at all.
        header.remove("CIC_ORIENTACAO");
        header["CIC_TPPAPEL"] = int(checked.ticketMode != TTicketMode::Text);
    }

    QByteArrayList items;
    for (const TTemplateItem &item : checked.items) {
        QVariantMap columns = ItemColumns(item);
        columns.remove("CID_ID");
        items << RowText(columns);
    }
    // Without ids and sorted by their text, the items give the same hash in whatever order the
    // list has them.
    std::sort(items.begin(), items.end());
    return RowText(header) + items.join();
}

QString TemplateFingerprint(const TTemplate &checked)
{
    return QCryptographicHash::hash(TemplateText(checked), QCryptographicHash::Sha1).toHex();
}

bool IsTemplateValidated(const TTemplate &checked)
{
    return checked.validationCode == TemplateFingerprint(checked);
}

bool IsTemplateValidated(int templateId)
{
    const std::optional<TTemplate> stored = LoadTemplate(templateId);
    return stored && IsTemplateValidated(*stored);
}

QByteArray SignedTemplateText(const TTemplate &checked)
{
    // Two templates with one SHA-1 can be made on purpose.
    return "modelo " + QCryptographicHash::hash(TemplateText(checked), QCryptographicHash::Sha256).toHex();
}

bool IsSignedByMaker(const TTemplate &received)
{
    const QByteArray key = QByteArray::fromBase64(WorkstationSetting(MakerKeySetting).toLatin1());
    return IsSignedText(key, SignedTemplateText(received), QByteArray::fromBase64(received.validationCode.toLatin1()));
}

static bool IsKnownHere(const TTemplate &received)
{
    // The fingerprint only narrows the search. A row counts when its stored code still fits its
    // contents and the SHA-256 text is equal too.
    const std::vector<TRow> alike = ReadRows("SELECT CIC_ID FROM CONFIG_IMPR_CAB WHERE CIC_DOC_CHK = :CODIGO",
                                             {{"CODIGO", TemplateFingerprint(received)}});
    return std::ranges::any_of(alike, [text = SignedTemplateText(received)](const TRow &row) {
        const std::optional<TTemplate> stored = LoadTemplate(row.Int("CIC_ID"));
        return stored && IsTemplateValidated(*stored) && SignedTemplateText(*stored) == text;
    });
}

void AcceptValidation(TTemplate &received)
{
    // Decided before the next line overwrites the code, because IsSignedByMaker reads the
    // signature from it.
    const bool valid = IsSignedByMaker(received) || IsKnownHere(received);
    received.validationCode = valid ? TemplateFingerprint(received) : QString();
}
