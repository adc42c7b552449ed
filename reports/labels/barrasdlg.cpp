/*
 * Lets a user fill a queue of shelf labels, correct it and print it. Enter or a scan leads through
 * PickArticle to AddArticle, where QueueLabel makes the label with the options chosen at that
 * moment and the grid shows it. Later corrections go to AUX_BARRAS through StoreLabel. LoadQueue
 * reads the queue back, narrowed by the conditions asked for. Actions that leave the current line
 * call FinishLine first, and go on only if it succeeds.
 */
#include "reports/labels/barrasdlg.h"

#include "frame/company/company.h"
#include "frame/dialogs/seleccaodlg.h"
#include "frame/forms/glyphs.h"
#include "frame/start/session.h"
#include "masterdata/articles/article.h"
#include "masterdata/articles/articleprices.h"
#include "platform/paper/report.h"
#include "sales/form/articlesearch.h"

static constexpr int MostCopies = 9999;
static const char *const TypedHere = "MN";

// A line gets its ID when an article is chosen, so one without an ID is still a search. Left blank
// it is cleared and accepted; with text in it, it is refused and the focus goes to the field that
// was typed in.
static TVerdict StoreLabel(TParams &line, const TParams &before)
{
    if (!line.contains("ID")) {
        if (!(line["REFERENCIA"].toString() + line["DESCRICAO"].toString()).trimmed().isEmpty())
            return TRefusal{
                "Falta escolher o artigo: prima Enter na referência ou na descrição.\rEsc desiste desta linha.",
                line["REFERENCIA"].toString().isEmpty() ? "DESCRICAO" : "REFERENCIA"};
        line.clear();
        return {};
    }
    // Fractions are cut, so 2.7 becomes 2. The limit is tested while the number is still a double,
    // because a huge one would not fit the int it is converted to below. Negative quantities
    // within the limit are stored, but PrintLabels passes over them.
    const double copies = std::trunc(line["QTD"].toDouble());
    if (std::abs(copies) > MostCopies)
        return TRefusal{QString("A quantidade não pode passar de %1 etiquetas.").arg(MostCopies), "QTD"};
    line.Add({{"QTD", int(copies)}, {"ORIGEM", TypedHere}});
    // The values from before the edit go along so that the update can be confined to what differs.
    UpdateChanged("AUX_BARRAS", {{"ID", line["ID"]}}, before, line);
    return {};
}

// The same user may have done so at another workstation.
static void DeleteLabel(const TParams &line)
{
    ExecSQL("DELETE FROM AUX_BARRAS WHERE ID = :ID", {{"ID", line["ID"]}});
}

TBarrasDlg::TBarrasDlg(QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Impressão de etiquetas com códigos de barras");
    BuildLayout();
    // The defaults are set before ConnectControls, so they do not set off its handlers; that is
    // why ShowFormat is called by hand afterwards. LoadQueue comes last, as it needs the columns
    // and conditions from SetUpQueue.
    DESC_PRECO1->SetChoices({.table = "PRECARIO", .key = "ID_PRECO", .text = "PRECO_DESCRICAO"});
    DESC_PRECO1->SetKey(PriceListOfNewSales());
    IVA->setChecked(true);
    rbInterna->setChecked(true);
    rbFormato2->setChecked(true);
    SetUpQueue();
    ConnectControls();
    ShowFormat();
    LoadQueue();
    resize(900, 620);
}

void TBarrasDlg::BuildLayout()
{
    SetLayout(Column{
        Row{
            Fill(Group{"Preço", Row{"Preçário", Fill(DESC_PRECO1), IVA}}),
            Group{"Referência", Row{rbInterna, rbFornecedor, rbCodBarras}},
        },
        Fill(DBGrid1),
        lbConsulta,
        Group{"Formato", Row{rbFormato1, rbFormato2, Stretch, lbPrimeira, spPrimeira}},
        Row{btConsultar, btEliminar, Stretch, btImprimir, btFechar},
    });
    LoadResGlyph(btConsultar, "filter");
    LoadResGlyph(btEliminar, "delete");
    LoadResGlyph(btImprimir, "print");
    LoadResGlyph(btFechar, "exit");
}

void TBarrasDlg::SetUpQueue()
{
    const TCompany &company = Company();
    const QString price1 = "Preço " + company.symbol1, price2 = "Preço " + company.symbol2;
    // The first five columns must keep the order of the enum in the class, since cells are
    // addressed by it: DBGrid1Enter compares with Description and AddArticle jumps to Quantity.
    m_queue->SetColumns({
        {{.name = "REFERENCIA", .width = 24, .maxLength = TArticle::ReferenceSize}, "Referência"},
        {{.name = "DESCRICAO", .width = 20, .maxLength = LabelDescriptionSize, .stretch = true}, "Descrição abreviada"},
        {.typed = {"PRECO1", 10, company.maskPr}, .caption = price1, .readOnly = true},
        {.typed = {.name = "PRECO2", .width = 10, .mask = company.mask2, .hidden = !company.twoCurrencies},
         .caption = price2,
         .readOnly = true},
        {{"QTD", 5, "0.###"}, "QTD"},
        {.typed = {"DATA", 10}, .caption = "Data", .readOnly = true},
        {.typed = {"ORIGEM", 4}, .caption = "Origem", .readOnly = true},
    });
    m_queue->onSubmit = StoreLabel;
    m_queue->onDelete = DeleteLabel;
    const auto price = [](const QString &name, const QString &caption, const QString &mask) {
        return TConditionField{{.name = name, .type = TFieldType::Float, .caption = caption, .displayFormat = mask}};
    };
    // Same order as the columns, so that Price2 also finds the second price here when a company
    // with one currency has it removed.
    QList<TConditionField> fields{{{.name = "REFERENCIA", .caption = "Referência"}},
                                  {{.name = "DESCRICAO", .caption = "Descrição abreviada"}},
                                  price("PRECO1", price1, company.maskPr),
                                  price("PRECO2", price2, company.mask2),
                                  {{.name = "QTD", .type = TFieldType::Integer, .caption = "QTD"}},
                                  {{.name = "DATA", .type = TFieldType::Date, .caption = "Data"}},
                                  {{.name = "ORIGEM", .caption = "Origem"}}};
    if (!company.twoCurrencies)
        fields.removeAt(Price2);
    m_conditions->SetCons(fields, windowTitle() + " [Consulta]");
}

void TBarrasDlg::ConnectControls()
{
    DBGrid1->onEnter = [this](const QModelIndex &cell) { return DBGrid1Enter(cell); };
    // The price list is checked first because the label takes its price from it. FinishLine then
    // drops a half-typed search, so the scanned article lands on a fresh line.
    DBGrid1->onScan = [this](const QString &code) {
        if (HasPriceList() && FinishLine())
            PickScanned(code);
    };
    connect(m_queue, &TValueLines::dataChanged, this, &TBarrasDlg::EnableButtons);
    connect(m_queue, &TValueLines::rowsRemoved, this, &TBarrasDlg::EnableButtons);
    connect(DESC_PRECO1, &TKeyCombo::KeyChosen, this, [this] {
        DBGrid1->setFocus();
        DBGrid1->GoToNewLine();
    });
    // One of the two buttons is enough: choosing either format toggles the first one, on or off.
    connect(rbFormato1, &QRadioButton::toggled, this, &TBarrasDlg::ShowFormat);
    connect(btConsultar, &QPushButton::clicked, this, &TBarrasDlg::AskConditions);
    connect(btEliminar, &QPushButton::clicked, this, &TBarrasDlg::DeleteShown);
    connect(btImprimir, &QPushButton::clicked, this, &TBarrasDlg::PrintLabels);
    SetModalResult(btFechar, mrOk);
}

void TBarrasDlg::LoadQueue()
{
    // Company and user are fixed here; the conditions asked for can narrow the queue but not reach
    // another user's lines.
    TCondition where{"ID_EMPRESA = :EMPRESA AND ID_USER = :UTILIZADOR",
                     {{"EMPRESA", CurrentCompanyId()}, {"UTILIZADOR", CurrentUserCode()}}};
    // Kept apart from the full condition because its emptiness decides below between the
    // instructions and the description of the query.
    const TCondition asked = m_conditions->GetWhereCons();
    where.And(asked);
    m_queue->Show(ReadRows("SELECT * FROM AUX_BARRAS WHERE " + where.sql + " ORDER BY ID", where.params));
    lbConsulta->setText(asked.IsEmpty()
                            ? "Escreva a referência ou a descrição e prima Enter. Ctrl+Delete tira a linha.\n"
                              "Cada linha guarda a referência e o preço escolhidos quando entrou na lista."
                            : "Consulta: " + m_conditions->Description());
    DBGrid1->GoToNewLine();
    DBGrid1->setFocus();
    EnableButtons();
}

void TBarrasDlg::ShowFormat()
{
    // Rows count from 0, so a sheet of 10 rows allows 0 to 9 and one of 8 allows 0 to 7. The spin
    // box lowers its own value when the new maximum is smaller.
    spPrimeira->setMaximum(Sheet().rows - 1);
    lbPrimeira->setText(QString("1ª Etiqueta (linha 0..%1)").arg(spPrimeira->maximum()));
}

void TBarrasDlg::EnableButtons()
{
    const bool any = !m_queue->StoredLines().isEmpty();
    btImprimir->setEnabled(any);
    btEliminar->setEnabled(any);
}

TLabelOptions TBarrasDlg::Options() const
{
    // The barcode is what remains when neither of the other two is checked. Labels already in the
    // queue keep the price and reference they came in with.
    return {DESC_PRECO1->Key(),
            rbInterna->isChecked()      ? TReferenceKind::Internal
            : rbFornecedor->isChecked() ? TReferenceKind::Supplier
                                        : TReferenceKind::Barcode,
            IVA->isChecked()};
}

bool TBarrasDlg::HasPriceList()
{
    if (DESC_PRECO1->Key() == 0)
        ShowRefusal(
            {"Tem de escolher o Preço para imprimir nas etiquetas antes de escolher os artigos.", "DESC_PRECO1"});
    return DESC_PRECO1->Key() != 0;
}

bool TBarrasDlg::DBGrid1Enter(const QModelIndex &cell)
{
    // What is typed over an article's line corrects its label.
    const bool finished = m_queue->IsStored(cell.row());
    // Returning false leaves Enter to the grid: beyond the two search columns, and while a line
    // that has its article is being edited.
    if (cell.column() > Description || (finished && m_queue->EditedRow() == cell.row()))
        return false;
    if (HasPriceList()) {
        // On a finished line the search opens empty, since the text in the cell belongs to the
        // article already there and is not something to look for.
        PickArticle(rbInterna->isChecked()      ? SelMode::Articles
                    : rbFornecedor->isChecked() ? SelMode::ArticlesBySupplier
                                                : SelMode::ArticlesByBarcode,
                    cell.column(), finished ? QString() : cell.data().toString());
    }
    return true;
}

void TBarrasDlg::PickScanned(const QString &code)
{
    // A scanned code may be held as another kind of reference, so the kinds are tried in the order
    // that KindsToTry gives. The match is on the whole code: 123 must not find 12345. The first
    // kind with a row opens the selection, where the user still confirms the article.
    for (const TReferenceKind kind : KindsToTry(TReferenceKind::Barcode, code)) {
        TSelectionQuery query = ArticleQuery(kind, code, false);
        query.match = TSelectionQuery::Whole;
        if (RowExists(query.SQL()))
            return PickArticle(query.mode, Reference, code);
    }
    TellUnknownArticle(code, this);
}

void TBarrasDlg::PickArticle(int mode, int field, const QString &text)
{
    TSeleccaoDlg selection({.mode = mode, .field = field, .text = text}, this);
    if (selection.ShowModal() == mrOk)
        AddArticle(selection.QuerySel->Value("ID_ARTIGO").toInt());
}

void TBarrasDlg::AddArticle(int article)
{
    // Without a label from QueueLabel the grid stays as it was. Otherwise the label takes the
    // current row and the cursor moves to the quantity, which starts at 1.
    if (const auto label = QueueLabel(article, 1, Options(), TypedHere))
        DBGrid1->GoTo(m_queue->Put(*label, DBGrid1->currentIndex().row()), Quantity);
}

// A search that has found no article is nothing to keep.
bool TBarrasDlg::FinishLine()
{
    // With no current row, or on a stored one, Submit decides, and its refusal stops the caller.
    // An unstored row is removed and a new line opened in its place.
    const int row = DBGrid1->currentIndex().row();
    if (row < 0 || m_queue->IsStored(row))
        return DBGrid1->Submit();
    DBGrid1->DeleteLine();
    return DBGrid1->GoToNewLine();
}

void TBarrasDlg::AskConditions()
{
    // The line is finished before the conditions open because LoadQueue replaces the lines in the
    // grid.
    if (FinishLine() && m_conditions->ShowModal() == mrOk)
        LoadQueue();
}

void TBarrasDlg::DeleteShown()
{
    if (!FinishLine() || !TWindowAsk(this).Confirm("Confirma eliminar todos os registos?", TAsk::Preset::No))
        return;
    // Commit comes after the last deletion, so an error on the way leaves the set uncommitted. The
    // loop covers the lines shown, and those hidden by a condition stay in the queue.
    TTransaction transaction;
    for (const TParams &line : m_queue->StoredLines())
        DeleteLabel(line);
    transaction.Commit();
    LoadQueue();
}

bool TBarrasDlg::ConfirmPrinting(const QList<TBarcodeLabel> &labels)
{
    QStringList obstacles;
    for (const TBarcodeLabel &label : labels) {
        // The answer depends on the chosen format: a long reference may fit a place of 55 mm and
        // not one of 45.
        if (const QString obstacle = ReferenceObstacle(label.reference, Sheet()); !obstacle.isEmpty())
            obstacles << QString("%1 (%2): %3").arg(label.reference, label.description, obstacle).trimmed();
    }
    // The same label queued twice gives the same text, and is listed once.
    obstacles.removeDuplicates();
    TWindowAsk ask(this);
    if (obstacles.isEmpty())
        return ask.Confirm("Confirma a impressão de etiquetas?");
    // An obstacle does not forbid printing, but the answer offered first is then No.
    return ask.Confirm("Estas etiquetas saem sem código de barras, a não ser que corrija a referência na lista:\r\r"
                           + obstacles.join('\r') + "\r\rConfirma a impressão de etiquetas?",
                       TAsk::Preset::No);
}

void TBarrasDlg::PrintLabels()
{
    if (!FinishLine())
        return;
    QList<TBarcodeLabel> labels;
    for (const TParams &line : m_queue->StoredLines()) {
        // Lines with a quantity of 0 or less stay in the queue without being printed. If no others
        // are left, the user is sent back to the grid.
        if (line["QTD"].toInt() > 0)
            labels << TBarcodeLabel{line["REFERENCIA"].toString(),
                                    line["DESCRICAO"].toString(),
                                    {line["PRECO1"].toDouble(), line["PRECO2"].toDouble()},
                                    line["QTD"].toInt()};
    }
    if (labels.isEmpty()) {
        ShowRefusal({"Não há etiquetas para imprimir: indique quantas quer na coluna \"QTD\".", "DBGrid1"});
    } else if (ConfirmPrinting(labels)) {
        TReport report;
        // The value of the spin box goes in as it is, because the layout also counts its first row
        // from 0. Printing does not empty the queue.
        LayOutBarcodeLabels(report, Sheet(), spPrimeira->value(), labels);
        PrintLabelSheets(report, this);
    }
}
