#pragma once

#include <QStringList>

#include <map>
#include <vector>

// The last document of each series, by number and signature. It is kept under seal with the document's type, whose row
// every posting locks anyway. So nobody deletes it behind the program's back and has its number given out again.
// That row has to stay small, or each document would write another page. When it is full, all that it notes is put away
// into a setting, which the row names by its seal.

struct TSeriesEnd
{
    bool asLeft = false;
    qint64 issued = 0;         // the last number, where documents after the last one are gone; 0 when nobody knows
    bool knownChange = false;  // the last one was changed after its issue, and a supervisor has gone on with it
};

// Of one type, in all companies. Raises EDatabaseError where the seal key is missing.
class TLastDocs
{
public:
    explicit TLastDocs(int docType);
    // Whoever wants those of many types reads their column at once.
    TLastDocs(int docType, const QString &column);

    // Of the last document that is there, or the series' first number less one.
    TSeriesEnd Compare(int series, qint64 number, const QString &hash) const;
    void Note(int series, qint64 number, const QString &hash, bool knownChange = false);
    void Forget();
    void Store();

private:
    struct TDoc
    {
        qint64 number = 0;
        QString hash = {};
        bool knownChange = false;
    };
    using TDocs = std::map<std::pair<qint64, int>, TDoc>;  // by the first four digits of the number, and the series

    static TDocs Read(const QStringList &entries);
    static QStringList Entries(const TDocs &docs);
    const TDoc *Find(int series, qint64 number) const;
    QString Title() const;
    QString PutAwayName() const;
    void PutAway();

    int m_docType;
    bool m_genuine = true;
    TDocs m_recent;
    TDocs m_putAway;
    QString m_putAwaySeal;  // empty while there are none
};

struct TCutSeries
{
    int company = 0;
    int series = 0;
    int docType = 0;
    qint64 last = 0;       // that is there, or the first number less one
    qint64 issued = 0;     // 0 when nobody knows
    bool changed = false;  // nothing is missing, but the last one is not as it was issued
    int doc = 0;           // the key of the last one
};
// Of this year and the last. Losses that are known already, so that no number returns, are left out.
std::vector<TCutSeries> FindCutSeries();
// What is there holds from now on: for older data, after the seal key was lost, and once a loss is settled.
void AcceptLastDocs();
// Nobody has noted any in these data since they were converted, nor issued one, and this workstation has never met any:
// the key has come to it before it came to the one that converted them. Raises EDatabaseError.
bool AreLastDocsNew();
// For older data on a workstation that cannot seal yet: it remembers by itself, where nobody gets who only reaches the
// database, what they ended with. Once it has the key, that can be accepted if it is still so.
void RememberLastDocs();
bool AreLastDocsAsRemembered();
void ForgetRememberedLastDocs();
