#pragma once

// The engine, or a check of the program's, has found data damaged.
void NoteDamage();

// Whether that has happened while the object lives, also where the error was dealt with on the spot.
class TDamageWatch
{
public:
    TDamageWatch();
    bool Seen() const;

private:
    int m_before;
};
