#pragma once

#include "frame/forms/grlform.h"
#include "platform/forms/numberedit.h"

#include <QLabel>
#include <QSpinBox>

// What the point-of-sale screens have in common.

// Buttons without a function, in so many columns.
QWidget *IdleButtons(TForm &form, const QStringList &captions, int columns);

// Shows what each of so many people pays, marked when that was rounded up.
void ShowBillSplit(long double total, QSpinBox *parts, QLabel *part);
