#pragma once

#include <QString>
#include <QStringList>

// What the selection dialog offers.
namespace SelMode {
enum {
    Clients = 0,
    Articles = 1,  // by REFERENCIA, one row per active lot
    Suppliers = 2,
    ArticlesInternal = 3,  // as Articles
    ClientDocs = 4,        // not cancelled and not yet imported
    AllClientDocs = -4,
    ArticlesBySupplier = 5,  // REFERENCIA is the supplier's reference
    ArticlesByBarcode = 6,   // REFERENCIA is the barcode
    SupplierDocs = 7,        // neither cancelled nor closed: something is left of them
    ClientDocsDue = 8,       // as ClientDocs, with the due date
    ClientDocsIssued = 9,
    ClosedWorkSheets = 10,
    AllWorkSheets = -10,
    ArticlesByLot = 11,  // active lots; REFERENCIA is the lot's
    None = 99
};
}

// The rows of one mode and the search among them, from which the statement is built. All work is the database's.
struct TSelectionQuery
{
    // Whole is of an article's reference. OtherNames seeks what was typed in its description and its barcode instead;
    // of a client or supplier, as its number or anywhere in its name. TaxNumber is of these two.
    enum Match { Beginning, Whole, OtherNames, TaxNumber };

    int mode = SelMode::None;
    int companyId = 0;
    int documentType = 0;
    bool withImported = false;      // client documents that were imported already, too
    QString articleCondition = {};  // SQL of the caller's (" AND ...") for the article modes
    bool simpleArticles = false;    // without articles that are composed at the sale

    int field = 0;            // of SearchFields()
    QString text = {};        // "*" stands for any characters
    QString number = {};      // the digits typed
    Match match = Beginning;  // whether an article's reference may go on after the text
    int clientCode = 0;       // above 0: any text restricts documents to this client or supplier

    QString order = {};  // empty: the mode's own

    bool ListsArticles() const;
    bool ListsParties() const { return mode == SelMode::Clients || mode == SelMode::Suppliers; }
    bool ListsMasterData() const { return ListsParties() || ListsArticles(); }
    bool ListsClientDocs() const;
    bool ListsWorkSheets() const { return mode == SelMode::ClosedWorkSheets || mode == SelMode::AllWorkSheets; }

    QStringList SearchFields() const;
    bool SearchesNumber() const;
    // Empty for a mode that lists nothing.
    QString SQL() const;

private:
    QString Rows() const;
    QString ArticleRows() const;
    QString NumberCondition() const;
    QString TextCondition() const;
    QString OtherPartyCondition() const;
};
