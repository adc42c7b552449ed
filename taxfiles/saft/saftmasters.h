#pragma once

#include "documents/clientdoc.h"
#include "taxfiles/saft/saftfile.h"

#include <set>

class TXmlLines;

// The master files of one export. The documents are written first and ask here for what they name, so that the file
// describes every customer, product and tax that it refers to.
class TSaftMasters
{
public:
    explicit TSaftMasters(const TSaftExport &what);

    // The client's code; 0 without a card.
    int ClientId(const TClientDoc &doc);
    // The same, but who bought without a card and gave a tax number gets a negative id.
    int BuyerId(const TClientDoc &doc);
    struct TProduct
    {
        int code;
        QString description;
    };
    TProduct ProductOf(const TDocLine &line);
    void NoteTax(const TLineVAT &vat);

    QString RegionOf(const TLineVAT &vat) const;
    QString UserName(int user) const { return m_users.value(user, "Desconhecido"); }
    QString PaymentMechanism(int mode) const { return m_mechanisms.value(mode); }
    QString ShippingName(int mode) const { return m_shippingNames.value(mode); }
    void WriteAddress(TXmlLines &xml, const char *element, const TAddress &address) const;

    void WriteHeader(TXmlLines &xml) const;
    // Told after each customer and product how many of its list are written.
    using TStep = std::function<void(size_t done, size_t all)>;
    void WriteMasterFiles(TXmlLines &xml, const TStep &step) const;

private:
    struct TCustomer;
    void WriteCustomer(TXmlLines &xml, const TCustomer &customer) const;
    void WriteSaftCustomers(TXmlLines &xml, const TStep &step) const;
    void WriteProducts(TXmlLines &xml, const TStep &step) const;
    void WriteSaftTaxTable(TXmlLines &xml) const;

    TSaftExport m_what;
    QString m_region;
    QHash<int, QString> m_users, m_mechanisms, m_shippingNames, m_countries;

    std::map<int, int> m_clients;                                 // the latest document of each
    QHash<QString, int> m_buyerIds;                               // by tax number and name
    std::vector<int> m_buyerDocs;                                 // the first of each, by id
    std::map<int, QString> m_products;                            // their names
    std::set<std::tuple<long double, QString, QString>> m_taxes;  // rate, region, code
};
