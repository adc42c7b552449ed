#pragma once

#include "frame/ask.h"
#include "platform/network/transfer.h"

// Signing through the Multicert service, with the account of the current user. One workstation of a company signs at a
// time.

enum class TSignedKind { Pdf, Xml };

// Replaces the file by the signed one; after a refusal it is as it was. The service takes each reference once.
[[nodiscard]] TVerdict MulticertSignFile(const QString &fileName, TSignedKind kind, const QString &reference, TAsk &ask,
                                         const TTransferProgress &progress = {});

// The same with windows, for an exported PDF file.
bool SignPdf(const QString &fileName, const QString &reference, QString &error);
