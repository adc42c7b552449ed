/*
 * Loads, edits and stores the colours of a user, which live in program-wide slots and not in the
 * dialog. Every choice in the dialog, whether a theme, a picked, captured or typed colour or the
 * gradient box, writes the slots at once and reapplies the colour scheme, so the whole program
 * serves as the preview. The constructor therefore copies the slots before it touches them, and
 * OnCloseQuery puts them back unless the current user's own colours were saved. Stored text holds
 * one colour per line, in the order of the slots.
 */
#include "frame/users/usercolors.h"

#include "frame/data/appprops.h"
#include "frame/forms/colors.h"
#include "frame/forms/dateedit.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "platform/database/databaseerror.h"

#include <QCheckBox>
#include <QColorDialog>
#include <QComboBox>
#include <QHeaderView>
#include <QLineEdit>
#include <QMouseEvent>
#include <QRadioButton>
#include <QScreen>
#include <QSpinBox>
#include <QTableWidget>
#include <QToolButton>

// The key under which the colours are both read and stored; changing it would cut users off from
// what they have saved.
static const char propName[] = "Personalizar Cores";

namespace {

struct TRow
{
    ColorSlot slot;
    const char *caption;
    int other;  // the row whose colour must differ, or -1
};

// The position in this table matters in several places: the last number of a row points to its
// partner by index, the themes list their colours in this order, and BuildLayout places the rows
// by number. Partners point at each other, as 0 and 1 do, so the check works from whichever side
// is changed.
const TRow rows[TGrlColorDlg::Rows] = {
    {csHeader, "Fundo título da tabela", 1},
    {csHeaderText, "Texto título da tabela", 0},
    {csWindow, "Fundo da janela", 3},
    {csText, "Texto da janela", 2},
    {csButton, "Botão normal", -1},
    {csButtonPressed, "Clique botão normal", -1},
    {csSpecial, "Botão especial", -1},
    {csSpecialPressed, "Clique botão especial", -1},
    {csBorder, "Contorno", -1},
};

// Colours in the order of the rows.
struct TTheme
{
    const char *name;
    QRgb colors[TGrlColorDlg::Rows];
};

// ChooseTheme writes these without the check in ChangeColor, so a new theme must itself keep
// colours 0 and 1 apart, and likewise 2 and 3. The combo box lists them in this order, after one
// entry of its own.
const TTheme themes[] = {
    {"Amarelos", {0xD7D700, 0x000000, 0xFFFF97, 0x000000, 0xFFFFCE, 0xFFFF00, 0xA6A600, 0xFFFF00, 0xC0C0C0}},
    {"Azuis", {0x0065CE, 0xFFFFFF, 0xCCE6FF, 0x000000, 0x9CCFFF, 0xCCE6FF, 0x0000D5, 0x9CCFFF, 0x000082}},
    {"Brancos", {0xD4D4D4, 0x000000, 0xFFFFFF, 0x000000, 0xF5F5F5, 0xFFFFFF, 0x9E9E9E, 0xC0C0C0, 0x808080}},
    {"Brilhantes", {0x00B300, 0xFFFFFF, 0xE9E9E9, 0x000000, 0xFFFF00, 0xE9E9E9, 0x0000FF, 0xE9E9E9, 0x0000FF}},
    {"Castanhos", {0xC8C795, 0xFFFFFF, 0xE3E0A6, 0x000000, 0xDAD68B, 0xE3E0A6, 0x400000, 0xDAD68B, 0x848400}},
    {"Cinzentos", {0xBCBCBC, 0x000000, 0xE4E4E4, 0x000000, 0xC0C0C0, 0xE4E4E4, 0x808080, 0xC0C0C0, 0x000000}},
    {"Encarnados", {0xFF0000, 0xFFFFFF, 0xFFEAEA, 0x000000, 0xFFCECE, 0xFFEAEA, 0xBB0000, 0xFF8080, 0x371C00}},
    {"Laranjas", {0xFF9B2D, 0x000000, 0xFFE7CE, 0x000000, 0xFFB76F, 0xFFE7CE, 0xF27900, 0xFFB76F, 0xFF7837}},
    {"Pasteis", {0x008080, 0xFFFFFF, 0xCAB5A6, 0x000000, 0x0080C0, 0xC0C0C0, 0x808000, 0x0080C0, 0x804000}},
    {"Verdes", {0x008000, 0xFFFFFF, 0xD5FFD5, 0x000000, 0x80FF80, 0xD5FFD5, 0x004000, 0x00CE00, 0x002200}},
};

// The whole screen as a picture, in which one click takes a colour.
class ScreenPicker : public QDialog
{
public:
    // The screen is grabbed while the picker is being constructed, before it is shown, so it does
    // not cover what it is meant to capture.
    explicit ScreenPicker(QScreen *screen) : m_picture(screen->grabWindow(0).toImage())
    {
        setWindowFlags(Qt::Dialog | Qt::FramelessWindowHint);
        // The window covers the screen exactly and has no frame, so that a point in it corresponds
        // to the same point of the picture.
        setGeometry(screen->geometry());
        setCursor(Qt::PointingHandCursor);
    }

    // Through Xwayland the screen is black.
    bool HasPicture() const { return !m_picture.isNull() && !qEnvironmentVariableIsSet("WAYLAND_DISPLAY"); }

    // Set by the click that accepts the dialog; without one it stays an invalid colour.
    QColor color;

protected:
    void paintEvent(QPaintEvent *) override { QPainter(this).drawImage(rect(), m_picture); }
    void mousePressEvent(QMouseEvent *event) override
    {
        // On a scaled display the picture has more pixels than the window has units. With a
        // picture 3840 wide in a window 1920 wide, a click at x = 100 reads pixel 200.
        const QPoint pixel(int(event->position().x() * m_picture.width() / width()),
                           int(event->position().y() * m_picture.height() / height()));
        color = m_picture.pixelColor(pixel);
        accept();
    }

private:
    QImage m_picture;
};

}  // namespace

static void RestoreBuiltIn()
{
    // The second border has no built-in colour of its own here: it takes that of csBorder.
    for (int slot = 0; slot < csCount; ++slot)
        SetColorSlot(slot, GetColorSlot(slot == csBorder2 ? csBorder : slot, true));
}

static void LoadUserColors(int userCode)
{
    // Read before anything is reset: when the read raises, the slots keep the colours they had.
    const QStringList lines = GetAppProp(propName, userCode).prop1.split("\r\n");
    RestoreBuiltIn();
    // The line number is the slot number. Slots without a line, or with one that is no valid
    // colour, keep the built-in colour set just before, so a shorter text still loads.
    for (int slot = 0; slot < lines.size() && slot < csCount; ++slot) {
        if (const QColor color = ColorFromText(lines[slot]); color.isValid())
            SetColorSlot(slot, color);
    }
}

void ApplyUserColors(int userCode)
{
    try {
        LoadUserColors(userCode);
    } catch (const EDatabaseError &error) {
        // Colours are no reason to stop a login, so a failed read is only logged and the scheme is
        // applied with the slots as they are.
        qWarning("The colours were not read: %s (%s)", error.what(), qPrintable(error.Detail()));
    }
    ApplyColorScheme();
}

bool ExecColorDlg(int userCode, QWidget *owner)
{
    TGrlColorDlg dialog(userCode, owner);
    return dialog.ShowModal() == mrOk;
}

TGrlColorDlg::TGrlColorDlg(int userCode, QWidget *owner)
    : TGrlForm(owner), m_userCode(userCode < 0 ? CurrentUserCode() : userCode)
{
    setWindowTitle("Configurar Cores");
    // Must come before ApplyUserColors below, or closing the dialog would restore the other user's
    // colours instead of those in use.
    for (int slot = 0; slot < csCount; ++slot)
        m_before << GetColorSlot(slot);

    for (int row = 0; row < Rows; ++row) {
        const QByteArray number = QByteArray::number(row + 1);
        samples[size_t(row)] = Make<QPushButton>("Shape" + number);
        texts[size_t(row)] = Make<QLineEdit>("FlatEdit" + number);
        captures[size_t(row)] = Make<QToolButton>("Capture" + number);
        samples[size_t(row)]->setToolTip("Escolher a cor");
        captures[size_t(row)]->setIcon(ResGlyph("dropper"));
        captures[size_t(row)]->setToolTip("Capturar a cor de um ponto do ecrã");
        texts[size_t(row)]->setFixedWidth(100);
        connect(samples[size_t(row)], &QPushButton::clicked, this, [this, row] { PickColor(row); });
        connect(captures[size_t(row)], &QToolButton::clicked, this, [this, row] { CaptureColor(row); });
        // textEdited reports typing but not setText, so ShowSlots can rewrite the field without
        // coming back to TypeColor.
        connect(texts[size_t(row)], &QLineEdit::textEdited, this, [this, row] { TypeColor(row); });
    }
    cbTema->addItem("<Original>");
    for (const TTheme &theme : themes)
        cbTema->addItem(theme.name);
    // A combo box selects its first entry when it is filled; the placeholder shows only while
    // nothing is selected.
    cbTema->setCurrentIndex(-1);
    cbTema->setPlaceholderText("Aplicar Tema");
    connect(cbTema, &QComboBox::activated, this, &TGrlColorDlg::ChooseTheme);
    // The slot serves as a switch: black means gradient, white means none. ShowSlots and Save
    // follow the same convention. The signal is clicked, which setChecked does not send.
    connect(chkGradiente, &QCheckBox::clicked, this, [](bool gradient) {
        SetColorSlot(csButtonFace, gradient ? Qt::black : Qt::white);
        ApplyColorScheme();
    });
    LoadResGlyph(btOk, "ok");
    LoadResGlyph(btCancel, "cancel");
    btOk->setToolTip("Aplicar configuração");
    btCancel->setToolTip("Fechar janela");
    SetDefaultButton(btOk);
    connect(btOk, &QPushButton::clicked, this, &TGrlColorDlg::Save);
    SetModalResult(btCancel, mrCancel);
    SetCancelButton(btCancel);
    BuildLayout();

    // While another user's colours are edited, the whole program wears them until the dialog
    // closes.
    if (m_userCode != CurrentUserCode())
        ApplyUserColors(m_userCode);
    ShowSlots();
}

// Builds sample controls that are connected to nothing; they are there to show the scheme. One
// table row is selected so that the selection can be judged as well.
LayoutItem TGrlColorDlg::Preview()
{
    auto *table = Make<QTableWidget>("DBGrid1", 3, 2);
    table->setHorizontalHeaderLabels({"Teste", "Valor"});
    table->verticalHeader()->hide();
    table->horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    for (int row = 0; row < 3; ++row) {
        table->setItem(row, 0, new QTableWidgetItem(QString("Linha %1").arg(row + 1)));
        table->setItem(row, 1, new QTableWidgetItem(QString("%1,00").arg(125 * (row + 1))));
    }
    table->selectRow(1);
    table->setSelectionBehavior(QAbstractItemView::SelectRows);
    auto *choice = Make<QComboBox>("FlatComboBox1");
    choice->addItems({"Op. 1", "Op. 2", "Op. 3", "Op. 4", "Op. 5"});
    auto *check = Make<QCheckBox>("FlatCheckBox1", "Teste");
    check->setChecked(true);
    auto *option = Make<QRadioButton>("FlatRadioButton1", "Teste");
    option->setChecked(true);
    auto *date = Make<TDateEdit>("DateTimePicker1");
    date->SetDate(QDate::currentDate());
    auto *special = Make<QPushButton>("btEspecial", "&Especial");
    special->setProperty("special", true);
    return Group{"Exemplo", Fill(table), Row{choice, Fill(date)}, Row{check, option, Make<QSpinBox>("SpinEdit1")},
                 Row{Make<QPushButton>("btNormal", "&Normal"), special, Stretch}};
}

void TGrlColorDlg::BuildLayout()
{
    const auto line = [this](size_t row) {
        return GridRow{rows[row].caption, samples[row], texts[row], captures[row]};
    };
    SetLayout(Column{
        Row{
            Column{
                cbTema,
                Grid{line(0), line(1), line(2), line(3), line(4), line(5), line(6), line(7), line(8)},
                chkGradiente,
            },
            Fill(Preview()),
        },
        Row{Stretch, btOk, btCancel},
    });
}

void TGrlColorDlg::ShowSlots()
{
    for (size_t row = 0; row < Rows; ++row) {
        const QColor color = GetColorSlot(rows[row].slot);
        samples[row]->setStyleSheet("min-width: 30px; padding: 0; background: " + color.name());
        // Text that already means this colour is left alone, so that a user who is typing does not
        // have it reformatted under the cursor.
        if (ColorFromText(texts[row]->text()) != color)
            texts[row]->setText(color.name().toUpper());
    }
    chkGradiente->setChecked(GetColorSlot(csButtonFace) == QColor(Qt::black));
}

void TGrlColorDlg::ChooseTheme(int index)
{
    if (index == 0) {
        // The built-in colours would also reset the gradient switch, which is not part of a theme,
        // so it is carried across.
        const QColor face = GetColorSlot(csButtonFace);
        RestoreBuiltIn();
        SetColorSlot(csButtonFace, face);
    } else {
        for (size_t row = 0; row < Rows; ++row)
            SetColorSlot(rows[row].slot, themes[index - 1].colors[row]);
    }
    ApplyColorScheme();
    ShowSlots();
}

// Every single-colour change passes through here, which keeps a background and its text from
// becoming equal. Setting row 2 to the colour of row 3, for instance, is refused with a message,
// the slot keeps its old value and the answer is false.
bool TGrlColorDlg::ChangeColor(int row, const QColor &color)
{
    const TRow &changed = rows[row];
    if (changed.other >= 0 && color == GetColorSlot(rows[changed.other].slot)) {
        ShowGrlMessage(
            QString("\"%1\" tem que ser diferente de \"%2\"").arg(changed.caption, rows[changed.other].caption),
            GrlKind::Information, gbOk, {.owner = this});
        return false;
    }
    SetColorSlot(changed.slot, color);
    // After a single change the colours no longer stand for the theme that was chosen.
    cbTema->setCurrentIndex(-1);
    ApplyColorScheme();
    ShowSlots();
    return true;
}

void TGrlColorDlg::PickColor(int row)
{
    const QColor color = QColorDialog::getColor(GetColorSlot(rows[row].slot), this, rows[row].caption);
    if (color.isValid())
        ChangeColor(row, color);
}

void TGrlColorDlg::CaptureColor(int row)
{
    ScreenPicker picker(screen());
    // Some desktops let no program read the screen.
    if (!picker.HasPicture())
        ShowGrlMessage("Não é possível capturar o ecrã neste computador.", GrlKind::Warning, gbOk, {.owner = this});
    else if (picker.exec() == QDialog::Accepted)
        ChangeColor(row, picker.color);
}

void TGrlColorDlg::TypeColor(int row)
{
    QLineEdit *text = texts[size_t(row)];
    const QColor color = ColorFromText(text->text());
    // Half-typed text is no valid colour yet and is passed over. When a complete one is refused, a
    // character is taken off so that the field does not go on naming a colour that was not
    // accepted.
    if (color.isValid() && color != GetColorSlot(rows[row].slot) && !ChangeColor(row, color))
        text->backspace();
}

void TGrlColorDlg::Save()
{
    QString stored;
    // Lines are written by slot number, as LoadUserColors reads them. The loop stops before
    // csButtonFace, so the gradient line that follows lands exactly at that slot's number.
    for (int slot = 0; slot < csButtonFace; ++slot)
        stored += ColorToText(GetColorSlot(slot)) + "\r\n";
    stored += QString(chkGradiente->isChecked() ? "clBlack" : "clWhite") + "\r\n";
    // A failed write leaves the dialog open with the choices intact, so that the user can try
    // again.
    if (!SetAppProp(propName, {stored}, m_userCode)) {
        ShowGrlMessage("Não foi possível guardar as cores.", GrlKind::Error, gbOk, {.owner = this});
        return;
    }
    // Set before closing, because OnCloseQuery decides by it whether the colours stay.
    m_saved = true;
    CloseWith(mrOk);
}

bool TGrlColorDlg::OnCloseQuery()
{
    // Colours saved for somebody else are stored but must not stay on the current user's screen,
    // so that case is undone like a cancel.
    if (m_saved && m_userCode == CurrentUserCode())
        return true;
    for (int slot = 0; slot < csCount; ++slot)
        SetColorSlot(slot, m_before[slot]);
    ApplyColorScheme();
    return true;
}
