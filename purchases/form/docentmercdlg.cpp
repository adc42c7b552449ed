/*
 * Lets the user type, scan or import the lines of a purchase and leaves them in m_purchase for the
 * caller. Enter and scans in the grid lead to LookUp, which passes the articles found to PutChosen
 * and AddArticle, and these append to m_purchase. QueryDocDump presents the same lines, so code
 * that changes them directly has to tell it afterwards with Reload, LinesAppended or ShowLines.
 * Its LinesChanged signal in turn refreshes the options and the total. Commands that depend on
 * finished input first call Submit and stop if it refuses.
 */
#include "purchases/form/docentmercdlg.h"

#include "documents/linerules.h"
#include "frame/company/company.h"
#include "frame/dialogs/grlcalcdlg.h"
#include "frame/dialogs/seleccaodlg.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/menus/mainwindow.h"
#include "frame/users/rights.h"
#include "masterdata/articles/card/fichaartigodlg.h"
#include "masterdata/tables/vatrates.h"
#include "platform/forms/scanguard.h"
#include "platform/text/mask.h"
#include "purchases/batches/proplotedlg.h"
#include "purchases/purchaseimport.h"
#include "sales/dialogs/numsseriedlg.h"
#include "sales/form/articlesearch.h"

#include <QApplication>
#include <QTimer>

using namespace PurchaseColumn;

// The selectors go by object name, which Make receives as its first argument, so a renamed object
// loses its style without any error.
static constexpr const char *Look = R"(
    #lbIvaInc { background: palette(midlight); border-radius: 4px; padding: 2px 6px; }
    #lbTeclas { color: palette(dark); }
    #lbTotal { font-size: 12pt; font-weight: 600; }
)";

// The answer is a key, not a rate: DBGridDumpEditButtonClick passes it through ReadVATRate to get
// the rate itself.
int TDocEntMercDlg::TRateAsk::ChooseVATRate(long double typed)
{
    return SelectVatRate(typed);
}

TDocEntMercDlg::TDocEntMercDlg(TPurchase purchase, QWidget *owner, const QStringList &scanned)
    : TGrlForm(owner), m_purchase(std::move(purchase)), m_scanned(scanned)
{
    setStyleSheet(Look);
    setWindowTitle(m_purchase.doc.gathers ? "Mercadoria dos Documentos Associados" : "Mercadoria");
    // The model is built on m_purchase itself and not on another copy, so lines added there need
    // only be announced. A window that cannot edit passes no m_ask, which leaves the model without
    // anyone to question.
    QueryDocDump = new TPurchaseLineModel(m_purchase, IsEditable() ? &m_ask : nullptr, this);
    DBGridDump->SetLines(QueryDocDump);
    BuildLayout();
    PrepareControls();
    ConnectOptions();
    // LinesChanged is what runs ShowOptions, so the connection has to stand before ShowLines fills
    // the grid for the first time.
    ConnectGrid();
    ShowLines();
}

void TDocEntMercDlg::BuildLayout()
{
    SetLayout(Column{
        Row{lbReferencia, rbInterna, rbFornecedor, rbCodBarras, rbLote, Stretch, chkCusto, chkSemStock},
        Fill(DBGridDump),
        Row{lbTeclas, Stretch, lbIvaInc, lbTotal},
        Row{btNovoArtigo, btImportar, btNovoLote, Stretch, btOk, btCancelar},
    });
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    resize(1100, 700);
}

// The one table that ties each button to its kind. ConnectOptions uses it to store a choice and
// ShowOptions to show it, so a kind added here is handled in both directions.
QList<std::pair<QRadioButton *, TReferenceKind>> TDocEntMercDlg::ReferenceKinds() const
{
    return {{rbInterna, TReferenceKind::Internal},
            {rbFornecedor, TReferenceKind::Supplier},
            {rbCodBarras, TReferenceKind::Barcode},
            {rbLote, TReferenceKind::Batch}};
}

void TDocEntMercDlg::PrepareControls()
{
    const TSupplierDoc &doc = m_purchase.doc;
    const bool editable = IsEditable();
    LoadResGlyph(btNovoArtigo, "articles");
    LoadResGlyph(btImportar, "import");
    LoadResGlyph(btNovoLote, "new");
    LoadResGlyph(btOk, "ok");
    LoadResGlyph(btCancelar, "cancel");
    DBGridDump->SetReadOnly(!editable);
    DBGridDump->SetEmptyText(editable ? "" : "O documento não tem mercadoria.");
    for (QWidget *control : std::initializer_list<QWidget *>{lbReferencia, rbInterna, rbFornecedor, rbCodBarras,
                                                             chkCusto, btNovoArtigo, btOk})
        control->setVisible(editable);
    // Tests m_purchase.editable and not IsEditable(): the lines of a gathering purchase are fixed
    // here, but this label has to say where they are removed.
    lbTeclas->setVisible(m_purchase.editable);
    // Only documents of older versions were typed by batch.
    rbLote->setVisible(editable && doc.referenceKind == TReferenceKind::Batch);
    lbIvaInc->setVisible(doc.lines.pricing.includesVAT);
    // BrowseRight positions count from 1 and the string is indexed from 0, hence the subtraction.
    m_mayMakeArticles = MenuItemEnabled("Artigos1") && GetBrowseRights().at(BrowseRight::New - 1) == '1';
    // A return note imports consignment guides, which is the caption the button is built with.
    // Types that receive orders import an order instead and get another caption.
    btImportar->setVisible(editable && (ReceivesOrders(doc.type) || doc.type == SupplierType::ReturnNote));
    if (ReceivesOrders(doc.type))
        btImportar->setText("&Importar Encom.");
    if (!editable)
        btCancelar->setText("&Fechar");
    btOk->setToolTip("Ctrl+Enter");
    // Behind the last cell, a scanner's Enter would press it.
    btCancelar->setFocusPolicy(Qt::NoFocus);
    // Without editing btOk is hidden, so the default has to fall on a button that can be seen.
    SetDefaultButton(editable ? btOk : btCancelar);
    SetCancelButton(btCancelar);
    SetModalResult(btCancelar, mrCancel);
}

void TDocEntMercDlg::ConnectOptions()
{
    // The work is captured by value, because the parameter is gone by the time the button is
    // clicked.
    const auto onClick = [this](QAbstractButton *button, const std::function<void()> &work) {
        connect(button, &QAbstractButton::clicked, this, [this, work] { TellFailureOf(this, work); });
        // A scanner types into whatever has the focus. Each has a key of its own.
        button->setFocusPolicy(Qt::NoFocus);
    };
    for (const auto &[option, kind] : ReferenceKinds())
        onClick(option, [this, kind] { m_purchase.doc.referenceKind = kind; });
    onClick(chkCusto, [this] { m_purchase.atCostPrice = chkCusto->isChecked(); });
    // The box states the opposite of the field: ticked means that movesStock is false. ShowOptions
    // turns it round again.
    onClick(chkSemStock, [this] { m_purchase.doc.movesStock = !chkSemStock->isChecked(); });
    onClick(btNovoArtigo, [this] { btNovoArtigoClick(); });
    onClick(btImportar, [this] { btImportarClick(); });
    onClick(btNovoLote, [this] { btNovoLoteClick(); });
    onClick(btOk, [this] { btOkClick(); });
}

void TDocEntMercDlg::ConnectGrid()
{
    // It starts as true so that work which fails before giving an answer counts as placed. The
    // cursor then stays on the cell that caused the failure.
    DBGridDump->onEnter = [this](const QModelIndex &cell) {
        bool placed = true;
        TellFailureOf(this, [&] { placed = DBGridDumpKeyPress(cell); });
        return placed;
    };
    // Wherever the cursor is, a scanned code is one more article.
    DBGridDump->onScan = [this](const QString &code) {
        // The beep is the whole answer here, since imported lines take no others. The test comes
        // before GoToNewLineFor so that the cursor does not move either.
        if (m_purchase.imported)
            QApplication::beep();
        else if (DBGridDump->GoToNewLineFor(code))
            TellFailureOf(this, [&] { LookUp(DBGridDump->currentIndex().row(), code, Sought::Scan); }, code);
    };
    connect(DBGridDump, &TLineGrid::ButtonClicked, this,
            [this](const QModelIndex &cell) { TellFailureOf(this, [&] { DBGridDumpEditButtonClick(cell); }); });
    connect(QueryDocDump, &TDocLineModel::LinesChanged, this, &TDocEntMercDlg::ShowOptions);
}

void TDocEntMercDlg::OnShow()
{
    Resume();
    // Their questions need a window that stands.
    QTimer::singleShot(0, this, [this] {
        // The list is emptied before the first code is handed down, so showing the window again
        // does not enter the same goods twice.
        for (const QString &code : std::exchange(m_scanned, {}))
            HandDown(DBGridDump, code, true);
    });
}

// Meant for a whole new set of lines, at the start and after an import, because it sets the
// columns again as well. A single added line is announced by AddArticle with LinesAppended.
void TDocEntMercDlg::ShowLines()
{
    QueryDocDump->ReadArticles();
    DBGridDump->SetColumns(QueryDocDump->Columns());
    QueryDocDump->Reload();
}

// What concerns all lines is chosen before the first one.
void TDocEntMercDlg::ShowOptions()
{
    const TSupplierDoc &doc = m_purchase.doc;
    // Once there is a line the choices are closed, because the existing lines were made under
    // them. When the last line is deleted they open again.
    const bool open = IsEditable() && doc.lines.rows.empty();
    for (const auto &[option, kind] : ReferenceKinds()) {
        // In Qt setChecked does not emit clicked, so showing the state here does not run the
        // handlers of ConnectOptions and writes nothing back.
        option->setChecked(kind == doc.referenceKind);
        // A document typed by batch shows that choice as checked, but nobody can pick it, even
        // while the others are open.
        option->setEnabled(open && kind != TReferenceKind::Batch);
    }
    chkCusto->setChecked(m_purchase.atCostPrice);
    chkSemStock->setChecked(!doc.movesStock);
    chkSemStock->setEnabled(open);
    btNovoArtigo->setEnabled(m_mayMakeArticles && !m_purchase.imported);
    btImportar->setEnabled(open);
    // One line with such an article is enough to show the button, wherever the cursor is. That is
    // why btNovoLoteClick tests the current line again.
    const auto hasBatches = [this](const TDocLine &line) { return QueryDocDump->HasBatches(line.article); };
    btNovoLote->setVisible(IsEditable() && BringsGoodsIn(doc.type) && std::ranges::any_of(doc.lines.rows, hasBatches));
    lbTeclas->setText(doc.gathers ? "As linhas são dos documentos associados: retiram-se em \"Doc. Associados\"."
                      : m_purchase.imported ? "Às linhas importadas não se juntam outras  ·  Ctrl+Del apaga a linha"
                                            : "Enter procura o artigo  ·  Ctrl+Del apaga a linha");
    if (open)
        DBGridDump->setColumnHidden(Consigned, true);

    // CalcTotais writes its results into the purchase that it is given. Working on a copy keeps
    // the display from changing the totals in m_purchase.
    TPurchase totalled = m_purchase;
    CalcTotais(totalled, !IsEditable());
    lbTotal->setText("Total Calculado: " + FormatMask(Company().mask1, totalled.computed.total.first));
}

// Puts the cursor where work goes on. For imported lines the row is min(1, rowCount - 1): with
// five rows that is index 1, and with a single row it is index 0, so the target does not lie
// beyond the last row.
void TDocEntMercDlg::Resume()
{
    if (!IsEditable())
        DBGridDump->GoTo(0, Reference);
    else if (m_purchase.imported)
        DBGridDump->GoTo(std::min(1, QueryDocDump->rowCount() - 1), Quantity);
    else
        DBGridDump->GoToNewLine();
    DBGridDump->setFocus();
}

// Enter. True when the cursor has its place.
bool TDocEntMercDlg::DBGridDumpKeyPress(const QModelIndex &cell)
{
    const int row = cell.row();
    if (m_purchase.imported)
        return GoToNextImported(cell);
    // A line that has its article, or is meant to have none, is passed through.
    const TDocLine &line = QueryDocDump->Line(row);
    // Only a line without an article that is no eco tax can start a search. In the reference
    // column it does so when it is blank, with an empty text, or when it has a reference; a free
    // line that has only a description is passed through. In the description column it does so
    // only while the row is not yet a line of the document, so a stored free line is not looked up
    // again.
    const bool looksUp = line.article == 0 && !line.IsEcoTax()
                         && (cell.column() == Reference ? line.IsBlank() || !line.reference.isEmpty()
                                                        : cell.column() == Description && !QueryDocDump->HasLine(row));
    if (looksUp)
        return LookUp(row, cell.data().toString().trimmed(),
                      cell.column() == Description ? Sought::Description : Sought::Reference);
    // The total follows each value, not only the line.
    return cell.column() > Description && !line.IsBlank() && !DBGridDump->Submit();
}

// Imported lines are checked against the delivery from top to bottom, in the column that the user chose. Whoever mends
// a price looks at the quantity next.
bool TDocEntMercDlg::GoToNextImported(const QModelIndex &cell)
{
    // When Submit refuses the price, the rest of the expression is not evaluated and the cursor
    // stays in the price.
    if (IsOneOf(cell.column(), {Price1, Price2}))
        return !DBGridDump->Submit() || DBGridDump->GoTo(cell.row(), Quantity);
    int row = cell.row() + 1;
    // Eco tax lines are not checked against the delivery. From row 2, with eco taxes in rows 3 and
    // 4, the cursor goes to row 5 if there is such a line.
    while (QueryDocDump->HasLine(row) && QueryDocDump->Line(row).IsEcoTax())
        ++row;
    if (DBGridDump->Submit() && QueryDocDump->HasLine(row))
        DBGridDump->GoTo(row, cell.column());
    // Also true after the last line, where the cursor stays: a new line must not be opened behind
    // imported ones.
    return true;
}

// A whole reference means that article, though others begin with it. Nothing when no article has it. The scale's code
// stays only if the article is the one that it names.
static std::optional<TSelectionQuery> WholeReference(TReferenceKind kind, const QString &typed, bool scanned,
                                                     std::optional<TScaleCode> &scale)
{
    // The kinds are tried in the order that KindsToTry gives, and the first one with a matching
    // article decides. A text that fits two articles under different kinds therefore depends on
    // that order.
    for (const TReferenceKind tried : KindsToTry(kind, typed, scanned)) {
        // A scale's code carries the article's reference inside it, so the other kinds are tried
        // with that part alone. As a barcode the text is compared whole.
        const bool weighed = scale && tried != TReferenceKind::Barcode;
        TSelectionQuery query = ArticleQuery(tried, weighed ? scale->reference : typed, false);
        query.simpleArticles = true;
        query.match = TSelectionQuery::Whole;
        if (!RowExists(query.SQL()))
            continue;
        // The text matched as it stands, so it is not to be read as a scale's code. Otherwise
        // AddArticle would apply a quantity or price that the code does not carry.
        if (!weighed)
            scale.reset();
        return query;
    }
    scale.reset();
    return std::nullopt;
}

// The result says whether the cursor has its place; false lets the typed description stand as a
// free line. m_unknownCode is cleared first, so that it holds a code only when the latest search
// found no article for it, which is what btNovoArtigoClick relies on.
bool TDocEntMercDlg::LookUp(int row, const QString &typed, Sought sought)
{
    const bool byDescription = sought == Sought::Description;
    const bool scanned = sought == Sought::Scan;
    m_unknownCode.clear();
    const TReferenceKind kind = m_purchase.doc.referenceKind;
    TSelectionQuery query = ArticleQuery(kind, typed, byDescription);
    query.simpleArticles = true;
    // A description that is no article's is that of a free line.
    const bool free = byDescription && !typed.isEmpty();
    if (free && !RowExists(query.SQL()))
        return false;
    std::optional<TScaleCode> scale;
    if (Company().weightBarcodes && !byDescription)
        scale = ReadScaleCode(typed);
    const auto whole = byDescription || typed.isEmpty() ? std::nullopt : WholeReference(kind, typed, scanned, scale);
    // A scan without an exact match does not open a list, because the next scan would type into
    // it. Typed text is treated this way only if it looks scanned and the wider query finds
    // nothing either.
    if (!whole && (scanned || (IsScanned(typed) && !RowExists(query.SQL())))) {
        m_unknownCode = typed;
        TellUnknownArticle(typed, this);
        return true;
    }
    const std::vector<TArticleKey> chosen = AskForArticles(whole.value_or(query), !whole, this);
    // When nothing is chosen, a reference keeps the cursor for another try, while a typed
    // description gives false and remains as a free line.
    return chosen.empty() ? !free : PutChosen(row, chosen, scale);
}

// In the place of the row in which they were looked for. Without any of them, that keeps what was typed.
bool TDocEntMercDlg::PutChosen(int row, const std::vector<TArticleKey> &chosen, const std::optional<TScaleCode> &scale)
{
    // Both the line and the fact that it is stored have to be read before RevertRow gives up what
    // was typed. The copy is put back if none of the articles could be added.
    const TDocLine typed = QueryDocDump->Line(row);
    const bool replaces = QueryDocDump->HasLine(row);
    QueryDocDump->RevertRow();
    // Stands for no row, like the -1 that AddArticle returns for a refused article. Taking the
    // maximum keeps the last row that was added: the answers 4, -1 and 5 leave 5.
    int last = -1;
    for (const TArticleKey &key : chosen)
        last = std::max(last, AddArticle(key, scale));
    if (last < 0) {
        QueryDocDump->SetLine(row, typed);
        return true;
    }
    if (replaces) {
        // The new lines were appended behind the one that they replace, so its removal moves them
        // up. The shift is measured by the row count: if 8 rows become 7, a last row of 6 becomes
        // 5.
        const int before = QueryDocDump->rowCount();
        QueryDocDump->DeleteRow(row);
        last -= before - QueryDocDump->rowCount();
    }
    // A known price sends the cursor to the quantity. It goes to the price when that is missing,
    // or when the scale's code has already given the quantity.
    const bool priced = QueryDocDump->Line(last).price.first > 0 && !(scale && scale->quantity);
    DBGridDump->GoTo(last, priced ? Quantity : Price1);
    return true;
}

// Answers its row; -1 when it was not added.
int TDocEntMercDlg::AddArticle(const TArticleKey &key, const std::optional<TScaleCode> &scale)
{
    std::optional<TDocLine> line = Carrega_Artigo(m_purchase, key, scale ? scale->price : std::nullopt);
    if (!line)
        return -1;
    // A code may hold a price and no quantity, and then the quantity that came with the article
    // stays. The price was already handed to Carrega_Artigo above.
    if (scale)
        line->quantity = scale->quantity.value_or(line->quantity);
    // Taken before the line is put in: one past the last index makes it an addition, and
    // afterwards the same number is the index of the new line.
    const int row = int(m_purchase.doc.lines.rows.size());
    if (const TVerdict refusal = PutPurchaseLine(m_purchase, row, *line, m_ask)) {
        m_ask.Tell(refusal->text);
        return -1;
    }
    MarkModified();
    QueryDocDump->ReadArticles();
    QueryDocDump->LinesAppended();
    // Asked only after ReadArticles, so that the model knows the new article. The numbers are then
    // requested at once, in the same way as by the button in the reference cell.
    if (QueryDocDump->HasSerialNumbers(key.article))
        DBGridDumpEditButtonClick(QueryDocDump->index(row, Reference));
    return row;
}

void TDocEntMercDlg::DBGridDumpEditButtonClick(const QModelIndex &cell)
{
    // Kept so that the end of the method can compare whole lines. A dialog that changes nothing
    // then does not mark the window as modified.
    const TDocLine before = QueryDocDump->Line(cell.row());
    TDocLine line = before;
    if (cell.column() == Reference) {
        const QStringList numbers =
            EditSerialNumbers({line.article, line.serials, BringsGoodsIn(m_purchase.doc.type), !IsEditable()}, this);
        TakeSerialNumbers(line, numbers, m_ask);
        // The numbers can also be opened in a document that cannot be edited. There the changes
        // touch only the local copy and are dropped.
        if (IsEditable())
            QueryDocDump->SetLine(cell.row(), line);
    } else if (cell.column() == VAT) {
        // Without a chosen rate the optional is empty and the cell keeps its value.
        if (const auto chosen = ReadVATRate(m_ask.ChooseVATRate(line.vat.rate)))
            QueryDocDump->setData(cell, double(chosen->rate));
    } else {
        const QVariant start = cell.data(Qt::EditRole);
        const QString title = QueryDocDump->headerData(cell.column(), Qt::Horizontal, Qt::DisplayRole).toString();
        // The result is brought to the cell's own type before the comparison, so leaving the
        // calculator with the same value writes nothing.
        if (const auto result = double(ExecCalculator(start, title)); result != start.toDouble())
            QueryDocDump->setData(cell, result);
    }
    if (QueryDocDump->Line(cell.row()) != before)
        MarkModified();
    DBGridDump->Submit();
}

// Where it will be found the next time.
static void ProposeReference(TFichaArtigoDlg &card, TReferenceKind kind, const QString &sought)
{
    // Tested before the kind, because the whole code changes with the weight or price on the
    // label. Only the reference inside it finds the article again with the next label.
    if (const auto scale = Company().weightBarcodes ? ReadScaleCode(sought) : std::nullopt)
        card.Referencia->setText(scale->reference);
    else if (kind == TReferenceKind::Supplier)
        card.Referencia_Fornecedor->setText(sought);
    else if (kind == TReferenceKind::Barcode || IsScanned(sought))
        card.Referencia_CodBarras->setText(sought);
    else
        card.Referencia->setText(sought);
}

// An article that came with the goods and has no card yet. It takes the place of the reference that was not found, with
// what its label says of weight or price.
void TDocEntMercDlg::btNovoArtigoClick()
{
    // A line that still waits for its article is not submitted, since the new one is to replace
    // it. Any other line has to be accepted before the card opens.
    const auto isSought = [](const TDocLine &line) { return line.article == 0 && !line.reference.isEmpty(); };
    if (!isSought(QueryDocDump->Line(DBGridDump->currentIndex().row())) && !DBGridDump->Submit())
        return;
    const TDocLine line = QueryDocDump->Line(DBGridDump->currentIndex().row());
    // A scan leaves nothing in the line.
    const QString sought = isSought(line) ? line.reference : std::exchange(m_unknownCode, {});
    TFichaArtigoDlg card({.mode = TCardMode::New}, this);
    if (!sought.isEmpty())
        ProposeReference(card, m_purchase.doc.referenceKind, sought);
    card.ShowModal();
    const auto article = LoadArticle(card.WrittenId());
    // The card may have been closed without writing, or have written an article that cannot be
    // bought here as a line. GoToNewLine is tested last, so the cursor moves only for an article
    // that qualifies.
    if (!article || !article->active || !HasOwnStock(article->composite)
        || (!isSought(line) && !DBGridDump->GoToNewLine()))
        return;
    // The reference may have been changed on the card. The label's weight or price then no longer
    // belongs to this article and is dropped.
    auto scale = Company().weightBarcodes ? ReadScaleCode(sought) : std::nullopt;
    if (scale && scale->reference != article->reference)
        scale.reset();
    PutChosen(DBGridDump->currentIndex().row(), {{article->id}}, scale);
}

// The line's goods come in a batch that the article does not have yet.
void TDocEntMercDlg::btNovoLoteClick()
{
    if (!DBGridDump->Submit())
        return;
    const int row = DBGridDump->currentIndex().row();
    TDocLine line = QueryDocDump->Line(row);
    if (!QueryDocDump->HasBatches(line.article)) {
        m_ask.Tell("Colocar primeiro o cursor na linha de um artigo com lotes.", TAsk::Tone::Information);
        return;
    }
    TPropLoteDlg properties(BlankBatch(line.article), TPropLoteDlg::Mode::PropertiesOnly, this);
    if (properties.ShowModal() != mrOk)
        return;
    // The article is loaded again with the new batch, but only the batch and the descriptions are
    // taken over, so the quantity and prices of the line stay. If it cannot be loaded, the line
    // stands in for itself and its values do not change.
    const TDocLine inBatch = Carrega_Artigo(m_purchase, {line.article, properties.Batch().id}).value_or(line);
    line.batch = inBatch.batch;
    line.description = inBatch.description;
    line.shortDescription = inBatch.shortDescription;
    QueryDocDump->SetLine(row, line);
    MarkModified();
    DBGridDump->Submit();
}

void TDocEntMercDlg::btImportarClick()
{
    // The lines are tested after Submit because that may have stored the first one. An import is
    // made only into an empty document.
    if (!DBGridDump->Submit() || !m_purchase.doc.lines.rows.empty())
        return;
    const bool order = ReceivesOrders(m_purchase.doc.type);
    TSeleccaoDlg selection({.mode = order ? SelMode::SupplierOrders : SelMode::SupplierDocs,
                            .documentType = SupplierType::ConsignmentGuide,
                            .text = m_purchase.supplier.name,
                            .supplier = m_purchase.doc.supplier},
                           this);
    selection.setWindowTitle(order ? "Importação de documentos [Encomendas]"
                                   : "Importação de documentos [Guias de Consignação]");
    if (selection.ShowModal() != mrOk || selection.QuerySel->IsEmpty())
        return;
    (order ? ImportOrder : ImportConsignment)(m_purchase, selection.QuerySel->Value("CODIGO_DOCUMENTO").toInt());
    MarkModified();
    ShowLines();
    // The cursor's place depends on whether the lines are imported, so it is worked out anew after
    // the import.
    Resume();
}

void TDocEntMercDlg::btOkClick()
{
    if (!DBGridDump->Submit())
        return;
    // Submit comes first so that the line being typed is already in the purchase when the blank
    // ones go. Reload brings the model back in step with the shortened list before the window
    // closes.
    DeleteBlankLines(m_purchase);
    QueryDocDump->Reload();
    CloseWith(mrOk);
}
