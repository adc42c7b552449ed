#pragma once

#include "frame/ask.h"
#include "frame/company/doctypes.h"

#include <QDate>

#include <vector>

// In which billing series a new sale or receipt is issued, and what has to be true of that series.

struct TSeries
{
    int id = 0;
    QString code = {};  // two digits of the document's number
    int kind = SeriesKind::Normal;
    QString text = {};  // as a list shows it: "N01-Normal"

    bool IsCopy() const { return IsCopySeries(kind); }
    // Copies a handwritten document, which has a series of its own.
    bool IsManual() const { return kind == SeriesKind::ManualCopy || kind == SeriesKind::ManualCashVATCopy; }
};

// Where the user finds them.
inline constexpr char SeriesMenu[] = "\"Diversos\\Configurações diversas\\Séries de faturação\"";

struct TSeriesChoice
{
    static constexpr int ManualSize = 15;  // of the series and of the number of a handwritten document
    static constexpr int CopiedNumberSize = 11;

    std::vector<TSeries> offered = {};
    int chosenId = 0;  // 0 = none
    // What a document in a series of copies reproduces, as it was typed.
    QString copiedSeries = {};
    QString copiedNumber = {};

    // Null when none of the offered ones is chosen.
    const TSeries *Chosen() const;
};

struct TSeriesUse
{
    TClientType type = ClientType::None;
    QDate today;
    bool recovery = false;      // only series of copies
    bool subscription = false;  // for a template
    // For a note on an invoice that was issued under cash VAT, which the company may have left since.
    bool ofCashVAT = false;
};

inline const QDate CashVATBegins(2013, 10, 1);
// The company pays its VAT when its clients pay.
bool UsesCashVAT(const QDate &today);

// The series that suit, with one proposed: the stored one if there is one, else that of the latest such document.
TSeriesChoice LoadActiveSeries(const TSeriesUse &use, TAsk &ask, int storedId = 0);
// In January, last year's series are offered too. By internet they are renewed at issue; otherwise the user has to
// fetch a code for them first.
bool LacksThisYearsCode(int seriesId, TClientType type, const QDate &today);
// Chooses a series of the same kind that has its code in place of one that lacks it.
void PreferThisYearsCode(TSeriesChoice &choice, TClientType type, const QDate &today);
// The same in no series' favour.
std::vector<TSeries> ActiveSeries(const TSeriesUse &use);
// For a receipt, compensation or RIC rectification of this regime. Last year's registration counts only where the user
// can be asked to renew it.
std::vector<TSeries> ReceiptSeries(const TSeriesUse &use, bool cashVAT, bool allowPrevYear);
// Of the user's latest receipt or compensation of this regime; 0 when there is none.
int LatestReceiptSeries(bool cashVAT);

// "2601nnnnnn": what is known of a number before it is given. Without a series, "2026nnnnnn".
QString NumberPlaceholder(const TSeries *series, const QDate &workDay);

// Nothing is issued in any series without a valid tax number of the company.
TVerdict CheckIssuer();
TVerdict CheckSeriesChosen(const TSeriesChoice &choice, TClientType type, const QDate &today);
// Asks whether it is, where such documents of a later year exist: a clock that an empty battery has put years back
// would begin numbers anew. A yes holds for that day.
TVerdict ConfirmToday(TClientType type, const QDate &today, TAsk &ask);
// May offer to register last year's series for this one.
TVerdict CheckSeriesRegistration(TClientType type, int seriesId, const QDate &today);

// These three are asked before a posting and again inside it.

// Tidies the typed series and number, and refuses those that are incomplete or that another document has copied.
TVerdict CheckCopiedNumber(TSeriesChoice &choice, TClientType type, const QDate &issueDate);
// What StampDoc is told of the copied document, like "FTM A/123"; empty in other series.
QString CopiedReference(const TSeriesChoice &choice, TClientType type, const QDate &issueDate);
// Within a year, a series never goes back in time. Null for a type without series.
TVerdict CheckLastIssueDate(TClientType type, const TSeries *series, const QDate &issueDate);
