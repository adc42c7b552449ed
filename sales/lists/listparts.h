#pragma once

#include "printing/preview/grlimpres.h"
#include "screens/list/editfield.h"

// What the lists of the sales have in common.

inline constexpr Fld::Flags OnlyInGrid = Fld::NotInNew | Fld::NotInEdit | Fld::ReadOnly;

// Lists are printed on their side until the scope ends.
class TLandscapeLists
{
public:
    TLandscapeLists() = default;
    ~TLandscapeLists() { GrlImpres->GrlPrinterSet(m_usual); }
    Q_DISABLE_COPY(TLandscapeLists)

private:
    QPageLayout::Orientation m_usual = GrlImpres->GrlPrinterSet(QPageLayout::Landscape);
};
