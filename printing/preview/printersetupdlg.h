#pragma once

#include "frame/forms/grlform.h"
#include "platform/paper/printer.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QGroupBox>
#include <QLineEdit>
#include <QRadioButton>
#include <QSpinBox>

// Asks for the printer and how it prints; for a report that may be laid out anew, also for paper, orientation and
// margins; when printing, also for the pages.
class TPrinterSetupDlg : public TGrlForm
{
    Q_OBJECT

public:
    enum Part { Printer = 0, Paper = 1, Pages = 2 };

    TPrinterSetupDlg(int parts, QWidget *owner);

    void SetPrinter(const TPrinterSettings &settings);
    TPrinterSettings GetPrinter() const;
    void SetPaper(const TPageSetup &setup);
    // The given setup with what the user chose.
    TPageSetup GetPaper(TPageSetup setup) const;
    void SetPages(int current, int count);
    // First and last.
    std::pair<int, int> GetPages() const;

    QComboBox *lstImpressora = Make<QComboBox>("lstImpressora");
    QComboBox *lstTabuleiro = Make<QComboBox>("lstTabuleiro");
    QSpinBox *spCopias = Make<QSpinBox>("spCopias");
    QCheckBox *chkAgrupar = Make<QCheckBox>("chkAgrupar", "&Agrupar cópias");
    QCheckBox *chkFrenteVerso = Make<QCheckBox>("chkFrenteVerso", "&Frente e verso");
    QCheckBox *chkCinzentos = Make<QCheckBox>("chkCinzentos", "Preto e &branco");
    QGroupBox *grpPaginas = Make<QGroupBox>("grpPaginas", "Páginas");
    QRadioButton *rbTodas = Make<QRadioButton>("rbTodas", "&Todas");
    QRadioButton *rbAtual = Make<QRadioButton>("rbAtual", "Página at&ual");
    QRadioButton *rbIntervalo = Make<QRadioButton>("rbIntervalo", "&De");
    QSpinBox *spDe = Make<QSpinBox>("spDe");
    QSpinBox *spAte = Make<QSpinBox>("spAte");
    QGroupBox *grpPapel = Make<QGroupBox>("grpPapel", "Papel");
    QComboBox *lstPapel = Make<QComboBox>("lstPapel");
    QComboBox *lstOrientacao = Make<QComboBox>("lstOrientacao");
    QDoubleSpinBox *spTopo = Make<QDoubleSpinBox>("spTopo");
    QDoubleSpinBox *spFundo = Make<QDoubleSpinBox>("spFundo");
    QDoubleSpinBox *spEsquerda = Make<QDoubleSpinBox>("spEsquerda");
    QDoubleSpinBox *spDireita = Make<QDoubleSpinBox>("spDireita");
    QPushButton *btOk = Make<QPushButton>("btOk", "&OK");
    QPushButton *btCancel = Make<QPushButton>("btCancel", "&Cancelar");

private:
    void BuildLayout();
    void LoadTrays();

    int m_currentPage = 1;
    TPageSetup m_paper;
};

// Where the system has several printers and none is its default, asks for one and keeps the answer until the program
// ends. False when the user gives none.
bool ChoosePrinter(TPrinterSettings &printer, QWidget *owner = nullptr);
