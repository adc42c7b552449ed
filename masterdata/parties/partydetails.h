#pragma once

#include "masterdata/cards/cardlist.h"
#include "masterdata/parties/party.h"

// Shows a list of personal data and answers its modal result. However often rows were exported from it, the
// data-protection log gets one entry.
int ShowPersonalData(TGrlEdicao &list, const TPartyKind &kind);

// The lists that hang off one client or supplier. The description is its name as PartyDescription gives it.

void ShowContacts(const TPartyKind &kind, int code, const QString &description, bool readOnly, QWidget *owner);
void ShowPartyAnnexes(const TPartyKind &kind, int code, const QString &description, bool readOnly);

// Such a list over a table whose rows name their client or supplier and are edited in the list's own card.
struct TPartyDetails
{
    QString table;
    QString prefix;
    QString title;
    QList<TCardColumn> columns;  // in the order of the first
    QString joinedColumns = {};
    QString joins = {};
    Fld::Flags ownerFlags = {};  // of the column that names the client or supplier
};
void SetUpPartyDetails(TGrlEdicao &list, const TPartyKind &kind, int code, const QString &description,
                       const TPartyDetails &details, Cfg::Flags flags);
// What a field of such a list holds in a new record.
void SetFieldDefault(TGrlEdicao &list, const QString &field, int value);
