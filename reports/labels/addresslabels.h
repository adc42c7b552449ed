#pragma once

#include "reports/labels/labelsheet.h"

// Labels for envelopes, two across.

struct TAddressLabel
{
    QString name;
    QString street = {};
    QString town = {};
    QString postalCode = {};
    QString country = {};  // empty at home
};

std::span<const TLabelSheet, 3> AddressSheets();

// From a row and a column of the first sheet on, counted from 1.
void LayOutAddressLabels(TReport &report, const TLabelSheet &sheet, int row, int column,
                         const QList<TAddressLabel> &labels);
