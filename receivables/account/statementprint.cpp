/*
 * Turns a client's statement into a printed table and opens the preview. TableOf builds the
 * heading, the facts, the credit summary and one row per line, using the window's columns. The
 * view then decides the rest: a statement of all documents gets a running balance, one of pending
 * documents gets a total owed at the end.
 */
#include "receivables/account/statementprint.h"

#include "documents/print/printtexts.h"
#include "masterdata/parties/partyfacts.h"
#include "receivables/account/accounttables.h"
#include "screens/output/printedtable.h"

// Needs one table row for each statement line, in the same order, because the balances are matched
// by index. That is why the opening row goes in only after the loop; put in earlier, it would
// shift every balance by one.
static void AddBalances(TPrintedTable &table, const TClientStatement &statement)
{
    constexpr int BalanceColumn = SettledColumn + 1;
    table.columns.insert(BalanceColumn, {"Saldo", true});
    for (qsizetype row = 0; row < table.rows.size(); ++row)
        table.rows[row].insert(BalanceColumn, AmountText(statement.lines[size_t(row)].balance));
    // The row is sized after the new column is in, so it has a cell for it.
    QStringList opening(table.columns.size());
    opening[TypeColumn] = "Saldo anterior";
    opening[BalanceColumn] = AmountText(statement.openingBalance);
    table.rows.prepend(opening);
}

// Adds up what is owed by the lines and by the account entries. Entries are never pending and so
// are missing from these lines; they are added from the statement's own sum and get a row to
// explain the difference. With entries of 50 and lines owing 100 and 30, the rows read 50 and 180.
static void AddOwedTotal(TPrintedTable &table, const TClientStatement &statement)
{
    const auto addRow = [&table](const QString &caption, long double amount) {
        QStringList row(table.columns.size());
        row[TypeColumn] = caption;
        // No column is inserted here, so the amount goes under the one that already follows
        // SettledColumn in the pending layout.
        row[SettledColumn + 1] = AmountText(amount);
        table.rows << row;
    };
    long double owed = statement.entries;
    for (const TClientStatement::TLine &line : statement.lines)
        owed += line.doc.Owed();
    if (statement.entries != 0)
        addRow("Lançamentos em conta", statement.entries);
    addRow("Total", owed);
}

static TPrintedTable TableOf(const TClientStatement &statement)
{
    const auto &[period, onlyPending] = statement.view;
    const TCreditSituation &credit = statement.credit;
    TPrintedTable table{.title = AccountTitle(statement.client),
                        .subTitle = "Período de " + DateText(period.from) + " até " + DateText(period.to)
                                    + (onlyPending ? " (Pendentes)" : ""),
                        .leftFacts = PartyFacts(ClientKind(), statement.client),
                        .rightFacts = CompanyFacts(),
                        .summary = {{{}, credit.state},
                                    {"Limite de crédito:", AmountText(credit.limit)},
                                    {"Volume Vendas:", AmountText(credit.salesVolume)},
                                    {"Total consign.:", AmountText(credit.consignments)},
                                    {"Saldo atual:", AmountText(credit.balance)},
                                    {"Saldo vencido:", AmountText(credit.overdue)}}};
    for (const TTextTable::TColumn &column : AccountDocColumns(onlyPending))
        table.columns << TPrintedColumn{column.caption, column.alignment == Qt::AlignRight};
    for (const TClientStatement::TLine &line : statement.lines)
        table.rows << DocTexts(line.doc, onlyPending);
    // Both helpers rely on the columns and rows filled above, so they come last.
    if (onlyPending)
        AddOwedTotal(table, statement);
    else
        AddBalances(table, statement);
    return table;
}

void PreviewClientStatement(const TClientStatement &statement)
{
    PreviewTable(TableOf(statement), {.mailTo = ConsentedEmail(statement.client.code, false)});
}
