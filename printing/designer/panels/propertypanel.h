#pragma once

#include "platform/forms/layout.h"
#include "printing/designer/designsession.h"
#include "printing/designer/panels/panelcontrols.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QScopedValueRollback>
#include <QScrollArea>
#include <QSpinBox>

// A column of controls beside the design surface. It shows a part of the session anew whenever that changes.
class TPanel : public QScrollArea
{
    Q_OBJECT

public:
    TPanel(TDesignSession &session, QWidget *parent);

    void FocusFirstControl();

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    template <class T, class... Args>
    T *Make(const char *name, Args &&...args)
    {
        T *control = new T(std::forward<Args>(args)..., widget());
        control->setObjectName(name);
        return control;
    }
    void SetLayout(const LayoutItem &picture);
    // The captions become entries whose data are their positions.
    static void FillByPosition(QComboBox *list, const QStringList &captions);
    virtual void ShowSession() = 0;

    // How each kind of control shows a value, gives it back and tells that it has another.
    static void Put(QAbstractButton *button, bool value) { button->setChecked(value); }
    static void Put(QSpinBox *box, int value) { box->setValue(value); }
    static void Put(QDoubleSpinBox *box, double value) { box->setValue(value); }
    static void Put(QLineEdit *edit, const QString &value);
    static void Put(QComboBox *list, int value) { list->setCurrentIndex(list->findData(value)); }
    static void Put(QComboBox *list, const QString &value);
    static void Put(TColorButton *button, const QColor &value) { button->SetColor(value); }
    static void Put(TFlagsBox *box, int value) { box->SetFlags(value); }

    static QVariant Take(QAbstractButton *button) { return button->isChecked(); }
    static QVariant Take(QSpinBox *box) { return box->value(); }
    static QVariant Take(QDoubleSpinBox *box) { return box->value(); }
    static QVariant Take(QLineEdit *edit) { return edit->text(); }
    static QVariant Take(QComboBox *list) { return list->currentData(); }
    static QVariant Take(TColorButton *button) { return button->Color(); }
    static QVariant Take(TFlagsBox *box) { return box->Flags(); }

    static auto Edited(QAbstractButton *) { return &QAbstractButton::toggled; }
    static auto Edited(QSpinBox *) { return &QSpinBox::valueChanged; }
    static auto Edited(QDoubleSpinBox *) { return &QDoubleSpinBox::valueChanged; }
    static auto Edited(QLineEdit *) { return &QLineEdit::textEdited; }
    static auto Edited(QComboBox *) { return &QComboBox::currentIndexChanged; }
    static auto Edited(TColorButton *) { return &TColorButton::ColorChosen; }
    static auto Edited(TFlagsBox *) { return &TFlagsBox::FlagsChosen; }

    TDesignSession &m_session;
    bool m_showing = false;  // what the controls say meanwhile is not the user's doing

private:
    void Refresh();
};

// A panel whose controls are bound to the properties of a value, each in one line.
template <class TValue>
class TPropertyPanel : public TPanel
{
protected:
    using TPanel::TPanel;
    using TChange = std::function<void(TValue &)>;

    // The user changed a control.
    virtual void Apply(const TChange &change, const QWidget *control) = 0;

    template <class TControl, class TGet, class TSet>
    void Bind(TControl *control, TGet get, TSet set)
    {
        using TProperty = std::decay_t<std::invoke_result_t<TGet, const TValue &>>;
        m_puts.push_back([this, control, get](const TValue &value) {
            if (control != m_edited || !std::is_base_of_v<QAbstractSpinBox, TControl>)
                Put(control, std::invoke(get, value));
        });
        connect(control, Edited(control), this, [this, control, set] {
            if (m_showing)
                return;
            const QScopedValueRollback<const QWidget *> edited(m_edited, control);
            Apply([set, property = As<TProperty>(Take(control))](TValue &value) { set(value, property); }, control);
        });
    }

    template <class TControl, class TProperty>
    void Bind(TControl *control, TProperty TValue::*member)
    {
        Bind(control, member, [member](TValue &value, const TProperty &property) { value.*member = property; });
    }

    // The three controls of a frame that the value has in its member "frame".
    void BindFrame(TSidesBox *sides, TColorButton *color, QSpinBox *width)
    {
        Bind(sides, [](const TValue &v) { return v.frame.sides; }, [](TValue &v, Qt::Edges s) { v.frame.sides = s; });
        Bind(color, [](const TValue &v) { return v.frame.color; }, [](TValue &v, QColor c) { v.frame.color = c; });
        Bind(width, [](const TValue &v) { return v.frame.width; }, [](TValue &v, int w) { v.frame.width = w; });
    }

    void ShowValue(const TValue &value)
    {
        for (const auto &put : m_puts)
            put(value);
    }

private:
    template <class T>
    static T As(const QVariant &value)
    {
        if constexpr (std::is_enum_v<T> || requires { typename T::enum_type; })
            return T(value.toInt());
        else
            return value.value<T>();
    }

    std::vector<std::function<void(const TValue &)>> m_puts;
    const QWidget *m_edited = nullptr;  // a number that is being typed is not rounded under the fingers
};
