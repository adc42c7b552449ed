/*
 * Covers the steps around the writing of a tax file: the check of the company's tax number, the
 * choice of the path, and the announcement once the file is there. None of them writes the file,
 * and the only state kept between exports is the last folder, an application property shared by
 * everybody.
 */
#include "taxfiles/filedelivery.h"

#include "documents/print/printchecks.h"
#include "frame/data/appprops.h"
#include "frame/dialogs/filechooser.h"
#include "frame/dialogs/showaddress.h"
#include "frame/forms/grlmessage.h"
#include "masterdata/weblinks.h"
#include "platform/system/shell.h"

#include <QDir>
#include <QStandardPaths>

static const char *const FolderProp = "SAFT_EXP2DIR";

bool HasTaxNumberForFiles(TAsk &ask)
{
    if (!IsIssuerTaxNumberValid())
        ask.Tell("Indicar o \"NIF\" da empresa e voltar a exportar.");
    // Checked anew after the message, so the answer is what holds by then.
    return IsIssuerTaxNumberValid();
}

QString ChooseTaxFilePath(const QString &fileName, QWidget *owner)
{
    // Another workstation may have stored one that is not here.
    const QString last = GetAppProp(FolderProp, AppPropOwner::Everybody).prop1;
    const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    // Falls back from the stored folder to the documents folder, and from there to the home
    // folder, taking the first that exists.
    const QString start = QFileInfo(last).isDir() ? last : QFileInfo(documents).isDir() ? documents : QDir::homePath();
    const QString folder = ChooseFolder({.title = "Exportar para...", .path = start, .owner = owner});
    // Left before the property is set, so giving up keeps the remembered folder.
    if (folder.isEmpty())
        return {};
    (void)SetAppProp(FolderProp, {.prop1 = folder}, AppPropOwner::Everybody);

    const QString path = QDir(folder).filePath(fileName);
    // Asks only when the file exists, and anything but a yes keeps it. The folder has been
    // remembered by then, even if the answer is no.
    const bool kept = QFileInfo::exists(path)
                      && ShowGrlMessage("O ficheiro \"" + fileName + "\" já existe nesta localização.\r\rContinuar?",
                                        GrlKind::Confirmation, gbYes | gbNo | gbEnterNo, {.owner = owner})
                             != mrYes;
    return kept ? QString() : path;
}

void DeliverTaxFile(const QString &path, const QString &message, const QString &portalPage, QWidget *owner)
{
    // Without a page or a connection there is nothing to offer, so the message comes alone,
    // without a question.
    if (portalPage.isEmpty() || !IsOnline())
        ShowGrlMessage(message, GrlKind::Information, gbOk, {.owner = owner});
    else if (ShowGrlMessage(message + "\r\r\rAbrir portal e-fatura, para importação?", GrlKind::Confirmation,
                            gbYes | gbNo, {.owner = owner})
             == mrYes)
        ShowAddress(InvoicePortalUrl(portalPage), owner);
    // Only a convenience: the message has named the file.
    (void)OpenAddress(QFileInfo(path).absolutePath());
}
