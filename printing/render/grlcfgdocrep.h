#pragma once

#include "printing/render/itemdrawer.h"
#include "printing/render/ticket.h"

#include <map>

// A template and the values of its fields as a report, with all its copies: Generate gives its pages, Print prints it
// and GrlImpres->SetQuickRep shows it. It asks the passes from Start to End, those of a ticket at once; Before and
// After belong to the print run.
class TGrlCfgDocRep
{
public:
    // The free text is what "DX" items print.
    TGrlCfgDocRep(const TTemplate &printed, const TTemplateValueFnc &onValue, const QString &freeText = {},
                  bool chained = false);

    TReport QRConfDoc;

    // What a ticket sends to its printer.
    QByteArray TicketBytes() const;

private:
    struct TBand
    {
        TReportBand *band;
        TZoneDrawer drawer;
    };

    void BuildSheet();
    void BuildCard();
    void BuildTicket();
    TReportBand *AddZone(TZone zone, TReportBand::Kind kind);
    void Arrange(bool repeated);
    void KeepRowWithNext(int row);
    double HeightAfter(int row) const;
    double HeightOfHeaded(int row);

    const TTemplate m_template;
    TTemplateValues m_values;
    std::map<TZone, TBand> m_bands;
    QList<TTicket> m_tickets;
};
