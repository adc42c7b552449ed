#pragma once

#include <QDate>
#include <QString>

#include <optional>

class ISeriesRegistrar;
struct TSeriesToRegister;

// Billing series and their registrations at the tax authority, which give documents their ATCUD.

bool ATCUDInForce(const QDate &date);
bool DocTypeNeedsATCUD(int docType, const QDate &date);

// A condition on DOC_SERIES, in parentheses, that keeps the series in which documents of the type may be issued: those
// registered for the year of the date, or also for the year before.
QString RegisteredSeriesFilter(int docType, bool allowPrevYear, const QDate &issueDate);

struct TSeriesRegistration
{
    int id = 0;            // SERIES_VAL.SRSV_ID; 0 when none is needed
    QString code = {};     // given by the tax authority
    QString problem = {};  // why nothing can be issued; empty when all is well
};
TSeriesRegistration FindSeriesRegistration(int docType, int seriesId, const QDate &date);

// From the number as it is displayed; "0" without a registration.
QString BuildATCUD(const TSeriesRegistration &registration, const QString &numberText);

// The company lets the program register its series at the tax authority.
bool IsSeriesRegistrationOnline();

QString SeriesTypeName(int docType);

// Why the series cannot take the document type in that year; empty when it can. The tax authority knows some types by
// the same letters, receipts and compensations for one: a validation code for both would give two documents one ATCUD.
QString RefuseTypeInSeries(int docType, int seriesId, int year);

// What the tax authority is to know of the series; nothing for types that need no ATCUD.
std::optional<TSeriesToRegister> SeriesToRegister(int docType, int seriesId, int year);

// Registers the series for a document type and year and notes the answer, in place of a registration by another
// program. Answers why not, or an empty text. Whoever calls it holds BloquearComunicacao(SeriesLock).
QString RegisterSeries(ISeriesRegistrar &registrar, int seriesId, int docType, int year);
inline constexpr char SeriesLock[] = "RegistoSeriesAT";

// A company without any series gets the normal one.
void EnsureDefaultSeries();

// DOC_SERIES.SRS_ACTIVO. A series is suspended while a loss of documents waits for a supervisor's decision.
namespace SeriesState {
inline constexpr char Active[] = "S";
inline constexpr char Inactive[] = "N";
inline constexpr char Suspended[] = "P";
}  // namespace SeriesState
// Which of the current company's series are suspended, why, and who can settle it; empty when there are none.
QString SuspendedSeriesText();
// Whether the current company has any.
bool HasSuspendedSeries();
