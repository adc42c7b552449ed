// killedpostings, of which play.sh beside this file makes a test:
//   prepare                        makes a shop in MERCALO_DATA
//   count DEED                     does the deed in a copy of it, and tells how often that writes to the database
//   kill DEED WRITE ENGINE [sweep] does it in a copy, with the program or the server killed at that write; starts
//                                  again, lets the database age, works on and audits the books. Ends with 1 when they
//                                  do not add up. "sweep" has the engine sweep the database, which the program never
//                                  does.

#include "certification/keys.h"
#include "frame/company/company.h"
#include "frame/start/connection.h"
#include "frame/start/session.h"
#include "mainwindow/linking.h"
#include "platform/system/installation.h"
#include "platform/system/settings.h"
#include "purchases/purchaselines.h"
#include "purchases/purchaseposting.h"
#include "receivables/cancel.h"
#include "sales/articleline.h"
#include "sales/saleposting.h"
#include "tests/killed/writecounter.h"
#include "tests/support/firebirdserver.h"
#include "tests/year/audit.h"
#include "tests/year/yearwork.h"

#include <QApplication>

#include <fcntl.h>
#include <ibase.h>
#include <sys/mman.h>

namespace {

QList<TArticleKey> Goods()
{
    QList<TArticleKey> goods;
    for (const TRow &row : ReadRows("SELECT FIRST 5 CODIGO_ARTIGO FROM ARTIGOS WHERE REFERENCIA STARTING WITH 'A'"
                                    " ORDER BY CODIGO_ARTIGO"))
        goods.append({row.Int("CODIGO_ARTIGO")});
    return goods;
}

void Invoice(TClerk &clerk, int lines)
{
    TSale sale = NewSale({ClientType::Invoice}, clerk);
    Carrega_Cliente(sale, ReadValue("SELECT MIN(CODIGO_CLIENTE) FROM CLIENTES WHERE ID_EMPRESA = 1").toInt(), clerk);
    const QList<TArticleKey> goods = Goods();
    for (int line = 0; line < lines; ++line)
        InsertArticleLine(sale, {.key = goods[line % goods.size()], .quantity = 3}, clerk);
    Insist(IssueSale(sale, clerk), "Invoicing");
}

void Buy(TClerk &clerk)
{
    TPurchase purchase = NewPurchase(SupplierType::Invoice);
    Carrega_Fornecedor(purchase, ReadValue("SELECT MIN(CODIGO_FORNECEDOR) FROM FORNECEDORES").toInt());
    for (const TArticleKey &key : Goods()) {
        TDocLine line = Carrega_Artigo(purchase, key).value();
        line.quantity = 7;
        line.price.first = 2.5;
        Insist(PutPurchaseLine(purchase, int(purchase.doc.lines.rows.size()), line, clerk), "Buying an article");
    }
    CalcTotais(purchase);
    Insist(PostPurchase(purchase, clerk), "Buying");
}

void Cancel(TClerk &clerk)
{
    const int last =
        ReadValue("SELECT MAX(CODIGO_DOCUMENTO) FROM DOC_CAB_CLI WHERE CODIGO_TIPO = 1 AND CODIGO_ESTADO = 1").toInt();
    Insist(CancelClientDoc(last, TSentTransports::Cancelled, clerk), "Cancelling");
}

struct TDeed
{
    QString name;
    std::function<void(TClerk &clerk)> run;
};
const QList<TDeed> Deeds{
    {"invoice", [](TClerk &clerk) { Invoice(clerk, 5); }},
    // Its lines fill pages that were empty before.
    {"long-invoice", [](TClerk &clerk) { Invoice(clerk, 200); }},
    {"purchase", Buy},
    {"cancellation", Cancel},
};

// As the program starts, on the day after the year that was played.
void StartWork()
{
    SetServerClock([] { return QDateTime({TYearShop::Year + 1, 1, 2}, {10, 0}); });
    LinkSubsystems();
    ConnectUnattended();
    SetCurrentUser(1);
    SetCurrentCompanyId(1);
    LoadCompany(1);
    if (const QString problem = EnsureInstallationKeys(); !problem.isEmpty())
        throw std::runtime_error(problem.toStdString());
}

TWriteCounter *MapCounter()
{
    const int file = open(qgetenv(CounterVariable).constData(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (file < 0 || ftruncate(file, sizeof(TWriteCounter)) != 0)
        qFatal("The counter cannot be written.");
    void *shared = mmap(nullptr, sizeof(TWriteCounter), PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    close(file);
    return static_cast<TWriteCounter *>(shared);
}

void UseDatabase(const TDatabaseLogin &login)
{
    if (!SetWorkstationSetting("DBPATH", login.database) || !SetWorkstationSetting("DBUser", login.user)
        || !SetWorkstationSetting("DBPass", login.password))
        qFatal("The settings cannot be written.");
}

void Sweep(const TDatabaseLogin &login)
{
    QProcess::execute("gfix", {"-sweep", "-user", login.user, "-password",
                               login.password.isEmpty() ? "unused" : login.password, login.database});
}

void Prepare()
{
    constexpr int Operations = 60;
    PlayYear(1, Operations);
    const TDatabaseLogin login = TDatabase::Main().Login();
    TDatabase::Main().Disconnect();
    TDatabase::SetForcedWrites(login, true);
    UseDatabase(login);
    StartWork();
    TDice dice(1);
    TClerk clerk(dice);
    // A table takes its pages one by one until it has eight, and then eight at a time.
    for (int i = 0; i < 4; ++i)
        Deeds[1].run(clerk);
    // As databases were before the program forbade it. The second time finds the pages tidy, and marks them.
    TDatabase::Main().Disconnect();
    for (int i = 0; i < 2; ++i)
        Sweep(login);
}

void Post(const QString &name)
{
    TDice dice(1);
    TClerk clerk(dice);
    StartWork();
    const auto deed = std::ranges::find(Deeds, name, &TDeed::name);
    TWriteCounter *counter = MapCounter();
    counter->counting = true;
    const auto stop = qScopeGuard([counter] { counter->counting = false; });
    deed->run(clerk);
}

void Age()
{
    StartWork();
    // 25,000 small statements, each committed by itself. The engine would sweep after 20,000, if it were let.
    for (int i = 0; i < 25; ++i)
        ExecSQL(
            "EXECUTE BLOCK AS DECLARE LEFT_OVER INTEGER = 1000; BEGIN WHILE (LEFT_OVER > 0) DO BEGIN"
            " IN AUTONOMOUS TRANSACTION DO UPDATE ZOR SET ID = ID; LEFT_OVER = LEFT_OVER - 1; END END");
}

QStringList WorkOnAndAudit()
{
    StartWork();
    TDice dice(1);
    TClerk clerk(dice);
    for (const TDeed &deed : Deeds)
        deed.run(clerk);
    return AuditBooks() + AuditSignatures();
}

// A copy of the shop, with a server of its own or without one.
class TShopCopy
{
public:
    explicit TShopCopy(bool onServer)
    {
        const QString shop = DataFolder();
        QProcess::execute("cp", {"-r", shop + "/.", m_folder.path()});
        qputenv("MERCALO_DATA", m_folder.path().toUtf8());
        qputenv(CounterVariable, m_folder.filePath("counter").toUtf8());
        m_counter = MapCounter();
        if (!onServer) {
            UseDatabase({DatabaseFile()});
            return;
        }
        qputenv("LD_PRELOAD", Preload().toUtf8());
        m_server.emplace();
        qunsetenv("LD_PRELOAD");
        const TDatabaseLogin login = m_server->Login(BusinessFile + 1);
        if (!QFile::rename(DatabaseFile(), m_server->FilePath(BusinessFile + 1)))
            qFatal("The shop cannot be put on a server.");
        UseDatabase(login);
    }

    // Answers how often the database was written to.
    int Post(const QString &deed, int last)
    {
        m_counter->last = last;
        Run({"post", deed}, m_server ? QString() : Preload());
        if (m_server && last > 0)
            m_server->Restart();
        return m_counter->writes;
    }

    // Answers how the program, run anew, has ended.
    int Run(const QStringList &arguments, const QString &preload = {})
    {
        QProcess program;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        if (!preload.isEmpty())
            environment.insert("LD_PRELOAD", preload);
        program.setProcessEnvironment(environment);
        // The one that is killed, or whose server is, may complain of that.
        program.setProcessChannelMode(arguments.first() == "post" ? QProcess::ForwardedOutputChannel
                                                                  : QProcess::ForwardedChannels);
        program.start(QCoreApplication::applicationFilePath(), arguments);
        program.waitForFinished(-1);
        return program.exitStatus() == QProcess::NormalExit ? program.exitCode() : -1;
    }

    void Sweep() { ::Sweep(m_server ? m_server->Login(BusinessFile + 1) : TDatabaseLogin{DatabaseFile()}); }

private:
    QString DatabaseFile() const { return m_folder.filePath(BusinessFile + 1); }
    static QString Preload() { return QCoreApplication::applicationDirPath() + "/libkillatwrite.so"; }

    QTemporaryDir m_folder;
    std::optional<TFirebirdServer> m_server;
    TWriteCounter *m_counter = nullptr;
};

int Kill(const QString &deed, int write, const QString &engine, bool sweeps)
{
    TShopCopy shop(engine == "server");
    const QString what = QString("%1, killed at write %2 (%3)").arg(deed, QString::number(write), engine);
    if (shop.Post(deed, write) < write) {
        std::printf("%s: it ended before\n", qPrintable(what));
        return 1;
    }
    int result = shop.Run({"age"});
    if (sweeps)
        shop.Sweep();
    if (result == 0)
        result = shop.Run({"audit"});
    std::printf("%s: the books %s\n", qPrintable(what), result == 0 ? "add up" : "do not add up");
    return result == 0 ? 0 : 1;
}

int Run(const QStringList &arguments)
{
    const QString &role = arguments.value(1), &deed = arguments.value(2);
    if (role == "prepare")
        Prepare();
    else if (role == "count")
        std::printf("%d\n", TShopCopy(false).Post(deed, 0));
    else if (role == "kill")
        return Kill(deed, arguments.value(3).toInt(), arguments.value(4), arguments.value(5) == "sweep");
    else if (role == "post")
        Post(deed);
    else if (role == "age")
        Age();
    else if (role == "audit") {
        const QStringList findings = WorkOnAndAudit();
        for (const QString &finding : findings)
            std::printf("  %s\n", qPrintable(finding));
        return findings.isEmpty() ? 0 : 1;
    }
    return 0;
}

}  // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    QApplication::setApplicationName("Mercalo");
    int result = 2;
    try {
        result = Run(QApplication::arguments());
    } catch (const EDatabaseError &error) {
        std::fprintf(stderr, "%s (%s)\n", error.what(), qPrintable(error.Detail()));
    } catch (const std::exception &error) {
        std::fprintf(stderr, "%s\n", error.what());
    }
    TDatabase::Main().Disconnect();
    fb_shutdown(0, fb_shutrsn_exit_called);
    return result;
}
