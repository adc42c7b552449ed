#pragma once

#include <QObject>
#include <QUrl>

class QWidget;

// Opens what OpenAddress does. When nothing opens it, a message names it, so that the user can take it elsewhere.
void ShowAddress(const QString &address, QWidget *owner = nullptr);
void ShowAddress(const QUrl &address, QWidget *owner = nullptr);

// Opens files and folders for the whole program while it lives. Qt itself never hears that the system has no program
// for one; this one tells.
class TFileOpener : public QObject
{
    Q_OBJECT

public:
    TFileOpener();
    ~TFileOpener() override;

public Q_SLOTS:
    void Open(const QUrl &file);
};
