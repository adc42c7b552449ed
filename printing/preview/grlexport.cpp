/*
 * Writes the pages of a report as PDF, workbook or text, and runs the dialog that saves them to a
 * file or attaches them to a mail. Save and Send both go through Write, which chooses between
 * WritePages and WriteSigned and turns output errors into messages; WritePages hands the pages to
 * ExportPages. A false answer along this path leaves the dialog open. m_exported is set after the
 * file is written, shortly before the dialog closes with mrOk.
 */
#include "printing/preview/grlexport.h"

#include "frame/data/appprops.h"
#include "frame/dialogs/filechooser.h"
#include "frame/dialogs/showaddress.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/forms/progress.h"
#include "frame/values/text.h"
#include "platform/database/database.h"
#include "platform/files/wholefile.h"
#include "platform/forms/waitcursor.h"
#include "platform/system/mail.h"
#include "printing/preview/reportprogress.h"
#include "printing/preview/spreadsheet.h"

#include <QDir>
#include <QStandardPaths>
#include <QTemporaryDir>

// The position of a format is its index in lstFormato, and SendPdf uses int(TExportFormat::Pdf) as
// such an index, so the order must agree with that enum.
static const struct
{
    const char *caption;
    const char *ending;
} Formats[] = {{"PDF", ".pdf"}, {"Folha de cálculo (Excel, LibreOffice)", ".xlsx"}, {"Texto", ".txt"}};

static const char FolderSetting[] = "Export2PdfPath";
// Send compares the address with this whole text, so whoever fills mailTo must use exactly these
// words.
static const char NoConsent[] = "<sem consentimento>";

// Workbook and text are both made from one table of the pages; without a table nothing is written
// and the answer is false.
bool ExportPages(const TReportPages &pages, TExportFormat format, const QString &fileName, const QString &title,
                 const TReportPages::Progress &progress)
{
    if (format == TExportFormat::Pdf)
        return pages.SavePdf(fileName, title, progress);
    // Reading the pages takes about as long as writing a workbook.
    const double reading = format == TExportFormat::Spreadsheet ? 0.5 : 1;
    // Turns a share of the work into a number of pages. With 10 pages and a workbook, half the
    // reading gives 0.5 * 0.5 * 10, cut to 2, and half the writing gives 0.75 * 10, cut to 7.
    // Without a callback it answers true, so the work goes on.
    const auto tell = [&](double done) { return !progress || progress(int(done * pages.Count())); };
    auto table = MakePageTable(pages, [&](double done) { return tell(done * reading); });
    if (!table)
        return false;
    if (format == TExportFormat::Spreadsheet) {
        SetSubtotalsApart(*table);
        return SaveSpreadsheet(fileName, title, *table, [&](double done) { return tell(reading + done * reading); });
    }
    SaveWholeFile(fileName, PageTableText(*table).toUtf8());
    return true;
}

// Where the user saved last, else his documents. A new account may not have that folder yet.
static QDir ProposedFolder()
{
    QString last;
    try {
        last = GetAppProp(FolderSetting).prop1;
    } catch (const EDatabaseError &) {
        // The pages are here, and can be saved when the server has gone.
    }
    // An empty path, such as a failed query leaves behind, is passed over, and so is a folder that
    // no longer exists.
    for (const QString &folder : {last, QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation)}) {
        if (!folder.isEmpty() && QDir(folder).exists())
            return folder;
    }
    return QDir::home();
}

TGrlExport::TGrlExport(const TReportPages &pages, const TExportOptions &options, QWidget *owner)
    : TGrlForm(owner), m_pages(pages), m_options(options)
{
    setWindowTitle("Exportar");
    for (const auto &format : Formats)
        lstFormato->addItem(format.caption);
    eFicheiro->setText(ProposedFolder().filePath(ProposedName() + Formats[0].ending));
    eFicheiro->setMinimumWidth(380);
    LoadResGlyph(btFicheiro, "folder");
    btFicheiro->setToolTip("Escolher a pasta e o nome");
    chkAssinar->setChecked(options.sign.preset);
    btEmail->setEnabled(options.mailAllowed);
    LoadResGlyph(btExportar, "save");
    LoadResGlyph(btEmail, "mail");
    LoadResGlyph(btFech, "cancel");
    SetDefaultButton(btExportar);
    SetEnterMovesOn(false);
    SetAsksBeforeDiscarding(false);
    SetCancelButton(btFech);
    SetModalResult(btFech, mrCancel);
    // Connected after the combo is filled, since the first addItem already changes the index.
    // FormatChanged is therefore called once at the end, to show or hide the signature box.
    connect(lstFormato, &QComboBox::currentIndexChanged, this, &TGrlExport::FormatChanged);
    connect(btFicheiro, &QToolButton::clicked, this, &TGrlExport::ChooseFile);
    connect(btExportar, &QPushButton::clicked, this, &TGrlExport::Save);
    connect(btEmail, &QPushButton::clicked, this, &TGrlExport::Send);
    BuildLayout();
    FormatChanged();
}

void TGrlExport::BuildLayout()
{
    SetLayout(Column{
        Fields{
            {"&Formato", lstFormato},
            {"Fic&heiro", Row{Fill(eFicheiro), btFicheiro}},
        },
        chkAssinar,
        chkAbrir,
        Stretch,
        Row{btEmail, Stretch, btExportar, btFech},
    });
}

// The caller's file name goes before the title. "FT 2025/311" is turned into "FT 2025-311" before
// CleanFileName sees it, and "Mapa" serves when nothing is left.
QString TGrlExport::ProposedName() const
{
    QString name = m_options.fileName.isEmpty() ? m_options.title : m_options.fileName;
    // A slash would name a folder.
    name = CleanFileName(name.replace('/', '-').replace('\\', '-')).trimmed();
    return name.isEmpty() ? "Mapa" : name;
}

void TGrlExport::FormatChanged()
{
    QString name = eFicheiro->text();
    // "Contas.PDF" becomes "Contas.xlsx" when the workbook is chosen. An ending that is not in
    // Formats counts as part of the name: "v1.2" becomes "v1.2.xlsx".
    for (const auto &format : Formats) {
        if (name.endsWith(format.ending, Qt::CaseInsensitive))
            name.chop(qsizetype(strlen(format.ending)));
    }
    eFicheiro->setText(name + Formats[lstFormato->currentIndex()].ending);
    chkAssinar->setVisible(m_options.sign.offered && Format() == TExportFormat::Pdf);
}

QString TGrlExport::Filter() const
{
    const auto &format = Formats[lstFormato->currentIndex()];
    // Cuts the caption at its first bracket, so the workbook gives "Folha de cálculo (*.xlsx)".
    return QString(format.caption).section(" (", 0, 0) + " (*" + format.ending + ")";
}

void TGrlExport::ChooseFile()
{
    const QString name = ChooseFileToSave(
        {.title = "Guardar como", .filter = Filter(), .path = eFicheiro->text(), .mayReplace = true, .owner = this});
    if (name.isEmpty())
        return;
    eFicheiro->setText(name);
}

bool TGrlExport::WritePages(const QString &fileName)
{
    TReportProgress progress("A exportar:", [this](int page) { return page * 100 / m_pages.Count(); });
    const TWaitCursor wait;
    return ExportPages(m_pages, Format(), fileName, m_options.title, progress.Callback());
}

// Signed elsewhere first: whoever asked for a signed file must neither find one without a signature nor lose the one
// that it was to replace.
bool TGrlExport::WriteSigned(const QString &fileName)
{
    // Removed together with the draft when the method ends, by an exception too.
    const QTemporaryDir folder;
    if (!folder.isValid())
        throw EOutputError("Não foi possível criar uma pasta temporária em \"" + QDir::tempPath() + "\".");
    const QString draft = folder.filePath(QFileInfo(fileName).fileName());
    if (!WritePages(draft))
        return false;
    // Works on the draft in place, which is read back below. The target is not touched before this
    // has succeeded.
    if (QString failure; !m_options.sign.onSign(draft, failure))
        throw EOutputError("O PDF não foi assinado e por isso não foi guardado.\r" + failure);
    SaveWholeFile(fileName, ReadWholeFile(draft));
    return true;
}

bool TGrlExport::Signs() const
{
    // The box keeps its tick while hidden, and the preset can tick it where signing is not
    // offered, so the tick alone does not decide.
    return m_options.sign.offered && m_options.sign.onSign && Format() == TExportFormat::Pdf && chkAssinar->isChecked();
}

bool TGrlExport::Write(const QString &fileName)
{
    try {
        // A plain false is passed on without a message; EOutputError is shown first and then
        // becomes false. Other exceptions go on to the caller.
        return Signs() ? WriteSigned(fileName) : WritePages(fileName);
    } catch (const EOutputError &error) {
        ShowGrlMessage(error.Text(), GrlKind::Error, gbOk, {.owner = this});
        return false;
    }
}

void TGrlExport::Save()
{
    const QString typed = eFicheiro->text().trimmed();
    if (typed.isEmpty() || typed.endsWith('/')) {
        ShowRefusal({"Indique o nome do ficheiro.", "eFicheiro"});
        return;
    }
    // A bare name lands in the proposed folder; an absolute path ignores that folder.
    const QFileInfo file(ProposedFolder(), WithExtension(typed, Filter()));
    if (!file.dir().exists()) {
        ShowRefusal({"A pasta \"" + QDir::toNativeSeparators(file.path()) + "\" não existe.", "eFicheiro"});
        return;
    }
    if (file.exists()
        && ShowGrlMessage("O ficheiro \"" + file.fileName() + "\" já existe.\rDeseja substituí-lo?",
                          GrlKind::Confirmation, gbYes | gbNo, {.owner = this})
               != mrYes)
        return;
    // Write asks nothing about an existing file, so the question has to come before it.
    if (!Write(file.filePath()))
        return;
    m_exported = file.filePath();
    // Only a convenience: the export itself is done.
    (void)SetAppProp(FolderSetting, {.prop1 = file.absolutePath()});
    if (chkAbrir->isChecked())
        ShowAddress(file.absoluteFilePath(), this);
    CloseWith(mrOk);
}

// Meanwhile nobody may print or send the pages again: they are an original, perhaps.
static bool OpenMessage(const TMail &mail)
{
    TProgress progress({}, "A abrir o programa de e-mail...");
    progress.StepUnknown();
    return ComposeMail(mail);
}

void TGrlExport::Send()
{
    if (m_options.mailTo == NoConsent) {
        ShowGrlMessage(
            "O destinatário não deu consentimento para receber e-mails.\r\r"
            "O consentimento é dado na ficha do cliente ou do fornecedor, em \"Consentimentos\".",
            GrlKind::Warning, gbOk, {.owner = this});
        return;
    }
    // The mail program reads the file when it likes: it stays until the program ends.
    static const QTemporaryDir folder;
    // Thunderbird takes a quote or a comma in the name for its end.
    const QString name = ProposedName().replace('\'', u'’').replace(',', ' ').simplified();
    const QString file = folder.filePath(name + Formats[lstFormato->currentIndex()].ending);
    if (!Write(file))
        return;
    const QString &address = m_options.mailTo;
    // As many addresses are expected as there are @ signs: with two signs and one address found,
    // the warning appears. Text without any @ must still yield one, hence the 1. The message opens
    // in either case.
    if (!address.isEmpty() && MailAddresses(address).size() < std::max<qsizetype>(1, address.count('@')))
        ShowGrlMessage("Este endereço de e-mail não está bem escrito na ficha:\r" + address
                           + "\r\rA mensagem abre-se para o escrever nela.",
                       GrlKind::Warning, gbOk, {.owner = this});
    // The text goes in as one entry, even where it holds several addresses.
    const QStringList to = address.isEmpty() ? QStringList() : QStringList{address};
    if (!OpenMessage({.to = to, .subject = m_options.title, .files = {file}})) {
        ShowGrlMessage(
            "Não foi possível abrir o programa de e-mail.\r\r"
            "Pode guardar o ficheiro com \"Exportar\" e anexá-lo à mensagem.",
            GrlKind::Error, gbOk, {.owner = this});
        return;
    }
    m_exported = file;
    CloseWith(mrOk);
}

void TGrlExport::SendPdf()
{
    // Must come first: Send takes the ending, and Signs its decision, from the chosen format.
    lstFormato->setCurrentIndex(int(TExportFormat::Pdf));
    Send();
}
