/*
 * Edits height, colour and frame of the session's current zone, and tells in a line of text when
 * that zone is printed. ShowSession hides the group of settings where HasSettings says there are
 * none, and otherwise fills it from the zone. Edits come back through Apply, which turns a change
 * of one zone into a change of the template.
 */
#include "printing/designer/panels/zonepanel.h"

#include "printing/designer/designwords.h"
#include "printing/designer/surface/designgeometry.h"
#include "printing/designer/templatelimits.h"

TZonePanel::TZonePanel(TDesignSession &session, QWidget *parent) : TPropertyPanel(session, parent)
{
    SetLayout(Column{
        Group{pZona,
              Fields{
                  {"Altura (mm)", spZonaAltura},
                  {"Cor", Row{shpZonaCor, Stretch}},
                  {"Moldura", pZonaFrame},
                  {"Espessura", Row{Fill(spZonaFrameEspes), shpZonaFrameCor}},
              }},
        lbZona,
        Stretch,
    });
    lbZona->setWordWrap(true);
    shpZonaCor->setToolTip("Cor da zona");
    shpZonaFrameCor->setToolTip("Cor da moldura");
    spZonaFrameEspes->setRange(1, TemplateLimits::LineWidth);
    // A ticket's height goes up and down by whole rows, and its zones offer neither colour nor
    // frame.
    if (session.Design().kind == TTemplateKind::Ticket) {
        spZonaAltura->setSingleStep(TicketRowHeight);
        for (QWidget *control :
             std::initializer_list<QWidget *>{shpZonaCor, pZonaFrame, shpZonaFrameCor, spZonaFrameEspes})
            control->hide();
    }
    Bind(spZonaAltura, &TTemplateZone::height);
    Bind(shpZonaCor, &TTemplateZone::color);
    BindFrame(pZonaFrame, shpZonaFrameCor, spZonaFrameEspes);
}

bool TZonePanel::HasSettings(const TDesignSession &session)
{
    return session.Current() && session.Zone() != TZone::Page && session.Design().kind != TTemplateKind::PvcCards;
}

static QString WhenPrinted(TZone zone)
{
    switch (zone) {
    case TZone::PageHeader: return "Impressa no topo de cada página.";
    case TZone::Title: return "Impressa uma vez, no início.";
    case TZone::ColumnHeader: return "Impressa por cima das linhas.";
    case TZone::Detail: return "Repetida para cada linha ou etiqueta.";
    case TZone::Summary: return "Impressa uma vez, no fim.";
    case TZone::PageFooter: return "Impressa no fundo de cada página.";
    case TZone::Page: return "Os seus itens ficam por trás das outras zonas, em todas as páginas.";
    }
    // Reached only by a value outside the enumeration; without it the function would then end
    // without a result.
    return {};
}

void TZonePanel::ShowSession()
{
    const bool settings = HasSettings(m_session);
    pZona->setVisible(settings);
    pZona->setEnabled(m_session.MayEdit());
    pZona->setTitle(ZoneCaption(m_session.Design().kind, m_session.Zone()));
    lbZona->setText(m_session.Design().kind == TTemplateKind::PvcCards
                        ? "Cada lado tem o tamanho do cartão."
                        : WhenPrinted(m_session.Zone()) + (settings ? " Com altura 0 a zona não existe." : ""));
    // HasSettings has also made sure that a template is open, so Current may be followed here.
    if (settings)
        ShowValue(m_session.Current()->Zone(m_session.Zone()));
}

void TZonePanel::Apply(const TChange &change, const QWidget *control)
{
    const TZone zone = m_session.Zone();
    m_session.Change(
        [&](TTemplate &changed) {
            change(changed.Zone(zone));
            // The bound change has written the height as entered; this takes it through limits and
            // rounding, so 12.34 becomes 12.3 on a sheet. Edits of colour or frame leave the
            // height as it is.
            if (control == spZonaAltura)
                SetZoneHeight(changed, zone, changed.Zone(zone).height);
        },
        control);
}
