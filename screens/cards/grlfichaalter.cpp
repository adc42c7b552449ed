#include "screens/cards/grlfichaalter.h"

#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "screens/cards/fieldeditor.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"

#include <QScrollArea>

TGrlFichaAlter::TGrlFichaAlter(TGrlEdicao &list, bool inserting)
    : TGrlForm(&list), m_list(list), m_inserting(inserting), m_scroll(Make<QScrollArea>("Campos")), m_page(new QWidget)
{
    BuildRows();
    BuildLayout();
    m_saved = Typed();
}

QVariant TGrlFichaAlter::DefaultOf(int field) const
{
    const TEditField &description = m_list.EditFields[field];
    return description.onDefault ? QVariant(description.onDefault(m_list, m_list.EditTable, description.name))
                                 : description.defaultValue;
}

void TGrlFichaAlter::BuildRows()
{
    for (int i = 0; i < m_list.EditFields.size(); ++i) {
        const TEditField &field = m_list.EditFields[i];
        const QVariant value = m_inserting ? DefaultOf(i) : m_list.QueryEdicao->Value(field.name);
        m_hidden << value;
        m_editors << nullptr;
        if (!field.InCard(m_inserting))
            continue;
        auto *editor = new TFieldEditor(field, m_page);
        editor->SetValue(value);
        if (!field.Editable())
            editor->SetReadOnly();
        if (field.onPick) {
            editor->SetPick(
                [this, field](QVariant &picked) { return field.onPick(m_list, m_list.EditTable, field.name, picked); });
        }
        m_editors.last() = editor;
    }
}

void TGrlFichaAlter::BuildLayout()
{
    LayoutItem rows = Fields{};
    for (TFieldEditor *editor : m_editors) {
        if (!editor)
            continue;
        rows.items.emplace_back(editor->Field().caption + (editor->Field().flags & Fld::Required ? " *" : ""));
        rows.items.emplace_back(editor);
    }
    ::BuildLayout(m_page, Column{rows, Stretch});
    m_scroll->setWidget(m_page);
    m_scroll->setWidgetResizable(true);
    m_scroll->setFrameShape(QFrame::NoFrame);
    m_scroll->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);

    SetLayout(Column{
        Fill(m_scroll),
        Row{chkVariasIntrod, chkLimparAuto, Stretch},
        Row{btLimpar, btLimparCmp, Stretch, btGuardar, btFech},
    });
    chkVariasIntrod->setVisible(m_inserting);
    chkLimparAuto->setVisible(m_inserting);
    IgnoreInputOf(chkVariasIntrod);
    IgnoreInputOf(chkLimparAuto);
    chkLimparAuto->setChecked(true);
    chkLimparAuto->setEnabled(false);
    connect(chkVariasIntrod, &QCheckBox::toggled, chkLimparAuto, &QWidget::setEnabled);
    LoadResGlyph(btGuardar, "ok");
    LoadResGlyph(btFech, "cancel");
    SetDefaultButton(btGuardar);
    SetCancelButton(btFech);
    connect(btGuardar, &QPushButton::clicked, this, &TGrlFichaAlter::Save);
    connect(btFech, &QPushButton::clicked, this, [this] { CloseWith(m_written ? mrOk : mrCancel); });
    connect(btLimpar, &QPushButton::clicked, this, &TGrlFichaAlter::ClearAll);
    connect(btLimparCmp, &QPushButton::clicked, this, [this] {
        for (TFieldEditor *editor : m_editors) {
            if (editor && editor->Field().Editable() && editor->isAncestorOf(focusWidget()))
                editor->Clear();
        }
    });
    btLimparCmp->setFocusPolicy(Qt::NoFocus);

    const QSize wanted = m_page->sizeHint();
    resize(std::clamp(wanted.width() + 60, 520, 860), std::min(wanted.height() + 130, 700));
}

bool TGrlFichaAlter::ExecEditRec(const QString &caption)
{
    setWindowTitle(caption);
    FocusFirst();
    return ShowModal() == mrOk;
}

TFieldEditor *TGrlFichaAlter::Editor(const QString &field) const
{
    for (TFieldEditor *editor : m_editors) {
        if (editor && editor->Field().name == field.toUpper())
            return editor;
    }
    return nullptr;
}

void TGrlFichaAlter::FocusFirst()
{
    for (TFieldEditor *editor : m_editors) {
        if (editor && editor->Field().Editable()) {
            editor->setFocus();
            return;
        }
    }
}

QVariantList TGrlFichaAlter::Typed() const
{
    QVariantList typed;
    for (const TFieldEditor *editor : m_editors)
        typed << (editor ? editor->Value() : QVariant());
    return typed;
}

QVariantList TGrlFichaAlter::Values() const
{
    QVariantList values;
    for (int i = 0; i < m_editors.size(); ++i) {
        if (m_list.EditFields[i].Editable())
            values << (m_editors[i] ? m_editors[i]->Value() : m_hidden[i]);
    }
    return values;
}

void TGrlFichaAlter::Save()
{
    const int result = m_inserting ? m_list.EditIns(Values()) : m_list.EditUpd(Values());
    if (result > 0) {
        ShowRefused(result, true);
    } else if (result < -1) {
        ShowRefused(-result - 1, false);
    } else if (m_list.WasDuplicate()) {
        FocusUniqueField();
    } else if (result == 0) {
        m_written = true;
        m_saved = Typed();
        if (m_inserting && chkVariasIntrod->isChecked())
            SaveAnother();
        else
            CloseWith(mrOk);
    }
}

void TGrlFichaAlter::SaveAnother()
{
    if (chkLimparAuto->isChecked()) {
        for (int i = 0; i < m_editors.size(); ++i) {
            if (m_editors[i])
                m_editors[i]->SetValue(DefaultOf(i));
        }
        m_saved = Typed();
    }
    FocusFirst();
}

// The position counts the fields that are not read-only.
void TGrlFichaAlter::ShowRefused(int position, bool tell)
{
    for (int i = 0; i < m_editors.size(); ++i) {
        const TEditField &field = m_list.EditFields[i];
        if (!field.Editable() || --position > 0)
            continue;
        if (tell)
            ShowGrlMessage("Valor Incorreto/Obrigatório em \"" + field.caption + "\"", GrlKind::Warning, gbOk,
                           {.owner = this});
        if (m_editors[i]) {
            m_editors[i]->setFocus();
            m_scroll->ensureWidgetVisible(m_editors[i]);
        }
        return;
    }
}

void TGrlFichaAlter::FocusUniqueField()
{
    for (TFieldEditor *editor : std::as_const(m_editors)) {
        if (editor && editor->Field().flags.testFlag(Fld::Unique)) {
            // As if by Tab, which selects the text.
            editor->setFocus(Qt::TabFocusReason);
            m_scroll->ensureWidgetVisible(editor);
            return;
        }
    }
}

void TGrlFichaAlter::ClearAll()
{
    for (TFieldEditor *editor : m_editors) {
        if (editor && editor->Field().Editable())
            editor->Clear();
    }
    FocusFirst();
}

bool TGrlFichaAlter::OnCloseQuery()
{
    return Typed() == m_saved || ConfirmDiscarding();
}
