#pragma once

#include <QDoubleSpinBox>
#include <QToolButton>

// The small controls of the designer's panels.

// A length. "." and "," both type the decimal separator.
class TMillimetreBox : public QDoubleSpinBox
{
    Q_OBJECT

public:
    explicit TMillimetreBox(QWidget *parent = nullptr);

protected:
    void keyPressEvent(QKeyEvent *event) override;
};

// Shows a colour and lets the user choose another.
class TColorButton : public QToolButton
{
    Q_OBJECT

public:
    explicit TColorButton(QWidget *parent = nullptr);

    QColor Color() const { return m_color; }
    void SetColor(const QColor &color);

Q_SIGNALS:
    void ColorChosen();

private:
    QColor m_color;
};

// A row of buttons with pictures, each of which stands for a flag.
class TFlagsBox : public QWidget
{
    Q_OBJECT

public:
    struct TFlag
    {
        int flag;
        QString glyph;
        QString hint;
    };

    // Exclusive: exactly one is pressed.
    TFlagsBox(const QList<TFlag> &flags, bool exclusive, QWidget *parent);

    int Flags() const;
    void SetFlags(int flags);

Q_SIGNALS:
    void FlagsChosen();

private:
    QMap<int, QToolButton *> m_buttons;
};

// The sides of a frame, as Qt::Edges.
class TSidesBox : public TFlagsBox
{
public:
    explicit TSidesBox(QWidget *parent);
};

// Left, centred or right, as Qt::Alignment.
class TAlignmentBox : public TFlagsBox
{
public:
    explicit TAlignmentBox(QWidget *parent);
};
