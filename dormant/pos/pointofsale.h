#pragma once

class QWidget;
class TDocumentoSaidaDlg;
struct TSale;

// The point-of-sale modes, which the program leaves off. Their screens are laid out, but do not sell.
struct TPointOfSale
{
    bool keyboard = false;
    bool touch = false;

    bool On() const { return keyboard || touch; }
};
TPointOfSale &PointOfSale();

// In place of the owner, and of the sales form that holds its sale. False when these modes are off.
bool SellAtPointOfSale(TDocumentoSaidaDlg &form, QWidget *owner);

// The payment step of an issue. Outside these modes, and for a pro-forma, there is none.
bool ConfirmaPOS(const TSale &sale, QWidget *owner);
