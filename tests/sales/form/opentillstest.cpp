/*
 * Runs three tills as separate processes against one database server and checks what becomes of
 * their sales when the server restarts, a user is disconnected or a till hangs. The program starts
 * itself again for each till, with the disabled test OpenTill.Sells as its only test and its
 * instructions in an environment variable. That test opens the sales form, types half a line and
 * then obeys one-word orders from its standard input. Whatever it has to report goes to its output
 * on a line that begins with "> ". The OpenTills fixture sends orders with Tell() and waits for
 * reports with Hear().
 */
#include "frame/start/connection.h"
#include "frame/start/sessiontimer.h"
#include "frame/users/users.h"
#include "platform/system/settings.h"
#include "sales/form/documentosaidadlg.h"
#include "sales/form/salelineentry.h"
#include "sales/pendingbills.h"
#include "tests/sales/business.h"
#include "tests/support/firebirdserver.h"
#include "tests/support/typing.h"

#include <QProcess>
#include <QSocketNotifier>

#include <csignal>
#include <iostream>

// Three tills, each a process of its own with the sales form open and a line half typed, on a real server.

using namespace ClientType;

static const char TillOrders[] = "OPEN_TILL";

// Whoever stands at a till: reads what comes up, and goes on.
class TReader : public QObject
{
public:
    TReader()
    {
        // Every 20 ms the active modal window is looked for. A dialog is reported by its text and
        // accepted, except the sales form itself, which must stay open, and the "LockWait" window,
        // which is left alone.
        connect(&m_look, &QTimer::timeout, this, [] {
            auto *window = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            if (window && !qobject_cast<TDocumentoSaidaDlg *>(window) && window->objectName() != "LockWait") {
                Say(Answers::TextOf(window));
                window->accept();
            }
        });
        m_look.start(20);
    }
    // A report has to fit on one line, since Hear() reads line by line; simplified() turns line
    // breaks into spaces. std::endl flushes, or the waiting test would not see it yet.
    static void Say(const QString &text) { std::cout << "> " << text.simplified().toStdString() << std::endl; }

private:
    QTimer m_look;
};

// Obeys a line each: "emite", "olha" (the minute has passed) and "encrava" (issues, and hangs once it has its locks).
static void Obey(const QString &order, TDocumentoSaidaDlg &form)
{
    if (order == "olha") {
        SessionTimerTick();
        TReader::Say("olhou");
        return;
    }
    if (order == "encrava") {
        // The clock counts how often it is asked while the sale is being saved. The second time it
        // stops its own process, in the midst of the transaction; once the process is continued,
        // it answers with the date and the saving goes on.
        SetServerClock([asked = 0]() mutable {
            if (++asked == 2)
                raise(SIGSTOP);
            return QDateTime({2026, 3, 2}, {12, 0});
        });
    }
    // "emite" and "encrava" both get here. Nothing is reported if the form stays open; what the
    // refusal says then comes from TReader.
    form.btnGuardar->click();
    if (form.result() == mrOk)
        TReader::Say("emitiu");
}

// An ordinary run skips this test because of its prefix. Start() asks for it with
// --gtest_also_run_disabled_tests.
TEST(OpenTill, DISABLED_Sells)
{
    // In the order in which Start() joins them: database, password, user, article, column and the
    // keys for that column.
    const QStringList orders = qEnvironmentVariable(TillOrders).split('\n');
    TDatabase::Main().Connect({.database = orders[0], .password = orders[1]});
    SetServerClock([] { return QDateTime({2026, 3, 2}, {12, 0}); });
    SetCurrentUser(orders[2].toInt());
    SetCurrentCompanyId(1);
    LoadCompany(1);
    ASSERT_TRUE(OpenUserSession(CurrentUserCode()));
    StartSessionTimer(nullptr);
    // As in the program, which has a message to show when no window is left.
    QApplication::setQuitOnLastWindowClosed(false);
    const TReader reader;
    // ShowModal() does not return before the form closes, so it is called from within the event
    // loop that RunSession() starts.
    QTimer::singleShot(0, [&orders] {
        TScriptedAsk ask;
        TDocumentoSaidaDlg form(NewSale({SimplifiedInvoice}, ask), nullptr);
        // Descriptor 0 is the standard input. One line is read for each notification, so the next
        // order should be sent only after the last one has been answered.
        QSocketNotifier notifier(0, QSocketNotifier::Read);
        QObject::connect(&notifier, &QSocketNotifier::activated, &form, [&form] {
            std::string order;
            std::getline(std::cin, order);
            Obey(QString::fromStdString(order), form);
        });
        // Runs inside the loop of ShowModal(), when the form is there to be typed into.
        QTimer::singleShot(0, &form, [&] {
            TypeInto(&form, orders[3] + '\n');
            // For a column other than the quantity, the article keeps its quantity and the keys go
            // to row 1, the next line.
            if (const int column = orders[4].toInt(); column != SaleColumn::Quantity) {
                form.entry->DBGridDump->GoToNewLine();
                form.entry->DBGridDump->GoTo(1, column);
            }
            TypeInto(&form, orders[5]);
            // Until the total has followed.
            ASSERT_EVENTUALLY(!form.findChild<QTimer *>("typing")->isActive());
            // From this report on the test may send orders; the half-typed cell is left without
            // its Enter.
            TReader::Say("escreve");
        });
        form.ShowModal();
        // No order may reach the form once it is closed. After an issued sale the program ends;
        // otherwise it runs on.
        notifier.setEnabled(false);
        if (form.result() == mrOk)
            QTimer::singleShot(0, qApp, &QCoreApplication::quit);
    });
    RunSession();
}

class OpenTills : public BusinessTest
{
protected:
    struct TTill
    {
        QProcess program;
        int user = 0;
    };

    // The test's own database is copied to the server. It has to be disconnected first, so that
    // the file is complete and at rest when it is copied.
    OpenTills()
    {
        TDatabase::Main().Disconnect();
        EXPECT_TRUE(QFile::copy(database.Path(), server.FilePath("dados.fdb")));
        TDatabase::Main().Connect(server.Login());
        EXPECT_TRUE(SetWorkstationSetting("DBPATH", server.Login().database)
                    && SetWorkstationSetting("DBDefaultPass", server.Login().password));
        for (TTill &till : tills) {
            // The distance from the first till gives its number: caixa1, caixa2 and caixa3.
            const QString name = "caixa" + QString::number(&till - tills.data() + 1);
            till.user = AddUser({.companyId = 1, .name = name, .login = name}, "chave");
        }
    }
    // kill() also ends a till that is stopped. The programs go first, then the connection, and the
    // server last, as a member.
    ~OpenTills() override
    {
        for (TTill &till : tills) {
            till.program.kill();
            till.program.waitForFinished();
        }
        TDatabase::Main().Disconnect();
    }

    // An article and, without an Enter, its quantity or a cell of the next line.
    void Start(TTill &till, const QString &article = "martelo", int column = SaleColumn::Quantity,
               const QString &typed = "3")
    {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(TillOrders, QStringList{server.Login().database, server.Login().password,
                                                   QString::number(till.user), article, QString::number(column), typed}
                                           .join('\n'));
        till.program.setProcessEnvironment(environment);
        // With both channels merged, a failed assertion of the till shows up in what Hear()
        // returns.
        till.program.setProcessChannelMode(QProcess::MergedChannels);
        till.program.start(QCoreApplication::applicationFilePath(),
                           {"--gtest_also_run_disabled_tests", "--gtest_filter=OpenTill.DISABLED_Sells"});
    }
    static void Tell(TTill &till, const QByteArray &order) { till.program.write(order + '\n'); }
    // What it says next.
    static std::string Hear(TTill &till)
    {
        QString all;
        while (till.program.canReadLine() || till.program.waitForReadyRead(150'000)) {
            const QString line = till.program.canReadLine() ? till.program.readLine() : "";
            if (line.startsWith("> "))
                return line.mid(2).trimmed().toStdString();
            all += line;
        }
        return "Silent: " + all.toStdString();
    }
    // "2 MARTELO" and what else the user finds parked.
    std::string Parked(int user)
    {
        // Parked bills are read as this user's, so the current user of the test's own process is
        // changed and stays changed.
        SetCurrentUser(user);
        QStringList lines;
        for (const TBillSlot &slot : ReadBillSlots(SimplifiedInvoice)) {
            if (slot.bill == 0)
                continue;
            const TClientDoc bill = LoadClientDoc(slot.bill, TDocTables::PendingBills).value();
            for (const TDocLine &line : bill.lines.rows)
                lines << QString::number(double(line.quantity)) + ' '
                             + (line.article ? line.reference : line.description);
        }
        return lines.join(", ").toStdString();
    }
    // Counts lines by their quantity. The tills type a 3, so Issued(3) is the number of tills that
    // have issued their sale.
    static int Issued(long double quantity)
    {
        return ReadValue("SELECT COUNT(*) FROM DOC_DUMP_CLI WHERE QUANTIDADE = :QUANTIDADE", {{"QUANTIDADE", quantity}})
            .toInt();
    }
    // In /proc/<id>/stat the state follows the program's name in brackets; T means stopped by a
    // signal.
    static bool IsStopped(qint64 process)
    {
        QFile state("/proc/" + QString::number(process) + "/stat");
        return state.open(QFile::ReadOnly) && state.readAll().contains(") T ");
    }

    TFirebirdServer server;
    std::array<TTill, 3> tills;
};

static const std::string Disconnected = "A sua ligação foi terminada.";

// The restart cuts all three connections, and LogOutTheCutOff() clears their marks in USERS. After
// a tick of its timer and the order to issue, each till must have sold its 3 hammers and be marked
// as in use again, without an entry of category 102 in the log.
TEST_F(OpenTills, FinishTheirSalesOnARestartedServer)
{
    for (TTill &till : tills)
        Start(till);
    for (TTill &till : tills)
        ASSERT_EQ(Hear(till), "escreve");
    TDatabase::Main().Disconnect();
    server.Restart();
    // The first program that starts finds itself alone.
    ASSERT_TRUE(ConnectDatabase());
    LogOutTheCutOff();
    EXPECT_FALSE(RowExists("SELECT 1 FROM USERS WHERE UTILIZACAO = 'S'"));
    for (TTill &till : tills) {
        Tell(till, "olha");
        ASSERT_EQ(Hear(till), "olhou");
        Tell(till, "emite");
        EXPECT_EQ(Hear(till), "emitiu");
    }
    EXPECT_EQ(Issued(3), 3);
    EXPECT_EQ(ReadValue("SELECT COUNT(*) FROM USERS WHERE UTILIZACAO = 'S'"), 3);
    EXPECT_FALSE(RowExists("SELECT 1 FROM LOG_ADM WHERE CODIGO_CATEGORIA = 102"));
}

TEST_F(OpenTills, ParkTheSaleOfWhoIsDisconnected)
{
    // Each till is cut off in a different cell. A quantity counts as if entered; a description
    // becomes a line with quantity 0; a reference that names no article yet is kept as a text,
    // "Não lançado: mart".
    const struct
    {
        const char *article;
        int column;
        const char *typed;
        const char *parked;
    } cases[] = {{"martelo", SaleColumn::Quantity, "3", "3 MARTELO"},
                 {"pao", SaleColumn::Description, "Caixa de part", "1 PAO, 0 Caixa de part"},
                 {"vinho", SaleColumn::Reference, "mart", "1 VINHO, 0 Não lançado: mart"}};
    for (size_t i = 0; i < tills.size(); ++i)
        Start(tills[i], cases[i].article, cases[i].column, cases[i].typed);
    for (size_t i = 0; i < tills.size(); ++i) {
        ASSERT_EQ(Hear(tills[i]), "escreve");
        DisconnectUser(tills[i].user);
        Tell(tills[i], "olha");
        ASSERT_EQ(Hear(tills[i]), "olhou");
        // "olhou" comes first and the message after it, because the tick returns before the dialog
        // is shown. The parked bill is read only after the message.
        const std::string told = Hear(tills[i]);
        EXPECT_NE(told.find(Disconnected + " O documento que estava a ser escrito está em \"Pendentes\""),
                  std::string::npos)
            << told;
        EXPECT_EQ(Parked(tills[i].user), cases[i].parked);
    }
}

TEST_F(OpenTills, SellOnWhenOneHangsAndIsDisconnected)
{
    for (TTill &till : tills)
        Start(till);
    for (TTill &till : tills)
        ASSERT_EQ(Hear(till), "escreve");
    // The first till stops while it holds its locks. Its user is then disconnected, and the two
    // others must be able to issue nevertheless.
    TTill &hung = tills[0];
    Tell(hung, "encrava");
    ASSERT_EVENTUALLY(IsStopped(hung.program.processId()));

    DisconnectUser(hung.user);
    // At another till that he has left, the backup runs on and reads nothing.
    TDatabase backingUp;
    backingUp.Connect(server.Login());
    backingUp.SetSessionValue("USER_CODE", QString::number(hung.user));
    backingUp.SetSessionValue("LOGIN_TIME", "2026-03-01 09:00:00.000");
    // This session carries the hung user's code but an earlier login time, and holds a row lock.
    // Disconnecting the user must not end it, which Alive() checks further down.
    TRowLock run(backingUp);
    run.Lock("SELECT ID FROM ZOR WITH LOCK");
    // Its user is back elsewhere, and writes for as long.
    ASSERT_TRUE(OpenUserSession(hung.user));
    // An open transaction with a change in USERS, held until both other tills have sold.
    TTransaction newer;
    ExecSQL("UPDATE USERS SET TELEFONE = '210000000' WHERE CODIGO_UTILIZADOR = 1");
    QElapsedTimer waited;
    waited.start();
    for (TTill *till : {&tills[1], &tills[2]})
        Tell(*till, "emite");
    for (TTill *till : {&tills[1], &tills[2]})
        EXPECT_EQ(Hear(*till), "emitiu");
    // Hear() alone would be content with up to 150 seconds of silence for each till, so the time
    // for both is limited here.
    EXPECT_LT(waited.elapsed(), 120'000);
    EXPECT_TRUE(backingUp.Alive()) << "nobody waits for a backup";
    run.Release();
    newer.Commit();
    EXPECT_EQ(Issued(3), 2);

    // The hung till wakes in the midst of saving, with its connection gone. The sale is refused
    // and not issued late: it is parked with its 3 hammers, and the count of issued lines stays at
    // 2.
    kill(pid_t(hung.program.processId()), SIGCONT);
    const std::string refused = Hear(hung);
    EXPECT_NE(refused.find("Erro ao guardar o documento."), std::string::npos) << refused;
    Tell(hung, "olha");
    ASSERT_EQ(Hear(hung), "olhou");
    const std::string told = Hear(hung);
    EXPECT_NE(told.find(Disconnected), std::string::npos) << told;
    EXPECT_EQ(Parked(hung.user), "3 MARTELO");
    EXPECT_EQ(Issued(3), 2);
}
