#pragma once

#include <QMap>
#include <QString>

// What the company wants to be warned of: "AL_n" switches alert n of the status overview, "DIAS_n" is its number of
// days, "GR_1" the warning about unusual quantities in sales documents.

// Empty when the company has not set it.
QString GetAlertSetting(const QString &key);
[[nodiscard]] bool SetAlertSettings(const QMap<QString, QString> &settings);
