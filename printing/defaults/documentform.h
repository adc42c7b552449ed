#pragma once

#include "printing/template/template.h"
#include "printing/templates.h"

// What a kind of document shows, without any position: the program's own templates are made of it, for the sheet and
// for the roll alike.

// A field of any of the lists of fields; 0 is none.
struct TFieldId
{
    TFieldId() = default;
    TFieldId(auto field) : id(int(field)) {}
    explicit operator bool() const { return id != 0; }

    int id = 0;
};

// A field under its caption. Both vanish when it is empty, or an amount of zero.
struct TFormEntry
{
    TFieldId field = {};
    QString caption = {};
    bool always = false;
    bool onRoll = true;
};
using TFormEntries = QList<TFormEntry>;

struct TFormColumn
{
    QList<TFieldId> fields;  // several stand one under the other, each only when it is not zero
    QString caption;
    double width;         // millimetres on the sheet; 0 takes what the others leave
    int characters;       // on the roll; 0 leaves it out, WholeRow gives it a row above the others
    bool isName = false;  // stands at the left, though its field counts as a number

    static constexpr int WholeRow = -1;
};

struct TDocumentForm
{
    TTemplateFields catalogue;

    TFieldId type, number, copy, cancelled;
    TFieldId certificate = {}, atcud = {}, qrCode = {};

    QString notice = {};  // under the name of the document, on every page
    QString partyCaption;
    TFieldId partyName;
    TFormEntries party;  // under the name
    TFormEntries facts;

    QList<TFormColumn> columns;
    TFieldId continuation = {}, broughtForward = {}, carriedForward = {};

    // The table of rates, in three columns for the sheet and in one field for the roll.
    struct
    {
        TFormEntry rates, bases, amounts, table;
    } vat = {};
    TFormEntries totals = {};
    TFormEntry total = {};
    TFieldId totalInWords = {};
    TFormEntries payment = {};  // at the till, so only on the roll
    TFormEntries remarks = {};

    // A guide shows them before its goods, an invoice after its totals.
    TFormEntries places = {}, transport = {};
    bool isGuide = false;

    // The field as an item that has no place yet.
    TTemplateItem Item(TFieldId field) const;
    Qt::Alignment Side(const TFormColumn &column) const;
};

TDocumentForm SalesForm(int type);
// Its QR code says 0.00 where the audit file has the guide's amounts, so it is not the one that a company begins with.
TDocumentForm UnpricedGuideForm(int type);
TDocumentForm ReceiptForm(int type);
TDocumentForm PurchaseForm(int type);

// The two layouts that all documents share.
TTemplate OnSheet(const TDocumentForm &form);
TTemplate OnRoll(const TDocumentForm &form);

TTemplateItem TextItem(const QString &text);

// The issuer's data, as both layouts show them.
struct TCompanyLine
{
    char code;
    const char *name;
    const char *caption = "";
};
inline constexpr TCompanyLine CompanyAddress[] = {
    {'4', "Designação comercial"}, {'5', "Morada"}, {'P', "Código Postal e Localidade"}, {'A', "NIF", "NIF: "}};
inline constexpr TCompanyLine CompanyContacts[] = {
    {'8', "Telefone", "Tel. "}, {'L', "e-mail"}, {'K', "Página de Internet"}};
inline constexpr TCompanyLine CompanyRegistration[] = {
    {'G', "Capital Social", "Capital social "}, {'H', "Nº Registo", "Matrícula n.º "}, {'1', "Conservatória"}};
TTemplateItem CompanyItem(const TCompanyLine &entry);
