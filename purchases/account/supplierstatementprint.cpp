/*
 * Builds the printable account of one supplier for a period and opens it in the preview.
 * PreviewSupplierStatement loads the movements and the totals, makes one row per movement, then
 * has either AddOwed or AddRunningBalance put in one more column. Both helpers pair table rows
 * with statement.movements by index, so they must run while the two lists still have the same
 * order and length.
 */
#include "purchases/account/supplierstatementprint.h"

#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/values/rounding.h"
#include "masterdata/parties/partyfacts.h"
#include "platform/forms/waitcursor.h"
#include "platform/text/mask.h"
#include "screens/output/printedtable.h"

// Counted from 0, so "Saldo" lands between "Total docum." (4) and "Liquidado", which moves on to
// 6.
static constexpr int BalanceColumn = 5;

static QString AmountText(long double amount)
{
    return FormatMask(Company().mask1, amount);
}

QString AnalysedPeriodText(const TPeriod &period)
{
    return "Período de " + DateText(period.from) + " até " + DateText(period.to);
}

static void AddRunningBalance(TPrintedTable &table, const TSupplierStatement &statement)
{
    table.columns.insert(BalanceColumn, {"Saldo", true});
    long double balance = statement.openingBalance;
    for (int row = 0; row < table.rows.size(); ++row) {
        // Rounded at each step with the mask that prints it, so the printed balances follow from
        // one another: an opening 100 with effects of 50 and -30 gives 150, then 120.
        balance = VarRound(balance + statement.movements[row].effect, Company().mask1);
        table.rows[row].insert(BalanceColumn, AmountText(balance));
    }
    // Prepended only after the loop, since an extra first row would shift the rows against the
    // movements. It ends at the balance, with six cells where the other rows have nine.
    table.rows.prepend({"", "", "Saldo anterior", "", "", AmountText(statement.openingBalance)});
}

static void AddOwed(TPrintedTable &table, const TSupplierStatement &statement)
{
    constexpr int OwedColumn = 6;
    table.columns.insert(OwedColumn, {"Dívida", true});
    for (int row = 0; row < table.rows.size(); ++row) {
        const TSupplierMovement &movement = statement.movements[row];
        // A movement without a settlement counts as settled by zero here, while its "Liquidado"
        // cell stays blank.
        const long double owed = movement.total - movement.settled.value_or(0);
        // The sign turns when effect and total have opposite signs: a total of 100 with 30 settled
        // shows 70, or -70 if the effect is negative.
        table.rows[row].insert(OwedColumn, AmountText(movement.effect * movement.total < 0 ? -owed : owed));
    }
}

void PreviewSupplierStatement(const TSupplier &supplier, const TPeriod &period, bool onlyPending)
{
    const TWaitCursor wait;
    const TSupplierStatement statement = LoadSupplierStatement(supplier.code, period, onlyPending);
    const TSupplierBalances balances = LoadSupplierBalances(supplier.code, period);
    TPrintedTable table{.title = SupplierAccountTitle(supplier),
                        .subTitle = AnalysedPeriodText(period) + (onlyPending ? " (Pendentes)" : ""),
                        .leftFacts = PartyFacts(SupplierKind(), supplier),
                        .rightFacts = CompanyFacts(),
                        .columns = {{"Data emiss."},
                                    {"Data vencim."},
                                    {"Tipo docum."},
                                    {"Número"},
                                    {"Total docum.", true},
                                    {"Liquidado", true},
                                    {"Situação atual"},
                                    {"Referência"}},
                        .summary = {{"Volume Compras", AmountText(balances.volume)},
                                    {"Saldo Atual", AmountText(balances.balance)},
                                    {"Total documentos", AmountText(balances.periodTotal)},
                                    {"Total em dívida", AmountText(balances.periodOwed)},
                                    {"Total consignações", AmountText(balances.consignments)}}};
    for (const TSupplierMovement &movement : statement.movements)
        table.rows << QStringList{DateText(movement.issueDate),
                                  DateText(movement.dueDate),
                                  movement.typeName,
                                  FormatDocNumber(movement.number),
                                  AmountText(movement.total),
                                  movement.settled ? AmountText(*movement.settled) : QString(),
                                  movement.stateName,
                                  movement.reference};
    if (onlyPending)
        AddOwed(table, statement);
    else
        AddRunningBalance(table, statement);
    PreviewTable(table, {.mailTo = EmailToShow(supplier)});
}
