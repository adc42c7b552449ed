#pragma once

#include <QStringList>

#include <functional>

// Takes the company's identification, clients and articles from an audit file, ours or another program's, into the
// current company. Both routines tell the percent that they have read, and raise EXmlError for a file that will not do.

using TReadProgress = std::function<void(int percent)>;

struct TSaftContents
{
    QString version;
    int clients = 0;
    int articles = 0;
};
TSaftContents SurveySaftFile(const QString &fileName, const TReadProgress &progress = {});

struct TSaftImport
{
    bool company = false;
    bool clients = false;
    bool articles = false;
    int firstClient = 1;  // numbers that are taken are passed over
    int clientType = 0;
    int firstArticle = 1;
    int unit = 0;
    int vatRate = 0;
    bool productsMoveStock = true;
};
struct TSaftImported
{
    int clients = 0;
    int articles = 0;
    int cutValues = 0;                 // that were longer than their column
    QStringList foreignRecords = {};   // "Cliente 3: Αθήνα", where the database has "?" for some letters
    QStringList repeatedClients = {};  // numbers of those whose tax number another card had
    QString companyRefusal = {};       // why the company stayed as it was
};
// All or nothing. Records that exist are neither changed nor doubled.
TSaftImported ImportSaftFile(const QString &fileName, const TSaftImport &what, const TReadProgress &progress = {});
