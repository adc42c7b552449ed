/*
 * Runs stored templates through PrintTemplateOpt and checks which passes it asks for, what it
 * returns and what reaches the printer. Add stores a template in the test's group; Print prints
 * from that group and writes each pass into heard, so that a whole run can be compared with one
 * string. Print reads refuses and exports, which have to be set before it is called. A run that
 * printed returns the template's id, and one that was refused or failed, or whose preview closed
 * without printing, returns 0.
 */
#include "frame/start/session.h"
#include "printing/preview/grlimpres.h"
#include "printing/render/templatechoicedlg.h"
#include "printing/template/templatestore.h"
#include "printing/templates.h"
#include "tests/support/cupsserver.h"
#include "tests/support/picture.h"
#include "tests/support/screentest.h"

class PrintRunTest : public ScreenTest
{
protected:
    static constexpr quint32 Group = 77;

    PrintRunTest() { SetCurrentCompanyId(1); }

    // Field 1 in the summary, field 2 in the lines.
    static int Add(TTemplate added)
    {
        added.company = 1;
        added.group = Group;
        added.Zone(TZone::Detail).height = added.Zone(TZone::Summary).height = 4;
        // Field 3 is inactive and must not be asked for: an " f3" in heard would break the
        // comparison.
        added.items << TTemplateItem{.code = "CC", .fieldId = 2}
                    << TTemplateItem{.code = "CC", .zone = TZone::Summary, .fieldId = 1}
                    << TTemplateItem{.code = "CC", .active = false, .fieldId = 3};
        StoreTemplate(added);
        return added.id;
    }

    int Print(TTemplateKind kind = TTemplateKind::Document)
    {
        heard.clear();
        const auto onValue = [this](const TTemplateCall &call, QVariant &value, QImage &) {
            // The comma operator comes last, so a case first writes down its pass and then sets
            // the answer: at Before -1 refuses the run, and at Start 2 is the number of rows.
            switch (call.pass) {
            case TTemplatePass::Before: heard += call.chained ? "chained[" : "[", value = refuses ? -1 : 0; break;
            case TTemplatePass::Start: heard += QString("copy%1(").arg(call.copyIndex), value = 2; break;
            case TTemplatePass::Value: heard += QString(" f%1").arg(call.fieldId), value = "Pão"; break;
            case TTemplatePass::NextRow: heard += " >" + value.toString(); break;
            case TTemplatePass::End: heard += ")"; break;
            case TTemplatePass::After: heard += "]"; break;
            }
        };
        return PrintTemplateOpt({.kind = kind,
                                 .onValue = onValue,
                                 .group = Group,
                                 .title = "Mapas",
                                 .hint = "Frágil",
                                 .options = {.exports = exports}});
    }

    QString heard;
    bool refuses = false;
    TExportOptions exports;
};

TEST_F(PrintRunTest, AsksThePassesForEachCopyAndThenPrintsTheChainedTemplate)
{
    const CupsServer cups;
    const int second = Add({.subType = 9, .description = "Levantamento", .preview = false});
    const int first = Add({.description = "Mapa", .copies = 2, .preview = false, .chained = second});
    EXPECT_EQ(Print(), first);
    // In a copy f1 is the summary's field, then come f2 for row 1, >2 and f2 for row 2, and >3
    // before the end. Both copies of the first template share one pair of brackets; the chained
    // one has its own.
    EXPECT_EQ(heard, "[copy0( f1 f2 >2 f2 >3)copy1( f1 f2 >2 f2 >3)]chained[copy0( f1 f2 >2 f2 >3)]");
    EXPECT_EQ(cups.Job(2).title, "Levantamento");

    // A refusal ends the run at once, without Start, After or the chained template.
    refuses = true;
    EXPECT_EQ(Print(), 0);
    EXPECT_EQ(heard, "[");
}

TEST_F(PrintRunTest, TheChainedTemplateGoesUnderTheSameName)
{
    const CupsServer cups;
    Add({.description = "Mapa", .chained = Add({.subType = 9, .description = "Levantamento"})});
    exports.title = "Abril";
    const auto print = [](QWidget *window) {
        GrlImpres->tbImprim->click();
        window->close();
    };
    answers.Expect("Abril - Pré-visualização", print);
    answers.Expect("Abril - Pré-visualização", print);
    Print();
}

TEST_F(PrintRunTest, OnlyAPreviewThatPrintedCounts)
{
    const CupsServer cups;
    const int id = Add({.kind = TTemplateKind::Ticket,
                        .description = "Talão",
                        .items = {{.code = "DX", .zone = TZone::Summary, .box = {0, 4, 20, 4}}}});
    answers.Expect("Texto Livre de Impressão");
    answers.Expect("Pré-visualização", &QWidget::close);
    EXPECT_EQ(Print(TTemplateKind::Ticket), 0);
    // Unlike after a refusal, After is still asked for when the preview closes without printing.
    EXPECT_TRUE(heard.endsWith(']'));

    answers.Expect("Texto Livre de Impressão");
    answers.Expect("Pré-visualização", [](QWidget *window) {
        GrlImpres->tbImprim->click();
        window->close();
    });
    EXPECT_EQ(Print(TTemplateKind::Ticket), id);
    // "Pão" comes twice from the rows and once from the summary, followed by the hint as free
    // text, all without accents.
    EXPECT_EQ(cups.Job().document.trimmed(), "Pao\r\nPao\r\nPao\r\nFragil") << "the characters, not the preview's page";
}

TEST_F(PrintRunTest, AFailureIsToldAndCountsAsNotPrinted)
{
    const CupsServer cups;
    Add({.printer = "Vendida", .preview = false});
    answers.Expect("A impressora \"Vendida\" não existe.");
    EXPECT_EQ(Print(), 0);
    EXPECT_TRUE(heard.endsWith(']'));
}

TEST_F(PrintRunTest, OffersTheActiveTemplatesAndRemembersTheChoice)
{
    // Refusing keeps this test off the printer, as only the choice matters here.
    refuses = true;
    Add({.description = "Antigo", .state = TTemplate::Inactive});
    answers.Expect("Nenhum modelo, de impressão, ativo.");
    Print();

    Add({.description = "Com preços"});
    Add({.description = "Sem preços"});
    // First row 0 is proposed, and row 1 is chosen and confirmed. Then row 1 is proposed,
    // remembered although the run was refused, and btFech leaves before the first pass.
    for (const int proposed : {0, 1}) {
        answers.Expect("Mapas", [proposed](QWidget *window) {
            auto *choice = qobject_cast<TTemplateChoiceDlg *>(window);
            SavePicture(choice, "templatechoice");
            EXPECT_EQ(choice->lstModelos->count(), 2);
            EXPECT_EQ(choice->lstModelos->currentRow(), proposed);
            choice->lstModelos->setCurrentRow(1);
            (proposed == 0 ? choice->btOk : choice->btFech)->click();
        });
        Print();
        EXPECT_EQ(heard, proposed == 0 ? "[" : "");
    }
}
