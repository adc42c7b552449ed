#include "masterdata/company/docposcfgdlg.h"

#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"

#include <QRadioButton>

// The order matters. BuildLayout creates the radio buttons that LoadDefaults checks, and FillLists
// selects the user that LoadDefaults reads. The combo is connected only afterwards, because
// filling it changes its index and would otherwise run ChangeUser on a half-built form.
TDocPosCfgDlg::TDocPosCfgDlg(QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Preferências de Faturação");
    BuildLayout();
    FillLists();
    LoadDefaults();
    LoadResGlyph(btOk, "save");
    LoadResGlyph(btCancel, "cancel");
    SetDefaultButton(btOk);
    SetCancelButton(btCancel);
    SetModalResult(btCancel, mrCancel);
    IgnoreInputOf(cbUtilizador);
    connect(cbUtilizador, &QComboBox::currentIndexChanged, this, &TDocPosCfgDlg::ChangeUser);
    connect(btOk, &QPushButton::clicked, this, &TDocPosCfgDlg::Save);
}

// Each button's id is the number of items already in the row, so the captions get 0, 1, 2 and 3.
// LoadDefaults and Save cast between these ids and TReferenceKind, so the captions must keep the
// order of the enum's values.
LayoutItem TDocPosCfgDlg::ReferenceKinds(QButtonGroup *group)
{
    LayoutItem row = Row{};
    for (const char *caption : {"Interna", "Fornecedor", "Cód.Barras", "Lote"}) {
        auto *button = new QRadioButton(caption, this);
        group->addButton(button, int(row.items.size()));
        row.items.emplace_back(button);
    }
    // Disabled for the mouse and keyboard only: LoadDefaults can still check it when that kind is
    // stored, and Save then writes it back unchanged. Once the user picks another kind, it cannot
    // be chosen again by hand.
    group->button(int(TReferenceKind::Batch))->setEnabled(false);
    return row;
}

// ReferenceKinds is called inside this expression and adds new buttons to its group each time.
// Running this twice would leave two sets of buttons with the same ids.
void TDocPosCfgDlg::BuildLayout()
{
    SetLayout(Column{
        Row{"Utilizador", Fill(cbUtilizador), Stretch},
        Row{
            Fill(Group{"Clientes", "Referência dos artigos", ReferenceKinds(Refer),
                       Fields{
                           {"Preçário a aplicar", Precario},
                           {"Vendedor", FVendedor},
                           {"Cond. de pagamento", COND_PAG},
                           {"Modo de pagamento", MODO_PAG},
                           {"Modo de expedição", MODO_EXP},
                           {"Código Projeto", CodProj},
                       }}),
            Fill(Group{"Fornecedores", "Referência dos artigos", ReferenceKinds(Refer_For),
                       Fields{
                           {"Atual. Preço Venda", Precario_For},
                           {"Cond. de pagamento", COND_PAG_For},
                           {"Modo de expedição", MODO_EXP_For},
                           {"Código Projeto", CodProj_For},
                       },
                       "\"Atual. Preço Venda\" não tem efeito:\numa compra não altera preços de venda.", chkNMovStock,
                       chkPrecoCusto}),
        },
        Group{"Geral", chkImportExtra},
        Row{"A tecla Delete limpa uma escolha.", Stretch, btOk, btCancel},
    });
}

void TDocPosCfgDlg::FillLists()
{
    // It comes first, so index 0 always exists and the users from the query start at 1.
    cbUtilizador->addItem("<Todos>", AllUsers);
    ForEachRow(
        "SELECT CODIGO_UTILIZADOR, NOME FROM USERS"
        " WHERE ID_EMPRESA IN (-1, :COMPANY) OR SUPERVISIONA = 'S' ORDER BY NOME",
        {{"COMPANY", CurrentCompanyId()}},
        [this](const TRow &user) { cbUtilizador->addItem(user.Text("NOME"), user.Int("CODIGO_UTILIZADOR")); });
    cbUtilizador->setCurrentIndex(std::max(0, cbUtilizador->findData(CurrentUserCode())));

    TChoices priceLists{.table = "PRECARIO", .key = "ID_PRECO", .text = "PRECO_DESCRICAO"};
    Precario->SetChoices(priceLists);
    // Added only after the sales list has had its choices, since these two keys belong to the
    // purchase preferences.
    priceLists.leading = {{"<Nenhum>", TPurchasePreferences::NoPriceList},
                          {"<Todos>", TPurchasePreferences::AllPriceLists}};
    Precario_For->SetChoices(priceLists);
    FVendedor->SetChoices({.table = "VENDEDORES", .key = "CODIGO_VENDEDOR", .activeColumn = "VND_ATIVO"});
    MODO_PAG->SetChoices({.table = "MODOPAG", .key = "CODIGO_MODO_PAG", .activeColumn = "MDP_ATIVO"});
    for (TKeyCombo *terms : {COND_PAG, COND_PAG_For})
        terms->SetChoices({.table = "COND_PAG", .key = "CODIGO_COND_PAG", .activeColumn = "CNDP_ATIVO"});
    for (TKeyCombo *modes : {MODO_EXP, MODO_EXP_For})
        modes->SetChoices({.table = "MODOEXP", .key = "CODIGO_MODO_EXP", .activeColumn = "MDE_ATIVO"});
}

// A project is not chosen here. One that is stored is shown, and stays.
static void ShowProject(QLineEdit *code, int project)
{
    // Without a matching row the text is empty and the field is hidden. The field shows the code,
    // not the id, so Save does not read it but takes the project from m_loaded.
    code->setText(ReadValue("SELECT PRJ_CODIGO FROM PROJECTOS WHERE PRJ_ID = :ID", {{"ID", project}}).toString());
    code->setEnabled(false);
    code->setVisible(!code->text().isEmpty());
}

// The combo already shows the new user here, while m_user still holds the previous one. The
// question is asked only when there are changes; going ahead drops them by loading the new user's
// set.
void TDocPosCfgDlg::ChangeUser()
{
    if (!IsModified() || TWindowAsk(this).Confirm("Mudar de utilizador sem guardar as alterações?", TAsk::Preset::No)) {
        LoadDefaults();
        return;
    }
    // Going back to the previous user changes the index again. Unblocked, that would call this
    // method a second time and repeat the question.
    const QSignalBlocker quiet(cbUtilizador);
    cbUtilizador->setCurrentIndex(cbUtilizador->findData(m_user));
}

void TDocPosCfgDlg::LoadDefaults()
{
    m_user = cbUtilizador->currentData().toInt();
    m_loaded = ReadPreferences(m_user);
    chkImportExtra->setChecked(m_loaded.importExtra);

    const TSalesPreferences &sales = m_loaded.sales;
    // button() returns null for an id outside the group, so the stored kind has to be one of the
    // four.
    Refer->button(int(sales.reference))->setChecked(true);
    ShowProject(CodProj, sales.project);
    Precario->SetKey(sales.priceList);
    FVendedor->SetKey(sales.seller);
    COND_PAG->SetKey(sales.paymentTerm);
    MODO_PAG->SetKey(sales.paymentMode);
    MODO_EXP->SetKey(sales.shippingMode);

    const TPurchasePreferences &purchases = m_loaded.purchases;
    Refer_For->button(int(purchases.reference))->setChecked(true);
    ShowProject(CodProj_For, purchases.project);
    Precario_For->SetKey(purchases.updatedPriceList);
    chkNMovStock->setChecked(purchases.movesNoStock);
    COND_PAG_For->SetKey(purchases.paymentTerm);
    chkPrecoCusto->setChecked(purchases.costPrice);
    MODO_EXP_For->SetKey(purchases.shippingMode);
    // Comes after the controls are filled, so that the loaded values are the state later changes
    // are measured against.
    MarkSaved();
}

// Whose sales go on as before.
QString TDocPosCfgDlg::Others() const
{
    if (m_user != AllUsers)
        return cbUtilizador->count() <= 2
                   ? QString()
                   : "\r\rVale só para este utilizador. Para os outros, escolha \"<Todos>\", repita lá as alterações e"
                     " guarde.";
    QStringList names;
    // The inner join leaves out preference rows whose code matches no user, so only real names are
    // listed.
    for (const TRow &user : ReadRows("SELECT U.NOME FROM PREF_FACT P"
                                     " JOIN USERS U ON U.CODIGO_UTILIZADOR = P.CODIGO_UTILIZADOR"
                                     " WHERE P.ID_EMPRESA = :EMPRESA ORDER BY U.NOME",
                                     {{"EMPRESA", CurrentCompanyId()}}))
        names << user.Text("NOME");
    return names.isEmpty() ? QString()
                           : "\r\rTêm preferências próprias, que contam primeiro: " + names.join(", ") + '.';
}

// Writes the whole set, not just what changed. m_loaded is not refreshed afterwards, which does no
// harm because only its projects are used here and they stay as they were read.
void TDocPosCfgDlg::Save()
{
    const TInvoicingPreferences preferences{.sales = {.reference = TReferenceKind(Refer->checkedId()),
                                                      .project = m_loaded.sales.project,
                                                      .priceList = Precario->Key(),
                                                      .seller = FVendedor->Key(),
                                                      .paymentTerm = COND_PAG->Key(),
                                                      .paymentMode = MODO_PAG->Key(),
                                                      .shippingMode = MODO_EXP->Key()},
                                            .purchases = {.reference = TReferenceKind(Refer_For->checkedId()),
                                                          .project = m_loaded.purchases.project,
                                                          .updatedPriceList = Precario_For->Key(),
                                                          .movesNoStock = chkNMovStock->isChecked(),
                                                          .paymentTerm = COND_PAG_For->Key(),
                                                          .costPrice = chkPrecoCusto->isChecked(),
                                                          .shippingMode = MODO_EXP_For->Key()},
                                            .importExtra = chkImportExtra->isChecked()};
    try {
        WritePreferences(m_user, preferences);
    } catch (const EDatabaseError &error) {
        // Returning before MarkSaved keeps the entries on screen and still counted as unsaved, so
        // the user can try again.
        ShowGrlMessage("Erro ao guardar as preferências.\r" + error.Text(), GrlKind::Error);
        return;
    }
    MarkSaved();
    ShowGrlMessage("Configuração guardada." + Others(), GrlKind::Information);
}
