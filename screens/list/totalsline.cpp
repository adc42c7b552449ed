/*
 * Puts a label below the grid of a list and keeps its text in step with the rows: emptied when
 * they are reset, filled once they are counted.
 */
#include "screens/list/totalsline.h"

#include "screens/list/grledicao.h"
#include "screens/list/listgrid.h"
#include "screens/list/listrows.h"

#include <QBoxLayout>
#include <QLabel>

static QString TotalsText(const TGrlEdicao &list)
{
    const QVariantList sums = list.Totals(list.EditTotalsSelected);
    QStringList parts;
    for (const int number : list.EditTotalsSelected) {
        const TEditField &field = list.EditField(number);
        const QString sum = list.QueryEdicao->FieldByName(field.name).Display(sums[parts.size()].toDouble());
        // The label reads rich text, so captions and values are escaped to keep a "<" in them from
        // being taken for markup.
        parts << field.caption.toHtmlEscaped() + ": <b>" + sum.toHtmlEscaped() + "</b>";
    }
    return parts.join("&nbsp;&nbsp;&nbsp;&nbsp; ");
}

void AddTotalsLine(TGrlEdicao &list)
{
    auto *line = new QLabel(&list);
    line->setObjectName("lbTotais");
    line->setTextFormat(Qt::RichText);
    line->setAlignment(Qt::AlignRight);
    line->setWordWrap(true);
    // The list must have a box layout that holds the grid; the cast is used without a test.
    auto *column = qobject_cast<QBoxLayout *>(list.layout());
    column->insertWidget(column->indexOf(list.DBGridEdicao) + 1, line);
    QObject::connect(list.QueryEdicao, &TDataSet::ResetDone, line, &QLabel::clear);
    // With the label as context, the connection ends when the label is destroyed.
    QObject::connect(list.QueryEdicao, &TListRows::Counted, line, [&list, line] { line->setText(TotalsText(list)); });
}
