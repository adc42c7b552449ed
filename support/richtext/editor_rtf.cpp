/*
 * A rich-text editor with a toolbar above the text and a hideable bar below it for position and
 * zoom. The tools act directly on RichEdit1, and RefreshToolState reads the format at the cursor
 * back into the tools, so the text alone holds the state. Documents enter and leave as compressed
 * RTF streams, or as RTF and HTML files chosen by the user. A file is first read into a second
 * editor and replaces the text only once it has proved readable. The widget starts read-only until
 * EnableEditing is called.
 */
#include "support/richtext/editor_rtf.h"

#include "frame/dialogs/filechooser.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/startup.h"
#include "platform/files/outputfile.h"
#include "platform/files/pictures.h"
#include "platform/files/wholefile.h"
#include "platform/forms/waitcursor.h"
#include "platform/paper/printer.h"
#include "platform/text/foreign.h"
#include "support/protocol/zorcomaux.h"
#include "support/richtext/rtf.h"

#include <QApplication>
#include <QFileInfo>
#include <QPdfWriter>
#include <QTextList>
#include <QVBoxLayout>

static const char *const DefaultFont = "Verdana";
static constexpr int DefaultSize = 8;
// 150 × 1,048,576 = 157,286,400 bytes. Applies to a file's size in LoadFile and is passed as the
// limit when a stream is unpacked.
static constexpr qint64 LargestText = 150 << 20;
static const char *const TextFilter = "rtf (*.rtf);;htm (*.htm)";
static const char *const PictureFilter =
    "Imagens (*.bmp *.jpg *.jpeg *.png *.gif);;bmp (*.bmp);;jpeg (*.jpg *.jpeg);;png (*.png);;gif (*.gif)";

// As 0xBBGGRR.
static const QList<uint> FewColours{0x000000, 0x800000, 0xFF0000, 0x7D491F, 0x0099FF, 0x0000FF,
                                    0x000080, 0x00FF00, 0x008000, 0x008080, 0x808080, 0xC0C0C0};
static const QList<uint> AllColours{0x000000, 0x333333, 0x808080, 0xC0C0C0, 0xDDDDDD, 0x0000FF, 0x0099FF, 0x00CC99,
                                    0x669933, 0xFF6633, 0x7D491F, 0x800080, 0xFF00FF, 0x00CCFF, 0x00FFFF, 0x00FF00,
                                    0xFFFF00, 0xFFCC00, 0x663399, 0xCC99FF, 0xB3DCFA, 0x99FFFF, 0xCCFFCC, 0xFFFFCC,
                                    0xF0D1C2, 0xE1C7E1, 0x9999E6, 0x99CCFF, 0x80D7EB, 0x80D5B3, 0xE1E6BD, 0xFFCC99,
                                    0xFF99CC, 0x0066FF, 0x008080, 0x008000, 0x808000, 0xFF0000, 0xCC6666, 0x000080,
                                    0x003399, 0x003333, 0x003300, 0x663300, 0x800000, 0x993333};

// The order matters: ConnectFormats and DisableEditing walk through the actions of ToolBar1, which
// BuildLayout puts there, and DisableEditing selects a font that FillLists must have added.
TuEditor_rtf::TuEditor_rtf(QWidget *parent) : QWidget(parent)
{
    BuildLayout();
    FillLists();
    ConnectTools();
    ConnectFormats();
    RichEdit1->setStyleSheet(QString("QTextEdit { font-family: %1; font-size: %2pt; color: black; background: white; }")
                                 .arg(DefaultFont)
                                 .arg(DefaultSize));
    // The style sheet takes effect on polishing. That is forced here, so that it comes before the
    // document gets its own default font, against which RefreshToolState resolves formats.
    RichEdit1->ensurePolished();
    RichEdit1->document()->setDefaultFont(QFont(DefaultFont, DefaultSize));
    // Only shows the state: setChecked does not emit triggered, and a QTextEdit wraps at the
    // widget's width by default.
    ToolWordWrap->setChecked(true);
    ToolBar2->hide();
    setFocusPolicy(Qt::StrongFocus);
    // Whoever gives the focus to the editor gives it to the text.
    setFocusProxy(RichEdit1);
    DisableEditing();
}

QAction *TuEditor_rtf::Tool(const char *glyph, const QString &hint)
{
    return new QAction(ResGlyph(glyph), hint, this);
}

QAction *TuEditor_rtf::Switch(const char *glyph, const QString &hint)
{
    QAction *tool = Tool(glyph, hint);
    tool->setCheckable(true);
    return tool;
}

QComboBox *TuEditor_rtf::List(const QString &hint)
{
    auto *list = new QComboBox(this);
    list->setToolTip(hint);
    // Tab and Enter lead to the text.
    list->setFocusPolicy(Qt::ClickFocus);
    list->setMaxVisibleItems(16);
    return list;
}

void TuEditor_rtf::BuildLayout()
{
    const auto addGroup = [this](const QList<QAction *> &tools) {
        ToolBar1->addSeparator();
        ToolBar1->addActions(tools);
    };
    ToolBar1->setIconSize({20, 20});
    ToolBar1->setStyleSheet(
        "QToolBar { spacing: 1px; padding: 0; border: none; } QToolButton { padding: 2px; min-width: 0; }");
    ToolBar1->addActions({ToolLimpar, Toolabrir, Toolgravar, ToolPrint, ToolImagem});
    addGroup({ToolUndo, ToolRedo});
    ToolBar1->addSeparator();
    for (QComboBox *list : {FontCombo, FontSizeCombo, FontColorCombo})
        ToolBar1->addWidget(list);
    addGroup({ToolBold, ToolUnderline, Toolitalic});
    addGroup({Toolbullet, Toolaleft, Toolacenter, Toolaright});
    addGroup({ToolCopy, ToolCut, ToolPaste});
    addGroup({ToolWordWrap, ToolToolbar2});

    ComboZoom->setParent(ToolBar2);
    ::BuildLayout(ToolBar2, Row{Lposition, Stretch, "Zoom", ComboZoom});
    // There is no layout to ask for until the call above has made one.
    ToolBar2->layout()->setContentsMargins({});
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(3);
    column->addWidget(ToolBar1);
    column->addWidget(RichEdit1, 1);
    column->addWidget(ToolBar2);
}

void TuEditor_rtf::FillLists()
{
    for (const char *name : {"Arial", "Comic San MS", "Courier New", "MS Sans Serif", "MS Serif", "Tahoma",
                             "Times New Roman", "Verdana"}) {
        FontCombo->addItem(name);
        FontCombo->setItemData(FontCombo->count() - 1, QFont(name), Qt::FontRole);
    }
    // Each list keeps its value as item data beside the text, and RefreshToolState finds entries
    // by that data. 8 must stay first, as it serves for sizes that are not listed.
    for (const int size : {8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72})
        FontSizeCombo->addItem(QString::number(size), size);
    for (int percent = 200; percent >= 25; percent -= 25)
        ComboZoom->addItem(QString("%1%").arg(percent), percent);
    ComboZoom->setCurrentText("100%");
    SetFullColours(false);
}

// Replaces the whole list, so the selected colour is lost until the next RefreshToolState.
void TuEditor_rtf::SetFullColours(bool full)
{
    FontColorCombo->clear();
    for (const uint bgr : full ? AllColours : FewColours) {
        // The lowest byte is red: 0x7D491F gives red 1F, green 49, blue 7D, stored as "#1f497d".
        // RefreshToolState looks for the same form of name.
        const QColor colour(int(bgr & 0xFF), int(bgr >> 8 & 0xFF), int(bgr >> 16));
        QPixmap swatch(16, 16);
        swatch.fill(colour);
        FontColorCombo->addItem(swatch, {}, colour.name());
    }
    FontColorCombo->setFixedWidth(FontSizeCombo->sizeHint().width());
}

void TuEditor_rtf::ConnectTools()
{
    connect(ToolLimpar, &QAction::triggered, this, &TuEditor_rtf::Clear);
    connect(Toolabrir, &QAction::triggered, this, &TuEditor_rtf::LoadFile);
    connect(Toolgravar, &QAction::triggered, this, &TuEditor_rtf::SaveFile);
    connect(ToolPrint, &QAction::triggered, this, &TuEditor_rtf::Print);
    connect(ToolImagem, &QAction::triggered, this, &TuEditor_rtf::InsertPictureFile);
    connect(ToolUndo, &QAction::triggered, RichEdit1, &QTextEdit::undo);
    connect(ToolRedo, &QAction::triggered, RichEdit1, &QTextEdit::redo);
    connect(ToolCopy, &QAction::triggered, RichEdit1, &QTextEdit::copy);
    connect(ToolCut, &QAction::triggered, RichEdit1, &QTextEdit::cut);
    connect(ToolPaste, &QAction::triggered, RichEdit1, &QTextEdit::paste);
    // This and the other tools are connected to triggered, which only the user's action emits.
    // RefreshToolState can thus call setChecked without changing the text.
    connect(ToolWordWrap, &QAction::triggered, this,
            [this](bool on) { RichEdit1->setLineWrapMode(on ? QTextEdit::WidgetWidth : QTextEdit::NoWrap); });
    connect(ToolToolbar2, &QAction::triggered, this, &TuEditor_rtf::ApplyZoom);
    connect(ComboZoom, &QComboBox::activated, this, &TuEditor_rtf::ApplyZoom);
    // No one of these signals covers all that the tools show: the text, the undo stack, the
    // position and the typing format change separately.
    connect(RichEdit1, &QTextEdit::textChanged, this, &TuEditor_rtf::RefreshToolState);
    connect(RichEdit1, &QTextEdit::undoAvailable, this, &TuEditor_rtf::RefreshToolState);
    connect(RichEdit1, &QTextEdit::cursorPositionChanged, this, &TuEditor_rtf::RefreshToolState);
    connect(RichEdit1, &QTextEdit::currentCharFormatChanged, this, &TuEditor_rtf::RefreshToolState);
}

void TuEditor_rtf::ConnectFormats()
{
    TRichEdit *text = RichEdit1;
    // The lists use activated for the same reason as the tools use triggered: setting the index in
    // code does not emit it, so showing a format does not apply it.
    connect(FontCombo, &QComboBox::textActivated, text, &QTextEdit::setFontFamily);
    connect(FontSizeCombo, &QComboBox::activated, text,
            [=, this] { text->setFontPointSize(FontSizeCombo->currentData().toInt()); });
    connect(FontColorCombo, &QComboBox::activated, text,
            [=, this] { text->setTextColor(QColor(FontColorCombo->currentData().toString())); });
    connect(ToolBold, &QAction::triggered, text,
            [=](bool on) { text->setFontWeight(on ? QFont::Bold : QFont::Normal); });
    connect(ToolUnderline, &QAction::triggered, text, &QTextEdit::setFontUnderline);
    connect(Toolitalic, &QAction::triggered, text, &QTextEdit::setFontItalic);
    connect(Toolbullet, &QAction::triggered, this, &TuEditor_rtf::SetBullets);
    connect(Toolaleft, &QAction::triggered, text, [=] { text->setAlignment(Qt::AlignLeft); });
    connect(Toolacenter, &QAction::triggered, text, [=] { text->setAlignment(Qt::AlignHCenter); });
    connect(Toolaright, &QAction::triggered, text, [=] { text->setAlignment(Qt::AlignRight); });
    // The shortcuts work while the focus is in this widget or its children, so two editors in one
    // window do not compete. For that the actions must belong to the editor itself; through the
    // toolbar alone, the text would be outside their reach.
    for (const auto &[tool, key] : {std::pair{ToolBold, "Ctrl+B"}, {ToolUnderline, "Ctrl+U"}, {Toolitalic, "Ctrl+I"}}) {
        tool->setShortcut(QKeySequence(key));
        tool->setShortcutContext(Qt::WidgetWithChildrenShortcut);
        addAction(tool);
    }

    // Connected last, and Qt calls slots in the order of connection, so the refresh sees the
    // format already changed. It also puts right a checkable tool that unchecked itself, as when
    // left alignment is clicked while it is in force.
    const auto backToText = [this] {
        RichEdit1->setFocus();
        RefreshToolState();
    };
    for (QAction *tool : ToolBar1->actions())
        connect(tool, &QAction::triggered, this, backToText);
    for (QComboBox *list : {FontCombo, FontSizeCombo, FontColorCombo, ComboZoom})
        connect(list, &QComboBox::activated, this, backToText);
}

void TuEditor_rtf::EnableEditing()
{
    SetEditable(true);
}

void TuEditor_rtf::DisableEditing()
{
    SetEditable(false);
}

void TuEditor_rtf::SetEditable(bool editable)
{
    const QList<QAction *> forReaders{Toolgravar, ToolPrint, ToolCopy, ToolWordWrap, ToolToolbar2};
    // The toolbar's actions include those that wrap the font, size and colour lists, so these are
    // disabled along with the tools.
    for (QAction *tool : ToolBar1->actions())
        tool->setEnabled(editable || forReaders.contains(tool));
    RichEdit1->setReadOnly(!editable);
    // Has to follow setReadOnly, which sets these flags itself and would take the keyboard
    // selection away again.
    if (!editable)
        RichEdit1->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    // Tab types a tab while editing, and leads to the next field while reading.
    RichEdit1->setTabChangesFocus(!editable);
    // RefreshToolState does not touch the lists for a reader, so the default is shown here. While
    // editing, the refresh replaces it at once with the font at the cursor.
    FontCombo->setCurrentText(DefaultFont);
    RefreshToolState();
}

// Runs on nearly every keystroke and cursor movement, and must only read the text: a change made
// here would call it again.
void TuEditor_rtf::RefreshToolState()
{
    const QTextCursor cursor = RichEdit1->textCursor();
    // Counts from 1, where Qt counts from 0. A line is a paragraph here, so the wrapped rows of a
    // long one share a number. This part is kept up to date for readers too.
    Lposition->setText(
        QString("  Linha: %1  Col: %2").arg(cursor.blockNumber() + 1, 3).arg(cursor.positionInBlock() + 1, 3));
    if (RichEdit1->isReadOnly())
        return;
    const QTextCharFormat format = RichEdit1->currentCharFormat();
    // A format holds only what was set expressly. Text without a font of its own takes the rest
    // from the document's default, and so shows Verdana 8.
    const QFont font = format.font().resolve(RichEdit1->document()->defaultFont());
    Toolbullet->setChecked(cursor.currentList());
    ToolUndo->setEnabled(RichEdit1->document()->isUndoAvailable());
    ToolRedo->setEnabled(RichEdit1->document()->isRedoAvailable());
    ToolBold->setChecked(font.bold());
    Toolitalic->setChecked(font.italic());
    ToolUnderline->setChecked(font.underline());
    // A font that is not listed gives -1, which leaves the list blank.
    FontCombo->setCurrentIndex(FontCombo->findText(font.family()));
    // The defaults head their lists.
    FontSizeCombo->setCurrentIndex(std::max(0, FontSizeCombo->findData(font.pointSize())));
    // Colours outside the current list show as black, the first entry. Text without a colour is
    // black as well.
    FontColorCombo->setCurrentIndex(std::max(0, FontColorCombo->findData(format.foreground().color().name())));
    Toolacenter->setChecked(RichEdit1->alignment().testFlag(Qt::AlignHCenter));
    Toolaright->setChecked(RichEdit1->alignment().testFlag(Qt::AlignRight));
    // Left is whatever is neither centred nor right, justified text included.
    Toolaleft->setChecked(!Toolacenter->isChecked() && !Toolaright->isChecked());
}

void TuEditor_rtf::SetBullets(bool bullets)
{
    // Without a selection, start and end are both the cursor's position, so the paragraph at the
    // cursor is the one changed.
    QTextCursor cursor = RichEdit1->textCursor();
    if (bullets) {
        cursor.createList(QTextListFormat::ListDisc);
        return;
    }
    const QTextDocument *document = RichEdit1->document();
    // Makes the removal of several bullets a single step to undo.
    cursor.beginEditBlock();
    for (QTextBlock block = document->findBlock(cursor.selectionStart());
         block.isValid() && block.position() <= cursor.selectionEnd(); block = block.next()) {
        if (QTextList *list = block.textList()) {
            list->remove(block);
            // QTextList::remove adds the list's indent to the paragraph, which would stay set in
            // without its bullet. Only the indent is merged, so alignment and the rest are kept.
            QTextBlockFormat format;
            format.setIndent(0);
            QTextCursor(block).mergeBlockFormat(format);
        }
    }
    cursor.endEditBlock();
}

// Closing the lower bar returns the text to 100%, since the zoom could not be seen or changed
// then. The list keeps its percentage, so opening the bar again restores it.
void TuEditor_rtf::ApplyZoom()
{
    ToolBar2->setVisible(ToolToolbar2->isChecked());
    RichEdit1->SetZoom(ToolToolbar2->isChecked() ? ComboZoom->currentData().toInt() : 100);
}

QByteArray TuEditor_rtf::GetRtfStream() const
{
    return ZCompressStream(WriteRtf(*RichEdit1->document()));
}

void TuEditor_rtf::LoadRtfStream(const QByteArray &stream)
{
    RichEdit1->Load(ZDecompressStream(stream, LargestText));
}

// Needs no widget, so code without an editor can make a stored document, as the synchronisation
// does for a refused number. The default font is set to match that of text typed here.
QByteArray TuEditor_rtf::StreamOfText(const QString &text)
{
    QTextDocument document(text);
    document.setDefaultFont(QFont(DefaultFont, DefaultSize));
    return ZCompressStream(WriteRtf(document));
}

// Takes the way through a stream, so plain text is loaded just like a stored document.
void TuEditor_rtf::SetText(const QString &text)
{
    LoadRtfStream(StreamOfText(text));
}

// Spaces and blank lines do not count as content. An image does: in plain text it is a placeholder
// character, which trimming does not remove.
bool TuEditor_rtf::IsEmpty() const
{
    return RichEdit1->toPlainText().trimmed().isEmpty();
}

// As an edit, so that a slip of the mouse can be undone.
static void RemoveAll(QTextCursor &cursor)
{
    cursor.beginEditBlock();
    cursor.select(QTextCursor::Document);
    cursor.removeSelectedText();
    // One paragraph outlives the removal and may still carry its bullet. It leaves the list first,
    // because that adds to its indent, which the empty block format then clears.
    if (QTextList *list = cursor.currentList())
        list->remove(cursor.block());
    cursor.setBlockFormat({});
    cursor.setBlockCharFormat({});
    cursor.endEditBlock();
}

void TuEditor_rtf::Clear()
{
    QTextCursor cursor(RichEdit1->document());
    RemoveAll(cursor);
    // Moves the visible cursor too, as the edit was made with a separate one. The typing format is
    // reset after that, or new text would keep the old font or colour.
    RichEdit1->setTextCursor(cursor);
    RichEdit1->setCurrentCharFormat({});
}

void TuEditor_rtf::LoadFile()
{
    QFile file(ChooseFileToOpen({.filter = TextFilter, .path = m_fileName, .owner = window()}));
    if (file.fileName().isEmpty())
        return;
    if (!file.open(QFile::ReadOnly) || file.size() > LargestText) {
        Complain("Não foi possível ler o ficheiro:\r" + file.fileName());
        return;
    }
    try {
        // Read apart first: a file that is refused leaves the text as it was.
        const TWaitCursor wait;
        TuEditor_rtf read;
        QByteArray data = file.readAll();
        // A sample of 1000 bytes decides whether the file is HTML; a character cut in half at its
        // end does no harm to that. What is neither RTF nor HTML goes to Load unchanged.
        if (!IsRtf(data) && Qt::mightBeRichText(QString::fromUtf8(data.left(1000)))) {
            // HTML is turned into RTF first, so both kinds of file take the same way from here on.
            const auto page = TForeignPage::Read(QString::fromUtf8(data), read.RichEdit1->document()->defaultFont());
            if (!page)
                throw EUnreadable("O texto é demasiado extenso ou complexo.");
            data = WriteRtf(*page);
        }
        read.RichEdit1->Load(data);
        QTextCursor cursor(RichEdit1->document());
        cursor.beginEditBlock();
        // Ends the edit block even if something below throws. The block in RemoveAll nests within
        // this one, so a single undo brings the former text back.
        const auto oneUndo = qScopeGuard([&cursor] { cursor.endEditBlock(); });
        RemoveAll(cursor);
        InsertRtf(cursor, WriteRtf(*read.RichEdit1->document()));
        // Set only now, so a refused file does not become the name offered next time.
        m_fileName = file.fileName();
    } catch (const EUnreadable &error) {
        Complain(error.Text());
    }
}

void TuEditor_rtf::SaveFile()
{
    const QString fileName = ChooseFileToSave({.filter = TextFilter, .path = m_fileName, .owner = window()});
    if (fileName.isEmpty())
        return;
    // Kept before writing, so after a failed attempt the same name is offered again.
    m_fileName = fileName;
    try {
        // The ending alone decides, in upper or lower case: "Carta.HTM" is written as HTML, a name
        // with another ending as RTF.
        SaveWholeFile(fileName, fileName.endsWith(".htm", Qt::CaseInsensitive)
                                    ? RichEdit1->Html(QFileInfo(fileName).fileName())
                                    : WriteRtf(*RichEdit1->document()));
    } catch (const EOutputError &error) {
        Complain(error.Text());
    }
}

void TuEditor_rtf::InsertPictureFile()
{
    const QString fileName = ChooseFileToOpen({.title = "Inserir Imagem", .filter = PictureFilter, .owner = window()});
    if (fileName.isEmpty())
        return;
    const QImage picture = ReadPictureFile(fileName);
    if (picture.isNull())
        Complain("O ficheiro não é uma imagem:\r" + fileName);
    RichEdit1->AddPicture(picture);
}

void TuEditor_rtf::Print()
{
    // 150 dots of a usual printer.
    constexpr double MarginMm = 6.35;
    const TWaitCursor wait;
    // The name is fixed, so each printing overwrites the file of the one before.
    const QString fileName = GetSessionTempDir() + "/texto.pdf";
    {
        // The writer lives only within this block, so the file is finished and closed before
        // PrintPdfFile gets it.
        QPdfWriter paper(fileName);
        paper.setPageLayout({QPageSize(QPageSize::A4),
                             QPageLayout::Portrait,
                             {MarginMm, MarginMm, MarginMm, MarginMm},
                             QPageLayout::Millimeter});
        // A copy is laid out, because a page size set on the live document would rearrange the
        // text on screen.
        const std::unique_ptr<QTextDocument> pages(RichEdit1->document()->clone());
        // With a page size set, QTextDocument::print keeps the document's own pages and adds no
        // margins. The size is the area inside the margins, 210 - 2 × 6.35 = 197.3 mm wide, in
        // pixels of the screen's resolution, in which the text is measured.
        pages->setPageSize(paper.pageLayout().paintRectPixels(logicalDpiX()).size());
        pages->print(&paper);
    }
    const QString failure = PrintPdfFile(fileName, {QApplication::applicationName()}, {}, {});
    if (!failure.isEmpty())
        Complain(failure);
}

void TuEditor_rtf::Complain(const QString &text)
{
    ShowGrlMessage(text, GrlKind::Error, gbOk, {.owner = window()});
}
