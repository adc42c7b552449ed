#pragma once

#include <QLineEdit>

// A line whose text stands for a value. On Enter and on leaving it shows what it understood; a text that it cannot take
// stays as it was typed and is marked.
class TValueEdit : public QLineEdit
{
    Q_OBJECT

public:
    // What is wrong with the text and how to write it; empty when nothing is.
    virtual QString Refusal() const = 0;
    // Whether what a scanner has typed belongs here. No date is scanned.
    virtual bool TakesScan(const QString & /*code*/) const { return false; }
    // Does what leaving the line does. False when the text is refused.
    bool Commit();
    bool IsMarked() const;
    // Says the refusal in a hint below the line.
    void ExplainRefusal();

protected:
    explicit TValueEdit(QWidget *parent);

    virtual void ShowUnderstood() = 0;

    void keyPressEvent(QKeyEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    void Mark(const QString &refusal);
};
