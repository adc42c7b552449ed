#pragma once

#include "frame/forms/grlform.h"

#include <QLineEdit>

// The backup of Paradox tables in a folder.

struct TPdxBackup
{
    QString dataFolder;
    QStringList files = {};  // in that folder; none = all its tables
    QStringList excludedTables = {};
    QString prefix = {};    // of the archive's name
    bool checkAge = false;  // does nothing unless the last backup is more than 30 days old, and then asks
};

// True when a backup was made. With verifyOnly none is made: true when every table can be read.
bool RunPdxBackup(const TPdxBackup &backup, bool verifyOnly = false, QWidget *owner = nullptr);
// For the start of the program: reminds those who keep such tables in the installation's folder.
void RemindOfPdxBackup(QWidget *owner);

// Asks for a folder and packs the files into an archive there.
class TGrlBackup : public TGrlForm
{
    Q_OBJECT

public:
    TGrlBackup(const QStringList &files, const QString &prefix, QWidget *owner);

    QLineEdit *edDestino = Make<QLineEdit>("edDestino");
    QPushButton *btDestino = Make<QPushButton>("btDestino", "&Procurar...");
    QPushButton *btIniciar = Make<QPushButton>("btIniciar", "&Iniciar");
    QPushButton *btFechar = Make<QPushButton>("btFechar", "&Fechar");

private:
    void ChooseDestination();
    void btIniciarClick();
    void Pack(const QString &archive);

    QStringList m_files;
    QString m_prefix;
};
