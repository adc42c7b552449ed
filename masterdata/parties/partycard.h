/*
 * Holds the controls of a party card together with the code that fills, reads, prints and logs
 * them. A derived card arranges the pieces from ReachFields, ContactGroup and NotesTabs with its
 * own fields, passes the whole to SetCardLayout, and then moves records in with ShowParty and out
 * with ReadParty. The private fields at the end keep the state at loading, against which changes
 * are measured. Texts are matched to their line edits by object name, so those names are part of
 * how the class works.
 */
#pragma once

#include "masterdata/cards/cardform.h"
#include "masterdata/cards/cardprint.h"
#include "masterdata/cards/keycombo.h"
#include "masterdata/parties/party.h"
#include "platform/forms/numberedit.h"

#include <QLabel>
#include <QPlainTextEdit>
#include <QSpinBox>
#include <QTabWidget>
#include <QToolButton>

// The controls and services that the cards of clients and suppliers share.
class TPartyCard : public TCardForm
{
    Q_OBJECT

public:
    // The controls are made before the constructor's body runs. The names given here are what
    // EditOf, CaptionOf and the refusal messages go by, so renaming one means changing PartyTexts
    // as well.
    QSpinBox *FNumero = Make<QSpinBox>("FNumero");
    QLineEdit *FNome = Make<QLineEdit>("FNome");
    QCheckBox *chkActivo = Make<QCheckBox>("chkActivo", "Ativo");
    QLineEdit *FContribuinte = Make<QLineEdit>("FContribuinte");
    QToolButton *GetNIFinfo = Make<QToolButton>("GetNIFinfo");
    TKeyCombo *lstNacion = Make<TKeyCombo>("lstNacion");

    QTabWidget *FlatTabControl1 = Make<QTabWidget>("FlatTabControl1");
    QLineEdit *FMorada = Make<QLineEdit>("FMorada");
    QToolButton *btMapa = Make<QToolButton>("btMapa");
    QLineEdit *FLocalidade = Make<QLineEdit>("FLocalidade");
    QLineEdit *FCPostal = Make<QLineEdit>("FCPostal");
    QLineEdit *FMorada_Ent = Make<QLineEdit>("FMorada_Ent");
    QToolButton *btMapa_Ent = Make<QToolButton>("btMapa_Ent");
    QLineEdit *FLocalidade_Ent = Make<QLineEdit>("FLocalidade_Ent");
    QLineEdit *FCPostal_Ent = Make<QLineEdit>("FCPostal_Ent");
    // Its object name differs from the member's, so a search by name has to use "FlatButton4".
    QPushButton *btContactos = Make<QPushButton>("FlatButton4", "Outros &Contactos");
    QPushButton *btAnexos = Make<QPushButton>("btAnexos", "A&nexos");

    QLineEdit *FTelefone = Make<QLineEdit>("FTelefone");
    QLineEdit *FTelefone2 = Make<QLineEdit>("FTelefone2");
    QLineEdit *FTelem = Make<QLineEdit>("FTelem");
    QLineEdit *FFax = Make<QLineEdit>("FFax");
    QLabel *lblEmail = Make<QLabel>("lblEmail");
    QLineEdit *FEmail = Make<QLineEdit>("FEmail");
    QLabel *lblURL = Make<QLabel>("lblURL");
    QLineEdit *FURL = Make<QLineEdit>("FURL");
    QLineEdit *FContacto = Make<QLineEdit>("FContacto");
    QLineEdit *FCTel = Make<QLineEdit>("FCTel");
    QLineEdit *FCTele = Make<QLineEdit>("FCTele");
    QLineEdit *FCfax = Make<QLineEdit>("FCfax");

    TKeyCombo *COND_PAG = Make<TKeyCombo>("COND_PAG");
    TKeyCombo *MODO_PAG = Make<TKeyCombo>("MODO_PAG");
    TKeyCombo *MODO_EXP = Make<TKeyCombo>("MODO_EXP");
    TKeyCombo *FBancos = Make<TKeyCombo>("FBancos");
    QLineEdit *FNIB = Make<QLineEdit>("FNIB");
    // This field and FLCredito may round what they are given, so their shown values are kept apart
    // from the record's.
    TNumberEdit *DESCONTO = Make<TNumberEdit>("DESCONTO");
    TNumberEdit *FLCredito = Make<TNumberEdit>("FLCredito");

    QTabWidget *FlatTabControl2 = Make<QTabWidget>("FlatTabControl2");
    QPlainTextEdit *FObserv = Make<QPlainTextEdit>("FObserv");
    // Also decides whether lblEmail is a link and whether F4 in FEmail does anything.
    QCheckBox *chkConsMail = Make<QCheckBox>("chkConsMail", "Envio de e-mail");

protected:
    TPartyCard(const TPartyKind &kind, const TCardRequest &request, QWidget *owner);

    static TChoices Countries();
    // The picture, which ends with NotesTabs, above the buttons. On a small screen it scrolls.
    void SetCardLayout(const LayoutItem &picture);
    LayoutItem ReachFields();
    LayoutItem ContactGroup();
    LayoutItem NotesTabs();

    // Shows a record that was just loaded, or a new one, as the mode has it.
    void ShowParty(const TParty &party);
    // Takes over what the user changed; the rest stays exactly as it was loaded.
    void ReadParty(TParty &party);
    // What a check has put right stays in sight when the save goes no further.
    void ShowChecked(const TParty &party);
    // The code is the key under which the record was stored, which a new record doesn't carry yet.
    void LogSaved(TParty saved, int code);
    // Taken from the fields, not from m_party, so a name that was typed but not saved already
    // appears in the titles of the contacts and annexes.
    QString Description() const { return PartyDescription(FNome->text(), FContribuinte->text()); }

    TPrintedSection PrintedReach() const;
    TPrintedSection PrintedContact() const;
    TPrintedSection PrintedNotes() const;
    static QString YesNo(bool yes) { return yes ? "Sim" : "Não"; }
    void PrintParty(const QList<TPrintedSection> &sections);

    void OnClose() override;

private:
    void SetUpControls();
    void AlignCaptions();
    void ConnectServices();
    void ShowEmailLink();
    void MarkTaxNumber(bool wrong);
    void GetNIFinfoClick();
    void btMapaClick(const QLineEdit *address, const QLineEdit *postalCode);
    void OpenLink(const QUrl &url, const QLineEdit *field);
    QString CaptionOf(const QLineEdit *field);
    // Answers null when no line edit bears the name, and callers use the result untested. A text
    // added to PartyTexts therefore needs its control on the card.
    QLineEdit *EditOf(const TPartyText &text) const { return findChild<QLineEdit *>(text.control); }

    // Held by reference, so it has to outlive the card. It must also be the shared object and not
    // a copy, because ShowContacts tells clients from suppliers by its address.
    const TPartyKind &m_kind;
    TParty m_party;  // as it was shown
    // This and the next two are what the controls gave back right after loading, which may differ
    // from m_party by rounding or line ends.
    long double m_shownDiscount = 0;
    long double m_shownLimit = 0;
    QString m_shownNotes;
};
