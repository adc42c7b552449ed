/*
 * Puts tool bars, lists and a label around one TRichEdit and offers the text to the form as a byte
 * stream or as plain text. The controls are public members whose initialisers call the private
 * helpers Tool, Switch and List, so they are there before the constructor's body begins. The order
 * of declaration is therefore also the order in which the parts come into being.
 */
#pragma once

#include "support/richtext/richedit.h"

#include <QAction>
#include <QComboBox>
#include <QLabel>
#include <QToolBar>

// A rich-text editor with its tool bars, for a part of a form. It is read-only at first.
class TuEditor_rtf : public QWidget
{
    Q_OBJECT

public:
    explicit TuEditor_rtf(QWidget *parent = nullptr);

    void EnableEditing();
    void DisableEditing();
    // 46 colours instead of 12.
    void SetFullColours(bool full);

    // The text as it is stored and sent: RTF in a zlib stream. Loading raises EUnreadable.
    QByteArray GetRtfStream() const;
    void LoadRtfStream(const QByteArray &stream);
    static QByteArray StreamOfText(const QString &text);
    // In the default font.
    void SetText(const QString &text);
    bool IsEmpty() const;

    // Initialisers run from top to bottom. A helper called on one of the lines below may use only
    // members declared above that line, so the order must be kept when a tool is added or moved.
    QToolBar *ToolBar1 = new QToolBar(this);
    QAction *ToolLimpar = Tool("new", "Novo / Limpar");
    QAction *Toolabrir = Tool("open", "Abrir em ficheiro rtf");
    QAction *Toolgravar = Tool("save", "Gravar em ficheiro");
    QAction *ToolPrint = Tool("print", "Imprimir");
    QAction *ToolImagem = Tool("picture", "Inserir Imagem");
    QAction *ToolUndo = Tool("undo", "Retroceder ação");
    QAction *ToolRedo = Tool("redo", "Repetir ação");
    QComboBox *FontCombo = List("Fonte do Texto");
    QComboBox *FontSizeCombo = List("Tamanho do texto");
    QComboBox *FontColorCombo = List("Cor do texto");
    QAction *ToolBold = Switch("bold", "Texto grosso");
    QAction *ToolUnderline = Switch("underline", "Texto sublinhado");
    QAction *Toolitalic = Switch("italic", "Texto italico");
    QAction *Toolbullet = Switch("list", "Paragrafo com simbolo");
    QAction *Toolaleft = Switch("align-left", "Alinhar á esquerda");
    QAction *Toolacenter = Switch("align-center", "Alinhar ao centro");
    QAction *Toolaright = Switch("align-right", "Alinhar á direita");
    QAction *ToolCopy = Tool("copy", "Copiar texto selecionado");
    QAction *ToolCut = Tool("cut", "Recortar texto selecionado");
    QAction *ToolPaste = Tool("paste", "Colar texto copiado/recortado");
    QAction *ToolWordWrap = Switch("enter", "Moldar o texto");
    QAction *ToolToolbar2 = Switch("zoomin", "Zoom");
    TRichEdit *RichEdit1 = new TRichEdit(this);
    QWidget *ToolBar2 = new QWidget(this);
    // Must stay below ToolBar2, whose pointer it takes as its parent; above it, that pointer would
    // not be set yet.
    QLabel *Lposition = new QLabel(ToolBar2);
    QComboBox *ComboZoom = List("Zoom");

private:
    QAction *Tool(const char *glyph, const QString &hint);
    QAction *Switch(const char *glyph, const QString &hint);
    QComboBox *List(const QString &hint);
    void BuildLayout();
    void FillLists();
    void ConnectTools();
    void ConnectFormats();
    void SetEditable(bool editable);
    void RefreshToolState();
    void SetBullets(bool bullets);
    void ApplyZoom();
    void Clear();
    void LoadFile();
    void SaveFile();
    void InsertPictureFile();
    void Print();
    void Complain(const QString &text);

    // Constructed last, after Tool, Switch and List have run for the members above, so those
    // helpers must not touch it.
    QString m_fileName;
};
