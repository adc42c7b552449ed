#pragma once

#include "backup/upgrade/conversion.h"
#include "backup/upgrade/exclusivemode.h"

// Rows that must not repeat are a reason to refuse a copy, but not to leave data unrepaired.
enum class TRepeatedRows { Refuse, LeaveOut };
// The conversion as a part of a run, between two of its percentages: checks the copy, converts it and tells the user
// what came of it. Nothing when the copy was refused, or the user does not want the result. A copy that is a file of
// this computer may be damaged: another process reads it, and this one has left it afterwards.
std::optional<TConversionReport> RunConversion(TDatabase &copy, const TDatabaseLogin &converted,
                                               TExclusiveMode &exclusive, const TRunContext &run, int from, int to,
                                               TRepeatedRows repeated = TRepeatedRows::Refuse);

// Where the data are kept as they were before an update of the program.
TDatabaseLogin DataBeforeUpdate();

// An update of the program leaves the data beside the new business database, under its name with "Upd". This converts
// them into it, and keeps them as they were in a file that ends in ".fdbBak". Refusals and failures are told and
// logged; the update's copy then stays for the next start.
TRunEnd RunUpdateCopy(const TRunContext &run);
