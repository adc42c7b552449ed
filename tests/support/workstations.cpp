/*
 * Starts this same test program twice, each time with one disabled test, and makes both act at
 * nearly the same moment. Race() writes an order to each one's input; ObeyOrders(), in the child,
 * prepares the deed, says "pronto" and waits for another line before it acts. The children learn
 * database and password from an environment variable.
 */
#include "tests/support/workstations.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QTextStream>

static const char ServerVariable[] = "WORKSTATION_DATABASE";
// Tells what a workstation says from what the test runner prints.
static const char Mark[] = "> ";
// In milliseconds: 200 seconds for an answer or for the end of a process.
static constexpr int Patience = 200'000;

TTwoWorkstations::TTwoWorkstations(const QString &databaseFile, const QString &workstationTest)
{
    TDatabase::Main().Disconnect();
    EXPECT_TRUE(QFile::copy(databaseFile, m_server.FilePath("dados.fdb")));
    TDatabase::Main().Connect(m_server.Login());
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    // Parted by a line end, where ConnectWorkstation() splits them again.
    environment.insert(ServerVariable, m_server.Login().database + "\n" + m_server.Login().password);
    for (QProcess &workstation : m_workstations) {
        workstation.setProcessEnvironment(environment);
        workstation.start(QCoreApplication::applicationFilePath(),
                          {"--gtest_also_run_disabled_tests", "--gtest_filter=" + workstationTest});
    }
}

TTwoWorkstations::~TTwoWorkstations()
{
    for (QProcess &workstation : m_workstations) {
        // The end of its input ends the loop in ObeyOrders(), and with it the process. Without
        // this the wait below would run out.
        workstation.closeWriteChannel();
        EXPECT_TRUE(workstation.waitForFinished(Patience));
    }
    TDatabase::Main().Disconnect();
}

std::string TTwoWorkstations::Race(const QString &firstOrder, const QString &secondOrder)
{
    // Nobody gets the second line until both have prepared; otherwise one could be done before the
    // other began.
    EXPECT_EQ(Tell({firstOrder, secondOrder}), "pronto|pronto");
    return Tell({"já", "já"});
}

static QString AnswerOf(QProcess &workstation)
{
    // Lines without the mark come from the test runner and are passed over. After a timeout or the
    // end of the process, the error output becomes the answer, so that the failed comparison shows
    // the cause.
    while (workstation.canReadLine() || workstation.waitForReadyRead(Patience)) {
        if (const QString line = workstation.canReadLine() ? workstation.readLine() : ""; line.contains(Mark))
            return line.section(Mark, 1).trimmed();
    }
    return "Silent: " + workstation.readAllStandardError();
}

std::string TTwoWorkstations::Tell(const std::array<QString, 2> &lines)
{
    for (size_t i = 0; i < lines.size(); ++i) {
        m_workstations[i].write(lines[i].toUtf8() + '\n');
        m_workstations[i].waitForBytesWritten();
    }
    // Sorted, as either may win: the expected text is the same whoever was first.
    QStringList said{AnswerOf(m_workstations[0]), AnswerOf(m_workstations[1])};
    said.sort();
    return said.join('|').toStdString();
}

void ConnectWorkstation()
{
    const QStringList login = qEnvironmentVariable(ServerVariable).split('\n');
    TDatabase::Main().Connect({.database = login[0], .password = login[1]});
}

void ObeyOrders(const std::function<TDeedOfWorkstation(const QString &)> &prepare)
{
    QTextStream in(stdin), out(stdout);
    for (QString order; in.readLineInto(&order);) {
        const TDeedOfWorkstation deed = prepare(order);
        // Qt::endl also flushes. Left in the buffer, the word would never reach the parent, which
        // waits for it.
        out << Mark << "pronto" << Qt::endl;
        in.readLine();
        // One answer is one line, so line breaks within it become blanks.
        out << Mark << deed().simplified() << Qt::endl;
    }
}
