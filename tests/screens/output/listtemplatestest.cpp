/*
 * Checks how a list screen hands its columns to the template designer and its rows to a printed
 * template. The fixture fills ANNEXES with three rows, the first of them with a picture, and the
 * tests trigger the list's two menu actions. Answers to dialogs are queued before the action that
 * opens them, so their order is part of each test. The group number in the stored template has to
 * equal the one the designer reports for this list, or printing would find no template.
 */
#include "frame/data/sql.h"
#include "frame/start/session.h"
#include "platform/files/pictures.h"
#include "printing/designer/grlcfgdocdlg.h"
#include "printing/preview/grlimpres.h"
#include "printing/preview/previewpages.h"
#include "printing/template/templatestore.h"
#include "printing/templates.h"
#include "screens/list/grledicao.h"
#include "screens/list/listgrid.h"
#include "screens/list/listrows.h"
#include "tests/support/screentest.h"

#include <QTest>

class ListTemplatesTest : public ScreenTest
{
protected:
    ListTemplatesTest()
    {
        SetCurrentCompanyId(1);
        QImage picture(7, 5, QImage::Format_RGB32);
        picture.fill(Qt::red);
        const QList<std::pair<QString, QVariant>> rows = {
            {"Planta", WritePicture(picture, "PNG")}, {"Corte", QVariant()}, {"Alçado", QVariant()}};
        int id = 0;
        for (const auto &[name, image] : rows) {
            ExecSQL(
                "INSERT INTO ANNEXES (ANX_ID, ID_EMPRESA, ANX_REL_GROUP, ANX_REL_ID, ANX_DESCR, ANX_IMG, ANX_DATE)"
                " VALUES (:ID, 1, 'Teste', 1, :NAME, :IMAGE, '03/01/2024')",
                {{"ID", ++id}, {"NAME", name}, {"IMAGE", image}});
        }
    }

    // The order of the SetEditFld calls gives the field numbers used below: 1 is ANX_ID, 3 the
    // picture, 4 the description and 5 the date. The hidden company takes number 2 but is not
    // offered to the designer. Two columns share a caption, so only their numbers tell them apart.
    void Configure(TGrlEdicao &list,
                   const TEditCfg &cfg = {
                       .table = "ANNEXES", .orderFields = {1}, .title = "Ficheiros", .flags = Cfg::KeepOpen})
    {
        list.SetEditCfg(cfg);
        list.SetEditFld({.fieldName = "ANX_ID", .caption = "número"});
        list.SetEditFld({.fieldName = "ID_EMPRESA", .flags = Fld::Hidden});
        list.SetEditFld({.fieldName = "ANX_IMG", .caption = "Imagem"});
        list.SetEditFld({.fieldName = "ANX_DESCR", .caption = "Descrição"});
        list.SetEditFld({.fieldName = "ANX_DATE", .caption = "Descrição", .displayFormat = "yyyy"});
    }

    // Prints the picture, the description, the year, and a field that the list has lost.
    static void AddTemplate(int company = 1)
    {
        // The number behind CRC32 of "Edicao: Ficheiros".
        TTemplate map{.company = company, .group = 3983994776u, .description = "Mapa"};
        map.Zone(TZone::Detail).height = 6;
        // The size is read before the item is appended, so the boxes start at 0, 30, 60 and 90
        // and, being 25 wide, do not overlap.
        for (const int field : {3, 4, 5, 99})
            map.items << TTemplateItem{
                .code = field == 3 ? "CI" : "CC", .box = {map.items.size() * 30.0, 0, 25, 5}, .fieldId = field};
        StoreTemplate(map);
    }

    void ExpectPreview(const QString &texts, int pictures)
    {
        // The handler runs after this method has returned, so it holds copies of both arguments.
        answers.Expect("Pré-visualização", [=](QWidget *window) {
            TReportPages pages = *GrlImpres->Paginas->Pages();
            EXPECT_EQ(pages.Pages()[0].text, texts);
            EXPECT_EQ(std::ranges::count_if(pages.Pages()[0].marks, [](auto &mark) { return mark.kind == mark.Image; }),
                      pictures);
            window->close();
        });
    }
};

TEST_F(ListTemplatesTest, DesignerGetsTheColumnsByTheirCaptions)
{
    TGrlEdicao list;
    Configure(list);
    TTemplateDesign designed;
    answers.Expect("Mapas & Etiquetas [Documentos]", [&designed](QWidget *window) {
        designed = static_cast<TGrlCfgDocDlg *>(window)->Session().Design();
        window->close();
    });
    list.Cfg_MapasEtiquetas->trigger();
    EXPECT_EQ(designed.group, 3983994776u);
    QStringList fields;
    for (const TTemplateField &field : designed.fields)
        fields << field.caption + " " + field.kind + " " + QString::number(field.fieldId);
    // The order is that of the captions, not of the numbers: 4, 5, 3, 1.
    EXPECT_EQ(fields, (QStringList{"Descrição C 4", "Descrição C 5", "Imagem I 3", "número N 1"}));
}

TEST_F(ListTemplatesTest, PrintsAllRowsOrTheMarkedOnes)
{
    TGrlEdicao list;
    Configure(list);
    list.show();
    // A template of company 2 does not count while company 1 is current.
    AddTemplate(2);
    answers.Expect("Nenhum modelo, de impressão, ativo.");
    list.Imp_MapasEtiquetas->trigger();

    AddTemplate();
    answers.Expect("Confirma imprimir registos?", "Sim");
    // Each row gives its description and the year; field 99 adds nothing.
    ExpectPreview("Planta2024Corte2024Alçado2024", 1);
    list.Imp_MapasEtiquetas->trigger();

    // Planta and Alçado get marked with a single Down between them, so Space itself moves on a row
    // and Down then passes Corte.
    QTest::keyClick(list.DBGridEdicao, Qt::Key_Space);
    QTest::keyClick(list.DBGridEdicao, Qt::Key_Down);
    QTest::keyClick(list.DBGridEdicao, Qt::Key_Space);
    // Printing walks through the rows and must bring the list back to this one.
    const int row = list.QueryEdicao->Row();
    AddTemplate();
    answers.Expect("Mapas & Etiquetas (marcados)", "Imprimir");
    ExpectPreview("Planta2024Alçado2024", 1);
    list.Imp_MapasEtiquetas->trigger();
    EXPECT_EQ(list.QueryEdicao->Row(), row);
}

TEST_F(ListTemplatesTest, OfferedOnlyWhereTheyWork)
{
    const struct
    {
        const char *name;
        TEditCfg cfg;
        bool offered;
    } cases[] = {
        {"by default", {.table = "ANNEXES"}, true},
        {"the caller allows none", {.table = "ANNEXES", .allowTemplates = false}, false},
        {"a SELECT that changes", {.table = "ANNEXES", .onBuildSQL = [](auto &...) { return QString(); }}, false},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        TGrlEdicao list;
        list.SetEditCfg(c.cfg);
        // This is the action's own property, so the list need not be shown.
        EXPECT_EQ(list.Imp_MapasEtiquetas->isVisible(), c.offered);
        EXPECT_EQ(list.Cfg_MapasEtiquetas->isVisible(), c.offered);
    }
}
