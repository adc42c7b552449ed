#pragma once

#include "frame/forms/grlform.h"
#include "support/requests/supportidentity.h"

#include <QLabel>

// A page of the support window. Its controls belong to the window, whose layout takes in the page's picture.
class TSupportPage : public QObject
{
public:
    TSupportPage(TGrlForm *form, const TSupportIdentity &identity) : m_form(form), m_identity(identity) {}

protected:
    template <class T, class... Args>
    T *Make(const char *name, Args &&...args)
    {
        return m_form->Make<T>(name, std::forward<Args>(args)...);
    }

    // Shows what comes from outside as it is, whatever it looks like.
    QLabel *MakeValue(const char *name)
    {
        auto *label = Make<QLabel>(name);
        label->setTextFormat(Qt::PlainText);
        label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
        return label;
    }

    TGrlForm *m_form;
    const TSupportIdentity &m_identity;
};
