/*
 * Builds one control to suit a field and translates between the field's value and what the control
 * shows. MakeControl picks the control once, and Show and Shown then find out by casts which one
 * it is. SetValue remembers both the value given and what the control answered to it, and Value
 * compares with that answer to tell whether something was changed. Buttons, file and picture
 * loading and Clear go through Show alone, so what they bring counts as a change by the user.
 */
#include "screens/cards/fieldeditor.h"

#include "frame/dialogs/filechooser.h"
#include "frame/dialogs/grlcalcdlg.h"
#include "frame/dialogs/memoeditor.h"
#include "frame/forms/colors.h"
#include "frame/forms/dateedit.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "platform/files/pictures.h"
#include "platform/forms/numberedit.h"
#include "screens/cards/fieldvalue.h"
#include "screens/cards/filedata.h"
#include "screens/cards/lookupbox.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QTextEdit>
#include <QToolButton>

static constexpr int LongText = 60;
static constexpr int PictureSize = 2000;
static constexpr int MostDecimals = 6;

TFieldEditor::TFieldEditor(const TEditField &field, QWidget *parent) : QWidget(parent), m_field(field)
{
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(4);
    MakeControl();
    m_control->setObjectName(field.name);
    layout->addWidget(m_control);
    setFocusProxy(m_control);
    if (field.type == TFieldType::Blob)
        MakeDataButtons();
    else if (field.flags & Fld::FilePath)
        AddButton("…", "Indicar ficheiro", [this] { LoadFile(); });
    // A short field has a short line, so that the form tells what belongs into it.
    const int characters = field.IsText() ? field.size : field.width;
    if (qobject_cast<TDateEdit *>(m_control)) {
        layout->addStretch();
    } else if (auto *line = qobject_cast<QLineEdit *>(m_control); line && characters > 0 && characters < LongText) {
        line->setMaximumWidth(line->fontMetrics().averageCharWidth() * std::max(characters, 6)
                              + (field.IsText() ? 40 : 60));
        layout->setStretchFactor(line, 1);
        layout->addStretch();
    } else if (field.HasLookup()) {
        layout->setStretchFactor(m_control, 1);
        layout->addStretch();
    }
}

// A field may hold more decimals than its column shows, and none of them is hidden from who edits it.
static QString EditMask(const TEditField &field)
{
    if (field.type != TFieldType::Float)
        return "0";
    // From the part before the first semicolon, the zeros after the point are counted: "#,##0.00"
    // has two, which gives "#,##0.00####". The two stay compulsory and four more decimals appear
    // when they are there.
    const int shown = std::min(int(field.displayFormat.section(';', 0, 0).section('.', 1).count('0')), MostDecimals);
    return (field.displayFormat.contains(',') ? "#,##0." : "0.") + QString(shown, '0')
           + QString(MostDecimals - shown, '#');
}

static TNumberEdit *MakeNumberLine(const TEditField &field, QWidget *parent)
{
    auto *line = new TNumberEdit(parent);
    line->SetMask(EditMask(field));
    line->SetWholeDigits(15);
    line->SetOptional();
    // An optional line may be empty, and it starts so, to keep a field without a value apart from
    // one that holds 0.
    line->clear();
    QAction *calculator = line->addAction(ResGlyph("calculator"), QLineEdit::TrailingPosition);
    calculator->setToolTip("Calculadora (F4)");
    calculator->setShortcut(Qt::Key_F4);
    // F4 works in the line that has the focus. With a wider context, several number lines on one
    // card would claim the same key.
    calculator->setShortcutContext(Qt::WidgetShortcut);
    QObject::connect(calculator, &QAction::triggered, line, [line] {
        if (!line->isReadOnly())
            line->SetValue(ExecCalculator(double(line->Value())));
    });
    return line;
}

static QIcon ColorIcon(const QColor &color)
{
    QPixmap icon(16, 16);
    icon.fill(color);
    return icon;
}

static QComboBox *MakeColorList(QWidget *parent)
{
    auto *list = new QComboBox(parent);
    list->addItem("(nenhuma)", "clNone");
    for (const TColorName &named : ColorNames())
        list->addItem(ColorIcon(named.rgb), named.name, named.ident);
    return list;
}

static void ShowColor(QComboBox *list, const QString &stored)
{
    const QColor color = ColorFromText(stored);
    const QString ident = color.isValid() ? ColorToText(color) : "clNone";
    // A stored colour outside the named ones is added to the list under its own code. Otherwise
    // nothing would be selected, and the card would not show what the record holds.
    if (list->findData(ident) < 0)
        list->addItem(ColorIcon(color), color.name(), ident);
    list->setCurrentIndex(list->findData(ident));
}

static QTextEdit *MakeText(const TEditField &field, QWidget *parent)
{
    auto *text = new QTextEdit(parent);
    text->setAcceptRichText(field.flags & Fld::RichText);
    text->setTabChangesFocus(true);
    text->setFixedHeight(text->fontMetrics().lineSpacing() * 4 + 14);
    // Rich text is stored as HTML, whose length is not that of the typed characters, so the limit
    // is set for plain text.
    if (field.size > 0 && !(field.flags & Fld::RichText))
        LimitLength(text, field.size);
    return text;
}

void TFieldEditor::MakeControl()
{
    // The order of the tests decides. A numeric key with a lookup becomes a pick list and not a
    // number line, and a colour gets its list whatever its type. A numeric time of day falls
    // through to the plain line, because "9:30" could not be typed as a number.
    if (m_field.HasLookup()) {
        m_control = new TLookupBox(m_field.lookup, this);
        m_control->setMaximumWidth(360);
    } else if (m_field.flags & Fld::Color) {
        m_control = MakeColorList(this);
    } else if (m_field.IsDate()) {
        auto *date = new TDateEdit(m_field.flags & Fld::Ahead ? TDayFor::Deadline : TDayFor::Paper, this);
        date->SetOptional();
        date->SetWithTime();
        m_control = date;
    } else if (m_field.IsNumber() && !(m_field.flags & Fld::TimeOfDay)) {
        m_control = MakeNumberLine(m_field, this);
    } else if (m_field.type == TFieldType::Blob) {
        auto *picture = new QLabel(this);
        picture->setMinimumWidth(90);
        m_control = picture;
    } else if (m_field.type == TFieldType::Memo || m_field.size > 255) {
        m_control = MakeText(m_field, this);
    } else {
        auto *line = new QLineEdit(this);
        if (m_field.IsText() && m_field.size > 0)
            line->setMaxLength(m_field.size);
        if (m_field.flags & Fld::UpperCase) {
            connect(line, &QLineEdit::textEdited, line, [line](const QString &text) {
                // setText moves the cursor to the end, which would disturb typing in the middle of
                // a word. It does not emit textEdited, so this handler is not called again.
                const int cursor = line->cursorPosition();
                line->setText(text.toUpper());
                line->setCursorPosition(cursor);
            });
        }
        m_control = line;
    }
}

QToolButton *TFieldEditor::AddButton(const QString &caption, const QString &hint, const std::function<void()> &onClick)
{
    auto *button = new QToolButton(this);
    button->setText(caption);
    button->setToolTip(hint);
    button->setFocusPolicy(Qt::TabFocus);
    connect(button, &QToolButton::clicked, this, onClick);
    // The button goes directly after the control, in front of those added earlier: "Limpar",
    // "Ver", "Ficheiro…" stand in the form as "Ficheiro…", "Ver", "Limpar".
    static_cast<QHBoxLayout *>(layout())->insertWidget(layout()->indexOf(m_control) + 1, button);
    return button;
}

void TFieldEditor::MakeDataButtons()
{
    AddButton("Limpar", "Retirar o conteúdo", [this] { Show({}); });
    AddButton("Ver", "Ver o conteúdo", [this] { ShowFieldContent(m_field, m_data, this); });
    if (m_field.flags & Fld::FileData) {
        AddButton("Ficheiro…", "Ler de um ficheiro", [this] { LoadFile(); });
    } else {
        AddButton("Scanner…", "Ler do scanner ou da câmara", [this] { LoadPicture(PictureSource::Scanner); });
        AddButton("Ficheiro…", "Ler de um ficheiro", [this] { LoadPicture(PictureSource::File); });
    }
    static_cast<QHBoxLayout *>(layout())->addStretch();
}

void TFieldEditor::SetPick(const std::function<bool(QVariant &value)> &pick)
{
    AddButton("…", "Escolher", [this, pick] {
        // The caller's function starts from the current value and may change it. When it returns
        // false, the control stays as it is.
        QVariant value = Value();
        if (!pick(value))
            return;
        // The choice may be a record that was made just now, so the list is read again before its
        // key is looked for.
        if (auto *list = qobject_cast<TLookupBox *>(m_control))
            list->Reload();
        Show(value);
        m_control->setFocus();
    });
}

void TFieldEditor::LoadFile()
{
    const QString name = ChooseFileToOpen({.title = "Indicar ficheiro", .owner = this});
    if (name.isEmpty())
        return;
    // A path field takes the name of the file, a blob takes its content. If the file cannot be
    // read, the old content stays.
    if (m_field.type != TFieldType::Blob)
        Show(name);
    else if (const auto data = ReadFileData(name))
        Show(*data);
    else
        ShowGrlMessage("Não foi possível ler o ficheiro:\r" + name, GrlKind::Error, gbOk, {.owner = this});
}

void TFieldEditor::LoadPicture(PictureSource source)
{
    const QImage picture = AcquireImage(source, this);
    // No picture, as after a cancelled choice, leaves the old one in place.
    if (!picture.isNull())
        Show(WritePicture(picture, "JPG", PictureSize));
}

void TFieldEditor::ShowData()
{
    auto *label = static_cast<QLabel *>(m_control);
    label->setPixmap({});
    if (m_data.isEmpty()) {
        label->setText(m_field.flags & Fld::FileData ? "(sem ficheiro)" : "(sem imagem)");
    } else if (m_field.flags & Fld::FileData) {
        label->setText(FileDataName(m_data));
    } else if (const QImage picture = ReadPicture(m_data); !picture.isNull()) {
        // Just the label gets the small picture, fitted into 120 by 90: one of 2000 by 1000 shows
        // as 120 by 60. m_data keeps the full content, which is what Value returns.
        label->setPixmap(QPixmap::fromImage(picture.scaled(120, 90, Qt::KeepAspectRatio, Qt::SmoothTransformation)));
    } else {
        label->setText("(imagem)");
    }
}

void TFieldEditor::Show(const QVariant &value)
{
    if (m_field.type == TFieldType::Blob) {
        m_data = value.toByteArray();
        ShowData();
    } else if (auto *list = qobject_cast<TLookupBox *>(m_control)) {
        list->SetKey(value);
    } else if (auto *colors = qobject_cast<QComboBox *>(m_control)) {
        ShowColor(colors, value.toString());
    } else if (auto *text = qobject_cast<QTextEdit *>(m_control)) {
        if (m_field.flags & Fld::RichText)
            text->setText(value.toString());
        else
            text->setPlainText(value.toString());
    } else if (auto *number = qobject_cast<TNumberEdit *>(m_control); number && !value.toString().isEmpty()) {
        number->SetValue(ToFieldValue(m_field, value).value_or(value).toDouble());
    } else {
        // Text is shown as it came, even if it does not fit the field's type, while other values
        // are put in the form in which they are typed.
        static_cast<QLineEdit *>(m_control)->setText(value.typeId() == QMetaType::QString ? value.toString()
                                                                                          : ToEditText(m_field, value));
    }
}

QVariant TFieldEditor::Shown() const
{
    if (m_field.type == TFieldType::Blob)
        return m_data;
    if (const auto *list = qobject_cast<const TLookupBox *>(m_control))
        return list->Key();
    if (const auto *colors = qobject_cast<const QComboBox *>(m_control))
        return colors->currentData();
    // Even an empty document gives a page of markup from toHtml, so an empty rich text is returned
    // as plain, empty text.
    if (const auto *text = qobject_cast<const QTextEdit *>(m_control))
        return m_field.flags & Fld::RichText && !text->document()->isEmpty() ? text->toHtml() : text->toPlainText();
    // Input that the number line refuses is returned below as raw text, so that a later conversion
    // can reject it instead of taking a wrong number. An empty line gives empty text if the given
    // value was null, and otherwise the line's number.
    if (const auto *number = qobject_cast<const TNumberEdit *>(m_control); number && number->Refusal().isEmpty())
        return number->text().isEmpty() && m_given.isNull() ? QVariant(QString()) : double(number->Value());
    return static_cast<const QLineEdit *>(m_control)->text();
}

void TFieldEditor::SetValue(const QVariant &value)
{
    m_given = value;
    Show(value);
    // Read back after Show, because a control may answer in another type or form than it was
    // given: a number for a text, or a colour in other notation. Compared with the given value
    // itself, an untouched field would seem changed.
    m_shown = Shown();
}

QVariant TFieldEditor::Value() const
{
    const QVariant shown = Shown();
    // Typing something and then restoring it counts as no change, and the given value comes back
    // with its own type and precision.
    return shown == m_shown ? m_given : shown;
}

void TFieldEditor::Clear()
{
    // The remembered value stays, so clearing a filled field is a change, and clearing an empty
    // one is none.
    Show({});
}

void TFieldEditor::SetReadOnly()
{
    // Lines and texts still let the user select and copy; pick lists and pictures are disabled.
    if (auto *line = qobject_cast<QLineEdit *>(m_control))
        line->setReadOnly(true);
    else if (auto *text = qobject_cast<QTextEdit *>(m_control))
        text->setReadOnly(true);
    else
        m_control->setEnabled(false);
    // This reaches the buttons that exist now, so one added later by SetPick would be visible.
    // Buttons inside the control are not direct children and stay.
    for (QToolButton *button : findChildren<QToolButton *>(Qt::FindDirectChildrenOnly))
        button->hide();
}
