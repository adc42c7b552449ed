/*
 * Encodes text with libqrencode and zint and paints the dark modules as one filled path. Both
 * kinds go through DrawModules, which asks a function whether the module at a column and row is
 * dark; a bar code is a grid of a single row that takes the whole height. A text that cannot be
 * encoded raises std::invalid_argument before anything is painted, and BarcodeModules turns that
 * into no value.
 */
#include "platform/paper/barcode.h"

#include <QPainter>

#include <qrencode.h>
#include <zint.h>

#include <stdexcept>

using TQrCode = std::unique_ptr<QRcode, decltype(&QRcode_free)>;

static TQrCode EncodeQr(const QByteArray &text)
{
    constexpr int MinVersion = 9;
    // The version is a minimum: version 9 has 53 modules a side, and a longer text gets a higher
    // one. The length is passed along, so zero bytes may stand in the text.
    TQrCode code(QRcode_encodeData(int(text.size()), reinterpret_cast<const unsigned char *>(text.constData()),
                                   MinVersion, QR_ECLEVEL_M),
                 QRcode_free);
    if (!code)
        throw std::invalid_argument("The text does not fit a QR code.");
    return code;
}

// Dark neighbours become one shape: thin white lines between them would confuse a reader.
static void DrawModules(QPainter &painter, const QRectF &area, int columns, int rows,
                        const std::function<bool(int, int)> &dark)
{
    const double width = area.width() / columns;
    const double height = area.height() / rows;
    QPainterPath path;
    for (int row = 0; row < rows; ++row) {
        for (int from = 0; from < columns; ++from) {
            int to = from;
            while (to < columns && dark(to, row))
                ++to;
            if (to > from)
                path.addRect(area.left() + from * width, area.top() + row * height, (to - from) * width, height);
            // The module at this place is light or past the end, so the loop's own step may skip
            // it: in dark, dark, light, dark the first rectangle covers 0 and 1, and the search
            // goes on at 3.
            from = to;
        }
    }
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing, false);
    painter.fillPath(path, Qt::black);
    painter.restore();
}

void DrawQrCode(QPainter &painter, const QRectF &area, const QByteArray &text)
{
    const TQrCode code = EncodeQr(text);
    // The library keeps one byte for each module, and only its lowest bit tells dark from light.
    DrawModules(painter, area, code->width, code->width,
                [&code](int x, int y) { return code->data[y * code->width + x] & 1; });
}

QImage QrCodeImage(const QByteArray &text, int pixelsPerModule)
{
    constexpr int Margin = 4;
    const int modules = EncodeQr(text)->width;
    // At version 9 and 4 pixels a module this is (53 + 8) * 4 = 244 pixels a side; without the
    // margins 212 remain, so each module gets whole pixels.
    QImage image((modules + 2 * Margin) * pixelsPerModule, (modules + 2 * Margin) * pixelsPerModule,
                 QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    const int margin = Margin * pixelsPerModule;
    DrawQrCode(painter, image.rect().adjusted(margin, margin, -margin, -margin), text);
    return image;
}

using TSymbol = std::unique_ptr<zint_symbol, decltype(&ZBarcode_Delete)>;

static TSymbol EncodeBars(TBarcode kind, const QString &text)
{
    TSymbol symbol(ZBarcode_Create(), ZBarcode_Delete);
    symbol->symbology = kind == TBarcode::Code39    ? BARCODE_CODE39
                        : kind == TBarcode::Code128 ? BARCODE_CODE128
                                                    : BARCODE_EANX;
    const QByteArray data = text.toUtf8();
    // Codes below ZINT_ERROR are warnings, and their symbol is still used. The exception copies
    // errtxt before the symbol is freed.
    if (ZBarcode_Encode(symbol.get(), reinterpret_cast<const unsigned char *>(data.constData()), int(data.size()))
        >= ZINT_ERROR)
        throw std::invalid_argument(symbol->errtxt);
    return symbol;
}

std::optional<int> BarcodeModules(TBarcode kind, const QString &text)
{
    // The encoder would silently make capitals of them.
    if (kind == TBarcode::Code39 && text != text.toUpper())
        return {};
    try {
        return EncodeBars(kind, text)->width;
    } catch (const std::invalid_argument &) {
        return {};
    }
}

void DrawBarcode(QPainter &painter, const QRectF &area, TBarcode kind, const QString &text)
{
    const TSymbol symbol = EncodeBars(kind, text);
    // Eight modules to a byte, lowest bit first: module 10 is bit 2 of byte 1.
    DrawModules(painter, area, symbol->width, 1,
                [&symbol](int x, int) { return symbol->encoded_data[0][x / 8] >> (x % 8) & 1; });
}
