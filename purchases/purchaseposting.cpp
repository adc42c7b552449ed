#include "purchases/purchaseposting.h"

#include "documents/effects.h"
#include "frame/company/numbering.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"
#include "frame/values/period.h"
#include "purchases/costprices.h"
#include "purchases/gathering.h"
#include "purchases/openlines.h"
#include "purchases/purchasedoubts.h"
#include "purchases/purchaseimport.h"
#include "purchases/samegoods.h"
#include "purchases/supplierdocstate.h"

// The purchases that give lines or goods to the document. A credit note also changes what is left to invoice of the
// consignment whose return it gathers.
static std::set<int> GiversTo(const TSupplierDoc &doc)
{
    std::set<int> givers = OriginsOf(doc);
    for (const int origin : OriginsOf(doc)) {
        if (const auto header = LoadSupplierDocHeader(origin); header && header->consignment != 0)
            givers.insert(header->consignment);
    }
    if (doc.consignment != 0)
        givers.insert(doc.consignment);
    return givers;
}

static void AddLocks(TPostingLocks &locks, const TSupplierDoc &doc)
{
    locks.supplierDocs.insert(doc.code);
    locks.supplierDocs.merge(GiversTo(doc));
    if (doc.order != 0)
        locks.clientDocs.insert(doc.order);
    for (const TDocLine &line : doc.lines.rows) {
        if (line.movesStock || !line.serials.isEmpty())
            locks.articles.insert(line.article);
    }
}

static void AddNamed(TPostingLocks &locks, const TPurchase &purchase)
{
    const TSupplierDoc &doc = purchase.doc;
    const TSupplierDoc &stored = purchase.loaded;
    AddNamed(locks, {TNamedRecord::Supplier, doc.supplier, purchase.supplier.name, "FlatButton1"}, stored.supplier);
    if (!doc.gathers)
        AddNamed(locks, doc.lines, stored.lines);
    AddNamed(locks, {TNamedRecord::PaymentMode, doc.paymentMode, {}, "MODO_PAG"}, stored.paymentMode);
    AddNamed(locks, {TNamedRecord::PaymentTerm, doc.paymentTerm, {}, "COND_PAG"}, stored.paymentTerm);
    AddNamed(locks, {TNamedRecord::ShippingMode, doc.shippingMode, {}, "MODO_EXP"}, stored.shippingMode);
    AddNamed(locks, {TNamedRecord::Project, doc.project, {}, "CodProj"}, stored.project);
}

static void StoreGoods(const TSupplierDoc &stored, TSupplierDoc &doc)
{
    MarkMovedLines(doc.lines, doc.movesStock);
    for (TDocLine &line : doc.lines.rows) {
        if (line.IsText())
            DropTerms(line);
    }
    InsertSupplierDocLines(doc);
    if (BringsGoodsIn(doc.type))
        UpdateCostPrices(doc.code, doc.lines, stored.lines);
    MoveArticles(doc.lines, WayOf(doc));
    BindSerialNumbers(TDocSide::Supplier, doc.code, doc.lines, WayOf(doc));
}

static TVerdict InsertHeader(TSupplierDoc &doc, int firstSequence, const QDateTime &now)
{
    const auto number = NextYearNumber(TNumbered::SupplierDocs, doc.type, doc.issueDate.year(), firstSequence);
    if (!number) {
        return TRefusal{
            "Esgotou-se a numeração deste tipo de documento em " + QString::number(doc.issueDate.year()) + '.',
            "DocDataEmiss"};
    }
    doc.number = *number;
    NoteIssuer(doc, now);
    InsertSupplierDocHeader(doc);
    return {};
}

static TVerdict ChangedElsewhere()
{
    return TRefusal{
        "O documento foi alterado noutro posto desde que foi aberto.\r\r"
        "Feche-o e volte a abri-lo."};
}

static TVerdict UpdateHeader(const TSupplierDoc &stored, TSupplierDoc &doc, const QDateTime &now)
{
    if (LoadSupplierDoc(stored.code) != stored)
        return ChangedElsewhere();
    if (!MayEditPurchase(stored, now.date()))
        return TRefusal{"O documento já não pode ser alterado."};
    doc.issueDate = stored.issueDate;
    doc.user = CurrentUserCode();
    doc.edited = {CurrentUserCode(), now};
    UpdateSupplierDocHeader(stored, doc);
    MoveArticles(stored.lines, WayBackOf(stored));
    ReleaseSerialNumbers(TDocSide::Supplier, stored.code);
    ExecSQL("DELETE FROM DOC_DUMP_FORN WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", stored.code}});
    return {};
}

// The purchases that give or get back lines or goods.
static std::set<int> AllOriginsOf(const TSupplierDoc &stored, const TSupplierDoc &doc)
{
    std::set<int> origins;
    for (const TSupplierDoc *each : {&stored, &doc})
        origins.merge(GiversTo(*each));
    return origins;
}

static TVerdict Post(TPurchase &purchase, int firstSequence, const QDateTime &now)
{
    TSupplierDoc &doc = purchase.doc;
    const TSupplierDoc &stored = purchase.loaded;
    TVerdict refusal = CheckPurchaseSource(stored, doc);
    if (!refusal)
        refusal = CheckGathering(stored, doc);
    std::map<int, bool> closedByHand;
    for (const int origin : AllOriginsOf(stored, doc))
        closedByHand[origin] = IsClosedByHand(origin);
    if (!refusal)
        refusal = purchase.IsNew() ? InsertHeader(doc, firstSequence, now) : UpdateHeader(stored, doc, now);
    if (refusal)
        return refusal;

    BookGathering(stored, doc);
    if (doc.gathers)
        TakeBackCostPrices(doc.code, stored.lines);
    else
        StoreGoods(stored, doc);
    MoveBatches(doc.lines, WayOf(doc), stored.lines);
    BookPurchaseSource(stored, doc);
    for (const auto &[origin, closed] : closedByHand)
        UpdateSupplierDocState(origin, closed);
    UpdateSupplierDocState(doc.code);
    purchase = OpenPurchase(doc.code).value();
    return {};
}

// Another workstation may store the year's first document while the user thinks; the answer then counts for nothing.
static int AskFirstSequence(const TSupplierDoc &doc, TAsk &ask)
{
    const int year = doc.issueDate.year();
    if (LastYearNumber(TNumbered::SupplierDocs, doc.type, year) != 0)
        return 1;
    const auto answer = ask.Input(
        "Este é o primeiro documento de " + QString::number(year)
            + ".\r\rNo caso de pretender iniciar a numeração deste tipo de documento com um número diferente de 1,"
            + " deverá indicá-lo agora.",
        "1");
    const int sequence = answer.value_or("").trimmed().toInt();
    return sequence >= 1 && sequence < NumbersInSeries ? sequence : 1;
}

// The same paper, registered twice, would be paid twice. On the house's own papers a reference may be any word.
static bool ConfirmRepeatedReference(const TPurchase &purchase, TAsk &ask)
{
    constexpr int MonthsAround = 3;  // the turn of the year
    const TSupplierDoc &doc = purchase.doc;
    const QString reference = doc.reference.trimmed();
    const bool byTotal = reference.isEmpty();
    if (byTotal ? !purchase.IsNew() || !IsOneOf(doc.type, SupplierType::Owed)
                : IsOneOf(doc.type, {SupplierType::InternalIn, SupplierType::InternalOut})
                      || (doc.reference == purchase.loaded.reference && doc.supplier == purchase.loaded.supplier))
        return true;
    const QDate day = doc.issueDate;
    const auto twin =
        ReadRow(QString("SELECT FIRST 1 NUMERO, DATA_EMISSAO FROM DOC_CAB_FORN WHERE CODIGO_FORNECEDOR = :FORNECEDOR"
                        " AND CODIGO_TIPO + 0 = :TIPO AND CODIGO_ESTADO <> :ANULADO AND CODIGO_DOCUMENTO <> :DOC")
                    + (byTotal ? " AND DATA_EMISSAO = :DIA AND ABS(VALOR_TOTAL1 - :TOTAL) < 0.005"
                               : " AND (EXTRACT(YEAR FROM DATA_EMISSAO) = :ANO OR DATA_EMISSAO BETWEEN :DESDE AND :ATE)"
                                 " AND UPPER(TRIM(NOSSA_REFERENCIA)) = :REFERENCIA"),
                {{"FORNECEDOR", doc.supplier},
                 {"TIPO", doc.type},
                 {"ANULADO", DocState::Cancelled},
                 {"DOC", doc.code},
                 {"DIA", day},
                 {"TOTAL", doc.totals.total.first},
                 {"ANO", day.year()},
                 {"DESDE", day.addMonths(-MonthsAround)},
                 {"ATE", day.addMonths(MonthsAround)},
                 {"REFERENCIA", reference.toUpper()}});
    return !twin
           || ask.Confirm(
               QString("Já existe um documento deste fornecedor com %1: nº %2, de %3.\r\rGuardar mesmo assim?")
                   .arg(byTotal ? "esta data e este total" : "a referência \"" + reference + '"',
                        FormatDocNumber(twin->Large("NUMERO")), DateText(twin->Date("DATA_EMISSAO"))),
               TAsk::Preset::No);
}

// Saved again, the goods would come in twice.
static bool WasStoredAfterAll(TPurchase &purchase, TAsk &ask)
{
    if (!purchase.unconfirmed || !WasCommitted(*purchase.unconfirmed))
        return false;
    purchase = OpenPurchase(purchase.unconfirmed->code).value();
    ask.Tell(CommittedBefore + ": " + SupplierDocTitle(purchase.doc) + '.', TAsk::Tone::Information);
    return true;
}

static bool HasImportExpenses(const TSupplierDoc &doc)
{
    return doc.order != 0
           && RowExists(
               "SELECT 1 FROM DOC_CAB_CLI"
               " WHERE ID_EMPRESA = :EMPRESA AND CODIGO_TIPO = :TIPO AND DOC_ASS = :ENCOMENDA",
               {{"EMPRESA", CurrentCompanyId()}, {"TIPO", ClientType::ImportExpense}, {"ENCOMENDA", doc.order}});
}

TVerdict PostPurchase(TPurchase &purchase, TAsk &ask)
{
    try {
        if (WasStoredAfterAll(purchase, ask))
            return {};
        if (const TVerdict refusal = CheckPurchase(purchase))
            return refusal;
        if (!ConfirmRepeatedReference(purchase, ask))
            return TRefusal{{}, "NRef"};
        if (!ConfirmClosingOrder(purchase, ask))
            return TRefusal{};
        // What is answered here holds for this try alone.
        TPurchase confirmed = purchase;
        if (const TVerdict refusal = ConfirmOtherGoods(confirmed, ask))
            return refusal;
        if (const TVerdict refusal = ConfirmDoubts(confirmed, ask))
            return refusal;
        const int firstSequence = purchase.IsNew() ? AskFirstSequence(purchase.doc, ask) : 0;
        if (const TVerdict refusal = ask.RefuseMoreGoods())
            return refusal;
        TPostingLocks locks{.suppliers = {purchase.doc.supplier}};
        if (purchase.IsNew())
            locks.numbering = {purchase.doc.type};
        AddLocks(locks, purchase.doc);
        AddLocks(locks, purchase.loaded);
        AddNamed(locks, purchase);
        // Read now: a failure after the posting would deny that the purchase is stored.
        const bool hasImportExpenses = HasImportExpenses(purchase.doc);
        const TVerdict refusal = NotingUnconfirmed(purchase.unconfirmed, [&](std::optional<TSupplierDoc> &written) {
            return RunPosting(locks, purchase, [&](TPurchase &copy, const QDateTime &now) {
                copy.doc.lines = confirmed.doc.lines;
                const TVerdict refusal = Post(copy, firstSequence, now);
                if (purchase.IsNew())
                    written = copy.doc;
                return refusal;
            });
        });
        // The cost has just been worked out from the purchase alone.
        if (!refusal && hasImportExpenses) {
            ask.Tell(
                "A encomenda desta mercadoria tem despesas de importação.\r\rPara que o custo dos artigos as inclua, use"
                " agora \"Recalc. Preços\" em \"Movimentos\", \"Controlo de Importações\", mesmo que já o tenha feito.",
                TAsk::Tone::Information);
        }
        return refusal;
    } catch (const EDatabaseError &error) {
        return TRefusal{"Erro ao guardar o documento. Tentar novamente ou cancelar.\r\r" + error.Text()};
    }
}

// What rests on a purchase, or empty.
static QString HeldBy(const TSupplierDoc &doc)
{
    const auto title = [](int code) { return SupplierDocTitle(LoadSupplierDocHeader(code).value_or(TSupplierDoc())); };
    if (doc.state == DocState::Cancelled)
        return "Já está anulado.";
    if (doc.type == SupplierType::Payment || PaidAmount(doc.code))
        return "Anule primeiro os seus pagamentos, na conta corrente do fornecedor (\"Conta corrente\", por baixo da lista).";
    if (const int gatherer = GathererOf(doc.code))
        return "Está associado a outro documento: " + title(gatherer) + '.';
    if (const int note = ReturnNotesOf(doc.code).value(0))
        return "Já tem mercadoria devolvida: " + title(note) + '.';
    return {};
}

QString WhyNotEditable(const TSupplierDoc &doc)
{
    const QString held = HeldBy(doc);
    return "O documento abre só para consulta.\r\r"
           + (!held.isEmpty() ? held
              : doc.issueDate != ServerNow().date()
                  ? "Só se altera no dia da emissão. Para o corrigir, anule-o e registe-o de novo."
              : !IsSupervisor(CurrentUserCode()) ? "Só um supervisor o pode alterar."
                                                 : "O seu estado já não o permite.");
}

TVerdict CheckPurchaseCancellable(const TSupplierDoc &doc)
{
    const QString held = HeldBy(doc);
    return held.isEmpty() ? TVerdict() : TRefusal{"O documento não pode ser anulado.\r\r" + held};
}

TVerdict CancelPurchase(int code)
{
    const auto stored = LoadSupplierDoc(code);
    if (!stored)
        return TRefusal{"O documento já não existe."};
    TPostingLocks locks;
    AddLocks(locks, *stored);
    return RunPosting(locks, [&stored](const QDateTime &) -> TVerdict {
        if (LoadSupplierDoc(stored->code) != stored)
            return ChangedElsewhere();
        if (const TVerdict refusal = CheckPurchaseCancellable(*stored))
            return refusal;
        TSupplierDoc cancelled = *stored;
        cancelled.state = DocState::Cancelled;
        cancelled.order = cancelled.consignment = 0;
        cancelled.gathers = false;
        UpdateSupplierDocHeader(*stored, cancelled);
        MoveStock(stored->lines, WayBackOf(*stored));
        ReleaseSerialNumbers(TDocSide::Supplier, stored->code);
        TakeBackCostPrices(stored->code, stored->lines);
        BookPurchaseSource(*stored, cancelled);
        BookGathering(*stored, cancelled);
        // What is given back has to be seen to again, also where the user had closed the rest.
        for (const int origin : AllOriginsOf(*stored, cancelled))
            UpdateSupplierDocState(origin);
        return {};
    });
}
