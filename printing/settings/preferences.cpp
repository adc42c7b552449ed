/*
 * Keeps invoicing preferences in two places: a row of PREF_FACT for each user and an application
 * property for the import option. FromColumns and ColumnsOf translate between columns and values
 * for both the stored and the effective settings. ReadPreferences shows one user's row as it is,
 * for editing, while InvoicingPreferences lays the current user's row over the one for AllUsers.
 * What the latter returns is therefore a mixture and not what should be written back for a user.
 */
#include "printing/settings/preferences.h"

#include "frame/data/appprops.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"

static const char *const ImportExtraSetting = "Import_Extra";

static TParams KeyOf(int user)
{
    return {{"ID_EMPRESA", CurrentCompanyId()}, {"CODIGO_UTILIZADOR", user}};
}

static TParams StoredColumns(int user)
{
    const auto row =
        ReadRow("SELECT * FROM PREF_FACT WHERE ID_EMPRESA = :ID_EMPRESA AND CODIGO_UTILIZADOR = :CODIGO_UTILIZADOR",
                KeyOf(user));
    return row ? row->Columns() : TParams();
}

static TInvoicingPreferences FromColumns(const TParams &columns, const QString &importExtra)
{
    const auto number = [&columns](const char *column) { return columns.value(column).toInt(); };
    // Supplier and Barcode pass; another number, such as 3 for Batch or an unknown 8, becomes
    // Internal.
    const auto reference = [&number](const char *column) {
        const auto kind = TReferenceKind(number(column));
        return kind == TReferenceKind::Supplier || kind == TReferenceKind::Barcode ? kind : TReferenceKind::Internal;
    };
    return {.sales = {.reference = reference("CLI_REFER"),
                      .project = number("CLI_PROJ"),
                      .priceList = number("CLI_PRECARIO"),
                      .seller = number("CLI_VEND"),
                      .paymentTerm = number("CLI_CONDPAG"),
                      .paymentMode = number("CLI_MODOPAG"),
                      .shippingMode = number("CLI_MODOEXP")},
            .purchases = {.reference = reference("FOR_REFER"),
                          .project = number("FOR_PROJ"),
                          .updatedPriceList = number("FOR_ACTPRECO"),
                          .movesNoStock = number("FOR_NMOVSTOCK") == 1,
                          .paymentTerm = number("FOR_CONDPAG"),
                          .costPrice = number("FOR_PRECOCUSTO") == 1,
                          .shippingMode = number("FOR_MODOEXP")},
            .importExtra = importExtra == "1"};
}

static TParams ColumnsOf(const TSalesPreferences &sales, const TPurchasePreferences &purchases)
{
    // A project of 0 is stored as null, whereas the other keys are stored with their 0.
    const auto keyOrNull = [](int key) { return key ? TSqlValue(key) : TSqlValue(); };
    return {{"CLI_REFER", sales.reference},
            {"CLI_PROJ", keyOrNull(sales.project)},
            {"CLI_PRECARIO", sales.priceList},
            {"CLI_VEND", sales.seller},
            {"CLI_CONDPAG", sales.paymentTerm},
            {"CLI_MODOPAG", sales.paymentMode},
            {"CLI_MODOEXP", sales.shippingMode},
            {"UTILIZ", 0},
            {"FOR_REFER", purchases.reference},
            {"FOR_PROJ", keyOrNull(purchases.project)},
            {"FOR_ACTPRECO", purchases.updatedPriceList},
            {"FOR_NMOVSTOCK", int(purchases.movesNoStock)},
            {"FOR_CONDPAG", purchases.paymentTerm},
            {"FOR_PRECOCUSTO", int(purchases.costPrice)},
            {"FOR_MODOEXP", purchases.shippingMode}};
}

TInvoicingPreferences InvoicingPreferences()
{
    static_assert(AllUsers == 0, "Those of one user come after them.");
    TParams columns;
    // RDB$DATABASE has exactly one row, so the left join yields a row, and with it the import
    // option, even when PREF_FACT has none. The subquery takes the first property that is not
    // empty from the highest user code, so the user's own comes before the company's. The outer
    // order is the reverse: the company's row comes first and the user's is laid over it.
    ForEachRow(
        "SELECT P.*, (SELECT FIRST 1 A.PROP1 FROM APP_PROPS A WHERE A.CODIGO_UTILIZADOR IN (:TODOS, :UTILIZADOR)"
        " AND A.PROPNAME = :NOME AND A.PROP1 <> '' ORDER BY A.CODIGO_UTILIZADOR DESC, A.ID) AS IMPORTA_EXTRA"
        " FROM RDB$DATABASE LEFT JOIN PREF_FACT P ON P.ID_EMPRESA = :EMPRESA"
        " AND P.CODIGO_UTILIZADOR IN (:TODOS, :UTILIZADOR) ORDER BY P.CODIGO_UTILIZADOR",
        {{"EMPRESA", CurrentCompanyId()},
         {"TODOS", AllUsers},
         {"UTILIZADOR", CurrentUserCode()},
         {"NOME", ImportExtraSetting}},
        [&columns](const TRow &row) {
            const bool own = row.Int("CODIGO_UTILIZADOR") != AllUsers;
            for (const auto &[name, value] : row.Columns().asKeyValueRange()) {
                // The company's row is taken whole, the user's only where it is above 0. With
                // price list 1 for the company, a user's 3 gives 3 and a user's 0 leaves 1. The
                // import option is the same in both rows, as the subquery has already chosen it,
                // so a user's "0" is not lost here.
                if (!own || value.toInt() > 0)
                    columns[name] = value;
            }
        });
    return FromColumns(columns, columns.value("IMPORTA_EXTRA").toString());
}

TInvoicingPreferences ReadPreferences(int user)
{
    return FromColumns(StoredColumns(user), GetAppProp(ImportExtraSetting, user).prop1);
}

void WritePreferences(int user, const TInvoicingPreferences &preferences)
{
    TTransaction transaction;
    TParams columns = ColumnsOf(preferences.sales, preferences.purchases);
    // The key columns are added only for an insert; an update gets them apart, to find the row.
    if (StoredColumns(user).isEmpty()) {
        columns.Add(KeyOf(user));
        InsertRow("PREF_FACT", columns);
    } else {
        UpdateRow("PREF_FACT", KeyOf(user), columns);
    }
    // Off is stored as "0" and not as an empty text, which the query in InvoicingPreferences
    // passes over: so a user's "0" prevails over the company's "1". A failed write must raise
    // here, or the columns would be committed without the option.
    if (!SetAppProp(ImportExtraSetting, {.prop1 = preferences.importExtra ? "1" : "0"}, user))
        throw EDatabaseError(EDatabaseError::Other, "Não foi possível guardar a opção.");
    transaction.Commit();
}
