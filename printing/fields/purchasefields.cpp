/*
 * Derives the fields of purchase documents from those of sales, so that shared fields keep one
 * definition. PurchaseTemplateFields filters the sales list through IsSharedWithSales, rewords the
 * captions of the party and appends three fields defined here. PurchaseNotice stands apart and
 * words the disclaimer for a document type.
 */
#include "printing/fields/purchasefields.h"

#include "frame/company/doctypes.h"
#include "printing/fields/fieldforms.h"
#include "printing/fields/salesfields.h"

using enum TPurchaseField;
using namespace FieldForms;

// With the same number and the same meaning.
static bool IsSharedWithSales(int fieldId)
{
    // Fields are matched by number, so an enumerator may stand here only if the sales list uses
    // its number for the same thing. PartyCountry, RegistrationDate and PartyReference are absent
    // because PurchaseTemplateFields adds them itself.
    static constexpr TPurchaseField shared[] = {PartyName,
                                                PartyNumber,
                                                PartyStreet,
                                                PartyTown,
                                                PartyPostcode,
                                                LineReference,
                                                LineDescription,
                                                LinePhoto,
                                                LineQuantity,
                                                LineUnit,
                                                LinePrice1,
                                                LinePrice2,
                                                LineDiscount1,
                                                LineVAT,
                                                LineWithholding,
                                                LineSubtotal1,
                                                LineSubtotal2,
                                                Type,
                                                Number,
                                                IssueDate,
                                                DueDate,
                                                CopyCaption,
                                                Cancelled,
                                                Notes,
                                                PaymentTerm,
                                                ShippingMode,
                                                User,
                                                Currency1,
                                                Currency2,
                                                Total1,
                                                Total2,
                                                TotalInWords1,
                                                TotalInWords2,
                                                ProjectCode,
                                                ProjectName,
                                                ProjectShortName,
                                                PartyPostalLine,
                                                PricesIncludeVAT,
                                                PartyTaxNumber,
                                                LineNetSubtotal1,
                                                Base1,
                                                VAT1,
                                                Withholding1};
    // A sales number without an enumerator here can be cast all the same: it equals nothing in the
    // list and gives false.
    return std::ranges::count(shared, TPurchaseField(fieldId)) > 0;
}

TTemplateFields PurchaseTemplateFields()
{
    TTemplateFields fields;
    for (TTemplateField field : SalesTemplateFields()) {
        // A field that is new in the sales list stays out of purchases until its number is listed
        // above.
        if (!IsSharedWithSales(field.fieldId))
            continue;
        // "Cliente: NIF" becomes "Fornecedor: NIF"; a caption without that word passes unchanged.
        field.caption.replace("Cliente:", "Fornecedor:");
        fields << field;
    }
    // These come after the shared fields, whatever group their captions name. Were one of them
    // also listed as shared, a sales field with its number would come along and the number would
    // stand here twice.
    fields << Entry(PartyCountry, "Fornecedor: País", Text(40), {"Portugal"})
           << Entry(RegistrationDate, "Docum.: Data de Registo", Date, {"2025-03-14"})
           << Entry(PartyReference, "Docum.: Referência", Name, {"FT 2025/311"});
    return fields;
}

QString PurchaseNotice(int type)
{
    // Has no full stop yet, since the ending depends on the type: a return note goes on with "nem
    // de documento de transporte.", while other types just close the sentence.
    const QString notice = "Registo interno de documento de fornecedor. Este documento não serve de fatura";
    return notice + (type == SupplierType::ReturnNote ? " nem de documento de transporte." : ".");
}
