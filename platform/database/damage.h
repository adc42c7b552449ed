#pragma once

#include <QString>

class EDatabaseError;

// The engine was reached and let the user in: what is wrong is the file or what stands in it. A database that is gone,
// in use or out of reach says nothing of its data.
bool IsOfTheData(const EDatabaseError &error);
// Rows that their own keys should have kept out: repeated or incomplete ones.
bool IsRefusedByKeys(const EDatabaseError &error);
// A server's copy of a database that was never finished, which the engine takes for one that is shut down.
bool IsUnfinished(const EDatabaseError &error);

// The engine, or a check of the program's, has found data damaged.
void NoteDamage();

// While it lives, the engine works on this or on other data than the business's: a log, a copy, what a run that was cut
// off has left. Damage in those does not count.
class TDamageIn
{
public:
    enum TData { Business, Others };
    explicit TDamageIn(TData data);
    ~TDamageIn();
    TDamageIn(const TDamageIn &) = delete;
    TDamageIn &operator=(const TDamageIn &) = delete;

private:
    TData m_outer;
};

// Whether the business's data have been found damaged while the object lives, also where the error was dealt with on
// the spot.
class TDamageWatch
{
public:
    TDamageWatch();
    bool Seen() const;

private:
    int m_before;
};

// What the user can do about damage in the business's data, while there is a window to do it in. The text of every such
// error ends with it, wherever that is shown.
class TDamageAdvice
{
public:
    explicit TDamageAdvice(const QString &advice);
    ~TDamageAdvice();
    TDamageAdvice(const TDamageAdvice &) = delete;
    TDamageAdvice &operator=(const TDamageAdvice &) = delete;

    static QString Present();

private:
    QString m_outer;
};
