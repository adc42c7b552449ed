#pragma once

#include "certification/keyvault.h"

// Keeps the key files of this workstation and the vault of the database alike. No key file is ever destroyed: one that
// has to give way is set aside.

enum class KeyState {
    Ready,
    Missing,        // the workstation lacks the seal key of the database, or has another
    NewSigningKey,  // somebody has put one into the key folder; a supervisor decides
    BadSigningKey
};
// Makes keys only for a database that never had any.
KeyState SettleKeys();
// For the user; empty when they are ready.
QString KeysProblem(KeyState state);

// Empty when this workstation has none.
TSealKey WorkstationSealKey();
// Gives this workstation the seal key of the database, and with it all the others.
void TakeSealKey(const TSealKey &key);
// A key that was taken for lost has turned up: its seals can be verified again, at every workstation.
void KeepEarlierSealKey(const TSealKey &key);

// The signing key in this workstation's folder becomes the next version. The others get it when they start again.
void InstallSigningKey();
// The database has no certificate yet, but documents.
bool HasUncertifiedDocs();
// Goes back to the signing key and certificate number of the database.
void DeclineSigningKey();

// For when the keys are lost for good: this workstation's keys, new ones if it has none, become those of the database.
// Documents keep their seals. Stored credentials, which nobody can read any more, are cleared.
void ReplaceLostKeys();
