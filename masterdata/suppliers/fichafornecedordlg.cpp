/*
 * Shows one supplier on a card, lets the user edit it, and saves or prints it. The base card
 * supplies the fields and handling common to parties; the code here adds the supplier type and the
 * layout. ShowRecord fills m_loaded, which SaveRecord then uses both as the starting point of the
 * changed supplier and as the old state to compare with, and from which PrintRecord takes its
 * values.
 */
#include "masterdata/suppliers/fichafornecedordlg.h"

TFichaFornecedorDlg::TFichaFornecedorDlg(const TCardRequest &request, QWidget *owner)
    : TPartyCard(SupplierKind(), request, owner)
{
    // A type may be typed freely; NoInsert keeps the typed text from being added to the list by
    // the combo box itself.
    Tipo->setEditable(true);
    Tipo->setInsertPolicy(QComboBox::NoInsert);
    Tipo->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    BuildLayout();
    // Called here and not in the base constructor, where virtual calls would not yet reach the
    // overrides of this class.
    Start();
}

void TFichaFornecedorDlg::BuildLayout()
{
    // Both address tabs are built by this one function, so office and delivery keep the same
    // arrangement.
    const auto address = [](const char *caption, QWidget *street, QWidget *map, QWidget *locality,
                            QWidget *postalCode) {
        return Fields{
            {caption, Row{Fill(street), map}},
            {"Localidade", Row{Fill(locality, 2), "Código Postal", Fill(postalCode)}},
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
                          Tab{"&Sede", address("Morada Sede", FMorada, btMapa, FLocalidade, FCPostal)},
                          Tab{"Local de &Entrega / Descarga",
                              address("Morada Local", FMorada_Ent, btMapa_Ent, FLocalidade_Ent, FCPostal_Ent)},
                      }}),
            Column{btContactos, btAnexos},
        },
        ReachFields(),
        ContactGroup(),
        Grid{
            {"Cond. de pagam.", Fill(COND_PAG), "Modo de pagam.", Fill(MODO_PAG), "Modo de exped.", Fill(MODO_EXP)},
            {"Limite de crédito", FLCredito, "Desconto habitual", DESCONTO},
            {"Banco", FBancos, "IBAN/NIB", Span(3, FNIB)},
        },
        Fill(NotesTabs()),
    });
}

TSupplier TFichaFornecedorDlg::NextSupplier() const
{
    // Falls back to a new supplier when there is no record to copy or it cannot be loaded.
    std::optional<TSupplier> model = LoadSupplier(KeyToCopy());
    if (!model)
        return NewSupplier();
    MakeCopy(SupplierKind(), *model);
    return *model;
}

bool TFichaFornecedorDlg::ShowRecord(int key)
{
    // Key 0 stands for a supplier not stored yet. When a stored one cannot be loaded, m_loaded and
    // the fields keep what they had.
    const std::optional<TSupplier> loaded = key == 0 ? NextSupplier() : LoadSupplier(key);
    if (!loaded)
        return false;
    m_loaded = *loaded;
    ShowParty(m_loaded);
    Tipo->clear();
    if (!Consulting())
        Tipo->addItems(SupplierTypesInUse());
    // Filling an empty combo box selects its first item. The selection is cleared before the text
    // is set, so that the supplier's own type shows, even one that is not in the list.
    Tipo->setCurrentIndex(-1);
    Tipo->setEditText(m_loaded.type);
    Tipo->setEnabled(!Consulting());
    return true;
}

int TFichaFornecedorDlg::SaveRecord()
{
    // Starting from the loaded record keeps the values that have no field on the card. m_loaded
    // itself must stay unchanged until WriteSupplier has compared the two.
    TSupplier supplier = m_loaded;
    ReadParty(supplier);
    // Trimmed only when edited: a stored type "Obras " that nobody touched keeps its space and
    // does not count as a change.
    if (Tipo->currentText() != supplier.type)
        supplier.type = Tipo->currentText().trimmed();
    TWindowAsk ask(this);
    const TVerdict refusal = CheckSupplier(supplier, ask);
    // Comes before the refusal is looked at, because CheckSupplier may have completed or changed
    // values even when it refuses in the end.
    ShowChecked(supplier);
    if (refusal) {
        ShowRefusal(*refusal);
        return 0;
    }
    const int code = WriteSupplier(supplier, m_loaded);
    LogSaved(supplier, code);
    return code;
}

void TFichaFornecedorDlg::PrintRecord()
{
    // Number, name, type and addresses come from the loaded record. Country, payment and shipping
    // terms are read from the fields, which show their wording.
    const TSupplier &supplier = m_loaded;
    const auto address = [](const char *caption, const TPartyAddress &place) {
        return QList<TPrintedValue>{
            {caption, place.street, 2}, {"Localidade", place.locality}, {"Cód. Postal", place.postalCode}};
    };
    PrintParty({
        {{},
         {{{"Número:", QString::number(supplier.number)}, {"Nome:", supplier.name, 3}},
          {{"Nº Contrib.:", supplier.taxNumber},
           {"País:", lstNacion->currentText()},
           {"Tipo:", supplier.type},
           {"Ativo:", YesNo(supplier.active)}}}},
        {{}, {address("Morada Sede:", supplier.office), address("Morada Local:", supplier.delivery)}},
        PrintedReach(),
        PrintedContact(),
        {{},
         {{{"Cond. de Pagam.:", COND_PAG->currentText()},
           {"Modo de Pagam.:", MODO_PAG->currentText()},
           {"Modo de Exped.:", MODO_EXP->currentText(), 2}},
          {{"Limite de Crédito:", FLCredito->text()}, {"Desconto Habitual:", DESCONTO->text(), 3}}}},
        PrintedNotes(),
    });
}

int ShowSupplierCard(const TCardRequest &request, QWidget *owner)
{
    TFichaFornecedorDlg card(request, owner);
    card.ShowModal();
    return card.SavedKey();
}
