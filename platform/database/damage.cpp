#include "platform/database/damage.h"

#include <utility>

static int findings = 0;
static TDamageIn::TData current = TDamageIn::Business;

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
