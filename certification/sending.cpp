/*
 * Turns the stored number of a document's last sending into an outcome, for one document or as SQL
 * over many. Both ways split invoices by the same test, the issue date together with the start of
 * the sending run, because a number has to be read by the rules of the service that gave it. The
 * SQL pieces are conditions on a header aliased D, for the caller to put into its own query.
 */
#include "certification/sending.h"

#include "frame/data/rows.h"
#include "frame/data/sql.h"

#include <QStringList>

QString SendLogTitle(TSendLog log)
{
    static constexpr const char *Titles[] = {"Log de envios diretos de documentos para a AT",
                                             "Log de envios diretos de documentos de transporte para a AT",
                                             "Log de exportação e importação de documentos de transporte"};
    return Titles[int(log)];
}

// Until then invoices went to another service. Those of before may have been sent since.
static const QDate FirstOfThisService(2023, 1, 1);

// The run goes into the SQL as it stands, so it may be a number or a column such as D.LOG_ENV_DIR.
// A null column matches no run and gives false.
static QString IsRunOfThisService(const QString &run)
{
    return "EXISTS(SELECT 1 FROM LOG_ENV ENVIO WHERE ENVIO.LEV_ID = " + run
           + " AND ENVIO.LEV_DT_INI >= " + SQLDate(FirstOfThisService) + ')';
}

TATOutcome OutcomeInRun(TClientType type, const QDate &issueDate, int sendState, int run)
{
    const TATOperation operation = ATOperationOf(type);
    // RDB$DATABASE has a single row, so a row comes back exactly when the run is of this service.
    // An invoice of 2022-12-30 sent in a run begun on 2023-01-03 counts as new; in one begun on
    // 2022-12-31, as old.
    const bool old = operation == TATOperation::RegisterInvoice && issueDate < FirstOfThisService
                     && !ReadRow("SELECT 1 FROM RDB$DATABASE WHERE " + IsRunOfThisService(QString::number(run)));
    return OutcomeOf(old ? TATOperation::OldInvoice : operation, sendState);
}

QString SendingEndedIn(TATOutcomes outcomes)
{
    using enum TATOperation;
    using namespace ClientType;
    const QString invoices = SQLList(Invoicing);
    const QString since =
        " AND (D.DATA_EMISSAO >= " + SQLDate(FirstOfThisService) + " OR " + IsRunOfThisService("D.LOG_ENV_DIR") + ')';
    const QString before =
        " AND D.DATA_EMISSAO < " + SQLDate(FirstOfThisService) + " AND NOT " + IsRunOfThisService("D.LOG_ENV_DIR");
    const std::tuple<TATOperation, QString, QString> documents[] = {
        {RegisterInvoice, invoices, since},
        {OldInvoice, invoices, before},
        {RegisterWork, SQLList({Quote, ProForma, InternalOut, InternalIn, Order}), ""},
        {RegisterPayment, SQLList(Receipts), ""},
        {SendTransport, SQLList(Guides), ""},
    };
    QStringList conditions;
    for (const auto &[operation, types, period] : documents) {
        QStringList numbers;
        for (const int number : NumbersOf(operation, outcomes))
            numbers << QString::number(number);
        // An operation without numbers is left out, since IN () is not valid SQL. The + 0 keeps
        // Firebird from using an index on the type.
        if (!numbers.isEmpty())
            conditions << "D.EST_ENV_DIR IN (" + numbers.join(", ") + ") AND D.CODIGO_TIPO + 0 IN " + types + period;
    }
    return "(" + conditions.join(" OR ") + ')';
}

bool IsHeld(std::optional<TATOutcome> outcome)
{
    using enum TATOutcome;
    return outcome && IsOneOf(*outcome, {Registered, RegisteredBefore, HeldOtherwise});
}

bool MayHaveArrived(std::optional<TATOutcome> outcome)
{
    using enum TATOutcome;
    // RegisteredBefore and HeldOtherwise satisfy IsHeld too, so the two tests are not opposites.
    return outcome && IsOneOf(*outcome, {Unknown, RegisteredBefore, HeldOtherwise});
}

QString AtHomeCondition()
{
    constexpr int Portugal = 182;
    QStringList atHome;
    for (const char *country : {"(SELECT C.ID_NACION FROM CLIENTES C WHERE C.CODIGO_CLIENTE = D.CODIGO_CLIENTE)",
                                "D.DCC_ID_NACION_ENT", "D.DCC_ID_NACION_FAT", "D.DCC_ID_NACION_CAR"})
        atHome << QString("COALESCE(%1, 0) IN (0, %2)").arg(country).arg(Portugal);
    // Without a client the addresses are not looked at. With one, a country that is null or 0
    // counts as Portugal.
    return "(D.CODIGO_CLIENTE + 0 = 0 OR (" + atHome.join(" AND ") + "))";
}
