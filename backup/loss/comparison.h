#pragma once

#include "backup/loss/loss.h"

class TBackupLog;
struct TLacking;

// What the new data lack of the old ones, which may be damaged, new or gone. After some damage the engine answers only
// when all have left the file: the program must have no connection to the old data meanwhile.

// The documents that the backup does not have: those issued after it, or in other data.
TLoss LossByRestoring(const TDatabaseLogin &present, const TDatabaseLogin &restored);
// Of present data that are damaged, to be called next: they may have forgotten the last transactions, and with them
// documents, but not the keys that these had got.
void DoubtForgottenDocs(TLoss &loss);
// What was pending before and still is, to be called after these. Where the backup brings part of it back, only the
// rest.
void AddEarlierLoss(TLoss &loss, const TDatabaseLogin &restored);
// The engine does not say what it drops. The keys of documents that are known to be lost add to what is found. Raises
// EDatabaseError where the business could not work with what is left.
TLoss LossByRepairing(const TDatabaseLogin &damaged, const TDatabaseLogin &repaired, const QList<int> &knownLost = {});
// The last documents of a series leave no gap that would name them. The log may have seen them. To be called once it is
// known whether that puts all series in doubt.
void NameLostFromLog(TLoss &loss, TBackupLog &log, const TDatabaseLogin &repaired);
// Purchases, work sheets and orders to suppliers, which have no series: their numbers go on after the lost ones.
// Clients, suppliers and articles that documents name, and lines.
void AddLacking(TLoss &loss, TLacking lacking, const TDatabaseLogin &newData);
