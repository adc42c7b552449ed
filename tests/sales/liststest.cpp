/*
 * Opens the project and serial number lists and compares the rows they show with a line of text. A
 * test first writes projects, purchases and units straight into their tables or issues sales
 * documents, then queues what is to be done in each window, and only then calls the function that
 * opens the list. The queue must be filled first, because the windows are answered while that call
 * runs. Expected rows and edits name keys outright, which relies on keys counting up from 1 in
 * each test.
 */
#include "sales/lists/projects.h"
#include "sales/lists/seriallists.h"
#include "screens/list/grlconsulta.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"
#include "tests/sales/business.h"
#include "tests/support/picture.h"

#include <QPushButton>
#include <QTest>

using namespace ClientType;

namespace {

class SalesLists : public BusinessTest
{
protected:
    // The window with this title is worked in and closed.
    void InList(const QString &title, const std::function<void(TGrlEdicao &)> &work)
    {
        // The title has to be that of a TGrlEdicao, since the result of the cast is used at once.
        // The work is captured by value because it runs when the window appears, after InList has
        // returned.
        answers.Expect(title, [work](QWidget *window) {
            work(*qobject_cast<TGrlEdicao *>(window));
            window->close();
        });
    }
    void InListAfterConditions(const QString &title, const std::function<void(TGrlEdicao &)> &work)
    {
        answers.Expect("[Consulta]");
        InList(title, work);
    }
    // "a b; c d".
    static std::string Rows(TGrlEdicao &list, const QStringList &fields)
    {
        // Walks the list's own cursor and puts it back on the first row, so the list can be worked
        // in afterwards. Numbers are cut to 10 significant digits, which makes 12.3 read as "12.3"
        // without its binary remainder. An empty value still gets its separator, hence expected
        // rows that end in a space.
        QStringList rows;
        TListRows &data = *list.QueryEdicao;
        for (data.First(); !data.Eof(); data.Next()) {
            QStringList values;
            for (const QString &field : fields) {
                const QVariant value = data.Value(field);
                values << (value.typeId() == QMetaType::Double ? QString::number(value.toDouble(), 'g', 10)
                                                               : value.toString().trimmed());
            }
            rows << values.join(' ');
        }
        data.First();
        return rows.join("; ").toStdString();
    }
    void ExpectRows(const QString &title, const QStringList &fields, const std::string &rows)
    {
        InList(title, [=](TGrlEdicao &list) { EXPECT_EQ(Rows(list, fields), rows); });
    }

    static int AddProject(const QString &code, const TParams &more = {})
    {
        TParams columns{{"PRJ_ID_EMPRESA", 1}, {"PRJ_CODIGO", code}};
        columns.Add(more);
        return InsertRow("PROJECTOS", columns, "PRJ_ID");
    }
    static int AddPurchase(int supplier, const TParams &more)
    {
        TParams columns{{"ID_EMPRESA", 1},
                        {"CODIGO_TIPO", SupplierType::Invoice},
                        {"NUMERO", 2026000001},
                        {"CODIGO_FORNECEDOR", supplier},
                        {"DATA_EMISSAO", QDate(2026, 3, 1)}};
        columns.Add(more);
        return InsertRow("DOC_CAB_FORN", columns, "CODIGO_DOCUMENTO");
    }
    static void AddUnit(int article, const QString &serial, int purchase = 0)
    {
        // The purchase is written as document and as line alike; 0 leaves the unit without one.
        // The unit starts as available.
        InsertRow("NUM_SERIE", {{"NS_ID_EMPRESA", 1},
                                {"NS_ID_ARTIGO", article},
                                {"NS_NUM_SERIE", serial},
                                {"NS_DISPONIVEL", "S"},
                                {"NS_DOC_ENT_FOR", purchase},
                                {"NS_DOC_ENT_LIN", purchase}});
    }
    int Pass(TClientType type, int client, int article, const QString &serial)
    {
        ask.Expect("Números de série", serial);
        return Issue(type, client, {{article}});
    }
};

}  // namespace

TEST_F(SalesLists, AProjectIsMadeEditedAndKeptWhileInUse)
{
    AddProject("VELHO", {{"PRJ_ATIVO", "N"}});
    // The inactive VELHO took key 1 and USADO gets 2, so an expected list that starts at 2 shows
    // that inactive projects are left out. The purchase below puts USADO in use, and its deletion
    // is refused even after "Sim".
    const int used = AddProject("USADO", {{"PRJ_DATA_INI", QDate(2026, 1, 1)}});
    AddPurchase(supplier, {{"PRJ_ID", used}});
    InList("Projetos", [this](TGrlEdicao &list) {
        answers.Expect("Confirma Eliminar", "Sim");
        answers.Expect("Em uso");
        list.btEliminar->click();
        // The card opens with the focus in the code field, so the text goes to the focused widget.
        // Clicking the default button does what Enter would.
        answers.Expect("Código", [](QWidget *card) {
            card->focusWidget()->setProperty("text", " AB-1 ");
            SavePicture(card, "projeto");
            for (QPushButton *button : card->findChildren<QPushButton *>()) {
                if (button->isDefault())
                    button->click();
            }
        });
        list.btNovo->click();
        list.btRelerClick();
        EXPECT_EQ(Rows(list, {"PRJ_ID", "PRJ_CODIGO", "DESCRICAO", "PRJ_NEW_USER_ID"}),
                  "2 USADO Em aberto ; 3 AB-1 Em aberto 1");
        SavePicture(&list, "projetos");
    });
    ShowProjectos(nullptr);

    // The list opens on its first row, USADO, and "Selec." returns the key of that row. Closing
    // without a choice returns 0.
    answers.Expect("Projetos", "Selec.");
    EXPECT_EQ(PickProject(nullptr), used);
    answers.Expect("Projetos", "Fechar");
    EXPECT_EQ(PickProject(nullptr), 0);
}

TEST_F(SalesLists, AProjectAddsSalesAndTakesPurchasesOff)
{
    const int project = AddProject("OBRA");
    const auto issue = [&](TClientType type, int party, int quantity) {
        TSale sale = Draft(type, party, {{hammer, double(quantity)}});
        sale.doc.project = project;
        return Issue(sale);
    };
    // Ten hammers at 10 plus 23% VAT make 123, and with 40 settled 83 remain due. The next
    // invoice, of 61.5, is put in state 6 and must not be listed, nor must the one issued without
    // a project.
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", issue(Invoice, garage, 10)}}, {{"VALOR_LIQUIDADO1", 40}});
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", issue(Invoice, garage, 5)}}, {{"CODIGO_ESTADO", 6}});
    issue(CreditNote, garage, 1);
    issue(Quote, garage, 2);
    Issue(Invoice, garage, {{hammer}});
    issue(Order, garage, 10);
    AddPurchase(supplier, {{"PRJ_ID", project}, {"VALOR_TOTAL1", 50}, {"VALOR_IVA1", 10}});

    InList("Projetos", [this](TGrlEdicao &projects) {
        // The inner window is queued from within the outer one, just before the click that opens
        // it.
        InList("Projeto: OBRA", [](TGrlEdicao &list) {
            EXPECT_EQ(Rows(list, {"TPMOV", "TOTDOC1", "VALDOC1", "VALSIVA1", "VALDIV1"}),
                      "Clientes 123 0 0 0; Clientes 123 123 100 83; Clientes 12.3 -12.3 -10 -12.3; Clientes 24.6 0 0 0;"
                      " Fornec. 50 -50 -40 -50");
            // 123 of the invoice less 12.3 of the credit note and 50 of the purchase. The quote
            // and the order are listed but count as 0. The heading leaves VAT out: 100 - 10 sold,
            // 50 - 10 bought.
            EXPECT_NEAR(list.Totals({9})[0].toDouble(), 60.7, 1e-9);
            EXPECT_TRUE(list.lb2Cab->text().contains("vendas 90,00 €, compras 40,00"))
                << list.lb2Cab->text().toStdString();
            SavePicture(&list, "projeto-documentos");
        });
        projects.btReDef1->click();
    });
    PickProject(nullptr);
}

TEST_F(SalesLists, AUnitIsBoughtSoldReturnedAndSoldAgain)
{
    const int drill = AddArticle("BERBEQUIM", "Berbequim", 50, Normal, {{"NUMS_SERIE", true}});
    const int purchase = AddPurchase(supplier, {});
    AddUnit(drill, "A1", purchase);
    // No purchase has this code, so B2 appears in the full history with an empty document type.
    AddUnit(drill, "B2", purchase + 1);
    Pass(Invoice, bakery, drill, "A1");
    const int note = Pass(CreditNote, bakery, drill, "A1");
    Pass(Invoice, garage, drill, "A1");

    ExpectRows("A1 - Ref.: BERBEQUIM", {"TPMOV", "NUMDOC", "NOMEENT"},
               "Entrada Fornec. 2026000001 Armazéns do Norte; Saída Cliente 2601000001 Padaria Central;"
               " Entrada Cliente 2601000001 Padaria Central; Saída Cliente 2601000002 Oficina do Largo");
    ShowSerialHistory(drill, "A1", nullptr);

    InListAfterConditions("Histórico", [](TGrlEdicao &list) {
        EXPECT_EQ(Rows(list, {"NS_NUM_SERIE", "TPDOC"}), "A1 Fatura; A1 Fatura; A1 Nota de Crédito; A1 Fatura; B2 ");
        SavePicture(&list, "series-historico");
    });
    ShowSerialHistories(nullptr);

    // The credit note brought A1 in under NUM1 and the second invoice took it out under NUM3. For
    // the purchase below, the number of entry stands in NUM2 instead.
    ExpectRows("Nota", {"NS_NUM_SERIE", "NUM1", "NUM3"}, "A1 2601000001 2601000002");
    ShowDocSerials(note, true, "Nota", nullptr);
    ExpectRows("Compra", {"NS_NUM_SERIE", "NUM2", "NUM3"}, "A1 2026000001 2601000001");
    ShowDocSerials(purchase, false, "Compra", nullptr);
}

TEST_F(SalesLists, SerialNumbersAreCountedAndCorrected)
{
    const int drill = AddArticle("BERBEQUIM", "Berbequim", 50, Normal, {{"NUMS_SERIE", true}, {"STOCK_EXISTENTE", 6}});
    AddArticle("SERRA", "Serra", 50, Normal, {{"NUMS_SERIE", true}});
    // These get the keys 1 to 4. A1 is then sold and entered again as key 5, which leaves four
    // available: B2 twice, C3 and A1. Stock is 6 - 1 = 5, so the difference is 1. A1 is no
    // duplicate, as one of its two rows is sold.
    for (const char *serial : {"A1", "B2", "B2", "C3"})
        AddUnit(drill, serial);
    Pass(Invoice, bakery, drill, "A1");
    AddUnit(drill, "A1");

    answers.Expect("[Consulta]");
    ExpectRows("(Qtd)", {"REFERENCIA", "QTNUMS", "DELTA"}, "BERBEQUIM 4 1; SERRA 0 100");
    ShowSerialQuantities(nullptr);
    // A difference of at least 2, not of just 2.
    answers.Expect("[Consulta]", [](QWidget *window) {
        auto *conditions = static_cast<TGrlConsulta *>(window);
        QTest::keyClicks(conditions->FromEditor("DELTA"), "2");
        conditions->tbAplicar->click();
    });
    ExpectRows("(Qtd)", {"REFERENCIA"}, "SERRA");
    ShowSerialQuantities(nullptr);
    answers.Expect("[Consulta]");
    ExpectRows("(Duplicados)", {"NS_NUM_SERIE", "QTNUMS"}, "B2 2");
    ShowSerialDuplicates(nullptr);

    InListAfterConditions("Números de Série", [this](TGrlEdicao &list) {
        // The row is made the current one before EditUpd writes to it; a result of 0 means that it
        // was written.
        const auto edit = [&list](int id, const QString &serial) {
            EXPECT_TRUE(list.QueryEdicao->GoToKey("NS_ID", id));
            return list.EditUpd({id, serial, "S"}) == 0;
        };
        answers.Expect("já utilizado");
        EXPECT_FALSE(edit(1, "A1"));
        answers.Expect("não pode ser vazio");
        EXPECT_FALSE(edit(2, "(#)"));
        // Letters are raised and the space is dropped, so B22 is stored. By the same rule "(#)"
        // above has nothing left and is refused as empty.
        EXPECT_TRUE(edit(2, "b 22"));
    });
    EditSerialTable(nullptr);
    EXPECT_EQ(ReadValue("SELECT NS_NUM_SERIE FROM NUM_SERIE WHERE NS_ID = 2"), "B22");
}
