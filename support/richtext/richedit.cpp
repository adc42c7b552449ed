/*
 * Gives a text editor that takes in RTF, pictures, web pages and plain text, and that marks
 * addresses and opens them on a click. Load and paste end in the same two ways in: InsertRtf for
 * RTF and InsertPlainText for the rest, both of which can raise EUnreadable. Zoom and address
 * marks are laid over the text by a highlighter, so they never enter the document's own formats.
 * The pointer shape and the click both ask AddressAt, so the hand appears just where a click would
 * open something.
 */
#include "support/richtext/richedit.h"

#include "frame/dialogs/showaddress.h"
#include "frame/forms/grlmessage.h"
#include "platform/files/pictures.h"
#include "platform/system/shell.h"
#include "platform/text/foreign.h"
#include "platform/text/text1252.h"
#include "support/protocol/zorcomaux.h"
#include "support/richtext/rtf.h"

#include <QAbstractTextDocumentLayout>
#include <QMimeData>
#include <QMouseEvent>
#include <QSyntaxHighlighter>

static const char *const RtfType = "text/rtf";

static QRegularExpressionMatchIterator AddressesIn(const QString &text)
{
    // The last character must be a letter, digit, underscore or one of / = #, so a full stop or
    // bracket after an address stays outside it. The excluded fffc is the character that stands
    // for a picture in a block's text.
    static const QRegularExpression address(R"(\b(https?://|www\.|mailto:)[^\s<>"\x{fffc}]*[\w/=#])",
                                            QRegularExpression::CaseInsensitiveOption);
    return address.globalMatch(text);
}

QUrl LinkAddress(const QString &text)
{
    const QUrl url = AddressOf(text);
    // Some mail programs attach the file that a query names.
    if (url.scheme() == "mailto")
        return url.adjusted(QUrl::RemoveQuery);
    return url.scheme() == "http" || url.scheme() == "https" ? url : QUrl();
}

// What is only shown, and no part of the text: the marks of addresses, and the zoom.
class TTextMarker : public QSyntaxHighlighter
{
public:
    explicit TTextMarker(TRichEdit *edit) : QSyntaxHighlighter(edit->document()), m_edit(edit) {}

protected:
    // Two passes over one block: first the fragments, for links and zoom, then the addresses found
    // in the plain text. The second pass must come last, because setFormat replaces what was set
    // before on the same characters.
    void highlightBlock(const QString &text) override
    {
        for (auto part = currentBlock().begin(); !part.atEnd(); ++part) {
            const QTextCharFormat own = part.fragment().charFormat();
            QTextCharFormat shown = LinkAddress(own.anchorHref()).isValid() ? AsLink({}) : QTextCharFormat();
            // The size comes from the text's own format, with the default font filling in where
            // none is set. Text of 12 points at a zoom of 150 is shown at 18, while the document
            // still says 12.
            if (m_edit->Zoom() != 100)
                shown.setFontPointSize(own.font().resolve(document()->defaultFont()).pointSizeF() * m_edit->Zoom()
                                       / 100);
            if (shown.propertyCount() > 0)
                setFormat(part.fragment().position() - currentBlock().position(), part.fragment().length(), shown);
        }
        for (const QRegularExpressionMatch &address : AddressesIn(text)) {
            const int start = int(address.capturedStart());
            // Builds on the format already shown at the start of the address, or the zoomed size
            // from the first pass would be lost.
            setFormat(start, int(address.capturedLength()), AsLink(format(start)));
        }
    }

private:
    static QTextCharFormat AsLink(QTextCharFormat format)
    {
        format.setForeground(Qt::blue);
        format.setFontUnderline(true);
        return format;
    }

    TRichEdit *m_edit;
};

TRichEdit::TRichEdit(QWidget *parent) : QTextEdit(parent), m_marker(new TTextMarker(this))
{
    setAcceptDrops(false);
    viewport()->setAcceptDrops(false);
    // Without tracking, moves arrive only while a button is held, and the pointer would not change
    // over an address.
    viewport()->setMouseTracking(true);
}

static void InsertPlainText(QTextCursor &cursor, const QString &text)
{
    constexpr int Longest = 200'000;
    // Checked before the insertion, so a refused text leaves nothing behind. A text of exactly
    // 200,000 characters still passes this length test.
    if (text.size() > Longest || !IsCheapToShow(text))
        throw EUnreadable("O texto é demasiado extenso ou complexo.");
    cursor.insertText(text);
}

void TRichEdit::Load(const QByteArray &data)
{
    // Without the attributes and pictures of the text before.
    setCurrentCharFormat({});
    document()->clear();
    QTextCursor cursor(document());
    if (IsRtf(data))
        InsertRtf(cursor, data);
    else
        InsertPlainText(cursor, FromAnsi(data));
    // Undo must not take away the text just loaded. When an insertion raises, this line is not
    // reached; the old content is gone by then, and the part of an RTF read so far remains.
    document()->clearUndoRedoStacks();
    moveCursor(QTextCursor::Start);
}

QByteArray TRichEdit::Html(const QString &title) const
{
    // Works on a copy, so that the title does not end up in the document being edited.
    const std::unique_ptr<QTextDocument> page(document()->clone());
    page->setMetaInformation(QTextDocument::DocumentTitle, title);
    QByteArray html = page->toHtml().toUtf8();
    for (const QTextFormat &format : page->allFormats()) {
        if (format.isImageFormat()) {
            const QByteArray picture = WritePicture(PictureOf(*document(), format.toImageFormat()), "PNG");
            // The HTML refers to a picture by its resource name, which InsertPicture makes unique,
            // so a plain replacement of the bytes hits the right one. If two formats share a name,
            // the first round replaces every use and the later one finds nothing.
            html.replace(format.toImageFormat().name().toUtf8(), "data:image/png;base64," + picture.toBase64());
        }
    }
    return html;
}

void TRichEdit::AddPicture(const QImage &picture)
{
    constexpr int LongestSide = 1920;
    if (picture.isNull())
        return;
    // A picture of 3840 by 2160 is stored as 1920 by 1080; a smaller one is kept as it is. The
    // size at which it is shown is settled separately in InsertPicture.
    const bool fits = std::max(picture.width(), picture.height()) <= LongestSide;
    QTextCursor cursor = textCursor();
    InsertPicture(
        cursor,
        fits ? picture : picture.scaled(LongestSide, LongestSide, Qt::KeepAspectRatio, Qt::SmoothTransformation));
    setTextCursor(cursor);
}

void TRichEdit::SetZoom(int percent)
{
    // Only a real change is worth going through the whole document again.
    if (std::exchange(m_zoom, percent) != percent)
        m_marker->rehighlight();
}

QMimeData *TRichEdit::createMimeDataFromSelection() const
{
    const QTextCursor selection = textCursor();
    auto *data = new QMimeData;
    // Pictures would otherwise leave their placeholder character in the plain text.
    data->setText(selection.selection().toPlainText().remove(QChar::ObjectReplacementCharacter));
    data->setData(RtfType, WriteRtf(*document(), selection.selectionStart(), selection.selectionEnd()));
    return data;
}

bool TRichEdit::canInsertFromMimeData(const QMimeData *source) const
{
    return source->hasImage() || source->hasFormat(RtfType) || QTextEdit::canInsertFromMimeData(source);
}

void TRichEdit::insertFromMimeData(const QMimeData *source)
{
    // Tries the richest form first: RTF, then a picture, then HTML turned into RTF, then plain
    // text. If the HTML gives no page, rtf stays as it was and the plain text is used.
    QByteArray rtf = source->data(RtfType);
    if (!IsRtf(rtf) && source->hasImage()) {
        AddPicture(source->imageData().value<QImage>());
        return;
    }
    // By way of RTF, so that the user sees what will be sent.
    if (!IsRtf(rtf) && source->hasHtml()) {
        if (const auto page = TForeignPage::Read(source->html(), document()->defaultFont()))
            rtf = WriteRtf(*page);
    }
    QTextCursor cursor = textCursor();
    try {
        if (IsRtf(rtf))
            InsertRtf(cursor, rtf);
        else
            InsertPlainText(cursor, source->text());
    } catch (const EUnreadable &error) {
        ShowGrlMessage("Não foi possível colar tudo.\r\r" + error.Text(), GrlKind::Warning, gbOk, {.owner = window()});
    }
    // textCursor() gave a copy, so the moved cursor has to be put back. This also happens after an
    // error, and the cursor then stands behind whatever was inserted.
    setTextCursor(cursor);
}

void TRichEdit::keyPressEvent(QKeyEvent *event)
{
    if (event->matches(QKeySequence::InsertParagraphSeparator) && !isReadOnly())
        BreakParagraph();
    else
        QTextEdit::keyPressEvent(event);
}

// On an empty line Qt would make no new one, and throw the format away instead.
void TRichEdit::BreakParagraph()
{
    QTextCursor cursor = textCursor();
    QTextCharFormat format = cursor.charFormat();
    // A link ends with its paragraph; otherwise text typed on the new line would still belong to
    // it.
    format.clearProperty(QTextFormat::IsAnchor);
    format.clearProperty(QTextFormat::AnchorHref);
    QTextBlockFormat paragraph = cursor.blockFormat();
    if (cursor.currentList() && cursor.block().text().isEmpty() && !cursor.hasSelection()) {
        // Enter on an empty list item takes the paragraph out of its list instead of adding
        // another empty item.
        paragraph.setObjectIndex(-1);
        cursor.setBlockFormat(paragraph);
    } else {
        cursor.insertBlock(paragraph, format);
    }
    cursor.setCharFormat(format);
    setTextCursor(cursor);
}

QUrl TRichEdit::AddressAt(QPoint position) const
{
    // A link's own target decides alone. If it is neither web nor mail, the answer is invalid even
    // when the visible text looks like an address.
    if (const QString anchor = anchorAt(position); !anchor.isEmpty())
        return LinkAddress(anchor);
    const QTextCursor cursor = cursorForPosition(position);
    // Strictly inside: a click beside or below an address puts the cursor at its edge.
    for (const QRegularExpressionMatch &address : AddressesIn(cursor.block().text())) {
        // For an address from 5 to 20, the positions 6 to 19 count. The test of the bottom edge
        // leaves out clicks in the empty space below the line.
        if (cursor.positionInBlock() > address.capturedStart() && cursor.positionInBlock() < address.capturedEnd()
            && cursorRect(cursor).bottom() >= position.y())
            return LinkAddress(address.captured());
    }
    return {};
}

void TRichEdit::mouseMoveEvent(QMouseEvent *event)
{
    QTextEdit::mouseMoveEvent(event);
    viewport()->setCursor(AddressAt(event->pos()).isValid() ? Qt::PointingHandCursor : Qt::IBeamCursor);
}

void TRichEdit::mouseReleaseEvent(QMouseEvent *event)
{
    QTextEdit::mouseReleaseEvent(event);
    const QUrl address = AddressAt(event->pos());
    // Asked after the base class has finished the selection, so dragging across an address to
    // select it does not open it.
    if (event->button() == Qt::LeftButton && !textCursor().hasSelection() && address.isValid())
        ShowAddress(address, this);
}
