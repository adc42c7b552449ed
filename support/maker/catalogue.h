#pragma once

#include "platform/network/ftp.h"

#include <QStringList>

// The company and its articles, as the maker's web catalogue takes them.

// Where the catalogue goes: the contact file names the service, the settings under "Catalogo" the account.
struct TCatalogueAccount
{
    QString name;
    TFtpLogin login;
    QString commandPage;  // takes the sent file over
};
TCatalogueAccount ReadCatalogueAccount();
// What has to be set before anything can be sent, in words for the user.
QStringList MissingCatalogueSettings(const TCatalogueAccount &account);

struct TCatalogueFiles
{
    QStringList paths;
    QStringList unreadPictures;  // whose they are
};
// Writes empresa.csv, artigos.csv and the pictures of the current company. Raises EOutputError, and ETransferError when
// the progress ends it.
TCatalogueFiles WriteCatalogue(const QString &folder, int priceList, const TTransferProgress &progress = {});
