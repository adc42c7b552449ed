#pragma once

#include "frame/forms/grlmessage.h"

#include <QLineEdit>

struct TSale;

// A part of the sales form: controls that show some of the sale and write the user's edits into it. The form places
// their pictures in its own, and shows the sale again when one of them tells of a change.
class TSalePanel : public QObject
{
    Q_OBJECT

public:
    TSalePanel(TSale &sale, TForm *form) : QObject(form), m_sale(sale), m_form(form) {}

Q_SIGNALS:
    // An edit that reaches beyond the panel's own controls.
    void Changed();
    // The user is done here: what is scanned next belongs to the lines.
    void Finished();

protected:
    // Pixels to which a pick list gives way on the smallest screens.
    static constexpr int NarrowestList = 56;

    template <class T, class... Args>
    T *Make(const char *name, Args &&...args)
    {
        return m_form->Make<T>(name, std::forward<Args>(args)...);
    }

    template <class Control, class Signal>
    void On(Control *control, Signal signal, std::function<void()> work)
    {
        connect(control, signal, this, [this, work] { TellFailureOf(m_form, work); });
    }

    // What is typed stands in the text at once.
    void Bind(QLineEdit *edit, QString &text, int maxLength);
    // Leaves the cursor where it is when the text is the same. Tab passes a line that cannot be changed.
    static void ShowText(QLineEdit *edit, const QString &text, bool editable);

    TSale &m_sale;
    TForm *m_form;
};
