/*
 * Shows a text in a window for reading or editing, with printing through a temporary PDF file. The
 * options decide between plain and rich text, whether it can be changed and how long it may
 * become. ShowMemoEditor writes the text back only when the window closes with Ok, so a cancel
 * leaves the caller's text untouched.
 */
#include "frame/dialogs/memoeditor.h"

#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "platform/forms/waitcursor.h"
#include "platform/paper/printer.h"

#include <QApplication>
#include <QPdfWriter>
#include <QTemporaryDir>
#include <QTextCursor>

bool ShowMemoEditor(const QString &title, QString &text, const TMemoOptions &options)
{
    TGrlEditMemo editor(title, text, options);
    if (editor.ShowModal() != mrOk)
        return false;
    text = editor.Text();
    return true;
}

// Cuts the excess just before the cursor, so what was entered last gives way and not the end of
// the text. With a limit of 10, pasting 5 characters at position 3 into 8 gives 13 and a cursor at
// 8; positions 5 to 8 go, and 2 pasted characters stay.
static void Shorten(QTextEdit *text, int maxLength)
{
    const int excess = int(text->toPlainText().size()) - maxLength;
    if (excess <= 0)
        return;
    QTextCursor entered = text->textCursor();
    const int end = entered.selectionEnd();
    // Joined to the edit before it, so one undo takes back the entry together with its cut.
    entered.joinPreviousEditBlock();
    entered.setPosition(end);
    entered.setPosition(std::max(0, end - excess), QTextCursor::KeepAnchor);
    entered.removeSelectedText();
    entered.endEditBlock();
}

// Acts on changes only; a text that is already too long stays until the next one. The cut changes
// the text too, and the call that follows from it normally finds no excess.
void LimitLength(QTextEdit *text, int maxLength)
{
    QObject::connect(text, &QTextEdit::textChanged, text, [text, maxLength] { Shorten(text, maxLength); });
}

TGrlEditMemo::TGrlEditMemo(const QString &title, const QString &text, const TMemoOptions &options)
    : TGrlForm(options.owner), m_options(options)
{
    setWindowTitle(title + (options.editable ? " [Editar]" : " [Ver]"));
    eMemo->setAcceptRichText(options.richText);
    eMemo->setReadOnly(!options.editable);
    eMemo->setMinimumSize(560, 320);
    // Tab leaves the text, as in every other field.
    eMemo->setTabChangesFocus(true);
    // Rich text is returned as HTML, whose length the count of plain characters would not measure.
    // A text that is only read is shown whole.
    const bool limited = options.editable && !options.richText && options.maxLength > 0;
    if (options.richText)
        eMemo->setText(text);
    else
        eMemo->setPlainText(limited ? text.left(options.maxLength) : text);
    if (limited)
        LimitLength(eMemo, options.maxLength);
    // Matches the wrapping that QTextEdit starts with, so the signal need not be connected yet.
    chkWordWrap->setChecked(true);

    LoadResGlyph(btLimpar, "clean");
    LoadResGlyph(btImprim, "print");
    LoadResGlyph(btGuardar, "ok");
    LoadResGlyph(btFech, "cancel");
    btLimpar->setToolTip("Limpar texto");
    btImprim->setToolTip("Imprimir texto");
    btGuardar->setToolTip("Guardar texto");
    btFech->setToolTip("Fechar janela");
    SetModalResult(btGuardar, mrOk);
    SetModalResult(btFech, mrCancel);
    SetCancelButton(btFech);
    SetAsksBeforeDiscarding(options.editable);
    connect(chkWordWrap, &QCheckBox::toggled, this,
            [this](bool wrap) { eMemo->setLineWrapMode(wrap ? QTextEdit::WidgetWidth : QTextEdit::NoWrap); });
    connect(btLimpar, &QPushButton::clicked, this, [this] {
        // Not clear(): that would take the way back too.
        eMemo->selectAll();
        eMemo->textCursor().removeSelectedText();
        eMemo->setFocus();
    });
    connect(btImprim, &QPushButton::clicked, this, &TGrlEditMemo::Print);

    SetLayout(Column{Fill(eMemo), Row{chkWordWrap, Stretch, btLimpar, btImprim, btGuardar, btFech}});
    btLimpar->setVisible(options.editable);
    btGuardar->setVisible(options.editable);
}

QString TGrlEditMemo::Text() const
{
    return m_options.richText ? eMemo->toHtml() : eMemo->toPlainText();
}

void TGrlEditMemo::Print()
{
    const TWaitCursor wait;
    const QTemporaryDir folder;
    const QString fileName = folder.filePath("texto.pdf");
    {
        // The writer finishes the file when it is destroyed, so this block must end before the
        // file is printed.
        QPdfWriter pages(fileName);
        eMemo->document()->print(&pages);
    }
    const QString title = QApplication::applicationDisplayName() + " - " + windowTitle();
    // An empty text means success. The temporary folder is deleted with the PDF when this method
    // returns.
    const QString error = PrintPdfFile(fileName, {title}, {}, {});
    if (!error.isEmpty())
        ShowGrlMessage(error, GrlKind::Error, gbOk, {.owner = this});
    eMemo->setFocus();
}
