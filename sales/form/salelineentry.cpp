#include "sales/form/salelineentry.h"

#include "documents/linefamilies.h"
#include "documents/linerules.h"
#include "documents/print/printtexts.h"
#include "frame/dialogs/grlcalcdlg.h"
#include "frame/forms/glyphs.h"
#include "frame/links.h"
#include "masterdata/articles/articleprices.h"
#include "platform/forms/scanguard.h"
#include "platform/text/foreign.h"
#include "sales/dialogs/docauxdlg.h"
#include "sales/dialogs/numsseriedlg.h"
#include "sales/dialogs/precosmultdlg.h"
#include "sales/form/articlesearch.h"
#include "sales/salechecks.h"

#include <QApplication>

using namespace SaleColumn;

// Above the grid: what the options beside it choose, or why no article can be entered.
static QString LinesCaption(const TSale &sale)
{
    if (sale.frozen && !sale.doc.pseudonymised)
        return "O conteúdo deste documento não confere com o que foi emitido: não pode ser alterado nem impresso.";
    if (sale.doc.state == DocState::Cancelled)
        return "Anulado: " + sale.doc.cancelReason;
    if (sale.mode == TSaleMode::Consult)
        return {};
    if (!sale.LinesEditable())
        return "O cliente e as linhas de um documento emitido já não podem ser alterados.";
    return TakesLinesByImport(sale) ? "As linhas são importadas do documento que se corrige." : "Referência";
}

TSaleLineEntry::TSaleLineEntry(TSale &sale, TForm *form) : TSalePanel(sale, form), m_ask(sale, form)
{
    QueryDocDump = new TSaleLineModel(sale, m_ask, form);
    DBGridDump->SetLines(QueryDocDump);
    DBGridDump->SetColumns(QueryDocDump->Columns());
    lbLinhas->setTextFormat(Qt::PlainText);
    lbLinhas->setToolTip("Alt+L volta às linhas; F4 é o botão de uma célula");
    LoadResGlyph(btLancCB, "barcode");
    btLancCB->setToolTip("Lançamento Rápido\n(Referência e Quantidade)\nF8");
    btLancCB->setShortcut(Qt::Key_F8);
    Precario->SetChoices({.table = "PRECARIO", .key = "ID_PRECO", .text = "PRECO_DESCRICAO"});
    Precario->setMinimumContentsLength(14);
    Precario->setMinimumWidth(NarrowestList);
    ConnectOptions();
    ConnectGrid();
}

LayoutItem TSaleLineEntry::Picture() const
{
    return Column{
        Row{lbLinhas, rbInterna, rbFornecedor, rbCodBarras, btLancCB, Stretch, chkDocIsento, Space(8),
            "Preçário a aplicar", Precario},
        Fill(DBGridDump),
    };
}

QList<std::pair<QRadioButton *, TReferenceKind>> TSaleLineEntry::ReferenceKinds() const
{
    return {{rbInterna, TReferenceKind::Internal},
            {rbFornecedor, TReferenceKind::Supplier},
            {rbCodBarras, TReferenceKind::Barcode}};
}

void TSaleLineEntry::ConnectOptions()
{
    for (const auto &[option, kind] : ReferenceKinds()) {
        On(option, &QRadioButton::clicked, [this, option, kind] {
            m_sale.referenceKind = kind;
            // The arrow keys click each option that they pass.
            if (!option->hasFocus() && DBGridDump->Submit())
                Q_EMIT Finished();
        });
        // Neither the mouse nor its key leaves the cursor there.
        option->setFocusPolicy(Qt::TabFocus);
    }
    On(Precario, &TKeyCombo::KeyChosen, [this] {
        const auto isSold = [](const TDocLine &line) { return line.article != 0 && line.Counts(); };
        if (m_formerPriceList == 0 && std::ranges::any_of(m_sale.doc.lines.rows, isSold))
            m_formerPriceList = m_sale.priceList;
        if (Precario->Key() != 0)
            m_sale.priceList = Precario->Key();
        Precario->SetKey(m_sale.priceList);
        if (!Precario->hasFocus())
            TellKeptPrices();
    });
    // Each letter and each arrow chooses, but only the last choice counts. A message must not open in the midst of a
    // change of focus.
    connect(qApp, &QApplication::focusChanged, this, [this](const QWidget *left, const QWidget *control) {
        if (left == Precario && control && control->window() == m_form)
            QTimer::singleShot(0, this, [this] { TellFailureOf(m_form, [this] { TellKeptPrices(); }); });
    });
    On(chkDocIsento, &QCheckBox::clicked, [this] { chkDocIsentoClick(); });
    On(btLancCB, &QToolButton::clicked, [this] { btLancCBClick(); });
}

bool TSaleLineEntry::TellKeptPrices()
{
    const int former = std::exchange(m_formerPriceList, 0);
    if (former == 0 || former == m_sale.priceList)
        return false;
    m_ask.Tell("As linhas já lançadas ficam como estavam. O preçário \"" + Precario->currentText()
                   + "\" só se aplica às seguintes.",
               TAsk::Tone::Information);
    return true;
}

void TSaleLineEntry::ConnectGrid()
{
    DBGridDump->onEnter = [this](const QModelIndex &cell) {
        bool placed = true;
        TellFailureOf(m_form, [&] { placed = DBGridDumpKeyPress(cell); });
        return placed;
    };
    DBGridDump->onTab = [this](const QModelIndex &cell) { return TakeValue(cell); };
    DBGridDump->onLineEnd = [this](int row) { return GoOnBelow(row); };
    DBGridDump->onScan = [this](const QString &code) { TellFailureOf(m_form, [&] { Scan(code); }, code); };
    DBGridDump->findChild<TScanInbox *>()->claims = [this](const QString &code, const QString &behind) {
        return !TakesLinesByImport(m_sale) && MeansArticle(code, behind.isEmpty(), m_sale.referenceKind);
    };
    On(DBGridDump, &TLineGrid::ButtonClicked, [this] { DBGridDumpEditButtonClick(DBGridDump->currentIndex()); });
    On(DBGridDump->selectionModel(), &QItemSelectionModel::currentChanged,
       [this] { QueryDocDump->ReadArticleOf(DBGridDump->currentIndex().row()); });
    // Once the fingers rest: a scanner's code is no amount.
    m_typing->setSingleShot(true);
    m_typing->setInterval(100);
    connect(DBGridDump, &TLineGrid::TypedChanged, m_typing, qOverload<>(&QTimer::start));
    On(m_typing, &QTimer::timeout, [this] { TellEdited(); });
    On(QueryDocDump, &TSaleLineModel::dataChanged, [this] { TellEdited(); });
    On(DBGridDump, &TLineGrid::doubleClicked, [this] {
        if (QueryDocDump->Tool(DBGridDump->currentIndex()) == TCellTool::ArticleCard)
            DBGridDumpEditButtonClick(DBGridDump->currentIndex());
    });
}

// The total is read out to the client while the cursor is still in the line.
void TSaleLineEntry::TellEdited()
{
    const auto typed = DBGridDump->Typed();
    if (typed || QueryDocDump->EditedRow() >= 0)
        Q_EMIT Edited(QueryDocDump->SaleAsEdited(DBGridDump->currentIndex(), typed).doc);
    else
        Q_EMIT Edited(m_sale.doc);
}

TSale TSaleLineEntry::SaleAsTyped() const
{
    const QModelIndex cell = DBGridDump->currentIndex();
    const auto typed = DBGridDump->Typed();
    TSale sale = QueryDocDump->SaleAsEdited(cell, typed);
    // A line that still lacks its article is none yet, and its goods must not leave without it.
    const int row = QueryDocDump->EditedRow() < 0 ? cell.row() : QueryDocDump->EditedRow();
    TDocLine line = QueryDocDump->Line(row);
    if (typed && cell.column() == Reference)
        line.reference = typed->toString();
    if (!QueryDocDump->HasLine(row) && line.article == 0 && !line.reference.trimmed().isEmpty())
        sale.doc.lines.rows.push_back({.description = NotTaken + (line.reference + ' ' + line.description).trimmed()});
    return sale;
}

void TSaleLineEntry::Show()
{
    const TSaleAccess access = SaleAccess(m_sale);
    const bool takesArticles = access.lines && !TakesLinesByImport(m_sale);
    DBGridDump->SetReadOnly(!access.lines);
    lbLinhas->setText(LinesCaption(m_sale));
    lbLinhas->setVisible(!lbLinhas->text().isEmpty());
    for (const auto &[option, kind] : ReferenceKinds()) {
        option->setVisible(takesArticles);
        option->setChecked(kind == m_sale.referenceKind);
    }
    btLancCB->setVisible(takesArticles);
    Precario->setVisible(access.priceList);
    Precario->SetKey(m_sale.priceList);
    chkDocIsento->setVisible(access.exemption);
    chkDocIsento->setChecked(m_sale.exemption.has_value());
    chkDocIsento->setToolTip(m_sale.exemption ? PlainHint(m_sale.exemption->exemption) : QString());
    // Another exchange rate gives other widths.
    if (!DBGridDump->isColumnHidden(Price2))
        DBGridDump->SetColumns(QueryDocDump->Columns());
    DBGridDump->viewport()->update();
}

void TSaleLineEntry::Resume()
{
    if (DBGridDump->IsReadOnly())
        DBGridDump->GoTo(0, Description);
    else if (QueryDocDump->EditedRow() < 0)
        GoToNextEntry();
    DBGridDump->setFocus();
}

// A note that has its invoice takes no articles: a credit's quantities are lowered, a debit is described.
void TSaleLineEntry::GoToNextEntry()
{
    const bool corrects = TakesLinesByImport(m_sale) && m_sale.imported;
    if (corrects && GoToImportedQuantity(0))
        return;
    if (DBGridDump->GoToNewLine() && corrects)
        DBGridDump->GoTo(DBGridDump->currentIndex().row(), Description);
}

void TSaleLineEntry::chkDocIsentoClick()
{
    // The refused cell keeps the cursor.
    if (!DBGridDump->Submit()) {
        Show();
        return;
    }
    if (chkDocIsento->isChecked())
        DeclareExempt(m_sale, m_ask);
    else
        LiftExemption(m_sale);
    QueryDocDump->AllLinesChanged();
    // The tick goes back where no supervisor allowed it or no reason was chosen.
    Show();
    Q_EMIT Finished();
}

void TSaleLineEntry::SearchArticle()
{
    const QModelIndex cell = DBGridDump->currentIndex();
    if (!DBGridDump->IsReadOnly() && DBGridDump->GoTo(cell.row(), cell.column())) {
        // A reference without its article, perhaps because none was found.
        const int row = QueryDocDump->EditedRow();
        const QString typed = QueryDocDump->Line(row).reference.trimmed();
        const bool seeks = row >= 0 && QueryDocDump->Line(row).article == 0 && !typed.isEmpty();
        if (seeks && !TakesLinesByImport(m_sale)) {
            if (const TArticleSearch found = ChooseFromList(m_sale, typed, m_form); !found.matches.empty())
                PutFound(row, found, false);
        } else if (DBGridDump->GoToNewLine()) {
            LookUp(DBGridDump->currentIndex());
        }
    }
    DBGridDump->setFocus();
}

// One that the user gives: that of a recycling tax follows its article. An article whose quantity is 0 waits for one.
static bool HasQuantity(const TDocLine &line)
{
    return line.tie.isTitle || ((line.Counts() || line.article != 0) && !line.IsEcoTax());
}

void TSaleLineEntry::GoToQuantity()
{
    int row = DBGridDump->currentIndex().row();
    const auto has = [this](int one) { return HasQuantity(QueryDocDump->Line(one)); };
    // Of what was entered last: a kit, rather than the last of its components.
    if (!has(row)) {
        do
            --row;
        while (row >= 0 && (QueryDocDump->Line(row).tie.parent != 0 || !has(row)));
    }
    if (row >= 0)
        DBGridDump->GoTo(row, Quantity);
    DBGridDump->setFocus();
}

// Enter. True when the cursor has its place.
bool TSaleLineEntry::DBGridDumpKeyPress(const QModelIndex &cell)
{
    if (LooksUp(cell))
        return LookUp(cell);
    const TDocLine &line = QueryDocDump->Line(cell.row());
    if (cell.column() == Quantity && IsImportedLine(m_sale, line)) {
        // Imported quantities are gone through from top to bottom. A line that is given none leaves its place.
        const bool leaves = line.quantity == 0 && line.source.open > 0;
        const int next = leaves ? RowThatGoesWith(m_sale.doc.lines, cell.row()) : cell.row() + 1;
        return !DBGridDump->Submit() || GoToImportedQuantity(next) || DBGridDump->GoToNewLine();
    }
    return !TakeValue(cell);
}

// The total and what belongs to the line follow each value, not only the line. A quantity of 0 would cost the line its
// price: that can wait. False when the value is refused.
bool TSaleLineEntry::TakeValue(const QModelIndex &cell)
{
    const TDocLine &line = QueryDocDump->Line(cell.row());
    const bool checked = cell.column() > Description || (cell.column() == Description && line.article != 0);
    return !checked || line.quantity == 0 || line.IsBlank() || DBGridDump->Submit();
}

// Of the first imported line from this row on; false when there is none.
bool TSaleLineEntry::GoToImportedQuantity(int fromRow)
{
    for (int row = fromRow; QueryDocDump->HasLine(row); ++row) {
        const TDocLine &line = QueryDocDump->Line(row);
        if (IsImportedLine(m_sale, line) && line.quantity != 0 && !line.IsEcoTax())
            return DBGridDump->GoTo(row, Quantity);
    }
    return false;
}

// Enter leaves an article by its last cell, for a new line. A title, a tax or a text is passed on the way down, unless
// it is the kit that was entered last. False when nothing follows.
bool TSaleLineEntry::GoOnBelow(int row)
{
    const TDocLine line = QueryDocDump->Line(row);
    if (line.Counts() && !line.IsEcoTax())
        return false;
    // A remark of the user's own ends like an article. Above imported lines it is the name of their document.
    const bool isRemark = line.kind == TLineKind::Own && line.IsText() && !line.tie.isTitle;
    if (isRemark && QueryDocDump->Line(row + 1).source.line == 0)
        return false;
    const int rows = QueryDocDump->rowCount();
    if (!DBGridDump->Submit())
        return true;
    // A title that is given nothing leaves its place.
    const bool stays = QueryDocDump->rowCount() == rows;
    if (stays && line.tie.isTitle && line.source.line == 0) {
        const std::vector<int> under = RowsUnder(m_sale.doc.lines, row);
        if (!under.empty() && !QueryDocDump->HasLine(under.back() + 1))
            return false;
    }
    const auto takesQuantity = [this](int one) {
        return HasQuantity(QueryDocDump->Line(one)) && IsCellEditable(m_sale, QueryDocDump->Line(one), Quantity);
    };
    int next = stays ? row + 1 : row;
    while (QueryDocDump->HasLine(next) && !takesQuantity(next))
        ++next;
    return QueryDocDump->HasLine(next) && DBGridDump->GoTo(next, Quantity);
}

// A line that has its article, or is meant to have none, is passed through.
bool TSaleLineEntry::LooksUp(const QModelIndex &cell) const
{
    const TDocLine &line = QueryDocDump->Line(cell.row());
    if (line.article != 0 || !(cell.flags() & Qt::ItemIsEditable))
        return false;
    if (cell.column() == Reference)
        return line.IsBlank() || !line.reference.isEmpty();
    return cell.column() == Description && !QueryDocDump->HasLine(cell.row());
}

bool TSaleLineEntry::LookUp(const QModelIndex &cell)
{
    const int row = cell.row();
    const bool byDescription = cell.column() == Description;
    const QString typed = cell.data().toString().trimmed();
    if (TakesLinesByImport(m_sale)) {
        // Afterwards a note may get lines of its own, but no articles.
        if (byDescription && m_sale.imported)
            return false;
        QueryDocDump->RevertRow();
        Q_EMIT ImportWanted();
        return true;
    }
    const TArticleSearch found =
        byDescription ? ChooseByDescription(m_sale, typed, m_form) : ChooseByReference(m_sale, typed, m_form);
    if (found.matches.empty()) {
        m_soughtInVain = typed;
        if (!byDescription && IsScanned(typed))
            QueryDocDump->RevertRow();
        // A description that is no article's is that of a free line.
        return !byDescription || typed.isEmpty();
    }
    PutFound(row, found, !byDescription && IsScanned(typed));
    return true;
}

// Instead of the row in which they were looked for. Without any of them, that keeps what was typed.
void TSaleLineEntry::PutFound(int row, const TArticleSearch &found, bool scanned)
{
    const TDocLine typed = QueryDocDump->Line(row);
    const bool replaces = QueryDocDump->HasLine(row);
    QueryDocDump->RevertRow();
    TInsertedLine inserted = Insert(found);
    if (inserted.row < 0 && !scanned) {
        QueryDocDump->SetLine(row, typed);
        return;
    }
    if (replaces && inserted.row >= 0) {
        const int before = QueryDocDump->rowCount();
        QueryDocDump->LinesRemoved(DeleteSaleLine(m_sale, row));
        inserted.row -= before - QueryDocDump->rowCount();
    }
    GoOnAfter(inserted, scanned);
}

// Wherever the cursor is, a scanned code is one more article.
void TSaleLineEntry::Scan(const QString &code)
{
    if (TakesLinesByImport(m_sale)) {
        Q_EMIT ImportWanted();
        return;
    }
    // The code takes the place of a search that was given up.
    const TDocLine begun = QueryDocDump->Line(QueryDocDump->EditedRow());
    if (begun.description.isEmpty())
        QueryDocDump->RevertRow();
    if (!DBGridDump->GoToNewLineFor(code))
        return;
    GoOnAfter(Insert(ChooseByScan(m_sale, code, m_form)), true);
    // Nobody was told of it yet.
    if (begun.description.isEmpty() && !begun.reference.isEmpty() && begun.reference != m_soughtInVain)
        m_ask.Tell('"' + begun.reference + "\" não foi lançado: faltava o Enter antes de ler o código seguinte.");
}

// Answers the last line that was inserted.
TInsertedLine TSaleLineEntry::Insert(const TArticleSearch &found, std::optional<long double> quantity)
{
    TInsertedLine last;
    for (const TArticleKey &key : found.matches) {
        const TInsertedLine inserted =
            InsertArticleLine(m_sale, {.key = key, .scannedCode = found.scannedCode, .quantity = quantity}, m_ask);
        QueryDocDump->LinesAppended();
        if (inserted.refusal && !inserted.refusal->text.isEmpty())
            m_ask.Tell(inserted.refusal->text);
        if (inserted.row >= 0) {
            m_form->MarkModified();
            last = inserted;
        }
    }
    return last;
}

// Whoever scans has the next article in hand; whoever types says the quantity next.
void TSaleLineEntry::GoOnAfter(const TInsertedLine &inserted, bool scanned)
{
    const TDocLine &line = QueryDocDump->Line(inserted.row);
    const bool lacksPrice = line.Counts() && line.price.first == 0 && IsCellEditable(m_sale, line, Price1);
    const int unpriced = lacksPrice ? line.article : 0;
    if (!HasQuantity(line) || (scanned && !lacksPrice))
        DBGridDump->GoToNewLine();
    else
        DBGridDump->GoTo(inserted.row, lacksPrice ? Price1 : Quantity);
    HintAtPrice(unpriced);
}

// Whoever types the quantity next, as with every other article, would make it the price.
void TSaleLineEntry::HintAtPrice(int article)
{
    m_unpriced = article;
    m_priceHint = "Sem preço";
    if (article != 0 && !m_sale.IsSupplierOrder()) {
        const QList<TArticlePrice> prices = LoadArticlePrices(article);
        const auto own = std::ranges::find(prices, m_sale.priceList, &TArticlePrice::priceList);
        if (own != prices.end() && own->price1 == 0)
            m_priceHint += " no preçário \"" + own->name + '"';
        // Some never have one, and nobody needs to be warned of those.
        if (std::ranges::any_of(prices, [](const TArticlePrice &price) { return price.price1 != 0; }))
            QApplication::beep();
    }
    m_priceHint += ": escreva primeiro o valor, e só depois a quantidade.";
    Q_EMIT HintChanged();
}

QString TSaleLineEntry::Hint() const
{
    const auto isMeant = [this](const TDocLine &line) {
        return m_unpriced != 0 && line.article == m_unpriced && line.price.first == 0;
    };
    return std::ranges::any_of(m_sale.doc.lines.rows, isMeant) ? m_priceHint : QString();
}

void TSaleLineEntry::btLancCBClick()
{
    if (!DBGridDump->GoToNewLine())
        return;
    const auto knowsArticle = [this](const QString &code) {
        bool knows = false;
        TellFailureOf(m_form, [&] { knows = HasExactReference(m_sale, code); });
        return knows;
    };
    const TQuickList list = AskQuickEntries(knowsArticle, m_form);
    QStringList refused;
    for (const TQuickEntry &entry : list.entries) {
        const QString text =
            entry.reference + (entry.quantity ? " (quantidade " + QuantityText(*entry.quantity) + ')' : QString());
        // Without a quantity it would become a line of text, and the goods would leave for nothing.
        if (entry.quantity == 0) {
            refused << text;
            continue;
        }
        try {
            if (Insert(ChooseByExactReference(m_sale, entry.reference, m_form), entry.quantity).row < 0)
                refused << text;
        } catch (const EDatabaseError &error) {
            refused << text + (list.sessionEnded ? QString() : " (" + error.Text() + ')');
        }
    }
    if (list.sessionEnded) {
        // The sale waits for its user, who has to find them there.
        for (const QString &text : refused)
            m_sale.doc.lines.rows.push_back({.description = NotTaken + text});
        QueryDocDump->LinesAppended();
        return;
    }
    if (!refused.isEmpty())
        m_ask.Tell("Estas referências não foram lançadas:\r\r• " + refused.join("\r• "));
    Resume();
}

void TSaleLineEntry::DBGridDumpEditButtonClick(const QModelIndex &cell)
{
    TDocLine line = QueryDocDump->Line(cell.row());
    switch (QueryDocDump->Tool(cell)) {
    case TCellTool::None: return;
    case TCellTool::SerialNumbers: EditSerials(cell.row()); break;
    case TCellTool::ArticleCard: ShowArticleCard(line); break;
    case TCellTool::ListPrices: ChoosePrice(cell); break;
    case TCellTool::Calculator: Calculate(cell); break;
    case TCellTool::VATRates:
        if (ChangeLineVAT(m_sale, line, m_ask))
            QueryDocDump->SetLine(cell.row(), line);
        break;
    }
    if (QueryDocDump->EditedRow() >= 0)
        m_form->MarkModified();
    DBGridDump->Submit();
}

void TSaleLineEntry::EditSerials(int row)
{
    TDocLine line = QueryDocDump->Line(row);
    const bool readOnly = DBGridDump->IsReadOnly() || !IsCellEditable(m_sale, line, Quantity);
    const QStringList numbers = EditSerialNumbers({.article = line.article,
                                                   .numbers = line.serials,
                                                   .goodsComeIn = BringsGoodsIn(m_sale.Type()),
                                                   .readOnly = readOnly,
                                                   .elsewhere = SerialsOfOtherLines(m_sale.doc.lines, line)},
                                                  m_form);
    if (readOnly || numbers == line.serials)
        return;
    TakeSerialNumbers(line, numbers, m_ask);
    QueryDocDump->SetLine(row, line);
}

void TSaleLineEntry::ShowArticleCard(const TDocLine &line)
{
    if (line.article <= 0)
        m_ask.Tell("Ficha do artigo não pode ser apresentada nas linhas do tipo descrição manual.");
    else if (Links().showCard)
        Links().showCard(TCard::Article, line.article, m_form);
}

void TSaleLineEntry::ChoosePrice(const QModelIndex &cell)
{
    const auto price = ChooseListPrice(QueryDocDump->Line(cell.row()).article, m_sale.priceList, m_form);
    if (!price)
        return;
    TDocLine line = QueryDocDump->Line(cell.row());
    SetListPrice(m_sale, line, {price->price1, price->price2});
    QueryDocDump->SetLine(cell.row(), line, cell.column() == Price1 ? TTypedPrice::First : TTypedPrice::Second);
    DBGridDump->GoTo(cell.row(), Quantity);
}

void TSaleLineEntry::Calculate(const QModelIndex &cell)
{
    const QVariant start = cell.data(Qt::EditRole);
    const QString title = QueryDocDump->headerData(cell.column(), Qt::Horizontal, Qt::DisplayRole).toString();
    if (const auto result = double(ExecCalculator(start, title)); result != start.toDouble())
        QueryDocDump->setData(cell, result);
}
