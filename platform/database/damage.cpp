#include "platform/database/damage.h"

#include <utility>

static int findings = 0;
static TDamageIn::TData current = TDamageIn::Business;
static QString presentAdvice;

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
