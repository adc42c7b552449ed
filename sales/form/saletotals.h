#pragma once

#include "sales/form/salepanel.h"

#include <QFrame>
#include <QLabel>
#include <QToolButton>

struct TClientDoc;
struct TMoney;

// The sums of a sale, with a total that the customer can read too.
class TSaleTotals : public TSalePanel
{
    Q_OBJECT

public:
    // One label for each currency.
    struct TAmount
    {
        QLabel *first;
        QLabel *second;
    };

    TSaleTotals(TSale &sale, TForm *form);

    // The remark takes the room that the figures leave.
    LayoutItem Picture(QWidget *remark) const;
    void Show();
    // The sale with a line that is still being typed.
    void ShowDoc(const TClientDoc &doc);

    QLabel *lbNumLin = Make<QLabel>("lbNumLin");
    QLabel *QTD_TOTAL = Make<QLabel>("QTD_TOTAL");
    QLabel *lbIvaInc = Make<QLabel>("lbIvaInc", "IVA Incluido");
    TAmount gross = MakeAmount("VALOR_ILIQUIDO1", "VALOR_ILIQUIDO2");
    TAmount discount = MakeAmount("VALOR_DESCONTO1", "VALOR_DESCONTO2");
    TAmount vat = MakeAmount("VALOR_IVA1", "VALOR_IVA2");
    TAmount withholding = MakeAmount("VALOR_RET1", "VALOR_RET2");
    TAmount adjustment = MakeAmount("Valor_Acerto1", "Valor_Acerto2");
    TAmount total = MakeAmount("VALOR_TOTAL1", "VALOR_TOTAL2");
    QFrame *pTotal = Make<QFrame>("pTotal");
    // Documents of older versions may have discounts that bear no VAT.
    QToolButton *btDescIsentos = Make<QToolButton>("FlatButton3");
    QLabel *pDescIsentos = Make<QLabel>("pDescIsentos");

private:
    TAmount MakeAmount(const char *first, const char *second);
    void ShowAmount(const TAmount &labels, const TMoney &amount, bool evenZero = true);
    void btDescIsentosClick();
};
