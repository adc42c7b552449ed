/*
 * Sorts database errors by kind and counts the damage met in the business data. The count only
 * grows, so a TDamageWatch sees damage by comparing it with the count at its own start. TDamageIn
 * and TDamageAdvice replace a shared value and put the previous one back, so nested ones must end
 * in reverse order.
 */
#include "platform/database/damage.h"

#include "platform/database/databaseerror.h"

#include <utility>

static int findings = 0;
static TDamageIn::TData current = TDamageIn::Business;
static QString presentAdvice;

bool IsOfTheData(const EDatabaseError &error)
{
    using E = EDatabaseError;
    const E::Kind kind = error.GetKind();
    return kind == E::Damaged || kind == E::OtherVersion || kind == E::BadStatement || kind == E::Other;
}

bool IsRefusedByKeys(const EDatabaseError &error)
{
    return error.GetKind() == EDatabaseError::DuplicateKey || error.GetKind() == EDatabaseError::MissingValue;
}

bool IsUnfinished(const EDatabaseError &error)
{
    // The kind alone is not enough: InUse is also raised for a new database whose file exists
    // already.
    return error.GetKind() == EDatabaseError::InUse && error.Detail().contains("shutdown");
}

void NoteDamage()
{
    if (current == TDamageIn::Business)
        ++findings;
}

TDamageIn::TDamageIn(TData data) : m_outer(std::exchange(current, data)) {}

TDamageIn::~TDamageIn()
{
    current = m_outer;
}

TDamageWatch::TDamageWatch() : m_before(findings) {}

bool TDamageWatch::Seen() const
{
    return findings != m_before;
}

TDamageAdvice::TDamageAdvice(const QString &advice) : m_outer(std::exchange(presentAdvice, advice)) {}

TDamageAdvice::~TDamageAdvice()
{
    presentAdvice = m_outer;
}

QString TDamageAdvice::Present()
{
    return current == TDamageIn::Business ? presentAdvice : QString();
}
