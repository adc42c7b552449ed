#pragma once

#include "frame/forms/grlform.h"
#include "platform/paper/report.h"
#include "printing/preview/grlexport.h"

#include <QLabel>
#include <QLineEdit>
#include <QSpinBox>
#include <QToolButton>

class TPreviewPages;

// The one window in which every report is previewed, printed and exported. It also owns the report that lists fill with
// their columns.
class TGrlImpres : public TGrlForm
{
    Q_OBJECT

public:
    explicit TGrlImpres(QWidget *owner = nullptr);
    ~TGrlImpres() override;

private:
    std::unique_ptr<TReport> m_listReport = std::make_unique<TReport>();

public:
    // The shared report and its bands.
    TReport *const QuickRepEdicao = m_listReport.get();
    TReportBand *const bTitulo = QuickRepEdicao->AddBand(TReportBand::PageHeader, "bTitulo");
    TReportBand *const bCabCol = QuickRepEdicao->AddBand(TReportBand::ColumnHeader, "bCabCol");
    TReportBand *const bQuebraH = QuickRepEdicao->AddBand(TReportBand::GroupHeader, "bQuebraH");
    TReportBand *const bDetalhe = QuickRepEdicao->AddBand(TReportBand::Detail, "bDetalhe");
    TReportBand *const bQuebraF = QuickRepEdicao->AddBand(TReportBand::GroupFooter, "bQuebraF");
    TReportBand *const bSumario = QuickRepEdicao->AddBand(TReportBand::Summary, "bSumario");
    TReportBand *const bRodape = QuickRepEdicao->AddBand(TReportBand::PageFooter, "bRodape");
    TReportText *const qrTitulo = bTitulo->Add<TReportText>("qrTitulo");
    TReportText *const qr2Titulo = bTitulo->Add<TReportText>("qr2Titulo");
    TReportSystemText *const qrDataHora = bRodape->Add<TReportSystemText>("qrDataHora");
    TReportSystemText *const qrNumPag = bRodape->Add<TReportSystemText>("qrNumPag");

    // Empties the shared report for a new caller.
    void InitRep();

    // Shows the report until the user closes the window. Answers the file that he exported last; empty when there was
    // none. Of an original, no page is printed or exported a second time.
    QString SetQuickRep(TReport &report, const TExportOptions &exports = {}, bool isOriginal = false);
    // A remark about the report that is being made, shown beside its pages.
    void ShowNote(const QString &note);
    // The user printed the report that was shown last.
    bool Printed() const { return !m_printedRanges.empty(); }
    // The user wanted such an original again, and agreed to a second copy; that has closed the window.
    bool SecondCopyWanted() const { return m_secondCopyWanted; }

    // With a control: asks for the printer and paper of the report, or of the shared one; true on OK. Without one: the
    // report takes those of the shared report.
    bool PrinterSetup(TReport *report, QWidget *control);
    // Answers the orientation that the shared report had.
    QPageLayout::Orientation GrlPrinterSet(QPageLayout::Orientation orientation);
    // "Imprimir em " and the printer, for the hint of a print button.
    QString CurPrinterName() const;

    QToolButton *tbImprim = Make<QToolButton>("tbImprim");
    QToolButton *tbConfig = Make<QToolButton>("tbConfig");
    QToolButton *tbExport = Make<QToolButton>("tbExport");
    QToolButton *tbEmail = Make<QToolButton>("tbEmail");
    QToolButton *tbPrimeira = Make<QToolButton>("tbPrimeira");
    QToolButton *tbAnterior = Make<QToolButton>("tbAnterior");
    QSpinBox *sePag = Make<QSpinBox>("sePag");
    QLabel *lbTotal = Make<QLabel>("lbTotal");
    QToolButton *tbSeguinte = Make<QToolButton>("tbSeguinte");
    QToolButton *tbUltima = Make<QToolButton>("tbUltima");
    QToolButton *tbReduz = Make<QToolButton>("tbReduz");
    QComboBox *lstZoom = Make<QComboBox>("lstZoom");
    QToolButton *tbAmplia = Make<QToolButton>("tbAmplia");
    QToolButton *tbMiniaturas = Make<QToolButton>("tbMiniaturas");
    QToolButton *tbFech = Make<QToolButton>("tbFech");
    TPreviewPages *Miniaturas;
    TPreviewPages *Paginas;
    QLineEdit *eProcurar = Make<QLineEdit>("eProcurar");
    QToolButton *tbProcAnterior = Make<QToolButton>("tbProcAnterior");
    QToolButton *tbProcSeguinte = Make<QToolButton>("tbProcSeguinte");
    QLabel *lbProcurar = Make<QLabel>("lbProcurar");
    QLabel *lbEstado;

protected:
    void OnShow() override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void BuildButtons();
    void BuildLayout();
    void ConnectPages();
    // False when the user stopped it, or it failed and he was told.
    bool Generate();
    void TellRead(const QString &text);
    void ShowPages();
    void ShowZoom();
    void ChooseZoom(int entry);
    void Search();
    void NextMatch(int direction);
    void ShowMatches(int count);
    // False when one of these pages of an original has left already; the user is then offered a second copy.
    bool MayLeave(int firstPage, int lastPage);
    void PrintNow();
    void AskAndPrint();
    void Print(int firstPage, int lastPage);
    void SetupClick();
    void ShowPrinter();
    void ExportClick();
    void MailClick();

    TReport *m_report = nullptr;
    std::shared_ptr<const TReportPages> m_pages;
    TExportOptions m_exports;
    bool m_isOriginal = false;
    QString m_exported;
    QStringList m_readHere;  // codes that no document has taken
    std::vector<std::pair<int, int>> m_printedRanges;
    bool m_secondCopyWanted = false;
    int m_matches = 0;
};

// The one preview window; the first use makes it.
class TSharedPreview
{
public:
    TGrlImpres *operator->() const { return Get(); }
    operator TGrlImpres *() const { return Get(); }

private:
    static TGrlImpres *Get();
};
extern const TSharedPreview GrlImpres;

// Lists are printed that way until the scope ends.
class TTurnedLists
{
public:
    explicit TTurnedLists(QPageLayout::Orientation orientation) : m_usual(GrlImpres->GrlPrinterSet(orientation)) {}
    ~TTurnedLists() { GrlImpres->GrlPrinterSet(m_usual); }
    Q_DISABLE_COPY(TTurnedLists)

private:
    QPageLayout::Orientation m_usual;
};

struct TLandscapeLists : TTurnedLists
{
    TLandscapeLists() : TTurnedLists(QPageLayout::Landscape) {}
};
