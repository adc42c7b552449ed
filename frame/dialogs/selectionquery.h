#pragma once

#include <QString>
#include <QStringList>

// What the selection dialog offers. The field in which a user searched last is remembered by these numbers.
namespace SelMode {
enum {
    Clients = 0,
    Articles = 1,  // by REFERENCIA, one row per active lot
    Suppliers = 2,
    SupplierOrders = 4,      // not cancelled and not yet imported
    ArticlesBySupplier = 5,  // REFERENCIA is the supplier's reference
    ArticlesByBarcode = 6,   // REFERENCIA is the barcode
    SupplierDocs = 7,        // neither cancelled nor closed: something is left of them
    ArticlesByLot = 11       // active lots; REFERENCIA is the lot's
};
}

// The rows of one mode and the search among them, from which the statement is built. All work is the database's.
struct TSelectionQuery
{
    // Whole is of an article's reference. OtherNames seeks what was typed anywhere in its description, or digits in its
    // barcode, and Words each word of it there. Of a client or supplier, OtherNames seeks the number or the words of
    // the name, and TaxNumber that.
    enum Match { Beginning, Whole, OtherNames, Words, TaxNumber };

    int mode = SelMode::Clients;
    int companyId = 0;
    int documentType = 0;           // of SupplierDocs
    QString articleCondition = {};  // SQL of the caller's (" AND ...") for the article modes
    bool simpleArticles = false;    // without articles that are composed at the sale

    int field = 0;            // of SearchFields()
    QString text = {};        // "*" stands for any characters
    QString number = {};      // the digits typed
    Match match = Beginning;  // whether an article's reference may go on after the text
    int supplier = 0;         // above 0: documents of this one only

    QString order = {};  // empty: the mode's own

    bool ListsArticles() const;
    bool ListsParties() const { return mode == SelMode::Clients || mode == SelMode::Suppliers; }
    bool ListsMasterData() const { return ListsParties() || ListsArticles(); }

    QStringList SearchFields() const;
    bool SearchesNumber() const;
    QString SQL() const;
    // Whether one of these articles has the code, as its reference or barcode.
    bool HasArticle(const QString &code) const;

private:
    QString Rows() const;
    QString ArticleRows() const;
    QString SearchCondition() const;
    // Without a search they come by an index, of which a second order would make a sort.
    bool ListsAllArticles() const;
    QString NumberCondition() const;
    QString TextCondition() const;
    QString OtherPartyCondition() const;
};
