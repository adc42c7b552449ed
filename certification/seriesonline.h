#pragma once

#include <QMap>
#include <QString>

class QWidget;

// Registers a series by the codes that the tax authority has given to these document types for a year. Answers by type
// why one was not taken. Raises EDatabaseError.
QMap<int, QString> RegisterSeriesCodes(int seriesId, const QMap<int, QString> &codes, int year);

// Registers a series through the tax authority's web service for these document types of a year. Where it has the
// series already, it tells its code, which is taken over if the user knows the series for this one. Answers by type why
// it was not registered. Raises EDatabaseError.
QMap<int, QString> RegisterSeriesOnline(int seriesId, const QList<int> &docTypes, int year, QWidget *owner);
