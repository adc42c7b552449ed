/*
 * Drives the window that edits the older document layouts, and checks what it stores for each
 * document type. Edits are made through the form's widgets and then read back with
 * ReadOlderLayout, which shows what was really saved. The second test skips the window and turns a
 * changed layout into a template directly.
 */
#include "dormant/layouts/configdocsdlg.h"
#include "frame/company/company.h"
#include "frame/start/session.h"
#include "printing/preview/grlimpres.h"
#include "tests/support/picture.h"
#include "tests/support/screentest.h"

#include <QTest>

class OlderLayoutTest : public ScreenTest
{
protected:
    OlderLayoutTest()
    {
        SetCurrentCompanyId(1);
        LoadCompany(1);
    }

    static bool Says(const TTemplate &page, const QString &text)
    {
        // Compares the whole description, so a text that merely contains the words does not count.
        return std::ranges::count(page.items, text, &TTemplateItem::description) > 0;
    }
};

TEST_F(OlderLayoutTest, ElementsAreAppliedAndPutBackForOneType)
{
    TConfigDocsDlg form;
    form.show();
    SavePicture(&form, "older-layout");
    const TOlderLayout usual = ReadOlderLayout(1);
    form.Eskerda->setValue(33);
    form.OK->click();
    QTest::keyClick(form.DBGridLista, Qt::Key_Down);
    form.Visivel->click();
    form.OK->click();
    QTest::keyClick(form.DBGridLista, Qt::Key_Down);
    // Leaving the row without OK drops the edit, so element 2 must keep its usual box.
    form.Topo->setValue(50);
    QTest::keyClick(form.DBGridLista, Qt::Key_Up);
    EXPECT_FALSE(ReadOlderLayout(1)[1].visible);
    EXPECT_EQ(ReadOlderLayout(1)[2].box, usual[2].box) << "it was never applied";
    EXPECT_EQ(ReadOlderLayout(3)[0].box, usual[0].box);

    // "Não" restores the selected element alone: element 1 is visible again while element 0 keeps
    // its left edge at 33. "Sim" then restores the rest.
    answers.Expect("Deseja repor todo o documento?", "Não");
    form.Repor->click();
    EXPECT_TRUE(ReadOlderLayout(1)[1].visible);
    EXPECT_EQ(ReadOlderLayout(1)[0].box.left(), 33);
    answers.Expect("Deseja repor todo o documento?", "Sim");
    form.Repor->click();
    EXPECT_EQ(ReadOlderLayout(1)[0].box, usual[0].box);

    for (QPushButton *button : {form.Testar, form.btImprimir}) {
        answers.Expect("[Fatura]", [button](QWidget *preview) {
            SavePicture(preview, "older-layout-" + button->objectName());
            GrlImpres->tbFech->click();
        });
        button->click();
    }
}

TEST_F(OlderLayoutTest, SomeBandsOnlyLoseTheirFrame)
{
    TOlderLayout layout = ReadOlderLayout(96);
    EXPECT_TRUE(Says(OlderLayoutTemplate(layout, 96), "Data Consignação"));
    for (TLayoutElement &element : layout)
        element.visible = false;
    // An element with unknown numbers must not upset the template.
    layout.append({9, 9, "de outra versão", true, {}, {}});
    const TTemplate page = OlderLayoutTemplate(layout, 96);
    EXPECT_FALSE(Says(page, "Data Consignação"));
    EXPECT_EQ(page.Zone(TZone::Title).height, 0);
    // Hiding everything takes the title band's height away, but the summary band keeps its height
    // and loses just the frame.
    EXPECT_GT(page.Zone(TZone::Summary).height, 0);
    EXPECT_FALSE(page.Zone(TZone::Summary).frame.sides);
}
