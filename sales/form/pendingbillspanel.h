#pragma once

#include "sales/form/salepanel.h"
#include "sales/pendingbills.h"

#include <QFrame>
#include <QLabel>
#include <QPushButton>

class TDocumentoSaidaDlg;

// The slots in which the form's sale is parked, and from which a parked one is taken up again.
class TPendingBills : public TSalePanel
{
    Q_OBJECT

public:
    explicit TPendingBills(TDocumentoSaidaDlg &form);

    // Shows the slots as they are now, or hides them.
    void btContasPendClick();
    void Show();

    QFrame *pContasPend = Make<QFrame>("pContasPend");
    struct TSlotControls
    {
        QLabel *captions;
        QLabel *values;
        QPushButton *button;
    };
    std::array<TSlotControls, std::tuple_size_v<TBillSlots>> controls;

protected:
    bool eventFilter(QObject *grid, QEvent *event) override;

private:
    TSlotControls MakeSlot(int position);
    void Place();
    void ReadSlots();
    void btContaPendClick(const TBillSlot &slot);

    TDocumentoSaidaDlg &m_dialog;
    TBillSlots m_slots;
};
