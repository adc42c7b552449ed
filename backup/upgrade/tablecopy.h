#pragma once

class TConversionRun;
class QString;

// The rows of the older database on their way into TDatabase::Main(), whose triggers and indexes are off meanwhile.

// Columns go by name; those that the older table lacks get their defaults. A table that it lacks, or that comes with
// the program, keeps its rows. Rows that are refused or cut are reported as failures.
void CopyTable(TConversionRun &run, const QString &table);

// Before the tables: the generators take the values of the older ones.
void CopyGenerators(TConversionRun &run);
