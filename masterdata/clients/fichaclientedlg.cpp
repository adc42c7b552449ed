#include "masterdata/clients/fichaclientedlg.h"

#include "certification/taxrules.h"
#include "frame/forms/glyphs.h"
#include "masterdata/clients/deliveryplaces.h"

TFichaClienteDlg::TFichaClienteDlg(const TCardRequest &request, QWidget *owner)
    : TPartyCard(ClientKind(), request, owner)
{
    BuildLayout();
    Carrega_Combos();
    int state = 0;
    for (QRadioButton *button : {rbConcedido, rbSuspenso, rbCancelado, rbEmAvaliacao, rbSemLimite})
        m_creditStates->addButton(button, state++);
    LoadResGlyph(btDependencias, "transport");
    connect(btDependencias, &QPushButton::clicked, this, [this] {
        Guarded([this] {
            EditDeliveryPlaces(m_loaded.code, Description(),
                               {.allowEdit = !Consulting(), .showRoute = true, .owner = this});
        });
    });
    connect(lstNacion, &TKeyCombo::KeyChosen, this, &TFichaClienteDlg::FollowFiscalCountry);
    connect(FLCredito, &TNumberEdit::ValueEdited, this, &TFichaClienteDlg::FollowTypedLimit);
    connect(m_creditStates, &QButtonGroup::idClicked, this, [this] { m_limitGaveCredit = false; });
    Start();
}

void TFichaClienteDlg::BuildLayout()
{
    const auto address = [](const char *caption, QWidget *street, QWidget *map, QWidget *locality, QWidget *postalCode,
                            QWidget *country) {
        return Fields{
            {caption, Row{Fill(street), map}},
            {"Localidade", Row{Fill(locality, 3), "Código Postal", Fill(postalCode, 2), "País", Fill(country, 2)}},
        };
    };
    SetCardLayout(Column{
        Grid{
            {"Número", Fill(Row{Fill(FNumero), chkActivo, Space(12)}), "Nome", Span(3, FNome)},
            {"NIF", Row{Fill(FContribuinte), GetNIFinfo}, "País", Fill(lstNacion), "Tipo", Fill(Tipo)},
        },
        Row{
            Fill(Tabs{FlatTabControl1,
                      {
                          Tab{"&Sede", address("Morada Sede", FMorada, btMapa, FLocalidade, FCPostal, lstNacionSede)},
                          Tab{"Local de &Entrega / Descarga", address("Morada Entr.", FMorada_Ent, btMapa_Ent,
                                                                      FLocalidade_Ent, FCPostal_Ent, lstNacion_Ent)},
                      }}),
            Column{btDependencias, btContactos, btAnexos},
        },
        ReachFields(),
        ContactGroup(),
        Grid{
            {"Cond. de pagam.", Fill(COND_PAG), "Modo de pagam.", Fill(MODO_PAG), "Modo de exped.", Fill(MODO_EXP)},
            {"Preçário", Precario, "Vendedor", FVendedor, "Desconto habitual", DESCONTO},
            {"Banco", FBancos, "IBAN/NIB", Span(3, Row{Fill(FNIB), chkIVAcx})},
        },
        Fill(Row{
            Group{"Situação de crédito",
                  Grid{
                      {rbConcedido, rbSuspenso, rbCancelado},
                      {rbEmAvaliacao, rbSemLimite, Row{"Limite", FLCredito}},
                  }},
            Fill(NotesTabs()),
        }),
    });
}

void TFichaClienteDlg::Carrega_Combos()
{
    lstNacionSede->SetChoices(Countries());
    lstNacion_Ent->SetChoices(Countries());
    Tipo->SetChoices(
        {.table = "TIPOS_CLIENTE", .key = "CODIGO_TIPO", .activeColumn = "TPC_ATIVO", .menuItem = "TiposdeCliente1"});
    Precario->SetChoices({.table = "PRECARIO", .key = "ID_PRECO", .text = "PRECO_DESCRICAO", .menuItem = "Prerio2"});
    FVendedor->SetChoices(
        {.table = "VENDEDORES", .key = "CODIGO_VENDEDOR", .activeColumn = "VND_ATIVO", .menuItem = "Vendedores1"});
}

TClient TFichaClienteDlg::NextClient() const
{
    std::optional<TClient> model = LoadClient(KeyToCopy());
    if (!model)
        return NewClient();
    MakeCopy(ClientKind(), *model);
    return *model;
}

bool TFichaClienteDlg::ShowRecord(int key)
{
    const std::optional<TClient> loaded = key == 0 ? NextClient() : LoadClient(key);
    if (!loaded)
        return false;
    TClient client = m_loaded = *loaded;
    m_locks = Mode() == TCardMode::Edit && !client.pseudonymised ? PrepareClientEdit(client) : TClientLocks();
    ShowParty(client);
    lstNacionSede->SetKey(client.officeCountry);
    lstNacion_Ent->SetKey(client.deliveryCountry);
    Tipo->SetKey(client.type);
    Precario->SetKey(client.priceList);
    FVendedor->SetKey(client.salesman);
    chkIVAcx->setChecked(client.cashVAT);
    ShowCreditState(client.creditState);
    for (QWidget *control :
         std::initializer_list<QWidget *>{lstNacionSede, lstNacion_Ent, Tipo, Precario, FVendedor, chkIVAcx})
        control->setEnabled(!Consulting());
    btDependencias->setEnabled(key != 0);
    if (!Consulting())
        ShowLocks();
    return true;
}

// A limit that was typed by mistake and is taken back leaves no trace: credit of 0 would refuse the next invoice.
void TFichaClienteDlg::FollowTypedLimit()
{
    const bool hasLimit = FLCredito->Value() != 0;
    if (hasLimit ? !rbSemLimite->isChecked() : !m_limitGaveCredit)
        return;
    (hasLimit ? rbConcedido : rbSemLimite)->setChecked(true);
    m_limitGaveCredit = hasLimit;
}

void TFichaClienteDlg::ShowCreditState(TCreditState state)
{
    // Only so can a group of radio buttons be left without a choice.
    m_creditStates->setExclusive(false);
    for (QAbstractButton *button : m_creditStates->buttons()) {
        button->setChecked(m_creditStates->id(button) == int(state));
        button->setEnabled(!Consulting());
    }
    m_creditStates->setExclusive(true);
    m_limitGaveCredit = false;
}

void TFichaClienteDlg::ShowLocks()
{
    const QList<QLabel *> captions = findChildren<QLabel *>();
    const auto lock = [&captions](QWidget *control, bool locked) {
        if (auto *edit = qobject_cast<QLineEdit *>(control))
            edit->setReadOnly(locked);
        else
            control->setEnabled(!locked);
        control->setToolTip(locked ? "Não pode ser alterado: o cliente já tem documentos emitidos." : "");
        for (QLabel *caption : captions)
            if (caption->buddy() == control)
                caption->setEnabled(!locked);
    };
    lock(FContribuinte, m_locks.taxNumber);
    for (QLineEdit *edit : {FNome, FMorada, FLocalidade, FCPostal})
        lock(edit, m_locks.nameAndOffice);
    lock(lstNacion, m_locks.countries);
    lock(lstNacionSede, m_locks.countries);
}

// The head office must be in the fiscal country, and goods usually go there too.
void TFichaClienteDlg::FollowFiscalCountry(int country)
{
    if (country == 0)
        return;
    if (FMorada_Ent->text().trimmed().isEmpty() && lstNacion_Ent->Key() == lstNacionSede->Key())
        lstNacion_Ent->SetKey(country);
    lstNacionSede->SetKey(country);
}

TClient TFichaClienteDlg::ReadControls()
{
    TClient client = m_loaded;
    ReadParty(client);
    client.officeCountry = lstNacionSede->Key();
    client.deliveryCountry = lstNacion_Ent->Key();
    client.type = Tipo->Key();
    client.priceList = Precario->Key();
    client.salesman = FVendedor->Key();
    client.cashVAT = chkIVAcx->isChecked();
    if (m_creditStates->checkedButton())
        client.creditState = TCreditState(m_creditStates->checkedId());
    return client;
}

int TFichaClienteDlg::SaveRecord()
{
    TClient client = ReadControls();
    TWindowAsk ask(this);
    TVerdict refusal = CheckClient(client, m_locks, ask);
    if (!refusal)
        refusal = CheckLockedIdentity(client, m_loaded);
    ShowChecked(client);
    if (refusal) {
        // A number that is wrong for the country now chosen has to be put right, documents or not.
        if (m_locks.taxNumber && NormalizeNIF(client.taxNumber, CountryCode(client.country)) != client.taxNumber
            && refusal->control == FContribuinte->objectName()) {
            m_locks.taxNumber = false;
            ShowLocks();
        }
        ShowRefusal(*refusal);
        return 0;
    }
    const int code = WriteClient(client, m_loaded);
    LogSaved(client, code);
    return code;
}

void TFichaClienteDlg::PrintRecord()
{
    const TClient &client = m_loaded;
    const auto address = [](const char *caption, const TPartyAddress &place, const TKeyCombo *country) {
        return QList<TPrintedValue>{{caption, place.street, 5},
                                    {"Localidade", place.locality, 3},
                                    {"Cód. Postal", place.postalCode, 2},
                                    {"País:", country->currentText(), 2}};
    };
    const QAbstractButton *state = m_creditStates->checkedButton();
    const QString credit = state == rbSemLimite ? "Sem limite de crédito" : state ? state->text() : QString();
    PrintParty({
        {{},
         {{{"Número:", QString::number(client.number)}, {"Nome:", client.name, 3}},
          {{"Nº Contrib.:", client.taxNumber},
           {"País:", lstNacion->currentText()},
           {"Tipo:", Tipo->currentText()},
           {"Ativo:", YesNo(client.active)}}}},
        {{},
         {address("Morada Sede:", client.office, lstNacionSede),
          address("Morada Entr.:", client.delivery, lstNacion_Ent)}},
        PrintedReach(),
        PrintedContact(),
        {{},
         {{{"Cond. de Pagam.:", COND_PAG->currentText()},
           {"Modo de Pagam.:", MODO_PAG->currentText()},
           {"Modo de Exped.:", MODO_EXP->currentText()},
           {"Vendedor:", FVendedor->currentText()}},
          {{"Preçário:", Precario->currentText()},
           {"Desconto Habitual:", DESCONTO->text()},
           {"Reg. IVA de caixa:", YesNo(client.cashVAT), 2}}}},
        {"Situação de Credito", {{{"Situação:", credit}, {"Limite:", FLCredito->text(), 3}}}},
        PrintedNotes(),
    });
}

int ShowClientCard(const TCardRequest &request, QWidget *owner)
{
    TFichaClienteDlg card(request, owner);
    card.ShowModal();
    return card.SavedKey();
}
