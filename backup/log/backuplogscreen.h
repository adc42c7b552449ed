#pragma once

class QWidget;
class TBackupLog;

void ShowBackupLog(QWidget *owner);
// Lists the documents that only one of a record and the record before it has. After a restore, only those that were
// lost are worth a word.
void CompareLogRecords(TBackupLog &log, int record, bool afterRestore, QWidget *owner);
