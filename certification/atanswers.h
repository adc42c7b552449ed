#pragma once

#include "frame/company/doctypes.h"

#include <QString>

#include <vector>

// What the answers of the tax authority's web services mean. Their numbers are stored as they came, and each operation
// has its own: whoever judges one asks for its outcome.

enum class TATOperation {
    RegisterInvoice,
    RegisterWork,
    RegisterPayment,
    SendTransport,
    RegisterSeries,
    OldInvoice  // to the service that was closed when 2023 began; its answers are only stored
};
// By which a document is communicated.
TATOperation ATOperationOf(TClientType type);

enum class TATOutcome {
    Registered,
    OnlyNoted,         // a transport that had begun; it gets no code
    RegisteredBefore,  // it has just that document
    HeldOtherwise,     // it has the document, but maybe with other values: only its portal tells
    CancelledBefore,   // it has the guide, as a cancelled one
    Refused,           // for good
    Mendable,          // refused until something is mended
    Later,             // refused until some time has passed
    Unknown,           // no answer, or the service failed: it may have the document all the same
    // It refuses the login, or whatever comes from this program or user. Until that is mended, every call fails.
    LoginRefused,  // for one of the next three reasons: it does not say which
    UserRefused,
    ProfileRefused,
    ClockRefused,
    CertificateRefused,
    ProgramRefused
};
using TATOutcomes = std::initializer_list<TATOutcome>;

// The text tells logins apart for which the services' manuals disagree about the number.
TATOutcome OutcomeOf(TATOperation operation, int number, const QString &text = {});
// The numbers of these outcomes. Not for Mendable and Unknown, which also stand for numbers that are in no list.
std::vector<int> NumbersOf(TATOperation operation, TATOutcomes outcomes);

// Nothing but the portal or another document can change it.
inline constexpr TATOutcomes LastWords{TATOutcome::Registered,       TATOutcome::OnlyNoted,
                                       TATOutcome::RegisteredBefore, TATOutcome::HeldOtherwise,
                                       TATOutcome::CancelledBefore,  TATOutcome::Refused};
constexpr bool IsOneOf(TATOutcome outcome, TATOutcomes outcomes)
{
    return std::ranges::find(outcomes, outcome) != outcomes.end();
}

bool StopsEveryCall(TATOutcome outcome);
// What the user can do about such a refusal; the authority's own words follow.
QString AccessAdvice(TATOperation operation, TATOutcome outcome, const QString &message);

// How a service turns a whole call down, instead of answering it.
struct TATFault
{
    QString code = {};
    QString text = {};
    int loginError = 0;    // of the authentication service; 0 when it gave none
    bool ofLogin = false;  // the authentication service speaks, if only to say that it failed

    // The login was used before: a new one will do.
    bool IsRepeatedKey() const;
};
TATOutcome OutcomeOf(TATOperation operation, const TATFault &fault);
