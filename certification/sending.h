#pragma once

#include "certification/atanswers.h"

#include <QDate>

#include <optional>

// What the files for the tax authority and its web services have in common.

// LOG_ENV.LEV_TYPE_ID
enum class TSendLog { Documents = 0, Transports = 1, TransportFile = 2 };
QString SendLogTitle(TSendLog log);

// DOC_CAB_CLI.EST_ENV_DIR: null until a document is sent, then the number of the last answer. These are the ones that
// the program stores by itself.
namespace SendState {
constexpr int Registered = 0;
constexpr int OnlyNoted = -100;   // a transport that had begun; it gets no code
constexpr int CallFailed = 1007;  // no answer came
}  // namespace SendState

// What came of a document's last sending, which was part of this run (LOG_ENV_DIR).
TATOutcome OutcomeInRun(TClientType type, const QDate &issueDate, int sendState, int run);
// The same as a condition on a header D, for outcomes that NumbersOf knows.
QString SendingEndedIn(TATOutcomes outcomes);
// It has a document of this number that counts. Without an outcome, nothing was sent.
bool IsHeld(std::optional<TATOutcome> outcome);
// No registration was confirmed, and yet it may have the document.
bool MayHaveArrived(std::optional<TATOutcome> outcome);

// The transports that it has to know of, as conditions on a header D: those since the law asks for them, with neither
// the client nor any of the addresses abroad.
inline constexpr char SinceTheLaw[] = " AND D.DATA_EMISSAO >= '2013-07-01'";
QString AtHomeCondition();

// For BloquearComunicacao: whoever stores the codes of transport documents holds it.
inline constexpr char TransportSendingLock[] = "ComunicarDocumentosTransporteAT";
