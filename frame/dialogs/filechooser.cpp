/*
 * Runs Qt's own file dialog to choose a folder, a file to open or a file to save, and returns the
 * chosen path, or an empty text when the user gives up. The three public functions differ in mode
 * and usual title and share one path: the noted history is cleared, the dialog is built and
 * dressed, filters and start folder are set, then a loop shows it until the answer is acceptable.
 * The folder of a successful choice is remembered for the running program and shared by all three
 * kinds.
 */
#include "frame/dialogs/filechooser.h"

#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/startup.h"
#include "frame/values/text.h"
#include "platform/files/places.h"

#include <QDir>
#include <QFileDialog>
#include <QFileIconProvider>
#include <QFileInfo>
#include <QFileSystemModel>
#include <QHeaderView>
#include <QLineEdit>
#include <QRegularExpression>
#include <QSettings>
#include <QSplitter>
#include <QStandardPaths>
#include <QStyledItemDelegate>
#include <QToolButton>
#include <QTreeView>

// Hands out a reference, so that Choose reads the folder and also stores the new one through it.
// The check runs on each call, and IsSilent comes first, so that isDir() does not touch a path it
// reports.
static QString &LastFolder()
{
    static QString folder = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    // A memory stick may have gone meanwhile.
    if (IsSilent(folder) || !QFileInfo(folder).isDir())
        folder = QDir::homePath();
    return folder;
}

namespace {

// Any type other than Folder gets the computer glyph, and any entry that is not a directory the
// document glyph.
class IconProvider : public QFileIconProvider
{
public:
    QIcon icon(IconType type) const override { return ResGlyph(type == Folder ? "folder" : "computer"); }
    QIcon icon(const QFileInfo &info) const override { return ResGlyph(info.isDir() ? "folder" : "document"); }
};

// In the order of QFileSystemModel's columns, because the values serve as section and column
// numbers of its view.
enum FileColumn { NameColumn, SizeColumn, TypeColumn, DateColumn };

// Qt writes sizes and dates in the system's language, not the program's.
class DetailsDelegate : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void initStyleOption(QStyleOptionViewItem *option, const QModelIndex &index) const override
    {
        // The base class must fill in the text first; it is replaced below. With another model, or
        // a cell that Qt left empty, Qt's own text stays.
        QStyledItemDelegate::initStyleOption(option, index);
        const auto *files = qobject_cast<const QFileSystemModel *>(index.model());
        if (!files || option->text.isEmpty())
            return;
        // The delegate is set on two columns only, so whatever is not the date is the size. Sizes
        // count in steps of 1024 with one decimal: 1536 bytes become 1.5 kB, with the decimal sign
        // of the program's locale.
        option->text = index.column() == DateColumn
                           ? files->lastModified(index).toString("dd-MM-yyyy HH:mm")
                           : QLocale().formattedDataSize(files->size(index), 1, QLocale::DataSizeTraditionalFormat);
    }
};

// A path that is typed through the shown folder leaves that folder selected, unseen. Qt would take it for the choice,
// enter it and empty the field.
class TFileDialog : public QFileDialog
{
public:
    using QFileDialog::QFileDialog;
    // The next dialog begins with a look at the folder of this one, whose share may be gone by then.
    ~TFileDialog() override { setDirectory(QDir::homePath()); }

    void accept() override
    {
        // Both are found by the object names that Qt gives them. If one is missing, the dialog
        // simply accepts as Qt does.
        const auto *name = findChild<QLineEdit *>("fileNameEdit");
        auto *files = findChild<QTreeView *>("treeView");
        // reset() clears the selection without emitting signals, so the dialog does not react to
        // it by changing the typed name.
        if (name && files && QDir::isAbsolutePath(name->text()))
            files->selectionModel()->reset();
        QFileDialog::accept();
    }
};

}  // namespace

// Where people keep their files, and what is plugged in.
static QList<QUrl> Places()
{
    QStringList folders;
    for (const auto place : {QStandardPaths::HomeLocation, QStandardPaths::DesktopLocation,
                             QStandardPaths::DocumentsLocation, QStandardPaths::DownloadLocation})
        folders << QStandardPaths::writableLocation(place);
    folders += PluggedInFolders();
    // Two locations can be the same folder; the first one keeps its place.
    folders.removeDuplicates();
    // This bare address stands for the computer itself in Qt's sidebar.
    QList<QUrl> places{QUrl("file:")};
    for (const QString &folder : std::as_const(folders)) {
        if (!IsSilent(folder) && QFileInfo(folder).isDir())
            places << QUrl::fromLocalFile(folder);
    }
    return places;
}

// Qt's own dialog, everywhere the same, in the program's look.
static void Dress(QFileDialog &dialog)
{
    // The dialog does not take ownership of the provider, so it has to outlive every dialog.
    static IconProvider icons;
    // Must come before the searches below: the named buttons and views exist only in Qt's own
    // dialog, not in the system's.
    dialog.setOption(QFileDialog::DontUseNativeDialog);
    dialog.setIconProvider(&icons);
    dialog.resize(760, 480);
    const std::pair<const char *, const char *> buttons[] = {
        {"backButton", "previous"},        {"forwardButton", "next"},     {"toParentButton", "folder-up"},
        {"newFolderButton", "folder-new"}, {"listModeButton", "columns"}, {"detailModeButton", "list"},
    };
    for (const auto &[name, glyph] : buttons) {
        if (auto *button = dialog.findChild<QToolButton *>(name))
            button->setIcon(ResGlyph(glyph));
    }
    if (auto *files = dialog.findChild<QTreeView *>("treeView")) {
        files->header()->resizeSection(NameColumn, 300);
        files->header()->resizeSection(SizeColumn, 100);
        files->header()->hideSection(TypeColumn);
        // A view does not own its delegates, so the view is made their parent and deletes them.
        for (const int column : {SizeColumn, DateColumn})
            files->setItemDelegateForColumn(column, new DetailsDelegate(files));
        files->header()->setStretchLastSection(true);
    }
    dialog.setSidebarUrls(Places());
    if (auto *splitter = dialog.findChild<QSplitter *>("splitter"))
        splitter->setSizes({150, 590});
}

// And at all the folders that earlier dialogs have noted for their user, also those of other programs. Ours note them
// apart from these, and not for long.
static void ForgetNotedFolders()
{
    // The path counts only for settings opened afterwards. It is therefore set before the removal,
    // which would otherwise reach the common file where native settings are files, and before the
    // dialog is constructed, which reads its history from there.
    QSettings::setPath(QSettings::NativeFormat, QSettings::UserScope, GetSessionTempDir());
    QSettings(QSettings::UserScope, "QtProject").remove("FileDialog");
}

// Sets up one dialog and runs it until there is an answer. The mode decides what can be chosen,
// while accept decides whether the name is cleaned, completed and checked for an existing file.
static QString Choose(const TFileChoice &choice, QFileDialog::FileMode mode, QFileDialog::AcceptMode accept,
                      const QString &usualTitle)
{
    ForgetNotedFolders();
    TFileDialog dialog(choice.owner, choice.title.isEmpty() ? usualTitle : choice.title);
    Dress(dialog);
    dialog.setFileMode(mode);
    dialog.setAcceptMode(accept);
    dialog.setOption(QFileDialog::ShowDirsOnly, mode == QFileDialog::Directory);
    // Asked below, once the name has its extension.
    dialog.setOption(QFileDialog::DontConfirmOverwrite);
    const QStringList filters = choice.filter.split(";;", Qt::SkipEmptyParts);
    if (!filters.isEmpty()) {
        dialog.setNameFilters(filters);
        if (choice.filterIndex && *choice.filterIndex < filters.size())
            dialog.selectNameFilter(filters[*choice.filterIndex]);
    }

    // An empty path starts in the last folder and an existing folder starts in itself. Anything
    // else is taken as a file: "/data/report.pdf" opens "/data" with "report.pdf" filled in, while
    // a bare "report.pdf", whose path() is ".", goes to the last folder.
    const QFileInfo start(choice.path);
    const bool isSilent = IsSilent(choice.path);
    if (choice.path.isEmpty()) {
        dialog.setDirectory(LastFolder());
    } else if (!isSilent && start.isDir()) {
        dialog.setDirectory(start.absoluteFilePath());
    } else {
        dialog.setDirectory(isSilent || start.path() == "." ? LastFolder() : start.absolutePath());
        // When opening, a name from a silent path is not carried over to another folder; when
        // saving, it still serves as a proposal.
        if (!isSilent || accept == QFileDialog::AcceptSave)
            dialog.selectFile(CleanFileName(start.fileName()));
    }

    static const QRegularExpression wildcards("[*?]");
    while (true) {
        const bool chosen = dialog.exec() == QDialog::Accepted;
        // Written back after a cancel too. Without filters indexOf gives -1, which becomes 0.
        if (choice.filterIndex)
            *choice.filterIndex = std::max(0, int(filters.indexOf(dialog.selectedNameFilter())));
        if (!chosen || dialog.selectedFiles().isEmpty())
            return {};
        QString path = dialog.selectedFiles().constFirst();
        if (accept == QFileDialog::AcceptSave) {
            // A name such as "*.pdf" is a pattern and no file, so the same dialog is shown again.
            if (QFileInfo(path).fileName().contains(wildcards))
                continue;
            // The extension has to be there before the test for an existing file: "report" with a
            // PDF filter must be tested as "report.pdf".
            path = WithExtension(CleanFileName(path), dialog.selectedNameFilter());
        }
        const bool replaces = accept == QFileDialog::AcceptSave && !choice.mayReplace && QFileInfo::exists(path);
        // Any answer but yes leads back to the dialog, where another name can be given.
        if (replaces
            && ShowGrlMessage("O ficheiro \"" + QFileInfo(path).fileName() + "\" já existe.\rSubstituir?",
                              GrlKind::Confirmation, gbYes | gbNo | gbEnterNo, {.owner = choice.owner})
                   != mrYes)
            continue;
        // A chosen folder is remembered itself, a chosen file by the folder it is in.
        LastFolder() = mode == QFileDialog::Directory ? path : QFileInfo(path).absolutePath();
        return path;
    }
}

QString ChooseFolder(const TFileChoice &choice)
{
    return Choose(choice, QFileDialog::Directory, QFileDialog::AcceptOpen, "Diretório");
}

QString ChooseFileToOpen(const TFileChoice &choice)
{
    return Choose(choice, QFileDialog::ExistingFile, QFileDialog::AcceptOpen, "Abrir");
}

QString ChooseFileToSave(const TFileChoice &choice)
{
    return Choose(choice, QFileDialog::AnyFile, QFileDialog::AcceptSave, "Guardar");
}

QString WithExtension(const QString &path, const QString &filter)
{
    // Matches only brackets that hold a single pattern with a fixed extension: "PDF (*.pdf)"
    // captures ".pdf". Otherwise the capture is empty, and as every text ends with an empty one,
    // the path stays as it is. "A.PDF" also stays, while "a.txt" becomes "a.txt.pdf".
    static const QRegularExpression single("\\(\\s*\\*(\\.[^*?;\\s)]+)\\s*\\)");
    const QString extension = single.match(filter).captured(1).toLower();
    return path.endsWith(extension, Qt::CaseInsensitive) ? path : path + extension;
}
