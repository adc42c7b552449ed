/*
 * Builds a dialog from the stored settings and writes them back on Save. The constructor first
 * makes a row of controls for each adjustable type, since the layout is built from those rows, and
 * then fills the other controls. Each row keeps the values as they were read, and Save compares
 * the controls with them. The mode decides what is laid out and whether the receipt options are
 * written.
 */
#include "printing/settings/paramdocdlg.h"

#include "frame/data/rows.h"
#include "frame/dialogs/rawprint.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "printing/settings/printsettings.h"

static constexpr int MostCopies = 99;

TParamDocDlg::TParamDocDlg(Mode mode, QWidget *owner) : TGrlForm(owner), m_mode(mode)
{
    setWindowTitle("Parametrização dos documentos");
    for (const TDocTypeParams &type : AdjustableDocTypes())
        AddType(type);
    BuildLayout();
    ShowSettings();
    LoadResGlyph(FSel, "save");
    LoadResGlyph(FCancelar, "cancel");
    SetDefaultButton(FSel);
    SetCancelButton(FCancelar);
    SetModalResult(FCancelar, mrCancel);
    connect(FSel, &QPushButton::clicked, this, &TParamDocDlg::Save);
}

void TParamDocDlg::AddType(const TDocTypeParams &type)
{
    // The type's number makes the control names distinct: type 12 gets STOCK12, CC12, CONT12 and
    // COPIAS12.
    const QByteArray code = QByteArray::number(type.type);
    const auto box = [&](const char *column, bool checked) {
        auto *made = Make<QCheckBox>(column + code);
        made->setChecked(checked);
        return made;
    };
    const TTypeRow row{type, box("STOCK", type.movesStock), box("CC", type.inAccount), box("CONT", type.inAccounting),
                       Make<QSpinBox>("COPIAS" + code)};
    row.account->setToolTip("Lança na conta corrente");
    row.accounting->setToolTip("Vai para a contabilidade");
    // The limit gives way to a larger stored count. With 120 stored the range ends at 120; at 99
    // the spin box would cut the value, and Save would write 99 though nobody had touched it.
    row.copies->setRange(0, std::max(MostCopies, type.copies));
    row.copies->setValue(type.copies);
    row.copies->setCorrectionMode(QSpinBox::CorrectToNearestValue);
    row.copies->setToolTip("Cada modelo de impressão tem o seu n.º de cópias: veja o Configurador de modelos.");
    // A disabled box keeps the stored value, so Save sees no change of the stock rule for this
    // type. WriteDocTypeParams asks again if the flag does differ.
    if (IsStockRuleFixed(type.type)) {
        row.stock->setEnabled(false);
        row.stock->setToolTip("Já existem documentos deste tipo com artigos.");
    }
    m_types.push_back(row);
}

LayoutItem TParamDocDlg::TypesPicture() const
{
    LayoutItem grid = Grid{{Fill("Descrição"), "Stock", "C/C", "Contab.", "N.º Cópias"}};
    for (const TTypeRow &row : m_types)
        grid.items.push_back(Row{row.stored.description, row.stock, row.account, row.accounting, row.copies});
    // The copies are the last cell of a row, so this takes away their column; a column added
    // behind them would be dropped instead. The spin boxes still hold the stored counts, which
    // Save then finds unchanged.
    if (m_mode == Mode::Reduced) {
        for (LayoutItem &row : grid.items)
            row.items.pop_back();
    }
    return grid;
}

void TParamDocDlg::BuildLayout()
{
    const LayoutItem types = Group{"Tipos de documento", TypesPicture()};
    const LayoutItem options = Column{
        Group{"Neste posto", "Impressora de talões", Impressoras,
              "Uma escolhida pelo nome dá aos documentos\ne recibos o botão \"Talão\".", "Tipo de impressora",
              TipoImpressoraT, "Impressões Especiais", ModeloFactura},
        Group{"Recibo", chkRefRecibo, chkMPagRecibo, "O modelo do recibo decide se são impressos."},
    };
    const LayoutItem buttons = Row{Stretch, FSel, FCancelar};
    if (m_mode == Mode::Full)
        SetLayout(Column{Row{Fill(types), options}, buttons});
    else
        SetLayout(Column{types, Fields{{"Tipo de Modelo", ModeloFactura}}, buttons});
}

void TParamDocDlg::ShowSettings()
{
    const TPrintSettings settings = PrintSettings();
    QStringList printers = RawPrinterNames();
    // One that is switched off today is still the chosen one.
    if (!settings.ticketPrinter.isEmpty() && !printers.contains(settings.ticketPrinter))
        printers << settings.ticketPrinter;
    Impressoras->addItem("<Pré-Definida>", QString());
    for (const QString &printer : printers)
        Impressoras->addItem(printer, printer);
    // The entries carry the printer's name as data, empty for the default one. When findData gives
    // -1, the maximum turns it into 0, the default entry.
    Impressoras->setCurrentIndex(std::max(0, Impressoras->findData(settings.ticketPrinter)));

    // The order is that of TTicketPrinterKind, because Save casts the index back: index 2 is
    // EpsonTM88. A new kind must take the same place in both.
    TipoImpressoraT->addItems({"Generica / Texto", "Epson TM-U2XX", "Epson TM-88II/III", "Samsung SRP 350",
                               "Generica / Texto (2)", "Generica / Texto (3)"});
    TipoImpressoraT->setToolTip("Cada modelo de talão tem o seu modo de impressão: veja o Configurador de modelos.");
    TipoImpressoraT->setCurrentIndex(int(settings.ticketPrinterKind));

    ModeloFactura->addItem("Configurador de Modelos", int(TPrintModel::Templates));
    ModeloFactura->addItem(
        m_mode == Mode::Full ? "Fatura / Recibo (Config. Modelos)" : "Config. de Mod.(Fatura liquidada ao emitir)",
        int(TPrintModel::TemplatesSettledAtIssue));
    // PrintSettings returns one of the two models added above, so findData finds an entry.
    ModeloFactura->setCurrentIndex(ModeloFactura->findData(int(settings.model)));

    if (const auto company = ReadRow("SELECT VREF_RECIBO, MPAG_RECIBO FROM EMPRESA WHERE ID_EMPRESA = :COMPANY",
                                     {{"COMPANY", CurrentCompanyId()}})) {
        chkRefRecibo->setChecked(company->Flag("VREF_RECIBO"));
        chkMPagRecibo->setChecked(company->Flag("MPAG_RECIBO"));
    }
}

void TParamDocDlg::Save()
{
    try {
        // Commit comes after everything else, and an exception skips it. The workstation's
        // settings are written last, so a failure there still comes before the database changes
        // are committed.
        TTransaction transaction;
        for (const TTypeRow &row : m_types) {
            // Takes over a number that is typed but not yet interpreted, so that value() below
            // returns it.
            row.copies->interpretText();
            WriteDocTypeParams(row.stored, {.type = row.stored.type,
                                            .description = row.stored.description,
                                            .movesStock = row.stock->isChecked(),
                                            .inAccount = row.account->isChecked(),
                                            .inAccounting = row.accounting->isChecked(),
                                            .copies = row.copies->value()});
        }
        // The receipt boxes are not laid out in Reduced mode, so their columns are left alone. The
        // printer settings are written in both modes, in Reduced mode with the printer and kind
        // that ShowSettings selected.
        if (m_mode == Mode::Full)
            UpdateRow("EMPRESA", {{"ID_EMPRESA", CurrentCompanyId()}},
                      {{"VREF_RECIBO", chkRefRecibo->isChecked()}, {"MPAG_RECIBO", chkMPagRecibo->isChecked()}});
        WritePrintSettings({.ticketPrinter = Impressoras->currentData().toString(),
                            .ticketPrinterKind = TTicketPrinterKind(TipoImpressoraT->currentIndex()),
                            .model = TPrintModel(ModeloFactura->currentData().toInt())});
        transaction.Commit();
    } catch (const std::exception &error) {
        // The dialog stays open with what the user entered, so that he can try again or close it.
        ShowGrlMessage("Erro ao guardar a parametrização.\r" + QString::fromUtf8(error.what()), GrlKind::Error);
        return;
    }
    CloseWith(mrOk);
}
