/*
 * Plays the year day by day, under a clock that it sets itself. PlayYear draws operations from a
 * weighted deck and runs them on one TYearWork, whose dice, shop and count of refusals they share.
 * Each day the clock is set first, because BeginDay may register series by its date; subscriptions
 * are billed next, on the first of a month, and then the operations follow. The dice are seeded
 * once, so an extra draw anywhere shifts the later ones.
 */
#include "tests/year/yearwork.h"

#include <QRegularExpression>

bool TYearWork::Done(const TVerdict &refusal)
{
    // Figures become #, so that refusals differing only in numbers count as one: "Doc 2025/12
    // exceeds 3,50" is kept as "Doc # exceeds #".
    static const QRegularExpression figures("\\d[\\d/,.-]*");
    if (refusal)
        ++refusals[(refusal->text.isEmpty() ? clerk.lastTold : refusal->text).simplified().replace(figures, "#")];
    return !refusal;
}

int TYearWork::Recent(const char *table, const QString &condition, const TParams &params)
{
    // Hidden from the indexes, which would sort the whole year.
    const std::vector<TRow> rows = ReadRows(QString("SELECT FIRST 12 CODIGO_DOCUMENTO FROM %1 D WHERE (%2) IS TRUE"
                                                    " ORDER BY CODIGO_DOCUMENTO DESC")
                                                .arg(table, condition),
                                            params);
    return rows.empty() ? 0 : rows[size_t(dice.Between(0, int(rows.size()) - 1))].At(0).toInt();
}

bool PricesHaveVATOn(const QDate &day)
{
    constexpr int Year = TYearShop::Year;
    return (day >= QDate(Year, 4, 1) && day < QDate(Year, 8, 1)) || day >= QDate(Year, 11, 15);
}

// What changes in the course of the year, so that documents of one regime meet those of another.
static void BeginDay(const QDate &day)
{
    constexpr int Year = TYearShop::Year;
    // Differs from the day before only on 1 April, 1 August and 15 November. None of these is
    // tested below, so no branch hides another.
    if (const bool withVAT = PricesHaveVATOn(day); withVAT != PricesHaveVATOn(day.addDays(-1)))
        KeepPricesWithVAT(withVAT);
    else if (day == QDate(Year, 10, 1))
        AdoptCashVAT();
    else if (day == QDate(Year + 1, 1, 1))
        RegisterYearSeries(Year + 1);
}

TPlayedYear PlayYear(unsigned seed, int operations)
{
    TYearWork work{TDice(seed)};
    TPlayedYear played;
    const QList<TOperation> kinds = SalesOperations() + ReceiptOperations() + PurchaseOperations();
    QList<const TOperation *> deck;
    for (const TOperation &kind : kinds) {
        // Each kind goes in as often as its share, which makes an even draw a weighted one. The
        // deck points into kinds, so that list must stay unchanged.
        deck.insert(deck.end(), kind.share, &kind);
        played.done[kind.name] = 0;
    }

    const QDate first(TYearShop::Year, 1, 1);
    const qint64 days = first.daysTo(first.addYears(1)) + 1;
    // However short the year, its last day and the next have something of everything to tell.
    constexpr int LeastAtTheTurn = 30;
    constexpr int OpeningSeconds = 10 * 3600;
    for (int day = 0; day < days; ++day) {
        QDateTime now(first.addDays(day), {9, 0});
        SetServerClock([now] { return now; });
        BeginDay(now.date());
        if (now.date().day() == 1)
            played.done["subscription invoices"] += BillDueSubscriptions();
        // Subtracting rounded running totals makes the shares add up to operations exactly: 1000
        // over 366 days gives 2 on the first day and 5 - 2 = 3 on the second.
        const int share = int(operations * (day + 1) / days - operations * day / days);
        const int today = day >= days - 2 ? std::max(share, LeastAtTheTurn) : share;
        for (int done = 0; done < today;) {
            const TOperation &kind = *work.dice.OneOf(deck);
            if (!kind.run(work))
                continue;
            ++done;
            ++played.done[kind.name];
            // The steps together stay within the opening time, so the clock never passes 19:00:
            // with 30 operations each step is at most 1200 seconds.
            now = now.addSecs(work.dice.Between(0, OpeningSeconds / today));
            SetServerClock([now] { return now; });
        }
    }
    played.refusals = work.refusals;
    return played;
}
