#pragma once

#include <QString>
#include <QUrl>

class QWidget;

// Opens what OpenAddress does. When nothing opens it, a message names it, so that the user can take it elsewhere.
void ShowAddress(const QString &address, QWidget *owner = nullptr);
void ShowAddress(const QUrl &address, QWidget *owner = nullptr);
