/*
 * Turns account documents, document lines and settling documents into tables of finished text, for
 * whoever shows or prints them. Each table is built from a list of columns and one list of texts
 * for each row, matched by position alone, so a change of order in one must be made in the other.
 * Amounts, rates and dates are formatted here, and a row carries besides its texts only whether it
 * is cancelled and which column is red.
 */
#include "receivables/account/accounttables.h"

#include "documents/print/printtexts.h"
#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "platform/text/mask.h"

static constexpr Qt::Alignment Left = Qt::AlignLeft, Right = Qt::AlignRight, Centre = Qt::AlignHCenter;
static constexpr bool GivesWay = true;

QString AmountText(long double amount)
{
    return FormatMask(Company().mask1, amount);
}

QString AccountTitle(const TClient &client)
{
    return "Conta Corrente do Cliente: " + client.name;
}

std::vector<TTextTable::TColumn> AccountDocColumns(bool onlyPending)
{
    std::vector<TTextTable::TColumn> columns{
        {"Data emissão"},        {"Data vencim."},     {"Tipo docum."},  {"Número", Right},
        {"Total docum.", Right}, {"Liquidado", Right}, {"Estado atual"}, {"Referência", Left, GivesWay}};
    // The debt goes in at 6, between "Liquidado" and "Estado atual". DueColumn, TypeColumn and
    // SettledColumn lie before it and hold in both layouts; later columns move by one.
    if (onlyPending)
        columns.insert(columns.begin() + SettledColumn + 1, {"Dívida", Right});
    return columns;
}

QStringList DocTexts(const TAccountDoc &doc, bool onlyPending)
{
    QStringList texts{DateText(doc.issueDate), DateText(doc.dueDate),   doc.typeName,  FormatDocNumber(doc.number),
                      AmountText(doc.total),   AmountText(doc.settled), doc.stateName, doc.reference};
    // At the same place as its caption in AccountDocColumns, and under the same condition.
    if (onlyPending)
        texts.insert(SettledColumn + 1, AmountText(doc.Owed()));
    return texts;
}

TTextTable DocsTable(const std::vector<TAccountDoc> &docs, bool onlyPending, const QDate &today)
{
    TTextTable table{AccountDocColumns(onlyPending)};
    for (const TAccountDoc &doc : docs) {
        // Credits are never marked, nor is a document that falls due today, although the overdue
        // sum of the credit situation includes it.
        const bool overdue = doc.IsPending() && doc.Sign() > 0 && doc.dueDate < today;
        table.rows.push_back({DocTexts(doc, onlyPending), doc.IsCancelled(), overdue ? DueColumn : -1});
    }
    return table;
}

static QStringList LineTexts(const TDocLine &line, bool withVAT)
{
    QStringList texts{line.reference, line.description};
    // A text line fills two columns, so its row is shorter than the list of columns.
    if (line.IsText())
        return texts;
    // A price with its VAT put back may lie just below the half that it was typed as.
    constexpr long double Nudge = 0.000001L;
    // With two decimals, 0.12499999 would show as 0.12; nudged to 0.12500099 it shows as 0.13. A
    // price of zero is left alone, and the nudge goes only into the shown price, not into the
    // subtotal.
    const long double price = line.price.first * (withVAT ? line.vat.Factor() : 1);
    texts << FormatMask(Company().maskPr, price == 0 ? 0 : price + Nudge) << QuantityText(line.quantity) << line.unit;
    for (const long double discount : line.discounts)
        texts << RateText(discount);
    texts << RateText(line.vat.rate);
    // Goes with the "RET" column of LinesTable, which is there under the same condition. If only
    // one of them had it, the subtotal would stand under the wrong caption.
    if (!withVAT)
        texts << RateText(line.withholding);
    return texts << AmountText(withVAT ? price * line.quantity : line.subTotal.first);
}

TTextTable LinesTable(const TDocLines &lines)
{
    // Read once for captions and rows alike, so that both have the same number of columns.
    const bool withVAT = Company().pricesIncludeVAT;
    TTextTable table{{{"Referência"},
                      {"Descrição", Left, GivesWay},
                      {"Valor", Right},
                      {"Qtd", Right},
                      {"Und"},
                      {"Dsc", Right},
                      {"Dsc2", Right},
                      {"Dsc3", Right},
                      {"IVA", Right}}};
    if (!withVAT)
        table.columns.push_back({"RET", Right});
    table.columns.push_back({"Subtotal", Right});
    for (const TDocLine &line : lines.rows)
        table.rows.push_back({LineTexts(line, withVAT)});
    return table;
}

TTextTable SettlingTable(const std::vector<TSettlingDoc> &docs)
{
    TTextTable table{{{"Agr.", Centre},
                      {"Data emissão"},
                      {"Tipo doc."},
                      {"Número", Right},
                      {"Total docum.", Right},
                      {"Estado atual"},
                      {"Modo pagamento", Left, GivesWay},
                      {"Banco", Left, GivesWay},
                      {"Descrição", Left, GivesWay},
                      {"Data cheq."}}};
    for (const TSettlingDoc &settling : docs) {
        const TAccountDoc &doc = settling.doc;
        // No red column is given, so it stays at -1.
        table.rows.push_back({{settling.grouped ? "S" : "N", DateText(doc.issueDate), doc.typeName,
                               FormatDocNumber(doc.number), AmountText(doc.total), doc.stateName, settling.paymentMode,
                               settling.bank, settling.chequeNumber, DateText(settling.chequeDate)},
                              doc.IsCancelled()});
    }
    return table;
}
