/*
 * Builds the function that signs an exported PDF file, or an empty one when no signing link is
 * set, which PrintIssuedDoc takes as nothing to offer.
 */
#include "documents/print/pdfsigning.h"

#include "frame/links.h"

TSignFnc DocumEvSign(const TClientDoc &doc)
{
    if (!Links().signPdf)
        return {};
    return [name = QString("PDF-%1 %2-").arg(doc.type).arg(doc.issue.number)](const QString &fileName, QString &error) {
        error.clear();
        try {
            // The service refuses a reference that it has seen before.
            return Links().signPdf(fileName, name + QString::number(TDatabase::Main().NextValue("GEN_MULTICERT_ID")),
                                   error);
        } catch (const std::exception &failure) {
            qWarning("Signing: %s", failure.what());
            // A message that the service has already set is kept; this one only fills the gap.
            if (error.isEmpty())
                error = "Ocorreu um erro ao assinar o documento.";
            return false;
        }
    };
}
