#include "platform/database/filepages.h"

#include "platform/database/databaseerror.h"
#include "platform/files/outputfile.h"

#include <QDeadlineTimer>
#include <QFile>
#include <QMap>
#include <QSet>
#include <QtEndian>

#include <unistd.h>

namespace {

// Where the engine writes what, in version 12 of its files. The numbers are little-endian.
constexpr int FileVersion = 12;
constexpr int PageSizeAt = 16, FileVersionAt = 18, NewestTransactionAt = 36, DatabaseFlagsAt = 42;  // the first page
constexpr int PageFlagsAt = 1, PageNumberAt = 12, HeadSize = 32;                                    // every page
constexpr int NextPageAt = 16, StatesAt = 20;                                                       // transactions
constexpr int ListLengthAt = 24, ListAt = 32;                                                       // a table's pages
constexpr int UsedAt = 24, FreePagesAt = 28;                                                        // free pages
constexpr int SmallestPage = 4096;
enum PageType : char { Unused = 0, FreePages = 2, Transactions = 3, PageList = 4, Generators = 9, Changes = 10 };

quint32 Number(const QByteArray &page, qsizetype at)
{
    return qFromLittleEndian<quint32>(page.constData() + at);
}

class TPageReader
{
public:
    TPageReader(const QString &fileName, QFile::OpenMode mode) : m_file(fileName)
    {
        if (!m_file.open(mode | QFile::ExistingOnly | QFile::Unbuffered))
            return;
        const QByteArray first = m_file.read(HeadSize);
        if (first.size() < HeadSize
            || (qFromLittleEndian<quint16>(first.constData() + FileVersionAt) & 0x7FFF) != FileVersion)
            return;
        pageSize = qFromLittleEndian<quint16>(first.constData() + PageSizeAt);
        if (pageSize < SmallestPage)
            pageSize = 0;
    }

    quint32 Count() const { return pageSize > 0 ? quint32(m_file.size() / pageSize) : 0; }
    // One call of the system: a start reads hundreds of thousands.
    QByteArray Read(quint32 page, qint64 length, qint64 at = 0)
    {
        QByteArray bytes(length, Qt::Uninitialized);
        bytes.truncate(
            std::max<qsizetype>(0, pread(m_file.handle(), bytes.data(), size_t(length), page * pageSize + at)));
        return bytes;
    }
    void Write(quint32 page, const QByteArray &bytes, qint64 at = 0)
    {
        if (!m_file.seek(page * pageSize + at) || m_file.write(bytes) != bytes.size())
            throw EDatabaseError(EDatabaseError::NoPermission, SaveFailure(m_file.fileName(), errno));
    }

    qint64 pageSize = 0;  // 0 for what is no such file

private:
    QFile m_file;
};

struct THeads
{
    bool spoilt = false;
    QMap<quint32, quint32> transactions;  // each page with their states, and the one that continues it
};

// Every page that was ever written bears its own number, and the lists of a table's pages name none that was not.
THeads ReadHeads(TPageReader &file, const QDeadlineTimer &patience)
{
    THeads heads;
    QSet<quint32> empty;
    std::vector<quint32> listed;
    QSet<char> types;
    const quint32 count = file.Count();
    quint32 page = 1;
    for (; page < count && !patience.hasExpired(); ++page) {
        const QByteArray head = file.Read(page, HeadSize);
        if (head.size() < HeadSize)
            break;
        if (head.count('\0') == HeadSize) {
            empty << page;
            continue;
        }
        types << head[0];
        if (Number(head, PageNumberAt) != page)
            heads.spoilt = true;
        else if (head[0] == Transactions)
            heads.transactions[page] = Number(head, NextPageAt);
        if (head[0] != PageList)
            continue;
        const QByteArray list =
            file.Read(page, 4 * qFromLittleEndian<quint16>(head.constData() + ListLengthAt), ListAt);
        for (qsizetype at = 0; at + 4 <= list.size(); at += 4)
            listed.push_back(Number(list, at));
    }
    heads.spoilt |= std::ranges::any_of(listed, [&empty](quint32 one) { return empty.contains(one); });
    // Of these a small file has one each, which no list names.
    heads.spoilt |= page == count && !types.contains({FreePages, Transactions, Generators, Changes});
    return heads;
}

// The newest transaction that has ended, by the pages with their states; 0 where those do not make up one list.
qint64 NewestEnded(TPageReader &file, const THeads &heads)
{
    QList<quint32> first = heads.transactions.keys();
    for (const quint32 next : heads.transactions)
        first.removeOne(next);
    if (first.size() != 1)
        return 0;
    const qint64 bytes = file.pageSize - StatesAt;
    qint64 newest = 0, before = 0;
    quint32 page = first.first();
    // Damage can close it to a circle.
    for (qsizetype left = heads.transactions.size(); left > 0 && heads.transactions.contains(page); --left) {
        const QByteArray states = file.Read(page, bytes, StatesAt);
        qsizetype at = states.size() - 1;
        while (at >= 0 && states[at] == 0)
            --at;
        // Two bits each, the lowest first.
        for (int i = 0; at >= 0 && i < 4; ++i) {
            if ((states[at] >> (2 * i)) & 3)
                newest = before + 4 * at + i;
        }
        before += 4 * bytes;
        page = heads.transactions[page];
    }
    return newest;
}

// The engine writes the first page before any transaction with a later number can end, so it is never behind by itself.
// The other way round nothing is wrong: readers that were killed leave no state.
qint64 ForgottenTransactions(TPageReader &file, const THeads &heads)
{
    const qint64 ended = NewestEnded(file, heads);
    return std::max<qint64>(0, ended - Number(file.Read(0, HeadSize * 2), NewestTransactionAt));
}

quint32 PagesInAList(const TPageReader &file)
{
    return quint32(8 * (file.pageSize - FreePagesAt));
}

// The first lies behind the first page, each other one before the pages that it tells of.
quint32 PlaceOfList(quint32 firstPage)
{
    return firstPage == 0 ? 1 : firstPage - 1;
}

// The first pages of those lists of free pages that are gone. The last comes first: the one before tells of its place.
QList<quint32> LostListsOfFreePages(TPageReader &file)
{
    QList<quint32> lost;
    for (quint32 first = 0; first < file.Count(); first += PagesInAList(file)) {
        if (file.Read(first, 1) != QByteArray(1, Unused)
            && file.Read(PlaceOfList(first), 1) != QByteArray(1, FreePages))
            lost.prepend(first);
    }
    return lost;
}

// Takes every page that was ever used as still in use. The engine's repair then finds those that are not.
void RebuildListOfFreePages(TPageReader &file, quint32 first)
{
    QByteArray list(file.pageSize, '\xFF');
    list.replace(0, FreePagesAt, QByteArray(FreePagesAt, '\0'));
    list[0] = FreePages;
    qToLittleEndian(PlaceOfList(first), list.data() + PageNumberAt);
    const quint32 count = std::min(file.Count() - first, PagesInAList(file));
    quint32 used = 0;
    for (quint32 page = 0; page < count; ++page) {
        if (first + page != PlaceOfList(first) && file.Read(first + page, 1) == QByteArray(1, Unused))
            continue;
        char &byte = list.data()[FreePagesAt + page / 8];
        byte = char(byte & ~(1 << (page % 8)));
        used = page + 1;
    }
    qToLittleEndian(used, list.data() + UsedAt);
    file.Write(PlaceOfList(first), list);
}

// The engine's repair stops at a page of rubbish that claims to be enciphered. Without the claim it drops the page.
void ClearFalseCipherMarks(TPageReader &file)
{
    constexpr int EncipheredOrBecomingSo = 0x44, EncipheredPage = 0x80;
    if (file.Read(0, 1, DatabaseFlagsAt).front() & EncipheredOrBecomingSo)
        return;
    const quint32 count = file.Count();
    for (quint32 page = 1; page < count; ++page) {
        const QByteArray flags = file.Read(page, 1, PageFlagsAt);
        if (!flags.isEmpty() && (flags[0] & EncipheredPage))
            file.Write(page, QByteArray(1, char(flags[0] & ~EncipheredPage)), PageFlagsAt);
    }
}

}  // namespace

bool TFilePages::HasSpoiltPages() const
{
    TPageReader file(m_fileName, QFile::ReadOnly);
    if (file.Count() == 0)
        return false;
    const THeads heads = ReadHeads(file, QDeadlineTimer(500));
    return heads.spoilt || !LostListsOfFreePages(file).isEmpty() || ForgottenTransactions(file, heads) > 0;
}

QStringList TFilePages::Damage() const
{
    TPageReader file(m_fileName, QFile::ReadOnly);
    if (file.Count() == 0)
        return {};
    if (const qsizetype lost = LostListsOfFreePages(file).size(); lost > 0)
        return {"Erros em páginas da base de dados: " + QString::number(lost)};
    const qint64 forgotten = ForgottenTransactions(file, ReadHeads(file, QDeadlineTimer(QDeadlineTimer::Forever)));
    return forgotten > 0 ? QStringList{"Erros em transações: " + QString::number(forgotten)} : QStringList();
}

void TFilePages::Mend() const
{
    TPageReader file(m_fileName, QFile::ReadWrite);
    if (file.Count() == 0)
        return;
    ClearFalseCipherMarks(file);
    for (const quint32 first : LostListsOfFreePages(file))
        RebuildListOfFreePages(file, first);
    const THeads heads = ReadHeads(file, QDeadlineTimer(QDeadlineTimer::Forever));
    if (ForgottenTransactions(file, heads) > 0) {
        QByteArray newest(4, '\0');
        qToLittleEndian(quint32(NewestEnded(file, heads)), newest.data());
        file.Write(0, newest, NewestTransactionAt);
    }
}
