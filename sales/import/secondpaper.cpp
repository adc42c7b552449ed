#include "sales/import/secondpaper.h"

#include "documents/imports.h"
#include "frame/values/rounding.h"
#include "frame/values/text.h"
#include "printing/settings/doctypeparams.h"
#include "sales/import/importedlines.h"
#include "sales/salelines.h"

using namespace ClientType;

static constexpr TCodes Invoices{Invoice, SimplifiedInvoice};
static constexpr TCodes Deliveries{TransportGuide, DeliveryGuide};

// The user wants nothing more of it. The tax authority's code closes guides too.
static bool IsClosedByHand(const TClientDoc &doc)
{
    return doc.state == DocState::Closed && doc.transportCode.isEmpty() && !doc.WasSent();
}

static std::vector<TSourceDoc> ReopenedBy(const TClientDoc &invoice)
{
    std::vector<TSourceDoc> reopened;
    std::set<int> seen;
    for (const TDocLine &line : invoice.lines.rows) {
        const TLineSource &from = line.source;
        if (from.doc == 0 || !seen.insert(from.associated).second || !IsStillOpen(from.associated))
            continue;
        auto source = LoadSourceDoc(from.IsWorkSheet() ? WorkSheet : None, from.doc);
        if (source && !IsClosedByHand(source->doc))
            reopened.push_back(std::move(*source));
    }
    return reopened;
}

static bool IsOut(const TDocLine &line)
{
    return line.movesStock || (line.Counts() && IsUncountedGoods(line.article));
}

// Earlier versions did not name the guide that an invoice had copied.
static bool IsCopy(const TDocLine &line)
{
    return line.source.line == TLineSource::Copied
           || (line.Counts() && !line.movesStock && line.source.line == 0 && ArticleMovesStock(line.article));
}

// By the guides that name it.
static bool IsDelivered(const TClientDoc &invoice)
{
    long double open = 0;
    for (const TDocLine &line : invoice.lines.rows)
        open += IsOut(line) ? line.quantity : 0;
    const QVariant delivered = ReadValue(
        "SELECT SUM(L.QUANTIDADE) FROM DOC_DUMP_CLI N JOIN DOC_CAB_CLI D ON D.CODIGO_DOCUMENTO = N.CODIGO_DOCUMENTO"
        " JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO AND L.MOVIMENTA_STOCK = 'N'"
        " JOIN ARTIGOS A ON A.ID_ARTIGO = L.ID_ARTIGO AND (A.MOVIMENTA_STOCK = 'S' OR A.TIPO_ARTIGO = 'P')"
        " WHERE N.DOC_ASS = :DOC AND D.CODIGO_ESTADO + 0 <> :ANULADO AND D.CODIGO_TIPO + 0 IN "
            + SQLList(Deliveries),
        {{"DOC", invoice.code}, {"ANULADO", DocState::Cancelled}});
    return VarRound(open - delivered.toDouble(), LineDecimals) <= 0;
}

TSecondPaper::TSecondPaper(const TSale &copy, const std::vector<TSourceDoc> &originals) : m_copy(copy)
{
    for (const TSourceDoc &original : originals) {
        const bool isAnew = original.doc.state == DocState::Cancelled && IsOneOf(original.doc.type, Invoices)
                            && IsOneOf(copy.Type(), Invoices) && !copy.IsTemplate();
        const std::vector<TSourceDoc> firsts = isAnew ? ReopenedBy(original.doc) : std::vector{original};
        if ((isAnew && std::ranges::any_of(original.doc.lines.rows, IsCopy)) || DeliversAnew(original.doc)) {
            m_firsts.push_back(original.doc);
            m_doubtful.insert(original.doc.code);
        }
        for (const TSourceDoc &first : firsts) {
            if (first.Associated() != original.Associated())
                m_reopened << "• " + ReferenceText(first);
            if (MayRepeat(first.doc)) {
                m_firsts.push_back(first.doc);
                m_doubtful.insert(original.doc.code);
            }
        }
    }
    m_reopened.removeDuplicates();
}

bool TSecondPaper::ConfirmReopened(TAsk &ask) const
{
    constexpr int MostNamed = 8;
    return m_reopened.isEmpty()
           || ask.Confirm(
               "A fatura foi anulada, e ficou outra vez por faturar:\r\r" + FirstOf(MostNamed, m_reopened, "\r")
                   + "\r\r\"Importar\" traz o que lá está. Com uma cópia da fatura continua por faturar, e pode"
                   + " ser cobrado duas vezes.\r\rDuplicar mesmo assim?",
               TAsk::Preset::No);
}

// A guide that delivers what was invoiced, or the invoice for what a guide has delivered.
bool TSecondPaper::MayRepeat(const TClientDoc &first) const
{
    const bool delivers = IsOneOf(m_copy.Type(), Deliveries) && IsOneOf(first.type, Invoices)
                          && IsOneOf(m_copy.doc.client, {0, first.client});
    const bool charges = IsOneOf(m_copy.Type(), Invoices) && IsOneOf(first.type, Deliveries);
    const auto isOut = [](const TDocLine &line) { return line.quantity > line.imported && IsOut(line); };
    return (delivers || charges) && !m_copy.IsTemplate() && first.state != DocState::Cancelled && !IsClosedByHand(first)
           && std::ranges::any_of(first.lines.rows, isOut) && !(delivers && IsDelivered(first));
}

// A guide for what was invoiced is cancelled to put something else right, such as the number plate.
bool TSecondPaper::DeliversAnew(const TClientDoc &guide) const
{
    return guide.state == DocState::Cancelled && IsOneOf(m_copy.Type(), Deliveries)
           && std::ranges::any_of(guide.lines.rows, [&](const TDocLine &line) {
                  return NamesDeliveredInvoice(guide, line) && MayRepeat(*LoadClientDoc(line.source.associated));
              });
}

// An older paper may be the pattern for the same goods again, and another client's for a new sale. Guides are invoiced
// by the end of the next month.
bool TSecondPaper::RepeatsAsARule(const TClientDoc &first) const
{
    const QDate day = m_copy.DocDate();
    if (IsOneOf(m_copy.Type(), Deliveries))
        return first.issueDate == day || first.state == DocState::Cancelled;
    const int client = m_copy.doc.client;
    return (client == 0 || IsOneOf(first.client, {0, client}))
           && first.issueDate >= day.addDays(1 - day.day()).addMonths(-1);
}

bool TSecondPaper::ConfirmGoods(TAsk &ask)
{
    // An invoice also says that the guide is charged.
    const bool delivers = IsOneOf(m_copy.Type(), Deliveries);
    if (m_firsts.empty() || (delivers && !DocTypeParams(m_copy.Type()).movesStock))
        return true;
    const bool usual = std::ranges::all_of(m_firsts, [this](const TClientDoc &first) { return RepeatsAsARule(first); });
    const QString question =
        delivers
            ? "Esta guia é para entregar a mercadoria já faturada?\r\r\"Sim\": não sai outra vez do stock, e a guia diz em"
              " que fatura está. Continua \"por faturar\" até a fechar em \"Estado\".\r\"Não\": é outra entrega, ainda por faturar."
            : "Esta fatura é da mercadoria que já saiu com a guia?\r\r\"Sim\": não sai outra vez do stock. A guia continua"
              " \"por faturar\": não deve ser também importada, nem anulada.\r\"Não\": é outra venda.";
    const auto sameGoods = ask.ConfirmOrCancel(question, usual ? TAsk::Preset::Yes : TAsk::Preset::No);
    m_sameGoods = sameGoods == true;
    return sameGoods.has_value();
}
