#include "screens/list/totalsline.h"

#include "screens/list/grledicao.h"
#include "screens/list/listgrid.h"
#include "screens/list/listrows.h"

#include <QBoxLayout>
#include <QLabel>

// Rows without a key are all here once they are counted; the others are summed by the database.
static QString TotalsText(const TGrlEdicao &list)
{
    TListRows &rows = *list.QueryEdicao;
    const bool paged =
        std::ranges::any_of(list.EditFields, [](const TEditField &f) { return f.flags.testFlag(Fld::Key); });
    const QVariantList sums = paged ? list.Totals(list.EditTotalsSelected) : QVariantList();
    QStringList parts;
    for (const int number : list.EditTotalsSelected) {
        const TEditField &field = list.EditField(number);
        const int index = rows.FieldIndex(field.name);
        long double sum = paged ? sums[parts.size()].toDouble() : 0;
        for (int row = 0; !paged && row < rows.FetchedCount(); ++row)
            sum += rows.ValueAt(row, index).toDouble();
        parts << field.caption.toHtmlEscaped() + ": <b>" + rows.Field(index).Display(double(sum)).toHtmlEscaped()
                     + "</b>";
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
    auto *column = qobject_cast<QBoxLayout *>(list.layout());
    column->insertWidget(column->indexOf(list.DBGridEdicao) + 1, line);
    QObject::connect(list.QueryEdicao, &TDataSet::ResetDone, line, &QLabel::clear);
    QObject::connect(list.QueryEdicao, &TListRows::Counted, line, [&list, line] { line->setText(TotalsText(list)); });
}
