/*
 * Shows a stored supplier payment as a printed table. The payment is read anew by its code, then
 * the supplier that it names; TableOf turns both into a heading, two blocks of facts and a row for
 * each document paid, and the result goes to the preview. Nothing is stored on the way.
 */
#include "purchases/payments/paymentprint.h"

#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/data/rows.h"
#include "frame/forms/grlmessage.h"
#include "frame/values/period.h"
#include "masterdata/suppliers/supplier.h"
#include "platform/text/mask.h"
#include "purchases/account/supplieraccount.h"
#include "purchases/payments/payment.h"
#include "screens/output/printedtable.h"

// Names of tables and columns cannot be bound as parameters, so they are joined into the statement
// and must be literals from the code; only the key is bound.
static QString DescriptionOf(const QString &table, const QString &keyColumn, int key)
{
    return ReadValue("SELECT DESCRICAO FROM " + table + " WHERE " + keyColumn + " = :CHAVE", {{"CHAVE", key}})
        .toString();
}

static TPrintedTable TableOf(const TPayment &payment, const TSupplier &supplier)
{
    QStringList party{QString::number(supplier.number), supplier.name, supplier.office.street, supplier.office.locality,
                      supplier.office.postalCode};
    // A null string equals an empty one here, so blank parts of the address go too and the joined
    // text has no empty lines.
    party.removeAll(QString());
    TPrintedTable table{.title = "Pagamento Nº " + FormatDocNumber(payment.number),
                        .subTitle = "Data Emissão " + DateText(payment.date),
                        .orientation = QPageLayout::Portrait,
                        .logoRoom = {265, 61},
                        .leftFacts = {{"Fornecedor", party.join('\n')}},
                        .rightFacts = {{"Modo de Pagamento", DescriptionOf("MODOPAG", "CODIGO_MODO_PAG", payment.mode)},
                                       {"Banco", DescriptionOf("BANCOS", "CODIGO_BANCO", payment.bank)},
                                       {"Descrição", payment.description}},
                        .columns = {{"Tipo documento"},
                                    {"Número"},
                                    {"Referencia"},
                                    {"Data venc."},
                                    {"Valor total", true},
                                    {"Valor Pagamento", true}},
                        .footer = "Processado por computador."};
    const QString &mask = Company().mask1;
    for (const TPaidDoc &doc : payment.docs)
        table.rows << QStringList{doc.typeName,          FormatDocNumber(doc.number), doc.reference,
                                  DateText(doc.dueDate), FormatMask(mask, doc.total), FormatMask(mask, doc.amount)};
    // A payment of one document shows its amount in its only row, so just a grouped one gets a
    // total.
    if (payment.grouped)
        table.summary = {{"Total", FormatMask(mask, payment.Amount())}};
    return table;
}

void PreviewPayment(int code)
{
    const auto payment = LoadPayment(code);
    // It may have been voided since the caller got its code.
    if (!payment) {
        ShowGrlMessage("O pagamento já foi anulado.");
        return;
    }
    // A supplier that cannot be loaded is replaced by an empty one, so that the payment still
    // shows.
    const TSupplier supplier = LoadSupplier(payment->supplier).value_or(TSupplier());
    PreviewTable(TableOf(*payment, supplier), {.title = SupplierAccountTitle(supplier),
                                               .fileName = "Pagamento " + QString::number(payment->number),
                                               .mailTo = EmailToShow(supplier)});
}
