#pragma once

#include <QString>

class QWidget;

struct TFileChoice
{
    QString title = {};
    QString filter = {};         // "PDF (*.pdf);;Todos (*)"
    QString path = {};           // a file or folder to start with; otherwise the one used last
    int *filterIndex = nullptr;  // in and out, from 0
    bool mayReplace = false;     // the caller asks about a file that exists
    QWidget *owner = nullptr;
};

// Let the user choose on this computer. An empty text when he does not.
QString ChooseFolder(const TFileChoice &choice = {});
QString ChooseFileToOpen(const TFileChoice &choice = {});
// The name has the extension of the chosen filter, and the user has agreed to replace a file that exists.
QString ChooseFileToSave(const TFileChoice &choice = {});

// The path with the extension that the filter asks for: "*.pdf" does, "*.*" and "*.jpg *.png" do not.
QString WithExtension(const QString &path, const QString &filter);
