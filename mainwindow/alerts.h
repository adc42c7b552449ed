#pragma once

#include "frame/company/alertsettings.h"
#include "frame/data/rows.h"

#include <span>

// One thing that the status overview counts.
struct TAlert
{
    enum Subject { Clients, Suppliers, Articles };

    int number;  // of its settings: "AL_n" switches it, "DIAS_n" is its number of days
    Subject subject;
    QString text;      // %1 is the number of days
    QString menuItem;  // whose right it takes to see what was counted
    QString report;    // shows it; without one, the menu item does
    int days;          // unless the company has set others; 0 = the alert has none
    QString sql;       // COUNT and, of documents, SUM of the debt. :EMPRESA, :HOJE, :ANTES and :DEPOIS (today minus and
                       // plus the days) stand ready

    // Who asks several alerts reads the settings once.
    bool Wanted(const TAlertSettings &settings = GetAlertSettings()) const;
    int Days(const TAlertSettings &settings = GetAlertSettings()) const;
    QString Caption(const TAlertSettings &settings = GetAlertSettings()) const
    {
        return days ? text.arg(Days(settings)) : text;
    }
};

struct TAlertCount
{
    qint64 count = 0;
    double amount = 0;
};

std::span<const TAlert> Alerts();
TAlertCount CountAlert(const TAlert &alert, const TAlertSettings &settings = GetAlertSettings(),
                       QDate today = ServerNow().date());
