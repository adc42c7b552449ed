#include "platform/database/damage.h"

static int findings = 0;

void NoteDamage()
{
    ++findings;
}

TDamageWatch::TDamageWatch() : m_before(findings) {}

bool TDamageWatch::Seen() const
{
    return findings != m_before;
}
