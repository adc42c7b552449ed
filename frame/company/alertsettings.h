#pragma once

#include <QMap>
#include <QString>

// What the company wants to be warned of: "AL_n" switches alert n of the status overview, "DIAS_n" is its number of
// days. "0" switches a warning off.

// A sale leaves an article with no more than its minimum stock.
inline constexpr char MinimumStockWarning[] = "GR_1";

using TAlertSettings = QMap<QString, QString>;

// All that the company has set.
TAlertSettings GetAlertSettings();
[[nodiscard]] bool SetAlertSettings(const TAlertSettings &settings);
