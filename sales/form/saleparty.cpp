/*
 * Shows who a sale is with, the addresses and the credit, and writes what is typed or chosen back
 * into the sale. SaleAccess decides at each showing what can be edited. Either delivery or loading
 * is the client's side, by the direction of the goods; only that address can be typed into, and
 * billing follows it as long as the client has no head office. Choosing another client goes
 * through Carrega_Cliente, is told to the form by signals, and ends with a message on the terms
 * that the entered lines keep.
 */
#include "sales/form/saleparty.h"

#include "certification/taxrules.h"
#include "documents/print/printtexts.h"
#include "frame/company/company.h"
#include "frame/dialogs/seleccaodlg.h"
#include "frame/forms/glyphs.h"
#include "frame/menus/mainwindow.h"
#include "masterdata/clients/deliveryplaces.h"
#include "masterdata/company/loadingplaces.h"
#include "platform/text/mask.h"
#include "sales/articleline.h"
#include "sales/form/saleaccess.h"
#include "sales/saleaddresses.h"

static constexpr int LongestName = 100;
static constexpr int LongestTaxNumber = 20;
static constexpr int LongestStreet = 250;
static constexpr int LongestTown = 150;

static QString CardsMenuItem(const TSale &sale)
{
    return sale.IsSupplierOrder() ? "Fornecedores1" : "Clientes1";
}

// An issued document cannot be mended, so a slip of the finger must not pass for the final consumer.
static std::optional<QString> PortugueseTaxNumber(const QString &typed)
{
    const QString number = NormalizeNIF(QString(typed).remove(' '));
    // A result that is the final consumer's number is refused unless that number was itself typed;
    // any other goes in as NormalizeNIF gives it.
    return number != FinalConsumerNIF || typed.contains(FinalConsumerNIF) ? std::optional(number) : std::nullopt;
}

TSaleParty::TSaleParty(TSale &sale, TForm *form) : TSalePanel(sale, form)
{
    if (sale.IsSupplierOrder())
        btnEntidade->setText("Fo&rnecedor");
    LoadResGlyph(btnEntidade, sale.IsSupplierOrder() ? "suppliers" : "clients");
    NIF->setFixedWidth(NIF->fontMetrics().horizontalAdvance("00000000000000"));
    NIF->setToolTip("Introduza o \"NIF\" (Português)");
    lbNIF->setBuddy(NIF);
    Nome->installEventFilter(this);
    // The countries are set up once and then shared with the other two lists, so this has to come
    // before the loop.
    pEnderEnt.country->SetChoices(
        {.table = "LIVRO_NACION", .key = "ID_NACION", .text = "NAC_DESCR", .companyColumn = {}});
    for (TKeyCombo *country : {pEnderFat.country, pEnderCarga.country})
        country->ShareChoices(*pEnderEnt.country);
    ConnectClient();
    ConnectAddresses();
}

bool TSaleParty::eventFilter(QObject *object, QEvent *event)
{
    // A click on the empty, locked name works as the button beside it. It is queued, so the dialog
    // opens after the mouse event is done with, and a disabled button ignores it.
    if (object == Nome && event->type() == QEvent::MouseButtonRelease && Nome->isReadOnly() && Nome->text().isEmpty())
        QMetaObject::invokeMethod(btnEntidade, &QPushButton::click, Qt::QueuedConnection);
    return TSalePanel::eventFilter(object, event);
}

TSaleParty::TAddressControls TSaleParty::MakeAddress(const char *street, const char *town, const char *postalCode,
                                                     const char *country)
{
    const TAddressControls address{Make<QLineEdit>(street), Make<QLineEdit>(town), Make<QLineEdit>(postalCode),
                                   Make<TKeyCombo>(country)};
    address.street->setPlaceholderText("Morada");
    address.street->setMaxLength(LongestStreet);
    address.town->setPlaceholderText("Localidade");
    address.town->setMaxLength(LongestTown);
    address.postalCode->setPlaceholderText("Código Postal");
    address.postalCode->setMaxLength(LongestTown);
    address.country->setPlaceholderText("País");
    address.country->setMinimumWidth(NarrowestList);
    return address;
}

QToolButton *TSaleParty::MakeTool(const char *name, const QString &glyph, const QString &hint)
{
    auto *tool = Make<QToolButton>(name);
    LoadResGlyph(tool, glyph);
    tool->setToolTip(hint);
    return tool;
}

LayoutItem TSaleParty::Picture() const
{
    return Row{btnEntidade, Fill(Nome), lbNIF, NIF, btnFichas};
}

LayoutItem TSaleParty::AddressPicture(const TAddressControls &address, bool clientSide) const
{
    return Column{
        clientSide ? Row{Fill(address.street), btCli_Ent, btDepen_Ent}
                   : Row{Fill(address.street), bt2Ender_Carg, btDepen_Carg},
        Row{Fill(address.postalCode), Fill(address.town), Fill(address.country)},
    };
}

LayoutItem TSaleParty::DeliveryPicture() const
{
    // Outbound goods are delivered to the client and inbound ones are loaded there, so delivery
    // and loading swap sides with IsInbound.
    return AddressPicture(pEnderEnt, !m_sale.IsInbound());
}

LayoutItem TSaleParty::LoadingPicture() const
{
    return AddressPicture(pEnderCarga, m_sale.IsInbound());
}

LayoutItem TSaleParty::BillingPicture() const
{
    return Column{pEnderFat.street, Row{Fill(pEnderFat.postalCode), Fill(pEnderFat.town), Fill(pEnderFat.country)}};
}

LayoutItem TSaleParty::CreditPicture() const
{
    return Fields{
        {m_sale.IsSupplierOrder() ? "Tipo fornecedor" : "Tipo cliente", Row{TipoCliente, Stretch, Numero}},
        {"Situação de crédito", SCredito},
        {"Limite de crédito", Row{Limite_Credito, Space(16), "Crédito atual", Credito_actual, Stretch}},
    };
}

const TSaleParty::TAddressControls &TSaleParty::ClientSide() const
{
    // Returned by reference because ShowAddress compares its address with that of the controls it
    // was given; with a copy no address would ever be editable.
    return m_sale.IsInbound() ? pEnderCarga : pEnderEnt;
}

void TSaleParty::ConnectClient()
{
    Bind(Nome, m_sale.doc.name, LongestName);
    NIF->setMaxLength(LongestTaxNumber);
    NIF->SetRule(PortugueseTaxNumber, "Detetado NIF inválido. Corrija-o, ou deixe-o vazio para o consumidor final.");
    On(NIF, &TCheckedEdit::CodeEdited, [this] { m_sale.doc.taxNumber = NIF->text(); });
    On(btnEntidade, &QPushButton::clicked, [this] { btnEntidadeClick(); });
    On(btnFichas, &QPushButton::clicked, [this] { TMainWindow::Current()->ClickMenuItem(CardsMenuItem(m_sale)); });
}

void TSaleParty::ConnectAddresses()
{
    // The side is settled once, when the panel is built, so the sale must know its direction by
    // then. The lambdas copy the pointers to the controls and do not depend on this local.
    const TAddressControls typed = ClientSide();
    On(typed.street, &QLineEdit::textEdited, [=, this] { TakeAddressPart(&TAddress::street, typed.street->text()); });
    On(typed.town, &QLineEdit::textEdited, [=, this] { TakeAddressPart(&TAddress::town, typed.town->text()); });
    On(typed.postalCode, &QLineEdit::textEdited,
       [=, this] { TakeAddressPart(&TAddress::postalCode, typed.postalCode->text()); });
    On(typed.country, &TKeyCombo::KeyChosen, [=, this] { TakeAddressPart(&TAddress::country, typed.country->Key()); });

    const auto fills = [this](QToolButton *button, const std::function<void()> &fill) {
        // Whatever the button does to the sale, all three addresses are shown again after it, not
        // only the one beside the button.
        On(button, &QToolButton::clicked, [this, fill] {
            fill();
            ShowAddresses();
        });
    };
    fills(btCli_Ent, [this] { UseClientAddress(m_sale); });
    fills(btDepen_Ent, [this] { btDepen_EntClick(); });
    fills(bt2Ender_Carg, [this] { UseLoadingPlace(m_sale, 0); });
    fills(btDepen_Carg, [this] { btDepen_CargClick(); });
}

void TSaleParty::Show()
{
    const TSaleAccess access = SaleAccess(m_sale);
    const TClientDoc &doc = m_sale.doc;
    btnEntidade->setEnabled(access.client);
    btnFichas->setEnabled(MenuItemEnabled(CardsMenuItem(m_sale)) && doc.type != ClientType::SalesTicket);
    ShowText(Nome, doc.name + (doc.pseudonymised ? " (pseudonimizado)" : ""), access.occasional);
    // A number that is refused stays as it was typed.
    if (!NIF->isModified() || !access.occasional)
        ShowText(NIF, doc.taxNumber, access.occasional);
    const QString choose = m_sale.IsSupplierOrder() ? "Escolher o fornecedor: Alt+R" : "Escolher o cliente: Alt+C";
    Nome->setPlaceholderText(access.occasional ? "Consumidor final" : access.client ? choose : "");
    // The hand shows where the name is not typed and the button works, which is where eventFilter
    // can pass a click on to it.
    Nome->setCursor(access.occasional || !access.client ? Qt::IBeamCursor : Qt::PointingHandCursor);
    NIF->setPlaceholderText(access.occasional ? FinalConsumerNIF : "");
    // The letter that jumps to the field is offered only while the number can be typed.
    lbNIF->setText(access.occasional ? "N&IF" : "NIF");
    ShowAddresses();
    ShowCredit();
}

void TSaleParty::ShowAddresses()
{
    const TSaleAccess access = SaleAccess(m_sale);
    ShowAddress(pEnderEnt, m_sale.doc.delivery);
    ShowAddress(pEnderFat, m_sale.doc.billing);
    ShowAddress(pEnderCarga, m_sale.doc.loading);
    for (QToolButton *button : {btCli_Ent, btDepen_Ent}) {
        button->setVisible(access.header && !m_sale.IsSupplierOrder());
        // These buttons take an address of the client, so they need one to be chosen; those for
        // the loading places below do not.
        button->setEnabled(access.chosenAddress && m_sale.doc.client != 0);
    }
    for (QToolButton *button : {bt2Ender_Carg, btDepen_Carg}) {
        button->setVisible(access.header);
        button->setEnabled(access.chosenAddress);
    }
}

void TSaleParty::ShowAddress(const TAddressControls &controls, const TAddress &address)
{
    // Both are needed: controls on the client's side and the right to type an address. Billing is
    // never that side, so it stays locked.
    const bool editable = &controls == &ClientSide() && SaleAccess(m_sale).typedAddress;
    ShowText(controls.street, address.street, editable);
    ShowText(controls.town, address.town, editable);
    ShowText(controls.postalCode, address.postalCode, editable);
    controls.country->SetKey(address.country);
    controls.country->setEnabled(editable);
}

void TSaleParty::ShowCredit()
{
    const TSaleCredit &credit = m_sale.client.credit;
    const bool known = m_sale.doc.client != 0;
    // Visibility, text and style are all set each time, so a red amount does not stay red for the
    // next client.
    const auto show = [](QLabel *label, bool visible, const QString &text, bool red) {
        label->setVisible(visible);
        label->setText(text);
        label->setStyleSheet(red ? "color: palette(bright-text); font-weight: 600;" : "");
    };
    show(Numero, known, "Número: " + QString::number(m_sale.client.number), false);
    show(TipoCliente, known, m_sale.client.kind, false);
    show(SCredito, !credit.text.isEmpty() && SaleAccess(m_sale).lines, credit.text, credit.textInRed);
    show(Limite_Credito, credit.showsAmounts, FormatMask(Company().mask1, credit.limit), credit.amountsInRed);
    show(Credito_actual, credit.showsAmounts, FormatMask(Company().mask1, credit.inUse), credit.amountsInRed);
}

// Writes one part into the client's side and, without a head office, the same part into billing:
// typing a town changes both towns and leaves both streets. With a head office, billing stays as
// it is. Only billing is shown again, so the field that is being typed into is not touched.
template <class T>
void TSaleParty::TakeAddressPart(T TAddress::*part, const T &value)
{
    ClientSideAddress(m_sale).*part = value;
    if (!m_sale.client.hasHeadOffice)
        m_sale.doc.billing.*part = value;
    ShowAddress(pEnderFat, m_sale.doc.billing);
}

// What the lines have of the client for whom they were entered; empty where another one would have got the same.
static QString TermsThatStay(const TSale &before, const TSale &sale)
{
    const auto isSold = [](const TDocLine &line) { return line.article != 0 && line.Counts(); };
    if (before.doc.client == sale.doc.client)
        return {};
    const bool sellsArticles = std::ranges::any_of(sale.doc.lines.rows, isSold);
    QStringList terms;
    const auto compare = [&](const QString &caption, const QString &old, const QString &now) {
        // Price list and discount matter only once an article has been sold by them. A discount of
        // 5% against 10% gives "Desconto: 5% (o deste cliente: 10%)".
        if (sellsArticles && old != now)
            terms << "• " + caption + ": " + old + " (o deste cliente: " + now + ')';
    };
    const auto priceList = [](const TSale &of) {
        return LookupText("PRECO_DESCRICAO", "PRECARIO", "ID_PRECO", of.priceList);
    };
    const auto discount = [](const TSale &of) { return QuantityText(of.client.discount) + '%'; };
    compare("Preçário", priceList(before), priceList(sale));
    compare("Desconto", discount(before), discount(sale));
    // An exemption of the whole document is said once, and the loop below then adds nothing, since
    // its lines would only repeat it.
    if (sellsArticles && sale.exemption)
        terms << "• Documento isento de IVA: " + sale.exemption->exemptionCode + ' ' + sale.exemption->exemption;
    for (const TDocLine &line : sale.doc.lines.rows) {
        const QString exemption = "• IVA: 0%, " + line.vat.exemptionCode + ' ' + line.vat.exemption;
        // Picks lines at 0% whose own default is another rate. Each exemption is said once: ten
        // lines with the same code and text give one entry.
        if (!sale.exemption && line.Counts() && line.vat.rate == 0 && !terms.contains(exemption)
            && DefaultLineVAT(line).rate != 0)
            terms << exemption;
    }
    return terms.isEmpty() ? QString() : "As linhas já lançadas ficam como estavam:\r\r" + terms.join('\r');
}

void TSaleParty::btnEntidadeClick()
{
    // The cursor stays in what is being typed.
    if (auto *typed = qobject_cast<TValueEdit *>(m_form->focusWidget()))
        typed->Commit();
    const bool supplier = m_sale.IsSupplierOrder();
    TSeleccaoDlg selection({.mode = supplier ? SelMode::Suppliers : SelMode::Clients}, m_form);
    selection.StartAt(m_sale.doc.client);
    if (selection.ShowModal() == mrOk) {
        TWindowAsk ask(m_form);
        // Taken before Carrega_Cliente changes the sale, as TermsThatStay compares both states.
        const TSale before = m_sale;
        Carrega_Cliente(m_sale, selection.QuerySel->Value(supplier ? "CODIGO_FORNECEDOR" : "CODIGO_CLIENTE").toInt(),
                        ask);
        m_form->MarkModified();
        Q_EMIT Changed();
        Q_EMIT ClientChosen();
        // Told after the signals, so the form has already heard of the new client when the message
        // comes up.
        if (const QString terms = TermsThatStay(before, m_sale); !terms.isEmpty())
            ask.Tell(terms, TAsk::Tone::Information);
    }
    // Emitted after a cancelled choice too, so scanning goes back to the lines either way.
    Q_EMIT Finished();
}

void TSaleParty::btDepen_EntClick()
{
    const TClientDoc &doc = m_sale.doc;
    const QString title = doc.name + (doc.taxNumber.isEmpty() ? "" : " (" + doc.taxNumber + ")");
    const int place = EditDeliveryPlaces(doc.client, title,
                                         {.pick = true, .allowEdit = MenuItemEnabled("Clientes1"), .owner = m_form});
    if (place != 0)
        UseDeliveryPlace(m_sale, place);
}

void TSaleParty::btDepen_CargClick()
{
    // The places can be edited here only while that menu item is enabled; picking one does not
    // depend on it.
    const int place = ShowLoadingPlaces({.select = true, .allowEdit = MenuItemEnabled("Configuraodaempresa1")});
    if (place != 0)
        UseLoadingPlace(m_sale, place);
}
