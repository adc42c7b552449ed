#pragma once

#include "screens/list/editfield.h"

// Files that stand in a column: the content, "|" and the file's name, in which "/" stands for "|".
std::optional<QByteArray> ReadFileData(const QString &fileName);
QString FileDataName(const QByteArray &data);
QByteArray FileDataContent(const QByteArray &data);
// Saves the file under a name that the user gives; that name, or nothing.
QString SaveFileDataAs(const QByteArray &data, QWidget *owner);

// Shows what a cell has no room for: opens its address, its picture, its long text, or saves its file. False when there
// is nothing to show.
bool ShowFieldContent(const TEditField &field, const QVariant &value, QWidget *owner);
