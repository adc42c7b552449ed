/*
 * Shows a text in a modal window to be read, edited or printed, as plain or rich text according to
 * the options. ShowMemoEditor runs the window and changes the caller's text only when it ends with
 * mrOk. While a plain text with a maximum length is edited, KeepLength runs after each change and
 * cuts what is too much.
 */
#include "frame/memoeditor.h"

#include "frame/glyphs.h"
#include "frame/grlmessage.h"
#include "platform/waitcursor.h"

#include <QApplication>
#include <QPrintDialog>
#include <QPrinter>
#include <QPrinterInfo>
#include <QTextCursor>

bool ShowMemoEditor(const QString &title, QString &text, const TMemoOptions &options)
{
    TGrlEditMemo editor(title, text, options);
    if (editor.ShowModal() != mrOk)
        return false;
    text = editor.Text();
    return true;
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
    // setText guesses the format, so a plain text that contains tags could lose them; setPlainText
    // keeps them as characters.
    if (options.richText)
        eMemo->setText(text);
    else
        eMemo->setPlainText(text);
    if (options.editable && !options.richText && options.maxLength > 0) {
        // Called once directly, as the text given may already be too long and was set before the
        // signal is connected.
        KeepLength();
        connect(eMemo, &QTextEdit::textChanged, this, &TGrlEditMemo::KeepLength);
    }
    // QTextEdit wraps at the widget's width from the start, so it does no harm that toggled is
    // connected only later.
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
    connect(chkWordWrap, &QCheckBox::toggled, this, [this](bool wrap) {
        eMemo->setLineWrapMode(wrap ? QTextEdit::WidgetWidth : QTextEdit::NoWrap);
    });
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

void TGrlEditMemo::KeepLength()
{
    const int excess = int(eMemo->toPlainText().size()) - m_options.maxLength;
    if (excess <= 0)
        return;
    // The cut is at the end, wherever the user typed: of 12 characters with a limit of 10, the
    // last 2 go. Removing them fires textChanged again, and that inner call finds no excess and
    // returns.
    QTextCursor end(eMemo->document());
    end.movePosition(QTextCursor::End);
    end.movePosition(QTextCursor::PreviousCharacter, QTextCursor::KeepAnchor, excess);
    end.removeSelectedText();
}

void TGrlEditMemo::Print()
{
    if (QPrinterInfo::availablePrinterNames().isEmpty()) {
        ShowGrlMessage("Não há impressoras instaladas.", GrlKind::Warning, gbOk, {.owner = this});
        return;
    }
    QPrinter printer;
    printer.setDocName(QApplication::applicationDisplayName() + " - " + windowTitle());
    if (QPrintDialog(&printer, this).exec() == QDialog::Accepted) {
        // Declared in this block so that it lasts only for the printing, not while the dialog is
        // open.
        TWaitCursor wait;
        eMemo->print(&printer);
    }
    eMemo->setFocus();
}
