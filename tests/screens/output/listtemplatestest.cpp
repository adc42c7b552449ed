#include "frame/data/sql.h"
#include "frame/start/session.h"
#include "platform/files/pictures.h"
#include "printing/templates.h"
#include "screens/list/grledicao.h"
#include "screens/list/listgrid.h"
#include "screens/list/listrows.h"
#include "tests/support/screentest.h"

#include <QTest>

// Stands for the template designer and renderer: keeps what it was asked for, and prints "Descrição|picture width".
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
        AnnounceTemplates({.design = [this](const TTemplateDesign &design) { designed = design; },
                           .print = [this](const TTemplatePrint &print) { return Print(print); }});
    }
    ~ListTemplatesTest() override { AnnounceTemplates({}); }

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

    void AddTemplate(int id, int company = 1)
    {
        // The number behind CRC32 of "Edicao: Ficheiros".
        ExecSQL(
            "INSERT INTO CONFIG_IMPR_CAB (CIC_ID, CIC_ID_EMPRESA, CIC_TIPO, CIC_GRUPO, CIC_DESCRICAO)"
            " VALUES (:ID, :COMPANY, 'D', '3983994776', 'Mapa')",
            {{"ID", id}, {"COMPANY", company}});
    }

    int Print(const TTemplatePrint &print)
    {
        printed = print;
        const auto ask = [&print](TTemplatePass pass, int fieldId, const QVariant &preset, QImage *image = nullptr) {
            QVariant value = preset;
            QImage picture;
            print.onValue({.kind = print.kind, .group = print.group, .pass = pass, .fieldId = fieldId}, value,
                          image ? *image : picture);
            return value;
        };
        ask(TTemplatePass::Before, 5, {});
        const int rows = ask(TTemplatePass::Start, 0, 0).toInt();
        for (int row = 1; row <= rows; ++row) {
            QImage picture;
            ask(TTemplatePass::Value, 3, "", &picture);
            lines << ask(TTemplatePass::Value, 4, "").toString() + "|" + ask(TTemplatePass::Value, 5, "").toString()
                         + "|" + QString::number(picture.width());
            EXPECT_EQ(ask(TTemplatePass::Value, 99, "").toString(), "") << "a field that the list has lost";
            ask(TTemplatePass::NextRow, 0, row + 1);
        }
        ask(TTemplatePass::End, 0, {});
        ask(TTemplatePass::After, 0, {});
        return 5;
    }

    TTemplateDesign designed;
    TTemplatePrint printed;
    QStringList lines;
};

TEST_F(ListTemplatesTest, DesignerGetsTheColumnsByTheirCaptions)
{
    TGrlEdicao list;
    Configure(list);
    list.Cfg_MapasEtiquetas->trigger();
    EXPECT_EQ(designed.group, 3983994776u);
    EXPECT_EQ(designed.title, "Mapas & Etiquetas");
    QStringList fields;
    for (const TTemplateField &field : designed.fields)
        fields << field.caption + " " + field.kind + " " + QString::number(field.fieldId);
    EXPECT_EQ(fields, (QStringList{"Descrição C 4", "Descrição C 5", "Imagem I 3", "número N 1"}));
}

TEST_F(ListTemplatesTest, PrintsAllRowsOrTheMarkedOnes)
{
    TGrlEdicao list;
    Configure(list);
    list.show();
    AddTemplate(1, 2);
    answers.Expect("Nenhum modelo, de impressão, ativo.");
    list.Imp_MapasEtiquetas->trigger();
    EXPECT_TRUE(lines.isEmpty()) << "a template of another company";

    AddTemplate(5);
    answers.Expect("Confirma imprimir registos?", "Sim");
    list.Imp_MapasEtiquetas->trigger();
    EXPECT_EQ(lines, (QStringList{"Planta|2024|7", "Corte|2024|0", "Alçado|2024|0"}));
    EXPECT_EQ(printed.title, "Mapas & Etiquetas");

    QTest::keyClick(list.DBGridEdicao, Qt::Key_Space);
    QTest::keyClick(list.DBGridEdicao, Qt::Key_Down);
    QTest::keyClick(list.DBGridEdicao, Qt::Key_Space);
    const int row = list.QueryEdicao->Row();
    lines.clear();
    AddTemplate(6);
    list.Imp_MapasEtiquetas->trigger();
    EXPECT_EQ(lines, (QStringList{"Planta|2024|7", "Alçado|2024|0"}));
    EXPECT_EQ(printed.title, "Mapas & Etiquetas (marcados)");
    EXPECT_EQ(list.QueryEdicao->Row(), row);
}

TEST_F(ListTemplatesTest, OfferedOnlyWhereTheyWork)
{
    const struct
    {
        const char *name;
        TEditCfg cfg;
        bool engine;
        bool offered;
    } cases[] = {
        {"by default", {.table = "ANNEXES"}, true, true},
        {"the caller allows none", {.table = "ANNEXES", .allowTemplates = false}, true, false},
        {"a SELECT that changes", {.table = "ANNEXES", .onBuildSQL = [](auto &...) { return QString(); }}, true, false},
        {"nothing prints templates", {.table = "ANNEXES"}, false, false},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        if (!c.engine)
            AnnounceTemplates({});
        TGrlEdicao list;
        list.SetEditCfg(c.cfg);
        EXPECT_EQ(list.Imp_MapasEtiquetas->isVisible(), c.offered);
        EXPECT_EQ(list.Cfg_MapasEtiquetas->isVisible(), c.offered);
    }
}
