#pragma once

#include "frame/forms/grlform.h"
#include "platform/paper/reportpages.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QToolButton>

enum class TExportFormat { Pdf, Spreadsheet, Text };

// Writes the pages to a file; false when progress stopped it. Raises EOutputError. In both cases an older file of that
// name stays as it was.
bool ExportPages(const TReportPages &pages, TExportFormat format, const QString &fileName, const QString &title,
                 const TReportPages::Progress &progress = {});

// Signs a PDF file that was just written; false with the reason when that failed.
using TSignFnc = std::function<bool(const QString &fileName, QString &error)>;

struct TSignOptions
{
    bool offered = false;
    bool preset = false;
    TSignFnc onSign = {};
};

struct TExportOptions
{
    QString title = {};     // of the window, the PDF file and an e-mail; empty: the report's
    QString fileName = {};  // proposed, without folder and ending; empty: the title
    QString mailTo = {};    // "<sem consentimento>": the person does not want any
    bool allowed = true;
    bool mailAllowed = true;
    TSignOptions sign = {};
};

// Saves a report as a file of the user's choice, or hands that file to the mail program.
class TGrlExport : public TGrlForm
{
    Q_OBJECT

public:
    TGrlExport(const TReportPages &pages, const TExportOptions &options, QWidget *owner);

    // The PDF goes straight to the mail program.
    void SendPdf();
    // The last file saved or sent; empty when there was none.
    const QString &ExportedFile() const { return m_exported; }
    // Whether what it writes is signed.
    bool Signs() const;

    QComboBox *lstFormato = Make<QComboBox>("lstFormato");
    QLineEdit *eFicheiro = Make<QLineEdit>("eFicheiro");
    QToolButton *btFicheiro = Make<QToolButton>("btFicheiro");
    QCheckBox *chkAssinar = Make<QCheckBox>("chkAssinar", "A&ssinar PDF");
    QCheckBox *chkAbrir = Make<QCheckBox>("chkAbrir", "&Abrir o ficheiro depois de o guardar");
    QPushButton *btEmail = Make<QPushButton>("btEmail", "Enviar por e-&mail");
    QPushButton *btExportar = Make<QPushButton>("btExportar", "&Guardar");
    QPushButton *btFech = Make<QPushButton>("btFech", "&Cancelar");

private:
    void BuildLayout();
    TExportFormat Format() const { return TExportFormat(lstFormato->currentIndex()); }
    QString ProposedName() const;
    // Of the format, for the file chooser.
    QString Filter() const;
    void FormatChanged();
    void ChooseFile();
    void Save();
    void Send();
    // Writes and, when asked to, signs; tells what went wrong.
    bool WritePages(const QString &fileName);
    bool WriteSigned(const QString &fileName);
    bool Write(const QString &fileName);

    const TReportPages &m_pages;
    TExportOptions m_options;
    QString m_exported;
};
