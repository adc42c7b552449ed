#include "frame/data/typedvalue.h"

#include "frame/company/numbering.h"
#include "frame/data/sql.h"
#include "tests/support/testdatabase.h"

#include <gtest/gtest.h>

#include <QLocale>

namespace {

const TField Amount{.name = "VALOR", .type = TFieldType::Float, .displayFormat = "#,##0.00 €"};
const TField Quantity{.name = "QTD", .type = TFieldType::Float, .displayFormat = "###,##0.###"};
const TField Count{.name = "N", .type = TFieldType::Integer};
const TField Number{.name = "NUMERO", .type = TFieldType::Float, .displayFormat = DocNumberMask};
const TField Moment{.name = "QUANDO", .type = TFieldType::DateTime};
const TField Name{.name = "NOME", .type = TFieldType::String};
const TField TaxNumber{.name = "NIF", .type = TFieldType::String, .caption = "NIF"};
const TField Active{.name = "ATIVO", .type = TFieldType::String, .displayFormat = "S=Sim;N=Não"};
const TField Notes{.name = "NOTAS", .type = TFieldType::Memo};

}  // namespace

class TypedValue : public testing::Test
{
protected:
    TypedValue()
    {
        ExecSQL(
            "CREATE TABLE T (ID INTEGER, VALOR DOUBLE PRECISION, QTD DOUBLE PRECISION, N INTEGER,"
            " NUMERO DOUBLE PRECISION, QUANDO DATE, NOME VARCHAR(40), NIF VARCHAR(20), ATIVO CHAR(1),"
            " NOTAS BLOB SUB_TYPE TEXT)");
        const QDate day(2026, 3, 4);
        const QVariantList rows[] = {
            {1, 25000, 1250, 25, 2601000007.0, QDateTime(day, QTime(0, 0)), "Oficina D'Avó & Filhos n.º 12",
             "501234560", "S", "Pagou\r\ncom atraso"},
            {2, 1250.5, 1.25, 1250, 2601000012.0, QDateTime(day, QTime(14, 30, 15, 400)), "Padaria Conceição",
             "PT 500 100 200", "N", "Urgente"},
            // Shown as 1,01 and 0,30.
            {3,
             1.005,
             0.3,
             -3,
             2501000012.0,
             QDateTime(day.addDays(1), QTime(0, 0)),
             "Silva, Oficina 7",
             "X123",
             {},
             {}},
            {4, 0.1 + 0.2, -1250.5, 0, 2501000123.0, QVariant(), "", "", "S", ""},
            {5, -1.005, 0, 7, QVariant(), QDateTime(QDate(2024, 3, 12), QTime(0, 0)), "100% de_algo", {}, "S", {}},
        };
        for (const QVariantList &row : rows) {
            QStringList names;
            QVariantMap params;
            for (const QVariant &value : row) {
                names << ":P" + QString::number(params.size());
                params["P" + QString::number(params.size())] = value;
            }
            ExecSQL("INSERT INTO T VALUES (" + names.join(", ") + ")", params);
        }
    }
    // The rows that the database finds, which must be those that are found without it.
    static std::string Found(const TField &column, const QString &text, TTypedValue::Match match)
    {
        const auto value = TTypedValue::Read(column, text, match);
        if (!value)
            return "refused";
        const TCondition where = value->Where(column.name, "P");
        QStringList found, matching;
        for (const TRow &row : ReadRows("SELECT ID FROM T WHERE " + where.sql + " ORDER BY ID", where.params))
            found << row.Text("ID");
        for (const TRow &row : ReadRows("SELECT ID, " + column.name + " FROM T ORDER BY ID")) {
            if (value->Matches(row.At(1)))
                matching << row.Text("ID");
        }
        EXPECT_EQ(found.join(' ').toStdString(), matching.join(' ').toStdString());
        return found.join(' ').toStdString();
    }

    TTestDatabase database;
};

TEST_F(TypedValue, FindsWhatTheColumnShows)
{
    using enum TTypedValue::Match;
    const struct
    {
        const char *name;
        const TField &column;
        const char *typed;
        TTypedValue::Match match;
        const char *rows;
        const char *understood = nullptr;
    } cases[] = {
        {"three digits behind a point are thousands", Amount, "25.000", Equal, "1", "25\u00a0000,00 €"},
        {"with the currency", Amount, "25000 €", Equal, "1"},
        {"thousands and decimals", Amount, "1.250,50", Equal, "2", "1\u00a0250,50 €"},
        {"the keypad's point", Amount, "1250.5", Equal, "2"},
        {"rounded as it is shown", Amount, "1,01", Equal, "3"},
        {"and not as it is not", Amount, "1,00", Equal, ""},
        {"below zero too", Amount, "-1,01", Equal, "5"},
        {"a sum that is a little off", Amount, "0,30", Equal, "4"},
        {"more decimals than are shown", Amount, "1,005", Equal, "3", "1,005"},
        {"from an amount that is shown", Amount, "1,01", AtLeast, "1 2 3"},
        {"up to it", Amount, "1,01", AtMost, "3 4 5"},
        {"an amount that begins so", Amount, "1250", Begins, "2"},
        {"an amount that is being typed", Amount, "1.250,", Begins, "2"},
        {"all its cents", Amount, "-1,", Begins, "5"},
        {"one decimal of two", Amount, "1250,5", Begins, "2"},
        {"another one", Amount, "1250,4", Begins, ""},
        {"no amount", Amount, "muito", Equal, "refused"},
        {"where three decimals are shown, the point starts them", Quantity, "1.250", Equal, "2"},
        {"a whole number", Count, "1.250", Equal, "2"},
        {"half of one", Count, "24,5", AtLeast, "1 2"},
        {"none is 24,5", Count, "24,5", Equal, ""},
        {"too long for one", Count, "5601234567892", Equal, "refused"},
        {"a document's number", Number, "2601/000007", Equal, "1", "2601/000007"},
        {"as it is printed", Number, "FT 2601/7", Equal, "1", "2601/000007"},
        {"by its end", Number, "12", Equal, "2 3", "12"},
        {"from one in any series", Number, "10", AtLeast, "2 3 4"},
        {"up to one", Number, "12", AtMost, "1 2 3"},
        {"an amount is none", Number, "12,00", Equal, "refused"},
        {"nor is a day", Number, "1/2", Contains, "refused"},
        {"by its series", Number, "2501/0", Begins, "3 4"},
        {"a day with all its hours", Moment, "4-3-26", Equal, "1 2", "04-03-2026"},
        {"with blanks", Moment, "04 03 2026", Equal, "1 2"},
        {"without anything between", Moment, "040326", Equal, "1 2"},
        {"the time that is shown", Moment, "04-03-2026 14:30:15", Equal, "2"},
        {"the minute", Moment, "04-03-2026 14:30", Equal, "2", "04-03-2026 14:30"},
        {"until the end of the day", Moment, "04/03/2026", AtMost, "1 2 5"},
        {"the beginning of a day", Moment, "4-3", Begins, "1 2"},
        {"a month", Moment, "*-03-2024", Like, "5"},
        {"a month as it is spoken", Moment, "março de 2026", Equal, "1 2 3", "03-2026"},
        {"from a month on", Moment, "4/2024", AtLeast, "1 2 3"},
        {"until its end", Moment, "03-2024", AtMost, "5"},
        {"a number is no day among other columns", Moment, "4.3", Contains, "refused"},
        {"with its year it is", Moment, "4.3.26", Contains, "1 2"},
        {"no date", Moment, "ontem", Equal, "refused"},
        {"without accents", Name, "padaria conceicao", Equal, "2"},
        {"each word for itself", Name, "oficina 12", Contains, "1"},
        {"in any order", Name, "12 oficina avo", Contains, "1"},
        {"signs are signs", Name, "100%*_algo", Like, "5"},
        {"longer than the column", Name, "Padaria Conceição Padaria Conceição Padaria Conceição", Begins, ""},
        {"a tax number with blanks", TaxNumber, "501 234 560", Equal, "1"},
        {"as it is printed", TaxNumber, "NIF PT501234560", Begins, "1"},
        {"stored with blanks", TaxNumber, "PT500100200", Equal, "2"},
        {"the word", Active, "não", Equal, "2", "Não"},
        {"the code that a layout has kept", Active, "S", Equal, "1 4 5", "Sim"},
        {"from Sim to Sim", Active, "Sim", AtLeast, "1 4 5"},
        {"a long text has the words", Notes, "pagou com atraso", Equal, "1"},
        {"a long text without accents", Notes, "úrgente", Begins, "2"},
        {"nothing", Name, "  ", Equal, "refused"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(Found(c.column, c.typed, c.match), c.rows);
        if (c.understood)
            EXPECT_EQ(TTypedValue::Read(c.column, c.typed, c.match)->Text(), c.understood);
    }
}

TEST(TypedDay, WithoutAYearIsBehindWhereNothingLiesAhead)
{
    SetServerClock([] { return QDateTime({2027, 8, 30}, {9, 0}); });
    for (const auto &[mayLieAhead, understood] : {std::pair{false, "15-09-2026"}, {true, "15-09-2027"}}) {
        const TField column{.name = "D", .type = TFieldType::DateTime, .mayLieAhead = mayLieAhead};
        EXPECT_EQ(TTypedValue::Read(column, "15/9", TTypedValue::AtLeast)->Text(), understood);
    }
    SetServerClock({});
}
