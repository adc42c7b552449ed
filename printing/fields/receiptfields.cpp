/*
 * Lists the fields that templates of receipts and RIC documents can show, with their captions,
 * forms and samples. AllFields holds the one full list; ReceiptTemplateFields and
 * RICTemplateFields each take out what does not apply, and the second also renames two captions.
 * The list is built anew at each call, so a change to one result does not reach the other.
 */
#include "printing/fields/receiptfields.h"

#include "printing/fields/fieldforms.h"

using enum TReceiptField;
using namespace FieldForms;

// A field added here appears in both public lists unless their Without calls name it. The samples
// describe one receipt and have to agree: settled lines of 123,00, 61,50 and 61,50 make the total
// of 246,00, which is also a base of 200,00 plus 46,00 of VAT at 23%. The third invoice, of
// 246,00, is thus settled in part.
static TTemplateFields AllFields()
{
    // The rows are answered in this order. The separators' numbers, 1001 and 1004, belong to no
    // enumerator, and neither public list removes them. LineWithholding passes no sample and gets
    // "0,00" from Amount; QRCode ends up without one, as its form has none either.
    return {
        Entry(PartyName, "Cliente: Nome", Name, {"Papelaria do Largo, Lda."}),
        Entry(PartyTaxNumber, "Cliente: NIF", Text(15), {"999999990"}),
        Entry(PartyNumber, "Cliente: Número", Quantity, {"128"}),
        Entry(PartyStreet, "Cliente: Morada", Street, {"Largo da Estação, 12"}),
        Entry(PartyTown, "Cliente: Localidade", Town, {"Aveiro"}),
        Entry(PartyPostcode, "Cliente: Código Postal", Postcode, {"3800-120 Aveiro"}),
        Entry(PartyPostalLine, "Cliente: Código Postal e Localidade", Town, {"3800-120 Aveiro"}),
        Entry(PartyCountry, "Cliente: País", Text(40), {"Portugal"}),
        Entry(PartyContact, "Cliente: Contacto", Text(50), {"Ana Marques"}),
        Entry(PartyContactPhone, "Cliente: Contacto - Telefone", Code, {"234 000 001"}),
        Entry(PartyContactMobile, "Cliente: Contacto - Telemóvel", Code, {"910 000 002"}),
        Entry(PartyEmail, "Cliente: e-mail", Name, {"geral@example.pt"}),
        Entry(PartyFax, "Cliente: Fax", Code, {"234 000 003"}),
        Entry(PartyNotes, "Cliente: Observações", Text(255), {"Entregas só de manhã."}),
        Entry(PartyPhone, "Cliente: Telefone", Code, {"234 000 000"}),
        Entry(PartyType, "Cliente: Tipo", Text(50), {"Revenda"}),
        Entry(PartyWeb, "Cliente: www", Name, {"www.example.pt"}),
        Entry(DeliveryStreet, "Cliente: Entrega: Morada", Street, {"Rua Nova, 40"}),
        Entry(DeliveryTown, "Cliente: Entrega: Localidade", Town, {"Ílhavo"}),
        Entry(DeliveryPostcode, "Cliente: Entrega: Código Postal", Postcode, {"3830-100 Ílhavo"}),
        Entry(DeliveryCountry, "Cliente: Entrega: País", Text(40), {"Portugal"}),
        Separator(1001),
        Entry(LineType, "Detalhe: Tipo", Text(25), {"Fatura"}),
        Entry(LineNumber, "Detalhe: Número", Quantity, {"1 2501/000098", "1 2501/000111", "1 2501/000123"}),
        Entry(LineIssueDate, "Detalhe: Data de Emissão", Date, {"2025-01-20", "2025-02-11", "2025-03-14"}),
        Entry(LineDueDate, "Detalhe: Data de Vencimento", Date, {"2025-02-19", "2025-03-13", "2025-04-13"}),
        Entry(LineTotal, "Detalhe: Total a Pagar", Amount, {"123,00", "61,50", "246,00"}),
        Entry(LineWithholding, "Detalhe: Retenção na Fonte", Amount),
        Entry(LineSettled, "Detalhe: Valor Liquidado", Amount, {"123,00", "61,50", "61,50"}),
        Entry(LineOpen, "Detalhe: Por Liquidar", Amount, {"123,00", "61,50", "61,50"}),
        Entry(LinePartyReference, "Detalhe: V/ Referência", Name, {"Req. 47"}),
        Separator(1004),
        Entry(Type, "Docum.: Tipo", Text(25), {"Documento"}),
        Entry(Number, "Docum.: Número", Text(14), {"13 2501/000045"}),
        Entry(IssueDate, "Docum.: Data de Emissão", Date, {"2025-03-20"}),
        Entry(CopyCaption, "Docum.: Original / Duplicado / ...", Text(10), {"Exemplo"}),
        Entry(Cancelled, "Docum.: Anulado", Code, {"SEM VALOR FISCAL"}),
        Entry(ProcessedBy, "Docum.: Processado por", Text(95),
              {"Exemplo de impressão. Este documento não serve de fatura"}),
        Entry(ATCUD, "Docum.: ATCUD", Text(30), {"ATCUD:EXEMPLO0-000045"}),
        Entry(QRCode, "Docum.: Código QR AT", QRPicture),
        Entry(VATRegime, "Docum.: Regime de IVA", Text(25), {"IVA - regime de caixa"}),
        Entry(Notes, "Docum.: Observações", Remarks, {"Obrigado pela preferência."}),
        Entry(PaymentMode, "Docum.: Modo de Pagamento", Text(50), {"Transferência"}),
        Entry(User, "Docum.: Utilizador", Text(50), {"Rita"}),
        Entry(Currency, "Docum.: Moeda", Text(3), {"€"}),
        Entry(Total, "Docum.: Total", Amount, {"246,00"}),
        Entry(TotalInWords, "Docum.: Extenso Total", Text(160), {"Duzentos e quarenta e seis euros"}),
        Entry(ChequeBank, "Docum.: Cheque: Banco", Text(50), {"Banco"}),
        Entry(ChequeDate, "Docum.: Cheque: Data", Date, {"2025-03-20"}),
        Entry(ChequeNumber, "Docum.: Cheque: Número / Desc.Pagam.", Text(50), {"1234567890"}),
        Entry(VATTable, "Docum.: IVAS: Taxas/Incid./Valores", Digits(28),
              {"Tx.  Incidência   Valor IVA\n23%      200,00       46,00"}),
        Entry(VATRates, "Docum.: IVAS: Taxas (%)", Percent, {"Taxa\n23%"}),
        Entry(VATBases, "Docum.: IVAS: Incidências", Amount, {"Incidência\n200,00"}),
        Entry(VATAmounts, "Docum.: IVAS: Valores", Amount, {"Valor de IVA\n46,00"}),
    };
}

TTemplateFields ReceiptTemplateFields()
{
    // Of the two public lists, the RIC one alone keeps these fields.
    return Without(AllFields(), {LineOpen, Notes});
}

TTemplateFields RICTemplateFields()
{
    // Drops seven fields, but keeps LineOpen and Notes, which receipts lose. The ids must all be
    // of TReceiptField, since Without deduces its type from them.
    TTemplateFields fields =
        Without(AllFields(), {LineDueDate, LineWithholding, ChequeBank, ChequeDate, PaymentMode, QRCode, ATCUD});
    // By reference, because the captions are changed in the list itself. Ids, forms and samples
    // stay as they are, so a template still refers to the renamed LineSettled as 13.
    for (TTemplateField &field : fields) {
        if (field.fieldId == int(LineSettled))
            field.caption = "Detalhe: I.V.A. Exigível";
        // Number 18 serves as a general reference here, with the size and the sample of the cheque
        // number.
        if (field.fieldId == int(ChequeNumber))
            field.caption = "Docum.: Referência";
    }
    return fields;
}
