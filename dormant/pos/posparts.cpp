/*
 * Builds the panel of buttons and shows the split bill for the point-of-sale forms.
 */
#include "dormant/pos/posparts.h"

#include "documents/docline.h"
#include "dormant/pos/billsplit.h"
#include "frame/company/company.h"
#include "platform/text/mask.h"

#include <QGridLayout>

QWidget *IdleButtons(TForm &form, const QStringList &captions, int columns)
{
    auto *panel = new QWidget(&form);
    auto *grid = new QGridLayout(panel);
    grid->setContentsMargins({});
    // Fills row by row: with 6 columns, index 7 lands in row 1, column 1, both counted from 0.
    for (int i = 0; i < captions.size(); ++i)
        grid->addWidget(form.Make<QPushButton>("", captions[i]), i / columns, i % columns);
    return panel;
}

void ShowBillSplit(long double total, QSpinBox *parts, QLabel *part)
{
    const TBillSplit split = TratarDivisaoContas(total, parts->value(), CompanyPricing().decimals1);
    // Writes back the number of parts that the split settled on. Where this runs from
    // valueChanged, an altered value brings another call; an equal one emits nothing, which ends
    // the loop.
    parts->setValue(split.parts);
    part->setText(FormatMask(Company().mask1, split.partValue) + "  ");
    part->setStyleSheet(QString("color: black; background: ") + (split.roundedUp ? "#ffff40" : "#e6e6e6"));
}
