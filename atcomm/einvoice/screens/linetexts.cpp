/*
 * Checks the lines of a form through the labels that have them as buddy, so a line without such a
 * label is passed over.
 */
#include "atcomm/einvoice/screens/linetexts.h"

#include "masterdata/cards/cardrules.h"

#include <QLabel>
#include <QLineEdit>

TVerdict CheckLineTexts(const QWidget &form)
{
    for (const QLabel *label : form.findChildren<QLabel *>()) {
        const auto *line = qobject_cast<QLineEdit *>(label->buddy());
        if (const TVerdict refusal =
                line ? CheckText(line->text(), AnyTextSize, label->text(), line->objectName()) : TVerdict())
            return refusal;
    }
    return {};
}
