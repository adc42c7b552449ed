#pragma once

#include "platform/database/databaseerror.h"

#include <QStringList>

// How UpdateChanged refuses a row in which somebody else changed the same columns, for callers that can name them.
class EColumnsChanged : public EDatabaseError
{
public:
    EColumnsChanged(const QString &text, const QStringList &columns)
        : EDatabaseError(RecordChanged, text), m_columns(columns)
    {
    }

    const QStringList &Columns() const { return m_columns; }

private:
    QStringList m_columns;
};
