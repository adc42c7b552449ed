/*
 * Moves articles between a list of candidates and a sheet of members, and corrects single prices
 * in the sheet. The two price list combos, the discount and the filter are the only state: Sheet()
 * reads the combos afresh for each query and each change, and the work on the data is left to the
 * functions of pricesheet.h. After a change the grids are queried again instead of being patched,
 * so they show what the database holds.
 */
#include "purchases/campaigns/saldosdlg.h"

#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "masterdata/articles/article.h"
#include "masterdata/tables/listrecords.h"
#include "platform/forms/keys.h"
#include "platform/forms/waitcursor.h"
#include "platform/text/mask.h"
#include "platform/text/typed.h"

static const char *const Unmarked = " AND A.ARTIGO_SALDO = 'N' AND A.ARTIGO_CAMPANHA = 'N'";

// The company's articles that meet the condition, with their prices in one list.
static QString ArticlesSQL(const QString &price, const QString &condition)
{
    // The condition is appended after a WHERE, so it must begin with " AND" or be empty. The left
    // join keeps articles without a price in the list; callers that don't want them add a
    // condition on P.
    return "SELECT A.REFERENCIA, A.DESCRICAO_ABREVIADA, " + price + " AS PRECO, A.ID_ARTIGO FROM ARTIGOS A"
           + " LEFT JOIN PRECARIOS P ON P.CODIGO_PRECO = A.ID_ARTIGO AND P.CODIGO_PRECARIO = :PRECARIO"
           + " WHERE A.ID_EMPRESA = :EMPRESA" + condition + " ORDER BY A.ID_EMPRESA, A.REFERENCIA";
}

static QList<TRowsColumn> ArticleColumns(const TKeyCombo &list)
{
    // Only a real price list, whose key is above 0, gets the currency symbol here. The cost entry
    // has it in its text already, and key 0 means that no list is chosen.
    const QString caption = list.currentText() + (list.Key() > 0 ? ' ' + Company().symbol1 : QString());
    return {{"REFERENCIA", "Referência", 11},
            {.field = "DESCRICAO_ABREVIADA", .caption = "Descrição", .stretch = true},
            {"PRECO", caption, 10, Company().maskPr, false, list.Key() == 0}};
}

TSaldosDlg::TSaldosDlg(TSheetKind kind, QWidget *owner) : TGrlForm(owner), m_kind(kind)
{
    setWindowTitle(kind == TSheetKind::Clearance ? "Ficha de Saldos" : "Ficha de Campanhas");
    BuildLayout();
    SetUpControls();
    // The combos must be filled before the signals are connected and before the first queries,
    // which read their keys.
    Carrega_Listas();
    ConnectControls();
    // Run once by hand, since no signal has come yet: it hides the filter controls that don't
    // apply and fills the left grid.
    PESQUISAClick();
    Carrega_Ficha();
    resize(1000, 620);
}

void TSaldosDlg::BuildLayout()
{
    SetLayout(Column{
        Fill(Row{
            Fill(Column{
                Fields{{"Preço Base", PRECARIO}, {"Filtro", Row{PESQUISA, Fill(FILTRO), Fill(FAMILIA), Fill(lstForn)}}},
                Fill(DBGrid1),
            }),
            Column{Stretch, btAdicionar, btRetirar, Stretch},
            Fill(Column{
                Fields{{"Desconto", DESCONTO}, {"Preço com o desconto / lucro", PRECARIOS}},
                Fill(DBGrid2),
            }),
        }),
        Row{"Até \"Remover\", cada venda propõe o preço a todos os clientes. No preçário, fica.", Stretch, btFechar},
    });
}

void TSaldosDlg::SetUpControls()
{
    // The order has to match the Filter enum, because the index of the entry is compared with its
    // values.
    PESQUISA->addItems({"<Sem Filtro>", "Referência", "Descrição", "Família", "Fornecedor"});
    FILTRO->setMaxLength(TArticle::ReferenceSize);
    DESCONTO->SetMask("0.0#%");
    DESCONTO->SetWholeDigits(4);
    DESCONTO->SetValue(0);
    DESCONTO->setToolTip("Um valor negativo aumenta o preço.");
    DBGrid1->SetMultiSelect(true);
    DBGrid1->SetEmptyText("Nenhum artigo disponível.");
    DBGrid2->SetMultiSelect(true);
    DBGrid2->setToolTip("Enter ou duplo clique corrige o preço.");
    btAdicionar->setToolTip("Adicionar Artigos Selecionados");
    btRetirar->setToolTip("Remover Artigos Selecionados");
    LoadResGlyph(btAdicionar, "next");
    LoadResGlyph(btRetirar, "previous");
    LoadResGlyph(btFechar, "exit");
    SetModalResult(btFechar, mrOk);
}

void TSaldosDlg::Carrega_Listas()
{
    TChoices priceLists{.table = "PRECARIO", .key = "ID_PRECO", .text = "PRECO_DESCRICAO"};
    PRECARIOS->SetChoices(priceLists);
    // Added after PRECARIOS has got its choices, so cost can be picked as the origin but not as
    // the destination.
    priceLists.leading = {{"Preço Custo " + Company().symbol1, TPriceSheet::CostPrice}};
    PRECARIO->SetChoices(priceLists);
    FAMILIA->SetChoices({.table = "FAMILIAS", .key = "CODIGO_FAMILIA", .activeColumn = "FAM_ATIVO"});
    lstForn->SetChoices(
        {.table = "FORNECEDORES", .key = "CODIGO_FORNECEDOR", .text = "NOME", .activeColumn = "FORN_ATIVO"});
}

void TSaldosDlg::ConnectControls()
{
    connect(PRECARIO, &TKeyCombo::KeyChosen, this, &TSaldosDlg::Reload);
    connect(PRECARIOS, &TKeyCombo::KeyChosen, this, &TSaldosDlg::Carrega_Ficha);
    connect(PESQUISA, &QComboBox::activated, this, &TSaldosDlg::PESQUISAClick);
    // What is added is what the list shows.
    connect(FILTRO, &QLineEdit::textEdited, this, &TSaldosDlg::Carrega_Artigos);
    connect(FAMILIA, &TKeyCombo::KeyChosen, this, &TSaldosDlg::Carrega_Artigos);
    connect(lstForn, &TKeyCombo::KeyChosen, this, &TSaldosDlg::Carrega_Artigos);
    connect(btAdicionar, &QPushButton::clicked, this, &TSaldosDlg::Add);
    connect(btRetirar, &QPushButton::clicked, this, &TSaldosDlg::Remove);
    connect(DBGrid2, &TRowsGrid::doubleClicked, this, &TSaldosDlg::CorrectPrice);
    FILTRO->installEventFilter(this);
    DBGrid2->installEventFilter(this);
}

// Installed on FILTRO and DBGrid2 only, so an object that isn't FILTRO is the members grid.
// Returning true keeps Enter from going on to the control or the dialog.
bool TSaldosDlg::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() != QEvent::KeyPress || !IsEnter(static_cast<QKeyEvent *>(event)))
        return TGrlForm::eventFilter(object, event);
    object == FILTRO ? Carrega_Artigos() : CorrectPrice();
    return true;
}

void TSaldosDlg::PESQUISAClick()
{
    const int filter = PESQUISA->currentIndex();
    // All three criteria are emptied before one of them is shown. Otherwise a family chosen
    // earlier would go on filtering unseen, as FilterCondition looks at the keys and not at what
    // is visible. Clearing the text from code doesn't emit textEdited, so it starts no query of
    // its own.
    FILTRO->clear();
    FAMILIA->SetKey(0);
    lstForn->SetKey(0);
    FILTRO->setVisible(filter == ByReference || filter == ByDescription);
    FAMILIA->setVisible(filter == ByFamily);
    lstForn->setVisible(filter == BySupplier);
    Carrega_Artigos();
}

QString TSaldosDlg::FilterCondition(QVariantMap &params) const
{
    // Both keys are put in whichever condition is returned, and the family is tested before the
    // supplier. At most one is set, because PESQUISAClick resets them at each change of filter.
    params.insert({{"FAMILIA", FAMILIA->Key()}, {"FORNECEDOR", lstForn->Key()}});
    if (FAMILIA->Key() != 0)
        return " AND A.CODIGO_FAMILIA = :FAMILIA";
    if (lstForn->Key() != 0)
        return " AND A.CODIGO_FORNECEDOR = :FORNECEDOR";
    // Without a filter this is reached as well, with FILTRO emptied by PESQUISAClick and the
    // description as the column.
    return BeginsWith(PESQUISA->currentIndex() == ByReference ? "A.REFERENCIA" : "A.DESCRICAO_ABREVIADA",
                      FILTRO->text(), params);
}

void TSaldosDlg::Carrega_Artigos()
{
    const TWaitCursor wait;
    const TPriceSheet sheet = Sheet();
    TParams params{{"EMPRESA", CurrentCompanyId()}, {"PRECARIO", sheet.origin}, {"NA_VENDA", TComposite::AtSale}};
    // Leaves out the composites of type AtSale and whatever is ordered after it.
    QString condition = " AND A.TIPO_COMPOSTO < :NA_VENDA" + FilterCondition(params);
    // An article can be in one sheet at a time, so members of either kind are no candidates. When
    // prices come from cost nothing is marked, and marked articles are listed too.
    if (sheet.MarksArticles())
        condition += Unmarked;
    // An article without a row in the origin list has null here, and the comparison drops it. Cost
    // as the origin needs no such row.
    if (sheet.origin > 0)
        condition += " AND P.ID_PRECO + 0 > 0";
    DBGrid1->SetColumns("ID_ARTIGO", ArticleColumns(*PRECARIO));
    DBGrid1->Show(ArticlesSQL(sheet.MarksArticles() ? "P.PRECO_MOEDA1" : "A.ULTIMO_PRECO_CUSTO1", condition), params);
    btAdicionar->setEnabled(DBGrid1->Key() != 0);
}

void TSaldosDlg::Carrega_Ficha()
{
    const TWaitCursor wait;
    const TPriceSheet sheet = Sheet();
    // Without a destination the condition asks for key 0, which stands for no article, and the
    // grid stays empty. A marking sheet lists the articles that carry its mark and name this price
    // list; with cost as the origin there are no marks to go by, so whatever has a price in the
    // list is shown.
    const QString members = sheet.target == 0 ? " AND A.ID_ARTIGO = 0"
                            : sheet.MarksArticles()
                                ? " AND A." + sheet.MarkColumn() + " = 'S' AND A." + sheet.ListColumn() + " = :PRECARIO"
                                : " AND P.ID_PRECO + 0 > 0";
    DBGrid2->SetEmptyText(sheet.target == 0 ? "Escolha o preçário de destino."
                                            : "Esta ficha ainda não tem artigos neste preçário.");
    DBGrid2->SetColumns("ID_ARTIGO", ArticleColumns(*PRECARIOS));
    DBGrid2->Show(ArticlesSQL("P.PRECO_MOEDA1", members),
                  TParams{{"EMPRESA", CurrentCompanyId()}, {"PRECARIO", sheet.target}}, DBGrid2->Key());
    // With cost as the origin RemoveFromSheet would do nothing, so the button is off.
    btRetirar->setEnabled(sheet.MarksArticles() && DBGrid2->Key() != 0);
}

// Whoever works down the candidates keeps his place among them.
void TSaldosDlg::Reload()
{
    // The row number is kept and not the key, since an article just added is no longer among the
    // candidates. The maximum guards against a negative row.
    const int place = DBGrid1->Rows->Row();
    Carrega_Artigos();
    Carrega_Ficha();
    DBGrid1->Rows->MoveBy(std::max(0, place));
}

// In these cases the target holds, or is likely to hold, the normal prices, which nothing brings back.
bool TSaldosDlg::ConfirmReplacing()
{
    const TPriceSheet sheet = Sheet();
    // No question is asked without a destination, because AddToSheet refuses that itself with a
    // message. Otherwise it is asked in three cases: origin and destination are the same list, the
    // origin is cost, or the destination is a list that clients pay by.
    if (sheet.target == 0 || (sheet.origin != sheet.target && sheet.MarksArticles() && !IsPaidByClients(sheet.target)))
        return true;
    const QString fromCost =
        QString(" por preços calculados do custo") + (Company().pricesIncludeVAT ? ", que não tem IVA" : "");
    return TWindowAsk(this).Confirm(
        QString("Os preços destes artigos em \"%1\" vão ser substituídos%2, e os atuais não se podem repor.\r\r"
                "Para os conservar, crie outro preçário (menu \"Tabelas\") e escolha-o como destino.\r\rContinuar?")
            .arg(PRECARIOS->currentText(), sheet.MarksArticles() ? QString() : fromCost),
        TAsk::Preset::No);
}

void TSaldosDlg::Add()
{
    // The typed values are accepted first, so an invalid discount stops everything before the
    // question about replacing prices appears.
    if (!AcceptValues() || !ConfirmReplacing())
        return;
    // A refusal without text is a cancel. It falls through to Reload, because groups finished
    // before the cancel have already changed their articles.
    if (const TVerdict refusal = AddToSheet(Sheet(), DBGrid1->MarkedKeys(), DESCONTO->Value());
        refusal && !refusal->text.isEmpty()) {
        ShowRefusal(*refusal);
        return;
    }
    Reload();
}

void TSaldosDlg::Remove()
{
    if (const TVerdict refusal = RemoveFromSheet(Sheet(), DBGrid2->MarkedKeys()))
        ShowRefusal(*refusal);
    Reload();
}

void TSaldosDlg::CorrectPrice()
{
    if (DBGrid2->Key() == 0)
        return;
    // Four decimals at most, the same number to which CorrectSheetPrice rounds.
    QString typed = FormatMask("0.####", DBGrid2->Rows->Value("PRECO").toDouble());
    // A refused entry is offered again as it was typed. The loop ends with a price that was
    // accepted, with a cancel or with an empty entry.
    while (GrlInputBox("Introduza o Preço a Corrigir.", typed, {.caption = "Correção de preço final", .owner = this})
               == mrOk
           && !typed.trimmed().isEmpty()) {
        const auto price = ReadNumber(typed);
        const TVerdict refusal = price ? CorrectSheetPrice(Sheet(), DBGrid2->Key(), *price)
                                       : TRefusal{"O preço tem de ser um número, como 12,50."};
        if (!refusal)
            break;
        ShowRefusal(*refusal);
    }
    Carrega_Ficha();
}
