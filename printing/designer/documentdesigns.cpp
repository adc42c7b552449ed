/*
 * Puts together what the designer must know about one of four groups of document templates: the
 * document types with their captions, the fields and the title. GroupDesign chooses the parts that
 * differ between the groups, and DocumentDesign then sets the parts they share. Captions come from
 * the database at each call, so they follow the company that is current at that moment.
 */
#include "printing/designer/documentdesigns.h"

#include "frame/company/doctypes.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "printing/fields/purchasefields.h"
#include "printing/fields/receiptfields.h"
#include "printing/fields/salesfields.h"

// Under the company's name for each, or else the program's.
static QList<TTemplateDesign::TSubType> SubTypes(std::initializer_list<int> types)
{
    QHash<int, QString> names;
    // The later row wins in the hash: the shared rows of company -1 come first and the company's
    // own name for the same code replaces them.
    ForEachRow(
        "SELECT CODIGO_TIPO, DESCRICAO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA IN (-1, :COMPANY) ORDER BY ID_EMPRESA",
        {{"COMPANY", CurrentCompanyId()}},
        [&names](const TRow &row) { names[row.Int("CODIGO_TIPO")] = row.Text("DESCRICAO"); });
    QList<TTemplateDesign::TSubType> subTypes;
    // The order is that of the caller's list, not of the query. A type without a row stays in it
    // under its number, so type 7 reads "7".
    for (const int type : types)
        subTypes.append({type, names.value(type, QString::number(type))});
    return subTypes;
}

static TTemplateDesign GroupDesign(quint32 group, TTemplateKind kind)
{
    switch (group) {
    case TemplateGroup::Sales: {
        using namespace ClientType;
        return {.subTypes = SubTypes({Invoice, SimplifiedInvoice, DebitNote, CreditNote, Quote, ProForma,
                                      TransportGuide, DeliveryGuide, ReturnNote, ConsignmentGuide, InternalOut,
                                      InternalIn, Order, SupplierOrder, CashSale, SalesTicket}),
                .fields = SalesTemplateFields(kind),
                .title = "Faturação Clientes"};
    }
    case TemplateGroup::Purchases: {
        using namespace SupplierType;
        return {.subTypes = SubTypes({Invoice, CashPurchase, DebitNote, CreditNote, DeliveryGuide, ReturnNote,
                                      InternalIn, InternalOut, ConsignmentGuide}),
                .fields = PurchaseTemplateFields(),
                .title = "Faturação Fornecedores"};
    }
    case TemplateGroup::Receipts:
        return {.subTypes = SubTypes({ClientType::Receipt, ClientType::Compensation}),
                .fields = ReceiptTemplateFields(),
                .title = "Recibos"};
    case TemplateGroup::Rectifications:
        return {.subTypes = SubTypes({ClientType::CashVATRectification}),
                .fields = RICTemplateFields(),
                .title = "Retificação de RIC"};
    }
    // For an unknown group the design has neither types nor fields, yet DocumentDesign still fills
    // in the rest.
    return {};
}

TTemplateDesign DocumentDesign(quint32 group, TTemplateKind kind)
{
    TTemplateDesign design = GroupDesign(group, kind);
    design.kind = kind;
    design.group = group;
    design.groupSeparator = ": ";
    design.needsValidation = true;
    return design;
}
