#pragma once

#include <memory>

class QWidget;
class TAsk;
class TRowLock;

// The occasions on which the program backs up, restores or repairs its data. One workstation backs up at a time.

// For as long as a backup runs. Null while another workstation has it.
std::unique_ptr<TRowLock> LockBackupRun();

enum class TBackupOccasion {
    Menu,
    Configuration,  // the same, on the page of the settings
    DataProblem,
    Start,  // when the schedule asks for one
    Close   // when the settings ask for one
};
enum class TBackupOutcome { Overdue = -1, NotMade = 0, Made = 1 };
TBackupOutcome ExecuteBackup(TBackupOccasion occasion, bool mayConfigure, QWidget *owner = nullptr);
// Connects and backs up as the settings say, without a window. Answers the exit code of the process.
int ExecuteUnattendedBackup();
// Says once that the last of those failed, if it did.
void TellUnattendedFailure(TAsk &ask);
// Removes the unfinished databases of backups and restores that were killed.
void ClearBackupLeftovers();

// True when the data were replaced: the session has to start anew.
bool ShowRestoreDialog(QWidget *owner);
// Brings in the data that an update of the program has put aside. False when there are some and they did not arrive.
bool RestoreUpdateBackup();
// Converts the business's own data, which are of an older version. False when they still are.
bool UpgradeOlderData();
// True when the check ran to its end.
bool ShowVerifyRepairDialog(QWidget *owner);
