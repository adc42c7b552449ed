#pragma once

#include "frame/dialogs/selectionquery.h"
#include "sales/articleline.h"

// From what the user typed or scanned to the articles that are meant. No matches: the user gave up, or has been told.

TSelectionQuery ArticleQuery(TReferenceKind kind, const QString &text, bool byDescription);
// Takes the only article that is found without asking.
std::vector<TArticleKey> AskForArticles(const TSelectionQuery &query, bool several, QWidget *owner);

inline constexpr int ShortestBarcode = 8;

// Digits only, and too many for a reference that somebody types.
bool IsScanned(const QString &text);
// The kinds among which to look for it, in this order. What a scanner has read may be a barcode or a label of the
// house, whatever kind the document is set to.
QList<TReferenceKind> KindsToTry(TReferenceKind kind, const QString &typed, bool scanned = false);
// What a scale prints names the article by its internal reference.
void TellUnknownArticle(const QString &typed, QWidget *owner);

// The one article with this reference; otherwise the user chooses among those that resemble it. A scanned code
// resembles nothing, but may be a barcode whatever the kind of reference is set to.
TArticleSearch ChooseByReference(TSale &sale, const QString &typed, QWidget *owner);
// For a code that is known to be scanned, however short: it resembles nothing.
TArticleSearch ChooseByScan(TSale &sale, const QString &code, QWidget *owner);
// The same without a word, for a list of references, and whether that would find any.
bool HasExactReference(TSale &sale, const QString &typed);
TArticleSearch ChooseByExactReference(TSale &sale, const QString &typed, QWidget *owner);
// Whether a code that was scanned into a text field means an article of the lines. A short one that may be a document's
// number is that, though an article may have it too.
bool MeansArticle(const QString &code, bool mayBeNumber, TReferenceKind kind = TReferenceKind::Internal);
// From the list, with what was typed of a reference as its search.
TArticleSearch ChooseFromList(const TSale &sale, const QString &typed, QWidget *owner);
// Nobody is asked when no description begins so.
TArticleSearch ChooseByDescription(const TSale &sale, const QString &typed, QWidget *owner);
