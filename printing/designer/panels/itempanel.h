/*
 * Declares the panel that edits the selected items of a template. Its controls are public members,
 * created by their initialisers and named like the member, and the private Build, SetUp and Bind
 * methods prepare them once from the constructor. Afterwards ShowSession brings values in and
 * Apply takes edits out, both guided by Concerns.
 */
#pragma once

#include "frame/dialogs/acquireimage.h"
#include "printing/designer/panels/propertypanel.h"

#include <QPushButton>

// The properties of the selected items. It shows those of the first; a change goes to all that have that property.
class TItemPanel : public TPropertyPanel<TTemplateItem>
{
public:
    // The session is held by reference and must outlive the panel.
    TItemPanel(TDesignSession &session, QWidget *parent);

    // Make gives each control the inner widget as parent. That works in an initialiser because the
    // base class, which creates this widget, is constructed first.
    QLabel *lbItem = Make<QLabel>("lbItem");
    QLineEdit *edLetraTexto = Make<QLineEdit>("edLetraTexto");
    QToolButton *btTextAlt = Make<QToolButton>("btTextAlt");
    QLineEdit *edLegenda = Make<QLineEdit>("edLegenda");
    QComboBox *lstLegenda = Make<QComboBox>("lstLegenda");

    QGroupBox *pPosicao = Make<QGroupBox>("pPosicao", "Posição (mm)");
    TMillimetreBox *spItemLeft = Make<TMillimetreBox>("spItemLeft");
    TMillimetreBox *spItemTop = Make<TMillimetreBox>("spItemTop");
    TMillimetreBox *spItemWidth = Make<TMillimetreBox>("spItemWidth");
    TMillimetreBox *spItemHeight = Make<TMillimetreBox>("spItemHeight");
    QComboBox *lstTamanho = Make<QComboBox>("lstTamanho");
    // In characters, not millimetres; shown for text on tickets.
    QSpinBox *spDimPrec = Make<QSpinBox>("spDimPrec");
    TSidesBox *pItemFrame = Make<TSidesBox>("pItemFrame");
    QCheckBox *chkItemActiv = Make<QCheckBox>("chkItemActiv", "Ativo");

    QGroupBox *pLetra = Make<QGroupBox>("pLetra", "Letra");
    QComboBox *lstFonte = Make<QComboBox>("lstFonte");
    QSpinBox *spFonteTam = Make<QSpinBox>("spFonteTam");
    QToolButton *btNegrito = Make<QToolButton>("btNegrito");
    QToolButton *btItalico = Make<QToolButton>("btItalico");
    QToolButton *btSublinhado = Make<QToolButton>("btSublinhado");
    QToolButton *btRasurado = Make<QToolButton>("btRasurado");
    TAlignmentBox *pAlinhar = Make<TAlignmentBox>("pAlinhar");
    TColorButton *shpLetraCor = Make<TColorButton>("shpLetraCor");
    TColorButton *shpLetraFundo = Make<TColorButton>("shpLetraFundo");

    QGroupBox *pForma = Make<QGroupBox>("pForma", "Forma");
    QComboBox *lstFormaTipo = Make<QComboBox>("lstFormaTipo");
    QComboBox *lstFormaPreench = Make<QComboBox>("lstFormaPreench");
    TColorButton *shpFormaPreench = Make<TColorButton>("shpFormaPreench");
    QComboBox *lstFormaContorno = Make<QComboBox>("lstFormaContorno");
    TColorButton *shpFormaContorno = Make<TColorButton>("shpFormaContorno");
    QSpinBox *spFormaEspes = Make<QSpinBox>("spFormaEspes");

    QGroupBox *pImagem = Make<QGroupBox>("pImagem", "Imagem");
    QPushButton *btImgCarregar = Make<QPushButton>("btImgCarregar", "Carregar");
    QCheckBox *btImgCentrar = Make<QCheckBox>("btImgCentrar", "Centrar");
    QCheckBox *btImgEsticar = Make<QCheckBox>("btImgEsticar", "Esticar");
    // Edits the same member as pAlinhar, but for pictures on a ticket.
    TAlignmentBox *pImgGTAlinhar = Make<TAlignmentBox>("pImgGTAlinhar");

private:
    void BuildLayout();
    void SetUpControls();
    void BindCaption();
    void BindPlace();
    void BindLetters();
    void BindShape();
    void BindPicture();
    void ShowSession() override;
    void EnableFor(const TTemplateItem &item);
    void Apply(const TChange &change, const QWidget *control) override;
    // Whether the control applies to the item. Both the display and Apply ask it, so what is
    // enabled and what gets changed follow one rule.
    bool Concerns(const QWidget *control, const TTemplateItem &item) const;
    void EditLongText();
    void LoadPicture(PictureSource source);

    // Read once from the design, so a panel serves one kind of template for its whole life.
    const bool m_ticket = m_session.Design().kind == TTemplateKind::Ticket;
    // Holds everything except lbItem, so that all properties can be hidden or disabled in one
    // step.
    QWidget *m_properties = Make<QWidget>("pPropriedades");
};
