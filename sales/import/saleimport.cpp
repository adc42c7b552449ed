#include "sales/import/saleimport.h"

#include "documents/linefamilies.h"
#include "frame/values/text.h"
#include "sales/import/importedlines.h"
#include "sales/import/sourcekinds.h"
#include "sales/noteregime.h"
#include "sales/salelines.h"

#include <set>

static bool IsCorrection(const TSale &sale)
{
    return IsOneOf(sale.Type(), {ClientType::DebitNote, ClientType::CreditNote});
}

static bool NamesNobody(const TClientDoc &doc)
{
    return doc.client == 0 && doc.taxNumber.isEmpty() && doc.name.isEmpty();
}

static QString NameOf(const TSourceDoc &source)
{
    return ImportCaption(source.doc.type) + " nº " + QString::number(source.doc.issue.number);
}

TVerdict CheckImportPossible(TSale &sale)
{
    if (sale.Type() != ClientType::CreditNote)
        return {};
    DropBlankLines(sale.doc.lines);
    if (sale.doc.lines.rows.empty())
        return {};
    return TRefusal{"Não é permitido importar documentos para Notas de Crédito com linhas pré-existentes."};
}

static TVerdict CheckOneClient(const std::vector<TSourceDoc> &sources)
{
    std::set<std::tuple<int, QString, QString>> clients;
    for (const auto &[doc] : sources) {
        if (!NamesNobody(doc))
            clients.emplace(doc.client, doc.taxNumber, doc.name);
    }
    if (clients.size() <= 1)
        return {};
    return TRefusal{"Não é possivel importar documentos de Clientes diferentes.\r\rOperação cancelada."};
}

// As the source was printed, whatever the client's card says today. Its goods are fetched where it left them.
static void TakeIdentity(TSale &sale, const TClientDoc &from)
{
    TClientDoc &doc = sale.doc;
    doc.loading = from.delivery;
    if (NamesNobody(from))
        return;
    doc.client = from.client;
    doc.name = from.name;
    doc.taxNumber = from.taxNumber;
    doc.billing = from.billing;
    sale.client.number =
        ReadValue("SELECT NUMERO FROM CLIENTES WHERE CODIGO_CLIENTE = :CLIENTE", {{"CLIENTE", from.client}}).toInt();
    sale.client.hasHeadOffice = !from.billing.street.trimmed().isEmpty();
}

static void AdoptClient(TSale &sale, const TSourceDoc &source, TAsk &ask)
{
    const bool open = sale.doc.client == 0;
    if (IsCorrection(sale) || (open && source.doc.client == 0 && !source.IsWorkSheet()))
        TakeIdentity(sale, source.doc);
    else if (open && source.doc.client != 0)
        Carrega_Cliente(sale, source.doc.client, ask);
}

// None for the whole source; nothing when the user gives up.
static std::optional<QList<int>> AskLines(const TSale &sale, const TSourceDoc &source, TImportAsk &ask)
{
    // A guide without a client is a van's load, of which each buyer takes a part.
    const bool inParts = IsTransportDoc(source.doc.type) && source.doc.client == 0;
    if (sale.Type() != ClientType::CreditNote && !inParts)
        return QList<int>();
    const auto whole = ask.WantsWhole(NameOf(source) + "\r\rImportar todo o documento?");
    if (!whole)
        return {};
    return *whole ? QList<int>() : ask.ChooseLines(source);
}

static TVerdict AskReason(TSale &sale, const TSourceDoc &source, TImportAsk &ask)
{
    const QString prompt = "Motivo da emissão referente a:\r" + NameOf(source) + ':';
    sale.emissionReason = ask.InputReason(prompt, sale.emissionReason, LongestReason).value_or("").trimmed();
    if (sale.emissionReason.isEmpty())
        return TRefusal{"Não foi indicado um motivo da emissão do documento.\r\rOperação cancelada."};
    return {};
}

static void FillIfEmpty(QString &text, const QString &ofSource)
{
    if (text.trimmed().isEmpty())
        text = ofSource;
}

// What the user has typed stays, though a client brings back the project that every new sale starts with. That one says
// nothing of this sale. Older documents may name a project that is gone.
int ImportedProject(int own, int usual, int ofSource)
{
    return IsOneOf(own, {0, usual})
                   && RowExists("SELECT 1 FROM PROJECTOS WHERE PRJ_ID = :PROJETO", {{"PROJETO", ofSource}})
               ? ofSource
               : own;
}

// One guide of a month says nothing of the others.
static bool AllHaveThatOfTheFirst(int TClientDoc::*key, const std::vector<TSourceDoc> &sources)
{
    return std::ranges::all_of(sources,
                               [&](const TSourceDoc &source) { return source.doc.*key == sources.front().doc.*key; });
}

static int ProjectFor(const TSale &sale, const std::vector<TSourceDoc> &sources)
{
    return AllHaveThatOfTheFirst(&TClientDoc::project, sources)
               ? ImportedProject(sale.doc.project, InvoicingPreferences().sales.project, sources.front().doc.project)
               : sale.doc.project;
}

// Whoever sold is paid no commission on what is taken back, unless the user has chosen somebody else for the note.
static int SalesmanFor(const TSale &note, const std::vector<TSourceDoc> &sources)
{
    const int own = note.doc.salesman, ofSources = sources.front().doc.salesman;
    const int ofClient = ReadValue("SELECT CODIGO_VENDEDOR FROM CLIENTES WHERE CODIGO_CLIENTE = :CLIENTE",
                                   {{"CLIENTE", note.doc.client}})
                             .toInt();
    const bool wasChosen = !IsOneOf(own, {0, InvoicingPreferences().sales.seller, ofClient});
    // Older documents may name one who is gone.
    const bool isKnown =
        ofSources == 0
        || RowExists("SELECT 1 FROM VENDEDORES WHERE CODIGO_VENDEDOR = :VENDEDOR", {{"VENDEDOR", ofSources}});
    return !wasChosen && isKnown && AllHaveThatOfTheFirst(&TClientDoc::salesman, sources) ? ofSources : own;
}

// The invoice that is a copy of the guide, if possible one that stands. A van's load has many buyers, and each of their
// invoices a part.
static QString CopyOfGuide(const TSale &sale, const TClientDoc &guide)
{
    if (!IsTransportDoc(guide.type) || guide.client == 0)
        return {};
    if (std::ranges::any_of(sale.doc.lines.rows, [&guide](const TDocLine &line) {
            return line.source.associated == guide.code && line.source.line == TLineSource::Copied;
        }))
        return "esta fatura";
    const QVariant invoice = ReadValue(
        "SELECT FIRST 1 D.CODIGO_DOCUMENTO FROM DOC_DUMP_CLI L JOIN DOC_CAB_CLI D"
        " ON D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO WHERE L.DOC_ASS = :GUIA AND L.DOC_REF_DUMP + 0 = :COPIA"
        " AND D.CODIGO_ESTADO + 0 <> :ANULADO AND D.CODIGO_TIPO + 0 IN "
            + SQLList({ClientType::Invoice, ClientType::SimplifiedInvoice}) + " ORDER BY D.DCC_IMPORTED",
        {{"GUIA", guide.code}, {"COPIA", TLineSource::Copied}, {"ANULADO", DocState::Cancelled}});
    if (invoice.isNull())
        return {};
    const TClientDoc copy = *LoadClientDocHeader(invoice.toInt());
    return ReferenceText({copy}) + (copy.importState == "S" ? ", creditada ou devolvida" : "");
}

// A guide that delivers what an invoice has charged, or was copied into one, stays among those to be invoiced.
static void LeaveInvoicedGuides(const TSale &sale, std::vector<TSourceDoc> &sources, TAsk &ask)
{
    if (!IsInvoicingDoc(sale.Type()) || IsCorrection(sale))
        return;
    constexpr int MostNamed = 8;
    QStringList guides;
    std::set<int> invoiced;
    for (const TSourceDoc &source : sources) {
        QString invoice = CopyOfGuide(sale, source.doc);
        for (const TDocLine &line : source.doc.lines.rows) {
            if (NamesDeliveredInvoice(source.doc, line))
                invoice = line.description;
        }
        if (invoice.isEmpty())
            continue;
        guides << "• " + ReferenceText(source) + ": " + invoice;
        invoiced.insert(source.doc.code);
    }
    if (guides.isEmpty()
        || ask.Confirm(
            "A mercadoria já foi faturada:\r\r" + FirstOf(MostNamed, guides, "\r") + "\r\rFaturar outra vez?",
            TAsk::Preset::No))
        return;
    std::erase_if(sources, [&invoiced](const TSourceDoc &source) { return invoiced.contains(source.doc.code); });
}

static TVerdict ImportOne(TSale &sale, const TSourceDoc &source, const std::vector<TSourceDoc> &sources,
                          TImportAsk &ask)
{
    const auto chosen = AskLines(sale, source, ask);
    if (!chosen)
        return TRefusal{};
    const int project = ProjectFor(sale, sources);
    if (IsCorrection(sale))
        sale.doc.salesman = SalesmanFor(sale, sources);
    AdoptClient(sale, source, ask);
    sale.doc.project = project;
    const bool takesTexts = sources.size() > 1 || Importa_Extra(sale, source, ask);
    if (const TVerdict refusal = IsCorrection(sale) ? AskReason(sale, source, ask) : TVerdict())
        return refusal;

    if (takesTexts) {
        FillIfEmpty(sale.doc.clientReference, source.doc.clientReference);
        FillIfEmpty(sale.doc.notes, source.doc.notes);
    }
    Insere_Linha_Referencia(sale, ReferenceText(source), source.Associated());
    if (sale.Type() == ClientType::DebitNote) {
        sale.referencedDoc = source.doc.code;
        sale.imported = true;
        return {};
    }
    if (const TVerdict refusal = Importa_Linhas(sale, source, *chosen, ask))
        return refusal;
    if (sale.Type() == ClientType::CreditNote)
        Insere_Linha_Referencia(sale, ReasonOpening + sale.emissionReason, source.Associated());
    return {};
}

TVerdict ImportDocs(TSale &sale, TClientType type, const QList<int> &codes, TImportAsk &ask)
{
    if (const TVerdict refusal = CheckImportPossible(sale))
        return refusal;
    // A debit note refers to one invoice.
    const QList<int> taken = sale.Type() == ClientType::DebitNote ? codes.mid(0, 1) : codes;
    std::vector<TSourceDoc> sources;
    for (const int code : taken) {
        if (auto source = LoadSourceDoc(type, code))
            sources.push_back(std::move(*source));
    }
    if (const TVerdict refusal = sale.doc.client == 0 ? CheckOneClient(sources) : TVerdict())
        return refusal;
    LeaveInvoicedGuides(sale, sources, ask);
    TSale filled = sale;
    if (const TVerdict refusal = FollowRegimeOf(filled, taken))
        return refusal;
    for (const TSourceDoc &source : sources) {
        if (const TVerdict refusal = ImportOne(filled, source, sources, ask))
            return refusal;
        sale = filled;
    }
    return {};
}
