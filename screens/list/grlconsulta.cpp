#include "screens/list/grlconsulta.h"

#include "frame/forms/dateedit.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "platform/database/databaseerror.h"
#include "platform/forms/screenscale.h"
#include "screens/cards/fieldvalue.h"
#include "screens/cards/lookupbox.h"

#include <QGridLayout>
#include <QLabel>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>

static void SetText(QWidget *editor, const QString &text)
{
    if (auto *list = qobject_cast<TLookupBox *>(editor))
        list->SetText(text);
    else
        static_cast<QLineEdit *>(editor)->setText(text);
}

TGrlConsulta::TGrlConsulta(QWidget *owner) : TGrlForm(owner), m_scroll(Make<QScrollArea>("sGridCons"))
{
    m_scroll->setWidgetResizable(true);
    m_scroll->setFrameShape(QFrame::NoFrame);
    m_scroll->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    SetLayout(Column{
        Fill(m_scroll),
        Row{chkAsteris, chkInterv, chkSoPre, Stretch},
        Row{tbLimpar, btNovo, Stretch, tbAplicar, tbFech},
    });
    chkAsteris->setToolTip("Utilizar * para consulta aproximada");
    chkInterv->setToolTip("Condições de consulta com intervalo");
    chkSoPre->setToolTip("Mostrar apenas as linhas preenchidas");
    tbAplicar->setToolTip("Ctrl+Enter");
    LoadResGlyph(tbAplicar, "ok");
    LoadResGlyph(tbFech, "cancel");
    btNovo->hide();
    SetCancelButton(tbFech);
    SetModalResult(tbFech, mrCancel);
    SetModalResult(btNovo, mrYes);
    SetDefaultButton(tbAplicar);
    SetAsksBeforeDiscarding(false);
    connect(tbAplicar, &QPushButton::clicked, this, &TGrlConsulta::Apply);
    connect(tbLimpar, &QPushButton::clicked, this, [this] {
        for (const Line &line : m_lines) {
            SetText(line.from, {});
            SetText(line.to, {});
        }
        m_modified = true;
    });
    connect(chkInterv, &QCheckBox::toggled, this, &TGrlConsulta::ShowLines);
    connect(chkSoPre, &QCheckBox::toggled, this, &TGrlConsulta::ShowLines);
    for (QCheckBox *option : {chkAsteris, chkInterv})
        connect(option, &QCheckBox::clicked, this, [this] { m_modified = true; });
}

void TGrlConsulta::SetCons(const QList<TConditionField> &fields, const QString &caption)
{
    setWindowTitle(caption);
    m_fields = fields;
    m_from = QStringList(fields.size(), QString());
    m_to = m_from;
    m_findField.clear();
    m_lines.clear();
    delete m_scroll->takeWidget();
}

static QString ConditionText(const TConditionField &field, const QVariant &value)
{
    TEditField description;
    description.type = field.type;
    return value.typeId() == QMetaType::QString ? value.toString() : ToEditText(description, value);
}

void TGrlConsulta::SetConsInit(const QVariantList &from, const QVariantList &to, bool wildcard, bool interval,
                               bool onlyFilled)
{
    for (int i = 0; i < m_fields.size(); ++i) {
        if (i < from.size())
            m_from[i] = ConditionText(m_fields[i], from[i]);
        if (i < to.size())
            m_to[i] = ConditionText(m_fields[i], to[i]);
        // Stored long ago, perhaps, for a column that was of another kind.
        for (QString *value : {&m_from[i], &m_to[i]}) {
            if (!Fits(m_fields[i], *value, wildcard))
                value->clear();
        }
    }
    m_wildcard = wildcard;
    m_interval = interval;
    m_onlyFilled = onlyFilled;
}

int TGrlConsulta::IndexOf(const QString &field) const
{
    for (int i = 0; i < m_fields.size(); ++i) {
        if (m_fields[i].name.compare(field.trimmed(), Qt::CaseInsensitive) == 0)
            return i;
    }
    return -1;
}

void TGrlConsulta::SetFldConsInit(const QVariant &field, const QVariant &from, const QVariant &to)
{
    const bool named = field.typeId() == QMetaType::QString;
    const int index = named ? IndexOf(field.toString()) : field.toInt() < 0 ? int(m_fields.size()) - 1 : 0;
    if (index < 0 || index >= m_fields.size())
        return;
    m_from[index] = ConditionText(m_fields[index], from);
    m_to[index] = ConditionText(m_fields[index], to);
}

// A document's number is typed as it is shown.
static std::optional<double> ReadCondition(const QString &text)
{
    const auto docNumber = ReadDocNumber(text);
    return docNumber ? double(*docNumber) : ReadNumber(text);
}

// One side of a condition. Without a time, a date means the whole day.
TCondition TGrlConsulta::Compare(int index, const QString &value, bool isTo) const
{
    const TConditionField &field = m_fields[index];
    const QString column = field.origin.isEmpty() ? field.name : field.origin;
    const QString param = (isTo ? "TO" : "FROM") + QString::number(index);
    const QString relation = isTo ? " <= :" : m_interval ? " >= :" : " = :";
    if (value.trimmed().isEmpty())
        return {};
    if ((m_wildcard && value.contains('*')) || field.type == TFieldType::Memo) {
        QString pattern = TypedText(value, field.type);
        pattern.replace('\\', "\\\\").replace('%', "\\%").replace('_', "\\_").replace('*', '%');
        if (field.type == TFieldType::Memo)
            pattern = value.contains('*') ? pattern : "%" + pattern + "%";
        return {ShownText(column, field.type) + " LIKE :" + param + " ESCAPE '\\'", {{param, pattern}}};
    }
    TEditField description;
    description.type = field.type;
    if (description.IsDate()) {
        const auto date = ReadDate(value);
        if (!date)
            throw EDatabaseError(EDatabaseError::Conversion, "Valor incorreto em \"" + field.caption + "\"");
        const bool wholeDay = !value.contains(':');
        if (!wholeDay)
            return {column + relation + param, {{param, *date}}};
        const TCondition before{column + " < :" + param + "E", {{param + "E", MomentOf(date->date().addDays(1))}}};
        if (isTo)
            return before;
        TCondition day{column + " >= :" + param, {{param, *date}}};
        return m_interval ? day : day.And(before);
    }
    if (field.type == TFieldType::String)
        return {ShownText(column, field.type) + relation + param, {{param, value}}};
    const auto number = ReadCondition(value);
    if (!number)
        throw EDatabaseError(EDatabaseError::Conversion, "Valor incorreto em \"" + field.caption + "\"");
    return {column + relation + param, {{param, *number}}};
}

TCondition TGrlConsulta::GetWhereCons() const
{
    TCondition where;
    for (int i = 0; i < m_fields.size(); ++i) {
        where.And(Compare(i, m_from[i], false));
        if (m_interval)
            where.And(Compare(i, m_to[i], true));
    }
    return where;
}

bool TGrlConsulta::Fits(const TConditionField &field, const QString &value, bool wildcard)
{
    if (value.trimmed().isEmpty() || (wildcard && value.contains('*')))
        return true;
    switch (field.type) {
    case TFieldType::String:
    case TFieldType::Memo: return true;
    case TFieldType::Date:
    case TFieldType::DateTime: return ReadDate(value).has_value();
    default: return ReadCondition(value).has_value();
    }
}

bool TGrlConsulta::Filter(const QString &field, const QString &text)
{
    const int index = IndexOf(field);
    if (index < 0 || m_fields[index].type == TFieldType::Blob)
        return false;
    const bool isText = m_fields[index].type == TFieldType::String || m_fields[index].type == TFieldType::Memo;
    const QString value = isText && m_wildcard && !text.isEmpty() && !text.contains('*') ? text + "*" : text;
    if (!Fits(m_fields[index], value, m_wildcard))
        return false;
    if (m_interval) {
        // From here on values are equal to, not above: what stood for "from" would mean something else.
        for (int i = 0; i < m_fields.size(); ++i) {
            if (m_from[i] != m_to[i])
                m_from[i].clear();
            m_to[i].clear();
        }
    }
    m_interval = false;
    m_from[index] = value;
    return true;
}

bool TGrlConsulta::FilterCons(const QString &field)
{
    const int index = IndexOf(field);
    if (index < 0 || m_fields[index].type == TFieldType::Blob) {
        ShowGrlMessage("Impossivel pesquisar esta coluna.", GrlKind::Information, gbOk, {.owner = parentWidget()});
        return false;
    }
    if (m_findField != field) {
        m_findField = field;
        m_findText.clear();
    }
    if (GrlInputBox("Localizar " + m_fields[index].caption, m_findText,
                    {.caption = "[Localizar]", .owner = parentWidget()})
        != mrOk)
        return false;
    if (Filter(field, m_findText))
        return true;
    ShowGrlMessage("Valor incorreto para \"" + m_fields[index].caption + "\"", GrlKind::Warning, gbOk,
                   {.owner = parentWidget()});
    return false;
}

QStringList TGrlConsulta::FilledFields() const
{
    QStringList names;
    for (int i = 0; i < m_fields.size(); ++i) {
        if (!m_from[i].isEmpty() || (m_interval && !m_to[i].isEmpty()))
            names << m_fields[i].name;
    }
    return names;
}

QString TGrlConsulta::Description() const
{
    QStringList parts;
    for (int i = 0; i < m_fields.size(); ++i) {
        const TField words{.name = {}, .displayFormat = m_fields[i].words};
        const QString from = words.Display(m_from[i]);
        const QString to = m_interval ? words.Display(m_to[i]) : QString();
        if (from.isEmpty() && to.isEmpty())
            continue;
        const QString value = !m_interval || from == to || from.contains('*') ? from
                              : to.isEmpty()                                  ? "desde " + from
                              : from.isEmpty()                                ? "até " + to
                                                                              : from + " a " + to;
        parts << m_fields[i].caption + ": " + value;
    }
    return parts.join("  ·  ");
}

namespace {

// Takes patterns such as "*-2024" too.
class TDateCondition : public TDateEdit
{
public:
    TDateCondition()
    {
        SetOptional();
        SetWithTime();
        setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    }

    QString Refusal() const override { return text().contains('*') ? QString() : TDateEdit::Refusal(); }

protected:
    void ShowUnderstood() override
    {
        if (!text().contains('*'))
            TDateEdit::ShowUnderstood();
    }
};

}  // namespace

QWidget *TGrlConsulta::MakeEditor(const TConditionField &field)
{
    const auto edited = [this] { m_modified = true; };
    if (!field.lookup.isEmpty()) {
        auto *list = new TLookupBox(field.lookup);
        list->SetFreeText(field.lookupByKey);
        connect(list, &QComboBox::editTextChanged, this, edited);
        return list;
    }
    const bool isDate = field.type == TFieldType::Date || field.type == TFieldType::DateTime;
    QLineEdit *line = isDate ? new TDateCondition : new QLineEdit;
    connect(line, &QLineEdit::textEdited, this, edited);
    return line;
}

void TGrlConsulta::BuildLines()
{
    auto *page = new QWidget;
    auto *grid = new QGridLayout(page);
    grid->setHorizontalSpacing(10);
    grid->setVerticalSpacing(6);
    grid->setColumnStretch(1, 1);
    grid->setColumnStretch(2, 1);
    m_fromTitle = new QLabel;
    m_toTitle = new QLabel("Menor ou Igual a");
    grid->addWidget(m_fromTitle, 0, 1);
    grid->addWidget(m_toTitle, 0, 2);
    for (int i = 0; i < m_fields.size(); ++i) {
        const TConditionField &field = m_fields[i];
        Line line{new QLabel(field.caption), MakeEditor(field), MakeEditor(field)};
        line.caption->setBuddy(line.from);
        line.from->setObjectName("De" + field.name);
        line.to->setObjectName("A" + field.name);
        grid->addWidget(line.caption, i + 1, 0, Qt::AlignRight | Qt::AlignVCenter);
        grid->addWidget(line.from, i + 1, 1);
        grid->addWidget(line.to, i + 1, 2);
        m_lines << line;
    }
    grid->setRowStretch(int(m_fields.size()) + 1, 1);
    m_scroll->setWidget(page);
}

static QString TextOf(const QWidget *editor)
{
    if (const auto *list = qobject_cast<const TLookupBox *>(editor))
        return list->Text();
    return static_cast<const QLineEdit *>(editor)->text();
}

void TGrlConsulta::ShowConditions()
{
    chkAsteris->setChecked(m_wildcard);
    chkInterv->setChecked(m_interval);
    for (int i = 0; i < m_lines.size(); ++i) {
        SetText(m_lines[i].from, m_from[i]);
        SetText(m_lines[i].to, m_to[i]);
    }
    chkSoPre->setChecked(m_onlyFilled);
    ShowLines();
}

void TGrlConsulta::ShowLines()
{
    const bool interval = chkInterv->isChecked();
    m_fromTitle->setText(interval ? "Maior ou Igual a" : "Igual a");
    m_toTitle->setVisible(interval);
    static_cast<QGridLayout *>(m_scroll->widget()->layout())->setColumnStretch(2, interval);
    const auto filled = [](const Line &line) { return !TextOf(line.from).isEmpty() || !TextOf(line.to).isEmpty(); };
    const bool onlyFilled = chkSoPre->isChecked() && std::any_of(m_lines.begin(), m_lines.end(), filled);
    for (const Line &line : m_lines) {
        const bool shown = !onlyFilled || filled(line);
        line.caption->setVisible(shown);
        line.from->setVisible(shown);
        line.to->setVisible(shown && interval);
    }
}

void TGrlConsulta::OnShow()
{
    if (m_lines.isEmpty())
        BuildLines();
    ShowConditions();
    const int height = m_scroll->widget()->sizeHint().height() + 130;
    resize(std::max(620, width()), std::min(height, GrownSize({0, 640}, screen()->availableSize()).height()));
    if (!m_lines.isEmpty())
        m_lines.first().from->setFocus();
    m_modified = false;
}

static bool EndsBeforeItStarts(const TConditionField &field, const QString &from, const QString &to)
{
    if (field.type != TFieldType::Date && field.type != TFieldType::DateTime)
        return false;
    const auto first = ReadDate(from);
    const auto last = ReadDate(to);
    return first && last && last->date() < first->date();
}

void TGrlConsulta::Apply()
{
    for (int i = 0; i < m_lines.size(); ++i) {
        for (QWidget *editor : {m_lines[i].from, m_lines[i].to}) {
            if (editor->isHidden() || Fits(m_fields[i], TextOf(editor), chkAsteris->isChecked()))
                continue;
            ShowGrlMessage("Valor incorreto em \"" + m_fields[i].caption + "\"", GrlKind::Warning, gbOk,
                           {.owner = this});
            editor->setFocus();
            return;
        }
    }
    m_wildcard = chkAsteris->isChecked();
    m_interval = chkInterv->isChecked();
    m_onlyFilled = chkSoPre->isChecked();
    for (int i = 0; i < m_lines.size(); ++i) {
        m_from[i] = TextOf(m_lines[i].from);
        m_to[i] = m_interval ? TextOf(m_lines[i].to) : QString();
        if (EndsBeforeItStarts(m_fields[i], m_from[i], m_to[i]))
            m_from[i].swap(m_to[i]);
    }
    CloseWith(mrOk);
}

QWidget *TGrlConsulta::FromEditor(const QString &field) const
{
    const int index = IndexOf(field);
    return index < 0 || m_lines.isEmpty() ? nullptr : m_lines[index].from;
}
