#include "backup/backupsettings.h"
#include "backup/loss/loss.h"
#include "backup/runs/backuprun.h"
#include "frame/data/rows.h"
#include "frame/login/grlloginsetdlg.h"
#include "frame/login/passwddlg.h"
#include "frame/start/cleanend.h"
#include "frame/start/connection.h"
#include "mainwindow/mainform.h"
#include "platform/database/firebirdservices.h"
#include "tests/purchases/purchases.h"
#include "tests/support/powercut.h"

#include <QApplication>
#include <QProcess>
#include <QProgressBar>
#include <QPushButton>
#include <QTest>

#include <filesystem>

static constexpr int OldPage = 16384, DiskPage = 4096;

static QByteArray Content(const QString &path)
{
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

// Each page that is written to a file while this lives.
class TPageWrites
{
public:
    TPageWrites(const QString &path, const std::function<void()> &work)
        : m_path(path), m_first(Content(path)), m_last(m_first)
    {
        {
            const TAtEachWrite watch([this] { Note(); });
            work();
        }
        Note();
    }

    qsizetype Count() const { return m_writes.size(); }
    // What a power cut leaves in the middle of one of them.
    QByteArray TornAt(qsizetype write, int written = DiskPage) const
    {
        QByteArray file = m_first;
        for (qsizetype i = 0; i <= write; ++i) {
            const auto &[at, page] = m_writes[i];
            file.resize(std::max(file.size(), at + OldPage), '\0');
            file.replace(at, i < write ? OldPage : written, i < write ? page : page.first(written));
        }
        return file;
    }
    QString Name(qsizetype write) const
    {
        const auto &[at, page] = m_writes[write];
        const int kind = page[0];
        const int table = kind == 5   ? *reinterpret_cast<const quint16 *>(page.constData() + 20)
                          : kind == 7 ? *reinterpret_cast<const quint16 *>(page.constData() + 28)
                                      : 0;
        return QString("write %1, page %2 of kind %3, table %4").arg(write).arg(at / OldPage).arg(kind).arg(table);
    }

private:
    void Note()
    {
        const QByteArray now = Content(m_path);
        for (qsizetype at = 0; at + OldPage <= now.size(); at += OldPage) {
            const QByteArrayView page(now.constData() + at, OldPage);
            if (at >= m_last.size() || page != QByteArrayView(m_last.constData() + at, OldPage))
                m_writes.push_back({at, page.toByteArray()});
        }
        m_last = now;
    }

    QString m_path;
    QByteArray m_first;
    QByteArray m_last;
    QList<std::pair<qsizetype, QByteArray>> m_writes;
};

// Says yes to whatever leads back to work.
class TWillingUser : public QObject
{
public:
    explicit TWillingUser(Answers &answers) : m_answers(answers) { qApp->installEventFilter(this); }

    bool eventFilter(QObject *object, QEvent *event) override
    {
        auto *window = event->type() == QEvent::Show ? qobject_cast<QWidget *>(object) : nullptr;
        if (window && window->isWindow() && window->isModal() && !event->spontaneous()
            && !window->findChild<QProgressBar *>())
            m_answers.Expect({}, [this](QWidget *shown) { Answer(shown); });
        return false;
    }
    QStringList heard;

private:
    void Answer(QWidget *window)
    {
        const QString text = Answers::TextOf(window);
        heard << text;
        if (auto *login = qobject_cast<TPasswordDlg *>(window)) {
            login->Edit1->setText("zor");
            login->Edit2->setText("segredo1");
            QTest::mouseClick(login->BitBtn1, Qt::LeftButton);
            return;
        }
        if (auto *set = qobject_cast<TGrlLoginSetDlg *>(window)) {
            QTest::keyClicks(set->edPassW, "segredo1");
            QTest::keyClicks(set->edPassConf, "segredo1");
            QTest::mouseClick(set->btOk, Qt::LeftButton);
            return;
        }
        if (text.contains("Por favor efetue")) {
            QTest::keyClick(window, Qt::Key_Return);
            return;
        }
        const bool no = text.contains("Foi emitido mais algum documento") || text.contains("Restaurar uma cópia")
                        || text.contains("Indicar outra localização");
        QPushButton *usual = nullptr;
        for (QPushButton *button : window->findChildren<QPushButton *>()) {
            const QString caption = QString(button->text()).remove('&');
            if (!button->isVisible())
                continue;
            if (caption == (no ? "Não" : "Sim")) {
                QTest::mouseClick(button, Qt::LeftButton);
                return;
            }
            if (!usual || button->isDefault())
                usual = button;
        }
        usual ? QTest::mouseClick(usual, Qt::LeftButton) : QTest::keyClick(window, Qt::Key_Return);
    }
    Answers &m_answers;
};

class TornPages : public PurchasesTest
{
protected:
    TornPages()
    {
        EXPECT_TRUE(SaveBackupSettings({.folder = backups.path(), .interval = 7}));
        Issue(ClientType::Invoice, bakery, {{hammer, 2}});
        Buy(SupplierType::Invoice, {{hammer, 10, 6.5}});
        EXPECT_EQ(RunBackup({.settings = LoadBackupSettings(), .moment = ServerNow()}, {ask}).end, TRunEnd::Done);
        TDatabase::Main().Disconnect();
        const QString file = backups.filePath("antiga.fbk");
        EXPECT_EQ(QProcess::execute("gbak", {"-b", "-user", "SYSDBA", database.Path(), file}), 0);
        EXPECT_EQ(QProcess::execute(
                      "gbak", {"-c", "-p", QString::number(OldPage), "-user", "SYSDBA", file, Path(dataFolder.path())}),
                  0);
        TDatabase::SetForcedWrites({.database = Path(dataFolder.path())}, true);
    }

    static QString Path(const QString &folder) { return folder + "/mercalo.fdb"; }

    // In a folder like the first one.
    std::string SellAfter(const QByteArray &torn)
    {
        const QTemporaryDir folder;
        std::filesystem::copy(dataFolder.path().toStdString(), folder.path().toStdString(),
                              std::filesystem::copy_options::recursive);
        QFile file(Path(folder.path()));
        if (!file.open(QFile::WriteOnly) || file.write(torn) != torn.size())
            return "no room";
        file.close();
        QFile mark(folder.filePath("abertura"));
        (void)mark.open(QFile::WriteOnly);
        mark.close();
        qputenv("MERCALO_DATA", folder.path().toUtf8());
        ForgetKeys();
        SetCurrentUser(0);
        TWillingUser user(answers);
        TMainForm form;
        std::string result = "no start";
        if (form.StartSession()) {
            SetServerClock([] { return QDateTime({2026, 3, 2}, {10, 0}); });
            TSale next = Draft(ClientType::Invoice, bakery, {{hammer}});
            result = Outcome(IssueSale(next, ask));
            form.hide();
        }
        const QStringList findings = TDatabase::Main().Connected() ? ReadLossRecord().Findings() : QStringList();
        CloseUserSession();
        TDatabase::Main().Disconnect();
        qputenv("MERCALO_DATA", dataFolder.path().toUtf8());
        ForgetKeys();
        return result + "\n      " + findings.join(" | ").toStdString() + "\n      "
               + user.heard.join("\n      >> ").replace("\n\n", "\n").toStdString();
    }

    QTemporaryDir backups;
};

TEST_F(TornPages, ThatAnInvoiceWrites)
{
    const QString only = qEnvironmentVariable("TORN");
    TDatabase::Main().Connect({.database = Path(dataFolder.path())});
    const std::pair<const char *, std::function<void()>> works[] = {
        {"invoice",
         [this] {
             Issue(ClientType::Invoice, garage, {{wine, 3}});
         }},
        {"purchase",
         [this] {
             Buy(SupplierType::Invoice, {{wine, 10, 2}});
         }},
        {"backup", [this] { RunBackup({.settings = LoadBackupSettings(), .moment = ServerNow()}, {ask}); }},
    };
    for (const auto &[name, work] : works) {
        if (!only.isEmpty() && only.section(':', 0, 0) != name)
            continue;
        TDatabase::Main().Disconnect();
        const QByteArray before = Content(Path(dataFolder.path()));
        TDatabase::Main().Connect({.database = Path(dataFolder.path())});
        const TPageWrites writes(Path(dataFolder.path()), work);
        TDatabase::Main().Disconnect();
        printf("%s: %d writes\n", name, int(writes.Count()));
        for (qsizetype i = 0; i < writes.Count(); ++i) {
            if (!only.isEmpty() && only.contains(':') && only.section(':', 1).toInt() != i)
                continue;
            const std::string result = SellAfter(writes.TornAt(i));
            printf("%s %s: %s\n", name, qPrintable(writes.Name(i)), result.c_str());
            fflush(stdout);
        }
        QFile file(Path(dataFolder.path()));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(before);
        file.close();
        TDatabase::Main().Connect({.database = Path(dataFolder.path())});
    }
}
