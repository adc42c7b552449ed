/*
 * Declares the wizard that imports a SAF-T file, its controls grouped by page. Its state is small:
 * the current page, the reason why the file cannot be used, and whether work is running. The ticks
 * and values are kept in the controls themselves and are read when the import starts.
 */
#pragma once

#include "frame/forms/grlform.h"
#include "masterdata/cards/keycombo.h"
#include "taxfiles/import/saftimport.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QSpinBox>

// Leads through the import of an audit file: what it does, the file and its tables, the values that a file lacks, the
// results.
class TImportSAF_TPTDlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TImportSAF_TPTDlg(QWidget *owner = nullptr);

    QGroupBox *pInicio = Make<QGroupBox>("pInicio", "Início");

    QGroupBox *pSelec = Make<QGroupBox>("pSelec", "Opções");
    // Each change of the text surveys the file again, if the path names one.
    QLineEdit *edFich = Make<QLineEdit>("edFich");
    QPushButton *btDirFich = Make<QPushButton>("btDirFich", "...");
    QLabel *lbVerSaft = Make<QLabel>("lbVerSaft");
    // Also tells CheckSelection whether the file could be read: it is enabled only then.
    QCheckBox *chkEmp = Make<QCheckBox>("chkEmp", "Empresa");
    QCheckBox *chkArt = Make<QCheckBox>("chkArt", "Artigos e famílias");
    QCheckBox *chkCli = Make<QCheckBox>("chkCli", "Clientes");
    // The text is fixed, as the company has no count; only the labels of articles and clients are
    // filled from the file.
    QLabel *lbRegEmp = Make<QLabel>("lbRegEmp", "(Corrente)");
    QLabel *lbRegArt = Make<QLabel>("lbRegArt");
    QLabel *lbRegCli = Make<QLabel>("lbRegCli");

    QGroupBox *pOmiss = Make<QGroupBox>("pOmiss", "Omissões");
    QGroupBox *pOmissCli = Make<QGroupBox>("pOmissCli", "Clientes");
    // The first number to be given; LoadDefaultLists sets its lowest value behind those in use.
    QSpinBox *seNumCli = Make<QSpinBox>("seNumCli");
    TKeyCombo *lstTiposCli = Make<TKeyCombo>("lstTiposCli");
    QGroupBox *pOmissArt = Make<QGroupBox>("pOmissArt", "Artigos e famílias");
    QSpinBox *seNumArt = Make<QSpinBox>("seNumArt");
    QCheckBox *chkMovStk = Make<QCheckBox>("chkMovStk", "Tipo \"Produto\" movim. Stock");
    TKeyCombo *lstUnidArt = Make<TKeyCombo>("lstUnidArt");
    TKeyCombo *lstIvasArt = Make<TKeyCombo>("lstIvasArt");

    QGroupBox *pResult = Make<QGroupBox>("pResult", "Resultados");
    QGroupBox *pResultCli = Make<QGroupBox>("pResultCli", "Clientes");
    // Filled from the survey of the file, not by the import, which sets only the imported counts.
    QLabel *lbResCliTot = Make<QLabel>("lbResCliTot", "0");
    QLabel *lbResCliImp = Make<QLabel>("lbResCliImp", "0");
    QGroupBox *pResultArt = Make<QGroupBox>("pResultArt", "Artigos e famílias");
    QLabel *lbResArtTot = Make<QLabel>("lbResArtTot", "0");
    QLabel *lbResArtImp = Make<QLabel>("lbResArtImp", "0");

    // Records whose letters were lost, to be looked at while their cards are mended.
    QPlainTextEdit *mForeign = Make<QPlainTextEdit>("mForeign");

    QLabel *lbMsg = Make<QLabel>("lbMsg");
    QProgressBar *gMsg = Make<QProgressBar>("gMsg");
    QPushButton *btAnt = Make<QPushButton>("btAnt", "&Anterior");
    QPushButton *btSeg = Make<QPushButton>("btSeg");
    QPushButton *btCancel = Make<QPushButton>("btCancel", "&Fechar");

protected:
    // Keeps the dialog alive while Busy runs, since the work and its progress use its members.
    bool OnCloseQuery() override { return !m_busy; }

private:
    // In the order of the wizard. The buttons go one value up or down, and ShowPage uses the value
    // as an index, so a new page has to be added in its lists too.
    enum Page { Start, Selection, Defaults, Results };

    void LayOut();
    QLabel *Heading(const char *text);
    QLabel *Explanation(const QStringList &points);
    void ShowPage(Page page);
    void btSegClick();
    void btDirFichClick();
    void edFichChange();
    // No contents means that no file can be used.
    void Offer(const std::optional<TSaftContents> &contents);
    TVerdict CheckSelection() const;
    void LoadDefaultLists();
    // Expects the results page to be showing, and returns to the defaults if the import fails.
    void ImportTables();
    // Runs the work under a status line. Answers why it failed, if it did.
    QString Busy(const QString &status, const std::function<void(const TReadProgress &)> &work);
    // An empty text also ends the busy state and enables btCancel again.
    void SetStatusMessage(const QString &text);

    Page m_page = Start;
    // Empty after a successful survey, and also before a path was first entered.
    QString m_fileFault;  // why the file of the path will not do
    // Follows the status text; set only in SetStatusMessage.
    bool m_busy = false;
};

// Returns once the wizard has been closed.
void ShowSaftImportWizard(QWidget *owner);
