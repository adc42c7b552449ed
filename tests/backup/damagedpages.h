#pragma once

#include "frame/data/rows.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QtEndian>

inline constexpr int PageSize = 4096;

enum class TPageKind { Rows = 5, Index = 7 };

// Spoils the pages of a table in the file of the business database, which is left disconnected; of several, only the
// last ones. Without rubbish for the whole page, only the list of its rows. Where only its last bytes get the rubbish,
// that lies in the first rows.
inline void DamageTable(const QString &table, const QString &path, std::optional<char> rubbish = {},
                        TPageKind kind = TPageKind::Rows, int pages = INT_MAX, int lastBytes = PageSize)
{
    const int id =
        ReadValue("SELECT RDB$RELATION_ID FROM RDB$RELATIONS WHERE RDB$RELATION_NAME = :NAME", {{"NAME", table}})
            .toInt();
    TDatabase::Main().Disconnect();
    constexpr int CountOffset = 22, RowsOffset = 24;
    const int tableOffset = kind == TPageKind::Rows ? 20 : 28;
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::ReadWrite));
    const QByteArray bytes = file.readAll();
    const auto word = [&bytes](qsizetype at) { return qFromLittleEndian<quint16>(bytes.constData() + at); };
    for (qsizetype page = bytes.size() - PageSize; page > 0 && pages > 0; page -= PageSize) {
        if (bytes[page] == char(kind) && word(page + tableOffset) == id
            && (kind == TPageKind::Index || word(page + CountOffset) > 0)) {
            file.seek(rubbish ? page + PageSize - lastBytes : page + RowsOffset);
            file.write(rubbish ? QByteArray(lastBytes, *rubbish) : QByteArray(40, 'U'));
            --pages;
        }
    }
}

inline int TableId(const QString &table)
{
    return ReadValue("SELECT RDB$RELATION_ID FROM RDB$RELATIONS WHERE RDB$RELATION_NAME = :NAME", {{"NAME", table}})
        .toInt();
}

// The pages with a table's rows, in the order of the file, while nobody is connected to it.
class TDatabasePages
{
public:
    TDatabasePages(const QString &path, int table) : m_file(path)
    {
        EXPECT_TRUE(m_file.open(QFile::ReadWrite));
        const QByteArray bytes = m_file.readAll();
        for (qsizetype page = PageSize; page < bytes.size(); page += PageSize) {
            if (bytes[page] == char(TPageKind::Rows)
                && qFromLittleEndian<quint16>(bytes.constData() + page + 20) == table)
                m_places << page;
        }
    }
    qsizetype Count() const { return m_places.size(); }
    QByteArray Read(qsizetype page)
    {
        m_file.seek(m_places.at(page));
        return m_file.read(PageSize);
    }
    void Write(qsizetype page, const QByteArray &content)
    {
        m_file.seek(m_places.at(page));
        m_file.write(content);
    }

private:
    QFile m_file;
    QList<qsizetype> m_places;
};

// Of the system's list of columns. With the one by names damaged the engine still reads, but does not survive the walk
// through all tables; with the one by tables it does not survive the first statement.
enum class TSystemIndex { ByTable = 1, ByName = 2 };
inline void DamageSystemIndex(const QString &path, TSystemIndex index = TSystemIndex::ByName)
{
    constexpr int ColumnsOfTables = 5;
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::ReadWrite));
    const QByteArray bytes = file.readAll();
    for (qsizetype page = PageSize; page < bytes.size(); page += PageSize) {
        if (bytes[page] == char(TPageKind::Index)
            && qFromLittleEndian<quint16>(bytes.constData() + page + 28) == ColumnsOfTables
            && bytes[page + 32] == char(index) && bytes[page + 33] == 0) {
            file.seek(page + 100);
            file.write(QByteArray(1000, '\xFF'));
        }
    }
}
