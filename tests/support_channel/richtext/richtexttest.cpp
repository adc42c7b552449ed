/*
 * Puts the rich text editor, its RTF reader and its RTF writer through their paces: text typed or
 * pasted is written and read back, and foreign or damaged RTF is loaded. TuEditor_rtf carries the
 * toolbar around a TRichEdit and exchanges compressed streams, while TRichEdit and WriteRtf deal
 * in plain RTF. A text that is too large or complex must end in EUnreadable with a message for the
 * user, not in a crash or a long wait. The remaining tests cover what may be fetched by a paste or
 * opened by a click.
 */
#include "support/protocol/zorcomaux.h"
#include "support/richtext/editor_rtf.h"
#include "support/richtext/rtf.h"
#include "tests/support/browser.h"
#include "tests/support_channel/standin.h"

#include <gmock/gmock.h>

#include <QMimeData>
#include <QTest>

#include <ctime>

using testing::HasSubstr;

// A bitmap of one point.
static const QByteArray Dot = "28000000010000000100000001001800" + QByteArray(48, '0') + "0000ff00";

// Gives the format of the last character of the first match, since the cursor stands behind it. If
// the text is not found, the cursor is null and the format is empty.
static QTextCharFormat FormatOf(const TuEditor_rtf &editor, const QString &text)
{
    return editor.RichEdit1->document()->find(text).charFormat();
}

// The text is read back by a second editor and also by unrtf, so that a mistake shared by our own
// writer and reader shows as well.
TEST(RichText, WhatIsWrittenIsReadBackAndByOthers)
{
    TuEditor_rtf editor;
    editor.EnableEditing();
    TRichEdit *text = editor.RichEdit1;
    editor.Toolacenter->trigger();
    editor.ToolBold->trigger();
    text->insertPlainText("Ação");
    // Toggles bold off again, so just "Ação" is bold. What follows holds RTF's own signs, a Greek
    // letter and a character that needs two UTF-16 units.
    editor.ToolBold->trigger();
    text->insertPlainText(" {a\\b} Ω😀\n\n");
    editor.Toolaleft->trigger();
    editor.Toolbullet->trigger();
    text->setTextColor(Qt::red);
    text->setFontPointSize(14);
    text->insertPlainText("ponto");
    QImage picture(5, 3, QImage::Format_RGB32);
    picture.fill(Qt::green);
    // A single blue point in one corner would give away rows written upside down, a mirrored
    // picture, or red and blue exchanged.
    picture.setPixelColor(4, 0, Qt::blue);
    text->AddPicture(picture);
    editor.ToolToolbar2->trigger();
    // Zoom belongs to the view. The sizes of 8 and 14 expected below show that it does not get
    // into the written text.
    text->SetZoom(200);

    TuEditor_rtf viewer;
    viewer.LoadRtfStream(editor.GetRtfStream());
    const QTextDocument &read = *viewer.RichEdit1->document();
    EXPECT_EQ(read.toPlainText(), text->toPlainText());
    // Writing what was read gives the same bytes, so repeated loading and saving changes nothing.
    EXPECT_EQ(viewer.GetRtfStream(), editor.GetRtfStream());
    EXPECT_EQ(FormatOf(viewer, "Ação").fontWeight(), QFont::Bold);
    EXPECT_EQ(FormatOf(viewer, "Ação").font().family(), "Verdana");
    EXPECT_EQ(FormatOf(viewer, "Ação").fontPointSize(), 8);
    EXPECT_EQ(FormatOf(viewer, "ponto").fontPointSize(), 14);
    EXPECT_TRUE(read.lastBlock().textList());
    EXPECT_EQ(PictureOf(read, FormatOf(viewer, "\ufffc").toImageFormat()), picture);
    EXPECT_THAT(viewer.RichEdit1->Html("a.htm").toStdString(), HasSubstr("src=\"data:image/png;base64,"));

    const QTemporaryDir folder;
    QProcess other;
    // unrtf leaves the pictures as files in its working directory, where they are looked for
    // below.
    other.setWorkingDirectory(folder.path());
    other.start("unrtf", {"--html", WriteFile(folder.filePath("a.rtf"), WriteRtf(read))});
    // Also fails if unrtf could not be started.
    ASSERT_TRUE(other.waitForFinished(-1));
    const std::string html = other.readAllStandardOutput().toStdString();
    for (const char *expected :
         {"<center>", "<b>A&ccedil;&atilde;o</b>", "{a\\b}", "&Omega;", "#ff0000", "ponto", "<img"})
        EXPECT_THAT(html, HasSubstr(expected));
    const QFileInfoList pictures = QDir(folder.path()).entryInfoList({"pict*"});
    ASSERT_EQ(pictures.size(), 1);
    // The format is named because a "dib" has no file header by which it could be recognised.
    EXPECT_EQ(QImage::fromData(ContentOf(pictures[0].filePath()), "dib"), picture);
}

TEST(RichText, EveryEnterMakesALineInTheSameFormat)
{
    TuEditor_rtf editor;
    editor.EnableEditing();
    const auto type = [&editor](const char *text) { QTest::keyClicks(editor.RichEdit1, text); };
    editor.Toolacenter->trigger();
    editor.ToolBold->trigger();
    type("um\r\r\rdois\r");
    editor.Toolbullet->trigger();
    // Three Enters but two line breaks: the second Enter after "outro" falls on an empty bullet
    // and ends the list instead of adding a line. "fim" therefore stands outside the list, yet
    // keeps bold and centring.
    type("ponto\routro\r\rfim");

    const QTextDocument &text = *editor.RichEdit1->document();
    EXPECT_EQ(text.toPlainText().toStdString(), "um\n\n\ndois\nponto\noutro\nfim") << "an empty bullet ends its list";
    for (const QString word : {"dois", "outro", "fim"}) {
        SCOPED_TRACE(word.toStdString());
        EXPECT_EQ(FormatOf(editor, word).fontWeight(), QFont::Bold);
        EXPECT_EQ(text.find(word).blockFormat().alignment(), Qt::AlignHCenter);
        EXPECT_EQ(text.find(word).currentList() != nullptr, word == "outro");
    }
}

TEST(RichText, ReadsOthersAndSurvivesHostileOnes)
{
    const QByteArray tooMuch = "O texto é demasiado extenso ou complexo.";
    const struct
    {
        const char *name;
        QByteArray rtf, shown;
    } cases[] = {
        {"a word processor's", R"({\rtf1{\fonttbl{\f0{\*\panose 02}Arial;}}{\info{\title t}}{\*\generator g;}Ol\'e1\par
\uc2\u8364\'80\'80 b\line c\par})",
         "Olá\n€ b\nc"},
        {"a bitmap inside a metafile",
         "{\\rtf1{\\pict\\wmetafile8 " + QByteArray(36, '0') + "24000000430f" + QByteArray(44, '0') + Dot + "}}",
         "\ufffc"},
        {"objects and files", R"({\rtf1 a{\object{\*\objdata 4d5a}}{\field{\*\fldinst INCLUDETEXT "/etc/passwd"}}b})",
         "ab"},
        {"marks of the document's own", R"({\rtf1 a\u-560?\u-4?\u8233?\'00b})", "ab"},
        {"numbers beyond measure", R"({\rtf1\fs99999999999\cf-7\f5\uc-1 a\bin-5 b\bin999999999999 c})", "ab"},
        {"cut off", R"({\rtf1 a{\b b\')", "ab"},
        {"closed too often", R"({\rtf1 a}}}b)", "a"},
        {"endless groups", "{\\rtf1" + QByteArray(100'000, '{'), tooMuch},
        {"endless text", "{\\rtf1 " + QByteArray(1'000'000, 'a'), tooMuch},
        {"endless paragraphs", "{\\rtf1 " + QByteArray("\\par").repeated(100'000), tooMuch},
        {"a huge picture", "{\\rtf1{\\pict\\dibitmap0 28000000102700001027000001001800" + QByteArray(48, '0') + "}}",
         "O texto tem imagens demasiado grandes."},
    };
    // One editor takes the cases in turn, so a refused text must not spoil the next.
    TRichEdit text;
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        try {
            text.Load(c.rtf);
            EXPECT_EQ(text.toPlainText().toStdString(), c.shown.toStdString());
        } catch (const EUnreadable &error) {
            EXPECT_EQ(error.Text().toStdString(), c.shown.toStdString());
        }
    }
}

TEST(RichText, TheCostliestTextsThatAreReadAreShownSoon)
{
    const auto paragraphs = [](const QByteArray &one, int length) {
        return "{\\rtf1\\uc0 " + (one.repeated(length) + "\\par ").repeated(190'000 / (length * 2)) + '}';
    };
    const QByteArray turn = "a\\u1488 ";
    // read tells whether the text is to be accepted. The same amount of text is refused or taken
    // depending on how often direction or script changes within one paragraph.
    const struct
    {
        const char *name;
        QByteArray rtf;
        bool read;
    } cases[] = {
        {"directions that change with each letter", paragraphs(turn, 95'000), false},
        {"as often as they may in a paragraph", paragraphs(turn, 250), true},
        {"scripts that change with each letter", paragraphs("a\\u1073 ", 95'000), false},
        {"as often as they may", paragraphs("a\\u1073 ", 1000), true},
        {"numbers in a text from right to left", paragraphs("1\\u1488 ", 250), true},
        {"one paragraph of as many characters as there may be", paragraphs("a ", 95'000), true},
        {"a picture after each letter", "{\\rtf1 " + ("a{\\pict\\dibitmap0 " + Dot + "}").repeated(3000) + '}', true},
        {"formats that change with each letter", "{\\rtf1 " + QByteArray("{\\b a}b").repeated(4900) + '}', true},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        TRichEdit text;
        text.resize(600, 400);
        text.show();
        // Processor time, so that other work on the machine hardly counts.
        const std::clock_t start = std::clock();
        try {
            text.Load(c.rtf);
            EXPECT_TRUE(c.read);
        } catch (const EUnreadable &) {
            EXPECT_FALSE(c.read);
        }
        // Loading alone may put off the layout. Grabbing forces it and the painting, and the new
        // width makes the lines break afresh.
        text.grab();
        text.resize(500, 400);
        text.grab();
        EXPECT_LT(double(std::clock() - start) / CLOCKS_PER_SEC, 15);
    }
}

TEST(RichText, APageBringsOnlyThePicturesThatItCarries)
{
    const QTemporaryDir folder;
    QImage picture(5, 3, QImage::Format_RGB32);
    picture.fill(Qt::green);
    const QString secret = folder.filePath("segredo.png");
    ASSERT_TRUE(picture.save(secret));
    const QString carried = "data:image/png;base64," + ContentOf(secret).toBase64();
    // A file on this computer must not get into the text through a pasted page, whether named by
    // URL or by plain path. A picture carried inside the page itself may.
    for (const auto &[address, shown] :
         {std::pair{QUrl::fromLocalFile(secret).toString(), false}, {secret, false}, {carried, true}}) {
        SCOPED_TRACE(address.toStdString());
        const QString html = "<html><body>antes<img alt=\"x\" src=\"" + address + "\">depois</body></html>";
        QMimeData clipboard;
        clipboard.setHtml(html);
        // Makes the protected method public, so the test can paste without touching the system's
        // clipboard.
        class TPasted : public TRichEdit
        {
        public:
            using TRichEdit::insertFromMimeData;
        } pasted;
        pasted.insertFromMimeData(&clipboard);
        EXPECT_THAT(pasted.toPlainText().toStdString(), testing::AllOf(HasSubstr("antes"), HasSubstr("depois")));
        EXPECT_EQ(WriteRtf(*pasted.document()).contains("\\pict"), shown);
    }
}

TEST(RichText, OpensOnlyWebAndMailAddresses)
{
    const auto link = [](const QByteArray &address) {
        return R"({\rtf1{\field{\*\fldinst HYPERLINK ")" + address + R"("}{\fldrslt carregue aqui}}})";
    };
    // Of the mail address just the recipient survives, so a link cannot attach a file. A bare www
    // address in the text becomes a link without the full stop after it. An empty string means
    // that nothing is opened.
    const std::pair<QByteArray, QString> cases[] = {{link("https://orvik.pt/a"), "https://orvik.pt/a"},
                                                    {link("mailto:a@orvik.pt?attach=/etc/passwd"), "mailto:a@orvik.pt"},
                                                    {"{\\rtf1 www.orvik.pt/ajuda.}", "http://www.orvik.pt/ajuda"},
                                                    {link("file:///etc/passwd"), ""},
                                                    {link("/etc"), ""},
                                                    {link("smb://host/share"), ""}};
    TRichEdit text;
    text.show();
    for (const auto &[rtf, opened] : cases) {
        SCOPED_TRACE(rtf.toStdString());
        TBrowser browser;
        text.Load(rtf);
        QTextCursor inside(text.document());
        // Position 5 lies inside the link text in each of these cases.
        inside.setPosition(5);
        QTest::mouseClick(text.viewport(), Qt::LeftButton, {}, text.cursorRect(inside).center());
        EXPECT_EQ(browser.opened.join(' '), opened);
    }
}

TEST(RichText, ToolsFollowTheTextAndTheMode)
{
    TuEditor_rtf editor;
    // LoadRtfStream takes the compressed form, the same that GetRtfStream returns.
    editor.LoadRtfStream(ZCompressStream(R"({\rtf1\qr\i\fs26 treze})"));
    // Before EnableEditing the editor only shows: the key has no effect, and just the tools that
    // leave the text alone are enabled.
    QTest::keyClicks(editor.RichEdit1, "x");
    EXPECT_EQ(editor.RichEdit1->toPlainText(), "treze");
    EXPECT_FALSE(editor.ToolPaste->isEnabled() || editor.FontCombo->isEnabled());
    EXPECT_TRUE(editor.ToolCopy->isEnabled() && editor.ToolPrint->isEnabled() && editor.Toolgravar->isEnabled());

    editor.EnableEditing();
    EXPECT_EQ(editor.Lposition->text(), "  Linha:   1  Col:   1");
    EXPECT_EQ(editor.FontSizeCombo->currentText(), "8");
    EXPECT_TRUE(editor.Toolitalic->isChecked() && editor.Toolaright->isChecked() && !editor.Toolaleft->isChecked());

    editor.RichEdit1->selectAll();
    editor.ToolCut->trigger();
    editor.ToolPaste->trigger();
    editor.ToolPaste->trigger();
    EXPECT_EQ(editor.RichEdit1->toPlainText(), "trezetreze");
    EXPECT_TRUE(FormatOf(editor, "treze").fontItalic());
    // Clearing with the tool can be undone, while SetText starts a new text with nothing to go
    // back to.
    editor.ToolLimpar->trigger();
    EXPECT_TRUE(editor.IsEmpty());
    editor.ToolUndo->trigger();
    EXPECT_EQ(editor.RichEdit1->toPlainText(), "trezetreze");
    editor.SetText("");
    EXPECT_FALSE(editor.ToolUndo->isEnabled());
}
