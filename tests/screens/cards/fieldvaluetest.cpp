/*
 * Checks how text typed in a field of a card becomes the value to store, and when a required field
 * counts as missing. ToFieldValue answers an empty optional for text that does not fit the field,
 * which is not the same as a null value.
 */
#include "screens/cards/fieldvalue.h"

#include <gtest/gtest.h>

TEST(FieldValue, TimesAsPeopleTypeThem)
{
    TEditField field;
    field.flags = Fld::TimeOfDay;
    // Three or four digits end in the minutes, so 930 is 09:30 and 970 is refused. Hours may pass
    // 24 but minutes stay below 60.
    const struct
    {
        const char *text;
        std::optional<QVariant> time;
    } cases[] = {
        {"9", "09:00:00"},
        {"930", "09:30:00"},
        {"1215", "12:15:00"},
        {"9:5", "09:05:00"},
        {" 23:59:07 ", "23:59:07"},
        {"", "00:00:00"},
        {"136:30:00", "136:30:00"},
        {"9:60", {}},
        {"970", {}},
        {"cedo", {}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.text);
        EXPECT_EQ(ToFieldValue(field, QString(c.text)), c.time);
    }
}

TEST(FieldValue, EmptyAndForeignValues)
{
    const auto value = [](TFieldType type, const QVariant &given, Fld::Flags flags = {}) {
        TEditField field;
        field.type = type;
        field.flags = flags;
        return ToFieldValue(field, given);
    };
    EXPECT_TRUE(value(TFieldType::DateTime, "")->isNull());
    EXPECT_EQ(value(TFieldType::Integer, ""), QVariant(0));
    EXPECT_EQ(value(TFieldType::String, "", Fld::TimeOfDay), QVariant("00:00:00"));
    EXPECT_FALSE(value(TFieldType::Integer, "1,5"));
    // Too large for 32 bits, so it is refused and not cut short.
    EXPECT_FALSE(value(TFieldType::Integer, "9999999999"));
    EXPECT_EQ(value(TFieldType::LargeInt, "9999999999"), QVariant(qint64(9999999999)));
    EXPECT_FALSE(value(TFieldType::DateTime, "x"));
    EXPECT_EQ(value(TFieldType::Float, "1,5"), QVariant(1.5));
}

TEST(FieldValue, NoneOfAPickListIsMissing)
{
    TEditField field;
    field.type = TFieldType::Integer;
    field.flags = Fld::Required;
    EXPECT_FALSE(IsMissing(field, 0));
    EXPECT_TRUE(IsMissing(field, QByteArray())) << "a picture that was taken out";
    field.lookup = "SELECT 1, 2 FROM RDB$DATABASE";
    field.keyField = field.displayField = "A";
    // With a pick list 0 means that nothing was picked, while in a plain number field it is a
    // value.
    EXPECT_TRUE(IsMissing(field, 0));
    EXPECT_FALSE(IsMissing(field, "7"));
}
