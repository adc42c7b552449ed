#pragma once

#include <QString>

// An issued invoice, simplified invoice, debit or credit note as an electronic invoice: UBL 2.1 by CIUS-PT, the
// Portuguese profile of EN 16931.

// Some buyers take fewer decimals in the lines.
enum class TCIUSFormat { Default, Sonae };

// As much as the profile takes of a public buyer's commitment number.
constexpr int CIUSCommitmentLength = 50;
// An embedded file has to be smaller.
constexpr int CIUSAttachmentKB = 5000;
bool IsTooLargeToEmbed(const QString &pdfFile);

struct TCIUSOptions
{
    TCIUSFormat format = TCIUSFormat::Default;
    QString pdfFile = {};  // the printed document, to be embedded; left out when it is missing, empty or too large
    QString pdfDisplayName = {};
};

// Why the document cannot be written; empty when it can.
QString ValidateDoc(int docCode);
// In UTF-8, of a document that has passed ValidateDoc.
QByteArray BuildCIUSPT(int docCode, const TCIUSOptions &options = {});
// False when the document does not pass. Raises EOutputError.
bool ExportCIUSPT(int docCode, const TCIUSOptions &options, const QString &xmlFile);
