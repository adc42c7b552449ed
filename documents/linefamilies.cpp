/*
 * Ties components, notes and recycling taxes to the line they belong to, and keeps those ties
 * right while lines are split or removed. In storage a family shows in the order of the rows and a
 * marker in ecoTax; TieStoredLines rebuilds it by walking the rows with a stack of open titles,
 * and StoredEcoTax gives the marker back. In memory a child's tie.parent equals its owner's
 * tie.id, with 0 for none. RowsUnder follows these links down and OwnerRow up, and the editing
 * functions build on both.
 */
#include "documents/linefamilies.h"

#include "documents/totals.h"
#include "frame/data/rows.h"
#include "frame/values/rounding.h"

#include <QRegularExpression>

#include <cmath>
#include <set>
#include <span>

// Stored in place of a recycling tax by all that belongs to a composition.
static constexpr int PartOfComposition = -1;

void TieTo(TDocLine &line, TDocLine &owner)
{
    static int lastId = 0;
    // An owner gets its id with its first child. The child's kind has to be set before the call,
    // as only a component makes its owner a title.
    if (owner.tie.id == 0)
        owner.tie.id = ++lastId;
    line.tie.parent = owner.tie.id;
    owner.tie.isTitle |= line.kind == TLineKind::Component;
}

bool HasNotes(int article)
{
    constexpr int AssembledAndPrinted = 2;
    return ReadValue("SELECT TIPO_COMPOSTO FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO", {{"ARTIGO", article}}).toInt()
           == AssembledAndPrinted;
}

namespace {

// Goes through the stored lines from the first to the last.
class TStoredTies
{
public:
    // The walk keeps pointers into rows, so nothing may be added or removed until it is done.
    TStoredTies(std::vector<TDocLine> &rows, bool (*hasNotes)(int article))
        : m_rows(rows), m_hasNotes(hasNotes), m_endsAreStored(std::ranges::any_of(rows, IsEnd))
    {
    }

    void TieAll()
    {
        for (size_t row = 0; row < m_rows.size(); ++row) {
            TDocLine &line = m_rows[row];
            if (line.ecoTax > 0)
                TieTax(line);
            else if (line.ecoTax == 0)
                Begin(line);
            else if (IsNote(line))
                TieNote(line);
            else
                TieComponent(line, row);
        }
        // Not sooner: the marker of the following row is read while tying.
        for (TDocLine &line : m_rows)
            line.ecoTax = std::max(0, line.ecoTax);
    }

private:
    static bool IsEnd(const TDocLine &line)
    {
        return line.ecoTax == PartOfComposition && line.article == 0 && line.HasNoText();
    }

    void Begin(TDocLine &line)
    {
        m_goods = &line;
        m_titles.clear();
        // Such a line only names the source document, so it opens no composition. Other lines
        // without an article might; they become titles once a component is tied to them.
        const bool namesSource = line.source.associated != 0 && line.source.doc == 0;
        if (line.article == 0 && !namesSource)
            m_titles.push_back(&line);
    }

    void TieTax(TDocLine &line)
    {
        line.kind = TLineKind::Tax;
        if (m_goods)
            TieTo(line, *m_goods);
    }

    // Under a title it could also be the title of a composition within the composition, such as "6x Cerveja".
    bool IsNote(const TDocLine &line) const
    {
        static const QRegularExpression quantity("^[0-9.,]+x ");
        // Outside a composition, text under an article is a note at once. Inside one it also has
        // to begin like "6x ", and hasNotes stands last so that it is asked only when the rest
        // fits.
        return m_goods && m_goods->article != 0 && line.article == 0 && line.IsText() && !line.HasNoText()
               && (m_titles.empty() || (quantity.match(line.description).hasMatch() && m_hasNotes(m_goods->article)));
    }

    void TieNote(TDocLine &line)
    {
        line.kind = TLineKind::Note;
        TieTo(line, *m_goods);
    }

    void TieComponent(TDocLine &line, size_t row)
    {
        // With A and B open and no stored ends, a new title C closes B and lands in A beside it.
        const bool isTitle = line.article == 0 && !line.HasNoText();
        // Earlier versions dropped the ends. There one composition within another ends where the next begins.
        if (isTitle && !m_endsAreStored && m_titles.size() > 1)
            m_titles.pop_back();
        // One end may serve several compositions.
        if (IsEnd(line) && (row + 1 == m_rows.size() || m_rows[row + 1].ecoTax != PartOfComposition))
            m_titles.resize(std::min<size_t>(1, m_titles.size()));
        line.kind = TLineKind::Component;
        // Units still belong to the composition around this line, because a title joins the stack
        // only below: 6 pieces in 2 units give 3 each.
        line.tie.each = line.quantity / Units();
        if (!m_titles.empty())
            TieTo(line, *m_titles.back());
        if (isTitle)
            m_titles.push_back(&line);
        else if (IsEnd(line) && !m_titles.empty())
            m_titles.pop_back();
        m_goods = &line;
    }

    // Of the innermost composition.
    long double Units() const
    {
        // Titles with quantity 0 are passed over, so that nothing is divided by 0; with none left,
        // 1 is used.
        const auto counted = std::ranges::find_if(m_titles | std::views::reverse,
                                                  [](const TDocLine *title) { return title->quantity != 0; });
        return counted == m_titles.rend() ? 1 : (*counted)->quantity;
    }

    std::vector<TDocLine> &m_rows;
    bool (*const m_hasNotes)(int article);
    const bool m_endsAreStored;
    std::vector<TDocLine *> m_titles;  // those that have not ended, from the outermost
    TDocLine *m_goods = nullptr;       // to which taxes and notes belong
};

}  // namespace

void TieStoredLines(std::vector<TDocLine> &rows, bool (*hasNotes)(int article))
{
    TStoredTies(rows, hasNotes).TieAll();
}

int StoredEcoTax(const TDocLine &line)
{
    const bool isPart = line.kind == TLineKind::Component || line.kind == TLineKind::Note;
    return isPart ? PartOfComposition : line.ecoTax;
}

std::vector<int> RowsUnder(const TDocLines &lines, int row)
{
    std::set<int> under;
    std::set<int> owners{lines.rows.at(size_t(row)).tie.id};
    owners.erase(0);
    // Repeats until no new owner turns up, so it needs no order among the rows. The result is
    // ascending, which RemoveLine, RowThatGoesWith and TakeEndAway rely on.
    for (size_t known = 0; known != owners.size();) {
        known = owners.size();
        for (int i = 0; i < std::ssize(lines.rows); ++i) {
            const TLineTie &tie = lines.rows[size_t(i)].tie;
            if (tie.parent == 0 || !owners.contains(tie.parent))
                continue;
            under.insert(i);
            if (tie.id != 0)
                owners.insert(tie.id);
        }
    }
    return {under.begin(), under.end()};
}

long double UnitsOf(const TDocLines &lines, int title)
{
    if (lines.rows.at(size_t(title)).quantity != 0)
        return lines.rows[size_t(title)].quantity;
    // An inner title of 0 inside one of 3 stands for 3.
    const int outer = OwnerRow(lines, title);
    return outer < 0 ? 1 : UnitsOf(lines, outer);
}

long double UnitsTaken(const TDocLines &source, int title, const TDocLines &lines, long double said)
{
    constexpr long double Noise = 1e-6L;
    const long double units = UnitsOf(source, title);
    std::vector<std::pair<long double, long double>> components;  // what there is of each, and what is taken
    std::set<long double> candidates;
    for (const int row : RowsUnder(source, title)) {
        const TDocLine &component = source.rows[size_t(row)];
        if (component.kind != TLineKind::Component || component.IsText())
            continue;
        long double taken = 0;
        for (const TDocLine &line : lines.rows)
            taken += line.source.line == component.code ? line.quantity : 0;
        components.emplace_back(component.quantity, taken);
        candidates.insert(VarRound(taken * units / component.quantity, 0));
    }
    // Pieces are not split: of eleven in three compositions, four or three are in each.
    const auto fits = [&](long double number) {
        return number > 0 && std::ranges::all_of(components, [&](const auto &component) {
                   const auto &[whole, taken] = component;
                   // Whole pieces may be off by less than one: one unit of 11 in 3 is 3.67, so 3
                   // and 4 both fit. Anything else has to match to within Noise.
                   const long double most = IsWhole(whole) && IsWhole(taken) ? 1 - Noise : Noise;
                   return std::fabs(taken - whole * number / units) <= most;
               });
    };
    if (fits(said))
        return said;
    // The candidates are sorted, so the smallest that fits wins; 0 means that no number explains
    // what was taken.
    const auto found = std::ranges::find_if(candidates, fits);
    return found == candidates.end() ? 0 : *found;
}

int OwnerRow(const TDocLines &lines, int row)
{
    const TDocLine &line = lines.rows.at(size_t(row));
    const auto owner = std::ranges::find_if(lines.rows, [&line](const TDocLine &one) { return line.BelongsTo(one); });
    return owner == lines.rows.end() ? -1 : int(owner - lines.rows.begin());
}

int RowThatGoesWith(const TDocLines &lines, int row)
{
    const int title = OwnerRow(lines, row);
    if (title < 0 || lines.rows.at(size_t(row)).kind != TLineKind::Component)
        return row;
    // What hangs under the line goes with it and is no reason to keep the title. If nothing else
    // there has text, the title goes too, and the question is asked again one level up.
    const std::vector<int> own = RowsUnder(lines, row);
    const auto saysSomething = [&](int other) {
        return other != row && !lines.rows[size_t(other)].HasNoText() && !std::ranges::binary_search(own, other);
    };
    return std::ranges::any_of(RowsUnder(lines, title), saysSomething) ? row : RowThatGoesWith(lines, title);
}

void RemoveLine(TDocLines &lines, int row)
{
    row = RowThatGoesWith(lines, row);
    std::vector<int> gone = RowsUnder(lines, row);
    // Keeps the rows ascending, so that erasing from the back leaves the remaining indexes valid.
    gone.insert(std::ranges::lower_bound(gone, row), row);
    for (const int each : gone | std::views::reverse)
        lines.rows.erase(lines.rows.begin() + each);
}

static TDocLine TakePart(TDocLine &line, long double quantity, const TPricing &pricing)
{
    TDocLine part = line;
    part.quantity = quantity;
    Faz_Total(part, pricing);
    line.quantity = VarRound(line.quantity - quantity, LineDecimals);
    // The rest is subtracted, not recalculated, so both parts add up to the old amount: 10.00 less
    // 3.33 is 6.67.
    line.subTotal = line.subTotal - part.subTotal;
    return part;
}

void PartLine(TDocLines &lines, int row, long double quantity)
{
    TDocLine &line = lines.rows.at(size_t(row));
    quantity = VarRound(quantity, LineDecimals);
    if (quantity >= VarRound(line.quantity, LineDecimals))
        return;
    std::vector<TDocLine> parts{TakePart(line, quantity, lines.pricing)};
    // The copy had the id of the rest and would have claimed its children; TieTo gives it a new
    // one when a tax follows.
    parts.front().tie.id = 0;
    // The rest keeps a number for each of its units.
    parts.front().serials = line.serials.first(std::max<qsizetype>(0, line.serials.size() - qsizetype(line.quantity)));
    // With 2 of 5 units split off and five serials, 3 units remain and 2 serials go to the part.
    // With only three serials the part gets none.
    line.serials.remove(0, parts.front().serials.size());
    for (const int under : RowsUnder(lines, row)) {
        if (!lines.rows[size_t(under)].IsEcoTax())
            continue;
        parts.push_back(TakePart(lines.rows[size_t(under)], quantity, lines.pricing));
        TieTo(parts.back(), parts.front());
    }
    // Last, since inserting shifts the rows and invalidates the reference held in line.
    lines.rows.insert(lines.rows.begin() + row, parts.begin(), parts.end());
}

// The blank line after the composition's last component. One may also end the last composition within it.
static void TakeEndAway(TDocLines &lines, int title)
{
    const std::vector<int> under = RowsUnder(lines, title);
    const int end = under.empty() ? title : under.back();
    if (end == title || !lines.rows[size_t(end)].HasNoText())
        return;
    // If the row before the end has text, the end may close an inner composition as well. The loop
    // climbs from there to the title's direct child, and if that is a title, the end is handed to
    // it instead of erased.
    int last = end - 1;
    const bool isShared = !lines.rows[size_t(last)].HasNoText();
    while (OwnerRow(lines, last) >= 0 && OwnerRow(lines, last) != title)
        last = OwnerRow(lines, last);
    if (isShared && lines.rows[size_t(last)].tie.isTitle)
        TieTo(lines.rows[size_t(end)], lines.rows[size_t(last)]);
    else
        lines.rows.erase(lines.rows.begin() + end);
}

// Its components go to the composition around it, or are on their own.
static void TakeTitleAway(TDocLines &lines, int title)
{
    TakeEndAway(lines, title);
    const int outer = OwnerRow(lines, title);
    const long double units = UnitsOf(lines, title), outerUnits = outer < 0 ? 1 : UnitsOf(lines, outer);
    for (TDocLine &line : lines.rows) {
        if (line.kind != TLineKind::Component || !line.BelongsTo(lines.rows[size_t(title)]))
            continue;
        // An inner title of 0 relied on these units. When a title of 3 goes and there is 1
        // outside, it takes the 3 itself, or its components would be counted for 1.
        if (line.tie.isTitle && line.quantity == 0 && units != outerUnits)
            line.quantity = units;
        line.tie.parent = lines.rows[size_t(title)].tie.parent;
        line.tie.each = line.quantity / outerUnits;
        line.kind = lines.rows[size_t(title)].kind;
    }
    lines.rows.erase(lines.rows.begin() + title);
}

void DropBlankLines(TDocLines &lines)
{
    for (int row = int(lines.rows.size()) - 1; row >= 0; --row) {
        const TDocLine &line = lines.rows[size_t(row)];
        // A blank title loses only itself and its end, and its components stay; other blank lines
        // go through RemoveLine, which may take their title along.
        if (line.tie.isTitle && line.HasNoText())
            TakeTitleAway(lines, row);
        else if (line.IsBlank())
            RemoveLine(lines, row);
    }
}

void FreeOrphans(TDocLines &lines)
{
    std::set<int> ids;
    for (const TDocLine &line : lines.rows)
        ids.insert(line.tie.id);
    for (TDocLine &line : lines.rows) {
        // The ids include 0 from lines that own nothing, so a parent of 0 needs its own test.
        if (line.kind == TLineKind::Component && (line.tie.parent == 0 || !ids.contains(line.tie.parent))) {
            line.kind = TLineKind::Own;
            line.tie.parent = 0;
        }
    }
}
