#pragma once

#include "frame/data/rows.h"
#include "frame/values/period.h"

// The audit file SAF-T (PT) of the current company, and its two smaller relatives.

enum class TSaftMode {
    Full,
    Monthly,   // what the e-invoice portal takes: no guides
    Transport  // the guides that still need their code, without prices
};
inline constexpr char SaftVersion[] = "1.04_01";

struct TSaftExport
{
    TSaftMode mode = TSaftMode::Full;
    TPeriod period = {};
    QDateTime started = {};
};

QString SaftFileName(const TSaftExport &what);

// Percent of the whole and of the section; false stops the export.
using TSaftProgress = std::function<bool(int total, int section)>;

// Writes the file from one snapshot, in constant memory; the guides of a transport file are then noted in the log of
// communications. False when it was stopped. An older file of that name stays until the new one is whole. Raises
// EOutputError and EDatabaseError.
bool WriteSaftFile(const TSaftExport &what, const QString &fileName, const TSaftProgress &progress = {});

// Whether the period has any document that the monthly file is about.
bool HasMonthlyDocs(const TPeriod &period);
// What the user should know before the file is written; empty when all is well.
QString SaftWarnings(const TSaftExport &what);
