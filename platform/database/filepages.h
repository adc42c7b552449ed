#pragma once

#include <QStringList>

// The pages of a database file of this computer, looked at without the engine: its own check does not tell all damage,
// and turns in a circle on some. Nobody may be connected to the file.
class TFilePages
{
public:
    explicit TFilePages(const QString &fileName) : m_fileName(fileName) {}

    // Whether there is a page that is wiped out, or holds what belongs elsewhere or what it held earlier, as a failing
    // disk leaves it. So little is read that every start can afford it: of a very large file, what there is time for.
    bool HasSpoiltPages() const;

    // What the engine would have to be told: its list of free pages is gone, or the first page has forgotten
    // transactions, whose numbers it would then give again.
    QStringList Damage() const;
    // Puts that right, and whatever else keeps the engine from repairing the file.
    void Mend() const;

private:
    QString m_fileName;
};
