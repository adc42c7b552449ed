/*
 * Runs the dialog that prints stored documents one after another. The codes come either from
 * SetDocument or SetList, which fill m_codes, or from CodesInRange, which looks up the typed
 * numbers when the button is clicked. ImprimClick picks the source and hands the codes to Run,
 * which prints them while keeping the window alive. Closing and printing share m_running and
 * m_stop: a close during a run only raises m_stop, and the loops in Run look at it between steps.
 */
#include "sales/print/imp_seriedlg.h"

#include "documents/print/docprint.h"
#include "frame/company/numbering.h"
#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "platform/paper/printer.h"
#include "platform/text/typed.h"
#include "printing/settings/printsettings.h"

#include <QCoreApplication>
#include <QRegularExpressionValidator>

// 0 for what is too short to be one.
static qint64 NumberIn(const QLineEdit *edit)
{
    // Those of the years before 2010 have nine digits.
    constexpr qint64 Lowest = 100'000'000;
    // Text that is neither a document number nor plain digits, the empty field included, ends as 0
    // through toLongLong and so falls below Lowest.
    const qint64 number = ReadDocNumber(edit->text()).value_or(edit->text().toLongLong());
    return number < Lowest ? 0 : number;
}

TImp_SerieDlg::TImp_SerieDlg(const TKind &kind, QWidget *owner) : TGrlForm(owner), m_kind(kind)
{
    setWindowTitle("Impressão em Série");
    SetLayout(Column{
        lbTpDoc,
        Row{lbDe, nDe, lbA, nA},
        fmDocs,
        Row{Fill(gDocs), lbCount},
        Row{Stretch, btImprim, btTalao, btCancel},
    });
    // Room for the title.
    resize(440, 0);
    lbTpDoc->setText(kind.caption);
    for (QLineEdit *edit : {nDe, nA}) {
        // With or without the slash with which a number is printed.
        edit->setValidator(new QRegularExpressionValidator(QRegularExpression("\\d{0,4}/?\\d{0,6}"), edit));
        edit->setPlaceholderText("0000/000000");
    }
    fmDocs->setReadOnly(true);
    fmDocs->hide();
    gDocs->setTextVisible(false);
    lbCount->hide();
    gDocs->hide();
    LoadResGlyph(btImprim, "print");
    btTalao->setVisible(!PrintSettings().ticketPrinter.isEmpty());
    SetDefaultButton(btImprim);
    SetCancelButton(btCancel);
    connect(btImprim, &QPushButton::clicked, this, [this] { ImprimClick(false); });
    connect(btTalao, &QPushButton::clicked, this, [this] { ImprimClick(true); });
    connect(btCancel, &QPushButton::clicked, this, &TImp_SerieDlg::reject);
}

void TImp_SerieDlg::HideRange()
{
    for (QWidget *control : std::initializer_list<QWidget *>{nDe, lbA, nA})
        control->hide();
}

void TImp_SerieDlg::SetDocument(int code, qint64 number)
{
    setWindowTitle("Imprimir documento");
    HideRange();
    lbDe->setText("Docum. número: " + FormatDocNumber(number));
    // With m_codes set, ImprimClick neither checks nor reads the hidden number fields.
    m_codes = {code};
    m_single = true;
}

void TImp_SerieDlg::SetList(const QList<int> &codes, const QString &description)
{
    HideRange();
    lbDe->hide();
    constexpr int ShownLines = 12;
    const int width = fontMetrics().averageCharWidth() * 70;
    QTextOption amountsRight;
    amountsRight.setTabs({QTextOption::Tab(width - 3 * fontMetrics().height(), QTextOption::RightTab)});
    fmDocs->document()->setDefaultTextOption(amountsRight);
    fmDocs->setPlainText(description);
    // One line more than is shown, up to the limit: 3 lines of description get the height of 4,
    // and 30 lines get that of 13 and scroll.
    fmDocs->setMinimumSize(width, (std::min(fmDocs->blockCount(), ShownLines) + 1) * fontMetrics().lineSpacing());
    fmDocs->show();
    // Behind a list of documents that were just issued, "Cancelar" would read as undoing them.
    btCancel->setText("&Fechar");
    m_codes = codes;
}

bool TImp_SerieDlg::OnCloseQuery()
{
    // Set even when nothing runs, which does no harm because Run clears it at its start.
    m_stop = true;
    return !m_running;
}

QList<int> TImp_SerieDlg::CodesInRange() const
{
    QList<int> codes;
    // A first number above the last makes BETWEEN match nothing, and ImprimClick then explains the
    // empty answer.
    ForEachRow(QString("SELECT CODIGO_DOCUMENTO FROM ")
                   + (m_kind.withSuppliers ? "DOC_CAB_FORN WHERE" : "DOC_CAB_CLI WHERE DCC_PSEUDON <> 'S' AND")
                   + " ID_EMPRESA = :EMPRESA AND CODIGO_TIPO = :TIPO AND NUMERO BETWEEN :DE AND :A ORDER BY NUMERO",
               {{"EMPRESA", CurrentCompanyId()}, {"TIPO", m_kind.docType}, {"DE", NumberIn(nDe)}, {"A", NumberIn(nA)}},
               [&codes](const TRow &row) { codes << row.At(0).toInt(); });
    return codes;
}

void TImp_SerieDlg::ImprimClick(bool ticket)
{
    if (!m_codes && (NumberIn(nDe) == 0 || NumberIn(nA) == 0)) {
        ShowRefusal({"Intervalo incorreto.", NumberIn(nDe) == 0 ? "nDe" : "nA"});
        return;
    }
    // This is a copy of the list, so Run can take unfit codes out of m_codes while it walks
    // through this one.
    const QList<int> codes = m_codes ? *m_codes : CodesInRange();
    if (codes.isEmpty()) {
        const QString why = NumberIn(nDe) > NumberIn(nA) ? "\r\rO primeiro número é maior do que o último." : "";
        ShowRefusal({"Nenhum documento, possível de ser impresso, no intervalo indicado." + why, "nDe"});
        return;
    }
    Run(codes, ticket);
    // A list cannot be typed again, so what is not printed waits until the printer is in order.
    if (!fmDocs->isHidden() && !m_stop)
        m_codes->removeIf(WasDocPrinted);
    // A range or a single document closes after one run, whatever came of it. A list stays open
    // while codes remain in it, unless the user asked to stop.
    if (fmDocs->isHidden() || m_stop || m_codes->isEmpty())
        CloseWith(mrOk);
}

void TImp_SerieDlg::Run(const QList<int> &codes, bool ticket)
{
    const auto setRunning = [this, &codes](bool running) {
        m_running = running;
        btImprim->setEnabled(!running);
        btTalao->setEnabled(!running);
        for (QWidget *progress : QWidgetList{gDocs, lbCount})
            progress->setVisible(running && codes.size() > 1);
    };
    setRunning(true);
    // Gives the buttons back on every way out of Run, the early return included. While m_running
    // stays true, OnCloseQuery refuses to close.
    const auto ended = qScopeGuard([&] { setRunning(false); });
    m_stop = false;
    gDocs->setRange(0, int(codes.size()));

    // The template of the first serves all.
    TDocPrintRequest request{.ticket = ticket, .preview = m_single};
    for (int i = 0; i < codes.size() && !m_stop; ++i) {
        gDocs->setValue(i);
        lbCount->setText(QString("%1 de %2").arg(i + 1).arg(codes.size()));
        const TDocPrintResult result = m_kind.print(codes[i], request);
        // No template although the document was fit to print: the run ends here instead of going
        // through the same for each remaining code.
        if (!result.unfit && result.templateId == 0)
            break;
        if (!result.unfit)
            request.templateId = result.templateId;
        else if (m_codes)
            m_codes->removeOne(codes[i]);
        // Lets a click on the cancel button through, so that m_stop can change before the next
        // document.
        QCoreApplication::processEvents();
    }
    // Only a list waits for the paper, since ImprimClick then asks which of its documents were
    // printed.
    if (fmDocs->isHidden())
        return;
    gDocs->hide();
    lbCount->setText("À espera da impressora...");
    lbCount->show();
    // Sleeps until an event comes instead of spinning, and a close request is itself an event that
    // ends the wait.
    while (!m_stop && IsPaperUnderWay())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}
