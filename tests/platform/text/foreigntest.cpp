/*
 * Checks how text, JSON and HTML from outside are cleaned, and that input which would cost too
 * much time or memory is refused. Ordinary content has to come through, so most tests pair an
 * accepted case with a refused one just beyond it. CostOf sets an upper bound on processor time,
 * which catches work that grows with the square of the input.
 */
#include "platform/text/foreign.h"
#include "platform/text/foreigntags.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QImage>
#include <QJsonObject>

#include <ctime>

// Processor time, in seconds, which other programs do not lengthen.
static double CostOf(const std::function<void()> &work)
{
    const std::clock_t start = std::clock();
    work();
    return double(std::clock() - start) / CLOCKS_PER_SEC;
}

TEST(Foreign, ALineKeepsWhatTheDatabaseCanHold)
{
    // Ł, ź and ș fall back to their base letters, while ç, ü, Ž and € stay and Greek passes
    // unchanged. A letter followed by a combining accent becomes one character, as e and U+0301
    // become é. Runs of blanks and line breaks shrink to one space, with none left at the ends.
    const std::pair<const char *, const char *> cases[] = {
        {"Łódź, Iași, Đakovo, İzmir, Győr", "Lódz, Iasi, Dakovo, Izmir, Gyor"},
        {"Conceição Müller “Ž” 5 €", "Conceição Müller “Ž” 5 €"},
        {"Jose\u0301 \u200BPe\u0301rez", "José Pérez"},
        {"\tRua A,\r\n    nº 1  B\u2028C\u0085D\n", "Rua A, nº 1  B C D"},
        {"Αθήνα \U0001F600", "Αθήνα \U0001F600"},
        {"12\u202F500‑3", "12 500-3"},
    };
    for (const auto &[text, line] : cases)
        EXPECT_EQ(ForeignLine(text).toStdString(), line);
    // One letter carries 65,536 marks of two alternating classes, which normalisation has to sort.
    EXPECT_LT(CostOf([] { ForeignLine("a" + QString("\u0301\u0323").repeated(32 * 1024)); }), 1);
}

TEST(Foreign, JsonOfEndlessValuesIsRefusedBeforeItTakesMemory)
{
    // Brackets and commas inside a text are not values and must not be counted.
    EXPECT_EQ(ReadForeignJson(R"({"a": "[{,:\"[[", "b": [1, {}]})")["a"].toString(), "[{,:\"[[");
    EXPECT_TRUE(ReadForeignJson("<html>").isNull());
    // In the last case the first text is a single escaped backslash, so the quote after it does
    // end the text. A counter that took that quote for an escaped one would believe the lists to
    // be inside a text and miss them.
    const struct
    {
        const char *name;
        QByteArray opening, value, closing;
    } cases[] = {{"numbers", "[", "0,", "0]"},
                 {"members", "{", "\"\":0,", "\"\":0}"},
                 {"lists", "[", "[],", "0]"},
                 {"lists behind texts", "[\"\\\\\",", "[],", "\"\\\"\"]"}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        const auto text = [&c](int count) { return c.opening + c.value.repeated(count) + c.closing; };
        // Two million values are refused and 249,000 are still read, so the limit lies between the
        // two.
        EXPECT_TRUE(ReadForeignJson(text(2'000'000)).isNull());
        EXPECT_LT(CostOf([&] { EXPECT_FALSE(ReadForeignJson(text(249'000)).isNull()); }), 5);
    }
}

TEST(Foreign, AParagraphIsCheapUnlessDirectionsOrMarksPileUp)
{
    const QString alternating = QString("aא").repeated(2000), accents = "a" + QString(QChar(0x301)).repeated(2000);
    // The limit applies to each paragraph: 4,000 letters of alternating direction are refused, yet
    // two lines of 400 pass. Marks count per letter, so two on each of 2,000 letters are fine and
    // 2,000 on one are not. Length alone does no harm, as the last case with 125,000 characters
    // shows.
    const std::pair<QString, bool> cases[] = {
        {alternating, false},
        {alternating.left(400) + '\n' + alternating.left(400), true},
        {QString("א1").repeated(2000), false},
        {QString("שלום 3, olá. ").repeated(100), true},
        {QString(QChar(0x202E)).repeated(2000), false},
        {accents, false},
        {QString("a\u0301\u0323").repeated(2000), true},
        {QString("Texto comprido, sem fim. ").repeated(5000), true},
    };
    for (const auto &[text, cheap] : cases)
        EXPECT_EQ(IsCheapToShow(text), cheap) << text.left(20).toStdString();
}

TEST(Foreign, APageOfTheCostliestKindIsReadSoon)
{
    const QString pictures = QString("<img src=\"data:image/png;base64,AAAA\">").repeated(500);
    EXPECT_FALSE(TForeignPage::Read(pictures + pictures, QFont()));
    // Not one of the 9,000 tags is closed. Searching for the end anew from each of them would
    // cross the ten million letters 9,000 times.
    const QString unclosed = QString("<img src=data:").repeated(9000) + QString(10'000'000, 'a');
    EXPECT_LT(CostOf([&] { TForeignPage::Read(unclosed, QFont()); }), 5);
    // A cell of 20480 by 20480 would stand for more than 419 million places in the table. The
    // variants hide such spans behind character references, quoted names or a comment inside a
    // title, where a plain search would miss them or lose its way.
    for (const char *tag :
         {"<blockquote>a", "<ul><li>a", "<table><tr><td colspan=20480 rowspan=20480>a", "<img src=x>",
          "<table><tr><td col&#115;pan=20480 rowsp&#97;n=20480>a", "<table><tr><td \"colspan\"=20480 'rowspan'=20480>a",
          "<p title='<!--StartFragment--><td colspan=20480 rowspan=20480>'>a",
          "<sty<link x>le>p b{color:red}</style><p><b>a", "<p style=\"color:red\"><b>a"}) {
        SCOPED_TRACE(tag);
        const int tags = int(QByteArray(tag).count('<'));
        // If these rules were kept, every element of the page would have to be matched against a
        // million of them.
        const QString rules = QString("p b{color:red}").repeated(500'000) + "</style>";
        const QString style = "<style>" + rules + "<\"style\">" + rules + "<sty&#108;e>p b{}</style>";
        EXPECT_LT(CostOf([&] {
                      // Dividing by the tags in the sample keeps the pages equally large: a sample
                      // of three is repeated 3,163 times, giving 9,489 tags besides the 500
                      // pictures.
                      EXPECT_TRUE(TForeignPage::Read(style + pictures + QString(tag).repeated(9490 / tags), QFont()));
                  }),
                  20);
        EXPECT_FALSE(TForeignPage::Read(QString(tag).repeated(20'000), QFont()));
    }
}

TEST(Foreign, APageKeepsItsTextsFormatsAndLinks)
{
    // Values come out in double quotes and names in small letters. Comments go, except the
    // fragment marks, and so do the style block, the picture that is not embedded and the colspan.
    // An attribute without a value gets "1", and a tag cut off at the end is closed.
    const struct
    {
        QString html;
        const char *kept;
    } cases[] = {
        {"a<br/>b<BR>c", "a<br />b<br>c"},
        {"<!DOCTYPE html><!-- <b> --><p align=center>x", "<p align=\"center\">x"},
        {"<a href='?a=1&b=\"2\"' title=\"x > y\">1 &lt; 2</a>",
         "<a href=\"?a=1&b=&quot;2&quot;\" title=\"x > y\">1 &lt; 2</a>"},
        {"antes<!--StartFragment--><b>x</b><!--EndFragment-->", "antes<!--StartFragment--><b>x</b><!--EndFragment-->"},
        {"<img src=a.png><img alt=x src=\"data:image/png;base64,AA==\"/>",
         "<img alt=\"x\" src=\"data:image/png;base64,AA==\" />"},
        {"<td colspan=2 noWrap>a<style>b{}</style><o:p>c</o:p><td", "<td nowrap=\"1\">a<o:p>c</o:p><td>"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(WithPlainTags(c.html).toStdString(), c.kept);
}

TEST(Foreign, APictureCountsEachTimeThatItIsShown)
{
    // One bit per pixel and a single colour make a tiny file of 19.2 million pixels, so it is the
    // shown area that counts and not the size of the data. One showing passes; two, with 38.4
    // million, do not.
    QImage white(4800, 4000, QImage::Format_Mono);
    white.fill(1);
    QByteArray file;
    QBuffer buffer(&file);
    ASSERT_TRUE(white.save(&buffer, "PNG"));
    const QString picture = "<img src=\"data:image/png;base64," + QString::fromLatin1(file.toBase64()) + "\">";
    EXPECT_TRUE(TForeignPage::Read("a" + picture, QFont()));
    EXPECT_FALSE(TForeignPage::Read("a" + picture + picture, QFont()));
    EXPECT_FALSE(TForeignPage::Read("a" + picture + "b" + picture, QFont()));
}
