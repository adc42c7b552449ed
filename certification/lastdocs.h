#pragma once

#include <QString>

#include <map>
#include <vector>

// The last document of each series, by number and signature. It is kept under seal with the document's type, whose row
// every posting locks anyway. So nobody deletes it behind the program's back and has its number given out again.

enum class TSeriesEnd {
    AsLeft,
    Cut,     // documents after the last one are gone
    Unknown  // the last one, or what is known of it, was changed
};

// Of one type, in all companies. Raises EDatabaseError where the seal key is missing.
class TLastDocs
{
public:
    explicit TLastDocs(int docType);

    // Of the last document that is there, or the series' first number less one.
    TSeriesEnd Compare(int series, qint64 number, const QString &hash) const;
    // In the series and year of the number; 0 when nothing is known.
    qint64 LastIssued(int series, qint64 number) const;
    void Note(int series, qint64 number, const QString &hash);
    void Forget();
    void Store() const;

private:
    struct TDoc
    {
        qint64 number = 0;
        QString hash = {};
    };
    QString Text() const;

    int m_docType;
    bool m_genuine = true;
    // By the first four digits of the numbers, then by series: the oldest come first.
    std::map<std::pair<qint64, int>, TDoc> m_docs;
};

struct TCutSeries
{
    int company = 0;
    int series = 0;
    int docType = 0;
    qint64 last = 0;    // that is there, or the first number less one
    qint64 issued = 0;  // 0 when nobody knows
};
// Of this year and the last. Losses that are known already, so that no number returns, are left out.
std::vector<TCutSeries> FindCutSeries();
// What is there holds from now on: for older data, after the seal key was lost, and once a loss is settled.
void AcceptLastDocs();
