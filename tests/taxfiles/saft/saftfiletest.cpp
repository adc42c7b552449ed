/*
 * Issues, settles and cancels documents in a test database, exports them as SAF-T files and
 * compares the text with the official schemas, the QR codes, the VAT listing, the summary and the
 * signatures. TradeForAMonth and TradeRarely supply the shared documents, Written exports them in
 * one mode, and All and One pick elements out of the result. Documents and company settings have
 * to be in place before Written runs. Several tests expect counts that follow from what
 * TradeForAMonth issues, so a document added there changes them.
 */
#include "certification/keyvault.h"
#include "documents/print/printtexts.h"
#include "documents/print/qrcode.h"
#include "documents/reported.h"
#include "platform/files/outputfile.h"
#include "platform/text/text1252.h"
#include "receivables/cancel.h"
#include "taxfiles/saft/saftfile.h"
#include "taxfiles/saft/saftmasters.h"
#include "taxfiles/saft/saftsummary.h"
#include "taxfiles/transport/pendingguides.h"
#include "tests/receivables/receivables.h"
#include "tests/reports/readreport.h"
#include "tests/taxfiles/official.h"

using namespace ClientType;

// This one is given to the validator that is told to use XSD 1.1; xmllint knows only XSD 1.0 and
// gets the xsd10 variant.
static const char Schema[] = "saft/SAFTPT1.04_01.xsd";

// What stands in each element of that name.
static QStringList All(const QString &xml, const QString &element)
{
    QStringList contents;
    // The shortest match ends at the first closing tag, so an element nested in one of its own
    // name would be cut short. The opening tag must have no attributes, and its '>' keeps Invoice
    // from matching InvoiceNo. Entities stay escaped in what is returned.
    const QRegularExpression expression("<" + element + ">(.*?)</" + element + ">",
                                        QRegularExpression::DotMatchesEverythingOption);
    for (const QRegularExpressionMatch &match : expression.globalMatch(xml))
        contents << match.captured(1);
    return contents;
}

static QString One(const QString &xml, const QString &element)
{
    return All(xml, element).value(0);
}

class SaftTest : public ReceivablesTest
{
protected:
    QString Path(TSaftMode mode) const { return folder.filePath(QString::number(int(mode)) + ".xml"); }
    static TSaftExport March(TSaftMode mode) { return {mode, MonthPeriod(2026, 3), ServerNow()}; }

    // Writes over the earlier file of the same mode. Its failures are EXPECTs because an ASSERT
    // cannot stand in a function that returns a value. FromAnsi gives one character for each byte,
    // so the text's size can be compared with that of the file.
    QString Written(TSaftMode mode)
    {
        EXPECT_TRUE(WriteSaftFile(March(mode), Path(mode)));
        QFile file(Path(mode));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return FromAnsi(file.readAll());
    }

    // The quantities go by the position of the source's lines: {1} takes one piece of the first
    // line and nothing of the others, while an empty list takes the lines whole.
    int IssueFrom(TClientType type, int source, const std::vector<long double> &quantities = {})
    {
        TSale sale = Draft(type, Stored(source).client, {});
        TakeLines(sale, source, quantities);
        return Issue(sale);
    }

    int IssueGuide(TClientType type, int client)
    {
        TSale sale = Draft(type, client, {{hammer, 2}});
        sale.doc.loading = {"Rua da Sofia, 12", "Coimbra", "3000-389", 182};
        // An hour ahead of the server's clock, so that the transport has not begun when the guide
        // is issued.
        sale.doc.transportStart = ServerNow().addSecs(3600);
        return Issue(sale);
    }

    void TradeForAMonth()
    {
        const int spain = ReadValue("SELECT ID_NACION FROM LIVRO_NACION WHERE NAC_ABREV = 'ES'").toInt();
        // The name has characters that XML must escape and a dash that the file writes as &#8211;.
        // The postal code is not of the Portuguese form and must come out as it is.
        const int abroad = AddClient("Peña & Hijos – 5 € <S.L.>", "ESB12345678",
                                     {{"ID_NACION", spain},
                                      {"CLI_ID_NACION_SEDE", spain},
                                      {"CLI_ID_NACION_ENT", spain},
                                      {"CPOSTAL_ENT", "28001"}});
        const int lesson = AddArticle("AULA", "Explicação de francês", 15, Exempt);
        const int deposit = AddArticle("CAUCAO", "Caução", 5, NotTaxed);

        const int invoice =
            IssueFrom(Invoice, Issue(Order, bakery, {{hammer, 3, {}, 12.5}, {bread, 7}, {lesson}, {deposit}}));
        const int note = IssueFrom(CreditNote, invoice, {1});
        Issue(Invoice, abroad, {{wine, 6}});
        TSale fee = Draft(Invoice, garage, {{repair, 10}});
        TDocLine line = fee.doc.lines.rows[0];
        line.withholding = 25;
        line.withholdingCode = "IRS";
        EXPECT_EQ(Outcome(PutSaleLine(fee, 0, line, ask)), "ok");
        const int withheld = Issue(fee);
        // The file gives the buyer without a number the CustomerID -1, and both spellings of the
        // other number -2.
        for (const char *taxNumber : {"", "PT 502 011 475", "502011475"}) {
            TSale sale = Draft(SimplifiedInvoice, 0, {{bread}});
            sale.doc.taxNumber = taxNumber;
            Issue(sale);
        }
        for (const TClientType type : {Quote, ProForma, InternalOut, InternalIn})
            Issue(type, bakery, {{wine}});
        for (const TClientType type : {TransportGuide, DeliveryGuide, ConsignmentGuide})
            IssueGuide(type, bakery);
        IssueGuide(DeliveryGuide, abroad);
        EXPECT_EQ(Outcome(PostCancellation(Issue(Invoice, garage, {{hammer}}), TSentTransports::Cancelled, "Engano")),
                  "ok");
        // A part of both first, then what is left, so that one invoice and its credit note stand
        // in two settlements.
        Settle({{invoice, 5}, {note, 5}});
        Settle({{invoice}, {note}});
        // The cancelled receipt frees the invoice, which is then settled again.
        Cancel(Settle({{withheld, 100}}));
        Settle({{withheld}});

        // Comes last because the change of VAT regime touches whatever is issued after it; the
        // last minute of the month keeps the invoice and its part payment in March.
        SetDay({2026, 3, 31}, {23, 59});
        AdoptCashVAT();
        Settle({{Issue(Invoice, garage, {{hammer}, {lesson}, {deposit}}), 20}});
    }

    // What few businesses do, or few days see.
    void TradeRarely()
    {
        const int ulster = ReadValue("SELECT ID_NACION FROM LIVRO_NACION WHERE NAC_ABREV = 'XI'").toInt();
        Issue(Invoice,
              AddClient("Belfast Tools", "XI123456782", {{"ID_NACION", ulster}, {"CLI_ID_NACION_SEDE", ulster}}),
              {{hammer}});
        IssueFrom(DebitNote, Issue(Invoice, garage, {{repair, 2}, {bread, -1}}), {1});
        IssueFrom(ReturnNote, IssueGuide(DeliveryGuide, bakery));
        // A line below zero in a guide that is still worth 100 - 9 = 91.
        TSale exchange = Draft(DeliveryGuide, bakery, {{wine, 1, 100}, {wine, -9, 1}});
        exchange.doc.loading = {"Rua da Sofia, 12", "Coimbra", "3000-389", 182};
        exchange.doc.transportStart = ServerNow().addSecs(3600);
        Issue(exchange);

        const int copies = AddSeries("80", SeriesKind::Copy), manual = AddSeries("81", SeriesKind::ManualCopy);
        Register(copies, Invoice);
        Register(manual, Invoice);
        // The last two arguments are the series and number of the document copied: "LIVRO 2" and
        // "N. 57" must come out as LIVRO2/57, and "2601000007" without a series as 2601/000007.
        const auto copy = [this](int series, const QString &ofSeries, const QString &number) {
            TSale sale = Draft(Invoice, bakery, {{bread}}, {.recoveryDate = {2026, 3, 1}});
            sale.series = {sale.series.offered, series, ofSeries, number};
            return Issue(sale);
        };
        Settle({{copy(manual, "LIVRO 2", "N. 57")}});
        copy(copies, "", "2601000007");
        // A stored reference without the "D 1" part; the file must still say 1-FTD 1 2601/000008.
        UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", copy(copies, "", "2601000008")}},
                  {{"HASHCONTROL", "1-FT 2601/000008"}});

        SetCompany({{"IVA_INC", true}});
        AddEcoTax(hammer, "ER", "E1", 0.37);
        // Amounts that do not end at the cent: 3 × 9.99 less 7.5 percent is 27.72225, and 0.333 ×
        // 1.99 is 0.66267.
        Issue(Invoice, garage, {{hammer, 3, 9.99, 7.5}, {bread, 0.333, 1.99}, {repair, 1000, 0.07}});
    }

    void ExpectAccepted()
    {
        QStringList arguments{"--version", "1.1", "--schema", OfficialFile(Schema)};
        // Each mode is written before it is judged. xmllint sees the files one by one, the other
        // validator all three in one run after the loop.
        for (const TSaftMode mode : {TSaftMode::Full, TSaftMode::Monthly, TSaftMode::Transport}) {
            Written(mode);
            EXPECT_EQ(Complaints("xmllint",
                                 {"--noout", "--schema", OfficialFile("saft/SAFTPT1.04_01-xsd10.xsd"), Path(mode)}),
                      "");
            arguments << Path(mode);
        }
        EXPECT_EQ(Complaints("xmlschema-validate", arguments), "");
    }

    QTemporaryDir folder;
};

TEST_F(SaftTest, AllThreeFilesPassTheOfficialSchema)
{
    SKIP_WITHOUT_OFFICIAL(Schema);
    const int lost = Issue(Invoice, garage, {{hammer}});
    // The receipt also pays a second invoice, so one good line remains when the header of the lost
    // one is deleted below.
    Settle({{lost}, {Issue(Invoice, garage, {{bread}})}});
    TradeForAMonth();
    // A name of 64 characters and a number with a dot, which the export has to bring into a form
    // that the schema takes.
    SetCompany({{"CONSERVATORIA", "Conservatória do Registo Comercial de Vila Real de Santo António"},
                {"N_REGISTO", "12.345"}});
    // Whatever a document names may have been deleted since.
    DeleteRow("ARTIGOS", {{"ID_ARTIGO", wine}});
    DeleteRow("CLIENTES", {{"CODIGO_CLIENTE", bakery}});
    // Or have gone with a repair.
    DeleteRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", lost}});
    ExpectAccepted();
    EXPECT_EQ(LoadClient(bakery).value().name, "Padaria Central");
}

TEST_F(SaftTest, RareDocumentsPassTheOfficialSchemaToo)
{
    SKIP_WITHOUT_OFFICIAL(Schema);
    TradeRarely();
    const int ofNothing = Settle({{Issue(Invoice, garage, {{hammer}})}});
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", ofNothing}}, {{"VALOR_TOTAL1", 0}, {"VALOR_LIQUIDADO1", 0}});
    ExecSQL("UPDATE DOC_DUMP_CLI SET SUB_TOTAL1 = 0 WHERE CODIGO_DOCUMENTO = :RECIBO", {{"RECIBO", ofNothing}});
    ExpectAccepted();
    const QString xml = Written(TSaftMode::Full);
    // Other documents have just the key's number here; the dash picks out the copies.
    EXPECT_EQ(All(xml, "HashControl").filter("-"),
              (QStringList{"1-FTD 1 2601/000007", "1-FTD 1 2601/000008", "1-FTM LIVRO2/57"}));
    EXPECT_EQ(All(xml, "SourceBilling").count("M"), 3);
}

TEST_F(SaftTest, TotalsEqualThoseOfTheQRCodes)
{
    TradeRarely();
    // TradeRarely leaves prices with VAT included; this puts the setting back for the documents
    // that follow.
    SetCompany({{"IVA_INC", false}});
    TradeForAMonth();
    const QString xml = Written(TSaftMode::Full);
    const QStringList docs = All(xml, "Invoice") + All(xml, "StockMovement") + All(xml, "WorkDocument");
    // Receipts and compensations stand under Payments, which docs does not hold.
    ForEachClientDocHeader(
        "D.CODIGO_TIPO NOT IN " + SQLList({Receipt, Compensation}), {}, [&](const TClientDoc &header) {
            const TClientDoc doc = LoadClientDoc(header.code).value();
            // Its own number is the only one that the ATCUD follows.
            const QString written =
                docs.filter(QRegularExpression('>' + DocIdText(doc) + "</\\w+>\\s*<ATCUD>")).value(0);
            const QString code = BuildQRCodeContentAT(doc, false);
            // The asterisks on both sides make the amounts match whole, so 1.00 is not found in
            // 11.00. A document missing from the file gives empty amounts, which fail as well.
            const QString totals = "*N:" + One(written, "TaxPayable") + "*O:" + One(written, "GrossTotal") + '*';
            EXPECT_TRUE(code.contains(totals)) << qPrintable(code) << " lacks " << qPrintable(totals);
        });
}

TEST_F(SaftTest, TheSummaryCountsTheGuidesOfTheFile)
{
    TradeForAMonth();
    const QString xml = Written(TSaftMode::Full);
    EXPECT_EQ(All(xml, "StockMovement").size(), 4);
    EXPECT_EQ(One(xml, "NumberOfMovementLines"), "4");
    // Only the part after the heading is compared. Of the four guides, each of one line, the one
    // for the Spanish client is not in Portugal.
    const QString summary = SaftSummary(MonthPeriod(2026, 3)).section("Transporte:", 1).simplified();
    EXPECT_EQ(summary.toStdString(),
              "• Nº documentos: 4 (0 anulados) • Nº linh. doc.: 4 (0 anuladas) • Doc. em Portugal: 3 (0 anulados)");
}

TEST_F(SaftTest, InvoicesAddUpToTheVATListing)
{
    // Half cents, and goods and services of one rate whose VAT rounds otherwise together than apart.
    for (const bool withVAT : {true, false}) {
        SetCompany({{"IVA_INC", withVAT}});
        for (const long double price : {0.02L, 0.5L, 1.07L, 1234.5L, 4321.5L}) {
            Issue(Invoice, garage, {{hammer, 1, price}});
            // Half a bottle at 1.07 is 0.535, for one.
            Issue(Invoice, garage, {{hammer, 3, price, 12.5}, {repair, 1, price}, {wine, 0.5, price}});
        }
    }
    TradeForAMonth();
    double net = 0;
    double vat = 0;
    for (const QString &invoice : All(Written(TSaftMode::Monthly), "Invoice")) {
        // A cancelled invoice counts for nothing and a credit note is taken off, as the file
        // itself gives its amounts without a sign.
        const int sign = One(invoice, "InvoiceStatus") == "A" ? 0 : One(invoice, "InvoiceType") == "NC" ? -1 : 1;
        net += sign * One(invoice, "NetTotal").toDouble();
        vat += sign * One(invoice, "TaxPayable").toDouble();
    }
    const TReadReport listing("IvadeVendas1", MonthPeriod(2026, 3));
    EXPECT_NEAR(listing.Total("T1") + listing.Total("T1CX"), net, 0.001);
    EXPECT_NEAR(listing.Total("VALOR") + listing.Total("VALORCX"), vat, 0.001);
}

TEST_F(SaftTest, WritesALineAsItWasPricedAndNamesOnlyDocumentsAsItsOrigin)
{
    const int quote = Issue(Quote, bakery, {{hammer, 3, {}, 14.5}});
    const int order = IssueFrom(Order, quote);
    // The quote is the first working document and the order the second. Its line is 10 less 14.5
    // percent, so 8.55 each and 25.65 for three; the discount is 30 - 25.65 = 4.35.
    const QString line = One(All(Written(TSaftMode::Full), "WorkDocument").value(1), "Line");
    for (const auto &[element, value] : {std::pair("OriginatingON", "5 2601/000001"),
                                         {"Quantity", "3"},
                                         {"UnitPrice", "8.55"},
                                         {"CreditAmount", "25.650000"},
                                         {"TaxCode", "NOR"},
                                         {"SettlementAmount", "4.350000"}})
        EXPECT_EQ(One(line, element), value);

    // As taken from the work sheet that has the quote's code.
    ExecSQL("UPDATE DOC_DUMP_CLI SET DOC_ASS = -DOC_REF WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", order}});
    // A negative code must not be looked up as if it were the quote's.
    EXPECT_FALSE(Written(TSaftMode::Full).contains("<OrderReferences>"));
}

TEST_F(SaftTest, CanBeStoppedAmongItsMasterData)
{
    // Returning false stops the export: it goes on while the total reported is 100 and stops at
    // the first other one. No unfinished file may stay behind.
    EXPECT_FALSE(
        WriteSaftFile(March(TSaftMode::Full), Path(TSaftMode::Full), [](int total, int) { return total == 100; }));
    EXPECT_TRUE(QDir(folder.path()).isEmpty());
}

TEST_F(SaftTest, TotalsEqualTheLinesAndSignaturesVerifyFromTheFile)
{
    TradeForAMonth();
    const QString xml = Written(TSaftMode::Full);
    const auto sum = [](const QString &in, const QString &element) {
        double total = 0;
        for (const QString &amount : All(in, element))
            total += amount.toDouble();
        return total;
    };
    for (const auto &[section, element] :
         {std::pair("SalesInvoices", "Invoice"), {"WorkingDocuments", "WorkDocument"}, {"Payments", "Payment"}}) {
        SCOPED_TRACE(section);
        const QString head = One(xml, section);
        QStringList docs = All(head, element);
        EXPECT_EQ(One(head, "NumberOfEntries").toInt(), docs.size());
        // Lines have more decimals than NetTotal, hence the margin of about a cent. A credit note
        // has its lines on the debit side, so only the size of the difference counts.
        for (const QString &doc : docs)
            EXPECT_NEAR(std::fabs(sum(doc, "CreditAmount") - sum(doc, "DebitAmount")), One(doc, "NetTotal").toDouble(),
                        0.011)
                << qPrintable(doc);
        // Cancelled documents count in NumberOfEntries, checked above, but not in the section's
        // totals, so they go only now.
        docs.removeIf([](const QString &doc) { return doc.contains("Status>A<"); });
        EXPECT_NEAR(One(head, "TotalDebit").toDouble(), sum(docs.join(' '), "DebitAmount"), 0.005);
        EXPECT_NEAR(One(head, "TotalCredit").toDouble(), sum(docs.join(' '), "CreditAmount"), 0.005);
    }
    // Four guides of two hammers each.
    EXPECT_EQ(One(xml, "TotalQuantityIssued"), "8.000000");
    // Skips the five invoices and the credit note, which come before the three simplified
    // invoices.
    EXPECT_EQ(All(One(xml, "SalesInvoices"), "CustomerID").mid(6), (QStringList{"-1", "-2", "-2"}))
        << "one buyer, however his number was typed";
    EXPECT_TRUE(One(xml, "MovementOfGoods").contains("<PostalCode>28001<"));
    EXPECT_TRUE(xml.contains("Peña &amp; Hijos &#8211; 5 € &lt;S.L.&gt;"));

    // Commits before returning the path, since openssl reads the file by name. Each document
    // overwrites the files of the one before.
    const auto save = [this](const char *name, const QByteArray &bytes) {
        TOutputFile file(folder.filePath(name));
        file.write(bytes);
        file.Commit();
        return file.fileName();
    };
    QHash<QString, QString> lastOfSeries;
    for (const auto &[element, number, date] : {std::tuple("Invoice", "InvoiceNo", "InvoiceDate"),
                                                {"StockMovement", "DocumentNumber", "MovementDate"},
                                                {"WorkDocument", "DocumentNumber", "WorkDate"}}) {
        for (const QString &doc : All(xml, element)) {
            // The key is the number up to the slash, such as "5 2601". A series' first document
            // finds an empty string here. Documents of a series must stand in the file in the
            // order of signing.
            QString &previous = lastOfSeries[One(doc, number).section('/', 0, 0)];
            // The signed text is these five joined by semicolons, ending in the hash of the
            // document before. It has to be gathered before the next statement puts this
            // document's own hash in previous.
            const QStringList text{One(doc, date), One(doc, "SystemEntryDate"), One(doc, number),
                                   One(doc, "GrossTotal"), previous};
            previous = One(doc, "Hash");
            EXPECT_EQ(
                Complaints("openssl",
                           {"dgst", "-sha1", "-verify", save("key", PublicSigningKey(One(doc, "HashControl").toInt())),
                            "-signature", save("signature", QByteArray::fromBase64(previous.toLatin1())),
                            save("text", text.join(';').toLatin1())}),
                "");
        }
    }
    EXPECT_EQ(lastOfSeries.size(), 12);
}

TEST_F(SaftTest, IsOfOneMomentAndReplacesNothingWhenStopped)
{
    Issue(Invoice, bakery, {{hammer}});
    Issue(Invoice, bakery, {{hammer}});
    const QString before = Written(TSaftMode::Monthly);
    EXPECT_FALSE(WriteSaftFile(March(TSaftMode::Full), Path(TSaftMode::Monthly), [](int, int) { return false; }));
    EXPECT_EQ(QFileInfo(Path(TSaftMode::Monthly)).size(), before.size());
    // The earlier file alone: the stopped export left no partial one beside it.
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files).size(), 1);

    TDatabase till;
    till.Connect(database.Login());
    // A second connection deletes all the lines while the export runs. An unchanged size shows
    // that the export reads the data as they were when it began.
    EXPECT_TRUE(WriteSaftFile(March(TSaftMode::Monthly), Path(TSaftMode::Monthly), [&till](int, int) {
        till.Execute("DELETE FROM DOC_DUMP_CLI");
        return true;
    }));
    EXPECT_EQ(QFileInfo(Path(TSaftMode::Monthly)).size(), before.size());
    EXPECT_THROW(WriteSaftFile(March(TSaftMode::Full), folder.filePath("none/a.xml")), EOutputError);
}

TEST_F(SaftTest, LogsGuidesOnlyOnceTheirFileExists)
{
    const int stale = IssueGuide(TransportGuide, bakery);
    SetDay({2026, 6, 3});
    const int guide = IssueGuide(TransportGuide, bakery);
    EXPECT_EQ(Outcome(PostCancellation(IssueGuide(DeliveryGuide, bakery), TSentTransports::Cancelled, "Engano")), "ok");
    EncerrarTransportesAntigos(TGuideRoute::File, ServerNow());
    // The guide of March is never sent, and no longer holds back the start of the pending period.
    EXPECT_EQ(Stored(stale).sendState, 0);
    EXPECT_EQ(PendingGuidesPeriod().value().from, QDate(2026, 6, 3));
    InsertRow("LOG_ENV", {{"ID_EMPRESA", 1}, {"LEV_TYPE_ID", 1}});

    EXPECT_FALSE(WriteSaftFile(March(TSaftMode::Transport), Path(TSaftMode::Transport),
                               [](int total, int) { return total < 100; }));
    // A stopped export must not mark its guides as sent.
    EXPECT_FALSE(RowExists("SELECT 1 FROM DOC_CAB_CLI WHERE LOG_ENV_DIR IS NOT NULL"));
    Written(TSaftMode::Transport);
    // Written twice: the guide has to be in the second file too, although the first has already
    // logged it.
    const QString xml = Written(TSaftMode::Transport);
    // The guide of June is there although March was asked for; the old and the cancelled ones are
    // not.
    EXPECT_EQ(All(xml, "DocumentNumber"), QStringList{"7 2601/000002"});
    // A hash of "0" followed by a total of "0.00".
    EXPECT_EQ(One(xml, "Hash") + One(xml, "GrossTotal"), "00.00");
    EXPECT_EQ(ReadValue("SELECT LIST(LEV_TYPE_ID) FROM LOG_ENV").toString(), "1,2")
        << "the direct sending's row and the last file's";
    EXPECT_EQ(ReadValue("SELECT CODIGO_DOCUMENTO FROM DOC_CAB_CLI JOIN LOG_ENV ON LEV_ID = LOG_ENV_DIR"), guide);
}

TEST_F(SaftTest, WarnsOfWhatOlderDataHold)
{
    const int invoice = Issue(Invoice, bakery, {{hammer}});
    const int receipt = Settle({{invoice}});
    EXPECT_EQ(SaftWarnings(March(TSaftMode::Full)), "");
    ExecSQL("DELETE FROM DOC_DUMP_CLI");
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", invoice}}, {{"CODIGO_TIPO", InvoiceReceipt}});
    const QString warnings = SaftWarnings(March(TSaftMode::Full));
    EXPECT_TRUE(warnings.contains("Fatura/recibo") && warnings.contains("13 2601/000001")) << receipt;

    const QString xml = Written(TSaftMode::Monthly);
    EXPECT_EQ(One(xml, "InvoiceType"), "FR");
    // An invoice without lines still gets one, with this text as its description.
    EXPECT_EQ(One(One(xml, "Line"), "Description"), "Sem linhas com relevância fiscal");
    EXPECT_FALSE(xml.contains("<Payments>"));
}

TEST(SaftPostalCode, TakesTheDigits)
{
    // Up to seven digits count, wherever they stand: "P-2745 005 12" gives 2745-005 and loses the
    // 12. Missing digits become zeros.
    for (const auto &[typed, written] : {std::pair("4400-123 Porto", "4400-123"),
                                         {"2745", "2745-000"},
                                         {"ABC", "0000-000"},
                                         {"P-2745 005 12", "2745-005"}})
        EXPECT_EQ(SaftPostalCode(typed), written);
}
