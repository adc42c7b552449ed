/*
 * Checks the functions that turn values into SQL literals, and how the simple read functions
 * report errors. The literals must come out the same whatever the user's locale or time zone, and
 * text that is no number or date must be refused.
 */
#include "frame/data/sql.h"
#include "tests/support/testdatabase.h"

#include <gtest/gtest.h>

TEST(SqlLiteral, IsWhatTheDatabaseReads)
{
    const QLocale before;
    // Portuguese writes a decimal comma, so a literal that followed the locale would break the
    // SQL.
    QLocale::setDefault(QLocale(QLocale::Portuguese, QLocale::Portugal));
    // A null that has a type, unlike the invalid QVariant further down. It becomes Null, except in
    // SQLNum, which gives 0.
    const QVariant missing{QMetaType(QMetaType::QString)};
    const QDateTime evening(QDate(2024, 12, 31), QTime(21, 5, 9));
    const struct
    {
        QString literal;
        // 1.005 is stored as a double just below that value, yet must round to 1.01.
        const char *expected;
    } cases[] = {
        {SQLStr("O'Neil"), "'O''Neil'"},
        {SQLStr("\"a\""), "'\"a\"'"},
        {SQLStr(missing), "Null"},
        {SQLStr({}), "''"},
        {SQLNum(12.5, 2), "12.5"},
        {SQLNum(12.0, 2), "12"},
        {SQLNum(120.0, 0), "120"},
        {SQLNum(1.005, 2), "1.01"},
        {SQLNum("12,5", 2), "12.5"},
        {SQLNum(12.5L, 2), "12.5"},
        {SQLFloat(-5), "(-5)"},
        {SQLNum(missing, 2), "0"},
        {SQLFloat(1234.56), "1234.56"},
        {SQLFloat("1234,56"), "1234.56"},
        {SQLFloat(1e21), "1e+21"},
        {SQLFloat(2401000123.0), "2401000123"},
        {SQLFloat(missing), "Null"},
        {SQLDate(evening), "'12/31/2024'"},
        {SQLDate(evening, false), "12/31/2024"},
        {SQLDate("31-12-2024"), "'12/31/2024'"},
        {SQLDate(missing), "Null"},
        {SQLDateTime(evening), "'12/31/2024 21:05:09'"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(c.literal, c.expected);
    for (const char *text : {"1; DROP TABLE USERS", "1 OR 1=1"})
        EXPECT_THROW(SQLFloat(text), EDatabaseError) << text;
    EXPECT_THROW(SQLNum(QVariant(), 2), EDatabaseError) << "a failed read";
    EXPECT_THROW(SQLFloat(std::nan("")), EDatabaseError);
    EXPECT_THROW(SQLDate("hoje' OR '1'='1"), EDatabaseError);
    QLocale::setDefault(before);
}

TEST(SqlLiteral, DaysBeginAtMidnightWhereTheClockSkipsIt)
{
    const QByteArray zone = qgetenv("TZ");
    // On this day the Azores clock goes from 00:00 straight to 01:00, so midnight does not exist
    // as a local time.
    qputenv("TZ", "Atlantic/Azores");
    // The C library reads TZ again only when told to.
    tzset();
    for (const QVariant &day : {QVariant(QDate(2026, 3, 29)), QVariant("29-03-2026")})
        EXPECT_EQ(SQLDateTime(day), "'03/29/2026 00:00:00'");
    // A variable that was not set must be removed, not left empty.
    zone.isNull() ? qunsetenv("TZ") : qputenv("TZ", zone);
    tzset();
}

TEST(SqlFunctions, TellAFailureFromAMissingRow)
{
    const TTestDatabase database;
    // A failed read gives an invalid value; a missing row gives a valid one that is null.
    EXPECT_FALSE(GetFldVal("NADA", "", "X").isValid());
    EXPECT_EQ(GetFldValDef("NADA", "", "X", 7).toInt(), 7);
    const QVariant noRow = GetFldVal("USERS", "CODIGO_UTILIZADOR = 99", "NOME");
    EXPECT_TRUE(noRow.isValid() && noRow.isNull());
    EXPECT_EQ(GetCountVal("USERS", "*", "").toInt(), 1);
    EXPECT_THROW(GetCountVal("NADA", "*", ""), EDatabaseError);
    EXPECT_FALSE(TryExecSQL("UPDATE NADA SET X = 1"));
}
