/*
 * Builds the panel that edits the open template and keeps its controls in step with the design
 * session. The constructor lays out the controls, gives them ranges and lists, and then binds them
 * to members of TTemplate; groups that a kind of template has no use for are hidden there, once.
 * From then on ShowSession carries values from the session to the controls. The list of chained
 * templates depends on the other templates of the session, so it is filled anew at each showing.
 */
#include "printing/designer/panels/templatepanel.h"

#include "frame/dialogs/rawprint.h"
#include "printing/designer/designwords.h"
#include "printing/designer/templatelimits.h"

TTemplatePanel::TTemplatePanel(TDesignSession &session, QWidget *parent) : TPropertyPanel(session, parent)
{
    BuildLayout();
    SetUpControls();
    BindUse();
    BindSheet();
}

void TTemplatePanel::BuildLayout()
{
    SetLayout(Column{
        edDecrDocum,
        Row{chkConfActivo, Stretch, "Ordem", Fill(spConfOrdem)},
        Group{
            "Impressão",
            Fields{{"Impressora", lstbPrinters},
                   {"Origem", lstOutBin},
                   {"Cópias", spConfCopias},
                   {"A seguir", lstDocEncad}},
            chkConfPrever,
        },
        Group{pTalao, Fields{{"Modo:", lstModo}}, chkConfAbrirGaveta, chkConfCortePapel, chkConfQbrLin},
        Group{
            pFolha,
            Fields{
                {"Papel", lstPaperSize},
                {"Orientação", lstOrientacao},
                {"Colunas", spConfColunas},
                {"Intervalo", spConfColunasEsp},
                {"Moldura", pConfFrame},
                {"Espessura", Row{Fill(spConfFrameEspes), shpConfFrameCor}},
            },
            chkConfCabInicio,
            chkConfRodInterm,
            chkConfRodFim,
        },
        Group{
            pMargens,
            Fields{{"Topo", spMargemTop}, {"Esquerda", spMargemEsq}, {"Direita", spMargemDir}, {"Fundo", spMargemFun}}},
        Stretch,
    });
}

void TTemplatePanel::SetUpControls()
{
    constexpr int LastOrder = 9999;
    constexpr double WidestMargin = 150;
    edDecrDocum->setMaxLength(TemplateLimits::Description);
    edDecrDocum->setPlaceholderText("Descrição");
    lstOutBin->setToolTip("Origem do Papel:");
    lstDocEncad->setToolTip("Modelo encadeado, impresso a seguir a este");
    spConfColunasEsp->setToolTip("Espaço entre colunas (mm)");
    shpConfFrameCor->setToolTip("Cor da moldura");
    spConfOrdem->setRange(0, LastOrder);
    spConfCopias->setRange(1, TemplateLimits::Copies);
    spConfColunas->setRange(1, TemplateLimits::Columns);
    spConfFrameEspes->setRange(1, TemplateLimits::LineWidth);
    for (TMillimetreBox *length : {spMargemTop, spMargemEsq, spMargemDir, spMargemFun, spConfColunasEsp})
        length->setMaximum(WidestMargin);

    const TTemplateKind kind = m_session.Design().kind;
    lstbPrinters->addItem("<Pré-Definida>", QString(""));
    // Tickets take their list from the raw printers, the other kinds from the ordinary ones.
    for (const QString &printer : kind == TTemplateKind::Ticket ? RawPrinterNames() : PrinterNames())
        lstbPrinters->addItem(printer, printer);
    FillByPosition(lstOutBin, TemplateBins());
    // The order of the captions matters: the mode goes to and from the template as the plain
    // number of a TTicketMode, so a caption that moved would stand for another mode.
    FillByPosition(lstModo, TicketModeCaptions());
    FillByPosition(lstPaperSize, TemplatePapers());
    FillByPosition(lstOrientacao, {"Vertical", "Horizontal"});

    // The kind is read here once; ShowSession changes what is enabled, not which groups are
    // visible. A card shows neither the ticket group nor the sheet and margin groups.
    const bool sheet = kind != TTemplateKind::Ticket && kind != TTemplateKind::PvcCards;
    pTalao->setVisible(kind == TTemplateKind::Ticket);
    lstOutBin->setVisible(kind != TTemplateKind::Ticket);
    pFolha->setVisible(sheet);
    pMargens->setVisible(sheet);
}

void TTemplatePanel::BindUse()
{
    Bind(edDecrDocum, &TTemplate::description);
    // A retired template shows as unchecked, and ticking the box would overwrite that state with
    // Active. For this reason ShowSession disables the box for such a template.
    Bind(
        chkConfActivo, [](const TTemplate &t) { return t.state == TTemplate::Active; },
        [](TTemplate &t, bool active) { t.state = active ? TTemplate::Active : TTemplate::Inactive; });
    Bind(spConfOrdem, &TTemplate::order);
    Bind(lstbPrinters, &TTemplate::printer);
    Bind(lstOutBin, &TTemplate::outputBin);
    Bind(spConfCopias, &TTemplate::copies);
    Bind(lstDocEncad, &TTemplate::chained);
    Bind(chkConfPrever, &TTemplate::preview);
    Bind(
        lstModo, [](const TTemplate &t) { return int(t.ticketMode); },
        [](TTemplate &t, int mode) { t.ticketMode = TTicketMode(mode); });
    Bind(chkConfAbrirGaveta, &TTemplate::openDrawer);
    Bind(chkConfCortePapel, &TTemplate::cutPaper);
    Bind(chkConfQbrLin, &TTemplate::lineBreaks);
}

void TTemplatePanel::BindSheet()
{
    Bind(lstPaperSize, &TTemplate::paper);
    Bind(lstOrientacao, &TTemplate::landscape);
    Bind(spConfColunas, &TTemplate::columns);
    Bind(spConfColunasEsp, &TTemplate::columnSpacing);
    BindFrame(pConfFrame, shpConfFrameCor, spConfFrameEspes);
    Bind(chkConfCabInicio, &TTemplate::headerOnFirstPage);
    Bind(chkConfRodInterm, &TTemplate::footerOnMiddlePages);
    Bind(chkConfRodFim, &TTemplate::footerOnLastPage);

    // QMarginsF offers pairs of functions instead of data members, so a side is bound through its
    // getter and setter. The inner functions capture both pointers by value, as they are used
    // after this call has returned.
    const auto margin = [this](TMillimetreBox *box, qreal (QMarginsF::*get)() const, void (QMarginsF::*set)(qreal)) {
        Bind(
            box, [get](const TTemplate &t) { return (t.margins.*get)(); },
            [set](TTemplate &t, double length) { (t.margins.*set)(length); });
    };
    margin(spMargemTop, &QMarginsF::top, &QMarginsF::setTop);
    margin(spMargemEsq, &QMarginsF::left, &QMarginsF::setLeft);
    margin(spMargemDir, &QMarginsF::right, &QMarginsF::setRight);
    margin(spMargemFun, &QMarginsF::bottom, &QMarginsF::setBottom);
}

// Only those that end a chain, so that none leads back to its beginning.
void TTemplatePanel::OfferChainedTemplates()
{
    const TTemplate &current = *m_session.Current();
    lstDocEncad->clear();
    lstDocEncad->addItem("<Nenhum>", 0);
    for (const int key : m_session.Keys()) {
        const TTemplate &other = m_session.Template(key);
        // Id 0 is the entry for none, so a template that has it is left out. Say 1 chains to 2 and
        // 2 to 3: with 1 open, 3 is offered because it ends the chain, and 2 although it goes on,
        // because it is the present choice and must be in the list to be shown.
        if (other.id != 0 && other.id != current.id && (other.chained == 0 || other.id == current.chained))
            lstDocEncad->addItem(other.description, other.id);
    }
}

// A template that may not be changed can still be given a printer, or switched off.
void TTemplatePanel::ShowSession()
{
    const TTemplate *current = m_session.Current();
    widget()->setEnabled(current && !m_session.Design().readOnly);
    if (!current) {
        edDecrDocum->clear();
        return;
    }
    for (QWidget *layout : std::initializer_list<QWidget *>{chkConfQbrLin, pFolha, pMargens})
        layout->setEnabled(m_session.MayEdit());
    chkConfActivo->setEnabled(current->state != TTemplate::Retired);
    // The list must be filled before ShowValue, which would otherwise look for the chained
    // template among the old entries.
    OfferChainedTemplates();
    ShowValue(*current);
}
