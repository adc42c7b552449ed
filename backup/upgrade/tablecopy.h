#pragma once

#include <QStringList>

class TConversionRun;
class TDatabase;

// The rows of the older database on their way into TDatabase::Main(), whose triggers and indexes are off meanwhile.

// Columns go by name; those that the older table lacks get their defaults. A table that it lacks, or that comes with
// the program, keeps its rows. Rows that are refused or cut are reported as failures.
void CopyTable(TConversionRun &run, const QString &table);

// Before the tables: the generators take the values of the older ones.
void CopyGenerators(TConversionRun &run);

// In data of the present version: the rows that come with the program, where damage or somebody has taken some. A
// document type then has lost the note of its last documents, which a supervisor has to confirm.
void PutProgramRowsBack(TDatabase &data);
QStringList TablesThatComeBack();
void PutVersionBack(TDatabase &data);
void GiveDocTypesToCompanies(TDatabase &data);
