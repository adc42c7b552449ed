#pragma once

#include "printing/designer/panels/propertypanel.h"

// Height, colour and frame of the current zone.
class TZonePanel : public TPropertyPanel<TTemplateZone>
{
public:
    TZonePanel(TDesignSession &session, QWidget *parent);

    QGroupBox *pZona = Make<QGroupBox>("pZona");
    TMillimetreBox *spZonaAltura = Make<TMillimetreBox>("spZonaAltura");
    TColorButton *shpZonaCor = Make<TColorButton>("shpZonaCor");
    TSidesBox *pZonaFrame = Make<TSidesBox>("pZonaFrame");
    TColorButton *shpZonaFrameCor = Make<TColorButton>("shpZonaFrameCor");
    QSpinBox *spZonaFrameEspes = Make<QSpinBox>("spZonaFrameEspes");
    QLabel *lbZona = Make<QLabel>("lbZona");

    // The sheet itself and the sides of a card have no settings.
    static bool HasSettings(const TDesignSession &session);

private:
    void ShowSession() override;
    void Apply(const TChange &change, const QWidget *control) override;
};
