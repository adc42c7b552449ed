/*
 * Builds the text that stands for a document in its signature chain, signs such texts and tells
 * which document types are signed.
 */
#include "certification/signature.h"

#include "certification/keys.h"
#include "certification/text.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "platform/text/text1252.h"

QString SignDocHash(const QString &text)
{
    return QString::fromLatin1(SigningKey().Sign(ToAnsi(text)).toBase64());
}

bool IsSignedDocType(int docType)
{
    using namespace ClientType;
    const auto type = TClientType(docType);
    return IsInvoicingDoc(type) || IsTransportDoc(type)
           || IsOneOf(type, {Quote, ProForma, InternalOut, InternalIn, Order});
}

QString SignatureText(const TSignedValues &doc)
{
    const QString day = doc.issueDate.toString("yyyy-MM-dd");
    // Order and separators are part of what is signed. Without a registration time, 4 March 2025
    // begins "2025-03-04;2025-03-04T00:00:00;". With an empty previous hash the text ends in ";".
    return QStringList{day,
                       doc.registered.isValid() ? doc.registered.toString("yyyy-MM-ddTHH:mm:ss") : day + "T00:00:00",
                       QString::number(doc.docType) + ' ' + FormatDocNumber(doc.number), FormatFloatDot(doc.total, 2),
                       doc.previousHash}
        .join(';');
}
