/*
 * Checks texts before they are written and turns a clash with another user's changes into a
 * message that names the fields by their captions.
 */
#include "masterdata/cards/cardrules.h"

#include "frame/data/columnschanged.h"
#include "frame/data/rows.h"
#include "platform/text/text1252.h"

TVerdict CheckText(const QString &text, int size, const QString &caption, const QString &control)
{
    // AnyTextSize switches off the length check alone; the characters are still checked. A text of
    // exactly the given size passes.
    if (size != AnyTextSize && text.size() > size)
        return TRefusal{QString("\"%1\" não pode ter mais de %2 caracteres.").arg(caption).arg(size), control};
    if (const QString foreign = FirstForeignCharacter(text); !foreign.isEmpty())
        return TRefusal{QString("\"%1\" não pode conter o carácter \"%2\".").arg(caption, foreign), control};
    return {};
}

void RaiseClash(QStringList captions)
{
    // Several columns may share one caption, which should then be named once.
    captions.removeDuplicates();
    throw EDatabaseError(EDatabaseError::RecordChanged,
                         "Outro utilizador alterou entretanto \"" + captions.join("\", \"")
                             + "\".\rRepor o que lá estava, ou fechar a ficha e voltar a abri-la.");
}

bool WriteChangedFields(const QString &table, const TParams &key, const TParams &before, const TParams &after,
                        const std::function<QString(const QString &column)> &captionOf)
{
    try {
        return UpdateChanged(table, key, before, after);
    } catch (const EColumnsChanged &clash) {
        QStringList captions;
        for (const QString &column : clash.Columns())
            captions << captionOf(column);
        // RaiseClash does not return, so this path needs no result.
        RaiseClash(captions);
    }
}
