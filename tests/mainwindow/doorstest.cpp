/*
 * Walks through the program's menus, documents and lists, and fails for each door that does
 * nothing, raises or shows a technical message. TVisitor filters the events of the whole
 * application: Open goes through a door, the filter notices the window that appears, and Visit
 * examines it, answers it and leaves it, which may open further doors on the way. The path walked
 * so far is kept and stands in front of each failure. The Doors fixture sets up new books or a
 * year of business, and the same walk serves a second suite that searches the lists instead of
 * opening all they offer.
 */
#include "atcomm/einvoice/screens/formatofaturacaoeletronicadlg.h"
#include "frame/dialogs/grldatade_adlg.h"
#include "frame/dialogs/grldatade_aexdlg.h"
#include "frame/forms/grlmessage.h"
#include "frame/forms/progress.h"
#include "frame/links.h"
#include "frame/start/session.h"
#include "mainwindow/docbar.h"
#include "mainwindow/docpage.h"
#include "mainwindow/mainform.h"
#include "platform/forms/scanguard.h"
#include "screens/list/grlconsulta.h"
#include "screens/list/grledicao.h"
#include "tests/mainwindow/listsearch.h"
#include "tests/support/answers.h"
#include "tests/support/typing.h"
#include "tests/support/wheel.h"
#include "tests/year/yearwork.h"

#include <gtest/gtest-spi.h>
#include <gtest/gtest.h>

#include <QAbstractSpinBox>
#include <QComboBox>
#include <QMenuBar>
#include <QTemporaryDir>
#include <QTest>

// Every visible menu entry, every button and popup entry of the documents' list, and every button and menu entry of
// the lists that these open: each must do something, and none may raise, or tell of the database or of a colleague who
// is not there. In each of these windows, codes are scanned with the focus on every button, and press none.

namespace {

// Tells whether the caller runs inside a handler that has caught a database error. A message shown
// from a catch block runs its event loop there, so the exception is still the current one when the
// visitor reads the message. Once the handler has ended, this answers false.
bool IsDatabaseErrorInHand()
{
    try {
        if (const std::exception_ptr caught = std::current_exception())
            std::rethrow_exception(caught);
    } catch (const EDatabaseError &) {
        return true;
    } catch (const std::exception &) {
    }
    return false;
}

// Goes through a door, looks at what is behind it and comes back, agreeing to nothing but a period.
class TVisitor : public QObject
{
public:
    // In each list it either opens all that there is, or searches for what is shown.
    explicit TVisitor(bool searches = false) : m_searches(searches) { qApp->installEventFilter(this); }

    // A door does something if a window was seen or the picture of the widget around it has
    // changed. Without a widget around, that is not judged, and only exceptions count as failures.
    void Open(const QString &name, QWidget *around, const std::function<void()> &open)
    {
        m_way << QString(name).remove('&');
        const int windows = m_windowsSeen;
        const QImage before = around ? around->grab().toImage() : QImage();
        // The door may destroy the widget it is in, and then there is nothing left to compare.
        const QPointer<QWidget> stillThere(around);
        try {
            open();
            QCoreApplication::processEvents();
            if (m_windowsSeen == windows && stillThere && around->grab().toImage() == before)
                Fail("does nothing");
        } catch (const EDatabaseError &error) {
            Fail("raises " + error.Detail());
        } catch (const std::exception &error) {
            Fail(QString("raises ") + error.what());
        }
        m_way.removeLast();
    }

    void Press(QAbstractButton *button)
    {
        // Disconnecting the only user would end the walk within a minute.
        if (button->isVisible() && button->isEnabled() && button->toolTip() != "Desligar Utilizador")
            Open(button->text() + " (" + button->objectName() + ')', button->window(), [button] { button->click(); });
    }

    // No key is two buttons', and one that deletes or cancels in some list does nothing harmless in another.
    void CheckKeys(const QWidget &list, const QAbstractButton *destroying) const
    {
        // The destroying button must have one of these two keys and no other button may. So Alt+E
        // passes on the delete button of a list and fails on its edit button.
        static const QList<QKeySequence> destructive{Qt::ALT | Qt::Key_E, Qt::ALT | Qt::Key_U};
        QList<QKeySequence> taken;
        for (const QAbstractButton *button : list.findChildren<QAbstractButton *>()) {
            const QKeySequence key = QKeySequence::mnemonic(button->text());
            // A button without a key is passed over, even the destroying one, and so is one that
            // sits in another window.
            if (key.isEmpty() || !button->isVisible() || button->window() != list.window())
                continue;
            if (taken.contains(key) || destructive.contains(key) != (button == destroying))
                Fail("has the wrong key on " + button->text());
            taken << key;
        }
    }

    void Scan(QWidget *window)
    {
        // Keeps windows that open meanwhile from being scanned in turn, and their messages from
        // being judged. It is put back on each way out, also after a failure.
        const QScopedValueRollback scanning(m_isScanning, true);
        const QPointer<QWidget> open(window);
        QCoreApplication::processEvents();  // some open another one at once
        for (QWidget *control : window->findChildren<QWidget *>()) {
            auto *button = qobject_cast<QAbstractButton *>(control);
            const auto *list = qobject_cast<QComboBox *>(control);
            // Leaves what cannot hold the focus or be pressed, and lists with a text field, into
            // which a code may be typed.
            if ((!button && !list) || control->window() != window || !control->isEnabled() || !control->isVisible()
                || control->focusPolicy() == Qt::NoFocus || (list && list->isEditable()))
                continue;
            const int chosen = list ? list->currentIndex() : -1;
            bool isPressed = false;
            // Ends with this turn of the loop and takes the connection with it. A later click
            // would otherwise write to an isPressed that is gone.
            const QObject watch;
            if (button)
                connect(button, &QAbstractButton::clicked, &watch, [&isPressed] { isPressed = true; });
            // One long code and one short one.
            for (const char *code : {"5601234567892", "15"}) {
                control->setFocus();
                ScanInto(window, code);
            }
            // What a window below would sell or seek afterwards.
            for (const QWidget *below : QApplication::topLevelWidgets())
                TScanInbox::TakeCodes(below);
            // Whether the window still exists is asked before the list is, as the list goes with
            // its window. The first control that fails ends the scan.
            if (isPressed || !open || !open->isVisible() || (list && list->currentIndex() != chosen))
                return Fail("lets a scan press " + (open ? control->objectName() : "a button"));
        }
    }

    int WindowsSeen() const { return m_windowsSeen; }
    int ColumnsSearched() const { return m_columnsSearched; }

    bool eventFilter(QObject *object, QEvent *event) override
    {
        auto *window =
            event->type() == QEvent::Show && !event->spontaneous() ? qobject_cast<QWidget *>(object) : nullptr;
        // Only dialogs and menus that are windows of their own are visited. The progress window is
        // left alone.
        if (!window || !(qobject_cast<QDialog *>(window) || qobject_cast<QMenu *>(window)) || !window->isWindow()
            || qobject_cast<TGrlEstProc *>(window))
            return false;
        // Counted at once and not in the visit, as Open compares this number to learn whether its
        // door led anywhere.
        ++m_windowsSeen;
        // It runs its own event loop only after it was shown.
        QTimer::singleShot(0, window, [this, window] { Visit(window); });
        return false;
    }

private:
    // Adds a failure without ending the test, so that one walk reports all bad doors, each with
    // its path, such as "Menu > Entry does nothing".
    void Fail(const QString &what) const { ADD_FAILURE() << (m_way.join(" > ") + ' ' + what).toStdString(); }

    // One who scrolls through the window changes nothing in it.
    void Scroll(const QWidget &window) const
    {
        for (QWidget *control : window.findChildren<QWidget *>()) {
            // The property that holds the shown value, or null for a control that the wheel is not
            // tried on.
            const char *value = qobject_cast<QComboBox *>(control)          ? "currentText"
                                : qobject_cast<QAbstractSpinBox *>(control) ? "text"
                                                                            : nullptr;
            if (!value || !control->isVisible() || !control->isEnabled())
                continue;
            const QVariant before = control->property(value);
            RollWheel(control);
            if (control->property(value) != before)
                Fail("lets the wheel change " + control->objectName());
        }
    }

    void Visit(QWidget *window)
    {
        // The window may have closed between being shown and this call.
        if (!window->isVisible())
            return;
        Scroll(*window);
        // Lists are left out here because Browse scans them itself. The insertion stands last in
        // the condition, so that only windows which are really scanned are noted, by class and
        // title.
        if (!m_searches && !m_isScanning && !qobject_cast<TGrlEdicao *>(window) && !qobject_cast<QMenu *>(window)
            && m_scanned.insert(window->metaObject()->className() + window->windowTitle()).second)
            Scan(window);
        if (auto *message = qobject_cast<TGrlMessage *>(window))
            Read(*message);
        else if (auto *list = qobject_cast<TGrlEdicao *>(window))
            Browse(*list);
        else if (auto *conditions = qobject_cast<TGrlConsulta *>(window))
            conditions->tbAplicar->click();
        else if (auto *format = qobject_cast<TFormatoFaturacaoEletronicaDlg *>(window))
            format->btnContinuar->click();  // its only way out
        else if (qobject_cast<TGrlDataDe_ADlg *>(window) || qobject_cast<TGrlDataDe_AExDlg *>(window))
            window->findChild<QPushButton *>("btOk")->click();
        // Whatever is still open has to be left, as a dialog that runs its own event loop would
        // hold up the walk.
        if (auto *dialog = qobject_cast<QDialog *>(window); dialog && dialog->isVisible())
            dialog->reject();
        else if (window->isVisible())
            window->close();
    }

    void Read(TGrlMessage &message) const
    {
        // For what is told only after the handler has ended.
        static const QRegularExpression technical(
            "base de dados não|SQL|Erro (ao|de|n[ao]) |outro (utilizador|posto)"
            "|Campo \".*\" não encontrado|do parâmetro|para o seu campo");
        // Line breaks become single spaces, so that the patterns match across them.
        const QString text = Answers::TextOf(&message).simplified();
        if (!m_isScanning && (IsDatabaseErrorInHand() || text.contains(technical)))
            Fail("says: " + text);
        // A window that is left may ask whether that is meant.
        message.CloseWith(text.contains("Sair sem") ? mrYes : message.btCancel->isVisible() ? mrNo : mrCancel);
    }

    void Browse(TGrlEdicao &list)
    {
        // A list counts as the same if title and view agree. Coming upon it again, the visitor
        // just leaves, which also ends the walk where lists open each other.
        if (!m_listsSeen.insert(list.windowTitle() + list.EditViewId()).second)
            return;
        if (m_searches) {
            m_columnsSearched += ExpectToFindWhatIsShown(list);
            return;
        }
        for (QAbstractButton *button :
             std::initializer_list<QAbstractButton *>{list.btNovo, list.btEditar, list.btEliminar, list.btReDef1,
                                                      list.btReDef2, list.btReDef3, list.btFicha, list.btImprim})
            Press(button);
        CheckKeys(list, list.btEliminar);
        Press(list.btConfig);
        // Pressing these buttons is not enough, as each also has a menu whose entries are doors of
        // their own.
        for (QToolButton *button : {list.btImprim, list.btConfig, list.btOper}) {
            if (button->isVisible() && button->isEnabled())
                Choose(*button->menu(), list);
        }
        Scan(&list);
    }

    void Choose(QMenu &menu, TGrlEdicao &list)
    {
        // Lets the menu show, hide and enable its entries as it would for a user, before they are
        // looked at.
        Q_EMIT menu.aboutToShow();
        for (QAction *entry : menu.actions()) {
            if (!entry->isVisible() || !entry->isEnabled() || entry->isSeparator())
                continue;
            // What these do is not seen in the window, or not with every cell.
            const bool unseen = entry == list.Oper_CopiarCelula || entry == list.Oper_RelerDados;
            Open(entry->text(), unseen ? nullptr : &list, [entry] { entry->trigger(); });
        }
    }

    const bool m_searches;
    // The doors that are open at the moment, outermost first. Open adds one and takes it away
    // again.
    QStringList m_way;
    int m_windowsSeen = 0;
    int m_columnsSearched = 0;
    std::set<QString> m_listsSeen;
    std::set<QString> m_scanned;
    bool m_isScanning = false;
};

enum class TBooks { New, OfAYear };

// One case is one set of books and one wing of the program, which is a menu's object name or
// Documents.
class Doors : public testing::TestWithParam<std::tuple<TBooks, const char *>>
{
protected:
    Doors()
    {
        // Has to be set before the shop is made, so that it lands in the temporary folder.
        qputenv("MERCALO_DATA", data.path().toUtf8());
        if (std::get<TBooks>(GetParam()) == TBooks::New) {
            InstallYearShop();
            return;
        }
        PlayYear(1, 60);
        // So that the periods which are proposed have something in them.
        SetServerClock([] { return QDateTime({TYearShop::Year + 1, 1, 1}, {23, 0}); });
    }
    // Undoes what belongs to the whole process, so that the next case starts afresh. The folder is
    // removed only after this has run, when the database is disconnected.
    ~Doors() override
    {
        SetServerClock({});
        Links() = {};
        SetCurrentUser(0);
        TDatabase::Main().Disconnect();
        qunsetenv("MERCALO_DATA");
    }

    void OpenEntries(QMenu *menu, TMainForm &form)
    {
        Q_EMIT menu->aboutToShow();
        // Submenus are walked in the same way. Checkable entries are left out.
        for (QAction *entry : menu->actions()) {
            // Ending the session would end the walk.
            if (!entry->isVisible() || !entry->isEnabled() || entry->isSeparator() || entry->isCheckable()
                || entry->objectName() == "Terminarsesso1")
                continue;
            if (entry->menu())
                OpenEntries(entry->menu(), form);
            else
                visitor->Open(menu->title() + " > " + entry->text(), &form, [entry] { entry->trigger(); });
        }
    }

    void OpenDocuments(TMainForm &form)
    {
        auto *page = form.findChild<TDocPage *>();
        // The trace names the kind of document in each failure, as the buttons are the same for
        // all of them.
        for (const TDocKind &kind : DocKinds()) {
            SCOPED_TRACE(kind.caption.toStdString());
            form.findChild<TDocBar *>()->Select(&kind);
            for (QPushButton *button :
                 {page->BTNova, page->BTEditar, page->BTConsultar, page->BTAnular, page->BTImprimir, page->BTConta,
                  page->BTRecibo, page->BTPagamento, page->btConsulta})
                visitor->Press(button);
            visitor->CheckKeys(*page, page->BTAnular);
            // Without a selected document, as in new books, the popup is not opened.
            if (page->SelectedDoc().code != 0)
                OpenEntries(form.findChild<QMenu *>("PopupMenu1"), form);
            visitor->Scan(&form);
        }
    }

    QTemporaryDir data;
    std::optional<TVisitor> visitor;  // once the shop has closed its own lists
};

// The one wing that is not a menu.
constexpr char Documents[] = "Documentos";

}  // namespace

// Tries the visitor itself on an empty widget. Each of the three doors must bring exactly one
// failure: one that leaves the picture as it was, one that throws, and one that shows the error
// from within its handler.
TEST(DoorsVisitor, FindsEachKindOfBadDoor)
{
    TVisitor visitor;
    QWidget around;
    const auto query = [] { throw EDatabaseError(EDatabaseError::DuplicateKey, "Já existe."); };
    const auto tell = [&query] {
        try {
            query();
        } catch (const EDatabaseError &error) {
            ShowGrlMessage(error.Text());
        }
    };
    EXPECT_NONFATAL_FAILURE(visitor.Open("", &around, [] {}), "does nothing");
    EXPECT_NONFATAL_FAILURE(visitor.Open("", &around, query), "raises");
    EXPECT_NONFATAL_FAILURE(visitor.Open("", &around, tell), "says");
}

TEST_P(Doors, Open)
{
    visitor.emplace();
    TMainForm form;
    form.ShowForUser();
    form.findChild<TDocBar *>()->Select(&DocKinds().front());
    // The walk must open at least one window, or an empty menu would pass unnoticed.
    const int before = visitor->WindowsSeen();
    if (const QString wing = std::get<const char *>(GetParam()); wing == Documents)
        OpenDocuments(form);
    else
        OpenEntries(form.menuBar()->findChild<QMenu *>(wing), form);
    EXPECT_GT(visitor->WindowsSeen(), before);
}

using Lists = Doors;

TEST_P(Lists, FindWhatTheyShow)
{
    const QLocale before;
    QLocale::setDefault(QLocale(QLocale::Portuguese, QLocale::Portugal));
    // The default locale belongs to the whole process, so it is put back however the test ends.
    const auto restored = qScopeGuard([&before] { QLocale::setDefault(before); });
    visitor.emplace(true);
    TMainForm form;
    form.ShowForUser();
    const QString wing = std::get<const char *>(GetParam());
    OpenEntries(form.menuBar()->findChild<QMenu *>(wing), form);
    // Ajuda1 may have no columns to search, so there only the doors themselves can fail.
    EXPECT_GE(visitor->ColumnsSearched(), wing == "Ajuda1" ? 0 : 20) << "a year of business fills these lists";
}

// Makes names such as YearTabelas1, which tell the books and the wing apart.
static std::string NameOf(const testing::TestParamInfo<std::tuple<TBooks, const char *>> &wing)
{
    return std::string(std::get<TBooks>(wing.param) == TBooks::New ? "New" : "Year")
           + std::get<const char *>(wing.param);
}

static const auto Menus =
    testing::Values("Tabelas1", "Movimentos2", "Stocks1", "Mapas1", "Relatorios1", "Diversos1", "Ajuda1");

// Two sets of books and eight wings make sixteen cases.
INSTANTIATE_TEST_SUITE_P(, Doors,
                         testing::Combine(testing::Values(TBooks::New, TBooks::OfAYear),
                                          testing::Values(Documents, "Tabelas1", "Movimentos2", "Stocks1", "Mapas1",
                                                          "Relatorios1", "Diversos1", "Ajuda1")),
                         NameOf);
// Seven cases, with the books of a year alone, as a search needs rows to find.
INSTANTIATE_TEST_SUITE_P(, Lists, testing::Combine(testing::Values(TBooks::OfAYear), Menus), NameOf);
