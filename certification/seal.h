#pragma once

#include <QString>

// The integrity seal shows whether a client document was changed behind the program's back. It covers what was issued;
// settlement, state, communication and printing may go on changing. Orders to suppliers, account entries and
// subscription templates have none. All raise EDatabaseError when the document or the key cannot be read.

enum class Sealing {
    Always,        // a document that is issued
    OnlyIfSealed,  // one that is edited, cancelled or converted: what never had a seal gets none
};
// Call it after the lines are written, in the same transaction.
void SealDoc(int docCode, Sealing sealing);

// What DCC_CHK must hold for the document as it stands.
QString ComputeDocSeal(int docCode);

// A document without a seal passes when it is older than the seals, or with allowLegacy. Code 0 passes.
bool VerifyDocSeal(int docCode, bool allowLegacy);

// Documents up to this one were issued before there were seals.
void SetLastUnsealedDoc(int docCode);
