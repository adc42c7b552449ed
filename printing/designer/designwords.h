#pragma once

#include "printing/template/template.h"

// What the designer calls the parts of a template.

QString KindCaption(TTemplateKind kind);

// The zones that templates of a kind have, from top to bottom.
QList<TZone> ZonesOf(TTemplateKind kind);
QString ZoneCaption(TTemplateKind kind, TZone zone);

// In the order of their enumerations.
QStringList ShapeCaptions();
QStringList FillCaptions();
QStringList ContourCaptions();
QStringList TicketModeCaptions();

// An item whose value the program knows by itself.
struct TKnownValue
{
    QString caption;
    QString code;
};
QList<TKnownValue> CompanyValues();
QList<TKnownValue> SystemValues();

// How an item reads in a list.
QString ItemCaption(const TTemplateItem &item);
