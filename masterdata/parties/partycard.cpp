/*
 * Builds and runs the shared part of a client or supplier card. The constructor prepares the
 * controls and wires their signals; a derived card then arranges them with SetCardLayout and fills
 * them with ShowParty. ShowParty keeps the record in m_party and what the rounding controls gave
 * back in the m_shown fields, and ReadParty later compares against these to tell a real change
 * from mere display. m_party also serves the printed sections, the buttons for contacts and
 * annexes, and the access log, so it has to be set before they are used.
 */
#include "masterdata/parties/partycard.h"

#include "frame/company/company.h"
#include "frame/dialogs/showaddress.h"
#include "frame/forms/glyphs.h"
#include "frame/login/authorisation.h"
#include "masterdata/parties/partydetails.h"
#include "masterdata/parties/vies.h"
#include "masterdata/weblinks.h"
#include "platform/system/mail.h"
#include "platform/text/mask.h"

#include <QDesktopServices>
#include <QLayout>
#include <QShortcut>
#include <QStyle>

static constexpr QSize UsualSize(960, 670);
// For the screen only. ShowParty appends it to the name and hides btGuardar for the same record,
// since ReadParty would take the mark for typed text.
static constexpr char Pseudonymised[] = " (pseudonimizado)";

// The controls already exist here, made by their member initialisers. No layout is set and no
// record shown yet: a derived card does both afterwards.
TPartyCard::TPartyCard(const TPartyKind &kind, const TCardRequest &request, QWidget *owner)
    : TCardForm(request, "o " + kind.noun.toLower(), owner), m_kind(kind)
{
    setWindowTitle("Ficha de " + kind.noun.toLower());
    SetUpControls();
    ConnectServices();
    lstNacion->SetChoices(Countries());
    const auto table = [](const char *name, const char *key, const char *active, const char *menuItem) {
        return TChoices{.table = name, .key = key, .activeColumn = active, .menuItem = menuItem};
    };
    COND_PAG->SetChoices(table("COND_PAG", "CODIGO_COND_PAG", "CNDP_ATIVO", "Condiesdepagamento1"));
    MODO_PAG->SetChoices(table("MODOPAG", "CODIGO_MODO_PAG", "MDP_ATIVO", "ModosdePagamento1"));
    MODO_EXP->SetChoices(table("MODOEXP", "CODIGO_MODO_EXP", "MDE_ATIVO", "Modosdeexpedio1"));
    FBancos->SetChoices(table("BANCOS", "CODIGO_BANCO", "BNC_ATIVO", "Bancos1"));
}

// Countries are taken from the rows of company 0, so there is no company column and the fixed
// condition does the filtering.
TChoices TPartyCard::Countries()
{
    return {.table = "LIVRO_NACION",
            .key = "ID_NACION",
            .text = "NAC_DESCR",
            .companyColumn = {},
            .condition = "ID_EMPRESA = 0"};
}

// The target "open" is a mere token: the click handlers build the real address from the field at
// that moment. The caption becomes rich text, so it must not hold characters such as "<".
static QString LinkTo(const QString &caption)
{
    return "<a href=\"open\">" + caption + "</a>";
}

void TPartyCard::SetUpControls()
{
    // QSpinBox brings a value outside the range to the nearest end, so a record numbered 0 would
    // be shown, and read back, as 1.
    FNumero->setRange(1, 999'999'999);
    FNumero->setMinimumWidth(fontMetrics().horizontalAdvance("999999999") + 50);
    FNumero->setAlignment(Qt::AlignRight);
    QFont bold = FNome->font();
    bold.setBold(true);
    FNome->setFont(bold);
    GetNIFinfo->setText("...");
    LoadResGlyph(GetNIFinfo, "search");
    GetNIFinfo->setToolTip("Obter o nome e morada de empresas a partir do “Nº Contrib.”");
    for (QToolButton *map : {btMapa, btMapa_Ent}) {
        LoadResGlyph(map, "map");
        map->setToolTip(MapHint);
    }
    LoadResGlyph(btContactos, "phone");
    LoadResGlyph(btAnexos, "attach");
    lblEmail->setToolTip("Clique aqui para enviar e-mail. No campo: F4");
    lblURL->setText(LinkTo("Página de Internet"));
    lblURL->setToolTip("Clique aqui para visitar a página. No campo: F4");
    // With the keyboard too, Tab would stop at them, and what is typed there is lost.
    for (QLabel *link : {lblEmail, lblURL})
        link->setTextInteractionFlags(Qt::LinksAccessibleByMouse);
    DESCONTO->SetMask(RateMask);
    FLCredito->SetMask(Company().mask1);
    // Tab moves on to the next control instead of being typed into the notes.
    FObserv->setTabChangesFocus(true);
    // With its height hint ignored, the notes box takes whatever height is left over, but never
    // less than about two lines.
    FObserv->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
    FObserv->setMinimumHeight(2 * fontMetrics().height());
}

void TPartyCard::ConnectServices()
{
    // The work is copied into the connection, because it runs long after this function has
    // returned.
    const auto on = [this](QAbstractButton *button, const std::function<void()> &work) {
        connect(button, &QAbstractButton::clicked, this, [this, work] { Guarded(work); });
    };
    on(GetNIFinfo, [this] { GetNIFinfoClick(); });
    on(btMapa, [this] { btMapaClick(FMorada, FCPostal); });
    on(btMapa_Ent, [this] { btMapaClick(FMorada_Ent, FCPostal_Ent); });
    // The code is read at the click, not now: m_party is still empty during construction, and
    // later holds the record last shown.
    on(btContactos, [this] { ShowContacts(m_kind, m_party.code, Description(), Consulting(), this); });
    on(btAnexos, [this] { ShowPartyAnnexes(m_kind, m_party.code, Description(), Consulting()); });
    connect(chkConsMail, &QCheckBox::toggled, this, &TPartyCard::ShowEmailLink);
    const auto write = [this] { OpenLink(MailUrl(FEmail->text()), FEmail); };
    const auto visit = [this] { OpenLink(WebPageUrl(FURL->text()), FURL); };
    connect(lblEmail, &QLabel::linkActivated, this, write);
    connect(lblURL, &QLabel::linkActivated, this, visit);
    // The shortcut answers only while its own field has the focus, so the two F4 keys of one
    // window don't become ambiguous.
    const auto onF4 = [this](QWidget *field, const std::function<void()> &work) {
        auto *key = new QShortcut(Qt::Key_F4, field);
        key->setContext(Qt::WidgetShortcut);
        connect(key, &QShortcut::activated, this, work);
    };
    // The key obeys the same consent as the link, which ShowEmailLink takes away when the box is
    // unchecked.
    onF4(FEmail, [this, write] {
        if (chkConsMail->isChecked())
            write();
    });
    onF4(FURL, visit);
    // The toggled signal comes only with a change. A box that starts unchecked and stays so would
    // leave the label without text.
    ShowEmailLink();
    // The country decides with the number whether it is wrong, so the judgement is made again when
    // either of them is settled.
    const auto judgeTaxNumber = [this] {
        Guarded([this] { MarkTaxNumber(IsTaxNumberWrong(FContribuinte->text(), lstNacion->Key())); });
    };
    connect(FContribuinte, &QLineEdit::editingFinished, this, judgeTaxNumber);
    connect(lstNacion, &TKeyCombo::KeyChosen, this, judgeTaxNumber);
    // textChanged also answers setText, so the mark goes when another record or a looked-up number
    // replaces the text, not just when the user types.
    connect(FContribuinte, &QLineEdit::textChanged, this, [this] { MarkTaxNumber(false); });
}

// Called once the derived card has put its picture together. AlignCaptions comes after SetLayout
// because it looks for the labels among the card's children.
void TPartyCard::SetCardLayout(const LayoutItem &picture)
{
    SetLayout(Column{Fill(Scrolling(picture)), ButtonRow()});
    // Links the buttons into one Tab chain behind the consent box: first chkConsMail to button 1,
    // then button 1 to button 2, and so on. Items without a control are passed over.
    QWidget *before = chkConsMail;
    for (const LayoutItem &button : ButtonRow().items)
        if (button.control)
            setTabOrder(std::exchange(before, button.control), button.control);
    AlignCaptions();
    resize(UsualSize);
}

// The first fields of all lines start under each other, in boxes too.
void TPartyCard::AlignCaptions()
{
    const int width = fontMetrics().horizontalAdvance("Cond. de pagam. ");
    // A box moves its content to the right, so captions inside it get less width. With a width of
    // 100, FNumero's caption gets 100, FContacto's 87 and FMorada's 83.
    const int boxInset = 13;
    const int fieldsGap = 4;
    const QHash<const QWidget *, int> widths{{FNumero, width},
                                             {FTelefone, width},
                                             {COND_PAG, width},
                                             {FContacto, width - boxInset},
                                             {FMorada, width - boxInset - fieldsGap},
                                             {FMorada_Ent, width - boxInset - fieldsGap}};
    // A label without a buddy, or with one that is not in the table, gets 0 and so keeps its
    // natural width.
    for (QLabel *caption : findChildren<QLabel *>())
        caption->setMinimumWidth(widths.value(caption->buddy()));
}

LayoutItem TPartyCard::ReachFields()
{
    // Both rows fill eight columns: four captions with their fields above, and 1 + 3 + 1 + 3
    // below. The two link labels serve as captions there.
    return Grid{
        {"Telefone", Fill(FTelefone), "Telefone 2", Fill(FTelefone2), "Telemóvel", Fill(FTelem), "Fax", Fill(FFax)},
        {lblEmail, Span(3, FEmail), lblURL, Span(3, FURL)},
    };
}

LayoutItem TPartyCard::ContactGroup()
{
    return Group{"Contacto", Row{"Nome", Fill(FContacto, 2), "Telefone", Fill(FCTel), "Telemóvel", Fill(FCTele), "Fax",
                                 Fill(FCfax)}};
}

LayoutItem TPartyCard::NotesTabs()
{
    // ShowParty picks the consents by index 1, so a change in the order of these tabs must be made
    // there too.
    return Tabs{FlatTabControl2, {Tab{"Observações", Fill(FObserv)}, Tab{"Consentimentos", chkConsMail}}};
}

void TPartyCard::ShowParty(const TParty &party)
{
    // The copy comes first because PartyTexts below hands out pointers into m_party. TurnToConsult
    // has to precede the calls of Consulting() that lock the fields.
    m_party = party;
    if (party.pseudonymised)
        TurnToConsult();
    for (const TPartyText &text : PartyTexts(m_kind, m_party)) {
        QLineEdit *edit = EditOf(text);
        const QString mark = edit == FNome && party.pseudonymised ? Pseudonymised : "";
        edit->setText(*text.value + mark);
        // A text longer than its field then shows its beginning, not its end.
        edit->setCursorPosition(0);
        edit->setReadOnly(Consulting());
    }
    FNumero->setValue(party.number);
    chkActivo->setChecked(party.active);
    chkConsMail->setChecked(party.emailConsent);
    lstNacion->SetKey(party.country);
    COND_PAG->SetKey(party.paymentTerms);
    MODO_PAG->SetKey(party.paymentMode);
    MODO_EXP->SetKey(party.shippingMode);
    FBancos->SetKey(party.bank);
    DESCONTO->SetValue(party.discount);
    FLCredito->SetValue(party.creditLimit);
    FObserv->setPlainText(party.notes);
    // Read back from the controls rather than from the record. If a stored 12.345 is shown as
    // 12.35, 12.35 is kept here, and ReadParty finds no change and leaves 12.345 alone.
    m_shownDiscount = DESCONTO->Value();
    m_shownLimit = FLCredito->Value();
    m_shownNotes = FObserv->toPlainText();

    DESCONTO->setReadOnly(Consulting());
    FLCredito->setReadOnly(Consulting());
    FObserv->setReadOnly(Consulting());
    // These are disabled, while the text fields above are just read-only, so that their text can
    // still be selected and copied and F4 still works in them.
    for (QWidget *control : std::initializer_list<QWidget *>{FNumero, chkActivo, GetNIFinfo, lstNacion, COND_PAG,
                                                             MODO_PAG, MODO_EXP, FBancos, chkConsMail})
        control->setEnabled(!Consulting());
    // Code 0 means a new record. Contacts and annexes are tied to the code, so they have to wait
    // until there is one.
    btContactos->setEnabled(party.code != 0);
    btAnexos->setEnabled(party.code != 0);
    btGuardar->setVisible(!party.pseudonymised);

    if (party.code == 0) {
        FlatTabControl1->setCurrentIndex(0);
        FlatTabControl2->setCurrentIndex(1);
    }
    // While a list is walked, the cursor stays on its button.
    if (!isVisible() || !Consulting())
        FNome->setFocus();
    // Only a card that can't be edited is logged at once. For an editable one, the entry comes
    // from LogSaved or OnClose.
    if (Consulting())
        LogCardAccess(m_kind, party, TPartyAccess::Consulted);
}

// Expects the record as it was loaded. A stored "Ana " that nobody touched equals its field and
// keeps its space, whereas a typed " Ana" differs and is trimmed to "Ana".
void TPartyCard::ReadParty(TParty &party)
{
    for (const TPartyText &text : PartyTexts(m_kind, party))
        if (const QString typed = EditOf(text)->text(); typed != *text.value)
            *text.value = typed.trimmed();
    party.number = FNumero->value();
    party.active = chkActivo->isChecked();
    party.emailConsent = chkConsMail->isChecked();
    party.country = lstNacion->Key();
    party.paymentTerms = COND_PAG->Key();
    party.paymentMode = MODO_PAG->Key();
    party.shippingMode = MODO_EXP->Key();
    party.bank = FBancos->Key();
    // These controls round, or change the ends of lines.
    if (DESCONTO->Value() != m_shownDiscount)
        party.discount = DESCONTO->Value();
    if (FLCredito->Value() != m_shownLimit)
        party.creditLimit = FLCredito->Value();
    if (FObserv->toPlainText() != m_shownNotes)
        party.notes = FObserv->toPlainText();
}

// Unlike ShowParty, this leaves m_party and the m_shown values alone, so the next ReadParty still
// compares with the loaded record.
void TPartyCard::ShowChecked(const TParty &party)
{
    FNumero->setValue(party.number);
    FContribuinte->setText(party.taxNumber);
    DESCONTO->SetValue(party.discount);
}

// The record comes by value so that the code can be put in: a new one had 0 until it was saved.
// m_party supplies the state before the save.
void TPartyCard::LogSaved(TParty saved, int code)
{
    saved.code = code;
    LogPartySaved(m_kind, saved, m_party);
}

// Covers the one case that has no entry yet: a consulted card was logged when shown and a saved
// one by LogSaved. A new card has shown no stored data.
void TPartyCard::OnClose()
{
    // Who leaves without saving has seen the data all the same.
    if (Mode() == TCardMode::Edit && SavedKey() == 0)
        LogCardAccess(m_kind, m_party, TPartyAccess::Consulted);
}

// Without consent the label is a plain word. It then can't emit linkActivated, which is why the
// click handler needs no check of its own.
void TPartyCard::ShowEmailLink()
{
    lblEmail->setText(chkConsMail->isChecked() ? LinkTo("e-mail") : "e-mail");
}

// Qt doesn't look at style rules again when a dynamic property changes, so the field has to be
// polished for the new look to appear.
void TPartyCard::MarkTaxNumber(bool wrong)
{
    FContribuinte->setProperty("refused", wrong);
    FContribuinte->style()->polish(FContribuinte);
}

void TPartyCard::GetNIFinfoClick()
{
    FContribuinte->setFocus();
    const TButtonGuard guard(GetNIFinfo);
    if (!guard)
        return;
    TWindowAsk ask(this);
    QString taxNumber = FContribuinte->text();
    const auto company = LookUpCompany(taxNumber, CountryCode(lstNacion->Key()), ask);
    // Written back before the result is tested, so the number as LookUpCompany left it is shown
    // even when no company was found.
    FContribuinte->setText(taxNumber);
    if (!company)
        return;
    const std::pair<QLineEdit *, QString> told[] = {{FNome, company->Name},
                                                    {FMorada, company->Address.street},
                                                    {FLocalidade, company->Address.locality},
                                                    {FCPostal, company->Address.postalCode}};
    // A part that the answer leaves empty doesn't wipe out what the field already holds.
    for (const auto &[edit, text] : told)
        if (!text.isEmpty())
            edit->setText(text);
    FlatTabControl1->setCurrentIndex(0);
    // setText doesn't count as an edit by the user, so the card has to be told that there is
    // something to save.
    MarkModified();
}

// Expects a field that PartyTexts lists under its object name. The list is kept in a variable
// because the iterator points into it.
QString TPartyCard::CaptionOf(const QLineEdit *field)
{
    const QList<TPartyText> texts = PartyTexts(m_kind, m_party);
    return std::ranges::find(texts, field->objectName(), &TPartyText::control)->caption;
}

// The street is required, as a search needs it; the postal code may be empty and is passed on as
// it stands.
void TPartyCard::btMapaClick(const QLineEdit *address, const QLineEdit *postalCode)
{
    if (address->text().trimmed().isEmpty())
        ShowRefusal({"Indicar \"" + CaptionOf(address) + "\", para pesquisar.", address->objectName()});
    else
        ShowAddress(RouteFromCompanyUrl(address->text(), postalCode->text()), this);
}

void TPartyCard::OpenLink(const QUrl &url, const QLineEdit *field)
{
    // Emptiness is tested first, to name the field in the message. An invalid address then never
    // reaches openUrl, and either failure shows the text as typed.
    if (field->text().trimmed().isEmpty())
        ShowRefusal({"Indicar \"" + CaptionOf(field) + "\".", field->objectName()});
    else if (!url.isValid() || !QDesktopServices::openUrl(url))
        ShowRefusal({"Não foi possível abrir:\r" + field->text(), field->objectName()});
}

TPrintedSection TPartyCard::PrintedReach() const
{
    // The values come from m_party, so text typed since the record was shown is not printed. The
    // bank is the exception: the record holds just its key, and the name is in the combo box.
    return {{},
            {{{"Telefone", m_party.phone},
              {"Telefone 2", m_party.phone2},
              {"Telemóvel", m_party.mobile},
              {"Fax", m_party.fax}},
             {{"E-Mail:", EmailToShow(m_party)}, {"Página de Internet:", m_party.webPage}},
             {{"Banco:", FBancos->currentText()}, {"IBAN/NIB:", m_party.iban}}}};
}

TPrintedSection TPartyCard::PrintedContact() const
{
    return {"Contacto",
            {{{"Nome", m_party.contact},
              {"Telefone", m_party.contactPhone},
              {"Telemóvel", m_party.contactMobile},
              {"Fax", m_party.contactFax}}}};
}

TPrintedSection TPartyCard::PrintedNotes() const
{
    const TPrintedValue notes{{}, m_shownNotes};
    return {"Observações", {QList{notes}}};
}

void TPartyCard::PrintParty(const QList<TPrintedSection> &sections)
{
    // Logged before the preview opens, so the entry exists whatever is done there. When
    // PreviewCard answers true, a second entry follows.
    LogCardAccess(m_kind, m_party, TPartyAccess::Printed);
    if (PreviewCard("Ficha de " + m_kind.noun, sections))
        LogCardAccess(m_kind, m_party, TPartyAccess::PrintExported);
}
