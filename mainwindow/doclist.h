#pragma once

#include "mainwindow/docbar.h"
#include "screens/list/grlconsulta.h"

#include <QDate>
#include <QSet>

// What the document list shows: one kind of document, narrowed by what the user chose.
struct TDocListFilter
{
    const TDocKind *kind = nullptr;
    int company = 0;
    int state = 0;  // ESTADOS.CODIGO_ESTADO; 0 = every state
    QDate from = {};
    QDate to = {};
    QString text = {};  // words of a name, reference or state, a tax or document number, an amount, a day
    TCondition condition = {};

    bool Narrows() const { return state != 0 || from.isValid() || !text.isEmpty() || !condition.IsEmpty(); }
};

// What the user reads of a document, and may state conditions for.
QList<TConditionField> DocColumns(const TDocKind &kind);

// The rows of the list, newest first.
TCondition DocListStatement(const TDocListFilter &filter);
TCondition DocListStatement(const TDocKind &kind, const QSet<int> &codes);

// Years of documents take longer to search and to add than a user waits. This goes through them by the month, from the
// newest, and what it has found can be shown in between. A number or a tax number is looked up before the first step.
class TDocScan
{
public:
    explicit TDocScan(const TDocListFilter &filter = {});

    // False when nothing was left.
    bool Step();

    qint64 Count() const { return m_count; }
    qint64 Cancelled() const { return m_cancelled; }
    // Of those that were not cancelled.
    double Sum() const { return m_sum; }
    // The documents that a search has found so far. Nothing without a search text, or when they are so many that the
    // list's own statement soon meets a screenful.
    const std::optional<QSet<int>> &Codes() const { return m_codes; }

private:
    TDocListFilter m_rest;
    qint64 m_count = 0;
    qint64 m_cancelled = 0;
    double m_sum = 0;
    std::optional<QSet<int>> m_codes;
};
