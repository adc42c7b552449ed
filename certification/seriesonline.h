#pragma once

#include <QMap>
#include <QString>

class QWidget;

// Registers a series through the tax authority's web service for these document types of a year. Where it has the
// series already, it tells its code, which is taken over if the user knows the series for this one. Answers by type why
// it was not registered. Raises EDatabaseError.
QMap<int, QString> RegisterSeriesOnline(int seriesId, const QList<int> &docTypes, int year, QWidget *owner);
