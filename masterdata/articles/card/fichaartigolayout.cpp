/*
 * Builds the look of the article card and ties its controls to data. BuildLayout() joins the parts
 * made by MainFields(), Options(), PriceTabs() and SideTabs(); DressControls() then sets widths,
 * masks, hints and visibility, partly by the company's settings. BindFields() pairs controls with
 * members of TArticle, and LoadLookupLists() fills the lists that do not depend on another choice.
 * The models and the locations do depend on one, so ListModels() and ListLocations() set their
 * choices anew for a given manufacturer or warehouse.
 */
#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"
#include "masterdata/articles/card/fichaartigodlg.h"
#include "masterdata/suppliers/supplierslist.h"
#include "masterdata/tables/vatrates.h"
#include "platform/text/mask.h"

// What the article card looks like, and what its controls stand for.

static constexpr QSize UsualSize(1000, 690);
// Shared by DressControls() and BindFields(), so that the stock quantities look alike whether or
// not a control is bound to the article.
static const char *const QuantityMask = ",0.#####";

// The parent owns the label and deletes it, so callers need not keep the pointer.
static QLabel *Heading(const QString &text, QWidget *parent)
{
    auto *label = new QLabel(text, parent);
    label->setStyleSheet("font-weight: 600");
    return label;
}

// The grid is four cells wide, in pairs of caption and control, and each line has to add up to
// that: the description is a caption and a span of 3, and the composition a caption, a span of 2
// and one more cell.
LayoutItem TFichaArtigoDlg::MainFields()
{
    // With prices that include VAT, sales withhold nothing, so the caption says that the rate has
    // no effect. The field stays editable and bound; DressControls() adds the reason as its hint.
    const QString withholding = Company().pricesIncludeVAT ? "Ret. clientes (s/ efeito)" : "Ret. clientes";
    return Grid{
        {"Número", Fill(Numero), "Referência Interna", Fill(Referencia)},
        {"Referência fornecedor", Referencia_Fornecedor, "Referência código barras", Referencia_CodBarras},
        {"Descrição", Span(3, Descricao)},
        {"Descrição abreviada", Descricao_abreviada, "Taxa de IVA", lstIvas},
        {"Tipo", Tipos, "Categoria", Categorias},
        {"Unidade", Unidades, "2ª Unidade", Row{Fill(Unidades2), "de", Qt_Unid2}},
        {"Família", familias, "Fornecedor", FORNECEDORES},
        {"Fabricante", Fabricantes, "Modelo", Modelos},
        {"Armazém", ARMAZENS, "Localização", LOCALIZACOES},
        {"Composto", Span(2, Row{Fill(lstTipoComp), btDefComp}), Row{Stretch, "Nº dias para entrega", dias_entrega}},
        {"Desconto máximo", Row{Desc_Max, Stretch}, withholding,
         Row{Ret_Fonte_Cli, Stretch, "Ret. fornecedores", Ret_Fonte_Forn}},
    };
}

LayoutItem TFichaArtigoDlg::Options()
{
    return Column{
        FOTOGRAFIA,
        Activo,
        chkMovStk,
        chkRotPerm,
        chkBalanca,
        Preco_Mult,
        ARTIGO_DIZUDODEVE,
        Artigo_SALDO,
        ARTIGO_CAMPANHA,
        Artigo_Serie,
        Row{chkLote, btDefLote, Stretch},
        Row{Artigo_Garantia, Meses_Garantia, "meses", Stretch},
    };
}

// The first page holds the prices as the company keeps them and the second the opposite form, so
// the two captions swap with the setting. With VAT included they are "Preçário com IVA" and
// "Preçário sem IVA (calculado)". The order of the pages has to match PriceTab.
LayoutItem TFichaArtigoDlg::PriceTabs()
{
    const QString without = "Preçário sem IVA";
    const QString with = "Preçário com IVA";
    const bool included = Company().pricesIncludeVAT;
    // The replacement puts the shortcut mark before the "e", giving "Pr&eçário com IVA" and Alt+E.
    // Only the first page gets it, so the two do not compete for one key. It works on a copy,
    // because replace() changes the string and both captions are const.
    return Tabs{TabPrecario,
                {Tab{QString(included ? with : without).replace("eç", "&eç"),
                     Column{Fill(DBGrid1), Row{lbIvaIncluido, Stretch, lbOrigemPrecos}}},
                 Tab{(included ? without : with) + " (calculado)",
                     Column{Fill(DBGridCalc), new QLabel("Preços calculados à taxa indicada", this)}}}};
}

// The four pages have to stay in the order of SideTab, whose values are their positions.
LayoutItem TFichaArtigoDlg::SideTabs()
{
    const Grid lastDocuments{
        {Span(2, Heading("Última entrada", this))}, {"Fornec.", Fill(lbEntradaFornec)}, {"Docum.", lbEntradaDocum},
        {Span(2, Heading("Última saída", this))},   {"Cliente", lbSaidaCliente},        {"Docum.", lbSaidaDocum},
    };
    // This grid is five cells wide: a caption with a span of 4, or a heading followed by two pairs
    // of caption and value. The empty first cell of the Produtor line puts the box under the lists
    // above it.
    const Grid taxes{
        {"EcoREEE", Span(4, EcoREEE)},
        {"EcoValor", Span(4, EcoValor)},
        {Stretch, Span(4, Produtor)},
        {Heading("Última Compra", this), "Quantid.", Fill(lbCompraQuant), "Preço un.", Fill(lbCompraPreco)},
        {Heading("Última Venda", this), "Quantid.", lbVendaQuant, "Preço un.", lbVendaPreco},
    };
    const Fields cost{
        {"Último preço custo (s/ IVA)", Row{ultimo_preco_custo1, ultimo_preco_custo2}},
        {"Margem comercial global", MARGEM_COMERC},
        {"Margem para cálculo de preços", margens},
        {"", calculo},
    };
    // A doubled "&" shows as one; a single one would vanish from the caption and make a shortcut
    // of the character after it.
    return Tabs{FlatTabControl2,
                {Tab{"Obs.", Column{Fill(OBSERVACOES), Row{btCompativeis, btPublicacoes, Stretch}}},
                 Tab{"Últ. doc.", lastDocuments}, Tab{"Taxas && Mov.", taxes}, Tab{"Custo && Marg.", cost}}};
}

void TFichaArtigoDlg::BuildLayout()
{
    const Group stock{"Stock (unidades)", Fields{{"Máximo", stock_maximo},
                                                 {"Mínimo", stock_minimo},
                                                 {"Existente", STOCK_EXISTENTE},
                                                 {"Por Distribuir", QTD_POR_DIST}}};
    // Only the fields are inside the scrolling part. The row of buttons is outside it and stays in
    // view when the window is too low for the whole card.
    SetLayout(Column{
        Fill(Scrolling(Column{
            Row{Fill(MainFields()), Space(8), Options()},
            Fill(Row{stock, Fill(PriceTabs(), 5), Fill(SideTabs(), 6)}),
        })),
        ButtonRow(),
    });
    resize(UsualSize);
}

// Needs BuildLayout() first, as it hides a page by its index. What depends on Company() is read
// once here, so a change of those settings does not reach a card that is already set up.
void TFichaArtigoDlg::DressControls()
{
    // Widths follow the font instead of being fixed pixels: with digits 7 pixels wide, digits(6)
    // is 6 * 7 + 20 = 62 and digits(3) is 41. The 20 leaves room beyond the digits.
    const auto digits = [this](int count) { return count * fontMetrics().horizontalAdvance('0') + 20; };
    for (TNumberEdit *edit : {Qt_Unid2, dias_entrega, Desc_Max, Ret_Fonte_Cli, Ret_Fonte_Forn})
        edit->setFixedWidth(digits(6));
    Meses_Garantia->setFixedWidth(digits(3));
    // QTD_POR_DIST gets its mask only here, since BindFields() does not bind it; the other three
    // are given the same mask there as well.
    for (TNumberEdit *edit : {stock_maximo, stock_minimo, STOCK_EXISTENTE, QTD_POR_DIST}) {
        edit->SetMask(QuantityMask);
        edit->setFixedWidth(digits(9));
    }
    // Both figures are for display. Read-only alone would still let Tab and the mouse stop on
    // them, so they also refuse the focus.
    for (TNumberEdit *edit : {STOCK_EXISTENTE, QTD_POR_DIST}) {
        edit->setReadOnly(true);
        edit->setFocusPolicy(Qt::NoFocus);
    }
    // By default a list may ask for the width of its longest entry. Here it asks for room for ten
    // characters, so that a long description from the database does not widen its column.
    for (QComboBox *list : {Tipos, Categorias, lstTipoComp}) {
        list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        list->setMinimumContentsLength(10);
    }
    // A label left to itself guesses whether its text is rich text, so a name with something like
    // "<b>" in it would lose those characters. Plain text shows names and document titles as they
    // are stored.
    for (QLabel *value : {lbEntradaFornec, lbEntradaDocum, lbSaidaCliente, lbSaidaDocum})
        value->setTextFormat(Qt::PlainText);
    // A long name gives way; a document ends in its date.
    for (QLabel *name : {lbEntradaFornec, lbSaidaCliente})
        name->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    // Tab moves on to the next control instead of going into the notes as a character.
    OBSERVACOES->setTabChangesFocus(true);
    // Ignoring the height that the box asks for lets it take the space there is, without making
    // the side tabs, and with them the card, taller.
    OBSERVACOES->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
    Qt_Unid2->setToolTip("Quantidade por cada Unidade");
    Preco_Mult->setToolTip("Ao vender o artigo, escolhe-se o preço entre os dos vários preçários.");
    chkBalanca->setToolTip(
        "A etiqueta da balança traz a \"Referência Interna\" do artigo, que tem de ter cinco algarismos.");
    LoadResGlyph(btDefComp, "production");
    btDefComp->setToolTip("Ficha de Composição");
    LoadResGlyph(btDefLote, "stock");
    btDefLote->setToolTip("Ficha de Lote");
    LoadResGlyph(btCompativeis, "link");
    LoadResGlyph(btPublicacoes, "documents");

    lbIvaIncluido->setVisible(Company().pricesIncludeVAT);
    if (Company().pricesIncludeVAT)
        Ret_Fonte_Cli->setToolTip("Os preços incluem o IVA, e as vendas não fazem retenção na fonte.");
    ultimo_preco_custo2->setVisible(Company().twoCurrencies);
    // A hidden page keeps its index, so the values of PriceTab stay right whether or not the
    // computed prices are shown.
    TabPrecario->setTabVisible(ComputedPrices, Consulting());
    DBGridCalc->SetReadOnly(true);
}

// Each line ties one control to one member of TArticle, with a mask where the number needs a set
// format. A new field of the article needs its line here to be carried by m_fields; a control
// without one has to be shown and read by other code.
void TFichaArtigoDlg::BindFields()
{
    m_fields.Add(Numero, &TArticle::number);
    m_fields.Add(Referencia, &TArticle::reference);
    m_fields.Add(Referencia_Fornecedor, &TArticle::supplierReference);
    m_fields.Add(Referencia_CodBarras, &TArticle::barcode);
    m_fields.Add(Descricao, &TArticle::description);
    m_fields.Add(Descricao_abreviada, &TArticle::shortDescription);
    m_fields.Add(lstIvas, &TArticle::vatId);
    // ListCodes() stores the code of each entry as its data and the description as its text, so
    // these two stand for a code and not for a row number as the TKeyCombo lists do.
    m_fields.Add(Tipos, &TArticle::type);
    m_fields.Add(Categorias, &TArticle::category);
    m_fields.Add(Unidades, &TArticle::unitId);
    m_fields.Add(Unidades2, &TArticle::secondUnitId);
    m_fields.Add(Qt_Unid2, &TArticle::unitsInSecondUnit, QuantityMask);
    m_fields.Add(familias, &TArticle::familyId);
    m_fields.Add(FORNECEDORES, &TArticle::supplierId);
    m_fields.Add(Fabricantes, &TArticle::manufacturerId);
    m_fields.Add(Modelos, &TArticle::modelId);
    m_fields.Add(ARMAZENS, &TArticle::warehouseId);
    m_fields.Add(LOCALIZACOES, &TArticle::locationId);
    m_fields.Add(dias_entrega, &TArticle::deliveryDays);
    m_fields.Add(Desc_Max, &TArticle::maximumDiscount, RateMask);
    m_fields.Add(Ret_Fonte_Cli, &TArticle::clientWithholding, RateMask);
    m_fields.Add(Ret_Fonte_Forn, &TArticle::supplierWithholding, RateMask);

    m_fields.Add(Activo, &TArticle::active);
    m_fields.Add(chkMovStk, &TArticle::movesStock);
    m_fields.Add(chkRotPerm, &TArticle::negativeStockAllowed);
    m_fields.Add(chkBalanca, &TArticle::weighed);
    m_fields.Add(Preco_Mult, &TArticle::multiplePrices);
    m_fields.Add(ARTIGO_DIZUDODEVE, &TArticle::inWebCatalogue);
    m_fields.Add(Artigo_SALDO, &TArticle::onClearance);
    m_fields.Add(ARTIGO_CAMPANHA, &TArticle::inCampaign);
    m_fields.Add(chkLote, &TArticle::hasBatches);
    m_fields.Add(Artigo_Serie, &TArticle::hasSerialNumbers);
    m_fields.Add(Artigo_Garantia, &TArticle::hasWarranty);
    m_fields.Add(Meses_Garantia, &TArticle::warrantyMonths);

    m_fields.Add(stock_maximo, &TArticle::maximumStock, QuantityMask);
    m_fields.Add(stock_minimo, &TArticle::minimumStock, QuantityMask);
    m_fields.Add(STOCK_EXISTENTE, &TArticle::stock, QuantityMask);
    m_fields.Add(OBSERVACOES, &TArticle::notes);
    m_fields.Add(EcoREEE, &TArticle::ecoREEEId);
    m_fields.Add(EcoValor, &TArticle::ecoValorId);
    m_fields.Add(Produtor, &TArticle::producer);
    // The first currency takes maskPr and the second mask2, the same pair that the printed price
    // list uses.
    m_fields.Add(ultimo_preco_custo1, &TArticle::cost1, Company().maskPr);
    m_fields.Add(ultimo_preco_custo2, &TArticle::cost2, Company().mask2);
    m_fields.Add(MARGEM_COMERC, &TArticle::commercialMargin, RateMask);
    m_fields.Add(margens, &TArticle::marginId);
    m_fields.Add(calculo, &TArticle::pricedByMargin);
}

// Adds to what the list already has, so a second call would double the entries. They follow
// DES_ID, not the alphabet, and there is no blank one: Qt makes the first entry added to an empty
// list the current one, so that is the choice until another is set.
static void ListCodes(QComboBox *list, const QString &type)
{
    for (const TRow &row : ReadRows(
             "SELECT DES_CODIGO, DES_DESCR FROM DESCRICOES WHERE DES_TIPO = :TIPO ORDER BY DES_ID", {{"TIPO", type}}))
        list->addItem(row.Text("DES_DESCR"), row.Text("DES_CODIGO"));
}

// Both recycling lists come from one table, and the kind passed as the parameter TIPO keeps the
// rows of the one apart from those of the other.
static TChoices RecyclingTaxes(const QString &kind)
{
    return {.table = "TAXAS_RECICL",
            .key = "TXR_ID",
            .text = "TXR_DESCR",
            .companyColumn = "TXR_ID_EMPRESA",
            .condition = "TXR_TTXR_ID = :TIPO",
            .params = {{"TIPO", kind}},
            .menuItem = "Taxasdereciclagem1"};
}

// Meant to run once for each card, because the three plain lists are appended to without being
// cleared.
void TFichaArtigoDlg::LoadLookupLists()
{
    ListCodes(Tipos, "ProdType");
    ListCodes(Categorias, "ProdCat");
    // The entries go in by enum value from 0 up to and including ChoiceGroup, so that the position
    // equals the value, as ShownComposite() expects. A kind placed after ChoiceGroup would not be
    // listed until this bound is moved.
    for (int kind = 0; kind <= int(TComposite::ChoiceGroup); ++kind)
        lstTipoComp->addItem(CompositeCaption(TComposite(kind)));
    // The region only sorts and does not filter: rates of other regions stay in the list. Of two
    // rates of 23, the one of the company's region counts as 0 and comes before the other, which
    // counts as 1; the code settles what is still equal. The pick function reads the key when it
    // is called, so it starts from the rate chosen at that moment.
    lstIvas->SetChoices({.table = "IVAS",
                         .key = "IVA_ID",
                         .text = VatRateText,
                         .params = {{"REGIAO", GetCompanyTaxRegion()}},
                         .orderBy = "IVA_TAX, IIF(IVA_REGION = :REGIAO, 0, 1), IVA_CODE",
                         .menuItem = "TaxasdeIVA1",
                         .pick = [this] { return ChangeVatRate(lstIvas->Key()); }});
    // Both lists offer the same units; nothing here keeps the second from being the same as the
    // first.
    for (TKeyCombo *units : {Unidades, Unidades2})
        units->SetChoices({.table = "UNIDADES",
                           .key = "ID_UNIDADE",
                           .text = "UNIDADE",
                           .activeColumn = "UND_ATIVO",
                           .menuItem = "Unidades1"});
    familias->SetChoices(
        {.table = "FAMILIAS", .key = "CODIGO_FAMILIA", .activeColumn = "FAM_ATIVO", .menuItem = "Famliasdeartigos1"});
    // Unlike the other lists here, this one names no active column, and it has a pick function of
    // its own that opens over this card.
    FORNECEDORES->SetChoices({.table = "FORNECEDORES",
                              .key = "CODIGO_FORNECEDOR",
                              .text = "NOME",
                              .menuItem = "Fornecedores1",
                              .pick = [this] { return PickSupplier(this); }});
    Fabricantes->SetChoices({.table = "FABRICANTES",
                             .key = "FAB_ID",
                             .text = "FAB_DESCRICAO",
                             .activeColumn = "FAB_ATIVO",
                             .companyColumn = "FAB_ID_EMPRESA",
                             .menuItem = "Fabricantes1"});
    ARMAZENS->SetChoices(
        {.table = "ARMAZENS", .key = "CODIGO_ARMAZEM", .activeColumn = "ARM_ATIVO", .menuItem = "Armazns1"});
    margens->SetChoices(
        {.table = "MARGEM", .key = "ID_MARGEM", .activeColumn = "MRG_ATIVO", .menuItem = "DescriodeMargens1"});
    EcoREEE->SetChoices(RecyclingTaxes("ER"));
    EcoValor->SetChoices(RecyclingTaxes("EV"));
}

// Clears the chosen model first, as it belongs to the manufacturer listed before. To show a stored
// article, call this before setting its model, or the model is lost.
void TFichaArtigoDlg::ListModels(int manufacturerId)
{
    Modelos->SetKey(0);
    Modelos->SetChoices({.table = "MODELOS",
                         .key = "MOD_ID",
                         .text = "MOD_DESCRICAO",
                         .activeColumn = "MOD_ATIVO",
                         .companyColumn = "MOD_ID_EMPRESA",
                         .condition = "MOD_FAB_ID = :FABRICANTE",
                         .params = {{"FABRICANTE", manufacturerId}},
                         .menuItem = "Modelos1"});
}

// Works as ListModels() does, so the location has to be set after this call and not before it.
void TFichaArtigoDlg::ListLocations(int warehouseId)
{
    LOCALIZACOES->SetKey(0);
    // The second half of the condition leaves the list empty when no warehouse is chosen: with
    // warehouseId 0 the first half alone would bring up locations stored under warehouse 0.
    LOCALIZACOES->SetChoices({.table = "LOCALIZACOES",
                              .key = "CODIGO_LOCALIZACAO",
                              .activeColumn = "LOC_ATIVO",
                              .condition = "CODIGO_ARMAZEM = :ARMAZEM AND CODIGO_ARMAZEM <> 0",
                              .params = {{"ARMAZEM", warehouseId}},
                              .menuItem = "Localizaes1"});
}
