/*
 * Builds the print and printer setup dialog and carries values between its controls and the
 * settings structures. A caller picks the parts, fills them with SetPrinter, SetPaper and
 * SetPages, shows the dialog and reads the choices back with the matching getters. The tray list
 * follows the selected printer and is filled through a callback. m_paper keeps the page setup last
 * shown, from which a change of orientation starts. ChoosePrinter runs the dialog for the printer
 * alone.
 */
#include "printing/preview/printersetupdlg.h"

#include "frame/forms/glyphs.h"

#include <QPointer>

TPrinterSetupDlg::TPrinterSetupDlg(int parts, QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle(parts & Pages ? "Imprimir" : "Configurar impressora");
    const QStringList names = PrinterNames();
    lstImpressora->addItems(names);
    lstImpressora->setPlaceholderText(names.isEmpty() ? "(nenhuma impressora instalada)" : "(escolher)");
    // Without a default printer findText gives -1: nothing is selected and the placeholder shows.
    lstImpressora->setCurrentIndex(lstImpressora->findText(DefaultPrinterName()));
    lstImpressora->setEnabled(!names.isEmpty());
    spCopias->setRange(1, 999);
    for (const QPageSize::PageSizeId id : {QPageSize::A4, QPageSize::A3, QPageSize::A5, QPageSize::A6,
                                           QPageSize::Letter, QPageSize::Legal, QPageSize::Folio, QPageSize::B5})
        lstPapel->addItem(QPageSize::name(id).section(" (", 0, 0), id);
    lstOrientacao->addItems({"Vertical", "Horizontal"});
    connect(lstOrientacao, &QComboBox::activated, this, [this] {
        // GetPaper already reads the new orientation from the list. It is swapped for the one in
        // m_paper, because Turn starts from the page as it stood: from Vertical to Horizontal,
        // page is Portrait again and wanted is Landscape. SetPaper selects by index, which does
        // not emit activated, so this handler is not entered again.
        TPageSetup page = GetPaper(m_paper);
        const QPageLayout::Orientation wanted = std::exchange(page.orientation, m_paper.orientation);
        page.Turn(wanted);
        SetPaper(page);
    });
    for (QDoubleSpinBox *margin : {spTopo, spFundo, spEsquerda, spDireita}) {
        margin->setRange(0, 100);
        margin->setDecimals(1);
        margin->setSuffix(" mm");
    }
    for (QSpinBox *page : {spDe, spAte})
        connect(page, &QSpinBox::valueChanged, this, [this] { rbIntervalo->setChecked(true); });
    connect(lstImpressora, &QComboBox::currentTextChanged, this, &TPrinterSetupDlg::LoadTrays);
    // The selection above came before the connection, so the first tray list must be requested
    // here.
    LoadTrays();
    rbTodas->setChecked(true);
    btOk->setText(parts & Pages ? "&Imprimir" : "&OK");
    LoadResGlyph(btOk, parts & Pages ? "print" : "ok");
    LoadResGlyph(btCancel, "cancel");
    SetModalResult(btOk, mrOk);
    SetModalResult(btCancel, mrCancel);
    SetDefaultButton(btOk);
    SetEnterMovesOn(false);
    SetAsksBeforeDiscarding(false);
    SetCancelButton(btCancel);
    BuildLayout();
    // Printer is 0 and has no bit to test, so its group stays visible. Hidden groups take no room,
    // hence adjustSize comes last.
    grpPaginas->setVisible(parts & Pages);
    grpPapel->setVisible(parts & Paper);
    adjustSize();
}

void TPrinterSetupDlg::BuildLayout()
{
    SetLayout(Column{
        Group{
            "Impressora",
            Fields{
                {"&Nome", lstImpressora},
                {"Tabu&leiro", lstTabuleiro},
                {"&Cópias", Row{spCopias, chkAgrupar, Stretch}},
            },
            Row{chkFrenteVerso, chkCinzentos, Stretch},
        },
        Group{grpPaginas, Row{rbTodas, rbAtual, rbIntervalo, spDe, "a", spAte, Stretch}},
        Group{
            grpPapel,
            Row{Fields{{"&Papel", lstPapel}}, Fields{{"&Orientação", lstOrientacao}}},
            "Margens",
            Grid{
                {"Topo", spTopo, "Fundo", spFundo},
                {"Esquerda", spEsquerda, "Direita", spDireita},
            },
        },
        Stretch,
        Row{Stretch, btOk, btCancel},
    });
}

void TPrinterSetupDlg::LoadTrays()
{
    // Rebuilds the list but keeps the chosen code if the new trays include it; otherwise findData
    // gives -1 and max falls back to entry 0, the automatic one.
    const auto show = [this](const std::vector<TPrinterTray> &trays) {
        const QVariant chosen = lstTabuleiro->currentData();
        lstTabuleiro->clear();
        lstTabuleiro->addItem("(automático)", QString());
        for (const TPrinterTray &tray : trays)
            lstTabuleiro->addItem(tray.name, tray.code);
        lstTabuleiro->setCurrentIndex(std::max(0, lstTabuleiro->findData(chosen)));
        lstTabuleiro->setEnabled(lstTabuleiro->count() > 1);
    };
    show({});
    const QString printer = lstImpressora->currentText();
    // By the time of the answer the dialog may be gone or another printer selected. The pointer is
    // tested first, since the second test reads a member.
    AskPrinterTrays(printer, [=, this, dialog = QPointer(this)](const std::vector<TPrinterTray> &trays) {
        if (dialog && lstImpressora->currentText() == printer)
            show(trays);
    });
}

void TPrinterSetupDlg::SetPrinter(const TPrinterSettings &settings)
{
    // The printer goes before the tray, because changing it runs LoadTrays, which clears the tray
    // list. A name not installed here leaves the selection as it is.
    if (!settings.name.isEmpty() && lstImpressora->findText(settings.name) >= 0)
        lstImpressora->setCurrentText(settings.name);
    if (!settings.tray.isEmpty()) {
        // The code stands in as the name until LoadTrays' callback brings the list, where show
        // finds it again by its data.
        lstTabuleiro->addItem(settings.tray, settings.tray);
        lstTabuleiro->setCurrentIndex(lstTabuleiro->count() - 1);
    }
    spCopias->setValue(settings.copies);
    chkAgrupar->setChecked(settings.collate);
    chkFrenteVerso->setChecked(settings.duplex);
    chkCinzentos->setChecked(settings.gray);
}

TPrinterSettings TPrinterSetupDlg::GetPrinter() const
{
    return {.name = lstImpressora->isEnabled() ? lstImpressora->currentText() : QString(),
            .copies = spCopias->value(),
            .collate = chkAgrupar->isChecked(),
            .duplex = chkFrenteVerso->isChecked(),
            .gray = chkCinzentos->isChecked(),
            .tray = lstTabuleiro->currentData().toString()};
}

void TPrinterSetupDlg::SetPaper(const TPageSetup &setup)
{
    m_paper = setup;
    int paper = lstPapel->findData(setup.paper.id());
    // A size outside the constructor's list is appended, so that it can be selected and read back.
    if (paper < 0) {
        lstPapel->addItem(setup.paper.name(), setup.paper.id());
        paper = lstPapel->count() - 1;
    }
    lstPapel->setCurrentIndex(paper);
    lstOrientacao->setCurrentIndex(setup.orientation == QPageLayout::Landscape ? 1 : 0);
    spTopo->setValue(setup.margins.top());
    spFundo->setValue(setup.margins.bottom());
    spEsquerda->setValue(setup.margins.left());
    spDireita->setValue(setup.margins.right());
}

TPageSetup TPrinterSetupDlg::GetPaper(TPageSetup setup) const
{
    const auto paper = QPageSize::PageSizeId(lstPapel->currentData().toInt());
    // An unchanged id keeps the given object: a custom size has its dimensions there, and the id
    // alone could not restore them.
    if (paper != setup.paper.id())
        setup.paper = QPageSize(paper);
    setup.orientation = lstOrientacao->currentIndex() == 1 ? QPageLayout::Landscape : QPageLayout::Portrait;
    setup.margins = QMarginsF(spEsquerda->value(), spTopo->value(), spDireita->value(), spFundo->value());
    return setup;
}

void TPrinterSetupDlg::SetPages(int current, int count)
{
    m_currentPage = current;
    spDe->setRange(1, count);
    spAte->setRange(1, count);
    spDe->setValue(1);
    spAte->setValue(count);
    // Comes last, since setting the numbers above can emit valueChanged, which checks rbIntervalo.
    rbTodas->setChecked(true);
}

std::pair<int, int> TPrinterSetupDlg::GetPages() const
{
    if (rbAtual->isChecked())
        return {m_currentPage, m_currentPage};
    // A range typed backwards is put in order: 7 to 3 gives {3, 7}. For all pages, the maximum of
    // spAte is the count from SetPages.
    return rbIntervalo->isChecked()
               ? std::pair(std::min(spDe->value(), spAte->value()), std::max(spDe->value(), spAte->value()))
               : std::pair(1, spAte->maximum());
}

bool ChoosePrinter(TPrinterSettings &printer, QWidget *owner)
{
    // Nothing to ask when a printer is named, a default exists or none is installed.
    if (!printer.name.isEmpty() || !DefaultPrinterName().isEmpty() || PrinterNames().isEmpty())
        return true;
    TPrinterSetupDlg dialog(TPrinterSetupDlg::Printer, owner);
    dialog.SetPrinter(printer);
    if (dialog.ShowModal() != mrOk)
        return false;
    printer = dialog.GetPrinter();
    SetAnsweredPrinter(printer.name);
    return true;
}
