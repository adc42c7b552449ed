#include "purchases/gathering.h"

#include "frame/start/session.h"
#include "purchases/supplierdocstate.h"

static const QString DocRows =
    "SELECT D.CODIGO_DOCUMENTO, T.DESCRICAO, D.DATA_EMISSAO, D.NUMERO, D.VALOR_TOTAL1, D.NOSSA_REFERENCIA"
    " FROM DOC_CAB_FORN D"
    " LEFT JOIN TIPOS_DOCUMENTO T ON T.CODIGO_TIPO = D.CODIGO_TIPO AND T.ID_EMPRESA = -1 WHERE ";

static TGatherableDoc DocOfRow(const TRow &row)
{
    return {row.Int("CODIGO_DOCUMENTO"), row.Text("DESCRICAO"),      row.Date("DATA_EMISSAO"),
            row.Large("NUMERO"),         row.Number("VALOR_TOTAL1"), row.Text("NOSSA_REFERENCIA")};
}

std::vector<TGatherableType> GatherableTypes(TSupplierType gatherer)
{
    using namespace SupplierType;
    std::vector<TGatherableType> types;
    for (const TRow &row :
         ReadRows("SELECT CODIGO_TIPO, DESCRICAO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = :EMPRESA AND CODIGO_TIPO IN "
                      + SQLList({Invoice, DebitNote, CreditNote, DeliveryGuide, ReturnNote, InternalIn, InternalOut,
                                 ConsignmentGuide})
                      + " ORDER BY DESCRICAO",
                  {{"EMPRESA", CurrentCompanyId()}})) {
        const auto type = TSupplierType(row.Int("CODIGO_TIPO"));
        if (type != gatherer && BringsGoodsIn(type) == BringsGoodsIn(gatherer))
            types.push_back({type, row.Text("DESCRICAO")});
    }
    return types;
}

std::vector<TGatherableDoc> GatherableDocs(const TPurchase &purchase, TSupplierType type)
{
    QStringList types{"0"};
    for (const TGatherableType &offered : GatherableTypes(purchase.doc.type)) {
        if (type == SupplierType::None || offered.type == type)
            types << QString::number(offered.type);
    }
    // A heading that was left behind does not keep a document on offer.
    const QString sql =
        DocRows + "D.CODIGO_FORNECEDOR = :FORNECEDOR AND D.CODIGO_TIPO + 0 IN (" + types.join(", ")
        + ") AND D.DOC_ASS = 'N' AND D.CODIGO_ESTADO <> :ANULADO"
          " AND EXISTS (SELECT 1 FROM DOC_DUMP_FORN L WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
          " AND L.CODIGO_DOC_ASSOC + 0 IN (0, :DOC) AND (L.QUANTIDADE <> 0 OR D.CODIGO_ESTADO <> :FECHADO))"
          " AND NOT EXISTS (SELECT 1 FROM DOC_CAB_FORN P"
          " WHERE P.DOC_REF = D.CODIGO_DOCUMENTO AND P.CODIGO_TIPO + 0 = :PAGAMENTO)"
          " AND NOT EXISTS (SELECT 1 FROM RECIBOS_AGRUP_FORN WHERE RA_DOC_ASS = D.CODIGO_DOCUMENTO)"
          " ORDER BY T.DESCRICAO, D.DATA_EMISSAO DESC, D.NUMERO DESC";
    const std::set<int> gathered = OriginsOf(purchase.doc);
    std::vector<TGatherableDoc> docs;
    for (const TRow &row : ReadRows(sql, {{"FORNECEDOR", purchase.doc.supplier},
                                          {"DOC", purchase.doc.code},
                                          {"ANULADO", DocState::Cancelled},
                                          {"FECHADO", DocState::Closed},
                                          {"PAGAMENTO", SupplierType::Payment}})) {
        if (!gathered.contains(row.Int("CODIGO_DOCUMENTO")))
            docs.push_back(DocOfRow(row));
    }
    return docs;
}

std::vector<TGatherableDoc> GatheredDocs(const TPurchase &purchase)
{
    std::vector<TGatherableDoc> docs;
    for (const int code : OriginsOf(purchase.doc)) {
        if (const auto row = ReadRow(DocRows + "D.CODIGO_DOCUMENTO = :DOC", {{"DOC", code}}))
            docs.push_back(DocOfRow(*row));
    }
    std::ranges::sort(docs, {},
                      [](const TGatherableDoc &doc) { return std::tie(doc.typeName, doc.issueDate, doc.number); });
    return docs;
}

static void Release(TSupplierDoc &doc, const std::function<bool(const TDocLine &)> &goes)
{
    if (!doc.gathers)
        return;
    std::erase_if(doc.lines.rows, goes);
    doc.gathers = !doc.lines.rows.empty();
}

void GatherDoc(TPurchase &purchase, int code)
{
    const auto origin = LoadSupplierDoc(code);
    if (!origin || !purchase.MayGather())
        return;
    TSupplierDoc &doc = purchase.doc;
    Release(doc, [code](const TDocLine &line) { return line.source.doc == code; });
    for (const TDocLine &line : (doc.lines.pricing.includesVAT ? WithVAT(origin->lines) : origin->lines).rows) {
        if (line.collectedBy == 0 || line.collectedBy == doc.code)
            doc.lines.rows.push_back(AsGathered(line, code, origin->type, doc.type));
    }
    doc.gathers = !doc.lines.rows.empty();
    // Of a consignment only what was kept is owed.
    for (const int note : ReturnNotesOf(code))
        GatherDoc(purchase, note);
}

void ReleaseDoc(TPurchase &purchase, int code)
{
    const auto released = LoadSupplierDocHeader(code);
    const int first = released && OriginsOf(purchase.doc).contains(released->source) ? released->source : code;
    const QList<int> docs = ReturnNotesOf(first) << first;
    Release(purchase.doc, [&docs](const TDocLine &line) { return docs.contains(line.source.doc); });
}

void ReleaseLines(TPurchase &purchase, const std::set<int> &lineCodes)
{
    Release(purchase.doc, [&lineCodes](const TDocLine &line) { return lineCodes.contains(line.code); });
}

std::set<int> OriginsOf(const TSupplierDoc &doc)
{
    std::set<int> origins;
    for (const TDocLine &line : doc.lines.rows) {
        if (doc.gathers)
            origins.insert(line.source.doc);
    }
    return origins;
}

// An edit gives lines new codes, so a line that is still there is the one that the user saw.
static bool MayTakeItsLines(const TSupplierDoc &doc, const TSupplierDoc &origin)
{
    const bool paid = PaidAmount(origin.code).has_value();
    std::set<int> free;
    for (const TDocLine &line : origin.lines.rows) {
        if (line.collectedBy == 0 ? !paid : line.collectedBy == doc.code)
            free.insert(line.code);
    }
    return origin.state != DocState::Cancelled && origin.supplier == doc.supplier
           && std::ranges::all_of(doc.lines.rows, [&](const TDocLine &line) {
                  return line.source.doc != origin.code || free.contains(line.code);
              });
}

TVerdict CheckGathering(const TSupplierDoc &doc)
{
    for (const int code : OriginsOf(doc)) {
        const auto origin = LoadSupplierDoc(code);
        if (origin && MayTakeItsLines(doc, *origin))
            continue;
        return TRefusal{"Um dos documentos associados" + (origin ? " (" + SupplierDocTitle(*origin) + ")" : QString())
                            + " foi entretanto alterado, anulado, pago ou associado a outro documento.\r\r"
                              "Desassocie-o para continuar.",
                        "FlatButton3"};
    }
    return {};
}

void BookGathering(const TSupplierDoc &stored, const TSupplierDoc &doc)
{
    if (stored.gathers)
        ExecSQL("UPDATE DOC_DUMP_FORN SET CODIGO_DOC_ASSOC = 0 WHERE CODIGO_DOC_ASSOC = :DOC", {{"DOC", stored.code}});
    for (const TDocLine &line : doc.lines.rows) {
        if (doc.gathers)
            ExecSQL("UPDATE DOC_DUMP_FORN SET CODIGO_DOC_ASSOC = :DOC WHERE CODIGO_DUMP = :LINHA",
                    {{"DOC", doc.code}, {"LINHA", line.code}});
    }
    std::set<int> origins = OriginsOf(stored);
    origins.merge(OriginsOf(doc));
    for (const int origin : origins)
        UpdateSupplierDocState(origin);
}
