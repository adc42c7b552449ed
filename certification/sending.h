#pragma once

// What the files for the tax authority and its web services have in common.

// LOG_ENV.LEV_TYPE_ID
enum class TSendLog { Documents = 0, Transports = 1, TransportFile = 2 };

// DOC_CAB_CLI.EST_ENV_DIR: null until a document is sent, above 0 the error of its last sending.
namespace SendState {
constexpr int Registered = 0;
constexpr int KnownAlready = -3;
constexpr int OnlyNoted = -100;  // a transport that had begun; it gets no code
}  // namespace SendState

// For BloquearComunicacao: whoever stores the codes of transport documents holds it.
inline constexpr char TransportSendingLock[] = "ComunicarDocumentosTransporteAT";
