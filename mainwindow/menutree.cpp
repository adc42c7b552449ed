/*
 * Describes the main menu and the documents' context menu as flat tables and turns them into Qt
 * menus. Each row has a depth, a caption, a name, a command and options; Build walks the rows in
 * order and lets the depth decide which menu an entry goes into, and SetUp applies the options and
 * connects the command. Small adapters give methods, plain functions, dialogs and table names the
 * one form of a TMenuCommand, which gets the main window and the entry's name when it runs. A row
 * without a command opens the report of its own name, if there is one.
 */
#include "mainwindow/menutree.h"

#include "atcomm/authority/atcommands.h"
#include "atcomm/einvoice/screens/einvoicecommands.h"
#include "backup/backupentries.h"
#include "backup/log/backuplogscreen.h"
#include "certification/seriesscreen.h"
#include "dormant/layouts/configdocsdlg.h"
#include "frame/data/dataprotection.h"
#include "frame/dialogs/showaddress.h"
#include "frame/menus/grlbotoes.h"
#include "frame/menus/menufavorites.h"
#include "frame/start/contacts.h"
#include "frame/start/grlsplashdlg.h"
#include "frame/users/rights.h"
#include "frame/users/usercolors.h"
#include "mainwindow/adminloglist.h"
#include "mainwindow/doccommands.h"
#include "mainwindow/docprinting.h"
#include "mainwindow/mainform.h"
#include "mainwindow/opening.h"
#include "masterdata/articles/lists/articleslist.h"
#include "masterdata/articles/lists/batchlists.h"
#include "masterdata/articles/lists/margins.h"
#include "masterdata/clients/clientslist.h"
#include "masterdata/company/docposcfgdlg.h"
#include "masterdata/suppliers/supplierslist.h"
#include "masterdata/tables/referencetables.h"
#include "masterdata/worksheets/worksheetslist.h"
#include "platform/forms/component.h"
#include "platform/forms/menuletters.h"
#include "printing/designer/documentdesigns.h"
#include "printing/settings/paramdocdlg.h"
#include "purchases/batches/distlotesdlg.h"
#include "purchases/campaigns/saldosdlg.h"
#include "purchases/composing/compordecompordlg.h"
#include "reports/reports.h"
#include "sales/lists/projects.h"
#include "sales/lists/seriallists.h"
#include "sales/subscriptions/subscriptionlists.h"
#include "support/directsupport.h"
#include "support/maker/export2webdlg.h"
#include "taxfiles/saft/saf_tpt_dlg.h"
#include "taxfiles/saft/saftcommands.h"
#include "taxfiles/stock/stockscreen.h"
#include "taxfiles/transport/sendlog.h"
#include "taxfiles/transport/transportscreen.h"

#include <QKeyEvent>
#include <QMenuBar>

namespace {

// Wraps a method of the main window that takes nothing and returns nothing. The form is not bound
// here but passed in with each click, which is why the tables can be built without a window at
// hand.
TMenuCommand Own(void (TMainForm::*command)())
{
    return [command](TMainForm &form, const QString &) { (form.*command)(); };
}

// For functions that need neither window nor item. The parameter is a plain function pointer, so a
// lambda given here must not capture; one that needs an argument writes it out, as
// ExecColorDlg(-1) does in the table.
TMenuCommand Do(void (*command)())
{
    return [command](TMainForm &, const QString &) { command(); };
}

// Hands the main window over as owner, which a dialog can take as its parent. As with Do, the
// lambdas in the table fit only because they capture nothing.
TMenuCommand Over(void (*command)(QWidget *owner))
{
    return [command](TMainForm &form, const QString &) { command(&form); };
}

// Puts a condition before another command: MayUseDocs is asked at the moment of the click, not
// when the menu is built, and with false the command does not run. The inner command is copied
// into the new one, so the argument may be a temporary.
TMenuCommand OnDocs(const TMenuCommand &command)
{
    return [command](TMainForm &form, const QString &item) {
        if (MayUseDocs(form.Docs()))
            command(form, item);
    };
}

// Lets the table name a method of the window directly; Own turns it into a command, and the
// overload above adds the condition.
TMenuCommand OnDocs(void (TMainForm::*command)())
{
    return OnDocs(Own(command));
}

TMenuCommand OnDocs(void (*command)(TDocPage &))
{
    // The lambda captures, so it cannot become a function pointer and the call goes to the
    // overload for TMenuCommand, not back to this one.
    return OnDocs([command](TMainForm &form, const QString &) { command(form.Docs()); });
}

TMenuCommand OnSelectedDoc(void (*command)(int docCode, QWidget *owner))
{
    // The code is read only once MayUseDocs has agreed, and anew with each click, so the function
    // works on the document selected at that moment.
    return OnDocs([command](TMainForm &form, const QString &) { command(form.Docs().SelectedDoc().code, &form); });
}

TMenuCommand Table(const QString &table)
{
    // The name is captured as a copy. The parameter refers to a string made from the literal in
    // the table, which is gone as soon as the row is built.
    return [table](TMainForm &, const QString &) { ShowReferenceTable(table); };
}

TMenuCommand Page(QString TContactos::*address)
{
    // The pointer to member says which address is meant; its value is read with each click, so a
    // changed address counts without building the menu anew. Items whose address is empty are
    // hidden by LoadMenuSettings.
    return [address](TMainForm &form, const QString &) { ShowAddress(ReadContactData().*address, &form); };
}

TMenuCommand Designer(quint32 group, TTemplateKind kind)
{
    // CheckTemplates stands on both sides of the designer. False beforehand keeps the designer
    // closed; afterwards it runs again on what was edited, and its result no longer decides
    // anything.
    return [group, kind](TMainForm &form, const QString &) {
        if (!CheckTemplates(form))
            return;
        ExecCfgDoc(DocumentDesign(group, kind));
        CheckTemplates(form);
    };
}

// Short names keep the rows below readable. The options are bits and may be joined, as in Hidden |
// SupervisorsOnly.
constexpr auto Hidden = TMenuEntry::Hidden;
constexpr auto Checkable = TMenuEntry::Checkable;
constexpr auto Unrestricted = TMenuEntry::Unrestricted;
constexpr auto SupervisorsOnly = TMenuEntry::SupervisorsOnly;
// A separator needs the depth of the entries around it, since Build closes every menu that lies
// deeper. Separator1 between two rows of depth 2 would end their submenu, and the row after it
// would find no menu to go into.
const TMenuEntry Separator1{1, "-"};
const TMenuEntry Separator2{2, "-"};

}  // namespace

// The order of the rows is the order on the screen, and a row belongs to the nearest row above it
// with a smaller depth. The depth may grow only by one, and only right after the row that is to
// head the submenu. The name is more than a label: the window finds items by it, and a row without
// a command uses it as the key of its report. An ampersand in a caption marks the letter that
// opens the entry.
std::span<const TMenuEntry> MainMenuTree()
{
    // Static, because the span that is returned and the connections made in SetUp refer to these
    // rows for as long as the menu lives. The array is filled at the first call.
    static const TMenuEntry tree[] = {
        {0, "&Tabelas", "Tabelas1"},
        {1, "Clientes", "Clientes1", Over(ShowClientsList)},
        {1, "Fornecedores", "Fornecedores1", Over(ShowSuppliersList)},
        {1, "Artigos", "Artigos2"},
        {2, "Artigos", "Artigos1", Do(ShowArticlesList)},
        {2, "Preçário", "Prerio2", Table("PRECARIO")},
        {2, "Margens", "Margem1"},
        {3, "Tipos de Margens", "DescriodeMargens1", Table("MARGEM")},
        {3, "Definição de Margens", "DefiniodeMargens1", Do(ShowMarginDefinitions)},
        {2, "Saldos", "Saldos", Over([](QWidget *owner) { TSaldosDlg(TSheetKind::Clearance, owner).ShowModal(); })},
        {2, "Campanhas", "Campanhas",
         Over([](QWidget *owner) { TSaldosDlg(TSheetKind::Campaign, owner).ShowModal(); })},
        Separator2,
        {2, "Armazéns", "Armazns1", Table("ARMAZENS")},
        {2, "Localizações", "Localizaes1", Table("LOCALIZACOES")},
        {2, "Famílias de artigos", "Famliasdeartigos1", Table("FAMILIAS")},
        {2, "Unidades", "Unidades1", Table("UNIDADES")},
        {2, "Fabricantes", "Fabricantes1", Table("FABRICANTES")},
        {2, "Modelos", "Modelos1", Table("MODELOS")},
        {2, "Publicações Técnicas", "PublicaesTcnicas2", Table("PUBLIC_TECNICAS")},
        {2, "Taxas de I.V.A.", "TaxasdeIVA1", Own(&TMainForm::ShowVatTable)},
        {2, "Taxas de reciclagem", "Taxasdereciclagem1", Table("TAXAS_RECICL")},
        Separator2,
        {2, "Lotes", "Lotes1"},
        {3, "Tipos de Lote", "TiposdeLote1", Table("LOTES_CAB")},
        {3, "Descrições do Lote", "DescriesdoLote1", Do(ShowBatchCaptions)},
        {2, "Números de Série", "Num_Serie", Over(EditSerialTable)},
        {2, "Números de Série - Histórico", "Histrico1", Over(ShowSerialHistories)},
        Separator1,
        {1, "Tipos de Cliente", "TiposdeCliente1", Table("TIPOS_CLIENTE")},
        {1, "Bancos", "Bancos1", Table("BANCOS")},
        {1, "Condições de pagamento", "Condiesdepagamento1", Table("COND_PAG")},
        {1, "Modos de Pagamento", "ModosdePagamento1", Table("MODOPAG")},
        {1, "Modos de expedição", "Modosdeexpedio1", Table("MODOEXP")},
        {1, "Vendedores", "Vendedores1", Table("VENDEDORES")},
        {1, "Zonas", "Zonas1", Table("ZONAS")},
        {1, "Situações", "Situacoes1", Table("SITUACOES")},
        {1, "Projetos", "Projectos1", Over(ShowProjectos)},
        {1, "Descrições para faturação", "Descriesparafacturao1", Table("DOC_DESCRICOES")},

        {0, "M&ovimentos", "Movimentos2"},
        {1, "Folhas de obra", "Folhasdeobra1", Over(ShowWorkSheetsList)},
        {1, "Avenças", "Avencas1", Over(EvAvencas)},
        {1, "Processamento de avenças", "AvencasProces1", Over(EvAvencasProces)},
        {1, "Movimentos de caixa", "Movimentos1", Table("MOVIMENTOS")},
        Separator1,
        {1, "Distribuição de Lotes", "DistribuiodeLotes1",
         Over([](QWidget *owner) { TDistLotesDlg{owner}.ShowModal(); })},
        {1, "Ativar / Desativar Lotes", "ActivarDesactivarLotes1", Do(ShowBatchStates)},
        {1, "Compor / decompor artigos antes da venda", "Comprartigs1",
         Over([](QWidget *owner) { TComporDecomporDlg{owner}.ShowModal(); })},
        Separator1,
        {1, "Controlo de Importações", "ControlodeImportaes1"},
        {1, "Documentos de RIC a retificar", "FaturasdeRICaRetificar1"},
        {1, "Impressão em série", "Impressaoemserie1", OnDocs(PrintDocRange)},
        {1, "Recuperação de documentos", "mnuRecuperacaoDocs", {}, Checkable},

        {0, "&Stocks", "Stocks1"},
        {1, "Inventário", "Inventrop1"},
        {1, "Inventário à data", "Inventriodata1", Over(ShowStockInventory)},
        {1, "Distribuição de stock", "Distribuiodestock1"},
        {1, "Atualização de Margens", "ActualizaodeMargens1", Do(AskToUpdatePricesByMargins)},
        Separator1,
        {1, "Análise de stock", "Anlisedestock1"},
        {1, "Análise de stock negativo", "Anlisedestocknegativo1"},
        {1, "Artigos não movimentados", "Artigosnomovimentados1"},
        {1, "Controlo de Lotes", "ControlodeLotes1"},
        {1, "Controlo de Números de Série (Qtd)", "ControlodeNmerosdeSerieQtd1", Over(ShowSerialQuantities)},
        {1, "Controlo de Números de Série (Duplicados)", "ControlodeNmerosdeSerieDuplic1", Over(ShowSerialDuplicates)},

        {0, "&Mapas", "Mapas1"},
        {1, "&Clientes", "Clientes2"},
        {2, "Documentos Vencidos", "DocumentosVencidos1"},
        {2, "Documentos &Pendentes", "DocumentosPendentes1"},
        {2, "Documentos &Anulados", "DocumentosAnulados1"},
        {2, "Recibos / Compensações", "Recibos1"},
        {2, "Retificações de RIC", "RetificacoesdeRIC1"},
        {2, "Vendas", "Vendas1"},
        {2, "Vendas Agrupadas (recapitulativo)", "VendasAgrupadas1"},
        {2, "Vendas de Artigos", "VendasdeProdutos1"},
        {2, "Encomendas", "Encomendas1"},
        {2, "Folhas de Obra", "FolhasdeObra2"},
        {2, "Resumo de vendas", "FechoPOS1", {}, Hidden | SupervisorsOnly},
        {2, "Folha de Caixa (sem efeito)", "FolhadeCaixa1", {}, Hidden | Unrestricted},
        {2, "Folha de Caixa", "Folhadecaixadetalhada1", {}, Hidden},
        {1, "&Fornecedores", "Fornecedores2"},
        {2, "Documentos Vencidos", "DocumentosVencidos2"},
        {2, "Documentos Pendentes", "DocumentosPendentes2"},
        {2, "Documentos &Anulados", "DocumentosAnulados2"},
        {2, "Pagamentos", "Pagamentos1"},
        {2, "Compras", "Compras1"},
        {2, "Compras Agrupadas (recapitulativo)", "ComprasAgrupadas1"},
        {2, "Encomendas", "Encomendas2"},
        {1, "&Artigos", "Artigos3"},
        {2, "&Preçário", "Precrio1"},
        {2, "&Stock por Armazém / Localização", "StockporArmazmLocalizao1"},
        {2, "Por &distribuir em Lotes", "PordistribuiremLotes1"},
        {1, "&Diversos", "Diversos3"},
        {2, "&Etiquetas", "Etiquetas1"},
        {3, "Artigos (Standard)", "Standard1"},
        {3, "Artigos (Avançado)", "Artigos7", Do(ShowArticleLabelsList)},
        {2, "&Mailing", "Mailing1"},
        {3, "Clientes (Standard)", "Standard2"},
        {3, "Clientes (Avançado)", "Clientes4", Over(ShowClientsMailing)},
        {3, "Fornecedores (Avançado)", "Fornecedores4", Over(ShowSuppliersMailing)},

        {0, "&Relatórios", "Relatorios1"},
        {1, "&Clientes", "Clientes3"},
        {2, "&Documentos", "Documentos1"},
        {2, "Artigos", "Artigos5"},
        {2, "Análise Cliente / Artigo", "AnliseClienteArtigo1"},
        {2, "Consignações", "Consignaes2"},
        {2, "IVA de Clientes", "IvadeVendas1"},
        {2, "Vendas / Tipo Artigo", "VendasTipoArtigo1"},
        {2, "Análise de Vendas", "Anliseentredatas1"},
        {2, "Análise Mensal", "AnliseMensal1", {}, Hidden},
        {2, "Análise Anual", "AnliseAnual1", {}, Hidden},
        {2, "&Melhores", "Melhores1"},
        {2, "Hist. Alterações", "HistAlteraes1", {}, Hidden},
        {1, "&Fornecedores", "Fornecedores3"},
        {2, "Documentos", "Documentos2"},
        {2, "Artigos", "Artigos6"},
        {2, "Análise Fornecedor / Artigo", "AnliseFornecedorArtigo1"},
        {2, "Consignações", "Consignaes1"},
        {2, "IVA de Fornecedores", "IvadeCompras1"},
        {2, "Análise de Compras", "AnliseMensal2"},
        {2, "Análise Anual", "AnliseAnual2", {}, Hidden},
        {2, "Melhores", "Melhores2"},
        {1, "&Artigos", "Artigos4"},
        {2, "Análise Artigo / Cliente", "AnliseArtigoCliente1"},
        {2, "Análise Artigo / Fornecedor", "AnliseArtigoFornecedor1"},
        {2, "Artigos Consignados de Clientes", "ArtigosConsignadosdeClientes1"},
        {2, "Artigos Consignados de Fornecedores", "ArtigosConsignadosdeFornecedores1"},
        {2, "Top de vendas (10 melhores)", "AnlisedeMovimentaoMelhores1"},
        {2, "Análise de Movimentação (Qtd)", "AnlisedemovimentaoQtd1"},
        {2, "Análise de Movimentação (Valor)", "AnlisedeMovimentaoValor1"},
        {2, "Números de Série", "NmerosdeSrie2", Over(ShowSerialReport)},
        {2, "Movimentação", "Movimentao1"},
        {2, "Movimentação detalhada", "MovimentaoDet"},
        {2, "Movimentação por Fornecedor", "MovimentaoporFornecedor1"},
        {2, "Taxas de reciclagem das vendas", "RelTaxasReciclagem"},
        {2, "Lucro por Artigo", "LucroporArtigo1"},
        {1, "&Diversos", "Diversos2"},
        {2, "Vendedores - Artigos / Encomenda", "VendedoresArtigosEncomenda1"},
        {2, "Vendedores - Artigos / Faturação", "VendedoresArtigosFacturao1"},
        {2, "Análise de Vendedores", "AnlisedeVendedores1"},
        {2, "Rappel de Vendas", "RappeldeVendas1"},
        {2, "Rappel de Compras", "RappeldeCompras1"},
        {2, "Lucro por Documento", "LucroporDocumento1"},

        {0, "&Diversos", "Diversos1"},
        {1, "Ponto de situação", "Pontodesituacao1", Own(&TMainForm::ShowStatusOverview)},
        Separator1,
        {1, "Documentos de faturação (envio à AT)", "SubmenuEnvioAT"},
        {2, "Criar ficheiro mensal (via e-fatura)", "EnvioManualAT", Over(ExportMonthlyInvoiceFile)},
        {2, "Envio direto de documentos (via internet)", "EnvioDirectoAT", Over(ComunicarDocumentosAT)},
        Separator2,
        {2, "Log de envios diretos de documentos", "LogEnvioDirecto",
         Over([](QWidget *owner) { ShowATSendLog(TSendLog::Documents, owner); })},
        {1, "Códigos de documentos de transporte", "Documentosdetransporte1",
         Over([](QWidget *owner) { ShowTransportDocs(false, owner); })},
        {1, "Inventário de existências (envio à AT)", "InventariodeExistenciasAT", Over(ShowStockInventory)},
        {1, "Análise e criação do ficheiro de auditoria (SAF-T PT)", "GerarficheirodeauditoriaSAFTPT1",
         Over([](QWidget *owner) { TSAF_TPT_Dlg(owner).ShowModal(); })},
        {1, "Importação de ficheiros SAF-T (PT)", "ImportSAFTPT", Own(&TMainForm::ImportSaft)},
        Separator1,
        {1, "Criar cópia de segurança", "Criarcpiadesegurana1", Own(&TMainForm::Criarcpiadesegurana1Click)},
        {1, "Restaurar cópia de segurança", "Restaurarcpiadesegurana1", Own(&TMainForm::Restaurarcpiadesegurana1Click)},
        {1, "Log das cópias de segurança", "LogCopiasSeg", Over(ShowBackupLog)},
        {1, "Reparar dados", "Reparardados1", Own(&TMainForm::Reparardados1Click)},
        {1, "Enviar dados para o Centro Nova", "DizudoDevedados1", Over(SendCatalogue)},
        Separator1,
        {1, "Configurar empresa", "Configuraodaempresa1", Own(&TMainForm::ShowCompanySettings)},
        {1, "Utilizadores", "Utilizadores1", Own(&TMainForm::ShowUsers), SupervisorsOnly},
        {1, "Log administrativo", "Logadministrativo1", Do(ShowAdminLog)},
        {1, "Proteção de dados (RGPD)", "RGPD1", Do([] { RunDataProtectionApp("1"); })},
        {1, "Configurações diversas", "Configuraesdiversas1"},
        {2, "Séries de faturação", "Seriesdefaturacao1", Do([] { ShowSeries(); })},
        {2, "Preferências de faturação", "PreferenciasdeFacturao1", Do([] { TDocPosCfgDlg().ShowModal(); })},
        {2, "Parametrização", "Parametrizao1", Do([] { TParamDocDlg().ShowModal(); })},
        {2, "Parametrização de documentos", "Parametrizaodedocumentos1",
         Do([] { TParamDocDlg(TParamDocDlg::Mode::Reduced).ShowModal(); }), Hidden},
        {2, "Configurador de documentos", "Configuradordedocumentos1"},
        {3, "Impressão", "Impresso1", Do([] { TConfigDocsDlg().ShowModal(); })},
        {2, "Configurador de modelos", "ConfiguradordeModelos1"},
        {3, "Faturação Clientes", "FacturaoClientes1"},
        {4, "Normais", "FacturaoClientes1N", Designer(TemplateGroup::Sales, TTemplateKind::Document)},
        {4, "Talões", "FacturaoClientes1T", Designer(TemplateGroup::Sales, TTemplateKind::Ticket)},
        {3, "Faturação Fornecedores", "FacturaoFornecedores1"},
        {4, "Normais", "FacturaoFornecedores1N", Designer(TemplateGroup::Purchases, TTemplateKind::Document)},
        {4, "Talões", "FacturaoFornecedores1T", Designer(TemplateGroup::Purchases, TTemplateKind::Ticket)},
        {3, "Recibos", "RecibosCfg1"},
        {4, "Normais", "RecibosCfg1N", Designer(TemplateGroup::Receipts, TTemplateKind::Document)},
        {4, "Talões", "RecibosCfg1T", Designer(TemplateGroup::Receipts, TTemplateKind::Ticket)},
        {3, "Retificação de RIC", "RetifRICCfg1"},
        {4, "Normais", "RetifRICCfg1N", Designer(TemplateGroup::Rectifications, TTemplateKind::Document)},
        {4, "Talões", "RetifRICCfg1T", Designer(TemplateGroup::Rectifications, TTemplateKind::Ticket)},
        {2, "Configurar integrações", "ConfigurarIntegracoesFE1", Over(ShowPlatformSettings)},
        Separator2,
        {2, "Personalizar Cores", "PersonalizarCores1", Do([] { ExecColorDlg(-1); })},
        {2, "Personalizar barra de atalhos", "Barradeatalhos1", Do([] { ExecShortcutBarDlg(); })},
        {2, "Configurar favoritos", "ConfigFavoritos1", Do(ExecMenuFavoritesDlg)},
        {2, "Validade de Password", "ValidadePassword1", Own(&TMainForm::ShowPasswordValidity)},
        {2, "Controlo de entrada rápido", "mnAcessoRapido", Own(&TMainForm::KeepQuickAccess), Checkable},
        {2, "Teclado virtual", "Tecladovirtual1", Own(&TMainForm::SwitchKeyboard), Checkable},
        {2, "Verificar suporte direto no arranque", "VerificarSuportedirectonoarranque1",
         Own(&TMainForm::KeepSupportCheck), Checkable},
        Separator1,
        {1, "Mudar de empresa", "Mudardeempresa1", Own(&TMainForm::ChangeCompany)},
        {1, "Terminar sessão", "Terminarsesso1", Own(&TMainForm::LogOff), Unrestricted},

        {0, "&Ajuda", "Ajuda1", {}, Unrestricted},
        {1, "Suporte direto", "Suportedirecto1", Over(ShowDirectSupport)},
        {1, "Página na internet", "WebSite1", Page(&TContactos::web)},
        {1, "Portal Nova", "WebPortal1", Page(&TContactos::webNova)},
        {1, "Atualizações", "WebUpd1", Page(&TContactos::webUPDcmd)},
        Separator1,
        {1, "Acerca de...", "Acercade1", Do([] { ShowAboutBox(); })},
    };
    return tree;
}

// All rows have depth 0, so they hang directly on the context menu, without submenus. Each command
// goes through OnDocs or OnSelectedDoc and therefore asks MayUseDocs before it touches the page.
std::span<const TMenuEntry> DocMenuTree()
{
    // Static for the same reason as the main tree: SetUp keeps references to the rows.
    static const TMenuEntry tree[] = {
        {0, "Imprimir documento", "Imprimirdocumento1", OnDocs(PrintSelectedDoc)},
        {0, "Nº Serie", "NSerie1", OnDocs(ShowSelectedDocSerials)},
        {0, "-"},
        {0, "Ficha", "Fichacliente1", OnDocs(&TMainForm::ShowDocPartyCard)},
        {0, "Conta corrente", "Contacorrente1", OnDocs(ShowSelectedDocAccount)},
        {0, "Recibo", "Recibo1", OnDocs(SettleSelectedDoc)},
        {0, "-"},
        {0, "Situação", "Situacao1", OnDocs(&TMainForm::SetDocSituation)},
        {0, "Estado", "Estado1", OnDocs(&TMainForm::ChangeDocState)},
        {0, "-"},
        {0, "Exportar fatura eletrónica XML", "FaturaEletrnica1", OnSelectedDoc(ExportEInvoice)},
        {0, "Saphety - PDF", "SaphetyPDF1", OnSelectedDoc(ShowPdfDelivery)},
        {0, "Saphety - Fatura eletrónica", "SaphetyFaturaEletronica1", OnSelectedDoc(ShowEInvoiceDelivery)},
    };
    return tree;
}

static void OpenReport(TMainForm &form, const QString &item)
{
    // The name of the menu entry is the key of the report, so renaming a row without a command
    // also changes which report it asks for.
    ShowReport({.key = item, .owner = &form});
    // Some have buttons that issue or cancel documents.
    form.RefreshDocs();
}

static void SetUp(QAction *item, const TMenuEntry &entry, TMainForm &form)
{
    // A hidden entry is still created with its name and its command, so it can be found and shown
    // later; only its place in the menu is missing.
    item->setVisible(!(entry.options & Hidden));
    // A row may be checkable and have no command, as mnuRecuperacaoDocs is: a click then just
    // switches the check, and whoever listens to toggled reacts.
    item->setCheckable(entry.options & Checkable);
    // The tags only mark the item for the code that deals with rights; nothing here enables or
    // disables it.
    if (entry.options & Unrestricted)
        SetTag(item, MenuTag::Free);
    if (entry.options & SupervisorsOnly)
        SetTag(item, MenuTag::SupervisorsOnly);
    // A command of its own goes before a report of the same name. For Vendas1, which has none,
    // FindReport is asked, and if it knows the name, OpenReport becomes the command. With neither,
    // the command stays empty.
    const TMenuCommand command = !entry.command && FindReport(entry.name) ? OpenReport : entry.command;
    // An empty command must not be connected, since calling it would throw. Headings of submenus
    // usually end here. The connection hangs on triggered, so a check set in code runs nothing,
    // and it has the form as its context, so it ends together with the form. The row is held by
    // reference, the command as a copy.
    if (command)
        QObject::connect(item, &QAction::triggered, &form, [&form, &entry, command] { command(form, entry.name); });
}

namespace {

// Where the focus goes back to, the bar notes anew with each menu that its letter opens. While it has the focus itself,
// since another menu was just left, it would note itself.
class TFocusBeforeBar : public QObject
{
public:
    // The bar becomes the parent, so the object needs no owner elsewhere and is destroyed along
    // with the bar.
    explicit TFocusBeforeBar(QMenuBar *bar) : QObject(bar), m_bar(bar)
    {
        bar->installEventFilter(this);
        // Listens to the whole application, because the focus may come from any widget. If it
        // comes from none, before is null, and the widget noted earlier is kept.
        connect(qApp, &QApplication::focusChanged, this, [this](QWidget *before, QWidget *now) {
            if (now == m_bar && before)
                m_before = before;
        });
    }
    bool eventFilter(QObject *, QEvent *event) override
    {
        // Suppose the focus is in the list and Alt+T opens the first menu: the list is noted. If
        // that menu is left and the bar keeps the focus, Alt+O arrives here as a Shortcut event;
        // the list gets the focus back first, and the bar then takes it from the list once more
        // instead of from itself.
        if (event->type() == QEvent::Shortcut && m_bar->hasFocus() && m_before)
            m_before->setFocus();
        // The event is not used up, so the bar still opens the menu that belongs to the letter.
        return false;
    }

private:
    // Also the parent of this object, so the pointer stays valid until the bar itself is being
    // destroyed.
    QMenuBar *m_bar;
    // Becomes null by itself when the widget is deleted, for instance in a dialog that has been
    // closed. The test in eventFilter then fails, and the focus stays where it is.
    QPointer<QWidget> m_before;
};

}  // namespace

// Bar and menu have the same calls and no common class that has them.
template <class T>
static void Build(T *root, std::span<const TMenuEntry> tree, TMainForm &form)
{
    // Works as a stack: the menu at index n holds the entries of depth n + 1. Entries of depth 0
    // go straight to the root.
    std::vector<QMenu *> open;  // the menus that lead to the current entry
    for (size_t i = 0; i < tree.size(); ++i) {
        const TMenuEntry &entry = tree[i];
        // Cutting the stack to the depth of the entry closes the submenus that ended before it.
        // Below "Definição de Margens" it holds Tabelas1, Artigos2 and Margem1; "Saldos" has depth
        // 2, so Margem1 drops out and Artigos2 is the last. If the depth jumped by more than one,
        // the stack would be filled up with null, and the entry would land in the root.
        open.resize(size_t(entry.depth));
        // Null stands for the root, which cannot be kept in the stack, since it may be a menu bar
        // and not a menu.
        QMenu *menu = open.empty() ? nullptr : open.back();
        if (entry.caption == "-") {
            menu ? menu->addSeparator() : root->addSeparator();
        } else if (i + 1 < tree.size() && tree[i + 1].depth > entry.depth) {
            QMenu *submenu = menu ? menu->addMenu(entry.caption) : root->addMenu(entry.caption);
            // The name goes to the menu and not to the action that stands for it in the menu
            // above, whereas a plain item carries its name itself. A search by name has to take
            // both into account.
            submenu->setObjectName(entry.name);
            GoByLetters(submenu);
            // Visibility, tags and command belong to the action that opens the submenu, so hiding
            // it takes everything below it out of sight.
            SetUp(submenu->menuAction(), entry, form);
            // Has to follow at once: the next row is deeper by the test above and looks for its
            // menu at the end of the stack.
            open.push_back(submenu);
        } else {
            QAction *item = menu ? menu->addAction(entry.caption) : root->addAction(entry.caption);
            item->setObjectName(entry.name);
            // Also reached by rows that have neither command nor report; they stay in the menu as
            // items without a connection.
            SetUp(item, entry, form);
        }
    }
}

// Meant to be called once for a bar: a second call would add all menus again and set a second
// watcher on the focus. The tree has to outlive the bar, because the connections refer to its
// rows.
void BuildMenu(QMenuBar *bar, std::span<const TMenuEntry> tree, TMainForm &form)
{
    Build(bar, tree, form);
    // Not kept in a variable, as it belongs to the bar that it gets as its parent.
    new TFocusBeforeBar(bar);
}

void BuildMenu(QMenu *menu, std::span<const TMenuEntry> tree, TMainForm &form)
{
    Build(menu, tree, form);
    // Build does this for each submenu it creates but not for the root, which here is a menu
    // itself and needs it too.
    GoByLetters(menu);
}
