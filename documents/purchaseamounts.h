#pragma once

#include <QString>

// What was bought. A later purchase may gather the lines of others and charge them again: each line counts once, under
// the first that charged it, so that the figures of a period that has passed stay as they were. The header is D, and
// "#" stands for the currency.
namespace Purchased {

// The condition on D.
QString Counted();

// With their signs.
QString Total();
QString Base();
QString VAT();
QString Withholding();

// The other way round, for a list of documents in which each line stands under the last that has it: whether something
// of D was not taken by a later one, and what that comes to, with its sign. A list of some documents alone says which
// later ones it has, as a condition on K.
QString HasOwn();
QString OwnTotal(const QString &listed = "TRUE");
QString OwnSettled();
QString OwnVAT(const QString &listed = "TRUE");
QString OwnWithholding(const QString &listed = "TRUE");

// Instead of a table: the lines of the company's purchases between :DE and :ATE, each under the one that counts for it.
// CODIGO_FORNECEDOR, CODIGO_TIPO, CODIGO_DUMP, ID_ARTIGO, and with their signs QUANTIDADE and LIQUIDO.
QString Lines();

}  // namespace Purchased
