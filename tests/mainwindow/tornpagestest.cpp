/*
 * Simulates a power cut in the middle of writing a page, then starts the program on the result and
 * expects it to get back to selling. TornStates watches the database file during some work and
 * builds, for each table, the file as a half-finished write would have left it. SellAfterTearing
 * puts each such file into a copy of the data folder and hands it to Work, which runs the program
 * from start to end. TWillingUser answers the dialogs on the way, so the tests do not prescribe
 * which repairs are offered.
 */
#include "backup/ground/backupsettings.h"
#include "backup/runs/backuprun.h"
#include "frame/data/rows.h"
#include "frame/login/grlloginsetdlg.h"
#include "frame/login/passwddlg.h"
#include "frame/start/cleanend.h"
#include "mainwindow/mainform.h"
#include "tests/backup/damagedpages.h"
#include "tests/purchases/purchases.h"
#include "tests/support/powercut.h"

#include <QApplication>
#include <QProcess>
#include <QProgressBar>
#include <QPushButton>
#include <QTest>
#include <QtEndian>

#include <filesystem>

// Older databases have pages of 16 KB, of which a disk writes 4 KB at once.
static constexpr int OldPage = 16384, Written = 4096;
static const QString Password = "segredo1";

static QByteArray Content(const QString &path)
{
    QFile file(path);
    EXPECT_TRUE(file.open(QFile::ReadOnly));
    return file.readAll();
}

struct TTorn
{
    QByteArray file;  // cut off in the middle of the last write
    int writes = 0;
};
// By tables, for the pages with their rows to which the work writes.
static QMap<int, TTorn> TornStates(const QString &path, const std::function<void()> &work)
{
    // A page is looked at only if its first byte is Rows. The two bytes at TableAt, lowest first,
    // then give the table's id, the key of the map.
    constexpr int Rows = 5, TableAt = 20;
    QMap<int, TTorn> torn;
    QByteArray last = Content(path);
    const auto look = [&] {
        QByteArray now = Content(path);
        for (qsizetype at = 0; at + OldPage <= now.size(); at += OldPage) {
            const QByteArrayView page = QByteArrayView(now).sliced(at, OldPage);
            // A page past the old end of the file counts as written. The size is tested first, as
            // slicing the old content there would run out of range.
            if (page[0] != Rows || (at < last.size() && page == QByteArrayView(last).sliced(at, OldPage)))
                continue;
            QByteArray state = last;
            // If the file has grown, the part not yet written is zeros. With 49,152 old bytes and
            // a new page at 49,152, the state becomes 65,536 bytes long: 4,096 from the new page,
            // then 12,288 zeros.
            state.resize(std::max(state.size(), at + OldPage), '\0');
            TTorn &table = torn[qFromLittleEndian<quint16>(page.data() + TableAt)];
            // A later write to the same table replaces the state kept before, so the last one
            // remains, while writes goes on counting every changed page.
            table.file = state.replace(at, Written, page.first(Written));
            ++table.writes;
        }
        // Only after the loop, so that all pages of one look are compared with the same earlier
        // content.
        last = std::move(now);
    };
    {
        const TAtEachWrite watch(look);
        work();
    }
    // Catches what has changed since the watch last called.
    look();
    return torn;
}

// Says yes to whatever leads back to work.
class TWillingUser : public QObject
{
public:
    // Installed on the application, the filter sees the events of all its objects. QObject takes
    // it out again when this one is destroyed.
    explicit TWillingUser(Answers &answers) : m_answers(answers) { qApp->installEventFilter(this); }

    bool eventFilter(QObject *object, QEvent *event) override
    {
        auto *window = event->type() == QEvent::Show ? qobject_cast<QWidget *>(object) : nullptr;
        // Only modal windows shown by the program itself need an answer. Those with a progress bar
        // are left alone, as they show work under way. The answer is queued while the window is
        // being shown, and returning false lets the event go on.
        if (window && window->isWindow() && window->isModal() && !event->spontaneous()
            && !window->findChild<QProgressBar *>())
            m_answers.Expect({}, [](QWidget *shown) { Answer(shown); });
        return false;
    }

private:
    static void Answer(QWidget *window)
    {
        if (auto *login = qobject_cast<TPasswordDlg *>(window)) {
            login->edUtilizador->setText("zor");
            login->edPalavraPasse->setText(Password);
            QTest::mouseClick(login->btEntrar, Qt::LeftButton);
            return;
        }
        if (auto *choice = qobject_cast<TGrlLoginSetDlg *>(window)) {
            choice->edPassW->setText(Password);
            choice->edPassConf->setText(Password);
            QTest::mouseClick(choice->btOk, Qt::LeftButton);
            return;
        }
        const QString text = Answers::TextOf(window);
        // Being offered a backup to restore means the repair has failed, which fails the test.
        // "Não" is still clicked, so that the dialog closes and the run can end.
        const bool gaveUp = text.contains("Restaurar uma cópia de segurança?");
        EXPECT_FALSE(gaveUp) << text.toStdString();
        const char *answer = gaveUp || text.contains("Foi emitido mais algum documento") ? "Não" : "Sim";
        for (QPushButton *button : window->findChildren<QPushButton *>()) {
            // Button texts can carry a mnemonic mark: "&Sim" has to match "Sim". Where no button
            // fits, Return takes the default.
            if (button->isVisible() && button->text().remove('&') == answer) {
                QTest::mouseClick(button, Qt::LeftButton);
                return;
            }
        }
        QTest::keyClick(window, Qt::Key_Return);
    }

    Answers &m_answers;
};

// Holds a database with large pages, some sales and purchases and a finished backup, so that a
// repair has something to fall back on.
class TornPages : public PurchasesTest
{
protected:
    TornPages()
    {
        TDatabase::Main().Disconnect();
        const QString copy = backups.filePath("antiga.fbk");
        EXPECT_EQ(QProcess::execute("gbak", {"-b", "-user", "SYSDBA", database.Path(), copy}), 0);
        // Firebird sets the page size when a database is created, so the test database goes
        // through a backup and a restore with -p 16384 to get it.
        EXPECT_EQ(QProcess::execute("gbak",
                                    {"-c", "-p", QString::number(OldPage), "-user", "SYSDBA", copy, Path(dataFolder)}),
                  0);
        TDatabase::Main().Connect({.database = Path(dataFolder)});
        EXPECT_TRUE(SaveBackupSettings({.folder = backups.path(), .interval = 7}));
        Issue(ClientType::Invoice, bakery, {{hammer, 2}});
        Buy(SupplierType::Invoice, {{hammer, 10, 6.5}});
        Backup();
    }

    static QString Path(const QTemporaryDir &folder) { return folder.filePath("mercalo.fdb"); }
    void Backup()
    {
        EXPECT_EQ(RunBackup({.settings = LoadBackupSettings(), .moment = ServerNow()}, {ask}).end, TRunEnd::Done);
    }
    // The program, from its start to its end.
    void Work(const std::function<void()> &work)
    {
        // Connection, user and keys would otherwise survive from the work before, and the start
        // would not be that of a new process.
        TDatabase::Main().Disconnect();
        SetCurrentUser(0);
        ForgetKeys();
        TWillingUser user(answers);
        TMainForm form;
        if (form.StartSession())
            work();
        else
            ADD_FAILURE() << "no window: " << answers.Heard().join("\n\n").toStdString();
        form.close();
        EndUse();
    }
    static QMap<QString, int> Cards()
    {
        QMap<QString, int> cards;
        for (const QString table : {"ARTIGOS", "CLIENTES", "FORNECEDORES", "USERS", "DOC_CAB_CLI", "DOC_CAB_FORN"})
            cards[table] = ReadValue("SELECT COUNT(*) FROM " + table).toInt();
        return cards;
    }
    // The power fails in the middle of the work, while it writes to one of these tables.
    void SellAfterTearing(const QStringList &tables, const std::function<void()> &work)
    {
        // Counted before the work: what the interrupted work was adding may be missing afterwards,
        // but nothing older.
        const QMap<QString, int> before = Cards();
        QMap<QString, int> ids;
        // The ids are looked up while there is still a connection; after the work it is closed so
        // that the folder can be copied.
        for (const QString &table : tables)
            ids[table] = TableId(table);
        const QMap<int, TTorn> states = TornStates(Path(dataFolder), work);
        TDatabase::Main().Disconnect();
        for (const auto &[table, id] : ids.asKeyValueRange()) {
            SCOPED_TRACE(table.toStdString());
            ASSERT_TRUE(states.contains(id));
            const QByteArray torn = states[id].file;
            writes[table] = states[id].writes;
            // Each table gets a folder of its own, so no repair has to deal with the tear or the
            // leftovers of another.
            const QTemporaryDir folder;
            std::filesystem::copy(dataFolder.path().toStdString(), folder.path().toStdString(),
                                  std::filesystem::copy_options::recursive);
            for (const auto &[name, content] : {std::pair("mercalo.fdb", torn), std::pair("abertura", QByteArray())}) {
                QFile file(folder.filePath(name));
                ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(content) == content.size());
            }
            qputenv("MERCALO_DATA", folder.path().toUtf8());
            Work([&] {
                const QString heard = answers.Heard().join('\n');
                // Fewer rows than before are accepted only if the user was told. With 3 clients
                // before and 2 now, the check fails unless "Perderam-se dados" was heard.
                for (const auto &[cards, count] : Cards().asKeyValueRange())
                    EXPECT_TRUE(count >= before[cards] || heard.contains("Perderam-se dados")) << "without a word";
                // Having a window is not enough: a new client, a new article and an invoice must
                // all be written to the repaired file.
                Issue(ClientType::Invoice, AddClient("Serração"), {{AddArticle("NOVO", "Serrote", 8)}});
            });
        }
        TDatabase::Main().Disconnect();
    }

    QTemporaryDir backups;
    QMap<QString, int> writes;
};

TEST_F(TornPages, OfAnInvoiceLeadBackToSelling)
{
    SellAfterTearing({"TIPOS_DOCUMENTO", "ARTIGOS", "DOC_CAB_CLI"},
                     [this] { Issue(ClientType::Invoice, garage, {{wine, 3}}); });
}

TEST_F(TornPages, OfAPurchaseLeadBackToSelling)
{
    SellAfterTearing({"FORNECEDORES"}, [this] { Buy(SupplierType::Invoice, {{wine, 10, 2}}); });
}

TEST_F(TornPages, OfABackupLeadBackToSelling)
{
    SellAfterTearing({"ZOR"}, [this] { Backup(); });
}

TEST_F(TornPages, OfALoginLeadBackToSelling)
{
    // A whole session comes first, so the one to be torn is not the first start on this database.
    // The connection is then made anew, because SellAfterTearing begins with queries.
    Work([] {});
    TDatabase::Main().Connect({.database = Path(dataFolder)});
    SellAfterTearing({"USERS", "APP_PROPS"}, [this] { Work([] {}); });
    EXPECT_EQ(writes["APP_PROPS"], 3) << "the start, the end, and the lock for clearing up after backups";
}
