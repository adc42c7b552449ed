/*
 * Draws the program's SVG pictures in the colours of the theme. Draw() renders one picture for a
 * size and colour and keeps it in Qt's pixmap cache; GlyphEngine calls it whenever an icon is
 * painted, so icons without a colour of their own follow the palette. Push buttons get a GlyphTint
 * besides, which sets the icon again as the button is shown or the palette changes. The public
 * functions that use the pictures call LoadResources() first.
 */
#include "frame/forms/glyphs.h"

#include <QAbstractButton>
#include <QApplication>
#include <QFile>
#include <QIconEngine>
#include <QPainter>
#include <QPalette>
#include <QPixmapCache>
#include <QPushButton>
#include <QSvgRenderer>

// The linker drops the resources of a static library that nobody names.
static void LoadResources()
{
    static const bool loaded = [] {
        Q_INIT_RESOURCE(glyphs);
        return true;
    }();
    Q_UNUSED(loaded);
}

static QPixmap Draw(const QString &name, const QSize &pixels, const QColor &color)
{
    // Size and colour belong to the key, so a new theme or screen scale never gets a picture drawn
    // for the old one.
    const QString key =
        QString("glyph/%1/%2x%3/%4").arg(name).arg(pixels.width()).arg(pixels.height()).arg(color.rgba());
    QPixmap pixmap;
    if (QPixmapCache::find(key, &pixmap))
        return pixmap;
    // If the file cannot be opened, the picture stays transparent, and that is cached too.
    pixmap = QPixmap(pixels);
    pixmap.fill(Qt::transparent);
    QFile file(":/glyphs/" + name + ".svg");
    if (file.open(QIODevice::ReadOnly)) {
        QSvgRenderer renderer(file.readAll().replace("currentColor", color.name().toLatin1()));
        renderer.setAspectRatioMode(Qt::KeepAspectRatio);
        QPainter painter(&pixmap);
        renderer.render(&painter);
    }
    QPixmapCache::insert(key, pixmap);
    return pixmap;
}

namespace {

// Draws at the size that is asked for and in the colour that the program has at that moment.
class GlyphEngine : public QIconEngine
{
public:
    GlyphEngine(const QString &name, const QColor &color) : m_name(name), m_color(color) {}

    void paint(QPainter *painter, const QRect &rect, QIcon::Mode mode, QIcon::State) override
    {
        const qreal ratio = painter->device()->devicePixelRatio();
        // The rectangle is in logical units: 24 by 24 at a ratio of 2 is drawn with 48 by 48
        // pixels and stays sharp.
        painter->drawPixmap(rect, Draw(m_name, rect.size() * ratio, ColorFor(mode)));
    }
    QPixmap pixmap(const QSize &size, QIcon::Mode mode, QIcon::State) override
    {
        return Draw(m_name, size, ColorFor(mode));
    }
    QIconEngine *clone() const override { return new GlyphEngine(m_name, m_color); }

private:
    QColor ColorFor(QIcon::Mode mode) const
    {
        const QPalette palette = QApplication::palette();
        // Disabled and selected icons take the palette's colour even if the icon has one of its
        // own.
        if (mode == QIcon::Disabled)
            return palette.color(QPalette::Disabled, QPalette::ButtonText);
        if (mode == QIcon::Selected)
            return palette.color(QPalette::HighlightedText);
        return m_color.isValid() ? m_color : palette.color(QPalette::WindowText);
    }

    QString m_name;
    QColor m_color;
};

}  // namespace

QIcon ResGlyph(const QString &name, const QColor &color)
{
    LoadResources();
    return QIcon(new GlyphEngine(name, color));
}

// By this name LoadResGlyph() finds the tint that a button already has.
static const char tintName[] = "glyphTint";

// A button has its own colour behind its picture, the default one the accent; which that is stands when the form is
// shown.
class GlyphTint : public QObject
{
public:
    // The button is its parent, so the tint is deleted with it and m_button cannot outlive its
    // target.
    GlyphTint(QPushButton *button, const QString &name) : QObject(button), m_button(button), m_name(name)
    {
        setObjectName(tintName);
        button->installEventFilter(this);
        Tint();
    }

    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::Show || event->type() == QEvent::PaletteChange)
            Tint();
        // Only watches: the button still has to handle the event itself.
        return false;
    }

private:
    void Tint()
    {
        const QPalette::ColorRole face = m_button->isDefault() ? QPalette::HighlightedText : QPalette::ButtonText;
        // The icon gets a fixed colour here and no longer follows the palette by itself, hence the
        // event filter.
        m_button->setIcon(ResGlyph(m_name, QApplication::palette().color(face)));
    }

    QPushButton *m_button;
    QString m_name;
};

void LoadResGlyph(QAbstractButton *button, const QString &name)
{
    // Without this, the earlier tint would put its own picture back at the next show or change of
    // palette.
    delete button->findChild<QObject *>(tintName, Qt::FindDirectChildrenOnly);
    if (auto *push = qobject_cast<QPushButton *>(button))
        new GlyphTint(push, name);
    else
        button->setIcon(ResGlyph(name));
}

QPixmap GlyphPixmap(const QString &name, int size, const QColor &color)
{
    LoadResources();
    const qreal ratio = qApp->devicePixelRatio();
    QPixmap pixmap = Draw(name, QSize(size, size) * ratio, color);
    // A size of 40 at a ratio of 1.5 is drawn with 60 pixels, and the ratio makes it take up 40
    // again. Setting it detaches this copy; the one in the cache keeps its ratio.
    pixmap.setDevicePixelRatio(ratio);
    return pixmap;
}

QIcon ProgramIcon()
{
    LoadResources();
    return QIcon(":/glyphs/program.svg");
}
