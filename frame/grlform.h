#pragma once

#include "platform/form.h"

// Why the user's entry was refused, and the control that has to change. Checks without a window return it.
struct TRefusal
{
    QString text;
    QString control = {};  // its component name
};

// Base of the program's screens: a form in the colours of the current user.
class TGrlForm : public TForm
{
    Q_OBJECT

public:
    explicit TGrlForm(QWidget *owner = nullptr);

    // Tells why and puts the cursor into the control, whatever tab it stands on.
    void ShowRefusal(const TRefusal &refusal);
};
