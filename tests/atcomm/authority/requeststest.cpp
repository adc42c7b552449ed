#include "atcomm/authority/atrequests.h"
#include "certification/text.h"
#include "documents/print/qrcode.h"
#include "tests/atcomm/authority/authoritytest.h"
#include "tests/taxfiles/official.h"

using testing::HasSubstr;
using testing::Not;

class ATRequestTest : public AuthorityTest
{
protected:
    // What each element of that name says, without the tags inside it.
    static std::string Said(int doc, const QString &element)
    {
        // An element that occurs several times gives one piece for each, parted by '|'. The
        // simplifying turns the gaps between inner values into single spaces, so that the layout
        // of the XML does not matter.
        return ATAnswerTexts(ATRequestOf(doc), element).join('|').simplified().toStdString();
    }
    void Edit(TSale &sale, int row, const std::function<void(TDocLine &)> &change)
    {
        // The change is made to a copy and enters the sale through PutSaleLine, whose answer has
        // to be "ok".
        TDocLine line = sale.doc.lines.rows.at(size_t(row));
        change(line);
        EXPECT_EQ(Outcome(PutSaleLine(sale, row, line, ask)), "ok");
    }
    int WithWithholding()
    {
        // The third line carries no withholding, so the request has to add up the withheld amounts
        // from the first two alone.
        TSale sale = Draft(ClientType::Invoice, garage, {{repair, 2, {}, 10}, {hammer, 1}, {bread, 5}});
        Edit(sale, 0, [](TDocLine &line) { line.withholding = 25, line.withholdingCode = "IRC"; });
        Edit(sale, 1, [](TDocLine &line) { line.withholding = 11.5, line.withholdingCode = "IRS"; });
        return Issue(sale);
    }
    int TakenFrom(TClientType type, int source)
    {
        TSale sale = Draft(type, garage, {});
        TakeLines(sale, source);
        for (TDocLine &line : sale.doc.lines.rows)
            line.reason = "Acerto";
        return Issue(sale);
    }
    int Spaniard() { return AddClient("Hierros del Sur", "B12345674", {{"ID_NACION", Country("ES")}}); }
    static int Country(const QString &code)
    {
        return ReadValue("SELECT ID_NACION FROM LIVRO_NACION WHERE NAC_ABREV = :PAIS", {{"PAIS", code}}).toInt();
    }
};

TEST_F(ATRequestTest, EveryKindPassesTheDescriptionWithItsOwnTotals)
{
    using namespace ClientType;
    // The name needs escaping in XML, and the third decimal of the price makes the totals depend
    // on rounding.
    const int book = AddArticle("LIVRO", "Livro <raro> & 'caro'", 12.345, Exempt);
    const int quote = Issue(Quote, garage, {{hammer, 3, {}, 7.5}, {wine, 1}});
    const int invoice = TakenFrom(Invoice, quote);
    // The order matters: the checks below pick invoices by position, and the journal is compared
    // in this order. Position 3 is the foreign client's and 4 has no client.
    std::vector<int> invoices{invoice, TakenFrom(CreditNote, invoice), WithWithholding(),
                              Issue(Invoice, Spaniard(), {{book, 3}, {bread, 7, 0.333, 12}}),
                              Issue(SimplifiedInvoice, 0, {{bread, 1}})};
    const std::vector<int> working{quote, Issue(ProForma, bakery, {{book, 1}}), Issue(Order, bakery, {{wine, 2}}),
                                   Issue(InternalIn, bakery, {{wine, 2}})};
    Settle({{invoices[2]}});  // of the ordinary regime: not communicated
    // Cancelled before it was ever sent, it still goes out, with status A in fourth place.
    CancelDoc(invoices[3]);
    // Switched after the first documents are issued, so that both settings occur in one run.
    SetCompany({{"IVA_INC", true}});
    invoices.push_back(Issue(Invoice, garage, {{hammer, 3, 0.99}, {bread, 11, 0.17, 3}, {wine, 1, 4.49}}));
    AdoptCashVAT();
    invoices.push_back(WithWithholding());
    const int receipt = Settle({{invoices.back(), 30}});

    // Seven invoices, four working documents and one receipt make twelve.
    EXPECT_EQ(Counts(Send(TSendLog::Documents)), (std::array{12, 12, 0})) << Errors();
    QStringList totals;
    for (const std::vector<int> &kind : {invoices, working, {receipt}}) {
        // The stored total is net of withholding while the journal holds the gross one, so the
        // withheld part is added back: 1.15 + 13.50 = 14.65 for the invoice at position 2.
        for (const int doc : kind)
            totals << FormatFloatDot(Stored(doc).totals.total.first + Stored(doc).totals.withholding.first, 2);
    }
    EXPECT_EQ(Journal(TATStandIn::GrossTotal), totals.join('|').toStdString());
    EXPECT_EQ(Journal(TATStandIn::Status), "N|N|N|A|N|N|N|N|N|N|N|N");
    EXPECT_EQ(at.Journal(TATStandIn::Connection), QStringList(12, "1"));

    // One summary for each rate: three hammers at 10.00 less 7.5 % give 27.75. The quote is named
    // with its own date, ahead of the invoice's date; in the credit note below, the invoice is
    // named after the date and D replaces C.
    EXPECT_EQ(Said(invoice, "LineSummary"),
              "5 2601/000001 2026-03-02 2026-03-02 C 5.00 IVA PT INT 13.00|"
              "5 2601/000001 2026-03-02 2026-03-02 C 27.75 IVA PT NOR 23.00");
    EXPECT_EQ(Said(invoice, "HashCharacters"), SignatureCharacters(Stored(invoice).issue.hash).toStdString());
    EXPECT_EQ(Said(invoices[1], "LineSummary"),
              "2026-03-02 1 2601/000001 D 5.00 IVA PT INT 13.00|"
              "2026-03-02 1 2601/000001 D 27.75 IVA PT NOR 23.00");
    // 11.5 % of one hammer at 10.00 is 1.15; 25 % of two repairs at 30.00 less 10 % is 13.50.
    EXPECT_EQ(Said(invoices[2], "WithholdingTax"), "IRS 1.15|IRC 13.50");
    // A foreign number gets its country as a prefix, which the national ones lack.
    EXPECT_EQ(Said(invoices[3], "CustomerTaxID") + ' ' + Said(invoices[3], "CustomerTaxIDCountry"), "ESB12345674 ES");
    EXPECT_EQ(Said(invoices[4], "CustomerTaxID"), FinalConsumerNIF);
    EXPECT_EQ(Said(invoices[6], "CashVATSchemeIndicator"), "1");
    EXPECT_EQ(Said(working[3], "WorkType") + Said(working[3], "DebitCreditIndicator"), "OUD");
    EXPECT_EQ(Said(receipt, "OriginatingON"), "1 2603/000001|1 2603/000001");
    EXPECT_EQ(Said(receipt, "WithholdingTax"),
              FormatFloatDot(Stored(receipt).totals.withholding.first, 2).toStdString());
}

TEST_F(ATRequestTest, AForeignerWithoutATaxNumberGetsNoneOfHisCountry)
{
    const int tourist = AddClient("Turista", FinalConsumerNIF, {{"ID_NACION", Country("ES")}});
    // The number of the final consumer stands for nobody, so the prefix ES that another Spanish
    // client gets must not appear.
    EXPECT_EQ(Said(Issue(ClientType::Invoice, tourist, {{bread}}), "CustomerTaxID"), FinalConsumerNIF);
}

TEST_F(ATRequestTest, EachLineIsCountedOnceWhateverItsExemptionColumnHolds)
{
    const int free = AddArticle("LIVRE", "Sem imposto", 1, NotTaxed);
    AdoptCashVAT();
    // The quantities 1, 2 and 4 at a price of 1 have a different sum for every choice of lines, so
    // 7.00 proves that none was missed or counted twice.
    const int invoice = Issue(ClientType::Invoice, garage, {{hammer, 1}, {repair, 1}, {free, 1}, {free, 2}, {free, 4}});
    const int receipt = Settle({{invoice}});
    const std::vector<TDocLine> lines = Stored(invoice).lines.rows;
    // One for each line in order. The taxed lines get nothing and M07, the untaxed ones null, an
    // empty text and an unknown code; the summaries must come out as if the column were not there.
    const TSqlValue codes[] = {{}, "M07", {}, "", "X1"};
    for (size_t i = 0; i < lines.size(); ++i)
        UpdateRow("DOC_DUMP_CLI", {{"CODIGO_DUMP", lines[i].code}}, {{"TXT_IVAISE_COD", codes[i]}});
    EXPECT_EQ(Said(invoice, "LineSummary"), "2026-03-02 C 40.00 IVA PT NOR 23.00|2026-03-02 C 7.00 NS PT NS 0.00 M99");
    EXPECT_THAT(Said(receipt, "LineSummary"), HasSubstr("7.00 NS PT NA 0.00"));

    // With every line at 23 % the receipt has a single summary, 40.00 + 7.00.
    ExecSQL("UPDATE DOC_DUMP_CLI SET IVA = 23 WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", receipt}});
    EXPECT_EQ(Said(receipt, "LineSummary"), "1 2603/000001 2026-03-02 C 47.00 IVA PT NOR 23.00");
}

TEST_F(ATRequestTest, OlderDocumentsSayWhatTheyLack)
{
    const int quote = Issue(ClientType::Quote, garage, {{hammer, 1}});
    const int invoice = TakenFrom(ClientType::Invoice, quote);
    // The invoice taken from this quote must then name it by what follows the "1-".
    Change(quote, {{"HASHCONTROL", "1-ABC/123"}});
    // A missing ATCUD and a hash too short for its characters both become "0", and without a time
    // of registration the status takes the issue date at midnight.
    Change(invoice, {{"ATCUD", ""}, {"DATA_REGISTO", {}}, {"HASH", "curto"}});
    ExecSQL("UPDATE DOC_DUMP_CLI SET QUANTIDADE = NULL WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", quote}});

    EXPECT_EQ(Said(invoice, "ATCUD") + Said(invoice, "HashCharacters"), "00");
    EXPECT_EQ(Said(invoice, "DocumentStatus"), "N 2026-03-02T00:00:00");
    EXPECT_EQ(Said(invoice, "OriginatingON"), "ABC/123");
    // A null quantity counts as nothing, yet the request keeps one summary, of 0.00 and untaxed.
    EXPECT_EQ(Said(quote, "LineSummary"), "2026-03-02 C 0.00 NS PT NS 0.00 M99");

    AdoptCashVAT();
    const int lost = Issue(ClientType::Invoice, garage, {{hammer, 1}});
    const int receipt = Settle({{lost}, {Issue(ClientType::Invoice, garage, {{repair, 1}})}});
    // The receipt stays but the first invoice it settles is gone; its reference is left out and
    // the second, 000002, remains.
    DeleteRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", lost}});
    EXPECT_EQ(Said(receipt, "OriginatingON"), "1 2603/000002");
}

TEST_F(ATRequestTest, GuidesPassTheDescriptionWithWhateverTheyHold)
{
    TSale full = DraftGuide(ClientType::DeliveryGuide);
    full.doc.vehicle = "AA-12-BB";
    // 201 characters, one more than fits: the final ">" is cut. The limit counts neither the two
    // bytes of each ç in UTF-8 nor the longer escaped forms of "<&".
    full.doc.lines.rows[0].description = QString(198, u'ç') + "<&>";
    const int delivery = Issue(full);
    const int bare = Guide();
    // The underscores are an empty input mask and count as no vehicle. The loading place lacks its
    // street and half of its postal code, which become "Desconhecido" and "1000-000".
    Change(bare, {{"VEICULO", "________"},
                  {"CLIENTE_NOME", " "},
                  {"MORADA_ENT", {}},
                  {"DCC_MORADA_FAT", ""},
                  {"DCC_MORADA_CAR", {}},
                  {"DCC_CPOSTAL_CAR", "1000"}});
    // The request then says a quantity of 1 at a price of 0.00.
    ExecSQL("UPDATE DOC_DUMP_CLI SET QUANTIDADE = 0 WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", bare}});
    // A guide bound for Spain is not communicated, hence two sent below and not three.
    Change(Guide(), {{"DCC_ID_NACION_ENT", Country("ES")}});

    EXPECT_EQ(Counts(Send(TSendLog::Transports)), (std::array{2, 2, 0})) << Errors();
    EXPECT_EQ(Journal(TATStandIn::Number), "7 2601/000001|8 2601/000001");
    EXPECT_EQ(Said(delivery, "ProductDescription"), (QString(198, u'ç') + "<&").toStdString());
    EXPECT_EQ(Said(delivery, "Quantity") + ' ' + Said(delivery, "VehicleID"), "2.5 AA-12-BB");
    EXPECT_EQ(Said(delivery, "MovementStartTime"), "2026-03-02T11:00:00");
    EXPECT_EQ(Said(bare, "AddressFrom"), "Desconhecido Coimbra 1000-000 PT");
    EXPECT_EQ(Said(bare, "Line"), "Desconhecido 1 Un 0.00");
    EXPECT_EQ(Said(bare, "CustomerName"), "Consumidor final");
    for (const char *absent : {"VehicleID", "AddressTo", "CustomerAddress"})
        EXPECT_THAT(ATRequestOf(bare).toStdString(), Not(HasSubstr(absent)));
}

TEST_F(ATRequestTest, AGuideNamesNoForeignNumberThatLooksLikeANationalOne)
{
    const int spaniard = AddClient("Hierros del Norte", "501964843", {{"ID_NACION", Country("ES")}});
    // The same digits pass for the national client, but for the Spaniard they would name somebody
    // else, so his guide says final consumer.
    for (const auto &[client, number] : {std::pair(bakery, "501964843"), {spaniard, FinalConsumerNIF}}) {
        TSale sale = DraftGuide();
        Carrega_Cliente(sale, client, ask);
        EXPECT_EQ(Said(Issue(sale), "CustomerTaxID"), number);
    }
}

TEST_F(ATRequestTest, TheStandInRefusesWhatTheDescriptionDoes)
{
    SKIP_WITHOUT_OFFICIAL("at-services");
    const QByteArray request = ATRequestOf(Invoices(1)[0]);
    TATSender sender(TSendLog::Documents, ObterCredenciaisAT());
    const auto answer = [&sender](const QByteArray &changed) {
        return sender.comunicar_doc_at(TATOperation::RegisterInvoice, changed, {}).code;
    };
    // Each replacement works on a copy, since replace changes the array in place. The untouched
    // request goes last and is still accepted, so the refused ones registered nothing.
    EXPECT_EQ(answer(QByteArray(request).replace(">FT<", ">XX<")), 33);
    EXPECT_EQ(answer(QByteArray(request).replace("Amount>10.00", "Amount>20.00")), -7);
    EXPECT_EQ(answer(request), 0);
}
