#include "sales/import/sourcekinds.h"

#include "sales/sale.h"

using namespace ClientType;

static constexpr TSourceKind Importable[] = {
    {Invoice, "importaFatura", "Fatura"},
    {SimplifiedInvoice, "importaFaturaSimplificada", "Fatura simplificada"},
    {DeliveryGuide, "GuiadeRemessa1", "Guia de Remessa", 1},
    {TransportGuide, "GuiadeTransporte1", "Guia de Transporte", 1},
    {InternalIn, "DocumdeEntrada1", "Docum. de Entrada", 2},
    {InternalOut, "DocumdeSaida1", "Docum. de Saída", 2},
    {Order, "EncomendasCliente1", "Encomenda Cliente", 2},
    {ProForma, "ProForma1", "Fatura Pro-Forma", 2},
    {WorkSheet, "Folhadeobra1", "Folha de Obra", 2},
    {Quote, "Oramento1", "Orçamento", 2},
};

static constexpr TSourceKind Duplicable[] = {
    {Invoice, "duplicaFatura", "Fatura"},
    {SimplifiedInvoice, "duplicaFaturaSimplificada", "Fatura simplificada"},
    {CreditNote, "NotadeCredito1", "Nota de Crédito"},
    {ConsignmentGuide, "GuiadeConsignacao1", "Guia de Consignação", 1},
    {DeliveryGuide, "GuiadeRemessa2", "Guia de Remessa", 1},
    {TransportGuide, "GuiadeTransporte2", "Guia de Transporte", 1},
    {ReturnNote, "NotadeDevolucao1", "Nota de Devolução", 1},
    {InternalIn, "DocumdeEntrada2", "Docum. de Entrada", 2},
    {InternalOut, "DocumdeSaida2", "Docum. de Saída", 2},
    {Order, "EncomendadeCliente1", "Encomenda de Cliente", 2},
    {ProForma, "FacturaProForma1", "Fatura Pro-Forma", 2},
    {WorkSheet, "FolhadeObra2", "Folha de Obra", 2},
    {Quote, "Orcamento2", "Orçamento", 2},
    {SupplierOrder, "NotadeEncomenda1", "Nota de Encomenda", 3},
    {CashSale, "duplicaVendaDinheiro2", "Venda a Dinheiro", 4},
    {SalesTicket, "TalaodeVenda2", "Talão de Venda", 4},
};

static bool Imports(TClientType target, TClientType source)
{
    switch (target) {
    case Invoice:
    case CashSale:
    case SimplifiedInvoice:
    case TransportGuide:
    case DeliveryGuide: return !IsInvoicingDoc(source);
    case DebitNote:
    case CreditNote: return IsInvoicingDoc(source);
    case ReturnNote: return IsTransportDoc(source);
    case InternalOut: return source == InternalIn;
    case Order: return IsOneOf(source, {Quote, ProForma});
    default: return false;
    }
}

std::vector<TSourceKind> ImportKinds(const TSale &sale)
{
    std::vector<TSourceKind> kinds;
    if (sale.IsNew() && !sale.IsTemplate()) {
        std::ranges::copy_if(Importable, std::back_inserter(kinds),
                             [&sale](const TSourceKind &kind) { return Imports(sale.Type(), kind.type); });
    }
    return kinds;
}

std::vector<TSourceKind> DuplicateKinds(const TSale &sale)
{
    if (!sale.LinesEditable() || IsOneOf(sale.Type(), {DebitNote, CreditNote, SupplierOrder}))
        return {};
    return {std::begin(Duplicable), std::end(Duplicable)};
}

QString ImportCaption(TClientType type)
{
    const auto kind = std::ranges::find(Importable, type, &TSourceKind::type);
    return kind == std::end(Importable) ? QString() : kind->caption;
}
