/*
 * Turns a name, an address and a tax number into the facts printed for one side of a paper. A
 * party brings its own data, the company's address is read from the database, and both pass
 * through Facts, so the two sides look alike.
 */
#include "masterdata/parties/partyfacts.h"

#include "frame/company/company.h"
#include "frame/data/rows.h"

static QList<TPrintedFact> Facts(const QString &role, const QString &name, const TPartyAddress &address,
                                 const QString &taxNumber)
{
    // A postal code is often typed with its town.
    const QString town = address.postalCode.contains(address.locality, Qt::CaseInsensitive) ? "" : address.locality;
    // "4000-123" and "Porto" become one line, while "4000-123 Porto" with the town "PORTO" stays
    // as it is.
    QStringList lines{name, address.street, (address.postalCode + ' ' + town).trimmed()};
    // A null string equals an empty one in Qt, so this drops the lines that have nothing in them.
    lines.removeAll(QString());
    QList<TPrintedFact> facts{{role, lines.join('\n')}};
    if (!taxNumber.isEmpty())
        facts << TPrintedFact{"NIF", taxNumber};
    return facts;
}

QList<TPrintedFact> PartyFacts(const TPartyKind &kind, const TParty &party)
{
    return Facts(kind.noun, party.name, party.office, party.taxNumber);
}

QList<TPrintedFact> CompanyFacts()
{
    // The current company's row has to exist, since the value is taken without a test.
    const TRow row = ReadRow("SELECT MORADA, LOCALIDADE, COD_POSTAL FROM EMPRESA WHERE ID_EMPRESA = :EMPRESA",
                             {{"EMPRESA", Company().id}})
                         .value();
    return Facts("Emitente", Company().name, {row.Text("MORADA"), row.Text("LOCALIDADE"), row.Text("COD_POSTAL")},
                 Company().taxNumber);
}
