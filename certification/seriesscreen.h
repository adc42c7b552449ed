#pragma once

#include <QDate>
#include <QString>

// "Séries de faturação": the company's series, their registrations at the tax authority, and the registration itself.
// It opens at that series; 0 = the first one.
void ShowSeries(int series = 0);

// At start-up: series of last year that still have no registration for this one.
void CheckYearSeriesRegistrations();

// Offers to register a series of last year for the year of the date. True when that was done. Errors go into the
// message, which otherwise keeps the caller's text.
bool RevalidateSeriesAT(int docType, int seriesId, QString &message, const QDate &date);
