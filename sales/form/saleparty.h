/*
 * Holds the controls for the client or supplier of a sale: a name, a tax number, three addresses
 * of four controls each, and the credit figures. The controls are made by the member initialisers,
 * so they exist before the constructor body runs. The Picture methods hand out separate pieces of
 * layout, while Show is the public entry for putting the sale into the controls.
 */
#pragma once

#include "masterdata/cards/keycombo.h"
#include "platform/forms/checkededit.h"
#include "sales/form/salepanel.h"

#include <QLabel>
#include <QToolButton>

struct TAddress;

// The client of a sale, or the supplier of an order, with the three addresses and the credit.
class TSaleParty : public TSalePanel
{
    Q_OBJECT

public:
    // Plain pointers to one address's controls, so that the same code can serve the three
    // addresses. A copy refers to the same widgets.
    struct TAddressControls
    {
        QLineEdit *street;
        QLineEdit *town;
        QLineEdit *postalCode;
        TKeyCombo *country;
    };

    TSaleParty(TSale &sale, TForm *form);

    LayoutItem Picture() const;
    LayoutItem DeliveryPicture() const;
    LayoutItem BillingPicture() const;
    LayoutItem LoadingPicture() const;
    LayoutItem CreditPicture() const;
    void Show();

    // A click on the name that is missing leads to the choice of a card.
    bool eventFilter(QObject *object, QEvent *event) override;

    QPushButton *btnEntidade = Make<QPushButton>("btnEntidade", "&Cliente");
    QPushButton *btnFichas = Make<QPushButton>("btnFichas", "&Fichas");
    QLineEdit *Nome = Make<QLineEdit>("Nome");
    QLabel *lbNIF = Make<QLabel>("lbNIF");
    TCheckedEdit *NIF = Make<TCheckedEdit>("NIF");
    // The names go in the order street, town, postal code, country. They are of one type, so a
    // swapped pair would still compile.
    TAddressControls pEnderEnt = MakeAddress("Morada_Ent", "Local_Ent", "CPostal_Ent", "Pais_Ent");
    TAddressControls pEnderFat = MakeAddress("Morada", "Localidade", "Codigo_Postal", "Pais");
    TAddressControls pEnderCarga = MakeAddress("Morada_Carg", "Localidade_Carg", "CPostal_Carg", "Pais_Carg");
    QToolButton *btCli_Ent = MakeTool("btCli_Ent", "user", "Local de entrega do cliente");
    QToolButton *btDepen_Ent = MakeTool("btDepen_Ent", "map", "Dependências do cliente");
    QToolButton *bt2Ender_Carg = MakeTool("bt2Ender_Carg", "company", "2ª morada da empresa");
    QToolButton *btDepen_Carg = MakeTool("btDepen_Carg", "warehouse", "Dependências da empresa");
    QLabel *Numero = Make<QLabel>("Numero");
    QLabel *TipoCliente = Make<QLabel>("TipoCliente");
    QLabel *SCredito = Make<QLabel>("SCredito");
    QLabel *Limite_Credito = Make<QLabel>("Limite_Credito");
    QLabel *Credito_actual = Make<QLabel>("Credito_actual");

Q_SIGNALS:
    void ClientChosen();

private:
    TAddressControls MakeAddress(const char *street, const char *town, const char *postalCode, const char *country);
    QToolButton *MakeTool(const char *name, const QString &glyph, const QString &hint);
    LayoutItem AddressPicture(const TAddressControls &address, bool clientSide) const;
    const TAddressControls &ClientSide() const;
    void ConnectClient();
    void ConnectAddresses();
    void ShowAddresses();
    void ShowAddress(const TAddressControls &controls, const TAddress &address);
    void ShowCredit();
    // The pointer to member picks the field of the address to write. T is deduced from both
    // arguments, so the value must have exactly the type of that field: a string literal for a
    // QString field does not compile.
    template <class T>
    void TakeAddressPart(T TAddress::*part, const T &value);
    void btnEntidadeClick();
    void btDepen_EntClick();
    void btDepen_CargClick();
};
