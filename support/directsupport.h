#pragma once

#include <QList>

class QAction;
class QWidget;

// The ways into the support channel. None of them raises.

void ShowDirectSupport(QWidget *owner);
// The same window, led to a request for the validation of templates.
void SendTemplatesForValidation(QWidget *owner);

// Asks the server, when it is time again, whether a request has news, and tells the user so. It says nothing of
// failures, and gives up when the window goes. The menu items cannot be used meanwhile.
void CheckDirectSupport(QWidget *window, const QList<QAction *> &menuItems);
