#pragma once

#include <QString>

// What the files for the tax authority and its web services have in common.

// LOG_ENV.LEV_TYPE_ID
enum class TSendLog { Documents = 0, Transports = 1, TransportFile = 2 };
QString SendLogTitle(TSendLog log);

// DOC_CAB_CLI.EST_ENV_DIR: null until a document is sent, above 0 the error of its last sending.
namespace SendState {
constexpr int Registered = 0;
constexpr int NeverAccepted = -2;
constexpr int KnownAlready = -3;
constexpr int RegisteredBefore = -10;
constexpr int OnlyNoted = -100;   // a transport that had begun; it gets no code
constexpr int CallFailed = 1007;  // the program's own: no answer came
}  // namespace SendState
// The tax authority has the document: by this answer, or by an earlier one.
bool IsRegistered(int sendState);
// No registration was confirmed, and yet the tax authority may have the document.
bool MayHaveArrived(int sendState);

// The transports that it has to know of, as conditions on a header D: those since the law asks for them, with neither
// the client nor any of the addresses abroad.
inline constexpr char SinceTheLaw[] = " AND D.DATA_EMISSAO >= '2013-07-01'";
QString AtHomeCondition();

// For BloquearComunicacao: whoever stores the codes of transport documents holds it.
inline constexpr char TransportSendingLock[] = "ComunicarDocumentosTransporteAT";
