/*
 * Sets the number of labels for rows of the clients' mailing list and checks the labels that come
 * out, first by questioning the label run directly and then through the print preview. The counts
 * live with the list rows, so the order of marking, moving and typing in the test decides the
 * result. The answers to the windows are set up before the clicks that open them.
 */
#include "frame/forms/grlmessage.h"
#include "masterdata/cards/labelmode.h"
#include "masterdata/clients/clientslist.h"
#include "printing/preview/grlimpres.h"
#include "printing/template/templatestore.h"
#include "printing/templates.h"
#include "tests/masterdata/parties/partytest.h"
#include "tests/support/eventually.h"

using Mailing = PartyTest;

// Plays the part of the template printer: the start pass gives the number of labels, each label
// asks for its values, and then the run is told to go to the next row.
static QStringList Labels(const TGrlEdicao &list)
{
    TLabelRun run(list, {.fields = {{7, "Nome", "C", 10, "NOME"}, {8, "Desconto", "N", 4, "DESCONTO", "0%"}}});
    QImage image;
    const auto ask = [&](TTemplatePass pass, QVariant value, int field = 0) {
        run.Answer({.kind = TTemplateKind::Labels, .pass = pass, .fieldId = field}, value, image);
        return value;
    };
    QStringList labels;
    for (const int count = ask(TTemplatePass::Start, {}).toInt(); labels.size() < count;) {
        QString label;
        // Field 9 is not among the fields of the run, so its "?" comes back as it was given.
        for (const int field : {7, 8, 9})
            label += ask(TTemplatePass::Value, "?", field).toString();
        labels << label;
        ask(TTemplatePass::NextRow, labels.size() + 1);
    }
    return labels;
}

TEST_F(Mailing, EachListedRowGivesItsNumberOfLabels)
{
    AddClient("Ana", "1", {{"DESCONTO", 5}});
    AddClient("Eva");
    // Inactive clients are not listed, so the 4 labels stored for this one must not turn up.
    AddClient("Inativa", "1", {{"CLI_ATIVO", false}, {"NUM_ETIQS", 4}});
    AddClient("Rui");
    ExpectWindow("Mailing de Clientes", [&](TGrlEdicao &list) {
        const auto setCount = [&](const QString &typed) {
            ExpectWindow<TGrlMessage>("Nº de etiquetas a imprimir:", [typed](TGrlMessage &box) {
                Type(box.eEdit, typed);
                Click(box.btOk);
            });
            Click(list.btReDef3);
        };
        EXPECT_TRUE(list.btNovo->isHidden());
        answers.Expect("Nada a imprimir");
        Click(list.btReDef1);

        // With all rows marked, the count of 1 goes to each of them. Once unmarked, a count goes
        // to the current row alone.
        list.Oper_MarcarTodos->trigger();
        setCount("1");
        list.Oper_DesmarcarTodos->trigger();
        list.QueryEdicao->First();
        setCount("2");
        list.QueryEdicao->Next();
        // Text that is no number counts as zero, so Eva gets no label. Ana has 2 and Rui keeps the
        // 1 from before.
        setCount("muitas");
        EXPECT_EQ(Labels(list), QStringList({"Ana5%?", "Ana5%?", "Rui0%?"}));

        TTemplate label{.company = 1, .kind = TTemplateKind::Labels, .group = 1, .description = "Envelope"};
        label.Zone(TZone::Detail).height = 20;
        label.items << TTemplateItem{.code = "CC", .fieldId = 21};
        StoreTemplate(label);
        ExpectWindow<TGrlImpres>("Pré-visualização", [](TGrlImpres &preview) {
            Type(preview.eProcurar, "Ana");
            // Ana's two labels give two hits in the preview, so the text ends in 2. It is polled,
            // as the search may still be running.
            ASSERT_EVENTUALLY(preview.lbProcurar->text().endsWith(" 2"));
        });
        Click(list.btReDef1);
    });
    ShowClientsMailing(nullptr);
}
