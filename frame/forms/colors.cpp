/*
 * Keeps the colours of the program in two tables of slots, the defaults and the current ones,
 * which both start from the built-in theme. SetColorSlot() only writes the tables; nothing on the
 * screen changes until ApplyColorScheme() turns the current slots into a theme for the
 * application. The tables are plain statics without a lock, made at their first use. The rest
 * turns colours into text for storage and reads them back.
 */
#include "frame/forms/colors.h"

#include "platform/forms/theme.h"

#include <QApplication>

#include <array>

using Scheme = std::array<QColor, csCount>;

static Scheme BuiltIn()
{
    // The order must be that of ColorSlot. Slot 9 has no built-in colour and stays invalid until
    // somebody sets it; slot 10 is white, which means plain buttons.
    const ThemeColors look;
    return {look.header, look.window,        look.headerText, look.text, look.button,      look.buttonPressed,
            look.accent, look.accentPressed, look.border,     QColor(),  QColor(Qt::white)};
}

static Scheme &Defaults()
{
    static Scheme scheme = BuiltIn();
    return scheme;
}

static Scheme &Current()
{
    static Scheme scheme = BuiltIn();
    return scheme;
}

void SetColorSlot(int slot, const QColor &color, bool alsoDefault)
{
    if (slot < 0 || slot >= csCount)
        return;
    // Tested before the current colour is stored: the first colour for slot 9 thus becomes its
    // default too, while a second one changes only the current table.
    if (alsoDefault || !Defaults()[size_t(slot)].isValid())
        Defaults()[size_t(slot)] = color;
    Current()[size_t(slot)] = color;
}

QColor GetColorSlot(int slot, bool fromDefaults)
{
    if (slot < 0 || slot >= csCount)
        return ThemeColors().window;
    const QColor color = (fromDefaults ? Defaults() : Current())[size_t(slot)];
    return color.isValid() ? color : QColor(Qt::white);
}

void ApplyColorScheme()
{
    // Starts from the built-in look, so that what no slot sets keeps its value, such as the
    // surface under dark text.
    ThemeColors look;
    look.header = GetColorSlot(csHeader);
    look.window = GetColorSlot(csWindow);
    look.headerText = GetColorSlot(csHeaderText);
    look.text = GetColorSlot(csText);
    look.button = GetColorSlot(csButton);
    look.buttonPressed = GetColorSlot(csButtonPressed);
    look.accent = GetColorSlot(csSpecial);
    look.accentPressed = GetColorSlot(csSpecialPressed);
    look.border = GetColorSlot(csBorder);
    // Light words stand on lists and cards, too.
    if (qGray(look.text.rgb()) > qGray(look.window.rgb()))
        look.surface = MixColors(look.window, look.text, 0.06);
    look.gradientButtons = GetColorSlot(csButtonFace) == QColor(Qt::black);
    // Most users keep the built-in colours, and every open window is styled anew.
    static ThemeColors shown;
    // At first this compares with a default ThemeColors, so a first call that yields just that
    // look applies nothing.
    if (look == shown)
        return;
    ApplyTheme(*qApp, look);
    shown = look;
}

const QList<TColorName> &ColorNames()
{
    static const QList<TColorName> names{
        {"clBlack", "Preto", 0x000000},        {"clMaroon", "Bordô", 0x800000},      {"clGreen", "Verde", 0x008000},
        {"clOlive", "Verde-oliva", 0x808000},  {"clNavy", "Azul-marinho", 0x000080}, {"clPurple", "Púrpura", 0x800080},
        {"clTeal", "Verde-azulado", 0x008080}, {"clGray", "Cinza", 0x808080},        {"clSilver", "Prata", 0xC0C0C0},
        {"clRed", "Vermelho", 0xFF0000},       {"clLime", "Lima", 0x00FF00},         {"clYellow", "Amarelo", 0xFFFF00},
        {"clBlue", "Azul", 0x0000FF},          {"clFuchsia", "Magenta", 0xFF00FF},   {"clAqua", "Ciano", 0x00FFFF},
        {"clWhite", "Branco", 0xFFFFFF},
    };
    return names;
}

QString ColorToText(const QColor &color)
{
    for (const TColorName &named : ColorNames()) {
        if (QColor(named.rgb) == color)
            return named.ident;
    }
    // Blue comes first: red 0x12, green 0x34, blue 0x56 gives "$00563412".
    return QString::asprintf("$00%02X%02X%02X", color.blue(), color.green(), color.red());
}

QColor ColorFromText(const QString &text)
{
    const QString word = text.trimmed();
    for (const TColorName &named : ColorNames()) {
        if (!word.compare(named.ident, Qt::CaseInsensitive) || !word.compare(named.name, Qt::CaseInsensitive))
            return named.rgb;
    }
    static const QRegularExpression stored("^\\$(00)?([0-9A-Fa-f]{2})([0-9A-Fa-f]{2})([0-9A-Fa-f]{2})$");
    static const QRegularExpression typed("^#?([0-9A-Fa-f]{6})$");
    // The groups are read backwards, as blue leads: "$00563412" has 56, 34 and 12 in groups 2 to 4
    // and gives red 0x12, green 0x34, blue 0x56. The leading 00 may be absent.
    if (const auto match = stored.match(word); match.hasMatch())
        return QColor(match.captured(4).toInt(nullptr, 16), match.captured(3).toInt(nullptr, 16),
                      match.captured(2).toInt(nullptr, 16));
    const auto match = typed.match(word);
    // Here red leads and the # may be left out. Text that fits no form gives an invalid colour,
    // which callers can test with isValid().
    return match.hasMatch() ? QColor('#' + match.captured(1)) : QColor();
}
