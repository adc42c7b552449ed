/*
 * The card on which one article is shown, changed and saved. ShowRecord() loads an article or
 * prepares a new one, and ShowArticle() keeps it in m_loaded and fills the controls.
 * ReadControls() makes an article of them again for the checks, the computed prices and the save,
 * which gets m_loaded as well to compare with. ShowAccess() opens and closes controls by the kind,
 * type and state of the article. The composition and the batch type have dialogs that store their
 * results themselves, so m_loaded is adjusted after them.
 */
#include "masterdata/articles/card/fichaartigodlg.h"

#include "frame/company/company.h"
#include "frame/company/modules.h"
#include "frame/data/appprops.h"
#include "frame/data/rows.h"
#include "frame/dialogs/showaddress.h"
#include "frame/values/rounding.h"
#include "masterdata/articles/articlechecks.h"
#include "masterdata/articles/batches.h"
#include "masterdata/articles/card/fichaartigoimp.h"
#include "masterdata/articles/card/fichacompostodlg.h"
#include "masterdata/articles/card/fichalotedlg.h"
#include "masterdata/articles/lastmovements.h"
#include "masterdata/articles/lists/relatedlists.h"
#include "masterdata/weblinks.h"
#include "platform/text/mask.h"

#include <QStyle>

// Warranty, serial numbers, second unit, manufacturer, model, compatible articles and publications are shown as they
// are stored, and can be changed only where this setting says so.
static bool ArticleDetailsInUse()
{
    return GetAppProp("CFG_ARTIGOS", AppPropOwner::Everybody).prop1 == "1";
}

TFichaArtigoDlg::TFichaArtigoDlg(const TCardRequest &request, QWidget *owner)
    : TCardForm(request, "o artigo", owner), m_detailsInUse(ArticleDetailsInUse())
{
    setWindowTitle("Ficha de artigo");
    BuildLayout();
    DressControls();
    BindFields();
    LoadLookupLists();
    ConnectControls();
    Start();
    // The first save shortens it, and the fields beside it stay where they are.
    chkBalanca->setMinimumWidth(chkBalanca->sizeHint().width());
}

// The key of the tab leads to the first price.
bool TFichaArtigoDlg::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() != QEvent::Shortcut || object != TabPrecario->tabBar())
        return TCardForm::eventFilter(object, event);
    TabPrecario->setCurrentIndex(KeptPrices);
    DBGrid1->GoTo(0, TPriceGrid::Price1);
    DBGrid1->setFocus();
    // The event ends here, so the tab bar does not handle the key as well.
    return true;
}

void TFichaArtigoDlg::ConnectControls()
{
    // Runs each handler inside Guarded() and drops the signal's arguments. With the card as the
    // receiver, the connections end when it is destroyed.
    const auto on = [this](auto *control, auto signal, const std::function<void()> &handler) {
        connect(control, signal, this, [this, handler] { Guarded(handler); });
    };
    on(Referencia, &QLineEdit::textChanged, [this] { MarkMissingReference(); });
    // activated and clicked come only from the user, not from setCurrentIndex() or setChecked().
    // Filling the controls therefore does not run these handlers, and code that wants their effect
    // must call them.
    on(Tipos, &QComboBox::activated, [this] { TiposClick(); });
    on(lstTipoComp, &QComboBox::activated, [this] { lstTipoCompClick(); });
    on(btDefComp, &QToolButton::clicked, [this] { btDefCompClick(); });
    on(Fabricantes, &TKeyCombo::KeyChosen, [this] { ListModels(Fabricantes->Key()); });
    on(ARMAZENS, &TKeyCombo::KeyChosen, [this] { ListLocations(ARMAZENS->Key()); });
    on(chkLote, &QCheckBox::clicked, [this] { chkLoteClick(); });
    on(btDefLote, &QToolButton::clicked, [this] { EditBatchType(); });
    on(chkMovStk, &QCheckBox::clicked, [this] { chkMovStkClick(); });
    on(Artigo_SALDO, &QCheckBox::clicked, [this] { RefuseTick(Artigo_SALDO, "Saldos"); });
    on(ARTIGO_CAMPANHA, &QCheckBox::clicked, [this] { RefuseTick(ARTIGO_CAMPANHA, "Campanhas"); });
    on(FOTOGRAFIA, &TArticlePicture::Edited, [this] { MarkModified(); });
    on(FOTOGRAFIA->GoogleImagens1, &QAction::triggered, [this] { SearchPictures(); });
    TabPrecario->tabBar()->installEventFilter(this);
    on(TabPrecario, &QTabWidget::currentChanged, [this] { ShowComputedPrices(); });
    on(DBGrid1, &TPriceGrid::Finished, [this] { btGuardar->setFocus(); });
    on(FlatTabControl2, &QTabWidget::currentChanged, [this] { ShowLastMovements(); });
    on(ultimo_preco_custo1, &TNumberEdit::ValueEdited,
       [this] { ultimo_preco_custo2->SetValue(ultimo_preco_custo1->Value() * Company().exchangeRate); });
    // The reverse of the handler above: at a rate of 2, typing 10 into the first cost gives 20 in
    // the second, and typing 30 into the second gives 15 in the first. With a rate of 0 the first
    // cost stays as it is.
    on(ultimo_preco_custo2, &TNumberEdit::ValueEdited, [this] {
        if (Company().exchangeRate != 0)
            ultimo_preco_custo1->SetValue(ultimo_preco_custo2->Value() / Company().exchangeRate);
    });
    on(calculo, &QCheckBox::clicked, [this] { ShowPrices(); });
    for (TKeyCombo *list : {margens, lstIvas})
        on(list, &TKeyCombo::KeyChosen, [this] { ShowPrices(); });
    // Connected after the two conversions, and Qt calls handlers in the order of connection, so
    // ShowPrices() reads both costs already converted.
    for (TNumberEdit *cost : {ultimo_preco_custo1, ultimo_preco_custo2})
        on(cost, &TNumberEdit::ValueEdited, [this] { ShowPrices(); });
    on(btCompativeis, &QPushButton::clicked, [this] { ShowCompatibleArticles(m_loaded, Consulting(), this); });
    on(btPublicacoes, &QPushButton::clicked, [this] { ShowArticlePublications(m_loaded, Consulting(), this); });
}

// Key 0 asks for a new article. When a stored one cannot be loaded, the answer is false and the
// card keeps what it shows.
bool TFichaArtigoDlg::ShowRecord(int key)
{
    const std::optional<TArticle> article = key == 0 ? NextArticle() : LoadArticle(key);
    if (!article)
        return false;
    // Must be read before ShowArticle() replaces m_loaded, whose number is still 0 until a first
    // article is shown.
    const bool first = m_loaded.number == 0;
    // Set before ShowArticle(), because ShowAccess() locks the description by it.
    m_descriptionFixed = key != 0 && !Consulting() && IsOnClientDocument(key);
    ShowArticle(*article);
    // The buttons that walk the list keep the keyboard.
    if (first || !Consulting())
        Referencia->setFocus();
    // Queued, so that the message comes from the event loop after this record has been completely
    // shown.
    if (first && key != 0 && article->prices.isEmpty())
        QMetaObject::invokeMethod(this, &TFichaArtigoDlg::WarnOfNoPriceList, Qt::QueuedConnection);
    return true;
}

// Like another one, when the user asked for that, without what only a stored article can have.
TArticle TFichaArtigoDlg::NextArticle() const
{
    const std::optional<TArticle> model = LoadArticle(KeyToCopy());
    if (!model)
        return NewArticle();
    TArticle article = *model;
    // Key 0 makes the save treat the copy as a new article and keeps closed what needs a stored
    // one.
    article.id = 0;
    article.number = NextArticleNumber();
    article.stock = 0;
    article.composite = TComposite::No;
    article.hasBatches = article.onClearance = article.inCampaign = false;
    // In a run of entries each article gets its own prices.
    if (SavedKey() != 0)
        article.prices = LoadArticlePrices(0);
    return article;
}

void TFichaArtigoDlg::ShowArticle(const TArticle &article)
{
    m_loaded = article;
    // Models depend on the manufacturer and locations on the warehouse. Their lists are filled
    // before the fields are shown, or the keys would be looked up among the entries of the former
    // article.
    ListModels(article.manufacturerId);
    ListLocations(article.warehouseId);
    m_fields.Show(article);
    // A product without a category gets the first one. This does not mark the card as changed,
    // because MarkSaved() follows, but a save writes it.
    if (article.type == ProductType && article.category.isEmpty() && !Consulting())
        TiposClick();
    // The entries must stand in the order of the TComposite values, since the value serves as the
    // index.
    lstTipoComp->setCurrentIndex(int(article.composite));
    FOTOGRAFIA->SetData(article.picture);
    DBGrid1->SetPrices(article.prices);
    TabPrecario->setCurrentIndex(KeptPrices);
    FlatTabControl2->setCurrentIndex(Notes);
    if (!Consulting())
        btGuardar->setText(article.id == 0 ? "&Guardar artigo" : "&Guardar");
    m_stoppedStock = false;
    MarkMissingReference();
    ShowUndistributed();
    ShowAccess();
    // Last, because filling the controls may itself mark the card as changed.
    MarkSaved();
}

static void EnableCaption(QWidget *control, bool enabled)
{
    // Finds captions by their buddy, and only among the direct children of the control's own
    // parent. A label placed elsewhere keeps its look.
    for (QLabel *caption : control->parentWidget()->findChildren<QLabel *>(Qt::FindDirectChildrenOnly)) {
        if (caption->buddy() == control)
            caption->setEnabled(enabled);
    }
}

static void Enable(std::initializer_list<QWidget *> controls, bool enabled)
{
    for (QWidget *control : controls) {
        control->setEnabled(enabled);
        EnableCaption(control, enabled);
    }
}

void TFichaArtigoDlg::ShowAccess()
{
    const bool stored = m_loaded.id != 0;
    const TComposite kind = ShownComposite();
    ShowPrices();
    btDefComp->setEnabled(kind != TComposite::No);
    btDefLote->setEnabled(chkLote->isChecked());
    btCompativeis->setEnabled(stored && m_detailsInUse);
    btPublicacoes->setEnabled(stored && m_detailsInUse);
    // Returns here because the rest would open controls again. The buttons for the composition and
    // the batches stay usable, as their dialogs are told that the user is only consulting.
    if (Consulting()) {
        m_fields.SetReadOnly();
        lstTipoComp->setEnabled(false);
        FOTOGRAFIA->SetReadOnly();
        DBGrid1->SetReadOnly(true);
        return;
    }
    // What needs a stored article says so.
    const QString later = stored ? "" : ", depois de guardar";
    lstTipoComp->setItemText(int(TComposite::No), stored ? CompositeCaption(TComposite::No) : "Depois de guardar");
    chkLote->setText("Lotes" + later);
    chkBalanca->setText("Usa balança" + later);
    const bool ownStock = HasOwnStock(kind);
    const bool margins = ModuleInUse(TModule::Margins);
    Descricao->setReadOnly(m_descriptionFixed);
    Descricao->setToolTip(m_descriptionFixed ? "O artigo já consta de documentos de clientes." : "");
    EnableCaption(Descricao, !m_descriptionFixed);
    Enable({lstTipoComp}, stored);
    Enable({Tipos, chkMovStk, Artigo_SALDO, ARTIGO_CAMPANHA, EcoREEE, EcoValor}, ownStock);
    // Only products have a category; TiposClick() clears it for the other types.
    Enable({Categorias}, Tipos->currentData() == ProductType);
    Enable({chkLote, chkBalanca}, stored && ownStock);
    Enable({Preco_Mult}, kind != TComposite::AtSale);
    Enable({DBGrid1}, stored && kind != TComposite::AtSale);
    Enable({margens, MARGEM_COMERC}, margins);
    Enable({calculo}, margins && ownStock);
    Enable({Unidades2, Qt_Unid2, Fabricantes, Modelos}, m_detailsInUse);
    Enable({Artigo_Garantia, Meses_Garantia, Artigo_Serie}, m_detailsInUse && ownStock);
}

// The grid shows what a save would give, and says why prices cannot be typed.
void TFichaArtigoDlg::ShowPrices()
{
    // Uses the unsaved state of the controls and the same computation as a save, so a new cost,
    // margin or VAT shows its effect at once. While consulting, the grid keeps the stored prices.
    const QList<TArticlePrice> computed = PricesOnSave(ReadControls());
    if (!Consulting())
        DBGrid1->SetComputed(computed);
    QString source;
    if (m_loaded.id == 0)
        source = "Indique-os depois de guardar";
    else if (ShownComposite() == TComposite::AtSale)
        source = "Soma dos componentes";
    else if (!computed.isEmpty())
        source = Consulting() ? "Calculados pela margem" : "Calculados pela margem ao guardar";
    lbOrigemPrecos->setText(source);
    lbOrigemPrecos->setVisible(!source.isEmpty());
}

void TFichaArtigoDlg::ShowUndistributed()
{
    // Without batches the whole stock would count as undistributed, so 0 is shown instead.
    QTD_POR_DIST->SetValue(m_loaded.hasBatches ? UndistributedQuantity(m_loaded.id) : 0);
}

void TFichaArtigoDlg::WarnOfNoPriceList()
{
    TWindowAsk(this).Tell("Não existe preçário definido por isso não pode atribuir preços ao artigo.");
}

void TFichaArtigoDlg::ShowComputedPrices()
{
    // Computed only when the tab is opened, from the prices in the grid and the VAT chosen now,
    // saved or not. At 23 percent a price of 10 kept without VAT shows as 12.30, and 12.30 kept
    // with VAT shows as 10. The grid's own prices are not touched.
    if (TabPrecario->currentIndex() != ComputedPrices)
        return;
    const long double rate =
        ReadValue("SELECT IVA_TAX FROM IVAS WHERE IVA_ID = :IVA", {{"IVA", lstIvas->Key()}}).toDouble();
    QList<TArticlePrice> prices = DBGrid1->Prices();
    for (TArticlePrice &line : prices) {
        for (double *price : {&line.price1, &line.price2})
            *price = double(PriceInOtherVAT(*price, rate, Company().pricesIncludeVAT, MaskDecimals(Company().maskPr)));
    }
    DBGridCalc->SetPrices(prices);
}

void TFichaArtigoDlg::ShowLastMovements()
{
    // Each tab is looked up when it is opened. ShowArticle() goes back to the notes, so the
    // figures of the former article do not stay in view. An article not yet stored shows blanks
    // for its last purchase and sale instead of zeros.
    const int id = m_loaded.id;
    const auto showDocument = [](const TLastDocument &last, QLabel *party, QLabel *document) {
        party->setText(last.party);
        document->setText(last.document);
    };
    const auto showLine = [id](const TLastLine &last, QLabel *quantity, QLabel *price) {
        quantity->setText(id == 0 ? QString() : FormatMask("0.###", last.quantity));
        price->setText(id == 0 ? QString() : FormatMask(Company().maskPr, last.price));
    };
    if (FlatTabControl2->currentIndex() == LastDocuments) {
        showDocument(LastEntry(id), lbEntradaFornec, lbEntradaDocum);
        showDocument(LastExit(id), lbSaidaCliente, lbSaidaDocum);
    } else if (FlatTabControl2->currentIndex() == TaxesAndMovements) {
        showLine(LastPurchase(id), lbCompraQuant, lbCompraPreco);
        showLine(LastSale(id), lbVendaQuant, lbVendaPreco);
    }
}

void TFichaArtigoDlg::MarkMissingReference()
{
    Referencia->setProperty("missing", !Consulting() && Referencia->text().trimmed().isEmpty());
    // A changed property does not restyle the control by itself; polish() applies the style sheet
    // to it again.
    Referencia->style()->polish(Referencia);
}

void TFichaArtigoDlg::TiposClick()
{
    // Choosing a service unticks the stock movement and remembers that in m_stoppedStock, so going
    // back to another type ticks it again. If the user had unticked it before, the flag is false
    // and it stays unticked. The warning is called directly because setChecked() does not emit
    // clicked.
    if (Tipos->currentData() == ServiceType && chkMovStk->isChecked()) {
        chkMovStk->setChecked(false);
        m_stoppedStock = true;
        chkMovStkClick();
    } else if (Tipos->currentData() != ServiceType && std::exchange(m_stoppedStock, false)) {
        chkMovStk->setChecked(true);
    }
    if (Tipos->currentData() != ProductType)
        Categorias->setCurrentIndex(-1);
    else if (Categorias->currentIndex() < 0)
        Categorias->setCurrentIndex(0);
    ShowAccess();
}

void TFichaArtigoDlg::lstTipoCompClick()
{
    // Read before the list is set back, as afterwards the user's choice would be gone.
    const TArticle wanted = ReadControls();
    // The list stands on the former kind until the check has passed, also when that cannot be read.
    lstTipoComp->setCurrentIndex(int(m_loaded.composite));
    ShowAccess();
    if (const TVerdict refusal = CheckCompositeChange(wanted)) {
        ShowRefusal(*refusal);
        // The choice has marked the card as changed, or is about to.
        QMetaObject::invokeMethod(
            this,
            [this] {
                // Only when the refused choice was the sole change does the card count as saved
                // again; other unsaved input keeps it marked.
                if (ReadControls() == m_loaded)
                    MarkSaved();
            },
            Qt::QueuedConnection);
        return;
    }
    lstTipoComp->setCurrentIndex(int(wanted.composite));
    ShowAccess();
}

void TFichaArtigoDlg::btDefCompClick()
{
    TFichaCompostoDLG dialog(ReadControls(), Consulting(), this);
    if (dialog.ShowModal() != mrOk)
        return;
    // Remembered until the next save or the closing, when a composition left without a composite
    // is dropped.
    m_composed = true;
    // The composition's save has summed what is stored.
    if (m_loaded.composite == TComposite::AtSale)
        m_loaded.prices = LoadArticlePrices(m_loaded.id);
    ShowPrices();
}

// Components of an article that never became a composite would be in use where nobody sees them.
void TFichaArtigoDlg::DropUnusedComposition()
{
    if (std::exchange(m_composed, false))
        DeleteCompositionIfSimple(m_loaded.id);
}

void TFichaArtigoDlg::chkLoteClick()
{
    TWindowAsk ask(this);
    const bool wanted = chkLote->isChecked();
    // The click has already turned the box. Turning it back lets it show the former state until
    // the user has confirmed and the batch dialog has been accepted, also if something fails in
    // between.
    chkLote->setChecked(!wanted);
    if (wanted) {
        chkLote->setChecked(
            ask.Confirm(
                "Este procedimento transforma este artigo num artigo de lote.\r\rTem a certeza que quer continuar?")
            && EditBatchType());
    } else if (HasBatchesInUse(m_loaded.id)) {
        ask.Tell(
            "Neste artigo existem Lotes com quantidade ou em estado ativo.\r\r"
            "Deverá corrigir estes dados para poder efetuar esta operação.");
    } else {
        chkLote->setChecked(false);
    }
    ShowAccess();
}

bool TFichaArtigoDlg::EditBatchType()
{
    TFichaLoteDlg dialog(m_loaded.id, Consulting(), this);
    if (dialog.ShowModal() != mrOk)
        return false;
    // The article has been changed in the database already, so the caller must learn its key even
    // if the card is then closed without a save.
    m_writtenId = m_loaded.id;
    m_loaded.hasBatches = true;
    ShowUndistributed();
    return true;
}

void TFichaArtigoDlg::chkMovStkClick()
{
    // Only a warning, judged by the stock as loaded: the box stays unticked.
    if (!chkMovStk->isChecked() && !IsZeroQuantity(m_loaded.stock))
        TWindowAsk(this).Tell(
            "Atenção que o Stock Existente deste artigo é diferente de 0 e vai deixar de movimentar stock.");
}

void TFichaArtigoDlg::RefuseTick(QCheckBox *box, const QString &routine)
{
    // Taking the tick away is allowed; only setting it is undone.
    if (!box->isChecked())
        return;
    box->setChecked(false);
    TWindowAsk(this).Tell("Utilizar a rotina de " + routine + ", para indicar o preçário, e ativar esta opção.");
}

void TFichaArtigoDlg::SearchPictures()
{
    const QString description = Descricao->text().trimmed();
    if (description.isEmpty())
        ShowRefusal({"Indicar \"Descrição\" do artigo, para pesquisar.", "Descricao"});
    else
        ShowAddress(PictureSearchUrl(description), this);
}

TArticle TFichaArtigoDlg::ReadControls() const
{
    TArticle article = m_fields.Read();
    // Kind, picture and prices have no binding in m_fields and are read from their controls here.
    article.composite = ShownComposite();
    article.picture = FOTOGRAFIA->Data();
    article.prices = DBGrid1->Prices();
    return article;
}

int TFichaArtigoDlg::SaveRecord()
{
    // Comes before the controls are read; when the grid does not submit, nothing is saved.
    if (!DBGrid1->Submit())
        return 0;
    TArticle article = ReadControls();
    TWindowAsk ask(this);
    // The description goes first, so a refusal there spares the user the questions that
    // CheckArticle() may ask.
    TVerdict refusal = CheckDescriptionChange(article, m_loaded);
    if (!refusal)
        refusal = CheckArticle(article, ask);
    if (refusal) {
        ShowRefusal(*refusal);
        return 0;
    }
    m_writtenId = SaveArticle(article, m_loaded);
    // Still the key from before the save, so 0 means that the article has just been added.
    if (article.id != 0) {
        // After the save, because only the key is passed on and the stored article must decide
        // whether its composition stays.
        DropUnusedComposition();
        return m_writtenId;
    }
    // Shows the new article again as a stored one, which opens its prices, batches and
    // composition. The answer is 0 although it has been saved; its key is in m_writtenId.
    ShowRecord(m_writtenId);
    if (m_loaded.prices.isEmpty())
        WarnOfNoPriceList();
    else
        DBGrid1->setFocus();
    return 0;
}

void TFichaArtigoDlg::PrintRecord()
{
    Imprime_Ficha_Artigo(*this);
}

void TFichaArtigoDlg::OnClose()
{
    // Covers a card closed without a save after its composition was edited. After a save the flag
    // is already cleared and nothing happens.
    Guarded([this] { DropUnusedComposition(); });
}

int ShowArticleCard(const TCardRequest &request, QWidget *owner)
{
    TFichaArtigoDlg card(request, owner);
    card.ShowModal();
    // Taken from the card and not from how it was closed, so it also reports an article that was
    // written before the user cancelled.
    return card.WrittenId();
}
