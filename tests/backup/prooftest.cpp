/*
 * Damages, shortens or swaps the data of a small business and checks what backup, repair and
 * restore then say and do. The usual path is a sound backup, a change to the rows or to the file
 * beneath the engine, a refused backup that leaves the earlier one as it was, then a repair that
 * records the loss or a restore that makes it good. The backup log is a database of its own, so
 * putting back an older data file does not take the log back with it. Pages are changed while the
 * database is disconnected, which is why the helpers disconnect, work and connect again. Expected
 * questions are scripted before the run that asks them.
 */
#include "backup/backupentries.h"
#include "backup/ground/datachecks.h"
#include "backup/loss/settlement.h"
#include "backup/loss/vanished.h"
#include "backup/rescue.h"
#include "backup/runs/repairrun.h"
#include "certification/keys.h"
#include "certification/lostnumbers.h"
#include "certification/series.h"
#include "documents/posting.h"
#include "frame/start/cleanend.h"
#include "frame/start/connection.h"
#include "platform/database/damage.h"
#include "platform/system/installation.h"
#include "platform/system/settings.h"
#include "tests/backup/backuptest.h"
#include "tests/backup/damagedpages.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

// A business whose documents fill several pages.
class ProofTest : public BackupTest
{
protected:
    // Leaves 47 invoices, 2601/000001 to 2601/000047, and remembers the last page as it was after
    // 38. Writing formerPage over lastPage later takes away what was added to that page in
    // between. The page itself stays well formed, so the engine finds nothing wrong with it.
    ProofTest()
    {
        IssueUpTo(38);
        // Its last page goes on being filled.
        InPages([this](TDatabasePages &pages) {
            lastPage = pages.Count() - 1;
            formerPage = pages.Read(lastPage);
        });
        IssueUpTo(47);
    }

    // Counts what is there, not what it issues: a number already reached issues nothing, and after
    // an older file has been put back the same call issues the missing ones again. At 0, 3, 6 and
    // so on the garage is the client, otherwise the bakery.
    void IssueUpTo(int count)
    {
        while (Docs() < count)
            Issue(ClientType::Invoice, Docs() % 3 ? bakery : garage, {{hammer}});
    }
    // The content serves PutBack() later. Disconnecting first lets the engine write out what it
    // still holds in memory, so that the file is complete when it is read.
    QByteArray DataNow()
    {
        TDatabase::Main().Disconnect();
        const QByteArray content = Content(DataFile());
        TDatabase::Main().Connect(login);
        return content;
    }
    // Takes the data back to an earlier state while the log keeps its records, as if somebody had
    // copied an old file over the present one. With the connection open, the engine would go on
    // working with pages of the former content.
    void PutBack(const QByteArray &content)
    {
        TDatabase::Main().Disconnect();
        Write(DataFile(), content);
        TDatabase::Main().Connect(login);
    }
    // Adds a record as if a backup had been made, without making one. Tests use it to let the log
    // take note of the data as they stand at that moment.
    static void Record()
    {
        WriteBackupHistory([](TBackupLog &log) { log.AddRecord(TBackupLog::BackupMade, "x.fbk", {}); });
    }
    // Page numbers given to the work count within the named table, not within the file. The
    // table's id has to be asked for while the database is still connected.
    void InPages(const std::function<void(TDatabasePages &pages)> &work, const QString &name = "DOC_CAB_CLI")
    {
        const int table = TableId(name);
        TDatabase::Main().Disconnect();
        {
            // The inner block ends the life of the pages before the engine opens the file again.
            TDatabasePages pages(DataFile(), table);
            work(pages);
        }
        TDatabase::Main().Connect(login);
    }
    void DamageIndexOfSystem()
    {
        TDatabase::Main().Disconnect();
        DamageSystemIndex(DataFile());
        TDatabase::Main().Connect(login);
    }
    // Something must have been asked or told before, as last() may not be called on an empty list.
    static std::string Told(const TScriptedAsk &ask) { return ask.heard.last().toStdString(); }

    // Number and content belong together and describe the file as the constructor left it. A
    // restore writes the file anew and may lay out its pages differently.
    qsizetype lastPage = 0;
    QByteArray formerPage;
};
INSTANTIATE_TEST_SUITE_P(, ProofTest, testing::Values(false, true), EngineName);

// What a server does in processes of its own.
class LocalProofTest : public ProofTest
{
};
INSTANTIATE_TEST_SUITE_P(, LocalProofTest, testing::Values(false), EngineName);

TEST(LossRecord, WhatKeepsSeriesSuspendedIsNamedFirst)
{
    // The entry with a document's code stands second in pending, yet its finding has to come out
    // first.
    const TLossRecord record{.pending = {{.findings = {"Sem linhas: Fatura 2601/000005"}, .byRepair = true},
                                         {.findings = {"Falta: Fatura 2603/000006"}, .docs = {7597}}}};
    EXPECT_EQ(record.Findings(), (QStringList{"Falta: Fatura 2603/000006", "Sem linhas: Fatura 2601/000005"}));
}

TEST_P(ProofTest, ABackupThatLacksDocumentsTakesNoName)
{
    // The old page is valid but lacks the younger invoices. In the other case page 1 repeats page
    // 0, so the documents of page 0 are there twice and those of page 1 are gone. engineSees tells
    // whether the repair first asks to prepare the database. The case that uses lastPage comes
    // first, before a restore has laid out the file anew.
    const struct
    {
        const char *name;
        bool engineSees;
        std::function<void(TDatabasePages &)> damage;
    } cases[] = {
        {"an older content", false, [this](TDatabasePages &pages) { pages.Write(lastPage, formerPage); }},
        {"another page's content", true, [](TDatabasePages &pages) { pages.Write(1, pages.Read(0)); }},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        const QString sound = Backup(Order(true));
        const QByteArray content = Content(sound);
        InPages(c.damage);
        for (const bool verify : {false, true}) {
            // Made anew in each pass, so that Seen() speaks of this backup alone.
            const TDamageWatch damage;
            ask.Expect("Reparar dados");
            EXPECT_EQ(RunBackup(Order(verify), {ask}).exitCode, BackupExit::NotMade);
            EXPECT_THAT(Told(ask),
                        HasSubstr("documentos de clientes que já constavam dos dados, entre eles: Fatura 2601/0000"));
            EXPECT_TRUE(damage.Seen());
            EXPECT_FALSE(CheckAfterUncleanEnd()) << "every start offers the repair";
        }
        // Neither of the refused backups may have touched the file that bears the name they would
        // have taken.
        EXPECT_TRUE(Content(sound) == content);

        // The repair tells the loss, and the business may go on without what is lost.
        if (c.engineSees)
            ask.Expect("Preparar BD para Cópia de Segurança?");
        ask.Expect("Documentos de clientes perdidos: ");
        ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
        // How many are lost depends on how the rows fill the pages, so no exact number is asked
        // for.
        ASSERT_LT(Docs(), 47);
        EXPECT_TRUE(CheckAfterUncleanEnd()) << "until there has been one";
        EXPECT_TRUE(ReadLossRecord().IsPending());
        // The time of the repair goes into the name, so that the sound backup is not replaced by
        // one with fewer documents. After a repair at 14:05:09, a name ending in ".fbk" ends in
        // "_reparada140509.fbk".
        EXPECT_EQ(Backup(Order(true)),
                  QString(sound).replace(".fbk", "_reparada" + ReadLossRecord().repaired.toString("HHmmss") + ".fbk"));

        // Or bring it back, and nothing is said to be missing.
        ask.Expect("Indique o motivo", "Ensaio");
        // Also gives the next case its 47 invoices back.
        ASSERT_EQ(RunRestore(sound, {ask}).end, TRunEnd::Done);
        EXPECT_EQ(Docs(), 47);
        EXPECT_FALSE(ReadLossRecord().IsPending());
    }
}

TEST_P(ProofTest, NoKindOfNumberedDocumentIsMissedInSilence)
{
    // A type of 0 stands for a table without CODIGO_TIPO: OBRAS gets a client instead. The key in
    // doc is filled in when the row is inserted, and the deletions below need it.
    struct TKind
    {
        const char *table;
        const char *key;
        int type;
        const char *name;
        int doc = 0;
    } kinds[] = {
        {"DOC_CAB_CLI", "CODIGO_DOCUMENTO", ClientType::Receipt, "Recibo 2026/000001"},
        {"DOC_CAB_CLI", "CODIGO_DOCUMENTO", ClientType::ProForma, "Fatura Pro-Forma 2026/000001"},
        {"DOC_CAB_CLI", "CODIGO_DOCUMENTO", ClientType::SupplierOrder, "Encomenda a Fornecedores 2026/000001"},
        {"DOC_CAB_FORN", "CODIGO_DOCUMENTO", SupplierType::Invoice, "Fatura (compras) 2026/000001"},
        {"DOC_CAB_FORN", "CODIGO_DOCUMENTO", SupplierType::Payment, "Pagamento (compras) 2026/000001"},
        {"OBRAS", "CODIGO_FOLHA_OBRA", 0, "Folha de Obra 2026/000001"},
    };
    for (TKind &kind : kinds) {
        // The last six digits count and those before them are the prefix, so 2026000001 is shown
        // as 2026/000001.
        TParams row{{"ID_EMPRESA", 1}, {"NUMERO", 2026000001}};
        kind.type != 0 ? row.Set("CODIGO_TIPO", kind.type) : row.Set("CODIGO_CLIENTE", bakery);
        kind.doc = InsertRow(kind.table, row, kind.key);
    }
    Backup(Order());
    for (const TKind &kind : kinds) {
        // It is not committed, so the deleted row is back before the next kind has its turn. That
        // way exactly one document is lacking each time, and the text can be compared as a whole.
        TTransaction undone;
        DeleteRow(kind.table, {{kind.key, kind.doc}});
        EXPECT_EQ(WhatIsLacking(TDatabase::Main()).Text(),
                  QString("Falta um documento que já constava dos dados: ") + kind.name + '.');
    }

    // A payment may be voided.
    DeleteRow("DOC_CAB_FORN", {{"CODIGO_DOCUMENTO", kinds[4].doc}});
    // Notes that this payment is gone on purpose, and the next backup is made. The purchase
    // invoice deleted below gets no such note, and there the backup is refused.
    KeepFromReturning("DOC_CAB_FORN", SupplierType::Payment, 2026000001, kinds[4].doc);
    Backup(Order());

    DeleteRow("DOC_CAB_FORN", {{"CODIGO_DOCUMENTO", kinds[3].doc}});
    ask.Expect("Fatura (compras) 2026/000001");
    EXPECT_EQ(RunBackup(Order(), {ask}).exitCode, BackupExit::NotMade);
    ask.Expect("Falta: Fatura (compras) 2026/000001");
    ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
    EXPECT_FALSE(HasSuspendedSeries()) << "all of them end as they did";
    // The row is gone for good, but its number still counts as the last one given, so the next
    // purchase is numbered after it.
    EXPECT_EQ(LastYearNumber(TNumbered::SupplierDocs, SupplierType::Invoice, 2026), 2026000001) << "not given again";
    Backup(Order());
}

TEST_P(ProofTest, ThoseWhomDocumentsNameAreMissed)
{
    // Older programs let them go.
    const int former = AddClient("Antigo", "501442600");
    Issue(ClientType::Invoice, former, {{hammer}});
    // The invoice now names a client who is not there. The backup below is made all the same: what
    // was already lacking in this way is not held against the data.
    DeleteRow("CLIENTES", {{"CODIGO_CLIENTE", former}});
    // The 300 rows spread the table over several pages. With a single page, (0 + 1) % 1 would give
    // 0, and the damage below would write the page over itself and change nothing.
    TTransaction filling;
    for (int i = 0; i < 300; ++i)
        InsertRow("CLIENTES", {{"ID_EMPRESA", 1}, {"NUMERO", 1000 + i}, {"NOME", QString("Cliente %1").arg(i)}});
    filling.Commit();
    const QString sound = Backup(Order(true));
    const QByteArray content = Content(sound);

    // The engine finds no client then, and no error.
    InPages(
        [](TDatabasePages &pages) {
            // The page with the bakery takes the content of the next one, and the last page would
            // take that of page 0. The neighbour's rows are then there twice, and the bakery's is
            // gone.
            for (int page = 0; page < pages.Count(); ++page)
                if (pages.Read(page).contains("Padaria Central"))
                    pages.Write(page, pages.Read((page + 1) % pages.Count()));
        },
        "CLIENTES");
    // Adding 0 keeps the engine from looking the key up in its index, so the rows themselves are
    // searched.
    ASSERT_FALSE(RowExists("SELECT 1 FROM CLIENTES WHERE CODIGO_CLIENTE + 0 = :CLIENTE", {{"CLIENTE", bakery}}));
    for (const bool verify : {false, true}) {
        ask.Expect("Faltam registos que os documentos indicam (clientes: 2).");
        EXPECT_EQ(RunBackup(Order(verify), {ask}).exitCode, BackupExit::NotMade);
    }
    EXPECT_TRUE(Content(sound) == content);

    ask.Expect("Preparar BD para Cópia de Segurança?");
    ask.Expect("um supervisor vê o que falta");
    ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
    EXPECT_TRUE(ReadLossRecord().Findings().contains("Faltam clientes que os documentos indicam: 2."));
    // The backup made after the repair must not take the place of the one that still has the
    // clients.
    EXPECT_NE(Backup(Order(true)), sound);

    ask.Expect("Indique o motivo", "Ensaio");
    ASSERT_EQ(RunRestore(sound, {ask}).end, TRunEnd::Done);
    EXPECT_TRUE(RowExists("SELECT 1 FROM CLIENTES WHERE CODIGO_CLIENTE = :CLIENTE", {{"CLIENTE", bakery}}));
    EXPECT_FALSE(ReadLossRecord().IsPending());

    Issue(ClientType::SupplierOrder, supplier, {{wine}});
    Backup(Order());
    // The order names the supplier, and its line names the article. Each is deleted in a
    // transaction that is never committed, so the supplier is back when the article is tried. The
    // parties are listed by table, with the codes that are missing.
    for (const auto &[table, key, code] :
         {std::tuple("FORNECEDORES", "CODIGO_FORNECEDOR", supplier), std::tuple("ARTIGOS", "ID_ARTIGO", wine)}) {
        TTransaction undone;
        DeleteRow(table, {{key, code}});
        EXPECT_EQ(WhatIsLacking(TDatabase::Main(), TDepth::WithWhomTheyName).parties,
                  (QMap<QString, QList<int>>{{table, {code}}}));
    }
}

TEST_P(ProofTest, ARowThatHasLostItsTextCanBeOpenedAfterTheRepair)
{
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", bread}}, {{"OBSERVACOES", "Cozido em forno de lenha"}});
    // Six texts of 3000 characters, 18000 in all, come between the bread's text and the hammer's.
    // The hammer's can then be wiped out with its page while the bread's, on another page,
    // survives.
    TTransaction filling;
    for (int i = 0; i < 6; ++i)
        AddArticle("A" + QString::number(i), "Artigo", 1, Normal, {{"OBSERVACOES", QString(3000, 'a')}});
    filling.Commit();
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"OBSERVACOES", QString(3000, 'm')}});
    // Fills with zeros each page of ARTIGOS that holds the given bytes. Whatever else stands on
    // such a page goes with it, so the bytes sought decide whether texts or whole rows are lost.
    const auto wipeOut = [this](const QByteArray &text) {
        InPages(
            [&text](TDatabasePages &pages) {
                for (int page = 0; page < pages.Count(); ++page)
                    if (pages.Read(page).contains(text))
                        pages.Write(page, QByteArray(PageSize, '\0'));
            },
            "ARTIGOS");
    };
    wipeOut("mmm");

    ask.Expect("Preparar BD para Cópia de Segurança?");
    ask.Expect(
        "Houve dados que não foi possível salvar. Textos ou imagens ilegíveis, que ficaram vazios (se já não o estavam), de artigos: ");
    ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
    // An article whose text is empty is still an article, so the one finding is that about texts.
    EXPECT_EQ(ReadLossRecord().Findings().size(), 1) << "the articles themselves are all there";
    EXPECT_EQ(ReadRow("SELECT * FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO", {{"ARTIGO", hammer}})->Text("OBSERVACOES"),
              "");
    EXPECT_EQ(ReadRow("SELECT * FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO", {{"ARTIGO", bread}})->Text("OBSERVACOES"),
              "Cozido em forno de lenha");

    // These words stand in the row itself and not in its long text, so this time articles are
    // lost.
    wipeOut("Martelo de orelhas");
    ask.Expect("Preparar BD para Cópia de Segurança?");
    ask.Expect("Perderam-se artigos.");
    ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
}

// A database that comes from a backup keeps the texts of cards before the cards themselves, so that their page is the
// first.
TEST_P(ProofTest, ARepairCallsNoCardLostThatIsThere)
{
    // Every row gets a text, so that the number of texts lost can be compared with the number of
    // rows.
    ExecSQL("UPDATE ARTIGOS SET OBSERVACOES = 'Frágil'");
    ExecSQL("UPDATE CLIENTES SET OBSERVACOES = 'Paga ao sábado'");
    Restore(Backup(Order()));
    for (const auto &[table, cards] : {std::pair("ARTIGOS", "artigos"), std::pair("CLIENTES", "clientes")}) {
        SCOPED_TRACE(table);
        const QString count = QString("SELECT COUNT(*) FROM ") + table;
        // Counted while the table is whole. The repair has to name this number of texts and still
        // leave this number of rows.
        const int all = ReadValue(count).toInt();
        InPages([](TDatabasePages &pages) { pages.Write(0, QByteArray(PageSize, '\0')); }, table);
        ask.Expect("Preparar BD para Cópia de Segurança?");
        ask.Expect(QString("Textos ou imagens ilegíveis, que ficaram vazios (se já não o estavam), de %1: %2")
                       .arg(cards)
                       .arg(all));
        ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
        EXPECT_EQ(ReadValue(count).toInt(), all);
        EXPECT_EQ(ReadLossRecord().Findings().size(), 1);
        // Otherwise the finding about the articles would still be pending when the clients are
        // tried, and there would be two instead of one.
        ForgetLoss();
    }
}

TEST_P(ProofTest, ADocumentThatHasLostItsLinesIsNamed)
{
    QByteArray former;
    // The last page of lines, taken before invoice 48 is issued. Putting it back removes the lines
    // of that invoice, while its head stays in DOC_CAB_CLI, a table that is not touched.
    InPages([&former](TDatabasePages &pages) { former = pages.Read(pages.Count() - 1); }, "DOC_DUMP_CLI");
    Issue(ClientType::Invoice, garage, {{wine}});
    const QString sound = Backup(Order(true));
    const QByteArray content = Content(sound);
    InPages([&former](TDatabasePages &pages) { pages.Write(pages.Count() - 1, former); }, "DOC_DUMP_CLI");

    const QString doc = "Fatura 2601/000048";
    for (const bool verify : {false, true}) {
        ask.Expect("Documento que perdeu as suas linhas: " + doc + '.');
        EXPECT_EQ(RunBackup(Order(verify), {ask}).exitCode, BackupExit::NotMade);
    }
    EXPECT_TRUE(Content(sound) == content);

    ask.Expect("Sem linhas: " + doc);
    ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
    EXPECT_TRUE(ReadLossRecord().IsPending()) << "a supervisor may prefer the backup";
    // The head still holds number 48, so the next invoice cannot get it again. Nothing has to be
    // suspended for that.
    EXPECT_FALSE(HasSuspendedSeries()) << "no number is lost";
    EXPECT_NE(Backup(Order(true)), sound);
}

TEST_P(ProofTest, NoSeriesBeginsAnewBecauseItsRowsAreGone)
{
    const QString sound = Backup(Order());
    const QByteArray content = Content(sound);
    // The documents stay, but the series they are numbered in are gone. A repair may record lost
    // invoices and go on, but here it has to give up and leave the data to a restore.
    ExecSQL("DELETE FROM DOC_SERIES");
    ask.Expect("Faltam todos os registos: séries.");
    EXPECT_EQ(RunBackup(Order(), {ask}).exitCode, BackupExit::NotMade);
    EXPECT_TRUE(Content(sound) == content);
    ask.Expect("A reparação perderia séries, e sem isso não se pode trabalhar.");
    EXPECT_EQ(RunRepair({ask}), TRunEnd::GivenUp) << "and a restore is offered";
}

// The engine keeps which columns are empty before a row's values.
static void EmptyThirdColumn(QByteArray &page, const QByteArray &ofRowWith)
{
    // The number of rows stands in the two bytes at 22. From 24 on there are four bytes for each
    // row, two for its place in the page and two for its length: row 1 has its place at 28 and its
    // length at 30. The row's own header takes 13 bytes more.
    constexpr int RowsOffset = 24, RowHeader = 13;
    const auto word = [&page](qsizetype at) { return qFromLittleEndian<quint16>(page.constData() + at); };
    for (int row = 0; row < word(RowsOffset - 2); ++row) {
        const int place = word(RowsOffset + 4 * row);
        // Rows are told apart by the bytes they contain. Among the flags that follow, bit 0
        // belongs to the first column, so 1 << 2 marks the third as empty. Its value stays in the
        // row, and the row keeps its length.
        if (!page.mid(place, word(RowsOffset + 4 * row + 2)).contains(ofRowWith))
            continue;
        // Behind the length of what is packed.
        page[place + RowHeader + 1] = char(page[place + RowHeader + 1] | 1 << 2);
    }
}

TEST_P(LocalProofTest, RowsThatOnlyTheirKeysRefuseLeadIntoNoCircle)
{
    // "Serra A" is as long as "Serra B", so the lengths noted in the page remain right and only
    // the key is repeated. The last member is the further message expected from the restore, or
    // null where none is expected.
    const struct
    {
        const char *name;
        std::function<void(QByteArray &)> damage;
        const char *restored;
    } cases[] = {
        {"repeated", [](QByteArray &page) { page.replace("Serra B", "Serra A"); }, "Índice ZONAS_UQ1: Já existe"},
        {"incomplete", [](QByteArray &page) { EmptyThirdColumn(page, "Serra B"); }, nullptr},
    };
    // The rows go first, since a unique index cannot be made active over repeated ones. The
    // restore in the first case may have left it inactive.
    const auto addZones = [] {
        ExecSQL("DELETE FROM ZONAS");
        ExecSQL("ALTER INDEX ZONAS_UQ1 ACTIVE");
        for (const char *name : {"Serra A", "Serra B"})
            InsertRow("ZONAS", {{"ID_EMPRESA", 1}, {"DESCRICAO", name}});
    };
    const auto damageZones = [this](const std::function<void(QByteArray &)> &damage) {
        InPages(
            [&damage](TDatabasePages &pages) {
                for (int i = 0; i < pages.Count(); ++i) {
                    QByteArray page = pages.Read(i);
                    damage(page);
                    pages.Write(i, page);
                }
            },
            "ZONAS");
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        addZones();
        const QString sound = Backup(Order(true));
        const QByteArray content = Content(sound);
        damageZones(c.damage);
        ask.Expect("concluída sem erros");
        // The rows can be read, so the repair finds nothing to do and leaves them as they are.
        ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);

        ask.Expect("registos repetidos ou incompletos");
        // The backup is made in spite of such rows, but under another name, as the sound one stays
        // unchanged. That is why result.file is what gets restored.
        const TBackupResult result = RunBackup(Order(true), {ask});
        ASSERT_EQ(result.end, TRunEnd::Done) << "it may be compulsory";
        // The repair does not mend these rows. If they made the start offer it, the same repair
        // would be offered again at each start.
        EXPECT_TRUE(CheckAfterUncleanEnd()) << "no start leads to that repair";
        EXPECT_TRUE(Content(sound) == content);

        ask.Expect("Indique o motivo", "Ensaio");
        if (c.restored)
            ask.Expect(c.restored);
        ASSERT_EQ(RunRestore(result.file, {ask}).end, TRunEnd::Done);
        EXPECT_EQ(ReadValue("SELECT COUNT(*) FROM ZONAS").toInt(), 2);
        EXPECT_EQ(Docs(), 47);
        Backup(Order(true));

        // A repair that makes the database anew meets them too.
        if (c.restored)
            continue;
        // The restore and the new zones have put the table in order, so the damage is done once
        // more.
        addZones();
        damageZones(c.damage);
        // ZONAS alone led to a repair that ended without errors. The spoilt index of another table
        // is what makes this one prepare the database and build it anew.
        DamageTable("LIVRO_NACION", DataFile(), '\0', TPageKind::Index);
        TDatabase::Main().Connect(login);
        ask.Expect("Preparar BD para Cópia de Segurança?");
        ask.Expect("Não se perdeu nenhum registo");
        ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
        EXPECT_EQ(ReadValue("SELECT COUNT(*) FROM ZONAS").toInt(), 2);
        EXPECT_EQ(Docs(), 47);
    }
}

TEST_P(LocalProofTest, WhatADiskSpoilsAfterAnOrderlyEndIsNoticedAtTheStart)
{
    // One whole use of the program, from the look at the file to an orderly end. The connection
    // has to be closed first, since EnterFile() looks at the file before the database is opened
    // for use.
    const auto start = [this] {
        TDatabase::Main().Disconnect();
        EnterFile(login, TStart::Usual);
        TDatabase::Main().Connect(login);
        BeginUse();
        EndUse();
    };
    EXPECT_NO_THROW(start());
    EXPECT_NO_THROW(start()) << "nor is there anything wrong after an orderly end";
    const QByteArray sound = Content(DataFile());
    for (const bool wipedOut : {false, true}) {
        SCOPED_TRACE(wipedOut);
        TDatabase::Main().Connect(login);
        const int table = TableId("DOC_CAB_CLI");
        TDatabase::Main().Disconnect();
        {
            // InPages() would connect to the spoilt file again before start() had looked at it, so
            // its steps are taken singly here. The page is either empty or a valid one in the
            // wrong place.
            TDatabasePages pages(DataFile(), table);
            pages.Write(1, wipedOut ? QByteArray(PageSize, '\0') : pages.Read(0));
        }
        const TDamageWatch damage;
        EXPECT_THROW(start(), EDatabaseError);
        EXPECT_TRUE(damage.Seen()) << "the repair is offered";
        // The next pass begins with a whole file, and the start that follows shows that nothing of
        // the damage is remembered.
        Write(DataFile(), sound);
        EXPECT_NO_THROW(start());
    }
}

TEST_P(LocalProofTest, AnEngineWithoutRoomIsNoDamage)
{
    const QByteArray usual = qgetenv("FIREBIRD_LOCK");
    // Nothing can be written there.
    qputenv("FIREBIRD_LOCK", "/proc");
    const TDamageWatch damage;
    ask.Expect("Erro ao efetuar a Cópia de segurança");
    // A failed EXPECT goes on to the line that puts the variable back. An ASSERT would leave the
    // test here, and those that follow would find /proc still set.
    EXPECT_EQ(RunBackup(Order(), {ask}).exitCode, BackupExit::NotMade);
    EXPECT_FALSE(damage.Seen()) << Told(ask);
    qputenv("FIREBIRD_LOCK", usual);
    EXPECT_TRUE(CheckAfterUncleanEnd());
}

TEST_P(ProofTest, CancelledRestoresDoNotBlindTheNextBackup)
{
    Backup(Order());
    // These six come after the one true backup. The log keeps few records, and if these counted
    // like the others they could push out the one that knows the first invoice.
    WriteBackupHistory([](TBackupLog &log) {
        for (int i = 0; i < 6; ++i)
            log.AddRecord(TBackupLog::BeforeRestore, "x.fbk", {});
    });
    ExecSQL("DELETE FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", first}});
    ask.Expect("Fatura 2601/000001");
    EXPECT_EQ(RunBackup(Order(), {ask}).exitCode, BackupExit::NotMade);
}

TEST_P(ProofTest, DamageThatTheEngineDoesNotSurviveEndsNoProgram)
{
    const QString sound = Backup(Order());
    const QByteArray content = Content(sound);
    DamageIndexOfSystem();
    const TDamageWatch damage;
    // An engine in a server ends for the other programs too, so the advice there is to run alone.
    // Otherwise the repair is offered at once.
    ask.Expect(server ? "./run --alone" : "Reparar dados");
    EXPECT_EQ(RunBackup(Order(), {ask}).exitCode, BackupExit::NotMade);
    EXPECT_TRUE(Content(sound) == content);
    if (server) {
        // It ends for everybody.
        server->Restart();
        TDatabase::Main().Connect(login);
        return;
    }
    EXPECT_TRUE(damage.Seen()) << "the start offers the repair";

    ask.Expect("Preparar BD para Cópia de Segurança?");
    ask.Expect("Erro ao reparar dados!");
    // The repair fails on the same damage. It must leave no half-made files, and the restore that
    // follows is the way out.
    EXPECT_EQ(RunRepair({ask}), TRunEnd::GivenUp);
    EXPECT_EQ(Leftovers(), QStringList());
    Restore(sound);
    EXPECT_EQ(Docs(), 47);
    Backup(Order(true));
}

TEST_P(LocalProofTest, TheScheduledBackupTellsItsFailure)
{
    ASSERT_TRUE(SetWorkstationSetting("DBPATH", login.database));
    ASSERT_TRUE(SaveBackupSettings({.folder = stick.path()}));
    const QByteArray sound = Content(DataFile());
    for (const TSystemIndex index : {TSystemIndex::ByName, TSystemIndex::ByTable}) {
        TDatabase::Main().Disconnect();
        DamageSystemIndex(DataFile(), index);
        EXPECT_EQ(ExecuteUnattendedBackup(), BackupExit::NotMade);
        TDatabase::Main().Disconnect();
        // With this index spoilt the database cannot be opened, so the sound content goes back
        // before Connect(). After the first pass the damage stays, and the second is added to it.
        // The inner block closes the file before the engine opens it.
        if (index == TSystemIndex::ByTable) {
            QFile file(DataFile());
            ASSERT_TRUE(file.open(QFile::WriteOnly));
            file.write(sound);
        }
        TDatabase::Main().Connect(login);
        // In the second pass the data are whole again when the failure is told. The message
        // therefore speaks of how they were when the backup was tried.
        ask.Expect("A base de dados estava então danificada.");
        TellUnattendedFailure(ask);
    }
}

TEST_P(LocalProofTest, WhatCannotBeComparedBecauseOfItsIndexesIsKept)
{
    const QString file = Backup(Order());
    IssueUpTo(48);
    // Spoils the index pages and leaves the rows. The program then cannot find out that invoice 48
    // is missing from the backup, so it has to keep the database it replaces.
    DamageTable("DOC_CAB_CLI", DataFile(), 'U', TPageKind::Index, INT_MAX, PageSize - 34);
    TDatabase::Main().Connect(login);
    ask.Expect("Indique o motivo", "Ensaio");
    ask.Expect("se perdem");
    ASSERT_EQ(RunRestore(file, {ask}).end, TRunEnd::Done);
    ASSERT_EQ(Kept().size(), 1) << "the younger invoice stands nowhere else";

    // Nor does it keep the repair from saving that one.
    TDatabase::Main().Disconnect();
    // Puts the kept database in the place of the restored one. The removal comes first because
    // QFile::rename() does not replace a file that exists.
    ASSERT_TRUE(QFile::remove(DataFile()) && QFile::rename(DataFile(Kept().first()), DataFile()));
    TDatabase::Main().Connect(login);
    ask.Expect("Preparar BD para Cópia de Segurança?");
    ask.Expect("Erros corrigidos.");
    ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
    EXPECT_EQ(Docs(), 48);
}

// The program has ended once, which the mark tells.
TEST_P(LocalProofTest, TheStartThatFollowsOneEndedByTheDataOffersABackup)
{
    ASSERT_TRUE(SetWorkstationSetting("DBPATH", login.database));
    TDatabase::Main().Disconnect();
    DamageSystemIndex(DataFile(), TSystemIndex::ByTable);
    const QString mark = DataFolder() + "/abertura";
    // Opening for writing creates the mark, and the unnamed object closes it at the end of the
    // statement.
    ASSERT_TRUE(QFile(mark).open(QFile::WriteOnly));
    // With both offers refused there is no database to work with, so the start has to fail and
    // must leave the mark in place.
    answers.Expect("Verificar e reparar os dados?", "Não");
    answers.Expect("Restaurar uma cópia de segurança?", "Não");
    EXPECT_FALSE(ConnectDatabase(RescueLostDatabase));
    EXPECT_TRUE(QFile::exists(mark)) << "the next start looks first, too";
}

TEST_P(ProofTest, ABackupThatTheLogDidNotSeeCanBeRestored)
{
    // Moved away at once, as the next backup with the same order would take the same name. The
    // three backups hold 47, 48 and 49 invoices.
    QFile::rename(Backup(Order()), stick.filePath("antiga.fbk"));
    IssueUpTo(48);
    QFile::rename(Backup(Order()), stick.filePath("conhecida.fbk"));
    IssueUpTo(49);
    const QString log = DataFile(QFileInfo(SplitDatabasePath(TBackupLog::Place().database).path).fileName());
    // A folder with something in it takes the place of the log, so that it can be neither opened
    // nor made anew as a file. The backup has to succeed all the same and say that it was not
    // recorded.
    ASSERT_TRUE(QFile::rename(log, log + "x") && QDir().mkpath(log + "/y"));
    ask.Expect("não ficou registada");
    const QString unseen = Backup(Order());
    ASSERT_TRUE(QDir(log).removeRecursively() && QFile::rename(log + "x", log));

    Restore(unseen);
    EXPECT_EQ(Docs(), 49);
    // The last backup the log knows has 48 invoices. Accepting one that it does not know must not
    // silence the warning for this one, which has 47.
    Restore(stick.filePath("antiga.fbk"), "valores diferentes da ultima feita");
}

TEST_P(ProofTest, ARepairThatFailsAtItsLastStepHasLostNothing)
{
    DamageTable("DOC_CAB_CLI", DataFile(), '\0', TPageKind::Rows, 1);
    TDatabase::Main().Connect(login);
    // A second connection, which stays open until the test ends and so is in the way when the
    // repair wants to replace the database.
    TDatabase till;
    ask.Expect("Preparar BD para Cópia de Segurança?");
    ask.Expect("Os dados atuais não foram alterados.");
    // Comes in at the step that replaces the data and not before, so that all earlier steps
    // succeed. The step may be reported more than once, hence the look at Connected().
    const auto comeIn = [&](const QString &step, int, int) {
        if (step.startsWith("A substituir") && !till.Connected())
            till.Connect(login);
        return true;
    };
    EXPECT_NE(RunRepair({ask, comeIn}), TRunEnd::Done);
    // The loss was in the repaired copy, which was never put in place, so it must not be recorded.
    EXPECT_FALSE(TBackupLog().LastLossyRepair().made.isValid());
}

TEST_P(ProofTest, AnEarlierLossIsNotMistakenForOneThatIsMadeGood)
{
    const QString before = Backup(Order());
    IssueUpTo(48);
    ask.Expect("Indique o motivo", "Ensaio");
    ASSERT_EQ(RunRestore(before, {acceptingLoss}).end, TRunEnd::Done);
    ASSERT_EQ(ReadLossRecord().pending.size(), 1u);
    // Invoice 48, which the restored backup does not have. The next backup lacks it too, so
    // restoring that one can make good the loss of the repair but not this one.
    const TPendingLoss earlier = ReadLossRecord().pending.front();

    const QString sound = Backup(Order());
    InPages([](TDatabasePages &pages) { pages.Write(1, pages.Read(0)); });
    ask.Expect("Preparar BD para Cópia de Segurança?");
    ask.Expect("Documentos de clientes perdidos: ");
    ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
    ask.Expect("Indique o motivo", "Ensaio");
    const TRestoreResult result = RunRestore(sound, {ask});
    ASSERT_EQ(result.end, TRunEnd::Done);
    EXPECT_EQ(result.loss.findings, QStringList());
    EXPECT_EQ(ReadLossRecord().pending, std::vector{earlier}) << "that one is still to be settled, and no other";
}

TEST_P(ProofTest, ALostPurchaseStaysLostUntilABackupBringsItBack)
{
    const QString before = stick.filePath("antes.fbk"), sound = stick.filePath("depois.fbk");
    // This backup is made before the purchase is entered and the other one after it, so only the
    // second can bring it back.
    QFile::rename(Backup(Order()), before);
    const int purchase =
        InsertRow("DOC_CAB_FORN", {{"ID_EMPRESA", 1}, {"NUMERO", 2026000001}, {"CODIGO_TIPO", SupplierType::Invoice}},
                  "CODIGO_DOCUMENTO");
    QFile::rename(Backup(Order()), sound);
    DeleteRow("DOC_CAB_FORN", {{"CODIGO_DOCUMENTO", purchase}});
    const QString lost = "Falta: Fatura (compras) 2026/000001";
    ask.Expect(lost);
    ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
    // After "no" the data and the loss are as before, so the question has to come again. After
    // "yes" the restore is done and the loss stays recorded, as this backup has no purchase
    // either.
    for (const char *answer : {TScriptedAsk::No, TScriptedAsk::Yes}) {
        ask.Expect("Indique o motivo", "Ensaio");
        ask.Expect("Esta cópia também não tem o que se perdeu antes:\r• " + lost, answer);
        EXPECT_EQ(RunRestore(before, {ask}).end, answer == TScriptedAsk::Yes ? TRunEnd::Done : TRunEnd::NotDone);
        EXPECT_TRUE(ReadLossRecord().Findings().contains(lost));
        EXPECT_FALSE(HasSuspendedSeries());
    }
    ask.Expect("Indique o motivo", "Ensaio");
    ASSERT_EQ(RunRestore(sound, {ask}).end, TRunEnd::Done);
    EXPECT_FALSE(ReadLossRecord().IsPending());
    EXPECT_TRUE(RowExists("SELECT 1 FROM DOC_CAB_FORN"));
}

TEST_P(ProofTest, OfALossThatABackupPartlyUndoesOnlyTheRestIsNamed)
{
    const auto buy = [](qint64 number) {
        InsertRow("DOC_CAB_FORN", {{"ID_EMPRESA", 1}, {"NUMERO", number}, {"CODIGO_TIPO", SupplierType::Invoice}});
    };
    buy(2026000001);
    const QString before = stick.filePath("antes.fbk");
    QFile::rename(Backup(Order()), before);
    buy(2026000002);
    IssueUpTo(48);
    Backup(Order());
    ExecSQL("DELETE FROM DOC_CAB_FORN");
    // Four documents are gone by now: invoices 47 and 48, and purchases 1 and 2. The backup to be
    // restored has invoice 47 and purchase 1, so the other two are what the question has to name.
    ExecSQL("DELETE FROM DOC_CAB_CLI WHERE NUMERO BETWEEN 2601000047 AND 2601000048");
    ask.Expect("Documentos de clientes perdidos: 2");
    ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
    ask.Expect("Indique o motivo", "Ensaio");
    ask.Expect(
        "Esta cópia traz de volta parte do que se perdeu antes, mas não isto:\r• Falta: Fatura 2601/000048\r"
        "• Falta: Fatura (compras) 2026/000002\r");
    ASSERT_EQ(RunRestore(before, {ask}).end, TRunEnd::Done);
    EXPECT_THAT(ReadLossRecord().Findings(), testing::IsSupersetOf({"Falta: Fatura 2601/000048"}));
    EXPECT_FALSE(ReadLossRecord().Findings().join(' ').contains("000047"));
}

TEST_P(ProofTest, OfDocumentsWithoutLinesOnlyThoseAreNamedThatStayWithoutThem)
{
    const auto loseLinesOf = [](qint64 number) {
        ExecSQL(
            "DELETE FROM DOC_DUMP_CLI WHERE CODIGO_DOCUMENTO ="
            " (SELECT CODIGO_DOCUMENTO FROM DOC_CAB_CLI WHERE NUMERO = :NUMERO)",
            {{"NUMERO", number}});
    };
    Backup(Order());
    const QString partlySound = stick.filePath("parte.fbk");
    loseLinesOf(2601000041);
    // Made by the engine's own service, because the program refuses a backup while invoice 41
    // lacks its lines. It still holds the lines of 42 and 43, which are deleted afterwards, so a
    // restore leaves 41 alone to be named.
    TFirebirdServices(login).Backup(partlySound);
    loseLinesOf(2601000042);
    loseLinesOf(2601000043);
    ask.Expect("Sem linhas: ");
    ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
    ask.Expect("Indique o motivo", "Ensaio");
    ask.Expect(
        "Esta cópia traz de volta parte do que se perdeu antes, mas não isto:\r• Sem linhas: Fatura 2601/000041\r");
    ASSERT_EQ(RunRestore(partlySound, {ask}).end, TRunEnd::Done);
}

// A file that somebody has copied back, a snapshot of the system's, a disk that has lost its last writes.
TEST_P(LocalProofTest, AnOlderFileOfTheDatabaseGivesNoNumberTwice)
{
    Backup(Order());
    const QByteArray older = DataNow();
    IssueUpTo(49);
    TBackupOrder order = Order();
    // A day later than the first one, so that the two backups differ in their moment.
    order.moment = order.moment.addDays(1);
    const QString last = Backup(order);
    PutBack(older);

    // The log knows 49 invoices and the file put back has 47. The next one issued would be
    // 2601/000048 for the second time.
    ask.Expect("Faltam 2 documentos de clientes que já constavam dos dados");
    EXPECT_EQ(RunBackup(Order(), {ask}).exitCode, BackupExit::NotMade);
    EnterVanishedDocs();
    EXPECT_TRUE(HasSuspendedSeries());
    EXPECT_TRUE(WouldRepeatNumbers(1, "01"));
    EXPECT_THAT(ReadLossRecord().Findings().join(' ').toStdString(), HasSubstr("Fatura 2601/000048"));
    const TLossRecord entered = ReadLossRecord();
    // Called again on the same data, it must find its own entry and add no second one.
    EnterVanishedDocs();
    EXPECT_EQ(ReadLossRecord().pending, entered.pending) << "once";

    ask.Expect("Indique o motivo", "Ensaio");
    ASSERT_EQ(RunRestore(last, {acceptingLoss}).end, TRunEnd::Done);
    EXPECT_EQ(Docs(), 49);
    EXPECT_FALSE(WouldRepeatNumbers(1, "01"));
    EXPECT_TRUE(HasSuspendedSeries()) << "others may have been issued after that backup";
}

// The log keeps few records. One that it no longer has may as well have been another log's, and a file from before the
// first backup names none.
TEST_P(LocalProofTest, OnlyItsOwnLogCallsAFileOld)
{
    QByteArray older = DataNow();
    for (const bool named : {false, true}) {
        SCOPED_TRACE(named);
        PutBack(older);
        if (named) {
            // The data are read after the record is made, so this file names a record of the log,
            // unlike the one of the first pass.
            Record();
            older = DataNow();
        }
        for (const bool ofAnother : {true, false}) {
            SCOPED_TRACE(ofAnother);
            PutBack(older);
            // Another client name and other totals make the same numbers belong to other
            // documents, as in the data of another business.
            if (ofAnother)
                ExecSQL("UPDATE DOC_CAB_CLI SET CLIENTE_NOME = 'Tasca do Rio', VALOR_TOTAL1 = VALOR_TOTAL1 + 1");
            IssueUpTo(49);
            // Seven records are more than the log keeps, so the one that the older file may name
            // is no longer there. The documents themselves have to tell whether the file belongs
            // to this log.
            for (int i = 0; i < 7; ++i)
                Record();
            PutBack(older);
            EnterVanishedDocs();
            EXPECT_EQ(HasSuspendedSeries(), !ofAnother);
            EXPECT_EQ(ReadLossRecord().IsPending(), !ofAnother);
        }
    }
}

TEST_P(LocalProofTest, ALogThatBeganAnewKnowsAnOlderFileToo)
{
    for (int i = 0; i < 3; ++i)
        Record();
    const QByteArray older = DataNow();
    // The new log holds nothing of the three records above. It learns of the data at the next
    // Record(), when there are 49 invoices and the company has its new name.
    ASSERT_TRUE(QFile::remove(TBackupLog::Place().database));
    IssueUpTo(49);
    ExecSQL("UPDATE EMPRESA SET NOME = 'Drogaria Avenida, SA'");
    Record();
    EnterVanishedDocs();
    EXPECT_FALSE(HasSuspendedSeries());

    // This file has 47 invoices and the former name, and has to be recognised as older in spite of
    // both changes.
    PutBack(older);
    EnterVanishedDocs();
    EXPECT_TRUE(HasSuspendedSeries());
    EXPECT_FALSE(RowExists("SELECT 1 FROM APP_PROPS WHERE PROPNAME LIKE 'NumeroPerdido/%/0/%'"))
        << "the company is known by its former name too";
}

// Kept when all was set up, before the first sale.
TEST_P(ProofTest, AnOlderFileWithoutDocumentsIsKnownByItsCompany)
{
    const QByteArray sold = DataNow();
    // Makes the data look as they did before the first sale: no documents, no lines, and no memory
    // of the last numbers.
    ExecSQL("DELETE FROM DOC_CAB_CLI");
    ExecSQL("DELETE FROM DOC_DUMP_CLI");
    ExecSQL("UPDATE TIPOS_DOCUMENTO SET ULTIMOS = NULL");
    const QByteArray older = DataNow();
    PutBack(sold);
    Record();
    // The company's own file comes last, because the check after the loop needs the numbers it has
    // entered as lost.
    for (const bool ofAnother : {true, false}) {
        PutBack(older);
        if (ofAnother)
            ExecSQL("UPDATE EMPRESA SET NOME = 'Tasca do Rio' WHERE ID_EMPRESA = 1");
        EnterVanishedDocs();
        EXPECT_EQ(HasSuspendedSeries(), !ofAnother);
    }
    EXPECT_TRUE(WouldRepeatNumbers(1, "01"));
}

// A copy was tried out where the business then moved to.
TEST_P(LocalProofTest, DataThatWentOnApartFromTheLogAreNotOld)
{
    Record();
    const QByteArray own = DataNow();
    Issue(ClientType::ProForma, garage, {{hammer, 7}});
    Issue(ClientType::Invoice, garage, {{hammer, 7}});
    Record();

    PutBack(own);
    // Takes the number the log knows from the garage's invoice, but for another client and another
    // line. The data have gone their own way since the record, so nothing has vanished from them.
    Issue(ClientType::Invoice, bakery, {{hammer}});
    EnterVanishedDocs();
    EXPECT_FALSE(HasSuspendedSeries());
    EXPECT_FALSE(ReadLossRecord().IsPending());
}

// The data that knew which numbers were given up have gone, and all records but the last ones too.
TEST_P(LocalProofTest, AnOlderFileThatIsPutBackAgainGivesNoNumberTwiceEither)
{
    const int other = InsertRow("DOC_SERIES", {{"SRS_ID_EMPRESA", 1}, {"SRS_CODIGO", "70"}}, "SRS_ID");
    Record();
    const QByteArray older = DataNow();
    IssueUpTo(48);
    const QByteArray between = DataNow();
    IssueUpTo(49);
    // Invoice 49 becomes the first of series 70, so two series have numbers that the older file
    // does not know. 2601000049 is greater than 2147483647, the limit of a 32-bit int, hence the
    // LL.
    UpdateRow("DOC_CAB_CLI", {{"NUMERO", 2601000049LL}}, {{"DCC_SRS_ID", other}, {"NUMERO", 2670000001LL}});
    Record();
    PutBack(older);
    // Settling gives up series 01 and 70, and 02 as well, because the answer is that more
    // documents were issued in it. After that no series is suspended any more.
    ask.Expect("A base de dados é mais antiga", TScriptedAsk::Yes);
    ask.Expect("Inativar as séries 01, 70", TScriptedAsk::Yes);
    ask.Expect("criar uma série nova");
    ask.Expect("Foi emitido mais algum documento na série 02", TScriptedAsk::Yes);
    ask.Expect("Inativar a série 02", TScriptedAsk::Yes);
    ask.Expect("criar uma série nova");
    EXPECT_FALSE(SettleLoss(ask, [] { return false; }));
    EXPECT_FALSE(HasSuspendedSeries());
    // Pushes the records that knew the invoices out of the log. What was given up has to be known
    // without them.
    for (int i = 0; i < 7; ++i)
        Record();
    const QByteArray settled = DataNow();

    // The first file ends at invoice 47, so it lacks 2601/000048 and 2670/000001. The second
    // already has invoice 48 and lacks only the latter.
    for (const auto &[file, numbers] : {std::pair(older, "Fatura até 2601/000048, Fatura até 2670/000001"),
                                        std::pair(between, "Fatura até 2670/000001")}) {
        PutBack(file);
        const TDamageWatch damage;
        ask.Expect(QString("Não sabe que estes números já não podem ser usados: ") + numbers);
        EXPECT_EQ(RunBackup(Order(), {ask}).exitCode, BackupExit::NotMade);
        EXPECT_FALSE(damage.Seen()) << "there is nothing to repair";
        EnterVanishedDocs();
        EXPECT_TRUE(HasSuspendedSeries());
        for (const char *series : {"01", "02", "70"})
            EXPECT_TRUE(WouldRepeatNumbers(1, series)) << series;
    }
    // The data in which the loss was settled know of the numbers given up, so nothing is suspended
    // and the backup is made.
    PutBack(settled);
    EnterVanishedDocs();
    EXPECT_FALSE(HasSuspendedSeries());
    Backup(Order());
}

// The one that a restore has kept, by somebody who has thought better of it.
TEST_P(LocalProofTest, TheReplacedDatabaseMayBePutBack)
{
    const QString file = Backup(Order());
    IssueUpTo(49);
    InsertRow("DOC_CAB_FORN", {{"ID_EMPRESA", 1}, {"NUMERO", 2026000004}, {"CODIGO_TIPO", SupplierType::Invoice}});
    InsertRow("OBRAS", {{"ID_EMPRESA", 1}, {"NUMERO", 2026000002}, {"CODIGO_CLIENTE", bakery}});
    const QByteArray replaced = DataNow();
    ask.Expect("Indique o motivo", "Ensaio");
    ASSERT_EQ(RunRestore(file, {acceptingLoss}).end, TRunEnd::Done);
    // These data have what the restore lost: two invoices, a purchase and a work order. That loss
    // must not be held against them, and numbering goes on at 50.
    PutBack(replaced);
    EnterVanishedDocs();
    ASSERT_FALSE(ReadLossRecord().IsPending());
    IssueUpTo(50);
}

// The same coffee for the final consumer, perhaps, sold here and on trial.
TEST_P(LocalProofTest, TheSameInvoiceIssuedTwiceMakesNoDataOld)
{
    // The second pass starts with the invoice the first one left, so its numbers are one higher.
    // There the times are taken out of the log, and the result has to be the same without them.
    for (const bool recordTellsWhen : {true, false}) {
        SCOPED_TRACE(recordTellsWhen);
        SetDay({2026, 3, 2}, {11, 0});
        Record();
        const QByteArray own = DataNow();
        SetDay({2026, 3, 2}, {11, 10});
        Issue(ClientType::Invoice, bakery, {{hammer}});
        Issue(ClientType::Invoice, bakery, {{hammer}});
        Record();
        if (!recordTellsWhen)
            TBackupLog().Database().Execute("UPDATE LOG_HST_DET SET HSTD_REGISTERED = NULL");

        PutBack(own);
        SetDay({2026, 3, 2}, {11, 20});
        // The same client and article as in the two invoices recorded at 11:10, but issued at
        // 11:20. The log knows one invoice more than the data, and yet they are not an older state
        // of what it recorded.
        Issue(ClientType::Invoice, bakery, {{hammer}});
        EnterVanishedDocs();
        EXPECT_FALSE(ReadLossRecord().IsPending());
    }
}

TEST_P(LocalProofTest, ARenamedCompanyMissesOnlyWhatIsGone)
{
    ExecSQL(
        "INSERT INTO EMPRESA (ID_EMPRESA, NOME, MASK1, TXT_UNID_MOEDA1, TXT_DEC_MOEDA1, MASKPR, MASK2)"
        " SELECT 2, 'Filial', MASK1, TXT_UNID_MOEDA1, TXT_DEC_MOEDA1, MASKPR, MASK2 FROM EMPRESA WHERE ID_EMPRESA = 1");
    Record();
    // The record above was made under the former name. If the new name made it another company,
    // all its invoices would seem lost and not just the one deleted below.
    ExecSQL("UPDATE EMPRESA SET NOME = 'Drogaria Avenida, SA' WHERE ID_EMPRESA = 1");
    ExecSQL("DELETE FROM DOC_CAB_CLI WHERE NUMERO = 2601000047");
    ask.Expect("Documentos de clientes perdidos: 1");
    ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
    const std::string findings = ReadLossRecord().Findings().join('\n').toStdString();
    EXPECT_THAT(findings, HasSubstr("Falta: Fatura 2601/000047"));
    EXPECT_THAT(findings, testing::Not(HasSubstr("2601/000001")));
}

TEST_P(LocalProofTest, AnAnonymisedCopyAccusesNobody)
{
    TBackupOrder order = Order();
    order.anonymised = true;
    const QString file = Backup(order);
    TDatabase::Main().Disconnect();
    // Removes and restores by the engine's services and not by RunRestore(), as when a copy is set
    // up elsewhere. The log stays and still knows the documents as they were before they were made
    // anonymous.
    TFirebirdServices(login).Remove();
    TFirebirdServices(login).Restore(file);
    TDatabase::Main().Connect(login);
    ASSERT_EQ(EnsureInstallationKeys(), "");
    EnterVanishedDocs();
    EXPECT_FALSE(ReadLossRecord().IsPending());
    Issue(ClientType::Invoice, garage, {{hammer}});

    // Nobody hides behind the mark.
    UpdateRow("USERS", {{"CODIGO_UTILIZADOR", CurrentUserCode()}}, {{"LOGIN", "rui"}});
    // With a changed login and totals that no longer agree with the log, the same data now count
    // as a loss.
    ExecSQL("UPDATE DOC_CAB_CLI SET VALOR_TOTAL1 = 1");
    EnterVanishedDocs();
    EXPECT_TRUE(ReadLossRecord().IsPending());
}

// Their page has gone back to what it held many documents ago. No check of the engine's tells.
TEST_P(LocalProofTest, KeysThatADiskHasForgottenAreNotGivenAgain)
{
    // The next key drawn would be 4, although 47 invoices have drawn theirs already. Issuing two
    // more has to find free keys for heads and lines.
    for (const char *generator : {"GEN_DOC_CAB_CLI", "GEN_DOC_DUMP_CLI"})
        ExecSQL(QString("SET GENERATOR ") + generator + " TO 3");
    IssueUpTo(49);
    EXPECT_EQ(Docs(), 49);

    // Here the start itself refuses, and leads to the repair.
    InsertRow("DOC_CAB_FORN", {{"CODIGO_DOCUMENTO", 500}, {"ID_EMPRESA", 1}, {"CODIGO_TIPO", 1}, {"NUMERO", 1}});
    // True means that something is wrong: key 500 was given by hand, and the counter of that table
    // has not gone along with it. After the repair the same call returns false.
    ASSERT_TRUE(CheckDataIntegrity());
    ask.Expect("concluída sem erros");
    ASSERT_EQ(RunRepair({ask}), TRunEnd::Done);
    EXPECT_FALSE(CheckDataIntegrity());
}
