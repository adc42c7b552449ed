#pragma once

#include "frame/data/rows.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QtEndian>

// Spoils the pages with a table's rows in the file of the business database, which is left disconnected. Without
// rubbish for the whole page, only the list of its rows.
inline void DamageTable(const QString &table, const QString &path, char rubbish = 0)
{
    const int id =
        ReadValue("SELECT RDB$RELATION_ID FROM RDB$RELATIONS WHERE RDB$RELATION_NAME = :NAME", {{"NAME", table}})
            .toInt();
    TDatabase::Main().Disconnect();
    constexpr int PageSize = 16384, DataPage = 5, TableOffset = 20, RowsOffset = 24;
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::ReadWrite));
    const QByteArray bytes = file.readAll();
    for (qsizetype page = 0; page < bytes.size(); page += PageSize) {
        if (bytes[page] == DataPage && qFromLittleEndian<quint16>(bytes.constData() + page + TableOffset) == id) {
            file.seek(rubbish ? page : page + RowsOffset);
            file.write(rubbish ? QByteArray(PageSize, rubbish) : QByteArray(40, 'U'));
        }
    }
}
