#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

class QWidget;

// Files and pictures that stand in a column. Of a file the content is followed by "|" and its name.

std::optional<QByteArray> ReadFileData(const QString &fileName);
QString FileDataName(const QByteArray &data);
QByteArray FileDataContent(const QByteArray &data);
// Saves the file under a name that the user gives; that name, or nothing.
QString SaveFileDataAs(const QByteArray &data, QWidget *owner);

// A picture of any usual kind, told by its content, as the database keeps it: a JPEG of at most 2000 x 2000.
std::optional<QByteArray> ReadPictureData(const QString &fileName);
