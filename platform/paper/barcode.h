#pragma once

#include <QImage>
#include <QRectF>

#include <optional>

class QPainter;

// Codes are drawn as shapes, so that they are sharp at any size on paper. They fill the rectangle; the empty margin
// that a reader needs is the caller's. A text that the code cannot hold raises std::invalid_argument.

// A QR code as the tax authority asks for it: bytes, error correction M, version 9 or higher.
void DrawQrCode(QPainter &painter, const QRectF &area, const QByteArray &text);
// The same as a picture with its margin.
QImage QrCodeImage(const QByteArray &text, int pixelsPerModule = 4);

enum class TBarcode { Code39, Code128, Ean13 };
// Its width in narrow bars. Nothing when a reader would not get this very text back.
std::optional<int> BarcodeModules(TBarcode kind, const QString &text);
void DrawBarcode(QPainter &painter, const QRectF &area, TBarcode kind, const QString &text);
