#pragma once

#include "reports/rankings/rankingdlg.h"

// The thirty best clients of a period.
class TMapasCliDlg : public TRankingDlg
{
    Q_OBJECT

public:
    // Raises EDatabaseError.
    explicit TMapasCliDlg(QWidget *owner);

private:
    void ActualQuery() final;
};
