/*
 * Holds the conditions of a list as two texts for each column, lets the user edit them in a dialog
 * and turns them into a condition for the query. The state is in m_from and m_to, indexed like
 * m_fields, and in m_wildcard and m_interval, which tell how to read them; the editors are only a
 * copy. SetCons has to come first, as it sizes the texts. SetConsInit, SetFldConsInit and Filter
 * set texts without the window, OnShow copies them into the editors and Apply brings them back.
 * GetWhereCons and Description work from the texts alone.
 */
#include "screens/list/grlconsulta.h"

#include "frame/forms/dateedit.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "platform/database/databaseerror.h"
#include "platform/database/query.h"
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
        list->setEditText(text);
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
    // Empties the editors only: m_from and m_to change in Apply, so a cancelled dialog keeps its
    // conditions. setText does not emit textEdited, hence the flag set by hand.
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
    // The lines point to editors that die with the page, so both go together. OnShow takes an
    // empty m_lines as the sign to build new ones.
    m_lines.clear();
    delete m_scroll->takeWidget();
}

static bool IsBlank(const QString &text)
{
    return text.trimmed().isEmpty();
}

// A string is kept as it stands, as it may be a pattern or a month; other values become the text
// for editing that belongs to the type of the column.
static QString ConditionText(const TConditionField &field, const QVariant &value)
{
    TEditField description;
    description.type = field.column.type;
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
            if (!Read(m_fields[i], *value, wildcard))
                value->clear();
        }
    }
    m_wildcard = wildcard;
    m_interval = interval;
    m_onlyFilled = onlyFilled;
}

void TGrlConsulta::DropConditions()
{
    // One empty text for each field, since SetConsInit leaves alone the fields that its lists do
    // not reach.
    const QVariantList none(m_fields.size(), QString());
    SetConsInit(none, none, m_wildcard, m_interval, false);
}

int TGrlConsulta::IndexOf(const QString &field) const
{
    for (int i = 0; i < m_fields.size(); ++i) {
        if (m_fields[i].column.name.compare(field.trimmed(), Qt::CaseInsensitive) == 0)
            return i;
    }
    return -1;
}

void TGrlConsulta::SetFldConsInit(const QVariant &field, const QVariant &from, const QVariant &to)
{
    // A text names the field. Of numbers only the sign counts: below 0 is the last field, others
    // the first. Without any fields the index is -1 or 0, and both are turned away below.
    const bool named = field.typeId() == QMetaType::QString;
    const int index = named ? IndexOf(field.toString()) : field.toInt() < 0 ? int(m_fields.size()) - 1 : 0;
    if (index < 0 || index >= m_fields.size())
        return;
    m_from[index] = ConditionText(m_fields[index], from);
    m_to[index] = ConditionText(m_fields[index], to);
}

std::optional<TTypedValue> TGrlConsulta::Read(const TConditionField &field, const QString &text, bool wildcard,
                                              TTypedValue::Match match)
{
    if (!wildcard || !text.contains('*'))
        return TTypedValue::Read(field.column, text, match);
    // One star at the end, or one at each, asks for what does not need a pattern, and finds more.
    const QString within = text.trimmed();
    // "Sil*" becomes Begins with "Sil" and, for a text column, "*Sil*" becomes Contains with
    // "Sil". "S*a", "*Sil" and a lone "*" go to Like. The size checks keep an empty remainder out
    // of the first two. A pattern overrides the match that the caller asked for.
    const qsizetype stars = within.count('*');
    if (stars == 1 && within.size() > 1 && within.endsWith('*'))
        return TTypedValue::Read(field.column, within.chopped(1), TTypedValue::Begins);
    if (stars == 2 && within.size() > 2 && within.startsWith('*') && within.endsWith('*') && field.column.IsText())
        return TTypedValue::Read(field.column, within.sliced(1).chopped(1), TTypedValue::Contains);
    return TTypedValue::Read(field.column, within, TTypedValue::Like);
}

TCondition TGrlConsulta::Where(int index, const QString &text, TTypedValue::Match match) const
{
    if (IsBlank(text))
        return {};
    const TConditionField &field = m_fields[index];
    const auto value = Read(field, text, m_wildcard, match);
    if (!value)
        throw EDatabaseError(EDatabaseError::Conversion, "Valor incorreto em \"" + field.column.caption + "\"");
    // Both ends of a field go into one condition: for field 3 they are told apart as FROM3 and
    // TO3.
    const QString side = match == TTypedValue::AtMost ? "TO" : "FROM";
    return value->Where(field.origin.isEmpty() ? field.column.name : field.origin, side + QString::number(index));
}

TCondition TGrlConsulta::GetWhereCons() const
{
    TCondition where;
    for (int i = 0; i < m_fields.size(); ++i) {
        // Equal texts need no interval: "10" and "10" ask for Equal. "10" and "20" give AtLeast
        // and AtMost, and "10" with an empty end only AtLeast, as Where answers a blank text with
        // an empty condition.
        const bool between = m_interval && m_from[i] != m_to[i];
        where.And(Where(i, m_from[i], between ? TTypedValue::AtLeast : TTypedValue::Equal));
        if (between)
            where.And(Where(i, m_to[i], TTypedValue::AtMost));
    }
    return where;
}

bool TGrlConsulta::Filter(const QString &field, const QString &text, bool wildcard)
{
    // Checks before it changes anything: after false, the former conditions still hold. A blank
    // text is accepted and lifts the condition of that column.
    const int index = IndexOf(field);
    if (index < 0 || (!IsBlank(text) && !Read(m_fields[index], text, wildcard)))
        return false;
    m_wildcard = wildcard;
    m_from[index] = text;
    // An interval stays: the figures of a month must not become those of all years.
    m_to[index] = m_interval ? text : QString();
    return true;
}

bool TGrlConsulta::FilterCons(const QString &field)
{
    const int index = IndexOf(field);
    if (index < 0 || m_fields[index].column.type == TFieldType::Blob) {
        ShowGrlMessage("Impossivel pesquisar esta coluna.", GrlKind::Information, gbOk, {.owner = parentWidget()});
        return false;
    }
    if (m_findField != field) {
        m_findField = field;
        m_findText.clear();
    }
    const bool begins = m_wildcard && m_fields[index].column.IsText();
    QString prompt = "Localizar " + m_fields[index].column.caption;
    if (begins)
        prompt += "\r\rProcura pelo início do texto. Para procurar no meio: *texto*";
    if (GrlInputBox(prompt, m_findText, {.caption = "[Localizar]", .owner = parentWidget()}) != mrOk)
        return false;
    // "Sil" becomes "Sil*", which Read takes as Begins. A star that the user typed stays where it
    // is, and an empty answer lifts the condition.
    const bool anythingBehind = begins && !m_findText.isEmpty() && !m_findText.contains('*');
    if (Filter(field, anythingBehind ? m_findText + '*' : m_findText, m_wildcard))
        return true;
    ShowGrlMessage("Valor incorreto para \"" + m_fields[index].column.caption + "\"", GrlKind::Warning, gbOk,
                   {.owner = parentWidget()});
    return false;
}

QStringList TGrlConsulta::FilledFields() const
{
    QStringList names;
    for (int i = 0; i < m_fields.size(); ++i) {
        // An end left over from an interval does not count while m_interval is off, just as
        // GetWhereCons passes over it.
        if (!m_from[i].isEmpty() || (m_interval && !m_to[i].isEmpty()))
            names << m_fields[i].column.name;
    }
    return names;
}

QString TGrlConsulta::Understood(int index, const QString &text, TTypedValue::Match match) const
{
    const auto value = Read(m_fields[index], text, m_wildcard, match);
    // A pattern, or a text that cannot be read, stays as typed.
    return value && !text.contains('*') ? value->Text() : text;
}

QString TGrlConsulta::Description() const
{
    QStringList parts;
    for (int i = 0; i < m_fields.size(); ++i) {
        const bool between = m_interval && m_from[i] != m_to[i];
        const QString from = Understood(i, m_from[i], between ? TTypedValue::AtLeast : TTypedValue::Equal);
        const QString to = between ? Understood(i, m_to[i], TTypedValue::AtMost) : QString();
        if (from.isEmpty() && to.isEmpty())
            continue;
        // The understood texts "10" and "20" give "10 a 20", the first alone "desde 10", the
        // second alone "até 20". Ends that were typed differently but understood alike are named
        // once.
        const QString value = !between || from == to || from.contains('*') ? from
                              : to.isEmpty()                               ? "desde " + from
                              : from.isEmpty()                             ? "até " + to
                                                                           : from + " a " + to;
        parts << m_fields[i].column.caption + ": " + value;
    }
    return parts.join("  ·  ");
}

// The texts are as they were understood: with a year.
static QDate DayOf(const QString &text)
{
    const auto date = ReadDate(text);
    return date ? date->date() : ReadMonth(text).value_or(QDate());
}

namespace {

// Takes months and patterns such as "*-2024" too.
class TDateCondition : public TDateEdit
{
public:
    // The other line begins the interval that this one ends.
    TDateCondition(const TField &column, const TDateEdit *begin) : m_column(column), m_begin(begin)
    {
        SetBegin(begin);
        SetOptional();
        SetWithTime();
        setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    }

    QString Refusal() const override
    {
        const bool good = IsBlank(text()) || text().contains('*') || Value();
        return good ? QString() : "Indicar uma data, como dia-mês-ano, ou um mês, como 12-2025.";
    }

protected:
    void ShowUnderstood() override
    {
        const QString typed = text();
        // Asked first, as setText resets the modified flag; DateEdited is to follow only what the
        // user typed.
        const bool edited = isModified();
        if (const auto value = Value(); value && !typed.contains('*'))
            setText(value->Text());
        KeepTyped(typed);
        if (edited)
            Q_EMIT DateEdited(DayOf(text()));
    }

private:
    std::optional<TTypedValue> Value() const
    {
        return TTypedValue::Read(m_column, text(), TTypedValue::Equal, m_begin ? DayOf(m_begin->text()) : QDate());
    }

    TField m_column;
    const TDateEdit *m_begin;
};

}  // namespace

QWidget *TGrlConsulta::MakeEditor(const TConditionField &field, QWidget *begin)
{
    const auto edited = [this] { m_modified = true; };
    if (!field.choices.isEmpty()) {
        // Both ends of a condition offer the same, and often other conditions too.
        const auto read = std::ranges::find(m_fields, field.choices, &TConditionField::choices) - m_fields.begin();
        auto *list = new TLookupBox(field.choices, nullptr,
                                    read < m_lines.size() ? static_cast<TLookupBox *>(m_lines[read].from) : nullptr);
        list->SetFreeText();
        connect(list, &QComboBox::editTextChanged, this, edited);
        return list;
    }
    QLineEdit *line =
        field.column.IsDate() ? new TDateCondition(field.column, qobject_cast<TDateEdit *>(begin)) : new QLineEdit;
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
        // The line enters m_lines before its second editor is made, as MakeEditor looks there for
        // a box with the same choices.
        m_lines << Line{new QLabel(field.column.caption), MakeEditor(field), nullptr};
        Line &line = m_lines.last();
        line.to = MakeEditor(field, line.from);
        line.caption->setBuddy(line.from);
        line.from->setObjectName("De" + field.column.name);
        line.to->setObjectName("A" + field.column.name);
        grid->addWidget(line.caption, i + 1, 0, Qt::AlignRight | Qt::AlignVCenter);
        grid->addWidget(line.from, i + 1, 1);
        grid->addWidget(line.to, i + 1, 2);
    }
    grid->setRowStretch(int(m_fields.size()) + 1, 1);
    m_scroll->setWidget(page);
}

static QString TextOf(const QWidget *editor)
{
    if (const auto *list = qobject_cast<const TLookupBox *>(editor))
        return list->currentText();
    return static_cast<const QLineEdit *>(editor)->text();
}

void TGrlConsulta::ShowConditions()
{
    chkAsteris->setChecked(m_wildcard);
    chkInterv->setChecked(m_interval);
    for (int i = 0; i < m_lines.size(); ++i) {
        // A layout may have kept a code.
        const bool isText = m_fields[i].column.IsText();
        SetText(m_lines[i].from, isText ? Understood(i, m_from[i]) : m_from[i]);
        SetText(m_lines[i].to, isText ? Understood(i, m_to[i]) : m_to[i]);
    }
    chkSoPre->setChecked(m_onlyFilled);
    // setChecked leads to ShowLines only when a box changes, while new texts too decide which
    // lines count as filled, so it is called here in any case.
    ShowLines();
}

void TGrlConsulta::ShowLines()
{
    const bool interval = chkInterv->isChecked();
    m_fromTitle->setText(interval ? "Maior ou Igual a" : "Igual a");
    m_toTitle->setVisible(interval);
    static_cast<QGridLayout *>(m_scroll->widget()->layout())->setColumnStretch(2, interval);
    const auto filled = [](const Line &line) { return !TextOf(line.from).isEmpty() || !TextOf(line.to).isEmpty(); };
    // With nothing filled the option is passed over, or the dialog would show no line at all.
    const bool onlyFilled = chkSoPre->isChecked() && std::any_of(m_lines.begin(), m_lines.end(), filled);
    for (const Line &line : m_lines) {
        const bool shown = !onlyFilled || filled(line);
        line.caption->setVisible(shown);
        line.from->setVisible(shown);
        line.to->setVisible(shown && interval);
    }
}

// Who opens the conditions again mostly wants to change the one that is there.
void TGrlConsulta::FocusFirst()
{
    QWidgetList editors;
    for (const Line &line : m_lines)
        editors << line.from << line.to;
    if (editors.isEmpty())
        return;
    const auto filled =
        std::ranges::find_if(editors, [](QWidget *editor) { return !editor->isHidden() && !TextOf(editor).isEmpty(); });
    QWidget *first = filled == editors.end() ? editors.first() : *filled;
    first->setFocus();
    // Once the window has its size.
    QMetaObject::invokeMethod(first, [this, first] { m_scroll->ensureWidgetVisible(first); }, Qt::QueuedConnection);
}

void TGrlConsulta::OnShow()
{
    if (m_lines.isEmpty())
        BuildLines();
    ShowConditions();
    const int height = m_scroll->widget()->sizeHint().height() + 130;
    // The height follows the lines up to a limit that depends on the screen; beyond it they
    // scroll. KeepOnScreen comes after, as it needs the final size.
    resize(std::max(620, width()), std::min(height, GrownSize({0, 640}, screen()->availableSize()).height()));
    KeepOnScreen();
    FocusFirst();
    // Lookup boxes report editTextChanged for texts set by the program too, so the flag is cleared
    // last.
    m_modified = false;
}

void TGrlConsulta::Apply()
{
    // The first pass changes nothing, so a wrong value in a late line leaves no half-taken
    // conditions. Hidden editors are passed over: without an interval, the second ends are not
    // used.
    for (int i = 0; i < m_lines.size(); ++i) {
        for (QWidget *editor : {m_lines[i].from, m_lines[i].to}) {
            const QString text = TextOf(editor);
            if (editor->isHidden() || IsBlank(text) || Read(m_fields[i], text, chkAsteris->isChecked()))
                continue;
            ShowGrlMessage("Valor incorreto em \"" + m_fields[i].column.caption + "\"", GrlKind::Warning, gbOk,
                           {.owner = this});
            BringForward(editor);
            return;
        }
    }
    m_wildcard = chkAsteris->isChecked();
    m_interval = chkInterv->isChecked();
    m_onlyFilled = chkSoPre->isChecked();
    for (int i = 0; i < m_lines.size(); ++i) {
        // Holds the former end only where both ends were alike, else nothing. It has to be worked
        // out before the new texts replace the old ones.
        const QString formerEnd = m_from[i] == m_to[i] ? Understood(i, m_to[i]) : QString();
        m_from[i] = TextOf(m_lines[i].from);
        m_to[i] = m_interval ? TextOf(m_lines[i].to) : QString();
        // An entry of a list means itself, not all behind it, and so does a pattern. The end that went with the former
        // one goes with whatever takes its place; an amount or a day in a pattern's place begins an interval.
        const auto *list = qobject_cast<TLookupBox *>(m_lines[i].from);
        const bool chosen = list && !list->Key().isNull();
        const bool stoodAlone = formerEnd.contains('*') || chosen || (list && !formerEnd.isEmpty());
        // With "A" at both ends of a lookup, choosing the entry "B" leaves "A" in the second box,
        // which equals formerEnd and so becomes "B" too. With "*-2024" at both ends, typing
        // "5-2025" as the beginning empties the end, and the interval stays open.
        if (m_interval && stoodAlone && m_to[i] == formerEnd)
            m_to[i] = chosen || m_from[i].contains('*') ? m_from[i] : QString();
        // Who types a name wants that, and not all that follow it. With an end or without patterns, it begins an
        // interval.
        if (m_interval && m_fields[i].column.IsText()) {
            // "Silva" without an end becomes "Silva*". "A*" with the end "F" loses its star and
            // runs from "A" to "F"; with patterns switched off, a single star at the end goes too.
            // For an empty text both sides of this comparison are -1, and chop then does nothing.
            const bool isBeginning = m_from[i].indexOf('*') == m_from[i].size() - 1;
            if (m_wildcard && IsBlank(m_to[i]) && !IsBlank(m_from[i]) && !m_from[i].contains('*'))
                m_from[i] = m_from[i].trimmed() + '*';
            else if (isBeginning && (!m_wildcard || (!IsBlank(m_to[i]) && m_to[i] != m_from[i])))
                m_from[i].chop(1);
        }
        // From 31-12-2025 to 1-1-2025 is turned round, as no row could meet it. An invalid QDate
        // compares as earlier than a valid one, so a missing beginning causes no swap, and a
        // missing end is caught by isValid.
        const QDate end = DayOf(Understood(i, m_to[i], TTypedValue::AtMost));
        if (m_fields[i].column.IsDate() && end.isValid() && end < DayOf(Understood(i, m_from[i])))
            m_from[i].swap(m_to[i]);
    }
    CloseWith(mrOk);
}

QWidget *TGrlConsulta::FromEditor(const QString &field) const
{
    const int index = IndexOf(field);
    // The editors exist only once OnShow has built them; until then, and for an unknown field, the
    // answer is null.
    return index < 0 || m_lines.isEmpty() ? nullptr : m_lines[index].from;
}

QStringList TGrlConsulta::Choices(const QString &field, int most) const
{
    const int index = IndexOf(field);
    if (index < 0 || m_fields[index].choices.isEmpty())
        return {};
    TQuery rows;
    rows.Open(m_fields[index].choices);
    QStringList texts;
    // The text is taken from the second column if there is one, else from the first: two columns
    // give index 1, a single one gives 0. The loop stops at most texts, however many rows remain.
    for (; !rows.Eof() && texts.size() < most; rows.Next())
        texts << rows.Value(std::min(1, rows.FieldCount() - 1)).toString().trimmed();
    return texts;
}
