/*
 * Declares the window for the company's own data: identity, addresses, currencies, contacts,
 * document texts and VAT options. Its controls are public members built by their own initialisers,
 * while loading, checking and writing are split over private methods. An entry travels as one
 * TCompanyEntry: Entry returns it without changing the form, and WriteCompany takes it by const
 * reference. State that the controls cannot show, such as a picture not yet stored or a row that
 * was posted, is kept in the private fields at the end.
 */
#pragma once

#include "frame/dialogs/acquireimage.h"
#include "frame/forms/dateedit.h"
#include "frame/forms/grlform.h"
#include "masterdata/company/amountformatedit.h"
#include "platform/database/query.h"
#include "platform/forms/numberedit.h"

class QCheckBox;
class QComboBox;
class QGroupBox;
class QLabel;
class QLineEdit;
class QPlainTextEdit;
class QRadioButton;
class QSpinBox;
class QTabWidget;
// A forward declaration is enough for Entry's return type and WriteCompany's parameter. The full
// type has to be known wherever either is defined or Entry is called.
struct TCompanyEntry;

// Identification, currencies, taxes and texts of the current company.
class TConfiguracaoEmpresaDlg : public TGrlForm
{
    Q_OBJECT

public:
    // The program cannot start without a name, a tax number and a tax region. When they are missing, the form asks for
    // them, and whoever leaves it without saving (no mrOk) leaves the program.
    TConfiguracaoEmpresaDlg(QWidget *owner, bool firstStart);

    // These initialisers run in order of declaration, after the TGrlForm base is built and before
    // the constructor's body. The body can therefore use every control, but an initialiser must
    // not lean on a member declared further down.
    QLabel *lbBemVindo = Make<QLabel>("lbBemVindo");
    QLabel *FOTOGRAFIA = Make<QLabel>("FOTOGRAFIA");
    QPushButton *btLogo = Make<QPushButton>("btLogo", "Escolher &logotipo");
    QPushButton *btSemLogo = Make<QPushButton>("btSemLogo", "Remover");
    QLineEdit *FNome = Make<QLineEdit>("FNome");
    QLineEdit *FDesign = Make<QLineEdit>("FDesign");
    QLineEdit *FContribuinte = Make<QLineEdit>("FContribuinte");
    QComboBox *EspFiscal = Make<QComboBox>("EspFiscal");
    QLineEdit *FTelefone = Make<QLineEdit>("FTelefone");
    QLineEdit *FFax = Make<QLineEdit>("FFax");
    TNumberEdit *FCAPITAL = Make<TNumberEdit>("FCAPITAL");
    QLineEdit *FN_REGISTO = Make<QLineEdit>("FN_REGISTO");
    QCheckBox *chkDtRegisto = Make<QCheckBox>("chkDtRegisto", "Dt. Registo");
    TDateEdit *DtRegisto = Make<TDateEdit>("DtRegisto");
    QLineEdit *FCONSERVATORIA = Make<QLineEdit>("FCONSERVATORIA");
    QComboBox *lstCarga = Make<QComboBox>("lstCarga");

    QTabWidget *FlatTabControl1 = Make<QTabWidget>("FlatTabControl1");
    QLineEdit *FMorada = Make<QLineEdit>("FMorada");
    QLineEdit *FLocalidade = Make<QLineEdit>("FLocalidade");
    QLineEdit *FCPostal = Make<QLineEdit>("FCPostal");
    QPushButton *btMapa = Make<QPushButton>("btMapa", "Mapa");
    QLineEdit *FMorada2 = Make<QLineEdit>("FMorada2");
    QLineEdit *FLocalidade2 = Make<QLineEdit>("FLocalidade2");
    QLineEdit *FCPostal2 = Make<QLineEdit>("FCPostal2");
    QPushButton *btMapa2 = Make<QPushButton>("btMapa2", "Mapa");

    TAmountFormatEdit *FMask1 = Make<TAmountFormatEdit>("FMask1");
    QLineEdit *TUnidMBase = Make<QLineEdit>("TUnidMBase");
    QLineEdit *TDecMBase = Make<QLineEdit>("TDecMBase");
    TAmountFormatEdit *FMaskPr = Make<TAmountFormatEdit>("FMaskPr");
    // This is a QGroupBox in spite of its prefix. Qt's group boxes are not checkable by default,
    // and isChecked answers false until setCheckable(true) has been called.
    QGroupBox *chk2Moeda = Make<QGroupBox>("chk2Moeda", "Segunda Moeda");
    TAmountFormatEdit *FMask2 = Make<TAmountFormatEdit>("FMask2");
    QLineEdit *TUnidSMoeda = Make<QLineEdit>("TUnidSMoeda");
    QLineEdit *TDecSMoeda = Make<QLineEdit>("TDecSMoeda");
    TNumberEdit *FCAMBIO = Make<TNumberEdit>("FCAMBIO");

    QLineEdit *FEMail = Make<QLineEdit>("FEMail");
    QPushButton *btEMail = Make<QPushButton>("btEMail", "Abrir");
    QLineEdit *FHP = Make<QLineEdit>("FHP");
    QPushButton *btHP = Make<QPushButton>("btHP", "Abrir");
    QLabel *lbUtilizador = Make<QLabel>("lbUtilizador");
    // A QSpinBox left at its default range holds 0 to 99 and clamps the rest, so setting 120 would
    // give 99.
    QSpinBox *EnvDir_SubUtl = Make<QSpinBox>("EnvDir_SubUtl");
    QLineEdit *EnvDir_Senha = Make<QLineEdit>("EnvDir_Senha");
    QPushButton *btSemSenha = Make<QPushButton>("btSemSenha", "Remover");
    QPushButton *btFinancas = Make<QPushButton>("btFinancas", "Util. finanças");
    QCheckBox *chkSeries = Make<QCheckBox>("chkSeries", "Comunicar séries para a AT");
    QCheckBox *chkLog = Make<QCheckBox>("chkLog", "Log para assistência");

    QPlainTextEdit *TEXTO1 = Make<QPlainTextEdit>("TEXTO1");
    QPlainTextEdit *TEXTO2 = Make<QPlainTextEdit>("TEXTO2");

    QComboBox *lstIvas = Make<QComboBox>("lstIvas");
    QCheckBox *chkIvaInc = Make<QCheckBox>("chkIvaInc", "Clientes");
    QCheckBox *chkIvaIncForn = Make<QCheckBox>("chkIvaIncForn", "Fornecedores");
    QCheckBox *chkRegEspIVA = Make<QCheckBox>("chkRegEspIVA", "Adesão ao regime de IVA de caixa.");
    QCheckBox *chkSubTotDec =
        Make<QCheckBox>("chkSubTotDec", "Mais uma casa decimal nos subtotais dos docum. de clientes (IVA não inc.).");
    QCheckBox *chkCB_PesoValor =
        Make<QCheckBox>("chkCB_PesoValor", "Identificar códigos de barras, de artigos, com pesos e valores.");
    QCheckBox *chkLimFS = Make<QCheckBox>("chkLimFS", "Aviso dos limites do valor das faturas simplificadas.");
    QCheckBox *chk3M =
        Make<QCheckBox>("chk3M", "Mostrar apenas os documentos dos últimos 3 meses, na lista da janela principal.");

    // The letter after & is the Alt shortcut. The six in this class (L, E, V, J, G, C) are all
    // different; a repeated one would make Qt treat the key as ambiguous and move the focus
    // instead of clicking.
    QPushButton *btDependencias = Make<QPushButton>("btDependencias", "D&ependências");
    QPushButton *btEmpVeiculos = Make<QPushButton>("btEmpVeiculos", "&Viaturas");
    QPushButton *btRestaurar = Make<QPushButton>("btRestaurar", "&Já tenho uma cópia de segurança...");
    // For this button and the next, the string passed to Make differs from the member's name, so a
    // search by that string has to use FlatButton7 and FlatButton2.
    QPushButton *btGuardar = Make<QPushButton>("FlatButton7", "&Guardar");
    QPushButton *btCancelar = Make<QPushButton>("FlatButton2", "&Cancelar");

    // For a new installation of a business that exists. The form ends with mrAbort once the restore answers true.
    void OfferRestore(const std::function<bool(QWidget *owner)> &restore);

protected:
    bool OnCloseQuery() override;

private:
    // Ties a column name to a line edit. Both are plain pointers that the struct neither copies
    // nor frees, so the column text has to outlive it, as a string literal does.
    struct TTextField
    {
        const char *column;
        QLineEdit *edit;
    };

    void SetUpControls();
    void BuildLayout();
    void Load();
    void LoadVatRates();
    void LoadLoadingPlaces(int selected);
    void LoadSettings();
    void FixWhatDocumentsFix();
    void EnableSecondCurrency();
    void MarkMissing();
    void ForgetPassword();

    TCompanyEntry Entry() const;
    bool OfferMovingGoods();
    bool ConfirmLeavingCashVAT();
    QString LeftToDo() const;
    void Save();
    void WriteCompany(const TCompanyEntry &entry);
    bool SaveSettings();

    void ChooseLogo(PictureSource source);
    void ShowLogo(const QByteArray &picture);
    void ShowPlaces();
    void ShowMap(const QLineEdit *address, const QLineEdit *postalCode);

    // Being const, it has to be set in the constructor's initialiser list, and the mode cannot
    // change while the form lives.
    const bool m_firstStart;
    bool m_hasDocs = false;
    // It has no initialiser here, so the constructor must give it a value before any method reads
    // it.
    TQuery *m_company;
    // Declared after the line edits on purpose of order: its initialiser can name them because
    // they already exist. Moved above them, it would collect pointers that are not yet set.
    const std::vector<TTextField> m_texts;
    // No value and an empty array are different states, so test for a value before looking at the
    // content.
    std::optional<QByteArray> m_newLogo;  // empty = removed
    bool m_forgetsPassword = false;
    bool m_saved = false;
    bool m_uncommitted = false;  // the company's row was posted, and would pass for stored
};
