#pragma once

#include "printing/preview/grlimpres.h"
#include "screens/list/editfield.h"

// What the lists of the sales have in common.

inline constexpr Fld::Flags OnlyInGrid = Fld::NotInNew | Fld::NotInEdit | Fld::ReadOnly;
inline constexpr char YesNoChoices[] =
    "SELECT DES_CODIGO AS COD, DES_DESCR AS DESCR FROM DESCRICOES WHERE DES_TIPO = 'S/N' ORDER BY 2";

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
