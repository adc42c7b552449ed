#pragma once

#include <QString>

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

    bool Wanted() const;
    int Days() const;
    QString Caption() const { return days ? text.arg(Days()) : text; }
};

struct TAlertCount
{
    qint64 count = 0;
    double amount = 0;
};

std::span<const TAlert> Alerts();
TAlertCount CountAlert(const TAlert &alert);
