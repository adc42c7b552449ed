#pragma once

#include <QSet>
#include <QString>

#include <functional>

// The integrity seal shows whether a client document was changed behind the program's back. It covers what was issued;
// settlement, state, communication and printing may go on changing. Subscription templates and the types of
// ClientType::Unsealed have none. All raise EDatabaseError when the document or the key cannot be read.

// Seals a document that is being issued: after its lines are written, in the same transaction. One that has a seal
// raises.
void SealDoc(int docCode);

enum class SealState {
    Intact,
    Broken,
    Absent,
    KeyLost  // it was sealed under a key that is lost: nobody can tell whether it is as it was issued
};
// Only tests ask. What the program may do with a document, the next one tells.
SealState CheckDocSeal(int docCode);

// Whether the document may be printed, exported or changed. One whose key is lost passes; one without a seal when it
// is older than the seals, or with allowLegacy. Code 0 passes.
bool VerifyDocSeal(int docCode, bool allowLegacy);
// Those of many documents that do not pass. It takes few statements, since a till may be far from its server.
QSet<int> FindChangedDocs(QList<int> docCodes);

enum class SealRule {
    Strict,       // the change is made only where VerifyDocSeal passes
    AllowLegacy,  // the same, and where there is no seal
    ChangeAnyway  // for what must be stored whatever the seal says, such as the tax authority's answer
};
// The one way to change sealed columns or lines of a stored document. In a transaction, it locks the header, verifies,
// runs the change and renews the seal. A broken seal stays broken, and what had none gets none. False when the
// document did not pass: then the change was not run, unless the rule is ChangeAnyway.
[[nodiscard]] bool ChangeSealedDoc(int docCode, SealRule rule, const std::function<void()> &change);

// The same for any text: only who has the key can make the seal, and it fits no other text.
QString SealOf(const QString &text);
bool IsSealOf(const QString &seal, const QString &text);

// Documents up to this one were issued before there were seals.
void SetLastUnsealedDoc(int docCode);
bool IsOlderThanSeals(int docCode);
// The documents that exist now may bear seals under keys that nobody has any more. On later ones such a seal is a
// broken one.
void AcceptLostSeals();
