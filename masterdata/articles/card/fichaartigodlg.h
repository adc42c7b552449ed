/*
 * Declares the dialog that shows, edits, saves and prints one article, with its controls as public
 * members so that the printing code can read them from outside. ShowArticle() takes a TArticle for
 * the controls and ReadControls() gives one back, while m_fields pairs most controls with the
 * article member they stand for. The private methods of the first group set the form up:
 * BuildLayout() has to come before DressControls(), which hides a tab that the layout creates.
 * ListModels() and ListLocations() stand apart from that setup, since their lists depend on a
 * manufacturer or a warehouse and are filled again for another one.
 */
#pragma once

#include "masterdata/articles/card/articlefields.h"
#include "masterdata/articles/card/articlepicture.h"
#include "masterdata/articles/card/pricegrid.h"
#include "masterdata/cards/cardform.h"
#include "masterdata/cards/keycombo.h"
#include "platform/forms/numberedit.h"

#include <QLabel>
#include <QPlainTextEdit>
#include <QTabWidget>

// The card of an article. A new one takes two presses of the main button: the first stores it and opens its prices,
// batches and composition, the second stores those.
class TFichaArtigoDlg : public TCardForm
{
    Q_OBJECT

public:
    explicit TFichaArtigoDlg(const TCardRequest &request, QWidget *owner = nullptr);

    // Of the article that was written last, also when the card was then closed without saving; 0 when none was.
    int WrittenId() const { return m_writtenId; }

    // The initialisers of the controls run in the order of declaration, after the constructor of
    // TCardForm and before the body of this class's own constructor. So that body, and whatever it
    // calls, finds all of them made, while code in the base constructor must not count on them.
    TNumberEdit *Numero = Make<TNumberEdit>("Numero");
    QLineEdit *Referencia = Make<QLineEdit>("Referencia");
    QLineEdit *Referencia_Fornecedor = Make<QLineEdit>("Referencia_Fornecedor");
    QLineEdit *Referencia_CodBarras = Make<QLineEdit>("Referencia_CodBarras");
    QLineEdit *Descricao = Make<QLineEdit>("Descricao");
    QLineEdit *Descricao_abreviada = Make<QLineEdit>("Descricao_abreviada");
    // A TKeyCombo answers the number of the chosen row through Key(), with 0 for no choice. The
    // plain QComboBox lists differ: Tipos and Categorias carry a text code as the data of each
    // entry, and lstTipoComp goes by position alone.
    TKeyCombo *lstIvas = Make<TKeyCombo>("lstIvas");
    QComboBox *Tipos = Make<QComboBox>("Tipos");
    QComboBox *Categorias = Make<QComboBox>("Categorias");
    TKeyCombo *Unidades = Make<TKeyCombo>("Unidades");
    TKeyCombo *Unidades2 = Make<TKeyCombo>("Unidades2");
    TNumberEdit *Qt_Unid2 = Make<TNumberEdit>("Qt_Unid2");
    TKeyCombo *familias = Make<TKeyCombo>("familias");
    TKeyCombo *FORNECEDORES = Make<TKeyCombo>("FORNECEDORES");
    TKeyCombo *Fabricantes = Make<TKeyCombo>("Fabricantes");
    TKeyCombo *Modelos = Make<TKeyCombo>("Modelos");
    TKeyCombo *ARMAZENS = Make<TKeyCombo>("ARMAZENS");
    TKeyCombo *LOCALIZACOES = Make<TKeyCombo>("LOCALIZACOES");
    QComboBox *lstTipoComp = Make<QComboBox>("lstTipoComp");
    // Shares a row with lstTipoComp, as btDefLote does with chkLote, so each button stands beside
    // the control whose details it opens.
    QToolButton *btDefComp = Make<QToolButton>("btDefComp");
    TNumberEdit *dias_entrega = Make<TNumberEdit>("dias_entrega");
    TNumberEdit *Desc_Max = Make<TNumberEdit>("Desc_Max");
    TNumberEdit *Ret_Fonte_Cli = Make<TNumberEdit>("Ret_Fonte_Cli");
    TNumberEdit *Ret_Fonte_Forn = Make<TNumberEdit>("Ret_Fonte_Forn");

    TArticlePicture *FOTOGRAFIA = Make<TArticlePicture>("FOTOGRAFIA");
    QCheckBox *Activo = Make<QCheckBox>("Activo", "Ativo");
    QCheckBox *chkMovStk = Make<QCheckBox>("chkMovStk", "Movim. Stock");
    QCheckBox *chkRotPerm = Make<QCheckBox>("chkRotPerm", "Rotura permitida");
    QCheckBox *chkBalanca = Make<QCheckBox>("chkBalanca", "Usa balança");
    QCheckBox *Preco_Mult = Make<QCheckBox>("Preco_Mult", "Preços Múltiplos");
    QCheckBox *ARTIGO_DIZUDODEVE = Make<QCheckBox>("ARTIGO_DIZUDODEVE", "No catálogo web");
    QCheckBox *Artigo_SALDO = Make<QCheckBox>("Artigo_SALDO", "Em Saldo");
    QCheckBox *ARTIGO_CAMPANHA = Make<QCheckBox>("ARTIGO_CAMPANHA", "Em Campanha");
    QCheckBox *chkLote = Make<QCheckBox>("chkLote", "Lotes");
    QToolButton *btDefLote = Make<QToolButton>("btDefLote");
    QCheckBox *Artigo_Serie = Make<QCheckBox>("Artigo_Serie", "Com Nº Série");
    QCheckBox *Artigo_Garantia = Make<QCheckBox>("Artigo_Garantia", "Garantia");
    TNumberEdit *Meses_Garantia = Make<TNumberEdit>("Meses_Garantia");

    TNumberEdit *stock_maximo = Make<TNumberEdit>("stock_maximo");
    TNumberEdit *stock_minimo = Make<TNumberEdit>("stock_minimo");
    TNumberEdit *STOCK_EXISTENTE = Make<TNumberEdit>("STOCK_EXISTENTE");
    // Read-only like STOCK_EXISTENTE, but not tied to a member of TArticle by BindFields(), so its
    // value has to be put in separately.
    TNumberEdit *QTD_POR_DIST = Make<TNumberEdit>("QTD_POR_DIST");

    QTabWidget *TabPrecario = Make<QTabWidget>("TabPrecario");
    TPriceGrid *DBGrid1 = Make<TPriceGrid>("DBGrid1");
    QLabel *lbIvaIncluido = Make<QLabel>("lbIvaIncluido", "IVA Incluido");
    QLabel *lbOrigemPrecos = Make<QLabel>("lbOrigemPrecos");
    // The same price list with the VAT setting turned round: when the company keeps prices with
    // VAT, this grid shows them without, and the reverse. It is read-only, its tab appears only
    // while Consulting() is true, and it is not printed.
    TPriceGrid *DBGridCalc = Make<TPriceGrid>("DBGridCalc");

    QTabWidget *FlatTabControl2 = Make<QTabWidget>("FlatTabControl2");
    QPlainTextEdit *OBSERVACOES = Make<QPlainTextEdit>("OBSERVACOES");
    QLabel *lbEntradaFornec = Make<QLabel>("lbEntradaFornec");
    QLabel *lbEntradaDocum = Make<QLabel>("lbEntradaDocum");
    QLabel *lbSaidaCliente = Make<QLabel>("lbSaidaCliente");
    QLabel *lbSaidaDocum = Make<QLabel>("lbSaidaDocum");
    TKeyCombo *EcoREEE = Make<TKeyCombo>("EcoREEE");
    TKeyCombo *EcoValor = Make<TKeyCombo>("EcoValor");
    QCheckBox *Produtor = Make<QCheckBox>("Produtor", "Produtor");
    QLabel *lbCompraQuant = Make<QLabel>("lbCompraQuant");
    QLabel *lbCompraPreco = Make<QLabel>("lbCompraPreco");
    QLabel *lbVendaQuant = Make<QLabel>("lbVendaQuant");
    QLabel *lbVendaPreco = Make<QLabel>("lbVendaPreco");
    TNumberEdit *ultimo_preco_custo1 = Make<TNumberEdit>("ultimo_preco_custo1");
    // The cost in the second currency. The control is hidden when the company works with one
    // currency but stays bound to TArticle::cost2, so hiding it does not take the value out of
    // m_fields.
    TNumberEdit *ultimo_preco_custo2 = Make<TNumberEdit>("ultimo_preco_custo2");
    TNumberEdit *MARGEM_COMERC = Make<TNumberEdit>("MARGEM_COMERC");
    TKeyCombo *margens = Make<TKeyCombo>("margens");
    QCheckBox *calculo = Make<QCheckBox>("calculo", "Cálculo Margem");

    QPushButton *btCompativeis = Make<QPushButton>("FlatButton5", "Co&mpatíveis");
    QPushButton *btPublicacoes = Make<QPushButton>("FlatButton6", "&Public.Técnicas");

protected:
    bool ShowRecord(int key) override;
    int SaveRecord() override;
    void PrintRecord() override;
    void OnClose() override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    // Positions of the pages in TabPrecario, used as tab indexes. They have to follow the order in
    // which PriceTabs() lists its pages, or DressControls() would hide the wrong one.
    enum PriceTab { KeptPrices, ComputedPrices };
    // Positions of the pages in FlatTabControl2, in the order in which SideTabs() lists them; a
    // page added or moved there needs the same change here.
    enum SideTab { Notes, LastDocuments, TaxesAndMovements, CostAndMargin };

    // fichaartigolayout.cpp
    LayoutItem MainFields();
    LayoutItem Options();
    LayoutItem PriceTabs();
    LayoutItem SideTabs();
    void BuildLayout();
    void DressControls();
    void BindFields();
    void LoadLookupLists();
    void ListModels(int manufacturerId);
    void ListLocations(int warehouseId);

    void ConnectControls();
    // Casts the position in the list straight to the enum, which holds because LoadLookupLists()
    // adds the kinds in enum order from 0: the third entry has index 2 and is the kind of value 2.
    // An empty list has index -1, which is none of the listed kinds, so this is of use only after
    // the list is filled.
    TComposite ShownComposite() const { return TComposite(lstTipoComp->currentIndex()); }
    TArticle NextArticle() const;
    void ShowArticle(const TArticle &article);
    void ShowAccess();
    void ShowPrices();
    void ShowUndistributed();
    void WarnOfNoPriceList();
    void ShowComputedPrices();
    void ShowLastMovements();
    TArticle ReadControls() const;

    void MarkMissingReference();
    void TiposClick();
    void lstTipoCompClick();
    void btDefCompClick();
    void DropUnusedComposition();
    void chkLoteClick();
    bool EditBatchType();
    void chkMovStkClick();
    void RefuseTick(QCheckBox *box, const QString &routine);
    void SearchPictures();

    // Filled by BindFields(). The picture, the kind of composition, the quantity still to
    // distribute and the price grids are not in it, so code that shows or reads a whole article
    // has to deal with those by itself.
    TArticleFields m_fields;
    TArticle m_loaded;
    int m_writtenId = 0;
    bool m_composed = false;      // a composition was saved, perhaps before the kind that needs it
    bool m_stoppedStock = false;  // by the choice of a service, which may be taken back
    bool m_descriptionFixed = false;
    bool m_detailsInUse;
};

// Shows the card and answers the id of the article that it wrote last, 0 for none.
int ShowArticleCard(const TCardRequest &request, QWidget *owner);
