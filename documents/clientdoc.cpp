/*
 * Turns documents into table rows and back. Short functions pair column names with members; a
 * TColumnReader passed to them fills the members, a TColumnWriter gathers their values, so loading
 * and storing share one list. Loading takes the header first, then the lines, then the serial
 * numbers, which are matched by line code. Posting runs the other way: StampClientDoc fills in
 * number and signature, InsertClientDoc stores the header and so learns the document's code, and
 * the lines follow under that code. The tables member decides throughout which twin table is used
 * and which columns exist there.
 */
#include "documents/clientdoc.h"

#include "certification/docstamp.h"
#include "documents/columns.h"
#include "documents/linefamilies.h"
#include "frame/start/session.h"
#include "frame/start/version.h"
#include "platform/text/moment.h"

#include <QSysInfo>

// The suffix serves header, line and serial number tables and the generator of line codes alike:
// DOC_DUMP_CLI becomes DOC_DUMP_CLI_AV for subscriptions.
QString TableSuffix(TDocTables tables)
{
    return tables == TDocTables::Subscriptions ? "_AV" : tables == TDocTables::PendingBills ? "_TMP" : "";
}

TMoney TClientDoc::ExemptDiscounts() const
{
    return exemptDiscounts[0].amount + exemptDiscounts[1].amount + exemptDiscounts[2].amount;
}

// doc is deduced as const when a writer visits and as mutable when a reader does, so one body
// serves both directions. A column added here is loaded and stored at once, and must exist in each
// table that the function is used for.
static void IssueColumns(auto &doc, auto &column)
{
    column("ID_EMPRESA", doc.company);
    column("CODIGO_TIPO", doc.type);
    column("DCC_SRS_ID", doc.series);
    column("CODIGO_SUBTIPO", doc.seriesKind);
    column("DATA_EMISSAO", doc.issueDate);
    column("NUMERO", doc.issue.number);
    column("DATA_REGISTO", doc.issue.registered);
    column("DCC_DATA_HORA_EMIS", doc.issue.moment);
    column("CODIGO_UTILIZADOR", doc.issue.user);
    column("DCC_TERM", doc.issue.workstation);
    column("DCC_APP_VER", doc.issue.programVersion);
    column("DCC_SRSV_ID", doc.issue.registration);
    column("ATCUD", doc.issue.atcud);
    column("HASH", doc.issue.hash);
    column("HASHCONTROL", doc.issue.hashControl);
}

static void PartyColumns(auto &doc, auto &column)
{
    column("CODIGO_CLIENTE", doc.client);
    column("CLIENTE_NOME", doc.name);
    column("CLIENTE_NIF", doc.taxNumber);
    // The reader skips a column that its row lacks, but the writer names whatever it is handed, so
    // a column of one table only needs this condition. Elsewhere taxCountry loads as 0.
    if (doc.tables == TDocTables::Issued)
        column("ID_NACION_NIF", doc.taxCountry);
    column("DCC_MORADA_FAT", doc.billing.street);
    column("DCC_LOCAL_FAT", doc.billing.town);
    column("DCC_CPOSTAL_FAT", doc.billing.postalCode);
    column("DCC_ID_NACION_FAT", doc.billing.country);
    column("MORADA_ENT", doc.delivery.street);
    column("LOCAL_ENT", doc.delivery.town);
    column("CPOSTAL_ENT", doc.delivery.postalCode);
    column("DCC_ID_NACION_ENT", doc.delivery.country);
    column("DCC_MORADA_CAR", doc.loading.street);
    column("DCC_LOCAL_CAR", doc.loading.town);
    column("DCC_CPOSTAL_CAR", doc.loading.postalCode);
    column("DCC_ID_NACION_CAR", doc.loading.country);
}

static void TermsColumns(auto &doc, auto &column)
{
    column("DATA_VENCIMENTO", doc.dueDate);
    column("PRJ_ID", doc.project);
    column("CODIGO_VENDEDOR", doc.salesman);
    column("CODIGO_COND_PAG", doc.paymentTerm);
    column("CODIGO_MODO_PAG", doc.paymentMode);
    column("CODIGO_MODO_EXP", doc.shippingMode);
    column("CHEQUEBANCO", doc.cheque.bank);
    column("CHEQUENUMERO", doc.cheque.number);
    column("CHEQUEDATA", doc.cheque.date);
    column("VOSSAREF", doc.clientReference);
    column("OBSERV", doc.notes);
    column("VEICULO", doc.vehicle);
    column("DATAHORA", doc.transportStart);
    column("DCC_ATDOCCODEID", doc.transportCode);
}

static void AmountColumns(auto &doc, auto &column)
{
    // The rate lies with the pricing of the lines, so reading the header replaces the company's
    // present rate by the document's own.
    column("TAXA_DIA", doc.lines.pricing.exchangeRate);
    column("VALOR_ILIQUIDO", doc.totals.gross);
    column("VALOR_DESCONTO", doc.totals.discount);
    column("VALOR_IVA", doc.totals.vat);
    column("RET", doc.totals.withholding);
    column("VALOR_ACERTO", doc.totals.adjustment);
    column("VALOR_TOTAL", doc.totals.total);
    for (size_t i = 0; i < doc.exemptDiscounts.size(); ++i) {
        // Columns count from 1, and the amount gets its currency digit after the M: index 0 gives
        // PERC_DESC_ISENTO1, VALOR_DESC_ISENTO1M1 and VALOR_DESC_ISENTO1M2.
        const QString number = QString::number(i + 1);
        column("PERC_DESC_ISENTO" + number, doc.exemptDiscounts[i].percent);
        column("VALOR_DESC_ISENTO" + number + 'M', doc.exemptDiscounts[i].amount);
    }
    column("NUM_CONTAS", doc.splitParts);
    column("VALOR_DIVISAO", doc.splitPartValue);
    column("CODIGO_MESA", doc.table);
    column("VALOR_TROCO", doc.change);
}

// What happens to a document after it is issued.
static void LifeColumns(auto &doc, auto &column)
{
    column("CODIGO_ESTADO", doc.state);
    column("VALOR_LIQUIDADO", doc.settled);
    column("DCC_IMPORTED", doc.importState);
    column("EST_ENV_DIR", doc.sendState);
    column("LOG_ENV_DIR", doc.sendLog);
    column("DOC_ASS", doc.associated);
    column("DCC_PRINTED", doc.printed);
    column("DCC_PSEUDON", doc.pseudonymised);
    column("DCC_USER_ANUL", doc.cancelled.user);
    column("DCC_DATA_ANUL", doc.cancelled.moment);
    column("DCC_ANUL_REASON", doc.cancelReason);
    // Subscriptions name the columns of the last edit differently, and have two dates that the
    // other tables must not be asked to store.
    const bool subscription = doc.tables == TDocTables::Subscriptions;
    column(subscription ? "DCCAV_EDIT_USER_ID" : "DCC_EDIT_USER_ID", doc.edited.user);
    column(subscription ? "DCCAV_EDIT_DATE" : "DCC_EDIT_DATE", doc.edited.moment);
    if (subscription) {
        column("DCCAV_NEW_DATE", doc.subscriptionCreated);
        column("DATA_FIM", doc.subscriptionEnd);
    }
}

static void HeaderColumns(auto &doc, auto &column)
{
    IssueColumns(doc, column);
    PartyColumns(doc, column);
    TermsColumns(doc, column);
    AmountColumns(doc, column);
    LifeColumns(doc, column);
}

// Kept apart from HeaderColumns because the place differs: issued documents have these texts in
// DOC_CAB_CLI_EXTRA, pending bills in the header row itself.
static void EInvoiceColumns(auto &texts, auto &column)
{
    column("NUM_COMPROMISSO", texts.commitment);
    column("NUM_ACORDO_QUADRO", texts.frameworkAgreement);
    column("NUM_CONTRATO", texts.contract);
    column("NUM_PEDIDO_COMPRA", texts.purchaseOrder);
    column("CODIGO_COMPRADOR", texts.buyerCode);
    column("DATA_DESCARGA", texts.unloadingDate);
}

// Null on a line of text, except the quantity of a title.
static void LineAmountColumns(auto &line, auto &column)
{
    column("QUANTIDADE", line.quantity);
    column("PRECO", line.price);
    column("SUB_TOTAL", line.subTotal);
    column("DESCONTO", line.discounts[0]);
    column("DESCONTO2", line.discounts[1]);
    column("DESCONTO3", line.discounts[2]);
    column("IVA", line.vat.rate);
    column("RET", line.withholding);
    column("RET_TAX_CODE", line.withholdingCode);
}

// The early return leaves the columns below it out of subscription lines, so what those members
// hold is not stored there.
static void LineColumns(auto &line, TDocTables tables, auto &column)
{
    column("ID_ARTIGO", line.article);
    column("CODIGO_LOTE", line.batch);
    column("REFERENCIA", line.reference);
    column("DESCRICAO", line.description);
    column("DESC_ABV", line.shortDescription);
    column("UNIDADE", line.unit);
    column("TXT_IVAISE", line.vat.exemption);
    column("TXT_IVAISE_COD", line.vat.exemptionCode);
    column("IVA_REGION", line.vat.region);
    column("ULTIMO_PRECO_CUSTO", line.cost);
    column("MOVIMENTA_STOCK", line.movesStock);
    column("DOC_ASS", line.source.associated);
    column("DOC_REF", line.source.doc);
    if (tables == TDocTables::Subscriptions)
        return;
    column("DOC_REF_DUMP", line.source.line);
    // One column with two meanings: in a pending bill what the source still had open, elsewhere
    // what later documents have taken. Both branches are lvalues of the same type, so the reader
    // can assign through the conditional.
    column("QUANT_IMPORT", tables == TDocTables::PendingBills ? line.source.open : line.imported);
    column("DDC_EMIS_REASON", line.reason);
    column("CODIGO_DOC_ASSOC", line.collectedBy);
    if (tables == TDocTables::Issued)
        column("QUANT_MO_EXTRA", line.source.over);
}

// Ends in WHERE, so the caller must append a condition, with the header known as D. The LEFT JOIN
// keeps issued documents that have no row of extra texts; those texts then load empty.
static QString HeaderSelect(TDocTables tables)
{
    if (tables != TDocTables::Issued)
        return "SELECT D.* FROM DOC_CAB_CLI" + TableSuffix(tables) + " D WHERE ";
    return "SELECT D.*, X.NUM_COMPROMISSO, X.NUM_ACORDO_QUADRO, X.NUM_CONTRATO, X.NUM_PEDIDO_COMPRA, X.CODIGO_COMPRADOR,"
           " X.DATA_DESCARGA FROM DOC_CAB_CLI D"
           " LEFT JOIN DOC_CAB_CLI_EXTRA X ON X.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO WHERE ";
}

static TClientDoc ReadHeader(const TRow &row, TDocTables tables)
{
    TClientDoc doc{.tables = tables, .code = row.Int("CODIGO_DOCUMENTO")};
    // Must come before HeaderColumns, which puts the document's own exchange rate over the
    // company's. The decimals stay those of the company.
    doc.lines.pricing = CompanyPricing();
    // Stored lines are without VAT even where the company's prices include it. Left true,
    // WithoutVAT would divide the VAT out a second time.
    doc.lines.pricing.includesVAT = false;
    const TColumnReader reader(row);
    HeaderColumns(doc, reader);
    EInvoiceColumns(doc.eInvoice, reader);
    // Older data and entries of the account have none.
    if (doc.lines.pricing.exchangeRate == 0)
        doc.lines.pricing.exchangeRate = 1;
    return doc;
}

static void ReadLines(TClientDoc &doc)
{
    ForEachRow(
        "SELECT * FROM DOC_DUMP_CLI" + TableSuffix(doc.tables) + " WHERE CODIGO_DOCUMENTO = :DOC ORDER BY CODIGO_DUMP",
        {{"DOC", doc.code}}, [&doc](const TRow &row) {
            // The reference holds only until the next row is added, as the vector may move;
            // nothing keeps it beyond this call.
            TDocLine &line = doc.lines.rows.emplace_back();
            line.code = row.Int("CODIGO_DUMP");
            const TColumnReader reader(row);
            LineColumns(line, doc.tables, reader);
            LineAmountColumns(line, reader);
            // Read apart from the shared list because LineValues stores the result of
            // StoredEcoTax, not this member.
            line.ecoTax = row.Int("DD_TXR_ID");
        });
    // Neither kind nor tie is among the columns read above. The call comes after the loop so that
    // it gets the complete list.
    TieStoredLines(doc.lines.rows);
}

// Needs the line codes, so it runs after ReadLines. A type that brings goods in is looked up by
// NS_DOC_ENT_CLI and NS_DOC_ENT_LIN, others by the NS_DOC_SAI pair. One query serves the whole
// document: the numbers are grouped by line code, sorted within each, and a line without any gets
// an empty list.
static void ReadSerials(TClientDoc &doc)
{
    const QString side = BringsGoodsIn(doc.type) ? "NS_DOC_ENT" : "NS_DOC_SAI";
    QHash<int, QStringList> byLine;
    ForEachRow("SELECT " + side + "_LIN, NS_NUM_SERIE FROM NUM_SERIE" + TableSuffix(doc.tables) + " WHERE " + side
                   + "_CLI = :DOC ORDER BY NS_NUM_SERIE",
               {{"DOC", doc.code}}, [&byLine](const TRow &row) { byLine[row.At(0).toInt()] << row.At(1).toString(); });
    for (TDocLine &line : doc.lines.rows)
        line.serials = byLine.value(line.code);
}

std::optional<TClientDoc> LoadClientDocHeader(int code, TDocTables tables)
{
    const auto row = ReadRow(HeaderSelect(tables) + "D.CODIGO_DOCUMENTO = :DOC", {{"DOC", code}});
    return row ? std::optional(ReadHeader(*row, tables)) : std::nullopt;
}

// False when no row has the code, and also when the row there was issued otherwise, for instance
// with another number or hash.
bool WasCommitted(const TClientDoc &written)
{
    const auto stored = LoadClientDocHeader(written.code, written.tables);
    // After a power cut the server may have given the same code to another document.
    return stored && stored->issue == written.issue;
}

std::optional<TClientDoc> LoadClientDoc(int code, TDocTables tables)
{
    // Header and lines of the same moment, though somebody saves an edit in between.
    std::optional<TSnapshot> snapshot;
    // Opened only where no transaction is running already. The optional keeps the snapshot alive
    // until the function returns, so it spans the queries for header, lines and serial numbers.
    if (!TDatabase::Main().InTransaction())
        snapshot.emplace();
    auto doc = LoadClientDocHeader(code, tables);
    if (!doc)
        return {};
    ReadLines(*doc);
    if (tables != TDocTables::Subscriptions)
        ReadSerials(*doc);
    return doc;
}

// The condition follows WHERE directly and so must not be empty. The document handed to visit is a
// temporary: whoever wants to keep it must copy it.
void ForEachClientDocHeader(const QString &condition, const TParams &params,
                            const std::function<void(const TClientDoc &)> &visit)
{
    ForEachRow(HeaderSelect(TDocTables::Issued) + condition, params,
               [&visit](const TRow &row) { visit(ReadHeader(row, TDocTables::Issued)); });
}

// issueDate must be set before, as the moment is built from it. A document dated yesterday and
// posted today at 14:20 is registered today at 14:20, but its moment is yesterday at 14:20.
void NoteIssuer(TClientDoc &doc, const QDateTime &now)
{
    doc.company = CurrentCompanyId();
    doc.issue.registered = now;
    doc.issue.moment = MomentOf(doc.issueDate, now.time());
    doc.issue.user = CurrentUserCode();
    doc.issue.workstation = QSysInfo::machineHostName().left(64);
    doc.issue.programVersion = ProgramVersion;
}

// Type, series, issue date and totals must be final by now, since number and signature are made
// from them. The withholding is added back to the total: 98 with 25 withheld hands over 123.
TVerdict StampClientDoc(TClientDoc &doc, const QString &copyOf, const QDateTime &now)
{
    const TDocStamp stamp = StampDoc({.docType = doc.type,
                                      .seriesId = doc.series,
                                      .issueDate = doc.issueDate,
                                      .registered = now,
                                      .total = doc.totals.total.first + doc.totals.withholding.first,
                                      .copyOf = copyOf});
    // Returns before anything is written to doc, so a refused document is as it was.
    if (!stamp.refusal.isEmpty())
        return TRefusal{stamp.refusal, "lstSerie"};
    // Gets the same now that StampDoc was given as the time of registration, so the stored time
    // and the stamped one agree.
    NoteIssuer(doc, now);
    doc.seriesKind = stamp.seriesKind;
    doc.issue.number = stamp.number;
    doc.issue.registration = stamp.registrationId;
    doc.issue.atcud = stamp.atcud;
    doc.issue.hash = stamp.hash;
    doc.issue.hashControl = stamp.hashControl;
    return {};
}

// Texts for electronic invoices join the header only for pending bills; for issued documents
// WriteEInvoiceTexts stores them.
static TParams HeaderValues(const TClientDoc &doc)
{
    TColumnWriter writer;
    HeaderColumns(doc, writer);
    if (doc.tables == TDocTables::PendingBills)
        EInvoiceColumns(doc.eInvoice, writer);
    return writer.columns;
}

static void WriteEInvoiceTexts(const TClientDoc &doc)
{
    if (doc.tables != TDocTables::Issued)
        return;
    TColumnWriter writer;
    EInvoiceColumns(doc.eInvoice, writer);
    writer("CODIGO_DOCUMENTO", doc.code);
    // Column list and parameter list come from the same names, so they match in whatever order the
    // keys come: (A, B) VALUES (:A, :B). MATCHING keeps it to one row per document, whether or not
    // there was one before.
    const QStringList names = writer.columns.keys();
    ExecSQL("UPDATE OR INSERT INTO DOC_CAB_CLI_EXTRA (" + names.join(", ") + ") VALUES (:" + names.join(", :")
                + ") MATCHING (CODIGO_DOCUMENTO)",
            writer.columns);
}

static TParams LineValues(const TDocLine &line, TDocTables tables)
{
    TColumnWriter writer;
    LineAmountColumns(line, writer);
    // The amounts are written first and then emptied, before LineColumns adds descriptions and
    // sources, which a line of text keeps. In a pending bill an article whose quantity is still 0
    // keeps its price, discounts and VAT.
    if (line.IsText() && !(tables == TDocTables::PendingBills && line.HasTerms())) {
        for (QVariant &value : writer.columns)
            value.clear();
        // Only a title is text with a quantity: one of 3 compositions at price 0 stores QUANTIDADE
        // 3 and null in the other amounts, while a remark stores null in all of them.
        if (line.quantity != 0)
            writer("QUANTIDADE", line.quantity);
    }
    LineColumns(line, tables, writer);
    writer("DD_TXR_ID", StoredEcoTax(line));
    return writer.columns;
}

// Lines are read in the order of their codes.
static void GiveLineCodes(TClientDoc &doc)
{
    std::vector<TDocLine> &rows = doc.lines.rows;
    int next = 1;
    if (doc.tables != TDocTables::Issued) {
        // Nothing refers to these lines, so each may keep its place.
        for (TDocLine &line : rows)
            line.code = 0;
    }
    // Lines of an issued document that have a code keep it, because other documents may name it in
    // DOC_REF_DUMP; only the rest are counted here.
    const int fresh = int(std::ranges::count_if(rows, [](const TDocLine &line) { return line.code <= 0; }));
    // Reserves the codes in one step; the generator returns the last of them. Standing at 100,
    // with 3 new lines, it gives 103, so next is 1 + 103 - 3 = 101 and the lines get 101 to 103.
    // Pending bills skip this and number their lines from 1 within each bill.
    if (fresh > 0 && doc.tables != TDocTables::PendingBills)
        next += int(TDatabase::Main().NextValue("GEN_DOC_DUMP_CLI" + TableSuffix(doc.tables), fresh)) - fresh;
    // Codes are handed out in the order of the rows, which is what lets ORDER BY CODIGO_DUMP
    // restore that order.
    for (TDocLine &line : rows) {
        if (line.code <= 0)
            line.code = next++;
    }
}

static void InsertLines(TClientDoc &doc)
{
    GiveLineCodes(doc);
    // The codes go into the caller's lines first; then WithoutVAT makes a copy, and only that copy
    // is converted and stripped of terms. The caller's document keeps its prices as they were.
    for (TDocLine &line : WithoutVAT(doc.lines).rows) {
        if (line.IsText() && doc.tables != TDocTables::PendingBills)
            DropTerms(line);
        TParams values = LineValues(line, doc.tables);
        values.Add({{"CODIGO_DOCUMENTO", doc.code}, {"CODIGO_DUMP", line.code}});
        InsertRow("DOC_DUMP_CLI" + TableSuffix(doc.tables), values);
    }
}

void InsertClientDoc(TClientDoc &doc)
{
    // The header goes first, since the extra texts and the lines are stored under the code that it
    // returns.
    doc.code = InsertRow("DOC_CAB_CLI" + TableSuffix(doc.tables), HeaderValues(doc), "CODIGO_DOCUMENTO");
    if (doc.eInvoice != TEInvoiceTexts())
        WriteEInvoiceTexts(doc);
    // The lines may have been loaded from another document. Kept codes would clash with those
    // stored lines, and nothing has been taken yet from the new ones.
    for (TDocLine &line : doc.lines.rows) {
        line.code = 0;
        line.imported = 0;
    }
    InsertLines(doc);
}

void UpdateClientDocHeader(const TClientDoc &stored, const TClientDoc &doc)
{
    UpdateChanged("DOC_CAB_CLI" + TableSuffix(doc.tables), {{"CODIGO_DOCUMENTO", doc.code}}, HeaderValues(stored),
                  HeaderValues(doc));
    // Compared with the stored texts, not with empty ones, so that texts the user has cleared are
    // overwritten too.
    if (doc.eInvoice != stored.eInvoice)
        WriteEInvoiceTexts(doc);
}

// The old rows must go before InsertLines, which stores issued lines again under the same codes. A
// line missing from doc is thereby deleted. Deleting and inserting are separate statements, so
// they belong in one transaction of the caller.
void ReplaceClientDocLines(TClientDoc &doc)
{
    ExecSQL("DELETE FROM DOC_DUMP_CLI" + TableSuffix(doc.tables) + " WHERE CODIGO_DOCUMENTO = :DOC",
            {{"DOC", doc.code}});
    InsertLines(doc);
}
