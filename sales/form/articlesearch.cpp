/*
 * Turns a typed or scanned text into article keys, by exact reference first and then, for typed
 * text, by a list from which the user picks. FindByKinds tries one kind of reference after another
 * and leaves the sale set to the one that matched; its callers wrap it in a rollback, so the
 * document's own setting survives. An empty optional from FindAndChoose means that nothing has the
 * reference, while a search without matches means that the user gave up. The public functions
 * differ in what they do with these two outcomes.
 */
#include "sales/form/articlesearch.h"

#include "documents/linerules.h"
#include "frame/company/company.h"
#include "frame/dialogs/seleccaodlg.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"

#include <QApplication>
#include <QScopedValueRollback>

static constexpr int DescriptionField = 1;
static constexpr int IgnoreUnknownArticleRight = 302;

TSelectionQuery ArticleQuery(TReferenceKind kind, const QString &text, bool byDescription)
{
    static const QHash<TReferenceKind, int> modes{{TReferenceKind::Internal, SelMode::Articles},
                                                  {TReferenceKind::Supplier, SelMode::ArticlesBySupplier},
                                                  {TReferenceKind::Barcode, SelMode::ArticlesByBarcode},
                                                  {TReferenceKind::Batch, SelMode::ArticlesByLot}};
    return {.mode = modes[kind],
            .companyId = CurrentCompanyId(),
            .field = byDescription ? DescriptionField : 0,
            .text = text};
}

static TSelectionQuery ArticleQuery(const TSale &sale, const QString &text, int field = 0)
{
    TSelectionQuery query = ArticleQuery(sale.referenceKind, text, field == DescriptionField);
    // Set for supplier orders alone; the public overload leaves it at its default.
    query.simpleArticles = sale.IsSupplierOrder();
    return query;
}

std::vector<TArticleKey> AskForArticles(const TSelectionQuery &query, bool several, QWidget *owner)
{
    TSeleccaoDlg selection(query, owner);
    selection.DBGridSel->SetMultiSelect(several);
    std::vector<TArticleKey> chosen;
    if (selection.ShowModal() == mrOk) {
        selection.ForEachSelected([&] {
            chosen.push_back(
                {selection.QuerySel->Value("ID_ARTIGO").toInt(), selection.QuerySel->Value("ID_LOTES_DUMP").toInt()});
        });
    }
    return chosen;
}

bool IsScanned(const QString &text)
{
    // Digits alone do not suffice: "1234567" counts as typed, "12345678" as scanned.
    return text.size() >= ShortestBarcode && std::ranges::all_of(text, [](QChar c) { return c.isDigit(); });
}

static std::optional<TScaleCode> ReadScaleLabel(const QString &typed)
{
    return Company().weightBarcodes ? ReadScaleCode(typed) : std::nullopt;
}

// Goods without a barcode, and those of the scales, go by the shop's own reference.
QList<TReferenceKind> KindsToTry(TReferenceKind kind, const QString &typed, bool scanned)
{
    if (kind == TReferenceKind::Barcode)
        return {kind, TReferenceKind::Internal};
    // With the kind at Supplier, a scanned "123" is tried as supplier's reference, barcode and
    // internal reference. Typed by hand, and no scale label, it is tried as supplier's reference
    // alone, since it is shorter than a barcode.
    if ((scanned || ReadScaleLabel(typed)) && kind != TReferenceKind::Internal)
        return {kind, TReferenceKind::Barcode, TReferenceKind::Internal};
    // With the kind at Internal a scan ends here too, as the internal reference is already the
    // first to be tried.
    return scanned || IsScanned(typed) ? QList{kind, TReferenceKind::Barcode} : QList{kind};
}

void TellUnknownArticle(const QString &typed, QWidget *owner)
{
    const auto scale = ReadScaleLabel(typed);
    const QString reference =
        scale ? "\r\rÉ uma etiqueta da balança: a \"Referência Interna\" do artigo tem de ser " + scale->reference + '.'
              : "";
    // Whoever scans looks at the goods, not at the screen.
    QApplication::beep();
    // A user with the right to ignore unknown articles gets the message without the alert.
    ShowGrlMessage("Artigo não encontrado.\r\r" + typed + reference, GrlKind::Warning, gbOk,
                   {.owner = owner, .alert = !HasOtherRight(IgnoreUnknownArticleRight)});
}

// Leaves the sale with the kind of reference that found them, or that was tried last.
static TArticleSearch FindByKinds(TSale &sale, const QString &typed, bool scanned)
{
    TArticleSearch search;
    // The first kind with a match ends the search, so a reference that is also another article's
    // barcode goes to the kind that stands earlier.
    for (const TReferenceKind tried : KindsToTry(sale.referenceKind, typed, scanned)) {
        sale.referenceKind = tried;
        search = FindSaleArticles(sale, typed);
        if (!search.matches.empty())
            break;
    }
    return search;
}

// Nothing when no article has the reference.
static std::optional<TArticleSearch> FindAndChoose(TSale &sale, const QString &typed, QWidget *owner,
                                                   bool scanned = false)
{
    // Restores the kind on return, not before: the list below still has to search by the kind that
    // found the matches.
    const QScopedValueRollback kind(sale.referenceKind);
    TArticleSearch search = FindByKinds(sale, typed, scanned);
    if (search.matches.empty())
        return std::nullopt;
    // Giving up in the list leaves the matches empty, but the search is returned all the same, so
    // that the caller does not report an unknown article.
    if (search.matches.size() > 1)
        search.matches = AskForArticles(ArticleQuery(sale, search.reference), false, owner);
    return search;
}

bool HasExactReference(TSale &sale, const QString &typed)
{
    const QScopedValueRollback kind(sale.referenceKind);
    return !FindByKinds(sale, typed, true).matches.empty();
}

TArticleSearch ChooseByExactReference(TSale &sale, const QString &typed, QWidget *owner)
{
    return FindAndChoose(sale, typed, owner, true).value_or(TArticleSearch());
}

bool MeansArticle(const QString &code, bool mayBeNumber, TReferenceKind kind)
{
    // Below the length of a barcode the number of a document takes precedence, and the database is
    // not asked.
    if (mayBeNumber && code.size() < ShortestBarcode)
        return false;
    // A sale of its own, so that the question leaves the open document untouched.
    TSale sale;
    sale.referenceKind = kind;
    try {
        return HasExactReference(sale, code);
    } catch (const EDatabaseError &) {
        return true;  // Whoever takes it says so, and names it.
    }
}

TArticleSearch ChooseByScan(TSale &sale, const QString &code, QWidget *owner)
{
    if (const auto found = FindAndChoose(sale, code, owner, true))
        return *found;
    TellUnknownArticle(code, owner);
    return {};
}

TArticleSearch ChooseByReference(TSale &sale, const QString &typed, QWidget *owner)
{
    // An empty text skips the exact search and opens the full list in the first round of the loop
    // below.
    if (const auto found = typed.isEmpty() ? std::nullopt : FindAndChoose(sale, typed, owner))
        return *found;
    // A long row of digits came from a scanner: a list of similar references would be of no use,
    // so the user is told at once.
    if (!IsScanned(typed)) {
        // What begins no reference may begin a description.
        for (const int field : {0, DescriptionField}) {
            // The reference goes first; the description gets its turn when no reference gives a
            // row. Asking RowExists beforehand avoids opening an empty list.
            const TSelectionQuery query = ArticleQuery(sale, typed, field);
            if (typed.isEmpty() || RowExists(query.SQL()))
                return {.matches = AskForArticles(query, true, owner)};
        }
    }
    TellUnknownArticle(typed, owner);
    return {};
}

TArticleSearch ChooseFromList(const TSale &sale, const QString &typed, QWidget *owner)
{
    return {.matches = AskForArticles(ArticleQuery(sale, typed), true, owner)};
}

TArticleSearch ChooseByDescription(const TSale &sale, const QString &typed, QWidget *owner)
{
    const TSelectionQuery query = ArticleQuery(sale, typed, DescriptionField);
    if (!typed.isEmpty() && !RowExists(query.SQL()))
        return {};
    return {.matches = AskForArticles(query, true, owner)};
}
