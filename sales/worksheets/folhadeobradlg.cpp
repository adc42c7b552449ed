/*
 * Runs the card of a work sheet, from loading it to storing it with one of four steps: save,
 * close, reopen or cancel. The form keeps the sheet being edited beside the sheet as it was
 * loaded. The grid changes the lines of the first directly through their model, while the other
 * fields reach it only in TakeInput, which Print and Store therefore call first. Store passes a
 * copy and the loaded sheet to StoreWorkSheet, and closes the window only if that does not refuse.
 * ShowWorkSheet opens the form and answers the code that was stored.
 */
#include "sales/worksheets/folhadeobradlg.h"

#include "documents/posting.h"
#include "documents/print/printtexts.h"
#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/dialogs/seleccaodlg.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/login/authorisation.h"
#include "frame/start/session.h"
#include "frame/values/period.h"
#include "masterdata/cards/cardprint.h"
#include "platform/forms/scanguard.h"
#include "platform/text/mask.h"
#include "sales/form/articlesearch.h"

#include <QShortcut>

static constexpr int LongestDescription = 100;
static constexpr double LabourStep = 0.5;

TFolhadeObraDlg::TFolhadeObraDlg(const TWorkSheet &sheet, bool consult, QWidget *owner)
    : TGrlForm(owner), m_sheet(sheet), m_loaded(sheet)
{
    setWindowTitle("Folha de obra");
    BuildLayout();
    PrepareLabour();
    PrepareLines();
    PrepareButtons();
    // The values come after the preparation, which sets the masks and makes the labour group
    // checkable. ShowAccess comes last, since it goes by the sheet and may move the grid to a new
    // line.
    ShowSheet();
    // Both have to agree: a sheet that is not editable is shown for reading even when it was
    // opened to be changed.
    ShowAccess(!consult && sheet.IsEditable());
}

void TFolhadeObraDlg::BuildLayout()
{
    SetLayout(Column{
        Row{"Nº Folha de Obra", lbNumero, Space(16), "Data Início", lbInicio, Space(16), "Data Fim", lbFim, Stretch,
            "Situação", lbSituacao},
        Row{btCliente, Fill(lbCliente)},
        Fields{{"&Descrição", edDescricao}},
        Fill(DbGridDump),
        lbTeclas,
        Group{gbMaoObra,
              Row{"Quantidade", edQuantidade, Space(16), "Valor", mao_de_obra1, mao_de_obra2, "por hora", Stretch}},
        Row{chkConferida, Stretch, btImprimir, btAnular, btReabrir, btTerminar, btGuardar, btCancelar},
    });
    // The labels are picked by their object names, so renaming one in the header loses its bold
    // type here.
    setStyleSheet("#lbNumero, #lbInicio, #lbFim, #lbSituacao, #lbCliente { font-weight: 600; }");
    lbTeclas->setForegroundRole(QPalette::Dark);
    // Left to itself, a QLabel may take a name that looks like markup for rich text.
    lbCliente->setTextFormat(Qt::PlainText);
    edDescricao->setMaxLength(LongestDescription);
    resize(860, 600);
}

void TFolhadeObraDlg::PrepareLabour()
{
    // Has to come before ShowSheet, because a QGroupBox that is not checkable ignores setChecked.
    gbMaoObra->setCheckable(true);
    mao_de_obra1->SetMask(Company().mask1);
    mao_de_obra2->SetMask(Company().mask2);
    // Hidden or not, the second price is kept in step and is stored with the first.
    mao_de_obra2->setVisible(Company().twoCurrencies);
    const long double rate = Company().exchangeRate;
    // Each price follows the other through the exchange rate: at a rate of 2, typing 10 in the
    // first puts 20 in the second, and typing 30 in the second puts 15 in the first.
    connect(mao_de_obra1, &TNumberEdit::ValueEdited, this,
            [this, rate] { mao_de_obra2->SetValue(mao_de_obra1->Value() * rate); });
    connect(mao_de_obra2, &TNumberEdit::ValueEdited, this, [this, rate] {
        // Without a rate there is nothing to divide by, and the first price stays as it is.
        if (rate != 0)
            mao_de_obra1->SetValue(mao_de_obra2->Value() / rate);
    });
    for (const Qt::Key key : {Qt::Key_Up, Qt::Key_Down}) {
        const auto step = [this, by = key == Qt::Key_Up ? LabourStep : -LabourStep] {
            // From 2 the up key gives 2.5. From 0.3 the down key would give -0.2 and stops at 0.
            edQuantidade->SetValue(std::max(0.0L, edQuantidade->Value() + by));
            MarkModified();
        };
        // Works only while the quantity itself has the focus, so the arrows keep their meaning in
        // the grid.
        new QShortcut(key, edQuantidade, step, Qt::WidgetShortcut);
    }
}

// Sheets name their articles by the internal one.
static QString ReferenceOf(const QString &code)
{
    // HAVING lets the row through only when exactly one active article of the company has this
    // code. If none or several have it, no row comes back and the code is used as it was scanned.
    const QString reference = ReadValue(
                                  "SELECT MAX(REFERENCIA) FROM ARTIGOS WHERE ID_EMPRESA = :EMPRESA AND ACTIVO = 'S'"
                                  " AND REFERENCIA_COD_BARRAS = :CODIGO HAVING COUNT(*) = 1",
                                  {{"EMPRESA", CurrentCompanyId()}, {"CODIGO", code}})
                                  .toString();
    return reference.isEmpty() ? code : reference;
}

void TFolhadeObraDlg::PrepareLines()
{
    DbGridDump->SetLines(m_lines);
    DbGridDump->SetColumns(TWorkSheetLineModel::Columns());
    DbGridDump->onEnter = [this](const QModelIndex &cell) {
        // Stays false when ChooseArticle fails, as the failure is told to the user and goes no
        // further.
        bool chosen = false;
        TellFailureOf(this, [&] { chosen = ChooseArticle(cell); });
        return chosen;
    };
    // Wherever the cursor is, a scanned code is one more article.
    DbGridDump->onScan = [this](const QString &code) {
        const auto take = [&] {
            // Asked before the line is touched, so an unknown code leaves nothing behind in the
            // grid.
            if (!TSelectionQuery{.companyId = CurrentCompanyId()}.HasArticle(code))
                return TellUnknownArticle(code, this);
            const QModelIndex cell = DbGridDump->currentIndex();
            // The reference is written into the cell first, because ChooseArticle searches by the
            // cell's text.
            m_lines->setData(cell, ReferenceOf(code), Qt::EditRole);
            ChooseArticle(cell);
        };
        // Only when the grid has gone to a new line for the code is it taken; the cursor is then
        // in the line to fill.
        if (DbGridDump->GoToNewLineFor(code))
            TellFailureOf(this, take, code);
    };
    // The cursor begins in the description of the job, which is no article's code.
    DbGridDump->findChild<TScanInbox *>()->claims = [](const QString &code, const QString &) {
        return MeansArticle(code, false);
    };
    DbGridDump->addActions({RemoverArtigo1, RemoverTodos1});
    DbGridDump->setContextMenuPolicy(Qt::ActionsContextMenu);
    connect(RemoverArtigo1, &QAction::triggered, DbGridDump, &TLineGrid::DeleteLine);
    connect(RemoverTodos1, &QAction::triggered, this, &TFolhadeObraDlg::RemoveAllLines);
}

void TFolhadeObraDlg::PrepareButtons()
{
    const auto does = [this](QPushButton *button, const char *glyph, const std::function<void()> &work) {
        LoadResGlyph(button, glyph);
        // The work is copied into the connection, since the argument itself is gone once the call
        // returns. Every button set up this way has its failures told to the user.
        connect(button, &QPushButton::clicked, this, [this, work] { TellFailureOf(this, work); });
    };
    does(btCliente, "clients", [this] { ChooseClient(); });
    does(btImprimir, "print", [this] { Print(); });
    does(btAnular, "void", [this] { Store(TSheetStep::Cancel); });
    does(btReabrir, "unlock", [this] { Store(TSheetStep::Reopen); });
    does(btTerminar, "lock", [this] { Store(TSheetStep::Close); });
    does(btGuardar, "save", [this] { Store(TSheetStep::Save); });
    // Cancel stores nothing, so it has no work of its own and just ends the form with mrCancel.
    LoadResGlyph(btCancelar, "cancel");
    btTerminar->setToolTip("Dar a obra por terminada, para poder ser faturada");
    chkConferida->setToolTip("Uma folha conferida fica fechada");
    SetDefaultButton(btGuardar);
    SetCancelButton(btCancelar);
    SetModalResult(btCancelar, mrCancel);
}

static QString ClientName(int client)
{
    return ReadValue("SELECT NOME FROM CLIENTES WHERE CODIGO_CLIENTE = :CLIENTE", {{"CLIENTE", client}}).toString();
}

void TFolhadeObraDlg::ShowSheet()
{
    lbNumero->setText(QString::number(m_sheet.number));
    lbInicio->setText(DateText(m_sheet.started));
    lbFim->setText(DateText(m_sheet.ended));
    lbFim->setVisible(m_sheet.ended.isValid());
    lbSituacao->setText(m_sheet.IsNew() ? "Em aberto" : m_sheet.state);
    lbCliente->setText(ClientName(m_sheet.client));
    edDescricao->setText(m_sheet.description);
    chkConferida->setChecked(m_sheet.checked);
    gbMaoObra->setChecked(m_sheet.hasLabour);
    edQuantidade->SetValue(m_sheet.labourQuantity);
    mao_de_obra1->SetValue(m_sheet.labourPrice.first);
    mao_de_obra2->SetValue(m_sheet.labourPrice.second);
}

void TFolhadeObraDlg::ShowAccess(bool editable)
{
    for (QWidget *control :
         std::initializer_list<QWidget *>{btCliente, edDescricao, gbMaoObra, chkConferida, btTerminar, btGuardar})
        control->setEnabled(editable);
    DbGridDump->SetReadOnly(!editable);
    lbTeclas->setVisible(editable);
    RemoverArtigo1->setEnabled(editable);
    RemoverTodos1->setEnabled(editable);
    // These two go by the sheet alone and not by editable, as a closed sheet can be read-only and
    // still be one to reopen.
    btAnular->setEnabled(m_sheet.MayCancel());
    btReabrir->setEnabled(m_sheet.MayReopen());
    // Its number is not certain before it is stored.
    btImprimir->setEnabled(!m_sheet.IsNew());
    if (editable)
        DbGridDump->GoToNewLine();
    else
        DbGridDump->SetEmptyText("A folha de obra não tem linhas.");
}

void TFolhadeObraDlg::OnShow()
{
    edDescricao->setFocus();
    // Waits for the event loop, so the window is up before the choice of client opens over it.
    // Going through click means that a disabled button, as in a sheet opened for reading, does
    // nothing.
    if (m_sheet.IsNew())
        QTimer::singleShot(0, btCliente, &QPushButton::click);
}

void TFolhadeObraDlg::ChooseClient()
{
    TSeleccaoDlg selection({.mode = SelMode::Clients}, this);
    selection.StartAt(m_sheet.client);
    if (selection.ShowModal() != mrOk)
        return;
    // Only the client's code is kept in the sheet; the name shown is read from his card.
    m_sheet.client = selection.QuerySel->Value("CODIGO_CLIENTE").toInt();
    lbCliente->setText(ClientName(m_sheet.client));
    MarkModified();
    edDescricao->setFocus();
}

// A description that no article has stays a free line, and Enter passes over a line that is not being typed.
bool TFolhadeObraDlg::ChooseArticle(const QModelIndex &cell)
{
    const int row = cell.row();
    // A quantity never leads to a search. In the other columns only a blank line or a cell that
    // was retyped does, so going through finished lines with Enter opens nothing.
    if (cell.column() == TWorkSheetLineModel::Quantity
        || !(m_lines->IsBlank(row) || m_lines->WasRetyped(row, cell.column())))
        return false;
    // The column's number is used as the field to search, so the model's columns and the query's
    // fields have to keep the same order.
    const TSelectionQuery query{.mode = SelMode::Articles,
                                .companyId = CurrentCompanyId(),
                                .field = cell.column(),
                                .text = cell.data().toString().trimmed()};
    // Only a description is tried beforehand. A reference that finds nothing still opens the
    // selection, where another article can be chosen.
    if (cell.column() == TWorkSheetLineModel::Description && !RowExists(query.SQL()))
        return false;
    TSeleccaoDlg selection(query, this);
    // Whoever has mistyped a reference mends it where it stands.
    if (selection.ShowModal() != mrOk)
        return cell.column() == TWorkSheetLineModel::Reference && !query.text.isEmpty();
    const TQuery &chosen = *selection.QuerySel;
    m_lines->TakeArticle(row, {.article = chosen.Value("ID_ARTIGO").toInt(),
                               .batch = chosen.Value("ID_LOTES_DUMP").toInt(),
                               .reference = chosen.Value("REFERENCIA").toString(),
                               .description = chosen.Value("DESCRICAO").toString()});
    MarkModified();
    return DbGridDump->GoTo(row, TWorkSheetLineModel::Quantity);
}

void TFolhadeObraDlg::RemoveAllLines()
{
    // With nothing but blank lines, or none at all, there is nothing to ask about.
    if (std::ranges::all_of(m_sheet.lines, &TWorkSheetLine::IsBlank)
        || !TWindowAsk(this).Confirm("Remover todas as linhas da folha de obra?", TAsk::Preset::No))
        return;
    m_lines->Clear();
    MarkModified();
    DbGridDump->GoToNewLine();
}

bool TFolhadeObraDlg::TakeInput()
{
    // A read-only sheet has nothing to take, and true lets it still be printed, reopened or
    // cancelled as it was loaded.
    if (DbGridDump->IsReadOnly())
        return true;
    // A value still being typed has to be accepted first, in the fields and in the grid. If either
    // refuses, the sheet keeps its former fields and the caller stops.
    if (!AcceptValues() || !DbGridDump->Submit())
        return false;
    // The lines are not among these, because the model has already changed them in m_sheet.
    m_sheet.description = edDescricao->text();
    m_sheet.checked = chkConferida->isChecked();
    m_sheet.hasLabour = gbMaoObra->isChecked();
    m_sheet.labourQuantity = edQuantidade->Value();
    m_sheet.labourPrice = {mao_de_obra1->Value(), mao_de_obra2->Value()};
    return true;
}

void TFolhadeObraDlg::Print()
{
    // What is printed is what the window holds, including changes that are not stored yet.
    if (!TakeInput())
        return;
    QList<TPrintedSection> sections{{{},
                                     {{{"Cliente", lbCliente->text(), 3},
                                       {"Data Início", lbInicio->text()},
                                       {"Data Fim", lbFim->text()},
                                       {"Situação", m_sheet.state}},
                                      {{"Descrição", m_sheet.description}}}},
                                    {"Artigos e materiais", {}}};
    for (const TWorkSheetLine &line : m_sheet.lines) {
        if (line.IsBlank())
            continue;
        // A line of text without a quantity is printed with an empty space rather than a zero.
        const QString quantity = line.quantity == 0 ? QString() : QuantityText(line.quantity);
        sections.last().lines.append(
            {{{}, line.reference}, {{}, line.description, 4}, {{}, quantity, 1, Qt::AlignRight}});
    }
    if (m_sheet.hasLabour) {
        sections.append({"Mão de obra",
                         {{{"Quantidade", QuantityText(m_sheet.labourQuantity)},
                           {"Valor por hora", FormatMask(Company().mask1, m_sheet.labourPrice.first), 5}}}});
    }
    PreviewCard("Folha de obra nº " + lbNumero->text(), sections);
}

void TFolhadeObraDlg::Store(TSheetStep step)
{
    // Held until Store returns, so it also covers the time in which a question is open.
    const TButtonGuard guard(btCancelar);
    if (!guard || !TakeInput())
        return;
    if (step == TSheetStep::Cancel && !TWindowAsk(this).Confirm("Confirma anular Registo?", TAsk::Preset::No))
        return;
    // Elsewhere "Fechar" only leaves the window.
    if (step == TSheetStep::Close && m_sheet.client != 0
        && !TWindowAsk(this).Confirm("Dar a obra por terminada?\r\rA folha fica fechada e pode ser faturada.",
                                     TAsk::Preset::No))
        return;
    // The grid goes on showing its own lines, the blank one included.
    TWorkSheet stored = m_sheet;
    // A refusal leaves the window open with everything typed. m_unconfirmed outlives this call, so
    // a further try gets what the one before left in it.
    if (const TVerdict refusal = StoreWorkSheet(stored, m_loaded, step, &m_unconfirmed, lbCliente->text()))
        return ShowRefusal(*refusal);
    if (m_unconfirmed)
        TWindowAsk(this).Tell(CommittedBefore + ", com o nº " + FormatDocNumber(stored.number) + '.',
                              TAsk::Tone::Information);
    // The caller reads the code from Sheet(), and a new sheet gets its code only from the stored
    // copy.
    m_sheet.code = stored.code;
    CloseWith(mrOk);
}

int ShowWorkSheet(int sheet, bool consult, QWidget *owner)
{
    const std::optional<TWorkSheet> shown = sheet == 0 ? NewWorkSheet() : LoadWorkSheet(sheet);
    // The sheet may have gone since the caller listed it, and the answer is then 0, as when
    // nothing is stored.
    if (!shown) {
        TWindowAsk(owner).Tell("A folha de obra já não existe.");
        return 0;
    }
    TFolhadeObraDlg card(*shown, consult, owner);
    return card.ShowModal() == mrOk ? card.Sheet().code : 0;
}
