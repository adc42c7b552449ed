#pragma once

#include "frame/ask.h"
#include "platform/forms/form.h"

// Base of the program's screens: a form in the colours of the current user.
class TGrlForm : public TForm
{
    Q_OBJECT

public:
    explicit TGrlForm(QWidget *owner = nullptr);

    // Tells why and puts the cursor into the control, whatever tab it stands on.
    void ShowRefusal(const TRefusal &refusal);

protected:
    // Asks before input is thrown away.
    bool OnCloseQuery() override;
    void OnValueRefused(TValueEdit *edit) override;
    bool ConfirmDiscarding();
    // Puts the cursor into it, to type it anew.
    void BringForward(QWidget *control);
};
