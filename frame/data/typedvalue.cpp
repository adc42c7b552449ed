/*
 * Turns what a user typed for a column into a condition that can be asked of the database or of a
 * value in memory. Read picks a reader by the column's type, and the reader fills in alternatives:
 * a range, the last digits of a document's number, pieces of text, or tax numbers. Where joins
 * these with OR into SQL, and Matches tests the same alternatives here, so a change to one needs
 * its counterpart in the other. The two PlainText functions form such a pair too: they give the
 * text in which the pieces are sought.
 */
#include "frame/data/typedvalue.h"

#include "frame/company/numbering.h"
#include "frame/data/sql.h"
#include "frame/values/rounding.h"
#include "platform/text/mask.h"
#include "platform/text/moment.h"
#include "platform/text/text1252.h"
#include "platform/text/typed.h"

#include <QLocale>
#include <QRegularExpression>

#include <cmath>

// A column without a mask shows as many as its values have.
static constexpr int AnyDecimals = 14;

static bool HoldsDocNumbers(const TField &column)
{
    return column.IsNumber() && column.displayFormat == DocNumberMask;
}

// AnyDecimals also serves as the sign that a float column has no mask; callers test for less than
// it before they round.
static int Decimals(const TField &column)
{
    return column.type != TFieldType::Float ? 0
           : column.displayFormat.isEmpty() ? AnyDecimals
                                            : MaskDecimals(column.displayFormat);
}

static bool HasWords(const TField &column)
{
    return column.type == TFieldType::String && column.displayFormat.contains('=');
}

// What the user reads, without its ornaments: neither thousands nor a unit, and a point before the decimals.
static QString PlainText(const TField &column, const QString &expression)
{
    // Day and month are padded to two digits, so that 5 March 2025 is "05-03-2025" as in the other
    // PlainText, and a typed beginning such as "05-0" can fit.
    if (column.IsDate())
        return "LPAD(EXTRACT(DAY FROM " + expression + "), 2, '0') || '-' || LPAD(EXTRACT(MONTH FROM " + expression
               + "), 2, '0') || '-' || EXTRACT(YEAR FROM " + expression + ')';
    if (column.type == TFieldType::Float && Decimals(column) < AnyDecimals)
        return "CAST(ROUND(" + expression + ", " + QString::number(Decimals(column)) + ") AS VARCHAR(40))";
    if (!column.IsText())
        return "CAST(" + expression + " AS VARCHAR(40))";
    if (!HasWords(column))
        return expression + " COLLATE WIN_PTBR";
    // DECODE gets pairs of code and word and, last, the expression itself, so a code that has no
    // word is compared as it stands.
    QString words;
    for (const auto &[code, word] : CodesAndWords(column.displayFormat))
        words += SQLStr(code) + ", " + SQLStr(word) + ", ";
    return "DECODE(TRIM(" + expression + "), " + words + expression + ") COLLATE WIN_PTBR";
}

static QString PlainText(const TField &column, const QVariant &value)
{
    if (column.IsDate())
        return value.toDate().toString("dd-MM-yyyy");
    if (column.type == TFieldType::Float && Decimals(column) < AnyDecimals)
        return QString::number(double(RoundDecimal(value.toDouble(), Decimals(column))), 'f', Decimals(column));
    return column.type == TFieldType::Float ? QString::number(value.toDouble(), 'g', 15) : column.Display(value);
}

QString FoldedText(const QString &text)
{
    // Form D splits a letter from its accent, which can then be dropped as a mark: "Não " becomes
    // "nao". Both sides of a comparison must be folded, or they miss each other.
    QString letters = text.normalized(QString::NormalizationForm_D);
    letters.removeIf([](QChar c) { return c.category() == QChar::Mark_NonSpacing; });
    return letters.toCaseFolded().trimmed();
}

static bool Compare(const QString &text, const QString &sought, TTypedValue::Match match)
{
    switch (match) {
    case TTypedValue::Equal: return text == sought;
    case TTypedValue::AtLeast: return text >= sought;
    case TTypedValue::AtMost: return text <= sought;
    case TTypedValue::Begins: return text.startsWith(sought);
    case TTypedValue::Contains: return text.contains(sought);
    case TTypedValue::Like: break;
    }
    // The text is escaped first, so that "." or "(" stand for themselves; only then does the
    // escaped "*" become ".*". The anchors make the pattern cover the whole text.
    const QString pattern = QRegularExpression::escape(sought).replace("\\*", ".*");
    return QRegularExpression('^' + pattern + '$', QRegularExpression::DotMatchesEverythingOption)
        .match(text)
        .hasMatch();
}

std::optional<TTypedValue> TTypedValue::Read(const TField &column, const QString &text, Match match, const QDate &begin)
{
    const QString typed = StorableText(text.trimmed());
    if (typed.isEmpty() || column.type == TFieldType::Blob)
        return {};
    // The value starts with the typed text as what was understood; the readers replace it where
    // they know better. A reader that returns false discards the whole value.
    TTypedValue value(column, match, typed);
    const bool isText = column.IsText() || column.type == TFieldType::Time || column.type == TFieldType::Boolean;
    const bool fits = isText            ? value.ReadText(typed)
                      : column.IsDate() ? value.ReadDay(typed, begin)
                                        : value.ReadAmount(typed);
    return fits ? std::optional(value) : std::nullopt;
}

bool TTypedValue::ReadText(const QString &typed)
{
    // The plain text of such a column holds words, so a typed code must be replaced by its word:
    // with A shown as Aberto, "a" seeks "Aberto".
    for (const auto &[code, word] : CodesAndWords(m_column.displayFormat)) {
        if (HasWords(m_column)
            && (typed.compare(code, Qt::CaseInsensitive) == 0 || FoldedText(typed) == FoldedText(word)))
            m_text = word;
    }
    if (m_column.type == TFieldType::Memo && m_match != Like)
        m_match = Contains;
    // Words may stand in any order and apart, since each is sought by itself: "azul mesa" finds
    // "Mesa redonda azul".
    m_parts = m_match == Contains ? m_text.split(' ', Qt::SkipEmptyParts) : QStringList{m_text};
    // Tax numbers leave the plain text and are compared without blanks. If ReadTaxNumber gives
    // another form than the one typed, either may be found. For an interval only the first is
    // kept, because two bounds joined by OR would let in what the stricter one shuts out.
    if (HoldsTaxNumbers(m_column) && m_match != Like) {
        m_parts.clear();
        const QString whole = QString(typed).remove(' ').toUpper();
        m_numbers = {ReadTaxNumber(typed).value_or(whole)};
        if (m_numbers.first() != whole && m_match != AtLeast && m_match != AtMost)
            m_numbers << whole;
    }
    return true;
}

// A date that has no time means its whole day, one without seconds the whole minute; a month all its days.
bool TTypedValue::ReadDay(const QString &typed, const QDate &begin)
{
    // "10.12", looked for in all that a row has, is an amount.
    if (m_match == Contains && ReadNumber(typed))
        return false;
    const TDayFor use = m_column.mayLieAhead ? TDayFor::AnyPeriod : TDayFor::Period;
    const auto date = m_match == Like ? std::nullopt : ReadDate(typed, use, Today(), begin);
    const auto month = m_match == Like ? std::nullopt : ReadMonth(typed, use, Today(), begin);
    if (date) {
        // The end is the first moment that no longer belongs: the next day without a colon, 60
        // seconds on with one, 1 second on with two. "05-03-2025 14:30" thus covers 14:30:00 up
        // to, but not including, 14:31:00.
        const qsizetype colons = typed.count(':');
        const QDateTime end = colons == 0 ? MomentOf(date->date().addDays(1)) : date->addSecs(colons == 1 ? 60 : 1);
        m_text = colons == 1 ? date->toString("dd-MM-yyyy HH:mm") : MomentText(*date);
        SetRange(*date, end);
    } else if (month) {
        // At the end of an interval that begins on a day, "06-2025" would read as that month's first.
        m_text = m_match == AtLeast  ? MomentText(MomentOf(*month))
                 : m_match == AtMost ? MomentText(MomentOf(month->addMonths(1).addDays(-1)))
                                     : month->toString("MM-yyyy");
        SetRange(MomentOf(*month), MomentOf(month->addMonths(1)));
    }
    // Beginnings and patterns can still be sought as text below; for the other matches, a text
    // that gave no range means no date.
    if (m_match != Like && m_match != Begins)
        return HasRange();
    static const QRegularExpression part("^[-/. \\d*]+$");
    static const QRegularExpression separators("[/. ]");
    static const QRegularExpression singleDigit("(?<!\\d)(\\d-|[2-9]$)");
    // Brings the typed piece to the form dd-MM-yyyy: "5.3" becomes "05-03". A last 0 or 1 gets no
    // zero before it, since more may follow: "5-1" becomes "05-1" and finds October to December.
    if (part.match(typed).hasMatch())
        m_parts = {QString(typed).replace(separators, "-").replace(singleDigit, "0\\1")};
    return HasRange() || !m_parts.isEmpty();
}

// Where a number begins to be shown as another one. Halves are rounded away from zero, and a sum may miss its half by
// the last of its fifteen digits.
static double Edge(double half)
{
    return half * (1 - 1e-14);
}

// As it is printed, or its end; where its beginning is asked for, that.
bool TTypedValue::ReadNumberOfDoc(const QString &typed)
{
    static const QRegularExpression digitsOnly("^\\d+$"), beginning("^\\d+/?\\d*$");
    const QString digits = QString(typed).remove(' ');
    // The database's text of the number has no slash, so a beginning is sought without it.
    if (m_match == Begins && beginning.match(digits).hasMatch())
        m_parts = {QString(digits).remove('/')};
    const auto whole = ReadDocNumber(typed);
    if (!whole && !digitsOnly.match(digits).hasMatch())
        return !m_parts.isEmpty();
    const double number = whole ? double(*whole) : digits.toDouble();
    m_text = whole || number >= NumbersInSeries ? m_column.Display(number) : typed;
    // A number below NumbersInSeries names no series, so it is compared with the remainder of the
    // division and is found in all of them. A larger one, or one whose beginning is sought,
    // becomes an exact range.
    if (number < NumbersInSeries && m_match != Begins)
        m_lastDigits = qint64(number);
    else
        SetRange(number, number);
    return true;
}

bool TTypedValue::ReadWhole(double number)
{
    // A number beyond what the column's type can hold is refused at the end, before it can reach
    // the database as a parameter.
    const double largest = m_column.type == TFieldType::SmallInt  ? std::numeric_limits<qint16>::max()
                           : m_column.type == TFieldType::Integer ? std::numeric_limits<qint32>::max()
                                                                  : 1e18;
    m_text = m_column.Display(number);
    // Rounding inwards keeps a fraction from finding whole numbers: 3.5 gives from 4 to 3, which
    // is empty. Of an interval one bound remains: at least 3.5 starts at 4, at most 3.5 ends at 3.
    SetRange(std::ceil(number), std::floor(number));
    return std::fabs(number) <= largest;
}

bool TTypedValue::ReadAmount(const QString &typed)
{
    if (m_match == Like) {
        // The pattern is brought to the form of the plain text. Thousands separators go before the
        // decimal sign becomes a point; where they are points themselves, the new one would go
        // with them.
        m_parts = {WithoutUnit(typed, m_column.displayFormat)
                       .remove(QLocale().groupSeparator())
                       .remove(' ')
                       .remove('/')
                       .replace(QLocale().decimalPoint(), ".")};
        return true;
    }
    if (HoldsDocNumbers(m_column))
        return ReadNumberOfDoc(typed);
    const int shown = Decimals(m_column);
    static const QRegularExpression thousands("^[-+]?[1-9]\\d{0,2}(?:\\.\\d{3})+$"), lastDecimals("[.,](\\d*)$");
    QString digits = WithoutUnit(typed, m_column.displayFormat).simplified().remove(' ');
    // With fewer than three decimals shown, "1.234" can only mean 1234. A column that shows three
    // or more, or has no mask, keeps the point as the decimal sign.
    if (shown < 3 && thousands.match(digits).hasMatch())
        digits.remove('.');
    const auto number = ReadNumber(digits);
    if (!number)
        return false;
    const bool isWhole = m_column.type != TFieldType::Float;
    const auto decimalsTyped = lastDecimals.match(digits);
    // Without decimals the digits are a beginning of text: "12" finds 12 as well as 1250. Once
    // decimals are typed in a float column, the range below does this work.
    if (m_match == Begins && (isWhole || !decimalsTyped.hasMatch()))
        m_parts = {QString::number(*number, 'g', 15)};
    if (isWhole)
        return ReadWhole(*number);

    // Who types more decimals than are shown means them.
    int decimals = shown;
    // With two decimals shown, 1.005 is not equal to its rounding, so three are used and the range
    // narrows to that amount.
    while (decimals < AnyDecimals && RoundDecimal(*number, decimals) != *number)
        ++decimals;
    m_text = decimals > shown ? typed : m_column.Display(*number);
    // "1083,3" begins all that is shown from 1 083,30 to 1 083,39.
    double last = *number;
    // With two decimals, "1083," has none typed and adds 1 - 0.01, so it runs to 1083.99. The sign
    // is copied so that a negative amount grows away from zero too.
    if (m_match == Begins && decimalsTyped.hasMatch() && decimalsTyped.capturedLength(1) < decimals)
        last += std::copysign(std::pow(10, -decimalsTyped.capturedLength(1)) - std::pow(10, -decimals), *number);
    // Half a unit of the last decimal on either side: 12.50 covers 12.495 to just under 12.505,
    // which is already shown as 12.51. Number ranges include their end, hence the step down to the
    // next smaller double. For very large amounts the relative term takes over, as half a cent
    // would be lost in the precision of a double.
    const double half = std::max(0.5 * std::pow(10, -decimals), std::fabs(*number) * 3e-14);
    SetRange(Edge(std::min(*number, last) - half), std::nextafter(Edge(std::max(*number, last) + half), -HUGE_VAL));
    return true;
}

void TTypedValue::SetRange(const QVariant &from, const QVariant &to)
{
    // An interval's end keeps only its own side, so "at most" a day still includes all of that day
    // and "at least" a month starts on its first.
    if (m_match != AtMost)
        m_from = from;
    if (m_match != AtLeast)
        m_to = to;
}

TCondition TTypedValue::Where(const QString &expression, const QString &param) const
{
    QVariantMap params;
    // Names are numbered by the parameters bound so far, as in p_0 and p_1, so each bound gets its
    // own within the condition.
    const auto bound = [&params, &param](const QVariant &value) {
        const QString name = param + '_' + QString::number(params.size());
        params[name] = value;
        return ':' + name;
    };
    QStringList any;
    // An expression may be a SELECT of its own: once is enough.
    if (m_from.isValid() && m_to.isValid() && !m_column.IsDate())
        any << expression + " BETWEEN " + bound(m_from) + " AND " + bound(m_to);
    else if (m_from.isValid() && m_to.isValid())
        any << expression + " >= " + bound(m_from) + " AND " + expression + " < " + bound(m_to);
    else if (m_from.isValid())
        any << expression + " >= " + bound(m_from);
    else if (m_to.isValid())
        any << expression + (m_column.IsDate() ? " < " : " <= ") + bound(m_to);
    // Indexed by Match, so the order must be that of the enum.
    static const char *const relations[] = {" = ", " >= ", " <= ", " STARTING WITH ", " CONTAINING ", " LIKE "};
    // MOD gives a number, in which nothing can be contained; such a search asks for equality.
    if (m_lastDigits)
        any << "MOD(" + expression + ", " + QString::number(NumbersInSeries) + ')'
                   + relations[m_match == Contains ? Equal : m_match] + bound(*m_lastDigits);

    QStringList all;
    for (QString part : m_parts) {
        // The backslash is doubled first, or those put before "%" and "_" would be doubled too.
        // "*" comes last, so that its "%" stays a wildcard: "50%*" becomes "50\%%".
        if (m_match == Like)
            part.replace('\\', "\\\\").replace('%', "\\%").replace('_', "\\_").replace('*', '%');
        all << PlainText(m_column, expression) + relations[m_match] + bound(part)
                   + (m_match == Like ? " ESCAPE '\\'" : "");
    }
    if (!all.isEmpty())
        any << all.join(" AND ");
    for (const QString &number : m_numbers)
        any << "REPLACE(" + expression + ", ' ', '')" + relations[m_match] + bound(number);
    return {any.size() == 1 ? any.first() : '(' + any.join(") OR (") + ')', params};
}

bool TTypedValue::InRange(const QVariant &value) const
{
    // Without this, a value that has no bounds would accept everything, as neither test below
    // could fail.
    if (!HasRange())
        return false;
    if (m_column.IsDate()) {
        const QDateTime date = value.toDateTime();
        return !(m_from.isValid() && date < m_from.toDateTime()) && !(m_to.isValid() && date >= m_to.toDateTime());
    }
    const double number = value.toDouble();
    return !(m_from.isValid() && number < m_from.toDouble()) && !(m_to.isValid() && number > m_to.toDouble());
}

bool TTypedValue::HasLastDigits(qint64 digits) const
{
    return m_match == AtLeast  ? digits >= *m_lastDigits
           : m_match == AtMost ? digits <= *m_lastDigits
                               : digits == *m_lastDigits;
}

bool TTypedValue::Matches(const QVariant &value) const
{
    // As in SQL, where a comparison with null is not true.
    if (value.isNull())
        return false;
    if (InRange(value) || (m_lastDigits && HasLastDigits(value.toLongLong() % NumbersInSeries)))
        return true;
    const QString text = FoldedText(PlainText(m_column, value));
    const auto fits = [this](const QString &shown) {
        return [this, shown](const QString &sought) { return Compare(shown, FoldedText(sought), m_match); };
    };
    // all_of is true for an empty list, so without the first test a value that has no pieces would
    // match every row.
    return (!m_parts.isEmpty() && std::ranges::all_of(m_parts, fits(text)))
           || std::ranges::any_of(m_numbers, fits(QString(text).remove(' ')));
}
