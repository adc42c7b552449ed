#include "sales/salelines.h"

#include "documents/linefamilies.h"
#include "documents/linerules.h"
#include "documents/print/printtexts.h"
#include "frame/company/company.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "sales/articlefit.h"
#include "sales/articleline.h"
#include "sales/givingback.h"

#include <cmath>
#include <utility>

static const char *const NotTaxedCode = "M99";

TDocLine NewSaleLine(const TSale &sale)
{
    TDocLine line{.quantity = 1, .discounts = {sale.client.discount}};
    SetLineVAT(sale, line, CompanyVAT());
    for (size_t i = 0; i < line.discounts.size(); ++i) {
        if (sale.discounts[i].repeated)
            line.discounts[i] = sale.discounts[i].percent;
    }
    return line;
}

void SetLineVAT(const TSale &sale, TDocLine &line, const TLineVAT &vat)
{
    line.vat = sale.exemption.value_or(vat);
    line.taxed = sale.exemption ? std::optional(TTaxedPrice{vat}) : std::nullopt;
    line.exempted = sale.exemption ? std::optional(vat) : std::nullopt;
}

// What the line's price holds of VAT, as a factor.
static long double VATInPrice(const TPricing &pricing, const TLineVAT &vat)
{
    return pricing.includesVAT ? vat.Factor() : 1;
}

// What a price without VAT is with this one. A price that nobody has touched since it lost its VAT comes back to the
// cent.
static long double PriceWithVAT(const TPricing &pricing, const TDocLine &line, const TLineVAT &vat)
{
    const auto shown = [&pricing](long double price) { return VarRound(price, pricing.priceDecimals); };
    const long double factor = VATInPrice(pricing, vat);
    const bool untouched =
        line.taxed && line.taxed->vat.rate == vat.rate && shown(line.taxed->price / factor) == shown(line.price.first);
    return untouched ? line.taxed->price : line.price.first * factor;
}

TDocLine WithRate(const TSale &sale, TDocLine line, const TLineVAT &vat)
{
    const TPricing &pricing = sale.doc.lines.pricing;
    if (line.taxed && line.vat.rate != vat.rate) {
        line.price.first /= VATInPrice(pricing, line.vat);
        line.price = pricing.InBoth(PriceWithVAT(pricing, line, vat));
    }
    line.vat = vat;
    return line;
}

// A list may hold more decimals than a line charges with VAT.
static long double AsCharged(const TPricing &pricing, long double price)
{
    return pricing.includesVAT ? VarRound(price, pricing.priceDecimals) : price;
}

// Its price holds that VAT, and is then the one without it.
static void TakeVATOut(const TPricing &pricing, TDocLine &line, const TLineVAT &vat)
{
    const long double price = AsCharged(pricing, line.price.first);
    line.taxed = {vat, price};
    line.price = pricing.InBoth(price / VATInPrice(pricing, vat));
}

// Once for each line: a rate that is chosen for it afterwards stays.
static void ExemptLine(const TSale &sale, TDocLine &line)
{
    if (!sale.exemption || line.exempted || !line.HasTerms())
        return;
    if (line.vat.rate != 0 || !line.taxed)
        TakeVATOut(sale.doc.lines.pricing, line, line.vat);
    line.exempted = std::exchange(line.vat, *sale.exemption);
}

void SetListPrice(const TSale &sale, TDocLine &line, const TMoney &price)
{
    line.price = price;
    if (line.vat.rate != 0)
        return;
    if (const TLineVAT own = line.taxed ? line.taxed->vat : DefaultLineVAT(line); own.rate != 0)
        TakeVATOut(sale.doc.lines.pricing, line, own);
}

void RememberVAT(const TSale &sale, TDocLine &line)
{
    if (line.vat.rate != 0 || line.taxed || !line.HasTerms())
        return;
    const TPricing &pricing = sale.doc.lines.pricing;
    const TLineVAT own = DefaultLineVAT(line);
    if (own.rate != 0)
        line.taxed = {own, AsCharged(pricing, line.price.first * VATInPrice(pricing, own))};
}

bool ArticleMovesStock(int article)
{
    return article != 0
           && ReadValue("SELECT MOVIMENTA_STOCK FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO", {{"ARTIGO", article}}) == "S";
}

bool IsUncountedGoods(int article)
{
    return RowExists("SELECT 1 FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO AND MOVIMENTA_STOCK = 'N' AND TIPO_ARTIGO = 'P'",
                     {{"ARTIGO", article}});
}

void NameMissingExemption(TDocLine &line)
{
    if (!line.IsText() && line.vat.rate == 0 && line.vat.exemptionCode.isEmpty())
        line.vat = {0, "Não sujeito ou não tributado", NotTaxedCode, GetCompanyTaxRegion()};
}

bool IsImportedLine(const TSale &sale, const TDocLine &line)
{
    return !sale.IsTemplate() && line.source.line != 0 && !line.source.IsWorkSheet();
}

QStringList SerialsOfOtherLines(const TDocLines &lines, const TDocLine &line)
{
    QStringList serials;
    for (const TDocLine &other : lines.rows) {
        if (other.article == line.article)
            serials << other.serials;
    }
    for (const QString &own : line.serials)
        serials.removeOne(own);
    return serials;
}

static bool TakesFromSource(const TSale &sale, const TDocLine &line)
{
    return !sale.IsTemplate() && line.source.line != 0 && line.source.open > 0;
}

// There may have been more labour than its work sheet notes.
static bool HasQuantityLimit(const TSale &sale, const TDocLine &line)
{
    return TakesFromSource(sale, line) && line.source.line != TLineSource::Labour;
}

static void LimitQuantity(const TSale &sale, TDocLine &line)
{
    line.quantity = std::abs(line.quantity);
    if (HasQuantityLimit(sale, line))
        line.quantity = std::min(line.quantity, line.source.open);
    // A credit note that corrects an invoice credits nothing but that invoice's lines.
    if (sale.Type() == ClientType::CreditNote && sale.imported && line.source.line == 0)
        line.quantity = 0;
}

// Every unit that a line names leaves the stock or comes back to it, whatever the line's quantity.
static TVerdict FitSerialNumbers(TDocLine &line, TLineAsk &ask)
{
    const auto tooMany = [&line] { return !line.IsText() && line.serials.size() > std::ceil(line.quantity); };
    if (!tooMany())
        return {};
    const QString text = "A linha \"" + line.description + "\" tem mais números de série do que unidades.";
    ask.Tell(text + "\r\rElimine os que não fazem parte deste documento.");
    line.serials = ask.ChooseSerialNumbers(line);
    return tooMany() ? TRefusal{text, "QUANTIDADE"} : TVerdict();
}

static void AgreePrices(TDocLine &line, const TPricing &pricing, TTypedPrice typed)
{
    if (typed == TTypedPrice::Second && pricing.exchangeRate != 0)
        line.price.first = line.price.second / pricing.exchangeRate;
    else
        line.price = pricing.InBoth(line.price.first);
}

static bool IsCompanyRate(TLineVAT vat)
{
    // As a column holds it.
    vat.rate = double(vat.rate);
    const auto rates =
        ReadRows("SELECT IVA_TAX, IVA_TXT_IVAISE, IVA_TXT_IVAISE_COD, IVA_REGION FROM IVAS WHERE ID_EMPRESA = :EMPRESA",
                 {{"EMPRESA", CurrentCompanyId()}});
    return std::ranges::find(rates, vat, VATOfRow) != rates.end();
}

static TVerdict CheckVAT(TSale &sale, TDocLine &line, TLineAsk &ask)
{
    TLineVAT &vat = line.vat;
    if (vat.rate != 0)
        vat.exemption = vat.exemptionCode = "";
    if (line.IsText())
        return {};
    if (vat.region.isEmpty())
        vat.region = GetCompanyTaxRegion();
    if (vat.exemptionCode == NotTaxedCode || IsCompanyRate(vat))
        return {};
    if (const auto only = vat.rate == 0 ? OnlyExemptRate() : std::nullopt)
        vat = *only;
    else if (!ChangeLineVAT(sale, line, ask))
        return TRefusal{"É obrigatório indicar uma taxa de IVA", "IVA"};
    return {};
}

TVerdict CheckSaleLine(TSale &sale, TDocLine &line, TLineAsk &ask, TTypedPrice typed)
{
    const TPricing &pricing = sale.doc.lines.pricing;
    AgreePrices(line, pricing, typed);
    ConfirmHugeValues(line, ask);
    if (line.article == 0) {
        line.reference.clear();
        line.serials.clear();
    }
    // Nothing is sold where nothing is named, except under a title that is left out.
    if (line.HasNoText()) {
        line.price = {};
        if (!line.tie.isTitle)
            line.quantity = 0;
        Faz_Total(line, pricing);
        return {};
    }

    ExemptLine(sale, line);
    FitToArticle(sale, line);
    if (HasQuantityLimit(sale, line) && std::abs(line.quantity) > line.source.open)
        ask.Tell("Do documento importado só resta a quantidade " + QuantityText(line.source.open)
                 + ", com que a linha fica.");
    LimitQuantity(sale, line);
    if (const TVerdict refusal = FitSerialNumbers(line, ask))
        return refusal;
    if (line.price.first < 0)
        line.withholding = 0;
    if (!IsImportedLine(sale, line)) {
        if (const TVerdict refusal = CheckVAT(sale, line, ask))
            return refusal;
        CompleteWithholding(line, ask);
    }
    // A tax, a text or a deposit has no discounts of its own, and would make the next line forget those to repeat.
    if (!line.IsEcoTax() && !line.IsText() && line.price.first >= 0) {
        for (size_t i = 0; i < line.discounts.size(); ++i)
            sale.discounts[i].percent = line.discounts[i];
    }
    Faz_Total(line, pricing);
    return {};
}

// A third of a unit, three times, is one.
static long double Multiplied(long double each, long double units)
{
    constexpr long double Noise = 1e-9L;
    const long double exact = each * units;
    const long double plain = VarRound(exact, LineDecimals);
    return std::fabs(exact - plain) < Noise ? plain : exact;
}

// Of what no composition divides, none sells a part.
static bool ComesInPieces(int article)
{
    return !RowExists("SELECT 1 FROM COMPOSTO WHERE ID_ARTIGO = :ARTIGO AND QUANTIDADE <> FLOOR(QUANTIDADE)",
                      {{"ARTIGO", article}});
}

// As much as so many compositions hold. Where the user has changed whole pieces, they may not go into each alike.
static long double QuantityIn(long double units, const TDocLine &component)
{
    const long double quantity = Multiplied(component.tie.each, units);
    const bool splits = IsWhole(component.quantity) && !IsWhole(quantity) && ComesInPieces(component.article);
    return splits ? std::max(1.0L, VarRound(quantity, 0)) : quantity;
}

static void FollowWithTaxes(TSale &sale, int row)
{
    TDocLines &lines = sale.doc.lines;
    SetEcoTxQt(lines, row, sale.exemption);
    for (TDocLine &tax : lines.rows) {
        if (!tax.IsEcoTax() || !tax.BelongsTo(lines.rows[size_t(row)]))
            continue;
        LimitQuantity(sale, tax);
        Faz_Total(tax, lines.pricing);
    }
}

// How many compositions the title sells, or sold before it held only parts.
static long double UnitsMeant(const TDocLines &lines, int title)
{
    const TDocLine &line = lines.rows[size_t(title)];
    const bool lostNumber = line.quantity == 0 && line.source.line != 0 && line.kind == TLineKind::Own;
    return lostNumber && line.tie.each > 0 ? line.tie.each : UnitsOf(lines, title);
}

// Puts the title in its row, and gives its components as much as so many compositions hold.
static TVerdict PutTitle(TSale &sale, int row, const TDocLine &title, TLineAsk &ask)
{
    TDocLines lines = sale.doc.lines;
    const TDocLine old = lines.rows[size_t(row)];
    // A title that was taken from another document has no number while it holds only parts.
    const bool lostNumber = IsImportedLine(sale, title) && old.quantity == 0 && title.quantity != 0;
    const long double before = lostNumber ? UnitsMeant(lines, row) : UnitsOf(lines, row);
    lines.rows[size_t(row)] = title;
    const long double now = UnitsOf(lines, row);
    const bool sellsAsMany = now == before && !lostNumber;
    std::vector<int> changed;
    for (const int under : sellsAsMany ? std::vector<int>() : RowsUnder(lines, row)) {
        TDocLine &line = lines.rows[size_t(under)];
        if (line.kind != TLineKind::Component || line.quantity == 0)
            continue;
        const int owner = OwnerRow(lines, under);
        const long double whole = QuantityIn(UnitsOf(lines, owner), line);
        // A quantity that the user chose stays: fewer compositions may lower it, and more do not raise it.
        const bool isOwn = !lostNumber && line.quantity != QuantityIn(UnitsOf(sale.doc.lines, owner), line);
        // In lines from another document it gives way once he types the number that the title had lost, or more
        // compositions than there were when he chose it.
        const bool asksForWhole =
            line.source.line != 0 && ((lostNumber && now == before) || UnitsOf(lines, owner) > line.tie.ownUnits);
        if (line.tie.own != 0 && !asksForWhole)
            line.quantity = UnitsOf(lines, owner) < line.tie.ownUnits ? std::min(line.tie.own, whole) : line.tie.own;
        else if (now < before)
            line.quantity = std::min(line.quantity, whole);
        else if (!isOwn)
            line.quantity = whole;
        LimitQuantity(sale, line);
        if (const TVerdict refusal = FitSerialNumbers(line, ask))
            return refusal;
        Faz_Total(line, lines.pricing);
        changed.push_back(under);
    }
    sale.doc.lines = std::move(lines);
    for (const int component : changed)
        FollowWithTaxes(sale, component);
    return {};
}

// What was typed for all holds for each further one, as long as that splits no piece.
static void NoteEach(const TDocLines &lines, int row, TDocLine &line)
{
    const int owner = OwnerRow(lines, row);
    if (line.kind != TLineKind::Component || owner < 0 || line.quantity == lines.rows[size_t(row)].quantity)
        return;
    // Its source says what is in each.
    if (line.source.line != 0) {
        line.tie.ownUnits = UnitsMeant(lines, owner);
        line.tie.own = line.quantity == QuantityIn(line.tie.ownUnits, line) ? 0 : line.quantity;
        return;
    }
    const long double units = UnitsOf(lines, owner);
    const bool divides = IsWhole(line.quantity / units) || !IsWhole(line.quantity);
    if (divides)
        line.tie.each = line.quantity / units;
    line.tie.own = divides ? 0 : line.quantity;
    line.tie.ownUnits = units;
}

TVerdict PutSaleLine(TSale &sale, int row, TDocLine line, TLineAsk &ask, TTypedPrice typed)
{
    TDocLines &lines = sale.doc.lines;
    const bool isNew = row == std::ssize(lines.rows);
    const bool isTitle = !isNew && lines.rows.at(size_t(row)).tie.isTitle;
    if (!isNew) {
        // Whatever is put there keeps its place among the others.
        line.kind = lines.rows.at(size_t(row)).kind;
        line.tie = lines.rows.at(size_t(row)).tie;
        // What a composition costs is the sum of its components.
        if (isTitle && lines.rows.at(size_t(row)).IsText())
            line.price = {};
    }
    TVerdict refusal = CheckSaleLine(sale, line, ask, typed);
    if (!isNew)
        NoteEach(lines, row, line);
    // A component that is left blank would pass for the end of its composition, and one without a quantity is sold
    // once.
    const bool isEmptied =
        !isNew && !isTitle && line.kind != TLineKind::Own && line.HasNoText() && !lines.rows[size_t(row)].HasNoText();
    const bool isTakenBack = isTitle && line.quantity == 0 && lines.rows[size_t(row)].quantity != 0;
    const bool leaves = isEmptied || isTakenBack || (!isTitle && TakesFromSource(sale, line) && line.quantity == 0);
    if (!refusal && isTitle && !leaves)
        refusal = PutTitle(sale, row, line, ask);
    if (refusal) {
        refusal->row = row;
        return refusal;
    }
    if (isNew)
        lines.rows.emplace_back();
    lines.rows.at(size_t(row)) = line;
    if (leaves)
        RemoveLine(lines, row);
    else
        FollowWithTaxes(sale, row);
    Faz_Total_FIM(sale);
    return {};
}

// With the last imported line gone, another client and another source may be chosen.
static void ForgetUndoneImport(TSale &sale)
{
    if (std::ranges::all_of(sale.doc.lines.rows, [](const TDocLine &line) {
            return line.source.associated == 0 || line.source.line == TLineSource::Copied;
        }))
        sale.imported = false;
}

int DeleteSaleLine(TSale &sale, int row)
{
    TDocLines &lines = sale.doc.lines;
    int first = RowThatGoesWith(lines, row), name = first - 1;
    while (name >= 0 && !NamesSource(lines.rows[size_t(name)]))
        --name;
    const bool namedGoods = name >= 0 && NamesCopiedGoods(lines, name);
    RemoveLine(lines, row);
    if (namedGoods && !NamesCopiedGoods(lines, name)) {
        lines.rows.erase(lines.rows.begin() + name);
        first = name;
    }
    ForgetUndoneImport(sale);
    Faz_Total_FIM(sale);
    return first;
}

bool NamesSource(const TDocLine &line)
{
    return line.source.associated != 0 && line.source.doc == 0 && line.IsText();
}

bool NamesCopiedGoods(const TDocLines &lines, int row)
{
    const auto below = lines.rows.begin() + row + 1;
    return lines.rows.at(size_t(row)).source.line == TLineSource::Copied
           && std::any_of(below, std::find_if(below, lines.rows.end(), NamesSource), [](const TDocLine &line) {
                  return line.Counts() && !line.movesStock && line.source.line == 0;
              });
}

bool GivesReason(const TSale &sale, const TDocLine &line)
{
    return sale.IsNew() && sale.Type() == ClientType::CreditNote && NamesSource(line)
           && line.description.startsWith(ReasonOpening);
}

TVerdict ChangeReason(TSale &sale, int row, const QString &reason)
{
    if (reason.isEmpty())
        return TRefusal{"O motivo é obrigatório.", "DESCRICAO"};
    TDocLine &changed = sale.doc.lines.rows.at(size_t(row));
    changed.description = ReasonOpening + reason;
    for (TDocLine &line : sale.doc.lines.rows) {
        if (line.source.associated == changed.source.associated && !line.reason.isEmpty())
            line.reason = reason;
    }
    sale.emissionReason = reason;
    return {};
}

void DeleteSourceLines(TSale &sale, int associated)
{
    std::vector<TDocLine> &rows = sale.doc.lines.rows;
    const auto isFromThere = [associated](const TDocLine &line) { return line.source.associated == associated; };
    for (auto line = std::ranges::find_if(rows, isFromThere); line != rows.end();
         line = std::ranges::find_if(rows, isFromThere))
        RemoveLine(sale.doc.lines, int(line - rows.begin()));
    ForgetUndoneImport(sale);
    Faz_Total_FIM(sale);
}

// Where a document takes only some components of another's composition, its title does not count whole ones.
static void CountCompositions(TSale &sale)
{
    TDocLines &lines = sale.doc.lines;
    for (TDocLine &title : lines.rows) {
        const TLineSource &source = title.source;
        if (!title.tie.isTitle || !title.IsText() || source.IsWorkSheet() || source.doc == 0 || source.line == 0)
            continue;
        auto &from = sale.compositions[source.doc];
        if (!from)
            from = std::make_shared<const TDocLines>(LoadClientDoc(source.doc).value_or(TClientDoc()).lines);
        const auto stored = std::ranges::find(from->rows, source.line, &TDocLine::code);
        if (stored == from->rows.end())
            continue;
        const long double units = UnitsTaken(*from, int(stored - from->rows.begin()), lines, title.quantity);
        // No composition holds this title, so the place for its share keeps the number that it loses.
        if (title.kind == TLineKind::Own && title.quantity != 0)
            title.tie.each = title.quantity;
        title.quantity = units <= source.open ? units : 0;
    }
}

void Faz_Total_FIM(TSale &sale)
{
    TDocLines &lines = sale.doc.lines;
    for (TDocLine &line : lines.rows) {
        if (lines.pricing.includesVAT && line.Counts())
            Faz_Total(line, lines.pricing);
    }
    if (sale.imported)
        CountCompositions(sale);
    if (sale.Type() == ClientType::CreditNote) {
        GiveBackAsCharged(lines);
        sale.doc.exemptDiscounts = ExemptDiscountsTakenBack(lines);
    }
    MakeVATAddUp(lines);
    sale.doc.totals = SaleTotals(lines, sale.doc.ExemptDiscounts());
}

void SetExchangeRate(TSale &sale, long double rate)
{
    TDocLines &lines = sale.doc.lines;
    lines.pricing.exchangeRate = rate;
    for (TDocLine &line : lines.rows) {
        line.price = lines.pricing.InBoth(line.price.first);
        Faz_Total(line, lines.pricing);
    }
    Faz_Total_FIM(sale);
}

bool ChangeLineVAT(TSale &sale, TDocLine &line, TLineAsk &ask)
{
    if (IsImportedLine(sale, line) || (!sale.mayChangePrices && !ask.Authorise("Alterar IVA")))
        return false;
    const auto vat = ReadVATRate(ask.ChooseVATRate(line.vat.rate));
    if (!vat)
        return false;
    line = WithRate(sale, line, *vat);
    if (sale.exemption && vat->rate == 0)
        sale.exemption = vat;
    return true;
}

void Exempt(TSale &sale, const TLineVAT &reason)
{
    sale.exemption = reason;
    for (TDocLine &line : sale.doc.lines.rows) {
        ExemptLine(sale, line);
        Faz_Total(line, sale.doc.lines.pricing);
    }
    Faz_Total_FIM(sale);
}

bool DeclareExempt(TSale &sale, TLineAsk &ask)
{
    if (!sale.mayChangePrices && !ask.Authorise("Alterar IVA"))
        return false;
    const auto exempts = [](const std::optional<TLineVAT> &vat) {
        return vat && vat->rate == 0 && !vat->exemptionCode.isEmpty();
    };
    auto vat = OnlyExemptRate();
    if (!exempts(vat))
        vat = ReadVATRate(ask.ChooseExemptRate());
    if (!exempts(vat))
        return false;
    LiftExemption(sale);
    Exempt(sale, *vat);
    return true;
}

void LiftExemption(TSale &sale)
{
    sale.exemption.reset();
    const TPricing &pricing = sale.doc.lines.pricing;
    for (TDocLine &line : sale.doc.lines.rows) {
        const auto before = std::exchange(line.exempted, std::nullopt);
        if (!before)
            continue;
        if (line.HasTerms() && line.vat.rate == 0) {
            line.price = pricing.InBoth(PriceWithVAT(pricing, line, *before));
            line.vat = *before;
            Faz_Total(line, pricing);
        }
        // One that was exempt before may still be taxed.
        if (line.vat.rate != 0 || !line.taxed || line.taxed->vat.rate == 0)
            line.taxed.reset();
    }
    Faz_Total_FIM(sale);
}
