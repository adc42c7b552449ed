/*
 * Shows the documents of one kind in a grid, with a search, filters, command buttons and totals.
 * ShowKind sets the kind and its columns; Reload reads the filters, starts a TDocScan and opens
 * the list. A zero timer then calls Scan, one step at a time, which adds up the totals and reopens
 * the list while a search still finds more. The buttons run the functions given to SetCommands,
 * and EnableCommands fits them to the selected row. Refresh reads again and goes back to the same
 * document, or to one just issued.
 */
#include "mainwindow/docpage.h"

#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/data/appprops.h"
#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"
#include "platform/database/datasetmodel.h"
#include "platform/forms/keys.h"
#include "platform/forms/layout.h"
#include "platform/forms/scanguard.h"
#include "platform/forms/waitcursor.h"
#include "platform/text/mask.h"
#include "screens/list/conditionsline.h"

#include <QComboBox>
#include <QElapsedTimer>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QScrollBar>
#include <QShortcut>
#include <QTimer>

namespace {

// What was cancelled steps back, what is overdue stands out.
class TDocModel : public TDataSetModel
{
public:
    using TDataSetModel::TDataSetModel;

    QVariant data(const QModelIndex &index, int role) const override
    {
        if (role == Qt::ForegroundRole) {
            const int state = ValueOf(index, "CODIGO_ESTADO").toInt();
            if (state == DocState::Cancelled)
                return QGuiApplication::palette().brush(QPalette::Disabled, QPalette::Text);
            // Only what is still owed can be overdue, and only the cell of the due date is
            // coloured. A document due today is not overdue yet.
            const bool open = IsOneOf(state, {DocState::Open, DocState::PartlySettled});
            if (open && Name(index) == "DATA_VENCIMENTO"
                && ValueOf(index, "DATA_VENCIMENTO").toDate() < QDate::currentDate())
                return QGuiApplication::palette().color(QPalette::BrightText);
        }
        return TDataSetModel::data(index, role);
    }

private:
    QString Name(const QModelIndex &index) const { return DataSet()->Field(FieldOfColumn(index.column())).name; }
    // Goes by field and not by column, so that hidden fields such as CODIGO_ESTADO can be read.
    QVariant ValueOf(const QModelIndex &index, const char *field) const
    {
        return DataSet()->ValueAt(index.row(), DataSet()->FieldIndex(field));
    }
};

// An invalid date leaves that end of the period open.
struct TPeriod
{
    QString caption;
    std::function<std::pair<QDate, QDate>(QDate today)> dates;
};

const std::vector<TPeriod> &Periods()
{
    // The combo box has this order, and LastThreeMonths is a place in it, so an entry put before
    // that one moves the constant. The first must stay without limits, as TakeUsualPeriod falls
    // back on it.
    static const std::vector<TPeriod> periods{
        {"Todas as datas", [](QDate) { return std::pair{QDate(), QDate()}; }},
        {"Este mês", [](QDate today) { return std::pair{QDate(today.year(), today.month(), 1), QDate()}; }},
        {"Últimos 3 meses", [](QDate today) { return std::pair{today.addMonths(-3), QDate()}; }},
        {"Este ano", [](QDate today) { return std::pair{QDate(today.year(), 1, 1), QDate()}; }},
        {"Ano passado",
         [](QDate today) { return std::pair{QDate(today.year() - 1, 1, 1), QDate(today.year() - 1, 12, 31)}; }},
    };
    return periods;
}
constexpr int LastThreeMonths = 2;
constexpr int MeasuredRows = 1000;
// How long a search may go on before it shows what it has.
constexpr int FirstLookMilliseconds = 100;
// Once a search has listed this many documents, Scan leaves the list alone until the search ends.
constexpr int Screenful = 100;

QPushButton *MakeButton(QWidget *parent, const char *name, const QString &caption, const QString &glyph,
                        const QString &keys = {})
{
    auto *button = new QPushButton(caption, parent);
    button->setObjectName(name);
    button->setAutoDefault(false);
    button->setToolTip(keys);
    LoadResGlyph(button, glyph);
    return button;
}

}  // namespace

TDocPage::TDocPage(QWidget *parent)
    : QWidget(parent)
    , QueryDocs(new TQuery(this))
    , lbTipoDoc(new QLabel(this))
    , BTNova(MakeButton(this, "BTNova", "&Novo", "new", "Ctrl+N"))
    // Alt+E deletes in the lists of the tables.
    , BTEditar(MakeButton(this, "BTEditar", "Ed&itar", "edit", "Enter"))
    , BTConsultar(MakeButton(this, "BTConsultar", "&Consultar", "view", "Duplo clique"))
    , BTAnular(MakeButton(this, "BTAnular", "An&ular", "void"))
    , BTImprimir(MakeButton(this, "BTImprimir", "Im&primir", "print", "Ctrl+P"))
    , BTConta(MakeButton(this, "BTConta", "Conta corrente", "payment"))
    , BTRecibo(MakeButton(this, "BTRecibo", "Reci&bo", "receipt"))
    , BTPagamento(MakeButton(this, "BTPagamento", "Pa&gamento", "receipt"))
    , Procura(new QLineEdit(this))
    , PeriodoCombo(new QComboBox(this))
    , SituacaoCombo(new QComboBox(this))
    , btConsulta(MakeButton(this, "btConsulta", {}, "filter", "Consultar por condições"))
    , btTodos(new TConditionsLine(this))
    , DBGridDocs(new TGrid(this))
    , lbTotais(new QLabel(this))
    , m_group(new QLabel(this))
    , m_conditions(new TGrlConsulta(this))
    , m_model(new TDocModel(QueryDocs, this))
    , m_typed(new QTimer(this))
    , m_totals(new QTimer(this))
{
    QueryDocs->setObjectName("QueryDocs");
    lbTipoDoc->setObjectName("lbTipoDoc");
    lbTipoDoc->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);  // gives way on a small screen
    m_group->setObjectName("lbGrupo");
    lbTotais->setObjectName("lbTotais");
    BTNova->setDefault(true);
    Procura->setObjectName("Procura");
    Procura->setPlaceholderText("Nome, NIF, número, referência, valor, data ou estado");
    Procura->setClearButtonEnabled(true);
    PeriodoCombo->setObjectName("PeriodoCombo");
    for (const TPeriod &period : Periods())
        PeriodoCombo->addItem(period.caption);
    SituacaoCombo->setObjectName("SituacaoCombo");
    btTodos->setObjectName("btTodos");
    BuildGrid();

    BuildLayout(this, Column{
                          m_group,
                          Row{Fill(lbTipoDoc), BTNova, BTEditar, BTConsultar, BTAnular, BTImprimir},
                          Row{Fill(Procura), PeriodoCombo, SituacaoCombo, btConsulta},
                          Row{btTodos, Stretch},
                          Fill(DBGridDocs),
                          Row{Fill(lbTotais), BTConta, BTRecibo, BTPagamento},
                      });

    ConnectControls();
    ConnectCommands();
    PressAtOnce(this);
    // No commands are set yet, so this hides the buttons for account, receipt and payment and
    // greys the other commands.
    EnableCommands();
}

void TDocPage::ConnectControls()
{
    m_typed->setSingleShot(true);
    // The search starts a quarter of a second after the last change; each further letter begins
    // the wait again.
    m_typed->setInterval(250);
    m_totals->setSingleShot(true);
    // Fires once the waiting events are handled, so clicks and keys get their turn between two
    // steps of the scan.
    m_totals->setInterval(0);
    connect(m_typed, &QTimer::timeout, this, &TDocPage::Reload);
    connect(m_totals, &QTimer::timeout, this, &TDocPage::Scan);
    connect(Procura, &QLineEdit::textChanged, m_typed, qOverload<>(&QTimer::start));
    // Qt sends activated only for a choice by the user, so setCurrentIndex in this class does not
    // start a reading of its own.
    connect(PeriodoCombo, &QComboBox::activated, this, &TDocPage::Reload);
    connect(SituacaoCombo, &QComboBox::activated, this, &TDocPage::Reload);
    btConsulta->setCheckable(true);
    connect(btConsulta, &QPushButton::clicked, this, &TDocPage::AskConditions);
    connect(btTodos, &QToolButton::clicked, this, [this] {
        m_conditions->DropConditions();
        TakeConditions();
        Reload();
        DBGridDocs->setFocus();
    });

    // click does nothing on a disabled button, so the keys obey the same rules as the mouse.
    const std::pair<QKeySequence, std::function<void()>> keys[] = {
        {QKeySequence::New, [this] { BTNova->click(); }},
        {QKeySequence::Print, [this] { BTImprimir->click(); }},
        {QKeySequence::Find,
         [this] {
             Procura->setFocus();
             Procura->selectAll();
         }},
        {QKeySequence::Refresh, [this] { Refresh(); }},
    };
    for (const auto &[key, work] : keys)
        connect(new QShortcut(key, this), &QShortcut::activated, this, work);
}

void TDocPage::ConnectCommands()
{
    // These are addresses of the members, not their present values. SetCommands can replace the
    // functions for another kind and the connections still hold.
    const std::pair<QPushButton *, const std::function<void()> *> buttons[] = {
        {BTNova, &m_commands.create},   {BTEditar, &m_commands.edit},    {BTConsultar, &m_commands.view},
        {BTAnular, &m_commands.cancel}, {BTImprimir, &m_commands.print}, {BTRecibo, &m_commands.receive},
        {BTPagamento, &m_commands.pay}, {BTConta, &m_commands.account}};
    for (const auto &[button, command] : buttons) {
        connect(button, &QPushButton::clicked, this, [this, button, command] {
            // The command may lead to another kind of documents, whose commands replace it.
            const std::function<void()> running = *command;
            running();
            // The focus has gone to the next button, which an Enter would press.
            if (!button->isEnabled())
                DBGridDocs->setFocus();
        });
    }
    // Goes through the button, so a double click does nothing while viewing is greyed.
    connect(DBGridDocs, &TGrid::doubleClicked, BTConsultar, &QPushButton::click);
}

void TDocPage::SetCommands(const TCommands &commands)
{
    m_commands = commands;
    EnableCommands();
}

void TDocPage::BuildGrid()
{
    DBGridDocs->setObjectName("DBGridDocs");
    // The view gets a new selection model with its model, so this must come before the connection
    // to currentRowChanged.
    DBGridDocs->setModel(m_model);
    DBGridDocs->setContextMenuPolicy(Qt::CustomContextMenu);
    DBGridDocs->verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 14);
    DBGridDocs->horizontalHeader()->setSectionsClickable(false);
    // Rows arrive in portions. Those beyond the first thousand are not measured, so they need no
    // new fitting.
    connect(m_model, &QAbstractItemModel::rowsInserted, this, [this](const QModelIndex &, int first) {
        if (first < MeasuredRows)
            FitColumns();
    });
    DBGridDocs->installEventFilter(this);
    Procura->installEventFilter(this);
    // setText starts the typing timer and Reload stops it, so a scanned code is searched for at
    // once, and only once.
    SearchForScans({DBGridDocs, Procura}, [this](const QString &code) {
        Procura->setText(code);
        Reload();
        DBGridDocs->setFocus();
    });
    connect(DBGridDocs->selectionModel(), &QItemSelectionModel::currentRowChanged, this, &TDocPage::EnableCommands);
    connect(DBGridDocs, &QWidget::customContextMenuRequested, this, [this](const QPoint &position) {
        if (m_menu && SelectedDoc().code)
            m_menu->popup(DBGridDocs->viewport()->mapToGlobal(position));
    });
}

void TDocPage::ShowKind(const TDocKind *kind)
{
    const TWaitCursor wait;
    // Before anything is read: after a failure, documents of another kind must not stand under the new heading.
    CloseList();
    // With the list closed no document is selected, so the buttons that need one go grey before
    // anything below can fail.
    EnableCommands();
    m_filter = {.kind = kind, .company = Company().id};
    // The columns differ between the kinds. TakeConditions must follow, to bring the filter and
    // the conditions line into step with the dialog.
    m_conditions->SetCons(DocColumns(*kind), kind->caption + " [Consulta]");
    TakeConditions();
    // Both groups have "Faturas".
    m_group->setText(kind->group == TDocGroup::Clients ? "Documentos de clientes" : "Documentos de fornecedores");
    lbTipoDoc->setText(kind->caption);
    Procura->clear();
    TakeUsualPeriod();
    // The states do not depend on the kind, so they are read once. If that fails the box is still
    // empty, and the next call tries again.
    if (SituacaoCombo->count() == 0) {
        const std::vector<TRow> states = ReadRows(
            "SELECT CODIGO_ESTADO, DESCRICAO FROM ESTADOS WHERE CODIGO_ESTADO <> :INATIVO ORDER BY CODIGO_ESTADO",
            {{"INATIVO", int(DocState::Inactive)}});
        SituacaoCombo->addItem("Todos os estados", 0);
        for (const TRow &state : states)
            SituacaoCombo->addItem(state.Text("DESCRICAO"), state.Int("CODIGO_ESTADO"));
    }
    SituacaoCombo->setCurrentIndex(0);
    Reload();
}

// The company's settings say it. What the user chooses since then holds until they say something else.
void TDocPage::TakeUsualPeriod()
{
    const int usual = GetAppProp("DOCS_3M", AppPropOwner::Everybody).prop1 == "1" ? LastThreeMonths : 0;
    // Compared with the setting last seen, not with the box: a user who picks "Este ano" keeps it
    // until the setting itself changes.
    if (m_usualPeriod != usual)
        PeriodoCombo->setCurrentIndex(usual);
    m_usualPeriod = usual;
}

void TDocPage::AskConditions()
{
    const bool applied = m_conditions->ShowModal() == mrOk;
    // Needed after a refusal too: the click has toggled btConsulta, and this puts it back to
    // whether conditions are set.
    TakeConditions();
    if (applied)
        Reload();
}

void TDocPage::TakeConditions()
{
    m_filter.condition = m_conditions->GetWhereCons();
    btConsulta->setChecked(!m_filter.condition.IsEmpty());
    btTodos->SetConditions(m_conditions->Description());
}

void TDocPage::ReadFilters()
{
    // Reckoned from the server's day, so that the period does not depend on the workstation's
    // clock.
    std::tie(m_filter.from, m_filter.to) = Periods()[size_t(PeriodoCombo->currentIndex())].dates(ServerNow().date());
    m_filter.state = SituacaoCombo->currentData().toInt();
    m_filter.text = Procura->text().trimmed();
}

void TDocPage::Reload()
{
    if (!m_filter.kind)
        return;
    // This reading takes in what has been typed, so the one that waits is no longer needed.
    m_typed->stop();
    CloseList();
    // If something below throws, the buttons are fitted to the closed list. After success OpenList
    // has done this already, so the guard is dismissed.
    auto failed = qScopeGuard([this] { EnableCommands(); });
    ReadFilters();
    m_scan = TDocScan(m_filter);
    QElapsedTimer elapsed;
    elapsed.start();
    // Only a search with codes to gather waits here; without a text the list opens at once. The
    // time is looked at between steps, so a single slow step may exceed it.
    while (m_scan.Codes() && elapsed.elapsed() < FirstLookMilliseconds && m_scan.Step()) {
    }
    OpenList();
    lbTotais->setText("…");
    // Until the scan is through, an empty grid only means that nothing was found so far.
    // ShowTotals puts the final words.
    DBGridDocs->SetEmptyText(m_filter.text.isEmpty() ? QString() : "A procurar…");
    // Comes after the opening, so that no scan goes on behind a list that could not be read.
    m_totals->start();
    failed.dismiss();
}

// Leaves what shows if the next reading fails.
void TDocPage::CloseList()
{
    // A step still pending from the former scan could otherwise reopen the list or write its
    // totals.
    m_totals->stop();
    QueryDocs->Close();
    lbTotais->clear();
    DBGridDocs->SetEmptyText("Os documentos não foram lidos. Tentar novamente com F5.");
}

void TDocPage::OpenList()
{
    // Noted before the closing, so that the user stays on his document when a search adds others
    // above it.
    const int row = std::max(0, DBGridDocs->currentIndex().row());
    const int code = SelectedDoc().code;
    // Kept for Scan, which compares it with what the search has found since. With codes the
    // statement names the documents; without them it applies the whole filter itself.
    m_listed = m_scan.Codes();
    const TCondition list = m_listed ? DocListStatement(*m_filter.kind, *m_listed) : DocListStatement(m_filter);
    QueryDocs->Close();
    QueryDocs->SetSQL(list.sql, list.params);
    QueryDocs->Prepare();
    // Prepare makes the fields known, and they are set up before Open, so that the grid does not
    // show raw columns first.
    SetUpFields();
    QueryDocs->Open();
    SelectDoc(code, row);
    FitColumns();
    EnableCommands();
}

void TDocPage::Refresh(int wanted)
{
    if (!Kind())
        return;
    // Where none of its rows is selected, the next command is not for the first one.
    const int row = QueryDocs->FetchedCount() == 0 ? 0 : DBGridDocs->currentIndex().row();
    const int code = wanted != 0 ? wanted : SelectedDoc().code;
    TakeUsualPeriod();
    Reload();
    // A plain refresh is content with the row at the former place. Only for a document asked for
    // by its code are the filters loosened.
    if (SelectDoc(code, row) || wanted == 0)
        return;
    // Whoever has just issued a document has done with what he searched for before, and with a past year.
    Procura->clear();
    // Has the dates of the present period, but neither state nor the user's conditions, so it
    // tells whether the period alone hides the document.
    const TCondition inPeriod =
        DocListStatement({.kind = Kind(),
                          .company = m_filter.company,
                          .from = m_filter.from,
                          .to = m_filter.to,
                          .condition = {"D.CODIGO_DOCUMENTO = :EMITIDO", {{"EMITIDO", wanted}}}});
    // Only a period with an end, such as "Ano passado", can shut out what was issued today.
    if (m_filter.to.isValid() && !RowExists(inPeriod.sql, inPeriod.params))
        PeriodoCombo->setCurrentIndex(m_usualPeriod);
    Reload();
    // State and conditions remain as the user set them and may still hide the document. Then no
    // row is selected, so that the next command does not fall on another one.
    if (!SelectDoc(code, row))
        DBGridDocs->setCurrentIndex({});
}

// False when the list does not have it.
bool TDocPage::SelectDoc(int code, int formerRow)
{
    // What others have issued meanwhile, or a search has found, may stand before it.
    constexpr int Newer = 100;
    // Looks up to a hundred rows past the former place: with row 20 and 50 rows fetched, 20 + 1 +
    // 100 - 50 = 71 more are asked for. A document further down counts as not found.
    QueryDocs->FetchMore(formerRow + 1 + Newer - QueryDocs->FetchedCount());
    const int codeField = QueryDocs->FieldIndex("CODIGO_DOCUMENTO");
    for (int found = 0; found < QueryDocs->FetchedCount(); ++found)
        if (QueryDocs->ValueAt(found, codeField).toInt() == code) {
            DBGridDocs->selectRow(found);
            return true;
        }
    // Without this, a row with the same number as before would be no change to the grid, and
    // currentRowChanged would not be sent.
    DBGridDocs->setCurrentIndex({});
    // When the last row has gone, the one above it is taken. An empty list gives -1, which selects
    // nothing.
    DBGridDocs->selectRow(qMin(formerRow, QueryDocs->FetchedCount() - 1));
    return false;
}

void TDocPage::Close()
{
    m_totals->stop();
    m_typed->stop();
    QueryDocs->Close();
    // Without a kind Reload returns at once, so nothing is read until ShowKind is called.
    m_filter.kind = nullptr;
}

void TDocPage::SetUpFields()
{
    // The statement also brings codes that only the program reads, so all fields are hidden first
    // and those of DocColumns then set one by one.
    for (int i = 0; i < QueryDocs->FieldCount(); ++i)
        QueryDocs->Field(i).visible = false;
    for (const TConditionField &shown : DocColumns(*m_filter.kind)) {
        TField &field = QueryDocs->FieldByName(shown.column.name);
        field.visible = shown.column.visible;
        field.caption = shown.column.caption;
        field.displayFormat = shown.column.displayFormat;
        field.alignment = shown.column.alignment;
    }
}

// The name takes the room that is left; on a small window the columns that matter least make way for it, and so do
// those in which nothing stands.
void TDocPage::FitColumns()
{
    // A purchase is known by the number that its supplier gave it.
    const bool purchases = Kind() && !Kind()->KeptWithClients();
    // Below a page width of narrowestPage the column is hidden; 0 keeps it on any page. At 800
    // pixels a sales list has room for DOC_NIF (760) but not for DOC_REF (1000), and a purchase
    // list the other way round.
    const struct
    {
        const char *name;
        int narrowestPage;
        bool isText;  // may be cut, or left out when it is empty
    } columns[] = {
        {"DATA_EMISSAO", 0, false},
        {"NUMERO", 0, false},
        {"DOC_NIF", purchases ? 1000 : 760, false},
        {"DOC_REF", purchases ? 760 : 1000, true},
        {"DATA_VENCIMENTO", 700, false},
        {"VALOR_TOTAL1", 0, false},
        {"DESCRICAO", 620, false},
        {"SIT_DESCR", 760, true},
    };
    // A change of size may call this before a list was ever opened, when there are no columns to
    // measure.
    if (m_model->columnCount() == 0 || !QueryDocs->Active())
        return;
    const auto columnOf = [this](const char *name) { return m_model->ColumnOfField(QueryDocs->FieldIndex(name)); };
    // 0 where nothing stands.
    const auto widestIn = [this](int column) {
        // Equal texts are measured once, which saves much in columns such as the state.
        QSet<QString> texts;
        for (int row = 0; row < std::min(MeasuredRows, m_model->rowCount()); ++row)
            texts << m_model->index(row, column).data().toString();
        texts.remove({});
        int widest = 0;
        for (const QString &text : texts)
            widest = std::max(widest, DBGridDocs->WidthFor(text));
        return widest;
    };
    const int name = columnOf("NOME"), state = columnOf("DESCRICAO"), total = columnOf("VALOR_TOTAL1");
    // Free texts get no more than the width of sixteen zeros, however long they are.
    const int widestText = DBGridDocs->WidthFor(QString(16, '0'));
    QHeaderView *header = DBGridDocs->horizontalHeader();
    // The scroll bar comes with the rows.
    int room = DBGridDocs->maximumViewportSize().width() - DBGridDocs->verticalScrollBar()->sizeHint().width();
    for (const auto &[field, narrowestPage, isText] : columns) {
        const int column = columnOf(field);
        const int widest = widestIn(column);
        // Rows further down may hold a digit more.
        const int needed = isText            ? std::min(widest, widestText)
                           : column == total ? widest + fontMetrics().horizontalAdvance('0')
                                             : widest;
        // Only text columns vanish for being empty; a date or tax number column stays for its
        // caption.
        header->setSectionHidden(column, width() < narrowestPage || (isText && widest == 0));
        header->resizeSection(column, std::max(needed, DBGridDocs->CaptionWidth(column)));
        // A hidden section has size 0, so it takes nothing from the room. What is left after the
        // loop belongs to the name.
        room -= header->sectionSize(column);
    }
    // The beginning of a state tells it; clients may differ only at the end.
    const int whole = header->sectionSize(state), least = std::min(whole, DBGridDocs->WidthFor("Liquidado"));
    if (!header->isSectionHidden(state))
        header->resizeSection(state, std::clamp(whole + room - widestIn(name), least, whole));
    // All are reset first, so that no other column keeps stretching beside the name.
    header->setSectionResizeMode(QHeaderView::Interactive);
    header->setSectionResizeMode(name, QHeaderView::Stretch);
}

void TDocPage::Scan()
{
    const bool more = m_scan.Step();
    // Opening again costs a query, so it is done only for new codes, and only while less than a
    // screenful is listed or when the search ends. Codes that have become too many also differ
    // from m_listed; OpenList then uses the statement with the whole filter.
    if (m_listed && m_scan.Codes() != m_listed && (!more || m_listed->size() < Screenful))
        OpenList();
    // Only after success: a lost connection is reported once, not again and again.
    if (more)
        m_totals->start();
    else
        ShowTotals();
}

void TDocPage::ShowTotals()
{
    const qint64 count = m_scan.Count();
    DBGridDocs->SetEmptyText(m_filter.Narrows() ? "Não há documentos com estas condições."
                                                : "Ainda não há documentos deste tipo.");
    if (count == 0) {
        lbTotais->setText("Nenhum documento");
        return;
    }
    // Forms the plural with an s, as in "1 documento" and "2 documentos", so it serves only words
    // that take one.
    const auto counted = [](qint64 number, const QString &one) {
        return QLocale().toString(number) + ' ' + one + (number == 1 ? "" : "s");
    };
    // The count includes the cancelled documents and the sum does not, which these words explain:
    // 10 documents with 2 cancelled end in "sem 2 anulados".
    const QString cancelled = m_scan.Cancelled() == 0 ? "" : ", sem " + counted(m_scan.Cancelled(), "anulado");
    lbTotais->setText(counted(count, "documento") + "   ·   Total " + FormatMask(Company().mask1, m_scan.Sum())
                      + cancelled);
}

TDocPage::TDoc TDocPage::SelectedDoc() const
{
    const int row = DBGridDocs->currentIndex().row();
    // Without a row or an open list the result is empty, and the callers take code 0 for no
    // document.
    if (row < 0 || !QueryDocs->Active())
        return {};
    const auto value = [this, row](const char *field) { return QueryDocs->ValueAt(row, QueryDocs->FieldIndex(field)); };
    return {.code = value("CODIGO_DOCUMENTO").toInt(),
            .party = value("CODIGO_CLIENTE").toInt(),
            .state = value("CODIGO_ESTADO").toInt(),
            .number = value("NUMERO").toLongLong(),
            .situation = value("SIT_DESCR").toString()};
}

void TDocPage::EnableCommands()
{
    const TDoc doc = SelectedDoc();
    BTNova->setEnabled(bool(m_commands.create));
    // A cancelled document can still be viewed and printed, but neither edited nor cancelled
    // again.
    BTEditar->setEnabled(doc.code && doc.state != DocState::Cancelled && m_commands.edit);
    BTConsultar->setEnabled(doc.code && m_commands.view);
    BTAnular->setEnabled(doc.code && doc.state != DocState::Cancelled && m_commands.cancel);
    BTImprimir->setEnabled(doc.code && m_commands.print);
    const bool owed = IsOneOf(doc.state, {DocState::Open, DocState::PartlySettled});
    // Account, receipt and payment disappear for kinds that lack them; the buttons above only turn
    // grey.
    BTConta->setVisible(bool(m_commands.account));
    BTConta->setEnabled(doc.party > 0);
    BTRecibo->setVisible(bool(m_commands.receive));
    // Stays enabled for a settled document, where the same command shows the receipt instead of
    // issuing one.
    BTRecibo->setEnabled(m_commands.receive && (owed || doc.state == DocState::Settled));
    BTRecibo->setToolTip(owed ? "Emitir um recibo" : "Ver o recibo do documento liquidado");
    BTPagamento->setVisible(bool(m_commands.pay));
    BTPagamento->setEnabled(owed);
}

void TDocPage::resizeEvent(QResizeEvent *event)
{
    QWidget::resizeEvent(event);
    // The bar beside it names the documents too.
    lbTipoDoc->setVisible(width() >= 740);
    FitColumns();
}

// Letters and digits typed in the list begin a search; Enter, Down and Esc lead back.
bool TDocPage::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::KeyPress) {
        auto *key = static_cast<QKeyEvent *>(event);
        if (object == Procura) {
            // Esc clears the text, and the timer that this starts reads the list again. Enter does
            // not wait for a running timer. Other keys, apart from Down, are left to the field.
            if (key->key() == Qt::Key_Escape)
                Procura->clear();
            else if (IsEnter(key) && m_typed->isActive())
                Reload();
            else if (!IsEnter(key) && key->key() != Qt::Key_Down)
                return false;
            DBGridDocs->setFocus();
            return true;
        }
        // From here on the key was pressed in the grid, the other object with this filter. Enter
        // edits, or views where editing is greyed, as for a cancelled document.
        if (IsEnter(key) && !HeldKeys(key)) {
            (BTEditar->isEnabled() ? BTEditar : BTConsultar)->click();
            return true;
        }
        // Arrow keys bring no text and Backspace no printable one, so they stay with the grid, as
        // does the space bar.
        const bool text = !key->text().isEmpty() && key->text()[0].isPrint() && !key->text()[0].isSpace();
        if (text && !(key->modifiers() & (Qt::ControlModifier | Qt::AltModifier))) {
            Procura->setFocus();
            // The first letter replaces the former search and starts the timer; those that follow
            // go to the field, which has the focus now.
            Procura->setText(key->text());
            return true;
        }
    }
    return QWidget::eventFilter(object, event);
}
