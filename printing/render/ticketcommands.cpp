#include "printing/render/ticketcommands.h"

#include "platform/text/text1252.h"

#include <numeric>

using namespace std::string_view_literals;

namespace {

struct TLanguage
{
    std::string_view start;  // resets the printer and chooses Windows-1252
    std::string_view boldOn;
    std::string_view boldOff;
    std::string_view cut;  // after feeding the last row past the knife
    std::string_view drawer;
    QByteArray (*raster)(const QImage &dots);
};

}  // namespace

constexpr int DotsPerMm = 8;
constexpr int DotsPerColumn = 12;

static QByteArray Word(int value)
{
    return QByteArray().append(char(value & 0xff)).append(char(value >> 8));
}

// Eight dots a byte, the leftmost highest, 1 for black.
static QByteArray DotRow(const QImage &dots, int y)
{
    QByteArray row((dots.width() + 7) / 8, 0);
    for (int x = 0; x < dots.width(); ++x) {
        if (qGray(dots.pixel(x, y)) < 128)
            row[x / 8] = char(row[x / 8] | 0x80 >> x % 8);
    }
    return row;
}

static QByteArray EscPosRaster(const QImage &dots)
{
    // What the smallest buffers hold; a QR code is never parted.
    constexpr int Strip = 512;
    QByteArray bytes;
    for (int top = 0; top < dots.height(); top += Strip) {
        const int height = std::min(Strip, dots.height() - top);
        bytes += QByteArray("\x1dv0\0", 4) + Word((dots.width() + 7) / 8) + Word(height);
        for (int y = top; y < top + height; ++y)
            bytes += DotRow(dots, y);
    }
    return bytes;
}

static QByteArray StarRaster(const QImage &dots)
{
    // Into raster mode, on endless paper, and without the cut that would otherwise end that mode.
    QByteArray bytes;
    bytes.append("\x1b*rR\x1b*rA\x1b*rP0\0\x1b*rE1\0"sv);
    for (int y = 0; y < dots.height(); ++y)
        bytes += 'b' + Word((dots.width() + 7) / 8) + DotRow(dots, y);
    return bytes + "\x1b*rB";
}

static const TLanguage &LanguageOf(TTicketMode mode)
{
    static constexpr TLanguage EscPos = {"\x1b@\x1bt\x10", "\x1b\x45\x01",        "\x1b\x45\x00"sv,
                                         "\x1dVB\x00"sv,   "\x1bp\x00\x19\xfa"sv, EscPosRaster};
    static constexpr TLanguage Star = {"\x1b@\x1b\x1dt\x20", "\x1b\x45", "\x1b\x46",
                                       "\x1b\x64\x03",       "\x07",     StarRaster};
    static constexpr TLanguage Text = {"", "", "", EscPos.cut, EscPos.drawer, nullptr};
    return mode == TTicketMode::Text ? Text : mode == TTicketMode::Star ? Star : EscPos;
}

// The side of the squares that a code is drawn of; 1 for any other picture.
static int ModuleSize(const QImage &picture)
{
    int size = std::gcd(picture.width(), picture.height());
    for (int y = 0; y < picture.height() && size > 1; ++y) {
        for (int x = 1; x < picture.width(); ++x) {
            if (picture.pixel(x, y) != picture.pixel(x - 1, y))
                size = std::gcd(size, x);
        }
    }
    return size;
}

static QImage ScaledForPrinter(const TTicketRow &row, int widest)
{
    const QSize wanted = (row.pictureSize * DotsPerMm).toSize().expandedTo({1, 1});
    if (const int module = ModuleSize(row.picture); module > 1 && row.picture.depth() <= 8) {
        // All modules get the same number of dots, and rather more than fewer: the law sets a least size.
        const QSize modules = row.picture.size() / module;
        const int dots = std::min((wanted.width() + modules.width() - 1) / modules.width(), widest / modules.width());
        if (dots > 0)
            return row.picture.scaled(modules).scaled(modules * dots);
    }
    return row.picture.scaled(wanted, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

// As wide as the text. The printer's own centring would go by its roll, which may be wider.
static QImage DotsOf(const TTicketRow &row, int columns)
{
    const QImage scaled = ScaledForPrinter(row, columns * DotsPerColumn);
    QImage dots(columns * DotsPerColumn, scaled.height(), QImage::Format_RGB32);
    dots.fill(Qt::white);
    QPainter(&dots).drawImage(AlignedIndent(row.pictureAlignment, dots.width() - scaled.width()), 0, scaled);
    return dots.convertToFormat(QImage::Format_Mono, Qt::DiffuseDither);
}

static QByteArray TextRow(const TTicketRow &row, const TLanguage &language)
{
    QByteArray bytes;
    qsizetype column = 0;
    for (const TTicketRow::TSpan &span : row.spans) {
        bytes.append(span.column - column, ' ');
        bytes.append(span.bold ? language.boldOn : ""sv);
        bytes.append(ToAnsi(span.text, '?'));
        bytes.append(span.bold ? language.boldOff : ""sv);
        column = span.column + span.text.size();
    }
    return bytes + "\r\n";
}

QByteArray TicketCommands(const TTemplate &printed, const QList<TTicket> &copies)
{
    const TLanguage &language = LanguageOf(printed.ticketMode);
    QByteArray bytes;
    bytes.append(language.start);
    // First, so that the change is counted while the ticket prints.
    if (printed.openDrawer)
        bytes.append(language.drawer);
    for (const TTicket &ticket : copies) {
        for (const TTicketRow &row : ticket.rows)
            bytes += row.picture.isNull() ? TextRow(row, language) : language.raster(DotsOf(row, ticket.columns));
        // Without a knife the last row must still come out to where it is torn off.
        bytes.append(printed.cutPaper ? language.cut : "\r\n\r\n\r\n\r\n\r\n"sv);
    }
    return bytes;
}
