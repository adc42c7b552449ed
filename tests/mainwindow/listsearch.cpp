#include "tests/mainwindow/listsearch.h"

#include "frame/values/rounding.h"
#include "platform/text/mask.h"
#include "screens/list/grlconsulta.h"
#include "screens/list/grledicao.h"
#include "screens/list/listgrid.h"
#include "screens/list/listrows.h"

#include <gtest/gtest.h>

#include <QLineEdit>

namespace {

class TSearches
{
public:
    explicit TSearches(TGrlEdicao &list) : m_list(list), m_box(list.findChild<QLineEdit *>("eLocalizar"))
    {
        const TGrlConsulta &conditions = *list.EditConsulta;
        for (int i = 0; i < conditions.Fields().size(); ++i) {
            m_from << conditions.From(i);
            m_to << conditions.To(i);
        }
        m_wildcard = conditions.Wildcard();
        m_interval = conditions.Interval();
    }

    void Try(int fieldNo)
    {
        m_column = int(m_list.EditGridFields.indexOf(fieldNo));
        const TEditField &field = m_list.EditField(fieldNo);
        const QString text = TextToFind(field);
        if (text.isEmpty())
            return;
        ++m_tried;
        SCOPED_TRACE(QString("%1 > %2: \"%3\"").arg(m_list.windowTitle(), field.caption, text).toStdString());
        static const QRegularExpression bareDocNumber("^\\d{10}$");
        EXPECT_FALSE(field.IsNumber() && text.contains(bareDocNumber));
        TypeInBox(text);
        EXPECT_TRUE(RowHas(text)) << "the search box stops at another row";
        if (field.CanOrder()) {
            m_list.EditOrderFields = {fieldNo};
            m_list.ApplyShape();
            TypeInBox(text);
            EXPECT_TRUE(Shows(m_list.QueryEdicao->Row(), text)) << "the box stops at another row once it is sorted";
            m_list.btLocalizar->click();
            ExpectOnly(text, "\"Localiz.\"");
            m_list.btTodos->click();
            TypeInBox(text.left(Beginning));
            m_list.btLocalizar->click();
            EXPECT_GT(m_list.QueryEdicao->RecordCount(), 0) << "\"Localiz.\" finds nothing that begins so";
        }
        TGrlConsulta &conditions = *m_list.EditConsulta;
        const QVariantList none(m_from.size(), QString());
        conditions.SetConsInit(none, none, m_wildcard, false, false);
        conditions.show();
        QWidget *editor = conditions.FromEditor(field.name);
        if (auto *choice = qobject_cast<QComboBox *>(editor))
            choice->setEditText(text);
        else
            static_cast<QLineEdit *>(editor)->setText(text);
        conditions.tbAplicar->click();
        m_list.ApplyShape();
        ExpectOnly(text, "the condition");
        Restore();
    }

    int Tried() const { return m_tried; }

private:
    static constexpr int Beginning = 2;

    void TypeInBox(const QString &text)
    {
        m_list.QueryEdicao->RecordCount();
        m_box->clear();
        m_box->insert(text);
    }
    // In any of its columns.
    bool RowHas(const QString &text) const
    {
        const TListModel &model = *m_list.DBGridEdicao->Model();
        for (int column = 0; column < model.columnCount(); ++column) {
            const QString shown = model.index(m_list.QueryEdicao->Row(), column).data().toString().simplified();
            if (shown.contains(text, Qt::CaseInsensitive))
                return true;
        }
        return false;
    }
    QString Text(int row) const
    {
        return m_list.DBGridEdicao->Model()->index(row, m_column).data().toString().simplified();
    }
    bool Shows(int row, const QString &text) const
    {
        return row >= 0 && Text(row).startsWith(text, Qt::CaseInsensitive);
    }
    // Of an amount, rather one that is longer than it is shown.
    QString TextToFind(const TEditField &field)
    {
        constexpr int Looked = 200;
        TListRows &rows = *m_list.QueryEdicao;
        rows.FetchMore(Looked);
        QString found;
        for (int row = 0; row < std::min(Looked, rows.FetchedCount()); ++row) {
            const QString text = Text(row);
            if (text.isEmpty())
                continue;
            const double value = rows.ValueAt(row, rows.FieldIndex(field.name)).toDouble();
            if (field.type == TFieldType::Float && double(RoundDecimal(value, 3)) != value)
                return text;
            if (found.isEmpty())
                found = text;
        }
        return found;
    }
    void ExpectOnly(const QString &text, const char *how)
    {
        const int rows = m_list.QueryEdicao->RecordCount();
        EXPECT_GT(rows, 0) << how << " finds nothing";
        for (int row = 0; row < rows; ++row) {
            if (!Shows(row, text)) {
                ADD_FAILURE() << how << " finds \"" << Text(row).toStdString() << '"';
                break;
            }
        }
    }
    void Restore()
    {
        m_list.EditConsulta->SetConsInit(m_from, m_to, m_wildcard, m_interval, false);
        m_list.EditOrderFields = m_order;
        m_list.ApplyShape();
    }

    TGrlEdicao &m_list;
    QLineEdit *m_box;
    int m_column = 0;
    int m_tried = 0;
    const QList<int> m_order = m_list.EditOrderFields;
    QVariantList m_from;
    QVariantList m_to;
    bool m_wildcard;
    bool m_interval;
};

}  // namespace

static void ExpectToAddUpWhatIsShown(TGrlEdicao &list)
{
    TListRows &rows = *list.QueryEdicao;
    const int count = rows.RecordCount();
    const QVariantList totals = list.Totals(list.EditTotalsOffered);
    for (qsizetype i = 0; i < totals.size(); ++i) {
        const TEditField &field = list.EditField(list.EditTotalsOffered[i]);
        const int index = rows.FieldIndex(field.name);
        long double sum = 0;
        for (int row = 0; row < count; ++row)
            sum += VarToFloatDef(rows.Field(index).Display(rows.ValueAt(row, index)), 0);
        EXPECT_NEAR(totals[i].toDouble(), double(sum), 1e-6)
            << list.windowTitle().toStdString() << " > " << field.caption.toStdString();
    }
}

int ExpectToFindWhatIsShown(TGrlEdicao &list)
{
    ExpectToAddUpWhatIsShown(list);
    TSearches searches(list);
    for (const int fieldNo : QList<int>(list.EditGridFields)) {
        if (list.EditField(fieldNo).type != TFieldType::Blob)
            searches.Try(fieldNo);
    }
    return searches.Tried();
}
