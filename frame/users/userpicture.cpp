/*
 * Draws a round user picture: the photo cut to its central square, or else a coloured disc with
 * initials, or with a symbol when the name is blank. All drawing is in logical units and clipped
 * to the circle.
 */
#include "frame/users/userpicture.h"

#include "frame/forms/glyphs.h"
#include "platform/files/pictures.h"

#include <QPainter>
#include <QPainterPath>

static QString Initials(const QString &name)
{
    const QStringList words = name.split(' ', Qt::SkipEmptyParts);
    if (words.isEmpty())
        return {};
    // First and last word count: "one two three" gives "OT", a single word one letter.
    return (words.first().left(1) + (words.size() > 1 ? words.last().left(1) : QString())).toUpper();
}

QPixmap UserPicture(const QByteArray &photo, const QString &name, int size, double scale)
{
    // Size 40 at scale 2 makes 80 pixels, still drawn as 40 units.
    QPixmap picture(QSize(size, size) * scale);
    picture.setDevicePixelRatio(scale);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    const QRectF circle(0, 0, size, size);
    QPainterPath path;
    path.addEllipse(circle);
    painter.setClipPath(path);

    const QImage image = ReadPicture(photo);
    if (!image.isNull()) {
        const int side = std::min(image.width(), image.height());
        // A photo of 400 by 300 gives a side of 300, starting at x = 50.
        painter.drawImage(circle, image, QRect((image.width() - side) / 2, (image.height() - side) / 2, side, side));
        return picture;
    }
    // The same person always has the same colour.
    const int hue = qChecksum(name.toLower().toUtf8()) % 12 * 30;
    painter.fillPath(path, QColor::fromHsl(hue, 90, 105));
    QFont font = painter.font();
    font.setPixelSize(size * 2 / 5);
    font.setWeight(QFont::DemiBold);
    painter.setFont(font);
    painter.setPen(Qt::white);
    painter.drawText(circle, Qt::AlignCenter, Initials(name));
    if (name.trimmed().isEmpty())
        painter.drawPixmap(circle.adjusted(size / 4, size / 4, -size / 4, -size / 4).toRect(),
                           GlyphPixmap("user", size, Qt::white));
    return picture;
}
