/*
 * Runs the program's own SQL statements, account loaders and one of its windows over the open
 * database and prints the results as titled sections of sorted text. WriteFigures builds a year
 * and its four quarters and passes them to the helpers, which format values with CellText and
 * print through TFigures. The year comes from ServerNow, so the clock must already stand in the
 * year of the data. The current company must be loaded as well, because its id is bound in queries
 * and in inserted rows.
 */
#include "tests/year/figures.h"

#include "frame/company/company.h"
#include "mainwindow/alerts.h"
#include "masterdata/parties/balances.h"
#include "purchases/account/analiseforndlg2.h"
#include "purchases/account/supplieraccount.h"
#include "receivables/account/clientaccount.h"
#include "reports/rankings/rankings.h"
#include "reports/rebates/rebates.h"
#include "reports/reports.h"
#include "taxfiles/saft/saftanalyses.h"
#include "taxfiles/stock/stockfile.h"

#include <cmath>

namespace {

// To four decimals: versions may add up in another order.
QString CellText(const QVariant &value)
{
    // Rounding works on the scaled value: 12.34567 becomes 123456.7, then 123457, and prints as
    // 12.3457. Adding 0.0 turns a negative zero into a plain one, so -0.00001 prints as 0 and not
    // as -0.
    constexpr double Shown = 1e4;
    // A null has a mark of its own, so it stays distinct from a zero and from an empty text.
    if (value.isNull())
        return "-";
    if (value.typeId() == QMetaType::Double)
        return QString::number(std::round(value.toDouble() * Shown) / Shown + 0.0, 'g', 15);
    // Line breaks inside a text become single spaces, which keeps a row on one line of the output.
    return value.toString().simplified();
}

class TFigures
{
public:
    explicit TFigures(std::FILE *file) : m_file(file) {}

    void Write(const QString &title, QStringList lines)
    {
        // The list is taken by value, so sorting leaves the caller's own list as it was. Lines
        // that a caller put first, such as "credit", end up wherever the sort places them.
        lines.sort();
        std::fprintf(m_file, "== %s\n", qPrintable(title));
        for (const QString &line : lines)
            std::fprintf(m_file, "%s\n", qPrintable(line));
    }
    void WriteRows(const QString &title, const QString &sql, const TParams &params = {})
    {
        QStringList lines;
        TDatabase::Main().Rows(sql, params, [&lines](const TRow::TNames &names, const QVariantList &values) {
            QStringList cells;
            for (auto name = names.begin(); name != names.end(); ++name)
                cells << name.key() + '=' + CellText(values.at(name.value()));
            // Each cell carries its column's name and the cells are sorted, so a query that
            // returns the same columns in another order gives the same line.
            cells.sort();
            lines << cells.join(" | ");
            return true;
        });
        Write(title, lines);
    }

private:
    // Borrowed from the caller: it is written to but not closed here.
    std::FILE *m_file;
};

QString Named(const QString &what, const TPeriod &period)
{
    return what + ' ' + period.from.toString(Qt::ISODate) + ' ' + period.to.toString(Qt::ISODate);
}

QList<int> Keys(const QString &sql)
{
    QList<int> keys;
    for (const TRow &row : ReadRows(sql, {{"EMPRESA", Company().id}}))
        keys << row.At(0).toInt();
    return keys;
}

// Whose listing it is: 0 for one of everybody.
QList<int> PartiesOf(const QString &key)
{
    // The end of the key decides whose numbers are listed. An empty table gives an empty list, and
    // then the callers write no section for that key.
    if (key.endsWith(":Clientes"))
        return Keys("SELECT CODIGO_CLIENTE FROM CLIENTES ORDER BY 1");
    if (key.endsWith(":Fornec"))
        return Keys("SELECT CODIGO_FORNECEDOR FROM FORNECEDORES ORDER BY 1");
    if (key.endsWith("Art"))
        return Keys("SELECT ID_ARTIGO FROM ARTIGOS WHERE ID_ARTIGO > 0 ORDER BY 1");
    // One pass with party 0, which WriteListings leaves out of the title.
    return {0};
}

void WriteListings(TFigures &figures, const QList<TPeriod> &periods)
{
    for (const TReportEntry &report : AllReports()) {
        for (const QString &key : report.listing ? report.keys : QStringList()) {
            for (const int party : PartiesOf(key)) {
                // A report that asks for a period is written for all of them, the others just
                // once, under the first. The list must therefore hold at least one period, with
                // the whole year in front.
                for (const TPeriod &period : report.question ? periods : periods.first(1)) {
                    TReportRequest request{.key = key, .party = party, .period = period};
                    if (key.endsWith("_Sit"))
                        request.alertDays = 0;
                    figures.WriteRows(Named(key + (party ? ' ' + QString::number(party) : ""), period),
                                      report.listing(request).SQL());
                }
            }
        }
    }
}

void WriteRankings(TFigures &figures, const TPeriod &period)
{
    // The ranking brings its own parameters along with its SQL, so both go together to WriteRows.
    const auto write = [&](const QString &name, const TRanking &ranking) {
        figures.WriteRows(Named(name, period), ranking.sql, ranking.params);
    };
    write("best clients", BestClients(period));
    write("best suppliers", BestSuppliers(period));
    write("most profitable", MostProfitableArticles(period));
    write("most sold", ArticlesSold(period, true));
}

// Everybody earns something, under intervals that go again with the transaction.
void WriteRebates(TFigures &figures, const TPeriod &period)
{
    // Nothing commits this transaction. The listings have to run while it is open, or they would
    // not see the rows inserted below.
    const TTransaction transaction;
    for (const TRebate rebate : {TRebate::Sales, TRebate::Purchases, TRebate::Commissions}) {
        // Two intervals for each kind, one for each subtype, with the values 1 and 2 so that the
        // two can be told apart in the result. The minimum of -1e9 lets even negative totals reach
        // the interval.
        for (const int basis : {1, 2})
            InsertRow("RAPPEL_INTERV", {{"ID_EMPRESA", Company().id},
                                        {"RPL_TIPO", rebate},
                                        {"RPL_SUBTIPO", basis},
                                        {"RPL_VAL_MIN", -1e9},
                                        {"RPL_VAL_RAP", basis}});
        figures.WriteRows(Named(RebateTitle(rebate), period), RebateListing(rebate, period).SQL());
    }
}

void WriteClientAccounts(TFigures &figures)
{
    for (const int client : PartiesOf(":Clientes")) {
        const TClientAccount account = LoadClientAccount(client);
        const TCreditSituation &credit = account.credit;
        QStringList lines{"credit"};
        // The four amounts are appended to the "credit" line, which is the last one until
        // documents are added. The cast to double matters, since CellText rounds only values that
        // a QVariant holds as double.
        for (const long double amount : {credit.salesVolume, credit.consignments, credit.balance, credit.overdue})
            lines.last() += ' ' + CellText(double(amount));
        for (const TAccountDoc &doc : account.docs)
            lines << doc.typeName + ' ' + QString::number(doc.number) + ' ' + doc.stateName + ' '
                         + CellText(double(doc.total)) + ' ' + CellText(double(doc.Owed()));
        figures.Write("account of client " + QString::number(client), lines);
    }
}

QStringList PurchasedLines(int supplier, const TPeriod &period)
{
    // The window is never shown. Its date fields are filled and its button is clicked in code, so
    // the figures are those that its own handler loads.
    TAnaliseFornDlg2 window(LoadSupplier(supplier).value(), nullptr);
    window.DocDataDe->SetDate(period.from);
    window.DocDataAte->SetDate(period.to);
    window.btAtualizar->click();
    // This total is the label's text as the window formats it and does not pass through CellText.
    QStringList lines{"bought " + window.lbTotal->text()};
    TDataSet &rows = *window.DBGridLista->Rows;
    for (int row = 0; row < rows.RecordCount(); ++row) {
        QStringList cells;
        // These cells are not sorted and carry no names: their place in the line tells which field
        // they are, so changing this order changes every line.
        for (const char *field : {"DESCRICAO", "NUMERO", "REFERENCIA", "QUANTIDADE", "TOTALLN1", "TOTALLN2"})
            cells << CellText(rows.ValueAt(row, rows.FieldIndex(field)));
        lines << cells.join(" | ");
    }
    return lines;
}

void WriteSupplierAccounts(TFigures &figures, const TPeriod &period)
{
    for (const int supplier : PartiesOf(":Fornec")) {
        const TSupplierBalances balances = LoadSupplierBalances(supplier, period);
        const TSupplierStatement statement = LoadSupplierStatement(supplier, period, false);
        // "balances" has to be the last line when the amounts are appended below. The movements
        // come after them for the same reason.
        QStringList lines = PurchasedLines(supplier, period) << "balances";
        for (const long double amount : {balances.volume, balances.balance, balances.periodTotal, balances.periodOwed,
                                         balances.consignments, statement.openingBalance})
            lines.last() += ' ' + CellText(double(amount));
        for (const TSupplierMovement &movement : statement.movements)
            lines << movement.typeName + ' ' + QString::number(movement.number) + ' ' + movement.stateName + ' '
                         + CellText(double(movement.total)) + ' ' + CellText(double(movement.effect));
        figures.Write(Named("account of supplier " + QString::number(supplier), period), lines);
    }
}

// Balances and stock as they stood on one day. WriteFigures passes the last day of each period.
void WriteDay(TFigures &figures, const QDate &day)
{
    const QString of = ' ' + day.toString(Qt::ISODate);
    figures.WriteRows("balances of clients" + of, ClientBalancesSQL(day, 0));
    figures.WriteRows("balances of suppliers" + of, SupplierBalancesSQL(day));
    figures.WriteRows("stock" + of, StockAtDateStatement(day), {{"EMPRESA", Company().id}});
}

}  // namespace

void WriteFigures(std::FILE *file)
{
    TFigures figures(file);
    const TPeriod year = YearPeriod(ServerNow().date().year());
    QList<TPeriod> periods{year};
    // Quarters start in months 1, 4, 7 and 10. For April, three months on is 1 July, and one day
    // back gives 30 June, so the length of the months needs no table.
    for (int month = 1; month <= 12; month += 3)
        periods << TPeriod{{year.from.year(), month, 1}, QDate(year.from.year(), month, 1).addMonths(3).addDays(-1)};

    WriteListings(figures, periods);
    // Stands outside the loop over periods because a client's account is loaded without one.
    WriteClientAccounts(figures);
    for (const TPeriod &period : periods) {
        WriteRankings(figures, period);
        WriteRebates(figures, period);
        WriteSupplierAccounts(figures, period);
        WriteDay(figures, period.to);
        for (const TSaftAnalysis analysis : {TSaftAnalysis::Clients, TSaftAnalysis::Articles, TSaftAnalysis::Documents,
                                             TSaftAnalysis::ClientsABC, TSaftAnalysis::ArticlesABC})
            figures.WriteRows(Named("audit analysis " + QString::number(int(analysis)), period),
                              SaftAnalysisStatement(analysis, period), {{"EMPRESA", Company().id}});
    }
    QStringList alerts;
    for (const TAlert &alert : Alerts()) {
        const TAlertCount count = CountAlert(alert);
        alerts << alert.text + ' ' + QString::number(count.count) + ' ' + CellText(count.amount);
    }
    figures.Write("alerts", alerts);
}
