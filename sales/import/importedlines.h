#pragma once

#include "sales/import/sourcedoc.h"
#include "sales/lineask.h"
#include "sales/sale.h"

// What a sale copies from the source that it imports. Nothing is written: the lines carry links, by which the posting
// checks and books what they take.

// Seller, terms, addresses, reference and notes, if the user or the preferences want them. False when the user does
// not.
bool Importa_Extra(TSale &sale, const TSourceDoc &source, TAsk &ask);

// "Fatura nº 1 2601/000123 de 02-03-2026"; a document that was written by hand goes by the number on its paper.
QString ReferenceText(const TSourceDoc &source);
// Appends a line of text that names the source and takes nothing from it.
void Insere_Linha_Referencia(TSale &sale, const QString &text, int associated, int line = 0);

// Whether the line of an invoice names a guide for the same goods, or that of a guide an invoice, which still holds.
bool NamesOtherPaper(const TClientDoc &doc, const TDocLine &line);
// Whether the line names the invoice with which a guide's goods have left the stock, and are still out. The guide is a
// copy of it, and took nothing from it.
bool NamesDeliveredInvoice(const TClientDoc &guide, const TDocLine &line);

// Whether the sale moves the goods of a line that it takes from the source. They leave once, and what a guide or a
// debit note has not moved does not come back.
bool MovesGoodsOf(const TSale &sale, const TSourceDoc &source, const TDocLine &line);

// Appends what is still open of the chosen lines; of all, texts included, when none is chosen. An article and its
// recycling taxes come together, and a work sheet's labour always. The sale then counts as imported.
TVerdict Importa_Linhas(TSale &sale, const TSourceDoc &source, const QList<int> &chosen, TLineAsk &ask);
