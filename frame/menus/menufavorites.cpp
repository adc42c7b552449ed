/*
 * Counts how often each menu command is triggered and offers the most used in a menu of their own.
 * BuildMenuFavorites creates the one TMenuFavorites, which connects itself to the commands and
 * loads the stored counts. Each trigger raises m_clicks, Fill sorts by it whenever the menu is
 * about to open, and Save writes it back if it differs from m_stored. Load and Save both ask for
 * the current user's code when they run, so the counts must be saved before another user takes
 * over.
 */
#include "frame/menus/menufavorites.h"

#include "frame/data/appprops.h"
#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/menus/mainwindow.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"

#include <QMenu>
#include <QMenuBar>
#include <QSpinBox>

static const char *const CountSetting = "SetMenuFavoritesProp";
static const char *const ClicksSetting = "SetMenuFavorites";
static constexpr int MaxCount = 20;
static constexpr int UsualCount = 10;
// The most characters that Save puts into one PROP column, commas included.
static constexpr int PropLength = 255;

namespace {

// The menu bar is its QObject parent and deletes it. Its connections use function pointers and
// lambdas, which need no Q_OBJECT.
class TMenuFavorites : public QObject
{
public:
    explicit TMenuFavorites(QMenuBar *bar) : QObject(bar), m_bar(bar)
    {
        m_menu = new QMenu("&Favoritos", bar);
        m_menu->setObjectName("MenuFavorites");
        // FindCommands passes over items with this tag, so the favourites are not themselves taken
        // for commands.
        SetTag(m_menu->menuAction(), MenuTag::Free);
        bar->addMenu(m_menu);
        connect(m_menu, &QMenu::aboutToShow, this, &TMenuFavorites::Fill);
    }

    // Finds the commands of the menu, whose rights have changed with the user.
    void FindCommands()
    {
        m_commands.clear();
        FindCommands(m_bar->actions());
    }

    void SetCount(int count)
    {
        m_count = count;
        // A count of 0 hides the menu, but clicks are still counted.
        m_menu->menuAction()->setVisible(count > 0);
    }
    int Count() const { return m_count; }

    void Clear() { m_clicks.clear(); }
    void Load();
    void Save() const;

private:
    void FindCommands(const QList<QAction *> &items);
    void Fill();

    QMenuBar *m_bar;
    QMenu *m_menu;
    QList<QAction *> m_commands;  // in menu order
    // By the object name of the command, which must therefore stay the same from one session to
    // the next.
    QHash<QString, int> m_clicks;
    // The clicks as Load found them, by which Save sees whether there is anything to write.
    QHash<QString, int> m_stored;
    int m_count = UsualCount;
    bool m_loaded = false;  // what could not be read must not be overwritten
};

}  // namespace

void TMenuFavorites::FindCommands(const QList<QAction *> &items)
{
    for (QAction *item : items) {
        // A menu that is passed over takes everything below it along, since the search does not go
        // into it.
        if (Tag(item) == MenuTag::Free || Tag(item) == MenuTag::Off || !item->isVisible() || item->isSeparator())
            continue;
        if (item->menu()) {
            FindCommands(item->menu()->actions());
        } else if (!item->objectName().isEmpty()) {
            m_commands << item;
            // The search runs again on the same items at the next login. Without this, each click
            // would then be counted twice.
            disconnect(item, &QAction::triggered, this, nullptr);
            connect(item, &QAction::triggered, this, [this, item] { ++m_clicks[item->objectName()]; });
        }
    }
}

static QString WithParent(const QAction *command)
{
    // A command "&Novo" whose parent is the menu "&Clientes" becomes "Novo: Clientes". The parent
    // tells apart commands with the same caption, and the marks of the access keys are dropped.
    const auto *menu = qobject_cast<const QMenu *>(command->parent());
    const QString caption = menu ? command->text() + ": " + menu->title() : command->text();
    return QString(caption).remove('&');
}

void TMenuFavorites::Fill()
{
    QList<QAction *> used;
    for (QAction *command : m_commands) {
        if (m_clicks.value(command->objectName()) > 0 && command->isEnabled() && command->isVisible())
            used << command;
    }
    // Being stable, the sort leaves commands with equally many clicks in menu order.
    std::stable_sort(used.begin(), used.end(), [this](const QAction *a, const QAction *b) {
        return m_clicks.value(a->objectName()) > m_clicks.value(b->objectName());
    });
    m_menu->clear();
    // The entry triggers the command itself, so its click is counted through the command's own
    // connection like one in the usual menu.
    for (QAction *command : used.mid(0, m_count))
        connect(m_menu->addAction(command->icon(), WithParent(command)), &QAction::triggered, command,
                &QAction::trigger);
    if (m_menu->isEmpty())
        m_menu->addAction("Ainda sem comandos usados")->setEnabled(false);
}

void TMenuFavorites::Load()
{
    // Stays false if a reading below throws, and Save then leaves the stored rows alone. The
    // clicks of the former user are gone by then in any case.
    m_loaded = false;
    Clear();
    const QString count = GetAppProp(CountSetting).prop1;
    // 0 is a valid choice, so a setting that was never made is told from it by its empty text. A
    // value outside 0 to 20 also gives the usual 10.
    const bool known = !count.isEmpty() && count.toInt() >= 0 && count.toInt() <= MaxCount;
    SetCount(known ? count.toInt() : UsualCount);

    for (const TRow &row : ReadRows("SELECT PROP1, PROP2, PROP3, PROP4 FROM APP_PROPS"
                                    " WHERE CODIGO_UTILIZADOR = :USER_CODE AND PROPNAME = :NAME",
                                    {{"USER_CODE", CurrentUserCode()}, {"NAME", ClicksSetting}})) {
        for (const auto &[namesColumn, clicksColumn] : {std::pair("PROP1", "PROP2"), std::pair("PROP3", "PROP4")}) {
            // "a,b," beside "3,1," gives 3 clicks to a and 1 to b. The empty part after the last
            // comma is skipped, and names without a number beside them are left out.
            const QStringList names = row.Text(namesColumn).split(',', Qt::SkipEmptyParts);
            const QStringList clicks = row.Text(clicksColumn).split(',', Qt::SkipEmptyParts);
            for (qsizetype i = 0; i < std::min(names.size(), clicks.size()); ++i)
                m_clicks[names[i]] = clicks[i].toInt();
        }
    }
    m_stored = m_clicks;
    m_loaded = true;
}

// As many commands as the settings take go into one row: two lists of names, each followed by its clicks.
void TMenuFavorites::Save() const
{
    // After Clear the two differ as long as clicks had been stored, so the old rows are deleted
    // and none need follow.
    if (!m_loaded || m_clicks == m_stored)
        return;
    TTransaction transaction;
    const TParams owner{{"CODIGO_UTILIZADOR", CurrentUserCode()}, {"PROPNAME", ClicksSetting}};
    // The rows are written anew as a whole, in the same transaction as the deletion, which is
    // committed only after the last row.
    ExecSQL("DELETE FROM APP_PROPS WHERE CODIGO_UTILIZADOR = :CODIGO_UTILIZADOR AND PROPNAME = :PROPNAME", owner);
    QStringList props{{}, {}, {}, {}};
    const auto write = [&] {
        TParams columns = owner;
        for (int i = 0; i < 4; ++i)
            columns.Set("PROP" + QString::number(i + 1), props[i]);
        InsertRow("APP_PROPS", columns);
        props = {{}, {}, {}, {}};
    };
    for (auto command = m_clicks.begin(); command != m_clicks.end(); ++command) {
        const QString name = command.key() + ",";
        const QString clicks = QString::number(*command) + ",";
        const auto fits = [&](int pair) {
            return props[pair].size() + name.size() <= PropLength
                   && props[pair + 1].size() + clicks.size() <= PropLength;
        };
        // Neither pair of columns has room, so the row goes out and both start empty. With 250
        // characters in a list, a name of 8 and its comma would make 259, over the 255.
        if (!fits(0) && !fits(2))
            write();
        // The first pair is tried again for each name, so a short one can still fill it after a
        // longer one has gone to the second. The order does not matter, as Load reads into a hash.
        const int pair = fits(0) ? 0 : 2;
        props[pair] += name;
        props[pair + 1] += clicks;
    }
    // The loop writes a row only when the next name finds no room, so the last row is still
    // waiting here.
    if (!props[0].isEmpty())
        write();
    transaction.Commit();
}

// Turns null by itself when the menu bar deletes the object.
static QPointer<TMenuFavorites> favorites;

void BuildMenuFavorites()
{
    TMainWindow *window = TMainWindow::Current();
    if (!window)
        return;
    // The object outlives a change of user; only its commands, count and clicks are renewed.
    if (!favorites)
        favorites = new TMenuFavorites(window->MainMenu());
    favorites->FindCommands();
    try {
        favorites->Load();
    } catch (const EDatabaseError &error) {
        // The program is as useful without them.
        qWarning("Favourites: %s (%s)", error.what(), qPrintable(error.Detail()));
    }
}

void SaveMenuFavorites()
{
    try {
        if (favorites)
            favorites->Save();
    } catch (const EDatabaseError &error) {
        // A lost connection must not keep the user from leaving.
        qWarning("Favourites: %s (%s)", error.what(), qPrintable(error.Detail()));
    }
}

namespace {

class TGrlMenuFavoritesDlg : public TGrlForm
{
public:
    explicit TGrlMenuFavoritesDlg(QWidget *owner) : TGrlForm(owner)
    {
        setWindowTitle("Favoritos");
        SetLayout(Column{
            Fields{{"Nº de Itens", NumItens}},
            Row{btLimpar, Stretch, btGuard, btCancel},
        });
        NumItens->setRange(0, MaxCount);
        NumItens->setValue(favorites->Count());
        connect(btLimpar, &QPushButton::clicked, this, &TGrlMenuFavoritesDlg::btLimparClick);
        connect(btGuard, &QPushButton::clicked, this, &TGrlMenuFavoritesDlg::btGuardClick);
        SetModalResult(btCancel, mrCancel);
        SetDefaultButton(btGuard);
        LoadResGlyph(btLimpar, "clean");
        LoadResGlyph(btGuard, "save");
        LoadResGlyph(btCancel, "cancel");
    }

    QSpinBox *NumItens = Make<QSpinBox>("NumItens");
    QPushButton *btLimpar = Make<QPushButton>("btLimpar", "&Limpar Lista");
    QPushButton *btGuard = Make<QPushButton>("btGuard", "&Guardar");
    QPushButton *btCancel = Make<QPushButton>("btCancel", "&Cancelar");

private:
    void btLimparClick()
    {
        if (ShowGrlMessage("Confirma limpar lista de favoritos?", GrlKind::Confirmation, gbYes | gbNo, {.owner = this})
            != mrYes)
            return;
        // Takes effect at once, and btCancel does not bring the clicks back. The stored rows are
        // left until Save runs.
        favorites->Clear();
        btLimpar->setEnabled(false);
    }

    void btGuardClick()
    {
        // Stored first, so that on failure the menu keeps its old count and the dialog stays open
        // for another try.
        if (!SetAppProp(CountSetting, {.prop1 = QString::number(NumItens->value())})) {
            ShowGrlMessage("O número de favoritos não foi guardado.", GrlKind::Error, gbOk, {.owner = this});
            return;
        }
        favorites->SetCount(NumItens->value());
        CloseWith(mrOk);
    }
};

}  // namespace

void ExecMenuFavoritesDlg()
{
    if (favorites)
        TGrlMenuFavoritesDlg(TMainWindow::Current()->Window()).ShowModal();
}
