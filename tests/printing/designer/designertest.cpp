/*
 * Works the template designer as a user would, with mouse, keys, menu actions and answers to its
 * dialogs, and checks the template in the session, the database tables and the printed result. A
 * test usually puts templates in with Store, shows the window with Open or OpenToEdit, acts
 * through helpers such as Drag, Choose and Save, and then reads Edited or loads the template
 * again. Positions are millimetres on the sheet and are turned into view coordinates just before
 * an event is sent. An answer must be announced before the action that raises its dialog, because
 * the action waits for it.
 */
#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "platform/paper/barcode.h"
#include "printing/designer/documentdesigns.h"
#include "printing/designer/grlcfgdocdlg.h"
#include "printing/designer/samplevalues.h"
#include "printing/designer/surface/designgeometry.h"
#include "printing/designer/templatefile.h"
#include "printing/preview/grlimpres.h"
#include "printing/render/designview.h"
#include "printing/render/grlcfgdocrep.h"
#include "printing/template/templatestore.h"
#include "printing/template/validation.h"
#include "tests/support/picture.h"
#include "tests/support/screentest.h"

#include <QFileDialog>
#include <QProcess>
#include <QTest>

class DesignerTest : public ScreenTest
{
protected:
    DesignerTest()
    {
        SetCurrentUser(1);
        SetCurrentCompanyId(1);
        LoadCompany(1);
        // Both tables start empty, so the counts in the tests are exact and the rows of the list
        // are just the templates a test has stored.
        ExecSQL("DELETE FROM CONFIG_IMPR_CAB");
        ExecSQL("DELETE FROM CONFIG_IMPR_DET");
    }

    static TTemplateItem Text(const QString &text, TZone zone, const QRectF &box)
    {
        return {.zone = zone, .box = box, .description = text, .sizing = TTemplateItem::Fixed};
    }

    // Of invoices, and validated.
    static int Store(const QString &description, const QList<TTemplateItem> &items,
                     TTemplateKind kind = TTemplateKind::Document)
    {
        TTemplate made = NewTemplate(kind, 1, 1, description);
        made.items = items;
        // The fingerprint is taken last because it depends on the contents. Computed before the
        // items are set, it would not match, and the template would count as not validated.
        made.validationCode = TemplateFingerprint(made);
        StoreTemplate(made);
        return made.id;
    }

    void Open(TTemplateKind kind = TTemplateKind::Document)
    {
        form = std::make_unique<TGrlCfgDocDlg>(DocumentDesign(TemplateGroup::Sales, kind));
        form->resize(1024, 700);
        form->show();
        form->activateWindow();
        // Key presses reach the drawing surface only in an active window. A failed ASSERT leaves
        // just this helper, and the calling test carries on.
        ASSERT_TRUE(QTest::qWaitForWindowActive(form.get()));
    }

    void OpenToEdit(TTemplateKind kind = TTemplateKind::Document)
    {
        Open(kind);
        form->btnEditarModelo->click();
    }

    // A reference to the live template, not a copy: it follows later edits, and it needs a current
    // template in the session.
    const TTemplate &Edited() const { return *form->Session().Current(); }
    const TTemplateItem &Item(int index) const { return Edited().items.at(index); }
    void Choose(const char *menuItem) { FindComponent<QAction>(form.get(), menuItem)->trigger(); }
    QPointF Middle(int item) const { return form->pConf->SheetRect(item).center(); }
    // Takes a point measured from the corner of a zone, as item boxes are, and gives its place on
    // the whole sheet.
    QPointF In(TZone zone, const QPointF &point) const { return ZoneRect(Edited(), zone).topLeft() + point; }

    // Points are millimetres on the sheet.
    void Mouse(QEvent::Type type, const QPointF &point, Qt::KeyboardModifiers keys = {})
    {
        const QPointF place = form->pConf->ToView(point);
        // As with a real mouse, a move names no button of its own but reports the left one as
        // held, and a release reports none as held any longer.
        QMouseEvent event(type, place, place, type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
                          type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, keys);
        form->pConf->setFocus();
        // A scroll area gets its mouse events through the viewport, so the event goes there, while
        // the focus for later keys is given to the surface itself.
        QApplication::sendEvent(form->pConf->viewport(), &event);
    }

    void Drag(const QPointF &from, const QPointF &by, Qt::KeyboardModifiers keys = {})
    {
        Mouse(QEvent::MouseButtonPress, from, keys);
        Mouse(QEvent::MouseMove, from + by / 2, keys);
        Mouse(QEvent::MouseMove, from + by, keys);
        Mouse(QEvent::MouseButtonRelease, from + by, keys);
    }

    // A drag over no distance still sends the two moves, both at the point of the press.
    void Click(const QPointF &point) { Drag(point, {}); }

    // The handle at the lower right, or at the right.
    QPointF Handle(int item, bool corner = true) const
    {
        // The handles sit a few pixels outside the item whatever the zoom, so the offset of 3 is
        // added in view coordinates and the point is then turned back into millimetres for Mouse.
        const QRectF rect = form->pConf->ToView(form->pConf->SheetRect(item));
        return form->pConf->ToSheet({rect.right() + 3, corner ? rect.bottom() + 3 : rect.center().y()});
    }

    void ClickRow(TDesignList *list, int row, Qt::KeyboardModifiers keys = {})
    {
        QTest::mouseClick(list->viewport(), Qt::LeftButton, keys,
                          list->visualRect(list->model()->index(row, 0)).center());
    }

    void ExpectInput(const QString &prompt, const QString &text)
    {
        // The handler runs later, when the dialog appears, so it holds its own copy of the text.
        // It types into the first line edit it finds.
        answers.Expect(prompt, [text](QWidget *window) {
            window->findChild<QLineEdit *>()->setText(text);
            FindComponent<QPushButton>(window, "btOk")->click();
        });
    }

    void ExpectChooser(const QString &title, const QString &path)
    {
        answers.Expect(title, [path](QWidget *window) {
            // fileNameEdit is the name inside Qt's own file dialog, so this does not work with a
            // native one. The cast is needed because QFileDialog declares accept() protected; the
            // virtual call through QDialog still reaches it.
            window->findChild<QLineEdit *>("fileNameEdit")->setText(path);
            static_cast<QDialog *>(window)->accept();
        });
    }

    void Save()
    {
        answers.Expect("Configuração guardada.");
        form->btGuardar->click();
    }

    static int Count(const QString &table) { return ReadValue("SELECT COUNT(*) FROM " + table).toInt(); }

    QTemporaryDir folder;
    std::unique_ptr<TGrlCfgDocDlg> form;
};

// The upper left corner of a word, in millimetres, as another program reads the file.
static QPointF PlaceInPdf(const QString &fileName, const QString &word)
{
    QProcess reader;
    reader.start("pdftotext", {"-bbox", fileName, "-"});
    reader.waitForFinished(-1);
    // A word that is not found leaves the captures empty and gives (0, 0), which the comparison
    // then reports as a wrong place. The reader counts in points, 72 to the inch, hence the factor
    // 25.4 / 72.
    const auto found = QRegularExpression("xMin=\"([0-9.]+)\" yMin=\"([0-9.]+)\"[^>]*>" + word + "<")
                           .match(QString::fromUtf8(reader.readAllStandardOutput()));
    return QPointF(found.captured(1).toDouble(), found.captured(2).toDouble()) * 25.4 / 72;
}

TEST_F(DesignerTest, ADraggedItemIsPrintedWhereItWasDropped)
{
    Open();
    ExpectInput("Descrição da Configuração:", "");
    form->btNovoDocum->click();
    ExpectInput("Descrição do Texto:", "Arrastado");
    Choose("smnNovoItemT");
    Drag(Middle(0), {84, 31});
    // The drag brings the item to (84, 31). An arrow key moves it by 1 mm and, with Ctrl, by 0.1
    // mm, which gives 85 and 30.9.
    QTest::keyClick(form->pConf, Qt::Key_Right);
    QTest::keyClick(form->pConf, Qt::Key_Up, Qt::ControlModifier);
    EXPECT_EQ(Item(0).box.topLeft(), QPointF(85, 30.9));
    // The work so far lives in the session alone; nothing is written until Save.
    EXPECT_EQ(Count("CONFIG_IMPR_CAB"), 0);
    Save();
    EXPECT_EQ(LoadTemplate(Edited().id)->description, "Nova Configuração");

    const QString pdf = folder.filePath("arrastado.pdf");
    const TTemplateValueFnc values = SampleValues({}, Edited());
    ASSERT_TRUE(ExportTemplatePdf({.subType = 1, .onValue = values, .group = 1, .templateId = Edited().id}, pdf));
    const QPointF printed = PlaceInPdf(pdf, "Arrastado");
    // Boxes are measured from inside the margins, so the 10 mm of margin come on top: the word is
    // expected at 95 mm across and 40.9 mm down.
    EXPECT_NEAR(printed.x(), 10 + 85, 0.3);
    EXPECT_NEAR(printed.y(), 10 + 30.9, 0.6);
}

TEST_F(DesignerTest, ItemsStayInTheirZoneMeetOtherEdgesAndChangeZones)
{
    Store("A", {Text("um", TZone::PageHeader, {20, 20, 30, 6}), Text("coluna", TZone::Detail, {101.3, 0, 30, 4}),
                NewFieldItem({TTemplateKind::Document, TZone::PageHeader}, {"QR", "IR", QrCodeField})});
    OpenToEdit();
    // The item starts at (20, 20) and is 30 wide. Far to the right it stops at 160, where its edge
    // reaches 190, the width between the margins. Moved by 80.6 it would land at 100.6, close
    // enough to be drawn to the column at 101.3 unless Ctrl is held. Shift drops the smaller part
    // of the movement, here the 9 downwards.
    const struct
    {
        const char *name;
        QPointF by;
        Qt::KeyboardModifiers keys;
        TZone zone;
        QPointF corner;
    } cases[] = {
        {"past the margin", {400, -25}, {}, TZone::PageHeader, {160, 0}},
        {"near a column of another zone", {80.6, 20}, {}, TZone::PageHeader, {101.3, 40}},
        {"the same without attraction", {80.6, 20}, Qt::ControlModifier, TZone::PageHeader, {100.6, 40}},
        {"straight", {20, 9}, Qt::ShiftModifier, TZone::PageHeader, {40, 20}},
        {"into the summary", {0, 82}, {}, TZone::Summary, {20, 20}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        // Selects the item first, because a press with Ctrl also changes the selection, as the
        // check after the loop shows.
        Click(Middle(0));
        Drag(Middle(0), c.by, c.keys);
        EXPECT_EQ(Item(0).zone, c.zone);
        EXPECT_EQ(form->Session().Zone(), c.zone);
        EXPECT_EQ(Item(0).box.topLeft(), c.corner);
        form->btDesfazer->click();
        // Undoing the only change brings back the stored state, so there is nothing left to save
        // and each case starts from the same place.
        EXPECT_FALSE(form->btGuardar->isEnabled());
    }

    Drag(Middle(0), {}, Qt::ControlModifier);
    EXPECT_TRUE(form->Session().Selection().isEmpty()) << "without a move the key deselects";

    Drag(In(TZone::PageHeader, {5, 5}), {0, 100});
    EXPECT_EQ(Item(2).zone, TZone::PageHeader) << "the QR code belongs on every page";
    EXPECT_EQ(Item(2).box.bottom(), 73);
    Drag(Handle(2, false), {10, 0});
    // Only the handle at the right was pulled, yet the height follows, since a QR code has to stay
    // square.
    EXPECT_EQ(Item(2).box.size(), QSizeF(45, 45));
}

TEST_F(DesignerTest, HandlesBandAndZoneEdge)
{
    TTemplateItem automatic = Text("automático", TZone::PageHeader, {60, 40, 10, 4});
    automatic.sizing = TTemplateItem::Automatic;
    Store("A", {Text("um", TZone::PageHeader, {20, 20, 30, 6}), automatic,
                Text("longe", TZone::PageHeader, {150, 60, 30, 6})});
    Open();
    // A copy and not a reference, so that it still holds the old state when compared after the
    // refused changes.
    const TTemplate before = Edited();
    Drag(Middle(0), {20, 20});
    QTest::keyClick(form->pConf, Qt::Key_Down);
    answers.Expect("Modelo não se encontra em modo de edição, clique em Editar.");
    form->btEliminarItem->click();
    EXPECT_EQ(Edited(), before);
    EXPECT_EQ(form->lbValidacao->text(), "Modelo validado");

    form->btnEditarModelo->click();
    Drag(Handle(0), {15, 6});
    EXPECT_EQ(Item(0).box, QRectF(20, 20, 45, 12));
    EXPECT_TRUE(form->lbValidacao->text().contains("não validado"));

    Mouse(QEvent::MouseButtonPress, Middle(0));
    Mouse(QEvent::MouseMove, Middle(0) + QPointF(30, 0));
    // Escape during the drag puts the item back, and the release that follows must not drop it at
    // the new place after all.
    QTest::keyClick(form->pConf, Qt::Key_Escape);
    Mouse(QEvent::MouseButtonRelease, Middle(0) + QPointF(30, 0));
    EXPECT_EQ(Item(0).box.left(), 20);

    // The band runs from (5, 10) to (95, 50). It takes in the first two items and leaves out the
    // third, which begins at (150, 60).
    Drag(In(TZone::PageHeader, {5, 10}), {90, 40});
    EXPECT_EQ(form->Session().Selection(), QList({0, 1}));
    EXPECT_EQ(form->DBGridItens->SelectedKeys().size(), 2);
    form->pConfItem->btNegrito->click();
    QTest::keyClick(form->pConf, Qt::Key_Right, Qt::ShiftModifier);
    EXPECT_TRUE(Item(0).bold && Item(1).bold && !Item(2).bold);
    EXPECT_EQ(Item(0).box.width(), 46);
    // The second item sized itself until now. Widening it by key makes its size fixed, or the next
    // layout would undo the change.
    EXPECT_EQ(Item(1).sizing, TTemplateItem::Fixed);
    SavePicture(form.get(), "designer");

    // Starts on the lower edge of the summary, 45 mm below its top, and pulls it 12 mm down to a
    // height of 57.
    Drag(In(TZone::Summary, {100, 45}), {0, 12});
    EXPECT_EQ(Edited().Zone(TZone::Summary).height, 57);
}

TEST_F(DesignerTest, TicketsKeepToTheirGrid)
{
    Store("T", {}, TTemplateKind::Ticket);
    OpenToEdit(TTemplateKind::Ticket);
    EXPECT_FALSE(FindComponent(form.get(), "smnNovoItemC18") || FindComponent(form.get(), "smnNovoItemEI"));
    Choose("smnNovoItemC40");
    EXPECT_EQ(Item(0).fontName, "Courier New");
    EXPECT_FALSE(form->pConfItem->btNegrito->isEnabled());
    Drag(Middle(0), {10, 9});
    // Dropped at 10 and 9, the item settles on the ticket's grid at 9.8 and 8.
    EXPECT_EQ(Item(0).box.topLeft(), QPointF(9.8, 8));
    Drag(Handle(0, false), {7, 0});
    EXPECT_EQ(Item(0).characters, 20);
    Choose("smnNovoItemC2000");
    Drag(In(TZone::Title, {3, 25}), {20, 16});
    EXPECT_EQ(Item(1).alignment, Qt::AlignHCenter);
    SavePicture(form.get(), "designer-ticket");

    // The height also has to fit the grid: 61 is entered and 60 is what reaches the table below.
    form->pConfZona->spZonaAltura->setValue(61);
    form->pConfDocum->chkConfCortePapel->click();
    // The click makes the detail the current zone, which is where a new item would go. The field
    // is refused there, so only the two items added before are counted at the end.
    Click(In(TZone::Detail, {60, 2}));
    answers.Expect("Este campo só pode ser adicionado ao Cabeçalho ou Sumário.");
    Choose("smnNovoItemC2001");
    Save();
    const auto row = ReadRow("SELECT * FROM CONFIG_IMPR_CAB");
    EXPECT_EQ(row->Text("CIC_ORIENTACAO"), "K");
    EXPECT_EQ(row->Int("CIC_TL_ALT"), 60);
    EXPECT_EQ(Count("CONFIG_IMPR_DET"), 2);
}

TEST_F(DesignerTest, AnotherReceiptPrinterKeepsTheValidationIfItPrintsPictures)
{
    TTemplate ticket = *LoadTemplate(Store("T", {}, TTemplateKind::Ticket));
    ticket.ticketMode = TTicketMode::Epson;
    ticket.editable = false;
    // Taken again because the printer mode has changed since Store made its fingerprint.
    ticket.validationCode = TemplateFingerprint(ticket);
    StoreTemplate(ticket);
    Open(TTemplateKind::Ticket);
    form->pConfDocum->chkConfAbrirGaveta->click();
    // The entries of the list stand in the order of the enumeration, so its value serves as the
    // index. Unlike the text mode below, this printer can also print pictures and the template
    // remains validated.
    form->pConfDocum->lstModo->setCurrentIndex(int(TTicketMode::Star));
    EXPECT_TRUE(!Edited().openDrawer && IsTemplateValidated(Edited()));
    form->pConfDocum->lstModo->setCurrentIndex(int(TTicketMode::Text));
    EXPECT_FALSE(IsTemplateValidated(Edited()));
}

TEST_F(DesignerTest, PropertiesAndOrderReachTheStoredItems)
{
    Store("A", {});
    OpenToEdit();
    Choose("smnNovoItemC2001");
    EXPECT_FALSE(form->pConfItem->pAlinhar->isEnabled() || form->pConfItem->edLetraTexto->isEnabled());
    QTest::keyClicks(form->pConfItem->edLegenda, "Lei");
    form->pConfItem->lstLegenda->setCurrentIndex(1);
    QTest::keyClicks(form->pConfItem->edLegenda, "a");
    // The second entry of lstLegenda is chosen between the two bits of typing, and the letters
    // still join into one word with a line break after it.
    EXPECT_EQ(Item(0).text, "Leia\n");
    Choose("N_smnFormaTipo0");
    form->pConfItem->lstFormaTipo->setCurrentIndex(TTemplateItem::Rectangle);
    form->pConfItem->lstFormaPreench->setCurrentIndex(TTemplateItem::DiagonalCross);
    Choose("smnConfItemMT");
    SavePicture(form.get(), "designer-shape");
    form->pConfItem->spItemTop->setFocus();
    form->pConfItem->spItemTop->selectAll();
    // The number is typed and the copy made without leaving the field. The pasted item can only
    // have 12.5 as its top if the value counts while it is being typed.
    QTest::keyClicks(form->pConfItem->spItemTop, "12.5");
    Choose("smnConfItemCop");

    Click(In(TZone::PageFooter, {100, 5}));
    Choose("smnConfItemCol");
    Save();
    const TTemplate stored = *LoadTemplate(Edited().id);
    ASSERT_EQ(stored.items.size(), 3);
    EXPECT_EQ(stored.items[0].box.width(), 70);
    EXPECT_EQ(stored.items[0].alignment, Qt::AlignHCenter);
    // The shape was added second but has to come first among the printed items of its zone, so
    // that the other item is printed over it.
    EXPECT_TRUE(stored.PrintedItems(TZone::PageHeader).first()->IsShape());
    const TTemplateItem &pasted = *stored.PrintedItems(TZone::PageFooter).first();
    EXPECT_EQ(pasted.description, "<Forma: Retângulo>");
    EXPECT_EQ(pasted.fill, TTemplateItem::DiagonalCross);
    // The left of 71 was given when the shape was created: the first item is 70 wide and a new one
    // goes 1 mm beside it. Pasting into another zone keeps the position.
    EXPECT_EQ(pasted.box, QRectF(71, 12.5, 20, 20));

    form->activateWindow();
    // The message shown by Save may have taken the activation away, and the Delete key needs the
    // window to be active.
    ASSERT_TRUE(QTest::qWaitForWindowActive(form.get()));
    answers.Expect("Confirma Eliminar Item?", "Sim");
    QTest::keyClick(form->pConf, Qt::Key_Delete);
    EXPECT_EQ(Edited().items.size(), 2);
    form->btDesfazer->click();
    EXPECT_EQ(Edited().items.size(), 3);
}

TEST_F(DesignerTest, ANewTemplateOfEveryKindPrintsWhatIsPutOnIt)
{
    // The two numbers tell how often one item is printed: 15 labels or 6 cards share a sheet,
    // while a PVC card makes two pages and shows the item on only one of them.
    const struct
    {
        TTemplateKind kind;
        TZone firstZone;
        int pages;
        int times;
    } cases[] = {
        {TTemplateKind::Labels, TZone::Detail, 1, 15},
        {TTemplateKind::Cards, TZone::Detail, 1, 6},
        {TTemplateKind::PvcCards, TZone::Title, 2, 1},
        {TTemplateKind::Ticket, TZone::Title, 1, 1},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(int(c.kind));
        Open(c.kind);
        ExpectInput("Descrição da Configuração:", QString(60, 'n'));
        form->btNovoDocum->click();
        Choose("smnNovoItemC21");
        EXPECT_EQ(Item(0).zone, c.firstZone);
        Save();
        SavePicture(form.get(), "designer-" + QString::number(int(c.kind)));
        const TTemplate stored = *LoadTemplate(Edited().id);
        const auto pages =
            TGrlCfgDocRep(stored, SampleValues({{"", "C", 21, 0, {"REF"}}}, stored)).QRConfDoc.Generate();
        EXPECT_EQ(pages->Count(), c.pages);
        EXPECT_EQ(std::ssize(pages->Find("REF")), c.times);
    }
}

TEST(NewItems, CoverNoOtherAndACodeHasItsLawfulSize)
{
    TTemplate labels{.kind = TTemplateKind::Labels, .columns = 3};
    labels.Zone(TZone::Detail).height = 20;
    const TTemplateItem added{.code = "F.", .box = {0, 0, 25, 8}, .sizing = TTemplateItem::Fixed};
    // Each item is 25 by 8. The next place is 1 mm to the right, at 26, and then the row below, at
    // 8. A third row would need 24 of the 20 mm available, so the fifth item finds no room and
    // goes back to (0, 0).
    for (const QPoint &expected : {QPoint(0, 0), {26, 0}, {0, 8}, {26, 8}, {0, 0}}) {
        EXPECT_EQ(FreeCorner(labels, added), expected);
        labels.items.emplace_back(added).box.moveTo(expected);
    }

    const TTemplateItem code = NewFieldItem({TTemplateKind::Document, TZone::PageFooter}, {"QR", "IR", QrCodeField});
    // Drawn with one dot per module, the width of the picture is the number of modules. Eight of
    // them are the white margin, four on either side, and do not count towards the 30 mm.
    const int modules = QrCodeImage("A:1", 1).width();
    EXPECT_GE(code.box.width() * (modules - 8) / modules, 30) << "without the white margin";
}

TEST_F(DesignerTest, APhotographGetsAUsableSizeAndCanStillBeExchanged)
{
    QImage photograph(3000, 1500, QImage::Format_RGB32);
    photograph.fill(Qt::blue);
    ASSERT_TRUE(photograph.save(folder.filePath("loja.bmp")));
    Store("A", {});
    OpenToEdit();
    // Closing the chooser without a file must leave the template as it was, with no empty picture
    // item in it.
    answers.Expect("imagem", [](QWidget *chooser) { chooser->close(); });
    Choose("N_smnNovoItemIFich");
    EXPECT_TRUE(Edited().items.isEmpty());

    ExpectChooser("imagem", folder.filePath("loja.bmp"));
    Choose("N_smnNovoItemIFich");
    // The 3000 by 1500 dots are brought down to 60 by 30 mm, which keeps the proportion of two to
    // one.
    EXPECT_EQ(Item(0).box, QRectF(0, 0, 60, 30));
    Save();
    EXPECT_EQ(ReadTemplateFile(ExportTemplateFile(Edited().id, folder.path())).items.at(0).picture, Item(0).picture);
}

TEST_F(DesignerTest, AFailedSaveIsToldAndLosesNothing)
{
    const int first = Store("A", {Text("um", TZone::PageHeader, {20, 20, 30, 6})});
    const int second = Store("B", {Text("dois", TZone::PageHeader, {20, 20, 30, 6})});
    // The index makes the database refuse a second item with the same description, which is how
    // the save further down is made to fail.
    ExecSQL("CREATE UNIQUE INDEX ONE_OF_EACH ON CONFIG_IMPR_DET (CID_DESCRICAO)");
    OpenToEdit();
    Drag(Middle(0), {20, 0});
    // Answering no leaves the first template unsaved but does not throw the move away: it stays in
    // the session and is stored by the last Save, where the item is found at 40.
    answers.Expect("Guardar alterações?", "Não");
    ClickRow(form->DBGridDocum, 1);
    EXPECT_FALSE(form->Session().EditMode());
    form->btnEditarModelo->click();
    ExpectInput("Descrição do Texto:", "um");
    Choose("smnNovoItemT");

    answers.Expect("Guardar alterações?", "Sim");
    answers.Expect("Não foi possível concluir a operação");
    form->btFechar->click();
    EXPECT_TRUE(form->isVisible());
    // The move in the first template was valid on its own, but one failed item undoes the whole
    // save, so the table still has the old position.
    EXPECT_EQ(LoadTemplate(first)->items[0].box.left(), 20);

    // One more letter makes the description unique again, so the same work can now be saved.
    QTest::keyClicks(form->pConfItem->edLetraTexto, "a");
    Save();
    EXPECT_EQ(LoadTemplate(first)->items[0].box.left(), 40);
    EXPECT_EQ(LoadTemplate(second)->items.size(), 2);
}

TEST_F(DesignerTest, WhatAnotherWorkstationSavedIsNotReplacedInSilence)
{
    const int id = Store("A", {});
    Open();
    form->pConfDocum->spConfCopias->setValue(3);
    // Writing past the session plays the part of the other workstation: the row now differs from
    // what the form loaded.
    ExecSQL("UPDATE CONFIG_IMPR_CAB SET CIC_DESCRICAO = 'De lá'");
    answers.Expect("outro posto", "Não");
    form->btGuardar->click();
    EXPECT_EQ(LoadTemplate(id)->description, "De lá");
    // Having declined to replace the other's work, the user still has the unsaved change at hand.
    EXPECT_TRUE(form->btGuardar->isEnabled());
}

TEST_F(DesignerTest, TemplatesAreCopiedChainedAndDeleted)
{
    const int original = Store(QString(45, 'a'), {Text("um", TZone::PageHeader, {20, 20, 30, 6})});
    // Not editable and not in the active state. The copy made below must take over neither, but it
    // keeps the validation.
    ExecSQL("UPDATE CONFIG_IMPR_CAB SET CIC_EDITAVEL = 'N', CIC_ACTIVO = 'E'");
    Open();
    EXPECT_FALSE(form->btEliminarDocum->isEnabled() || form->btNovoItem->isEnabled()
                 || form->pConfDocum->chkConfActivo->isEnabled());
    Choose("smnConfDocumDup");
    const TTemplate copy = *LoadTemplate(Edited().id);
    // The name is cut to 50 characters: the 45 letters leave room for only five of the added
    // ending.
    EXPECT_EQ(copy.description, QString(45, 'a') + " (Cóp");
    EXPECT_TRUE(copy.editable && copy.state == TTemplate::Active && IsTemplateValidated(copy));
    // The copy is stored at once, without Save, so the item rows have already doubled.
    EXPECT_EQ(Count("CONFIG_IMPR_DET"), 2);

    ClickRow(form->DBGridDocum, 0);
    // The first entry stands for no chained template, so index 1 is the copy.
    form->pConfDocum->lstDocEncad->setCurrentIndex(1);
    EXPECT_EQ(form->pConfDocum->lstDocEncad->currentText(), copy.description);
    answers.Expect("Guardar alterações?", "Cancelar");
    Choose("smnConfDocumCol");
    Save();
    EXPECT_EQ(LoadTemplate(original)->chained, copy.id);

    ClickRow(form->DBGridDocum, 1);
    // The original already leads to the copy, so the copy's own list offers nothing but the empty
    // entry.
    EXPECT_EQ(form->pConfDocum->lstDocEncad->count(), 1) << "a chain never leads back";
    answers.Expect("Confirma Eliminar Configuração?", "Sim");
    form->btEliminarDocum->click();
    // Deleting only marks the template in the session. The row stays until Save, which also
    // removes its items and clears the chain that pointed to it.
    EXPECT_EQ(Count("CONFIG_IMPR_CAB"), 2);
    Save();
    EXPECT_EQ(Count("CONFIG_IMPR_CAB"), 1);
    EXPECT_EQ(Count("CONFIG_IMPR_DET"), 1);
    EXPECT_EQ(LoadTemplate(original)->chained, 0);
}

TEST_F(DesignerTest, ATemplateTravelsToAnotherTypeButNotToAnotherKind)
{
    Store("A/B", {Text("um", TZone::PageHeader, {20, 20, 30, 6})});
    Open();
    ExpectChooser("Exportar Configuração de Impressão", folder.path());
    answers.Expect("Configuração exportada");
    Choose("smnConfDocumExp");
    const QStringList files = QDir(folder.path()).entryList({"Documentos_Fatura_A-B_*.dat"});
    ASSERT_EQ(files.size(), 1);

    // Moves to the next subtype, 16, which has no templates yet, so there is no current one until
    // the import.
    QTest::keyClick(form->lstSubTipo, Qt::Key_Down);
    EXPECT_FALSE(form->Session().Current());
    SavePicture(form.get(), "designer-empty");
    ExpectChooser("Importar Configuração de Impressão", folder.filePath(files.first()));
    answers.Expect("Configuração importada de");
    Choose("smnConfDocumImp");
    // The file comes from subtype 1, but the imported template takes the subtype that is open in
    // the form.
    EXPECT_EQ(Edited().subType, 16);
    EXPECT_EQ(Edited().description, "A/B (import.)");

    Open(TTemplateKind::Ticket);
    ExpectChooser("Importar Configuração de Impressão", folder.filePath(files.first()));
    answers.Expect(".\r\rTipo de Configuração diferente do atual.");
    Choose("smnConfDocumImp");
    // The refused import adds nothing: there are still the original and the one imported template,
    // with one item each.
    EXPECT_EQ(Count("CONFIG_IMPR_CAB"), 2);
    EXPECT_EQ(Count("CONFIG_IMPR_DET"), 2);
}

TEST_F(DesignerTest, ThePreviewShowsUnsavedWorkWithSampleValues)
{
    Store("A", {});
    OpenToEdit();
    Click(In(TZone::Detail, {100, 2}));
    Choose("smnNovoItemC17");
    // The handler runs while the preview is open, which is when GrlImpres can be used. It has to
    // be announced before the click and must close the preview itself. Nothing is saved before the
    // click, so finding the text shows that the preview works from the session.
    answers.Expect("", [](QWidget *) {
        GrlImpres->eProcurar->setText("livro de atas");
        QTest::keyClick(GrlImpres->eProcurar, Qt::Key_Return);
        EXPECT_TRUE(GrlImpres->lbProcurar->text().contains('1')) << GrlImpres->lbProcurar->text().toStdString();
        GrlImpres->tbFech->click();
    });
    form->btPrever->click();
}
