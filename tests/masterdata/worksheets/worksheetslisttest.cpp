/*
 * Walks through a list of three work sheets, tries to cancel each, and then reads the table to see
 * what was stored. The window's handler queues the answer to every question before the click that
 * raises it.
 */
#include "masterdata/worksheets/worksheetslist.h"
#include "tests/masterdata/parties/partytest.h"

using WorkSheetsList = PartyTest;

TEST_F(WorkSheetsList, CancelsOnlyWhatIsStillOpen)
{
    const int client = AddClient("Ana");
    int number = 2024000000;
    // Numbers run from 2024000001 to 2024000003. The list starts with the highest, so "Importa"
    // comes first and "Em Aberto" last.
    for (const char *state : {"Em Aberto", "Parcial.import.", "Importa"})
        InsertRow("OBRAS", {{"ID_EMPRESA", 1}, {"NUMERO", ++number}, {"CODIGO_CLIENTE", client}, {"SITUACAO", state}});
    ExpectWindow("Folhas de Obra", [&](TGrlEdicao &list) {
        TListRows &sheet = *list.QueryEdicao;
        EXPECT_EQ(sheet.DisplayText("NUMERO"), "2024/000003");
        answers.Expect("Confirma anular Registo?", "Não");
        Click(list.btEliminar);
        EXPECT_EQ(sheet.Value("SITUACAO"), "Importa");
        answers.Expect("Confirma anular Registo?", "Sim");
        Click(list.btEliminar);
        EXPECT_EQ(sheet.Value("SITUACAO"), "Anulada");

        sheet.Next();
        answers.Expect("O documento não pode ser anulado.");
        Click(list.btEliminar);

        sheet.Next();
        // The row changes while the question is still open, so the list shows an old state when
        // Yes arrives. Cancelling must look at the stored state again, refuse, and show the new
        // one.
        answers.Expect("Confirma anular Registo?", [](QWidget *question) {
            ExecSQL("UPDATE OBRAS SET SITUACAO = 'Importado' WHERE SITUACAO = 'Em Aberto'");
            static_cast<TForm *>(question)->CloseWith(mrYes);
        });
        answers.Expect("O documento não pode ser anulado.");
        Click(list.btEliminar);
        EXPECT_EQ(sheet.Value("SITUACAO"), "Importado") << "invoiced at another workstation during the question";

        ExpectWindow<TForm>("Ficha de cliente", [](TForm &) {});
        Click(list.btReDef1);
    });
    ShowWorkSheetsList(nullptr);
    const auto cancelled = ReadRows("SELECT * FROM OBRAS WHERE SITUACAO = 'Anulada'");
    ASSERT_EQ(cancelled.size(), 1u);
    // Cancelling keeps the former state and sets an end date.
    EXPECT_EQ(cancelled[0].Text("SITUACAO_ANTERIOR"), "Importa");
    EXPECT_TRUE(cancelled[0].Date("DATA_FIM").isValid());
}
