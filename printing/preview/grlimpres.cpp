/*
 * Turns a report into pages and lets the user look through, search, print, save or mail them in
 * one modal window. SetQuickRep is the way in: it stores the report and its options, has Generate
 * make m_pages, blocks while the window is open, and lets go of report and pages on the way out.
 * Printing, saving and mailing work from those same m_pages and ask MayLeave first, which looks at
 * m_printedRanges and m_exported. The window also holds the report that lists fill; InitRep has to
 * bring it back to its defaults before the next list uses it.
 */
#include "printing/preview/grlimpres.h"

#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "platform/forms/keys.h"
#include "platform/forms/scanguard.h"
#include "platform/forms/waitcursor.h"
#include "platform/text/foreign.h"
#include "printing/preview/previewpages.h"
#include "printing/preview/printersetupdlg.h"
#include "printing/preview/reportprogress.h"

#include <QFileInfo>
#include <QKeyEvent>
#include <QMenu>
#include <QPainter>
#include <QScopeGuard>
#include <QScreen>
#include <QShortcut>
#include <QToolTip>

// Holds no data, so it can exist before the application does. The window itself comes with the
// first use of the arrow or of the conversion to a pointer.
const TSharedPreview GrlImpres;
// Set by the first window that is built and emptied by that window's destructor, so it does not
// outlive the window it points to.
static TGrlImpres *sharedPreview = nullptr;

namespace {

// A note that is too long gives way in its middle: it begins with what happened and ends with a name.
class TNoteLabel : public QLabel
{
public:
    using QLabel::QLabel;

protected:
    // Draws the text itself, because a QLabel does not shorten what is too long. text() still
    // holds the whole note.
    void paintEvent(QPaintEvent *) override
    {
        QPainter(this).drawText(rect(), Qt::AlignCenter, fontMetrics().elidedText(text(), Qt::ElideMiddle, width()));
    }
};

}  // namespace

TGrlImpres *TSharedPreview::Get()
{
    if (!sharedPreview) {
        // The routine reads the pointer when it runs, not now. If the window went earlier it
        // deletes null, which does nothing; a window made anew after that registers the routine
        // once more.
        sharedPreview = new TGrlImpres;
        // Windows must go before the application does.
        qAddPostRoutine([] { delete sharedPreview; });
    }
    return sharedPreview;
}

TGrlImpres::TGrlImpres(QWidget *owner) : TGrlForm(owner)
{
    // These three cannot be made in the header like the other controls: there TPreviewPages is
    // only declared, and TNoteLabel is known to this file alone. They must exist before the Build
    // and Connect steps below, which use them.
    Miniaturas = Make<TPreviewPages>("Miniaturas");
    Paginas = Make<TPreviewPages>("Paginas");
    lbEstado = Make<TNoteLabel>("lbEstado");
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    // Tied together once; InitRep does not set this link again.
    bQuebraH->footer = bQuebraF;
    InitRep();
    BuildButtons();
    BuildLayout();
    ConnectPages();
    new TScanInbox(Paginas, [] { return true; }, [this](const QString &text, bool) { TellRead(text); });
    // At most 1150 wide, or 96 % of a narrower screen: 1024 available give 1024 * 96 / 100 = 983,
    // while 1920 would give 1843 and so stay at 1150.
    const QSize room = screen()->availableSize();
    resize(std::min(1150, room.width() * 96 / 100), room.height() * 92 / 100);
    // A window that was built directly, not through Get, becomes the shared one too when it is the
    // first. A later one leaves the pointer alone.
    if (!sharedPreview)
        sharedPreview = this;
}

TGrlImpres::~TGrlImpres()
{
    // When another instance goes, the shared window stays. After the shared one has gone, the next
    // Get makes a new one.
    if (sharedPreview == this)
        sharedPreview = nullptr;
}

// ---- The shared report

static void ResetBand(TReportBand *band, bool enabled, double height, const QFont &font,
                      std::initializer_list<const TReportItem *> keep = {})
{
    // The items in keep have to survive, because the window holds constant pointers to them that
    // are set only once.
    band->Clear(keep);
    band->enabled = enabled;
    band->height = height;
    band->font = font;
    // A handler left from the list before would run for the new one, perhaps with captured objects
    // that no longer exist.
    band->beforePrint = {};
    band->forceNewPage = false;
    band->background = QColor();
    band->frame = {};
}

// Leaves printer, paper and orientation as they are, so a TTurnedLists scope that was opened
// before this call keeps its effect.
void TGrlImpres::InitRep()
{
    QuickRepEdicao->dataSet = nullptr;
    QuickRepEdicao->rowCount = 1;
    QuickRepEdicao->beforeRow = {};
    QuickRepEdicao->beforePrint = {};
    QuickRepEdicao->title.clear();
    const QFont text("Arial", 10);
    ResetBand(bTitulo, true, 47, text, {qrTitulo, qr2Titulo});
    ResetBand(bCabCol, true, 18, QFont("Arial Black", 10));
    // The group bands and the summary start switched off; a list that wants them has to enable
    // them after this call.
    ResetBand(bQuebraH, false, 20, text);
    // ResetBand knows nothing of groups. Without these lines the next list would still break by
    // the fields of the last one.
    bQuebraH->groupFields.clear();
    bQuebraH->groupKey = {};
    bQuebraH->reprintOnNewPage = true;
    ResetBand(bDetalhe, true, 16, text);
    ResetBand(bQuebraF, false, 20, text);
    ResetBand(bSumario, false, 30, text);
    ResetBand(bRodape, true, 18, text, {qrDataHora, qrNumPag});

    const auto resetTitle = [](TReportText *title, double top, int size) {
        title->text.clear();
        title->font = QFont("Verdana", size, QFont::Bold);
        title->left = 0;
        title->top = top;
        title->enabled = title->autoSize = title->wordWrap = true;
    };
    resetTitle(qrTitulo, 0, 15);
    // At 27 there is room above for a first title of one line; the handler below makes more when
    // that is not enough.
    resetTitle(qr2Titulo, 27, 10);
    const auto resetSystem = [](TReportSystemText *item, Qt::Alignment side) {
        item->font = QFont("Arial", 8, QFont::Bold);
        item->top = 2;
        item->alignment = side;
        item->enabled = item->autoSize = item->alignToBand = true;
    };
    resetSystem(qrDataHora, Qt::AlignLeft);
    resetSystem(qrNumPag, Qt::AlignRight);
    qrDataHora->kind = TReportSystemText::DateTime;
    qrNumPag->kind = TReportSystemText::PageNumber;
    qrNumPag->text = "Pág. ";
    // Has to come after ResetBand, which empties beforePrint. With a first title 60 high at top 0,
    // more is 33: the second title moves from 27 to 60 and the band grows from 47 to 80. A further
    // call finds the second title already moved, so more is 0 and nothing grows twice.
    bTitulo->beforePrint = [this](bool &) {
        // A title of several lines moves the second one down.
        const double more = std::max(0.0, qrTitulo->top + qrTitulo->WrappedHeight() - qr2Titulo->top);
        qr2Titulo->top += more;
        bTitulo->height += more;
        // What follows must not touch it.
        const double gap = 5;
        // A second title at 27 that wraps to a height of 30 needs 27 + 30 + 5 = 62, so the band
        // grows from 47 to that. An empty second title asks for no room.
        if (!qr2Titulo->text.isEmpty())
            bTitulo->height = std::max(bTitulo->height, qr2Titulo->top + qr2Titulo->WrappedHeight() + gap);
    };
}

// ---- Printers

bool TGrlImpres::PrinterSetup(TReport *report, QWidget *control)
{
    if (!control) {
        // Without a control and without a report there is nobody to ask and nothing to fill.
        if (!report)
            return false;
        report->printer = QuickRepEdicao->printer;
        report->page.paper = QuickRepEdicao->page.paper;
        // Only paper and orientation are taken over; whatever else the report's page setup holds
        // stays its own.
        report->page.Turn(QuickRepEdicao->page.orientation);
        return true;
    }
    TReport *target = report ? report : QuickRepEdicao;
    TPrinterSetupDlg dialog(TPrinterSetupDlg::Printer | TPrinterSetupDlg::Paper, control->window());
    dialog.SetPrinter(target->printer);
    dialog.SetPaper(target->page);
    if (dialog.ShowModal() != mrOk)
        return false;
    // Nothing is written before OK, so a cancelled dialog leaves printer and page untouched.
    target->printer = dialog.GetPrinter();
    target->page = dialog.GetPaper(target->page);
    return true;
}

QPageLayout::Orientation TGrlImpres::GrlPrinterSet(QPageLayout::Orientation orientation)
{
    const QPageLayout::Orientation before = QuickRepEdicao->page.orientation;
    QuickRepEdicao->page.Turn(orientation);
    // The caller is meant to hand this value back later, as the destructor of TTurnedLists does.
    return before;
}

// Empty when there is none.
static QString PrinterOf(const TReport &report)
{
    return report.printer.name.isEmpty() ? DefaultPrinterName() : report.printer.name;
}

QString TGrlImpres::CurPrinterName() const
{
    // Asks about the shared report, whatever report is on show; ShowPrinter asks about the one on
    // show.
    const QString name = PrinterOf(*QuickRepEdicao);
    return "Imprimir em " + (name.isEmpty() ? "<..>" : name);
}

void TGrlImpres::ShowPrinter()
{
    const QString name = PrinterOf(*m_report);
    // Printers may be installed without one being chosen or the default. The button then works,
    // but its hint names none.
    const bool any = !name.isEmpty() || !PrinterNames().isEmpty();
    tbImprim->setEnabled(any);
    tbImprim->setToolTip(!any             ? WhyNoPrinter()
                         : name.isEmpty() ? "Imprimir (Ctrl+P)"
                                          : "Imprimir em " + name + " (Ctrl+P)");
}

// ---- The window

void TGrlImpres::BuildButtons()
{
    const struct
    {
        QToolButton *button;
        const char *glyph;
        const char *caption;  // empty: the picture says it
        const char *hint;
        // Null where the work is connected elsewhere: tbFech just below the loop, the others in
        // ConnectPages.
        void (TGrlImpres::*onClick)();
    } buttons[] = {
        {tbImprim, "print", "&Imprimir", "Imprimir (Ctrl+P)", &TGrlImpres::PrintNow},
        {tbConfig, "printersetup", "", "Configurar impressora e papel", &TGrlImpres::SetupClick},
        {tbExport, "export", "&Exportar", "Guardar como PDF, folha de cálculo ou texto (Ctrl+S)",
         &TGrlImpres::ExportClick},
        {tbEmail, "mail", "", "Enviar PDF por e-mail", &TGrlImpres::MailClick},
        {tbFech, "cancel", "&Fechar", "Fechar (Esc)", nullptr},
        {tbPrimeira, "first", "", "Primeira página (Home)", nullptr},
        {tbAnterior, "previous", "", "Página anterior (Ctrl+PgUp)", nullptr},
        {tbSeguinte, "next", "", "Página seguinte (Ctrl+PgDn)", nullptr},
        {tbUltima, "last", "", "Última página (End)", nullptr},
        {tbReduz, "zoomout", "", "Reduzir (-)", nullptr},
        {tbAmplia, "zoomin", "", "Ampliar (+)", nullptr},
        {tbMiniaturas, "pages", "", "Mostrar todas as páginas em miniatura", nullptr},
        {tbProcAnterior, "up", "", "Ocorrência anterior (Shift+F3)", nullptr},
        {tbProcSeguinte, "down", "", "Ocorrência seguinte (F3)", nullptr},
    };
    for (const auto &b : buttons) {
        LoadResGlyph(b.button, b.glyph);
        b.button->setIconSize(QSize(20, 20));
        b.button->setText(b.caption);
        b.button->setToolButtonStyle(*b.caption ? Qt::ToolButtonTextBesideIcon : Qt::ToolButtonIconOnly);
        b.button->setToolTip(b.hint);
        // A click must not take the focus from the pages, since Enter prints only while they have
        // it. The Tab key still reaches the buttons.
        b.button->setFocusPolicy(Qt::TabFocus);
        if (b.onClick)
            connect(b.button, &QToolButton::clicked, this, b.onClick);
    }
    connect(tbFech, &QToolButton::clicked, this, &TGrlImpres::reject);
    SetCancelButton(tbFech);

    auto *more = new QMenu(this);
    more->addAction("Imprimir &páginas...", this, &TGrlImpres::AskAndPrint);
    tbImprim->setMenu(more);
    // A click on the button itself prints; only its arrow opens the menu.
    tbImprim->setPopupMode(QToolButton::MenuButtonPopup);

    tbMiniaturas->setCheckable(true);
    // ShowZoom and ChooseZoom know the first two entries by their indexes 0 and 1, so these must
    // stay in front. The percentages have to be written as ShowZoom writes them, with a space
    // before the sign, or findText misses them.
    lstZoom->addItems({"Largura", "Página inteira", "50 %", "75 %", "100 %", "125 %", "150 %", "200 %", "300 %"});
    lstZoom->setEditable(true);
    // A typed zoom such as 110 must not become a further entry of the list.
    lstZoom->setInsertPolicy(QComboBox::NoInsert);
    lstZoom->setFixedWidth(142);
    // Typing 12 goes to page 12 once the input is finished, without a jump to page 1 after the
    // first digit.
    sePag->setKeyboardTracking(false);
    sePag->setButtonSymbols(QAbstractSpinBox::NoButtons);
    sePag->setAlignment(Qt::AlignRight);
    sePag->setFixedWidth(52);
    eProcurar->setPlaceholderText("Procurar no documento (Ctrl+F)");
    eProcurar->setClearButtonEnabled(true);
    eProcurar->setFixedWidth(250);
    // A long file name must not widen the window.
    lbEstado->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    Miniaturas->SetOverview();
    Miniaturas->setFixedWidth(150);
}

void TGrlImpres::BuildLayout()
{
    SetLayout(Column{
        Row{tbImprim, tbConfig, tbExport, tbEmail, Space(12), tbPrimeira, tbAnterior, sePag, lbTotal, tbSeguinte,
            tbUltima, Fill(lbEstado), tbFech},
        Fill(Row{Miniaturas, Fill(Paginas)}),
        Row{eProcurar, tbProcAnterior, tbProcSeguinte, lbProcurar, Stretch, tbMiniaturas, Space(6), tbReduz, lstZoom,
            tbAmplia},
    });
    Miniaturas->hide();
}

void TGrlImpres::ConnectPages()
{
    connect(Paginas, &TPreviewPages::CurrentPageChanged, this, [this](int page) {
        // Otherwise the new value would call GoToPage on the very view that has just reported the
        // page.
        const QSignalBlocker quiet(sePag);
        sePag->setValue(page);
        Miniaturas->GoToPage(page);
    });
    connect(Paginas, &TPreviewPages::ZoomChanged, this, &TGrlImpres::ShowZoom);
    connect(Miniaturas, &TPreviewPages::PageClicked, Paginas, &TPreviewPages::GoToPage);
    connect(sePag, &QSpinBox::valueChanged, Paginas, &TPreviewPages::GoToPage);
    connect(tbPrimeira, &QToolButton::clicked, this, [this] { Paginas->GoToPage(1); });
    connect(tbAnterior, &QToolButton::clicked, this, [this] { Paginas->GoToPage(Paginas->CurrentPage() - 1); });
    connect(tbSeguinte, &QToolButton::clicked, this, [this] { Paginas->GoToPage(Paginas->CurrentPage() + 1); });
    // ShowPages sets this maximum to the number of pages.
    connect(tbUltima, &QToolButton::clicked, this, [this] { Paginas->GoToPage(sePag->maximum()); });
    connect(tbReduz, &QToolButton::clicked, this, [this] { Paginas->StepZoom(-1); });
    connect(tbAmplia, &QToolButton::clicked, this, [this] { Paginas->StepZoom(1); });
    connect(tbMiniaturas, &QToolButton::toggled, Miniaturas, &QWidget::setVisible);
    // activated comes only from the user's choice, not from setCurrentIndex, so ShowZoom can set
    // the entry without starting ChooseZoom.
    connect(lstZoom, &QComboBox::activated, this, &TGrlImpres::ChooseZoom);
    // Any entry but 0 and 1 makes ChooseZoom read the typed text.
    connect(lstZoom->lineEdit(), &QLineEdit::returnPressed, this, [this] { ChooseZoom(-1); });
    connect(eProcurar, &QLineEdit::textChanged, this, &TGrlImpres::Search);
    connect(eProcurar, &QLineEdit::returnPressed, this, [this] { NextMatch(1); });
    connect(tbProcSeguinte, &QToolButton::clicked, this, [this] { NextMatch(1); });
    connect(tbProcAnterior, &QToolButton::clicked, this, [this] { NextMatch(-1); });

    const auto shortcut = [this](const QKeySequence &keys, const std::function<void()> &work) {
        connect(new QShortcut(keys, this), &QShortcut::activated, this, work);
    };
    // Goes through the button, as click() does nothing while that is disabled. The key is thus
    // bound by the same conditions as the mouse.
    shortcut(QKeySequence::Print, [this] { tbImprim->click(); });
    shortcut(QKeySequence::Save, [this] { tbExport->click(); });
    shortcut(QKeySequence::Find, [this] {
        eProcurar->setFocus();
        eProcurar->selectAll();
    });
    shortcut(Qt::Key_F3, [this] { NextMatch(1); });
    shortcut(Qt::SHIFT | Qt::Key_F3, [this] { NextMatch(-1); });
    shortcut(Qt::CTRL | Qt::Key_PageDown, [this] { tbSeguinte->click(); });
    shortcut(Qt::CTRL | Qt::Key_PageUp, [this] { tbAnterior->click(); });
    shortcut(QKeySequence::ZoomIn, [this] { Paginas->StepZoom(1); });
    shortcut(QKeySequence::ZoomOut, [this] { Paginas->StepZoom(-1); });
    shortcut(Qt::CTRL | Qt::Key_0, [this] { Paginas->SetFit(TPreviewPages::Fit::Page); });
}

void TGrlImpres::keyPressEvent(QKeyEvent *event)
{
    const bool isEnter = IsEnter(event) && !HeldKeys(event);
    // Enter prints only the first time: not once pages were printed, and not from the repeats of a
    // key that is held down. Another print takes the button or Ctrl+P.
    if (isEnter && Paginas->hasFocus()) {
        if (!Printed() && !event->isAutoRepeat() && tbImprim->isVisible())
            tbImprim->click();
        // Also when nothing was printed, so that the base form does not act on this Enter.
        return;
    }
    // Esc first leaves the search.
    if (event->key() == Qt::Key_Escape && eProcurar->hasFocus() && !eProcurar->text().isEmpty()) {
        // The change of text runs Search, which takes the old matches away. With the field empty,
        // the next Esc goes on to the base form.
        eProcurar->clear();
        Paginas->setFocus();
        return;
    }
    TGrlForm::keyPressEvent(event);
}

// ---- Showing a report

QString TGrlImpres::SetQuickRep(TReport &report, const TExportOptions &exports, bool isOriginal)
{
    // Callers show the wait cursor while they gather their data.
    while (QGuiApplication::overrideCursor())
        QGuiApplication::restoreOverrideCursor();
    // Runs on every way out, also when Generate failed. m_printedRanges, m_exported and
    // m_secondCopyWanted are left alone, because callers ask Printed and SecondCopyWanted after
    // the window has closed.
    const auto forget = qScopeGuard([this] {
        // The next list is printed once again.
        QuickRepEdicao->printer.copies = 1;
        // The report belongs to the caller and may be gone once this call has ended.
        m_report = nullptr;
        // The views must let go of the pages as well: only when no owner is left does the weak
        // pointer in Print expire.
        m_pages.reset();
        Paginas->SetPages({});
        Miniaturas->SetPages({});
    });
    m_report = &report;
    m_exports = exports;
    if (exports.title.isEmpty())
        m_exports.title = report.title;
    m_isOriginal = isOriginal;
    m_secondCopyWanted = false;
    m_printedRanges.clear();
    m_exported.clear();
    ShowNote({});
    // The window does not appear in this case, and Printed is false since the ranges were emptied
    // above.
    if (!Generate())
        return {};
    const QString &title = m_exports.title;
    setWindowTitle(title.isEmpty() ? "Pré-visualização" : title + " - Pré-visualização");
    eProcurar->clear();
    Paginas->GoToPage(1);
    m_readHere.clear();
    ShowModal();
    // What came as it closed is for the form below.
    for (const QString &text : TScanInbox::TakeCodes(this))
        HandDown(QApplication::activeModalWidget(), text, false);
    return m_exported;
}

// The next customer is waiting, and his goods must not leave unsold.
void TGrlImpres::TellRead(const QString &text)
{
    constexpr int TimeToSee = 10'000;  // in milliseconds
    // Codes gather while the window is open, so a second one does not hide the first: after A and
    // B the note names both and uses the plural.
    m_readHere << '"' + text + '"';
    const QString codes = m_readHere.join(", ");
    const QString note = codes
                         + (m_readHere.size() == 1 ? " foi lido aqui, e não entrou em nenhum documento."
                                                   : " foram lidos aqui, e não entraram em nenhum documento.");
    QApplication::beep();
    ShowNote("Não lançado: " + codes);
    QToolTip::showText(Paginas->mapToGlobal(Paginas->rect().center()), PlainHint(note), Paginas, {}, TimeToSee);
}

void TGrlImpres::ShowNote(const QString &note)
{
    lbEstado->setText(note);
    lbEstado->setToolTip(note);
}

bool TGrlImpres::Generate()
{
    try {
        // The share is counted in detail rows, as the number of pages is not known yet: row 30 of
        // 120 gives 25. The max keeps a report without rows from dividing by zero.
        TReportProgress progress("A preparar as páginas:", [this](int) {
            return m_report->DetailNumber() * 100 / std::max(1, m_report->DetailCount());
        });
        // Cursor and progress both end before a catch block runs, so an error message appears
        // without them.
        const TWaitCursor wait;
        const auto pages = m_report->Generate(progress.Callback());
        if (!pages)
            return false;
        // Set only on success. When new pages for another paper fail, the old ones stay on show.
        m_pages = pages;
    } catch (const std::exception &error) {
        // The margins leave no room, or the connection is lost.
        ShowGrlMessage(QString::fromUtf8(error.what()), GrlKind::Error);
        return false;
    }
    ShowPages();
    return true;
}

void TGrlImpres::ShowPages()
{
    const int count = m_pages->Count();
    {
        // A smaller range can change the value, say from 12 to 5, and would call GoToPage while
        // the view still has the old pages.
        const QSignalBlocker quiet(sePag);
        sePag->setRange(1, count);
    }
    lbTotal->setText("de " + QString::number(count));
    for (QWidget *walk :
         std::initializer_list<QWidget *>{tbPrimeira, tbAnterior, sePag, tbSeguinte, tbUltima, tbMiniaturas})
        walk->setEnabled(count > 1);
    Paginas->SetPages(m_pages);
    Miniaturas->SetPages(m_pages);
    // Matches belong to the pages they were found in, so the search has to run again on the new
    // ones.
    Search();
}

void TGrlImpres::OnShow()
{
    ShowPrinter();
    tbExport->setVisible(m_exports.allowed);
    // Its shortcut would press a button that is only hidden.
    tbExport->setEnabled(m_exports.allowed);
    tbEmail->setVisible(m_exports.allowed && m_exports.mailAllowed);
    // The button stays checked from one report to the next, but a single page gets no column of
    // miniatures.
    Miniaturas->setVisible(tbMiniaturas->isChecked() && m_pages && m_pages->Count() > 1);
    // From here Enter prints, see keyPressEvent.
    Paginas->setFocus();
}

// ---- Zoom and search

void TGrlImpres::ShowZoom()
{
    const QString percent = QString::number(qRound(Paginas->Zoom() * 100)) + " %";
    // A fit goes before its percentage: a page width that happens to give 100 % is still shown as
    // "Largura". For 110 % findText answers -1.
    const int entry = Paginas->GetFit() == TPreviewPages::Fit::Width  ? 0
                      : Paginas->GetFit() == TPreviewPages::Fit::Page ? 1
                                                                      : lstZoom->findText(percent);
    // An index of -1 empties the field, so the text can only be set after it.
    lstZoom->setCurrentIndex(entry);
    if (entry < 0)
        lstZoom->setEditText(percent);
    lstZoom->lineEdit()->setCursorPosition(0);
}

void TGrlImpres::ChooseZoom(int entry)
{
    if (entry == 0 || entry == 1) {
        Paginas->SetFit(entry == 0 ? TPreviewPages::Fit::Width : TPreviewPages::Fit::Page);
    } else {
        // Takes "110" as well as "110 %". What is no number gives 0 and leaves the zoom as it was.
        const double percent = lstZoom->currentText().remove('%').trimmed().toDouble();
        if (percent > 0)
            Paginas->SetZoom(percent / 100);
        // Needed also when the zoom did not change, to replace a text that could not be used by
        // the real value.
        ShowZoom();
    }
    Paginas->setFocus();
}

void TGrlImpres::Search()
{
    m_matches = Paginas->Search(eProcurar->text());
    // A single match is already the current one, so there is nowhere to go.
    for (QToolButton *button : {tbProcAnterior, tbProcSeguinte})
        button->setEnabled(m_matches > 1);
    ShowMatches(m_matches);
}

void TGrlImpres::NextMatch(int direction)
{
    // F3 and Enter come here without the buttons, so also with one match or none. The view moves
    // first, because ShowMatches asks it for the current match.
    Paginas->NextMatch(direction);
    ShowMatches(m_matches);
}

void TGrlImpres::ShowMatches(int count)
{
    lbProcurar->setText(eProcurar->text().isEmpty() ? QString()
                        : count == 0                ? "Não encontrado"
                                     : QString::number(Paginas->CurrentMatch()) + " de " + QString::number(count));
}

// ---- Printing and exporting

bool TGrlImpres::MayLeave(int firstPage, int lastPage)
{
    // Both ends count: after pages 3 to 5, a print of 5 to 8 overlaps, one of 6 to 8 does not.
    const auto overlaps = [&](const auto &range) { return range.first <= lastPage && firstPage <= range.second; };
    // An export counts for the whole document, so after it no page of an original may leave,
    // whatever its number.
    if (!m_isOriginal || (m_exported.isEmpty() && std::ranges::none_of(m_printedRanges, overlaps)))
        return true;
    m_secondCopyWanted = ShowGrlMessage("O original já foi impresso ou exportado.\r\rPreparar uma segunda via?",
                                        GrlKind::Confirmation, gbYes | gbNo, {.owner = this})
                         == mrYes;
    // Closing ends ShowModal inside SetQuickRep; its caller then learns from SecondCopyWanted what
    // the user chose.
    if (m_secondCopyWanted)
        reject();
    // Also after a yes: the second copy is not made from these pages.
    return false;
}

void TGrlImpres::PrintNow()
{
    // Nobody prints a pile of paper by a slip of the finger.
    constexpr int ManyPages = 50;
    // Exactly 50 pages still print at once; from 51 on the dialog comes first.
    if (m_pages->Count() > ManyPages)
        AskAndPrint();
    else
        Print(1, m_pages->Count());
}

void TGrlImpres::AskAndPrint()
{
    TPrinterSetupDlg dialog(TPrinterSetupDlg::Pages, this);
    dialog.SetPrinter(m_report->printer);
    dialog.spCopias->setEnabled(!m_isOriginal);
    dialog.SetPages(Paginas->CurrentPage(), m_pages->Count());
    if (dialog.ShowModal() != mrOk)
        return;
    // Kept in the report, so the next print uses it too. For the shared report, SetQuickRep puts
    // the copies back to 1 at its end.
    m_report->printer = dialog.GetPrinter();
    const auto [first, last] = dialog.GetPages();
    Print(first, last);
}

void TGrlImpres::Print(int firstPage, int lastPage)
{
    // A receipt printer gets the whole ticket.
    if (m_report->printRaw)
        std::tie(firstPage, lastPage) = std::pair(1, m_pages->Count());
    // In this order nobody has to choose a printer for pages that may not leave.
    if (!MayLeave(firstPage, lastPage) || !ChoosePrinter(m_report->printer, this))
        return;
    // Taken after the lines above may have widened it, so that what is remembered is what is sent.
    const std::pair range(firstPage, lastPage);
    // Can be called after this method has ended, even when the window shows another report. The
    // weak pointer tells: once these pages are gone, m_printedRanges and the note belong to others
    // and stay untouched. The report's own handler is copied, as the report may be gone by then,
    // and is called in both cases.
    const auto onLost = [this, range, shown = std::weak_ptr(m_pages), told = m_report->onLost] {
        if (!shown.expired()) {
            // Once the range is forgotten, MayLeave lets those pages of an original be printed
            // again.
            std::erase(m_printedRanges, range);
            ShowNote({});
        }
        if (told)
            told();
    };
    try {
        TReportProgress progress("A imprimir:", [this](int page) { return page * 100 / m_pages->Count(); });
        const TWaitCursor wait;
        const TPrintJob job{m_exports.title.isEmpty() ? "Mercalo" : m_exports.title, onLost};
        if (m_report->printRaw)
            m_report->printRaw(job);
        else if (!m_pages->Print(m_report->printer, job, firstPage, lastPage, progress.Callback()))
            return;
        // A stop has returned and an error has jumped to the catch block before this line, so
        // neither counts as printed.
        m_printedRanges.push_back(range);
        ShowNote("Enviado para " + PrinterOf(*m_report));
    } catch (const EOutputError &error) {
        ShowGrlMessage(error.Text(), GrlKind::Error, gbOk, {.owner = this});
    }
}

void TGrlImpres::SetupClick()
{
    // A document of fixed layout keeps its paper.
    const bool shared = m_report == QuickRepEdicao;
    TPrinterSetupDlg dialog(shared ? TPrinterSetupDlg::Paper : TPrinterSetupDlg::Printer, this);
    dialog.SetPrinter(m_report->printer);
    dialog.spCopias->setEnabled(!m_isOriginal);
    dialog.SetPaper(m_report->page);
    if (dialog.ShowModal() != mrOk)
        return;
    m_report->printer = dialog.GetPrinter();
    if (shared) {
        // Generate reads the page from the report, so the new one has to be set before it is known
        // to work. If it fails, the old setup returns and again fits the pages still on show.
        const TPageSetup before = m_report->page;
        m_report->page = dialog.GetPaper(before);
        if (!Generate())
            m_report->page = before;
    }
    ShowPrinter();
}

void TGrlImpres::ExportClick()
{
    // An export takes all pages, so a single printed page of an original is enough to hold it
    // back.
    if (!MayLeave(1, m_pages->Count()))
        return;
    TGrlExport dialog(*m_pages, m_exports, this);
    if (dialog.ShowModal() == mrOk) {
        ShowNote((dialog.Signs() ? "Assinado: " : "Exportado: ") + QFileInfo(dialog.ExportedFile()).fileName());
        // Has to follow ShowNote, which sets the tooltip to the note; here it shows the whole
        // path.
        lbEstado->setToolTip(dialog.ExportedFile());
    }
    // Asked whatever the dialog's result, since what counts is whether a file was made. An empty
    // name must not wipe out an earlier export, which MayLeave and the answer of SetQuickRep rely
    // on.
    if (!dialog.ExportedFile().isEmpty())
        m_exported = dialog.ExportedFile();
}

void TGrlImpres::MailClick()
{
    if (!MayLeave(1, m_pages->Count()))
        return;
    TGrlExport dialog(*m_pages, m_exports, this);
    dialog.SendPdf();
    if (!dialog.ExportedFile().isEmpty())
        m_exported = dialog.ExportedFile();
}
