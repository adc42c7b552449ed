#include "frame/dialogs/seleccaodlg.h"

#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/data/appprops.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/links.h"
#include "frame/menus/mainwindow.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"
#include "platform/forms/scanguard.h"
#include "platform/forms/waitcursor.h"
#include "platform/text/typed.h"

#include <QHeaderView>
#include <QKeyEvent>

TSeleccaoDlg::TSeleccaoDlg(const TSelectionQuery &selection, QWidget *owner) : TGrlForm(owner), m_selection(selection)
{
    m_selection.companyId = CurrentCompanyId();
    SetLayout(Column{
        Row{"Pesquisa:", Pesquisa, Fill(FPesquisa), PesquisaNum},
        Fill(DBGridSel),
        Row{FFicha, FAux, Stretch, FSel, FCancelar},
    });
    resize(selection.ListsParties() ? 760 : 1000, 600);
    PesquisaNum->setInputMethodHints(Qt::ImhPreferNumbers);
    FPesquisa->setText(selection.text);
    PesquisaNum->setText(selection.number);
    SetModalResult(FCancelar, mrCancel);
    SetDefaultButton(FSel);
    SetEnterMovesOn(false);
    SetAsksBeforeDiscarding(false);
    LoadResGlyph(FSel, "ok");
    LoadResGlyph(FCancelar, "cancel");
    LoadResGlyph(FFicha, "id-card");
    LoadResGlyph(FAux, "articles");
    DBGridSel->SetDataSet(QuerySel);
    m_typing->setSingleShot(true);
    m_typing->setInterval(120);
    ConnectControls();
    PrepareMode();
}

void TSeleccaoDlg::ConnectControls()
{
    for (QWidget *control : {static_cast<QWidget *>(Pesquisa), static_cast<QWidget *>(FPesquisa),
                             static_cast<QWidget *>(PesquisaNum), static_cast<QWidget *>(DBGridSel)})
        control->installEventFilter(this);
    connect(Pesquisa, &QComboBox::activated, this, &TSeleccaoDlg::PesquisaChange);
    for (QLineEdit *box : {FPesquisa, PesquisaNum})
        connect(box, &QLineEdit::textEdited, m_typing, qOverload<>(&QTimer::start));
    connect(PesquisaNum, &QLineEdit::textEdited, this, &TSeleccaoDlg::TakeAsName);
    connect(m_typing, &QTimer::timeout, this, &TSeleccaoDlg::SearchWhileTyping);
    connect(DBGridSel, &TDBGrid::TitleClicked, this, &TSeleccaoDlg::DBGridSelTitleClick);
    connect(DBGridSel, &TDBGrid::doubleClicked, this, &TSeleccaoDlg::FSelClick);
    connect(DBGridSel, &TDBGrid::clicked, this, [this] { m_pointed = true; });
    connect(FSel, &QPushButton::clicked, this, &TSeleccaoDlg::FSelClick);
    connect(FFicha, &QPushButton::clicked, this, &TSeleccaoDlg::FFichaClick);
    connect(FAux, &QPushButton::clicked, this, &TSeleccaoDlg::FAuxClick);
    DBGridSel->addActions({MnMarcarTodos, MnDesmarcarTodos});
    connect(MnMarcarTodos, &QAction::triggered, DBGridSel, &TDBGrid::selectAll);
    connect(MnDesmarcarTodos, &QAction::triggered, DBGridSel, &TDBGrid::clearSelection);
}

static TCard CardOf(const TSelectionQuery &selection)
{
    return selection.mode == SelMode::Clients     ? TCard::Client
           : selection.mode == SelMode::Suppliers ? TCard::Supplier
                                                  : TCard::Article;
}

static QString Title(const TSelectionQuery &selection)
{
    if (selection.mode == SelMode::Clients)
        return "Seleção de Cliente";
    if (selection.mode == SelMode::Suppliers)
        return "Seleção de Fornecedor";
    if (selection.ListsArticles())
        return selection.mode == SelMode::ArticlesByLot ? "Seleção de Artigo (com lotes)" : "Seleção de Artigo";
    return {};
}

// What is switched on in which mode.
void TSeleccaoDlg::PrepareMode()
{
    // Documents are those of the supplier that the caller names.
    const bool searchable = m_selection.ListsMasterData();
    setWindowTitle(Title(m_selection));
    Pesquisa->addItems(m_selection.SearchFields());
    Pesquisa->setCurrentIndex(searchable ? m_selection.field : 1);
    Pesquisa->setEnabled(searchable);
    FPesquisa->setEnabled(searchable);
    if (searchable) {
        SearchForScans({FPesquisa, PesquisaNum, DBGridSel},
                       [this](const QString &code) { Try([this, &code] { SearchForScan(code); }); });
    }
    if (m_selection.ListsParties()) {
        for (QLineEdit *box : {FPesquisa, PesquisaNum})
            box->setPlaceholderText("Número, nome ou NIF");
    }
    FFicha->setVisible(searchable && Links().showCard);
    FAux->setVisible(m_selection.ListsArticles() && Links().showArticles && MainMenuItem("Artigos1"));
    FAux->setEnabled(MenuItemEnabled("Artigos1"));
}

int TSeleccaoDlg::ShowModal()
{
    DBGridSel->setContextMenuPolicy(DBGridSel->MultiSelect() ? Qt::ActionsContextMenu : Qt::NoContextMenu);
    {
        TWaitCursor wait;
        if (Pesquisa->isEnabled() && FPesquisa->text().isEmpty() && PesquisaNum->text().isEmpty())
            RecallSearchField();
        ShowSearchBox();
        ApplySearch(DBGridSel->MultiSelect() ? TSelectionQuery::Beginning : TSelectionQuery::Whole);
        Arranja_Grid();
        if (m_startAt > 0)
            QuerySel->Locate({QuerySel->Field(3).name}, {m_startAt});
    }
    if (FoundSingle()) {
        setResult(mrOk);
        return mrOk;
    }
    // Nothing is called that; what begins with it may be meant.
    if (QuerySel->IsEmpty())
        SearchForgivingly();
    else if (m_selection.ListsArticles() && m_selection.field == 0 && m_selection.match == TSelectionQuery::Whole)
        m_isAmbiguous = !m_selection.text.isEmpty();
    return TGrlForm::ShowModal();
}

static QString SearchFieldSetting(int mode)
{
    return "LAST_SEL_" + QString::number(mode);
}

void TSeleccaoDlg::RecallSearchField()
{
    m_remembersField = true;
    const int field = GetAppProp(SearchFieldSetting(m_selection.mode)).prop1.toInt();
    Pesquisa->setCurrentIndex(std::clamp(field, 0, Pesquisa->count() - 1));
}

void TSeleccaoDlg::OnShow()
{
    FocusAfterSearch();
}

void TSeleccaoDlg::OnClose()
{
    // A field that cannot be remembered is no reason to stop the user.
    if (m_remembersField)
        std::ignore =
            SetAppProp(SearchFieldSetting(m_selection.mode), {.prop1 = QString::number(Pesquisa->currentIndex())});
}

// Without a cancel button the caller wants a choice.
void TSeleccaoDlg::reject()
{
    if (!FCancelar->isHidden())
        TGrlForm::reject();
}

enum class TLook { Plain, Centred, Quantity, Money };

struct TGridColumn
{
    const char *caption;
    int characters;
    TLook look = TLook::Plain;
};

// The columns that are shown, in the order of the statement. All others are hidden, but for VOSSAREF.
static std::vector<TGridColumn> GridColumns(const TSelectionQuery &selection)
{
    if (selection.ListsArticles())
        return {{"Referência", 13},
                {"Descrição", 24},
                {"Descrição Lote", 14},
                {"Data Valid.", 10},
                {"Stk Lote", 8, TLook::Quantity},
                {"Stk Total", 8, TLook::Quantity},
                {"Armazém", 10},
                {"Localização", 10}};
    if (selection.ListsMasterData())
        return {{"Número", 10}, {"Nome", 40}, {"NIF", 14}};
    const bool orders = selection.mode == SelMode::SupplierOrders;
    std::vector<TGridColumn> columns{{"Doc. Número", 12, TLook::Centred},
                                     {orders ? "Data Emissão" : "Data Consig.", 11, TLook::Centred},
                                     {"Total", 12, TLook::Money},
                                     {"Fornecedor", 20}};
    if (orders)
        columns.push_back({"Estado", 12});
    return columns;
}

static void Dress(TField &field, const TGridColumn &column)
{
    field.caption = column.caption;
    field.displayWidth = column.characters;
    if (column.look == TLook::Centred)
        field.alignment = Qt::AlignCenter;
    if (column.look == TLook::Centred && field.IsNumber())
        field.displayFormat = DocNumberMask;
    if (column.look == TLook::Quantity)
        field.displayFormat = "0.#####";
    if (column.look == TLook::Money) {
        field.caption += " " + Company().symbol1;
        field.displayFormat = Company().mask1;
    }
}

void TSeleccaoDlg::Arranja_Grid()
{
    const std::vector<TGridColumn> columns = GridColumns(m_selection);
    for (int i = 0; i < QuerySel->FieldCount(); ++i) {
        TField &field = QuerySel->Field(i);
        field.visible = size_t(i) < columns.size() || field.name == "VOSSAREF";
        if (size_t(i) < columns.size())
            Dress(field, columns[size_t(i)]);
        else if (field.visible)
            Dress(field, {m_selection.mode == SelMode::SupplierDocs ? "Nº Consignação" : "Vossa Referência", 14});
    }
    DBGridSel->ArrangeColumns(QuerySel->Field(m_selection.ListsMasterData() ? 1 : 3).name);
}

QLineEdit *TSeleccaoDlg::SearchBox() const
{
    return m_selection.SearchesNumber() ? PesquisaNum : FPesquisa;
}

void TSeleccaoDlg::ShowSearchBox()
{
    m_selection.field = Pesquisa->currentIndex();
    FPesquisa->setVisible(SearchBox() == FPesquisa);
    PesquisaNum->setVisible(SearchBox() == PesquisaNum);
}

void TSeleccaoDlg::PesquisaChange()
{
    ShowSearchBox();
    SearchBox()->clear();
    SearchWhileTyping();
    SearchBox()->setFocus();
}

// What was pasted where a number is asked for may be a name.
void TSeleccaoDlg::TakeAsName(const QString &text)
{
    if (std::ranges::none_of(text, [](QChar c) { return c.isLetter(); }))
        return;
    Pesquisa->setCurrentIndex(1);
    ShowSearchBox();
    FPesquisa->setText(text);
    FPesquisa->setFocus();
}

// The search field reads "Referência", whichever of an article's three it stands for.
static QString WhichReference(int mode)
{
    return mode == SelMode::ArticlesByBarcode    ? " Aqui, a referência é o código de barras."
           : mode == SelMode::ArticlesBySupplier ? " Aqui, a referência é a do fornecedor."
                                                 : "";
}

void TSeleccaoDlg::ApplySearch(TSelectionQuery::Match match)
{
    m_typing->stop();
    m_pointed = false;
    m_selection.text = FPesquisa->text();
    m_selection.number = PesquisaNum->text();
    m_selection.match = match;
    QuerySel->Open(m_selection.SQL());
    const QString sought = SearchBox()->text().trimmed();
    const QString none = m_selection.ListsParties()
                             ? "Ainda não há fichas. Criam-se no menu \"Tabelas\" ou, num documento, em \"Fichas\"."
                             : "Nada para selecionar.";
    DBGridSel->SetEmptyText(
        sought.isEmpty() ? none : "Nada encontrado com \"" + sought + "\"." + WhichReference(m_selection.mode));
    EnableButtons();
}

void TSeleccaoDlg::EnableButtons()
{
    FFicha->setEnabled(!QuerySel->IsEmpty());
    // Of an article that is missing, it tells.
    const bool tells = m_selection.ListsArticles() && !SearchBox()->text().trimmed().isEmpty();
    FSel->setEnabled(!QuerySel->IsEmpty() || tells);
}

// Whoever types "arroz" where a reference is asked for looks for a description, and nine digits where a name is asked
// for are a tax number.
void TSeleccaoDlg::SearchForgivingly()
{
    ApplySearch(TSelectionQuery::Beginning);
    const bool ofParties = m_selection.ListsParties();
    const bool byText = m_selection.ListsArticles() && !m_selection.SearchesNumber();
    for (const auto match :
         {TSelectionQuery::OtherNames, ofParties ? TSelectionQuery::TaxNumber : TSelectionQuery::Words}) {
        if ((ofParties || byText) && QuerySel->IsEmpty())
            ApplySearch(match);
    }
}

void TSeleccaoDlg::SearchWhileTyping()
{
    Try([this] { SearchForgivingly(); });
}

void TSeleccaoDlg::SearchOnEnter()
{
    TWaitCursor wait;
    const bool wholeReference = m_selection.ListsArticles() && m_selection.field == 0 && !DBGridSel->MultiSelect();
    if (wholeReference)
        ApplySearch(TSelectionQuery::Whole);
    if (!wholeReference || QuerySel->IsEmpty())
        SearchForgivingly();
    if (FoundSingle())
        FSelClick();
    else if (SearchBox()->text().isEmpty() && !QuerySel->IsEmpty())
        DBGridSel->setFocus();
    else
        FocusAfterSearch();
}

// In the place of what was sought before. Goods that are scanned before the client is chosen belong to the lines.
void TSeleccaoDlg::SearchForScan(const QString &code)
{
    // While one of a few has to be chosen, what is none of them is the next article, and the search stays.
    const bool isNext = m_selection.articleCondition.isEmpty() ? m_isAmbiguous : !m_selection.HasArticle(code);
    if (isNext && parentWidget()) {
        m_typing->stop();
        SearchBox()->setText(m_selection.text);
        HandDown(parentWidget(), code, true);
        return;
    }
    if (m_selection.ListsArticles()) {
        // It is a reference, and no reason to search by it the next time.
        m_remembersField = false;
        Pesquisa->setCurrentIndex(0);
        ShowSearchBox();
    }
    SearchBox()->selectAll();
    SearchBox()->insert(code);
    SearchOnEnter();
    if (m_selection.ListsArticles() && !QuerySel->IsEmpty())
        m_isAmbiguous = true;
    if (m_selection.ListsParties() && QuerySel->IsEmpty() && parentWidget()) {
        PesquisaChange();
        HandDown(parentWidget(), code, true);
    }
}

void TSeleccaoDlg::FocusAfterSearch()
{
    if (SearchBox()->isEnabled() && (QuerySel->IsEmpty() || SearchBox()->text().isEmpty()))
        SearchBox()->setFocus();
    else
        DBGridSel->setFocus();
}

// Documents are always confirmed by the user.
bool TSeleccaoDlg::FoundSingle()
{
    if (!m_selection.ListsMasterData() || SearchBox()->text().trimmed().isEmpty() || QuerySel->IsEmpty())
        return false;
    // A client's number may begin somebody's tax number, and an article's may be a stock or stand in a description:
    // the field may have stayed from another day.
    constexpr int WholeTaxNumber = 9;
    const QString sought = SearchBox()->text();
    const bool isNumber = std::ranges::all_of(sought, [](QChar c) { return c.isDigit(); });
    const bool byOtherNumber = m_selection.match == TSelectionQuery::TaxNumber
                               || (m_selection.field >= 2 && m_selection.match != TSelectionQuery::OtherNames)
                               || (m_selection.field == 1 && isNumber && m_selection.ListsArticles());
    if (byOtherNumber && sought.size() < WholeTaxNumber)
        return false;
    QuerySel->FetchMore(1);
    return QuerySel->FetchedCount() == 1;
}

void TSeleccaoDlg::DBGridSelTitleClick(int field)
{
    m_selection.order = QString::number(field + 1) + (m_nextDescending ? " DESC" : "");
    DBGridSel->horizontalHeader()->setSortIndicatorShown(true);
    DBGridSel->horizontalHeader()->setSortIndicator(
        static_cast<TDataSetModel *>(DBGridSel->model())->ColumnOfField(field),
        m_nextDescending ? Qt::DescendingOrder : Qt::AscendingOrder);
    m_nextDescending = !m_nextDescending;
    TWaitCursor wait;
    Try([this] { ApplySearch(m_selection.match); });
}

void TSeleccaoDlg::FSelClick()
{
    // What was typed last has not been searched yet.
    if (m_typing->isActive() || !QuerySel->Active())
        SearchWhileTyping();
    if (!QuerySel->Active())
        return;
    if (!QuerySel->IsEmpty()) {
        CloseWith(mrOk);
        return;
    }
    if (m_selection.ListsArticles() && !FPesquisa->text().trimmed().isEmpty())
        ShowGrlMessage("Artigo não encontrado.", GrlKind::Warning, gbOk, {.owner = this, .alert = !HasOtherRight(302)});
    CloseWith(mrCancel);
}

void TSeleccaoDlg::FFichaClick()
{
    static const QHash<TCard, const char *> keys{
        {TCard::Client, "CODIGO_CLIENTE"}, {TCard::Supplier, "CODIGO_FORNECEDOR"}, {TCard::Article, "ID_ARTIGO"}};
    const TCard card = CardOf(m_selection);
    if (!QuerySel->IsEmpty())
        Links().showCard(card, QuerySel->Value(keys[card]).toInt(), this);
}

void TSeleccaoDlg::FAuxClick()
{
    Links().showArticles(QuerySel->IsEmpty() ? 0 : QuerySel->Value("ID_ARTIGO").toInt());
    Try([this] { QuerySel->Refresh(); });
    EnableButtons();
}

void TSeleccaoDlg::ForEachSelected(const std::function<void()> &work)
{
    for (const int bookmark : DBGridSel->SelectedRows()) {
        QuerySel->GotoBookmark(bookmark);
        work();
    }
}

bool TSeleccaoDlg::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::KeyPress) {
        auto *key = static_cast<QKeyEvent *>(event);
        if (object == DBGridSel ? HandleGridKey(key) : HandleBoxKey(object, key))
            return true;
    }
    return TGrlForm::eventFilter(object, event);
}

static bool IsEnter(const QKeyEvent *event)
{
    return event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
}

static bool Types(const QKeyEvent *event)
{
    return !event->text().trimmed().isEmpty() && event->text()[0].isPrint()
           && !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier));
}

// The arrows move in the list while the cursor stays in the search box.
bool TSeleccaoDlg::HandleBoxKey(QObject *box, QKeyEvent *event)
{
    if (IsEnter(event)) {
        if (box == Pesquisa)
            SearchBox()->setFocus();
        else if (m_pointed && !m_typing->isActive())
            FSelClick();
        else
            Try([this] { SearchOnEnter(); });
        return true;
    }
    // Whoever types a letter where a number is asked for looks for a name.
    if (box == PesquisaNum && Types(event) && event->text()[0].isLetter()) {
        Pesquisa->setCurrentIndex(1);
        PesquisaChange();
        QCoreApplication::sendEvent(FPesquisa, event);
        return true;
    }
    const bool movesInList = event->key() == Qt::Key_Up || event->key() == Qt::Key_Down
                             || event->key() == Qt::Key_PageUp || event->key() == Qt::Key_PageDown;
    if (!movesInList || box == Pesquisa)
        return false;
    m_pointed = true;
    QCoreApplication::sendEvent(DBGridSel, event);
    return true;
}

// What is typed in the list belongs to the search.
bool TSeleccaoDlg::HandleGridKey(QKeyEvent *event)
{
    if (IsEnter(event)) {
        if (!QuerySel->IsEmpty())
            FSelClick();
        return true;
    }
    if (!SearchBox()->isEnabled() || !(Types(event) || event->key() == Qt::Key_Backspace))
        return false;
    SearchBox()->setFocus();
    QCoreApplication::sendEvent(SearchBox(), event);
    return true;
}

void TSeleccaoDlg::Try(const std::function<void()> &work)
{
    try {
        work();
    } catch (const EDatabaseError &error) {
        ShowGrlMessage(error.Text(), GrlKind::Error, gbOk, {.owner = this});
    }
}
