/*
 * Fills a sale with copies of other documents, which take nothing from the originals.
 * DuplicateDocs loads the sources, settles the general questions and then works on a second sale,
 * which replaces the caller's only when every line has passed; a refusal leaves the caller's as it
 * was. Lines of documents lose their links, get the old price or today's and are checked one by
 * one, while those of work sheets go through AppendWorkSheetLine.
 */
#include "sales/import/saleduplicate.h"

#include "documents/linerules.h"
#include "documents/print/printtexts.h"
#include "frame/company/numbering.h"
#include "sales/articleline.h"
#include "sales/import/importedlines.h"
#include "sales/import/secondpaper.h"
#include "sales/salelines.h"

// What the article would cost if it were typed into the sale now, with the questions that this brings.
static TVerdict PriceAsToday(const TSale &empty, TDocLine &line, TLineAsk &ask)
{
    // The article is typed into a sale without lines, so that no other line can affect its price,
    // and the real sale is not touched.
    TSale trial = empty;
    const TInsertedLine inserted =
        InsertArticleLine(trial, {.key = {line.article, line.batch}, .followUp = false}, ask);
    // If the insertion gave no line of this article, its verdict decides: a refusal stops the
    // copy, and without one the line keeps its old price.
    if (inserted.row != 0 || trial.doc.lines.rows[0].article != line.article)
        return inserted.refusal;
    SetListPrice(empty, line, trial.doc.lines.rows[0].price);
    return {};
}

// What is exempt stays so, with its recycling taxes.
static void PriceEcoTaxAsToday(const TSale &sale, TDocLine &line)
{
    // Repriced on a copy, since that may change more than the price. A taxed line takes all of it,
    // one at rate 0 only the price, and one that cannot be repriced costs nothing.
    TDocLine today = line;
    if (!RepriceEcoTax(today, sale.doc.lines.pricing))
        line.price = {};
    else if (line.vat.rate != 0)
        line = today;
    else
        SetListPrice(sale, line, today.price);
}

// Whether the guide tells what is left to move: goods on consignment may have left the stock with it, or not yet.
static bool GoesByGuide(const TSale &sale, const TSourceDoc &source, TAsk &ask)
{
    if (BringsGoodsIn(sale.Type()))
        return IsTransportDoc(source.doc.type) && !BringsGoodsIn(source.doc.type);
    const bool left = IsInvoicingDoc(sale.Type()) && source.doc.type == ClientType::ConsignmentGuide
                      && source.doc.state != DocState::Cancelled
                      && std::ranges::any_of(source.doc.lines.rows, &TDocLine::movesStock);
    // Yes means that the goods leave again, so the guide does not count and the article's own
    // setting decides. No lets MovesGoodsOf find that they are out already.
    return left
           && !ask.Confirm("A mercadoria da guia de consignação nº " + FormatDocNumber(source.doc.issue.number)
                               + " já saiu do stock com a guia.\r\rDeve sair outra vez com este documento?",
                           TAsk::Preset::No);
}

static TDocLine CopyOf(TDocLine line, const TSale &sale, const TSourceDoc &source, bool byGuide)
{
    // What a cancelled document had moved itself is back. What it had not is out with the paper that it copied, unless
    // it took the goods from there.
    const bool wasCancelled = source.doc.state == DocState::Cancelled && !BringsGoodsIn(sale.Type());
    // Must come before the link is cleared, since MovesGoodsOf follows it. For a cancelled source
    // the stored movesStock stays if the line had moved its goods or was taken from no other line:
    // true moves them again, false leaves them out with the other paper.
    if (!byGuide)
        line.movesStock = ArticleMovesStock(line.article);
    else if (!wasCancelled || (!line.movesStock && line.source.line != 0))
        line.movesStock = MovesGoodsOf(sale, source, line);
    line.code = line.collectedBy = 0;
    line.source = {};
    line.imported = 0;
    line.reason.clear();
    if (!sale.FollowsUnits())
        line.serials.clear();
    if (sale.doc.lines.pricing.includesVAT)
        line.price = line.price * line.vat.Factor();
    return line;
}

// Names the articles whose discount had to be lowered.
static TVerdict DuplicateDoc(TSale &sale, const TSourceDoc &source, bool originalPrices, bool hasLeft,
                             QStringList &lowered, TLineAsk &ask)
{
    // Taken before anything is added to the sale: its terms without lines or exemption, as the
    // ground on which each article is priced.
    TSale empty = sale;
    empty.doc.lines.rows.clear();
    empty.exemption.reset();
    // Where the goods left with the source, the question about consignment is not asked.
    const bool byGuide = hasLeft || GoesByGuide(sale, source, ask);
    const bool anew = source.doc.state == DocState::Cancelled;
    if (hasLeft && !anew)
        Insere_Linha_Referencia(sale, ReferenceText(source), source.Associated(), TLineSource::Copied);
    for (const TDocLine &stored : source.doc.lines.rows) {
        // The copy takes nothing from the documents that its original was made of. It names that with which the goods
        // of a cancelled one have left.
        if (NamesSource(stored) && stored.reason.isEmpty()) {
            if (hasLeft && anew && NamesOtherPaper(source.doc, stored))
                Insere_Linha_Referencia(sale, stored.description, stored.source.associated, TLineSource::Copied);
            continue;
        }
        TDocLine line = CopyOf(stored, sale, source, byGuide);
        TVerdict refusal;
        if (!originalPrices && line.IsEcoTax())
            PriceEcoTaxAsToday(sale, line);
        if (!originalPrices && line.article != 0 && !line.IsText())
            refusal = PriceAsToday(empty, line, ask);
        if (!refusal) {
            RememberVAT(sale, line);
            refusal = CheckSaleLine(sale, line, ask);
        }
        if (refusal)
            return refusal;
        // The line began with the stored discounts, so a lower one was cut by the pricing or the
        // check.
        for (size_t i = 0; i < line.discounts.size(); ++i) {
            if (line.discounts[i] < stored.discounts[i])
                lowered << "• " + line.description + ": " + QuantityText(line.discounts[i]) + "% em vez de "
                               + QuantityText(stored.discounts[i]) + '%';
        }
        sale.doc.lines.rows.push_back(line);
    }
    return {};
}

static TVerdict DuplicateWorkSheet(TSale &sale, const TClientDoc &sheet, TLineAsk &ask)
{
    // The lines go over as stored, with their full quantity, whereas an import takes only what is
    // open.
    for (const TDocLine &line : sheet.lines.rows) {
        if (const TVerdict refusal = AppendWorkSheetLine(sale, line, ask))
            return refusal;
    }
    return {};
}

TVerdict DuplicateDocs(TSale &sale, TClientType type, const QList<int> &codes, TLineAsk &ask)
{
    // Documents that cannot be loaded are passed over without a word.
    std::vector<TSourceDoc> sources;
    for (const int code : codes) {
        if (auto source = LoadSourceDoc(type, code))
            sources.push_back(std::move(*source));
    }
    TSecondPaper paper(sale, sources);
    // Declining either of these questions comes back as a refusal, before anything is copied.
    if (!paper.ConfirmReopened(ask))
        return TRefusal{};
    const bool originalPrices = type != ClientType::WorkSheet && ask.Confirm("Deseja utilizar os preços originais?");
    if (!paper.ConfirmGoods(ask))
        return TRefusal{};
    QStringList lowered;
    TSale filled = sale;
    for (const TSourceDoc &source : sources) {
        // A guide without a client takes that of the first source with which the goods have left.
        // This comes before its lines, which are priced and checked against the sale's client.
        if (paper.HasLeftWith(source) && filled.doc.client == 0 && IsTransportDoc(sale.Type())
            && source.doc.client != 0)
            Carrega_Cliente(filled, source.doc.client, ask);
        if (const TVerdict refusal = source.IsWorkSheet() ? DuplicateWorkSheet(filled, source.doc, ask)
                                                          : DuplicateDoc(filled, source, originalPrices,
                                                                         paper.HasLeftWith(source), lowered, ask))
            return refusal;
    }
    Faz_Total_FIM(filled);
    sale = std::move(filled);
    // Told only now, so that a copy that was refused halfway says nothing about discounts.
    if (!lowered.isEmpty())
        ask.Tell("Estes artigos já não admitem o desconto que tinham:\r\r" + lowered.join('\r'));
    return {};
}
