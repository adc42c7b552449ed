/*
 * Checks how lines read from the database are tied to the line they belong to: a tax to its
 * article, a component to its kit. TieStoredLines works on the rows in place, OwnerRow then tells
 * the owner, and StoredEcoTax must give back the marker that was read.
 */
#include "documents/linefamilies.h"

#include <gmock/gmock.h>

using testing::ElementsAreArray;

TEST(LineFamilies, StoredLinesOfAllAgesKnowWhatTheyBelongTo)
{
    // In a stored line ecoTax holds a tax's key, Part for a line that belongs to one above it, or
    // 0 for a line of its own.
    constexpr int Tax = 7, Part = -1;
    const auto goods = [](int ecoTax) { return TDocLine{.article = 5, .quantity = 2, .ecoTax = ecoTax}; };
    constexpr int Assembled = 8;
    const TDocLine assembled{.article = Assembled, .quantity = 1, .ecoTax = Part}, pack = goods(Part);
    const auto text = [](const char *words, int ecoTax) { return TDocLine{.description = words, .ecoTax = ecoTax}; };
    // A kit ends with a line that is just a no-break space, marked as a part.
    const TDocLine tax{.description = "Ecovalor", .quantity = 2, .ecoTax = Tax}, end = text("\u00A0", Part);
    const TDocLine source{.description = "Orçamento nº 1", .source = {.associated = 3}};
    const struct
    {
        const char *name;
        std::vector<TDocLine> stored;
        // Row indexes, with -1 for no owner. In "a kit" the title is row 0, the article in row 1
        // belongs to it, and the tax in row 2 belongs to that article, hence -1, 0, 1.
        std::vector<int> owners;
    } cases[] = {
        {"taxes after notes", {goods(0), tax, text("2x Copo", Part), tax, goods(0)}, {-1, 0, 0, 0, -1}},
        {"a kit", {text("Kit", 0), goods(Part), tax, goods(Part), end, goods(0)}, {-1, 0, 1, 0, 0, -1}},
        {"notes in a kit", {text("Kit", 0), assembled, text("0,5x Copo", Part), end}, {-1, 0, 1, 0}},
        {"kits in a kit, with one end for the last",
         {text("Cabaz", 0), text("Kit", Part), goods(Part), end, goods(Part), text("Kit", Part), goods(Part), end},
         {-1, 0, 1, 1, 0, 0, 5, 0}},
        {"a pack in a kit that is named like a note",
         {text("Kit", 0), goods(Part), text("6x Cerveja", Part), pack, end, goods(Part), end},
         {-1, 0, 0, 2, 2, 0, 0}},
        {"from before ends were stored",
         {text("Cabaz", 0), text("Kit", Part), goods(Part), text("Kit", Part), goods(Part), goods(0)},
         {-1, 0, 1, 0, 3, -1}},
        {"components that were taken without their title",
         {source, goods(Part), goods(0), tax, goods(Part), tax},
         {-1, -1, -1, 2, -1, 4}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        TDocLines lines{c.stored};
        // Only the article's key tells an assembled article from a plain one, so the caller
        // supplies that test.
        TieStoredLines(lines.rows, [](int article) { return article == Assembled; });
        std::vector<int> owners, ecoTaxes, stored;
        for (int row = 0; row < std::ssize(lines.rows); ++row) {
            owners.push_back(OwnerRow(lines, row));
            ecoTaxes.push_back(StoredEcoTax(lines.rows[size_t(row)]));
            stored.push_back(c.stored[size_t(row)].ecoTax);
        }
        EXPECT_THAT(owners, ElementsAreArray(c.owners));
        // Tying must lose nothing, or saving a loaded document would change its old lines.
        EXPECT_EQ(ecoTaxes, stored);
    }
}
