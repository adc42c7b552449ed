#include "purchases/supplierdoc.h"

#include "documents/chargedreturns.h"
#include "documents/columns.h"
#include "documents/linefamilies.h"
#include "documents/print/printtexts.h"
#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/start/session.h"
#include "frame/start/version.h"
#include "platform/text/moment.h"

#include <QSysInfo>

// REF_FORN, in the order of TReferenceKind.
static const QString ReferenceLetters = "NSCL";

// DOC_REF. Its meaning depends on the type and the sign.
static int StoredSource(const TSupplierDoc &doc)
{
    return doc.consignment + doc.paidDoc - doc.order - doc.paidGroup;
}

static void ReadSource(TSupplierDoc &doc, int stored)
{
    const bool pays = doc.type == SupplierType::Payment;
    (pays ? doc.paidDoc : doc.consignment) = std::max(stored, 0);
    (pays ? doc.paidGroup : doc.order) = std::max(-stored, 0);
}

static void HeaderColumns(auto &doc, auto &column)
{
    column("ID_EMPRESA", doc.company);
    column("CODIGO_TIPO", doc.type);
    column("CODIGO_ESTADO", doc.state);
    column("NUMERO", doc.number);
    column("CODIGO_FORNECEDOR", doc.supplier);
    column("DATA_REGISTO", doc.registered);
    column("DATA_EMISSAO", doc.issueDate);
    column("DATA_VENCIMENTO", doc.dueDate);
    column("DCF_DATA_HORA_EMIS", doc.moment);
    column("DCF_TERM", doc.workstation);
    column("DCF_APP_VER", doc.programVersion);
    column("CODIGO_VENDEDOR", doc.user);
    column("DCF_EDIT_USER_ID", doc.edited.user);
    column("DCF_EDIT_DATE", doc.edited.moment);
    column("PRJ_ID", doc.project);
    column("CODIGO_COND_PAG", doc.paymentTerm);
    column("CODIGO_MODO_PAG", doc.paymentMode);
    column("CODIGO_MODO_EXP", doc.shippingMode);
    column("CODIGO_BANCO", doc.bank);
    column("DESCR_PAGAM", doc.paymentText);
    column("MORADA_ENT", doc.delivery.street);
    column("LOCAL_ENT", doc.delivery.town);
    column("CPOSTAL_ENT", doc.delivery.postalCode);
    column("NOSSA_REFERENCIA", doc.reference);
    column("OBSERV", doc.notes);
    column("CTRLSTOCK", doc.movesStock);
    column("DCF_PSEUDON", doc.pseudonymised);
    column("DOC_ASS", doc.gathers);
    column("VALOR_IVA", doc.totals.vat);
    column("VALOR_TOTAL", doc.totals.total);
    column("VALOR_RET", doc.withholding);
    column("VALOR_LIQUIDADO", doc.settled);
}

// Null on a line of text.
static void LineAmountColumns(auto &line, auto &column)
{
    column("QUANTIDADE", line.quantity);
    column("PRECO", line.price);
    column("SUB_TOTAL", line.subTotal);
    column("DESCONTO", line.discounts[0]);
    column("IVA", line.vat.rate);
    column("RET", line.withholding);
}

static void LineColumns(auto &line, auto &column)
{
    column("CODIGO_DUMP", line.code);
    column("CODIGO_DOC_ASSOC", line.collectedBy);
    column("DOC_REF_DUMP", line.source.line);
    column("ID_ARTIGO", line.article);
    column("CODIGO_LOTE", line.batch);
    column("REFERENCIA", line.reference);
    column("DESC_ABV", line.shortDescription);
    column("DESCRICAO", line.description);
    column("UNIDADE", line.unit);
    column("MOVIMENTA_STOCK", line.movesStock);
}

TPricing PurchasePricing()
{
    TPricing pricing = CompanyPricing();
    pricing.includesVAT = Company().purchasePricesIncludeVAT;
    pricing.inEither = true;
    return pricing;
}

std::optional<TSupplierDoc> LoadSupplierDocHeader(int code)
{
    const auto row = ReadRow("SELECT * FROM DOC_CAB_FORN WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", code}});
    if (!row)
        return {};
    TSupplierDoc doc{.code = code};
    doc.lines.pricing = PurchasePricing();
    doc.lines.pricing.includesVAT = false;
    const TColumnReader reader(*row);
    HeaderColumns(doc, reader);
    ReadSource(doc, row->Int("DOC_REF"));
    doc.referenceKind = TReferenceKind(std::max<qsizetype>(0, ReferenceLetters.indexOf(row->Text("REF_FORN"))));
    return doc;
}

bool WasCommitted(const TSupplierDoc &written)
{
    // After a power cut the server may have given the same code to another document.
    const auto identity = [](const TSupplierDoc &doc) {
        return std::tuple(doc.type, doc.number, doc.supplier, doc.workstation);
    };
    const auto stored = LoadSupplierDocHeader(written.code);
    return stored && identity(*stored) == identity(written);
}

static TDocLine ReadLine(const TRow &row)
{
    TDocLine line;
    const TColumnReader reader(row);
    LineColumns(line, reader);
    LineAmountColumns(line, reader);
    line.ecoTax = row.Int("DD_TXR_ID");
    // Older lines that were typed by hand have only the short one, and would count as blank.
    if (line.description.trimmed().isEmpty())
        line.description = line.shortDescription;
    return line;
}

TDocLine AsGathered(TDocLine line, int origin, TSupplierType originType, TSupplierType gathererType)
{
    line.source.doc = origin;
    line.collectedBy = 0;
    line.movesStock = false;
    line.serials.clear();
    if (BringsGoodsIn(originType) != BringsGoodsIn(gathererType)) {
        line.quantity = -line.quantity;
        line.subTotal = line.subTotal * -1;
    }
    return line;
}

static void ReadGatheredLines(TSupplierDoc &doc)
{
    ForEachRow("SELECT L.*, D.CODIGO_TIPO FROM " + ChargedPurchaseLines() + " L"
                   + " LEFT JOIN DOC_CAB_FORN D ON D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO"
                   + " WHERE L.CODIGO_DOC_ASSOC = :DOC ORDER BY L.CODIGO_DUMP + 0",
               {{"DOC", doc.code}}, [&doc](const TRow &row) {
                   doc.lines.rows.push_back(AsGathered(ReadLine(row), row.Int("CODIGO_DOCUMENTO"),
                                                       TSupplierType(row.Int("CODIGO_TIPO")), doc.type));
               });
}

static void ReadOwnLines(TSupplierDoc &doc, const QString &table)
{
    const QString side = BringsGoodsIn(doc.type) ? "NS_DOC_ENT" : "NS_DOC_SAI";
    QHash<int, QStringList> serials;
    ForEachRow(
        "SELECT " + side + "_LIN, NS_NUM_SERIE FROM NUM_SERIE WHERE " + side + "_FOR = :DOC ORDER BY NS_NUM_SERIE",
        {{"DOC", doc.code}}, [&serials](const TRow &row) { serials[row.At(0).toInt()] << row.At(1).toString(); });
    ForEachRow("SELECT * FROM " + table + " L WHERE L.CODIGO_DOCUMENTO = :DOC ORDER BY L.CODIGO_DUMP + 0",
               {{"DOC", doc.code}}, [&](const TRow &row) {
                   TDocLine &line = doc.lines.rows.emplace_back(ReadLine(row));
                   line.serials = serials.value(line.code);
               });
}

static std::optional<TSupplierDoc> Load(int code, const QString &ownLines)
{
    // Header and lines of the same moment, though somebody saves an edit in between.
    std::optional<TSnapshot> snapshot;
    if (!TDatabase::Main().InTransaction())
        snapshot.emplace();
    auto doc = LoadSupplierDocHeader(code);
    if (doc) {
        doc->gathers ? ReadGatheredLines(*doc) : ReadOwnLines(*doc, ownLines);
        TieStoredLines(doc->lines.rows);
    }
    return doc;
}

std::optional<TSupplierDoc> LoadSupplierDoc(int code)
{
    return Load(code, "DOC_DUMP_FORN");
}

std::optional<TSupplierDoc> LoadAsCharged(int code)
{
    return Load(code, ChargedPurchaseLines());
}

QString SupplierDocTitle(const TSupplierDoc &doc)
{
    return DocTypeName(doc.type) + " nº " + FormatDocNumber(doc.number);
}

void NoteIssuer(TSupplierDoc &doc, const QDateTime &now)
{
    doc.company = CurrentCompanyId();
    doc.registered = now.date();
    doc.moment = MomentOf(doc.issueDate, now.time());
    doc.user = CurrentUserCode();
    doc.workstation = QSysInfo::machineHostName().left(64);
    doc.programVersion = ProgramVersion;
}

static TParams HeaderValues(const TSupplierDoc &doc)
{
    TColumnWriter writer;
    HeaderColumns(doc, writer);
    writer("DOC_REF", StoredSource(doc));
    writer("REF_FORN", ReferenceLetters.mid(int(doc.referenceKind), 1));
    return writer.columns;
}

void InsertSupplierDocHeader(TSupplierDoc &doc)
{
    doc.code = InsertRow("DOC_CAB_FORN", HeaderValues(doc), "CODIGO_DOCUMENTO");
}

void UpdateSupplierDocHeader(const TSupplierDoc &stored, const TSupplierDoc &doc)
{
    UpdateChanged("DOC_CAB_FORN", {{"CODIGO_DOCUMENTO", doc.code}}, HeaderValues(stored), HeaderValues(doc));
}

void InsertSupplierDocLines(TSupplierDoc &doc)
{
    const int count = int(doc.lines.rows.size());
    if (count == 0)
        return;
    // Lines are read in the order of their codes, and a recycling tax belongs to the line before it.
    int last = int(TDatabase::Main().NextValue("GEN_DOC_DUMP_FORN", count)) - count;
    for (TDocLine &line : doc.lines.rows) {
        line.code = ++last;
        line.collectedBy = 0;
    }
    for (const TDocLine &line : WithoutVAT(doc.lines).rows) {
        TColumnWriter writer;
        LineAmountColumns(line, writer);
        if (line.IsText()) {
            for (QVariant &value : writer.columns)
                value.clear();
        }
        LineColumns(line, writer);
        writer("DD_TXR_ID", StoredEcoTax(line));
        writer("CODIGO_DOCUMENTO", doc.code);
        InsertRow("DOC_DUMP_FORN", writer.columns);
    }
}
