#pragma once

#include <QByteArray>

struct TClientDoc;

// Also the SOAP action of the service.
inline constexpr char TransportSpace[] = "https://servicos.portaldasfinancas.gov.pt/sgdtws/documentosTransporte/";

// The request that announces a transport, or its cancellation.
QByteArray CorpoDocumentoTransporte(const TClientDoc &guide);
