#pragma once

#include "platform/forms/valueedit.h"

#include <QDate>

// The line for dates. It takes what people type ("1-3", "010324", "1/3/2024"), steps a day with the arrow keys and
// opens a calendar with F4.
class TDateEdit : public TValueEdit
{
    Q_OBJECT

public:
    explicit TDateEdit(QWidget *parent = nullptr);
    explicit TDateEdit(const QDate &date, QWidget *parent = nullptr);

    // An empty line is refused unless the date is optional.
    void SetOptional(bool optional = true) { m_optional = optional; }
    // A time may follow the date.
    void SetWithTime(bool withTime = true);
    // What is typed without its year is the last such day that has been;
    void SetPast() { m_past = true; }
    // the first from this one on;
    void SetEarliest(const QDate &earliest) { m_earliest = earliest; }
    // or this line ends a period, which the other one begins.
    void SetBegin(TDateEdit *begin);

    // Invalid for an empty optional line; the last good date while the text is refused.
    QDate Date() const;
    // An invalid date empties the line. A time that stands in it stays.
    void SetDate(const QDate &date);
    // The same, unless a refused text waits to be mended.
    void ShowDate(const QDate &date) { IsMarked() ? void() : SetDate(date); }
    void ShowCalendar();

    QString Refusal() const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

Q_SIGNALS:
    // By the user or by the program; not for a text that is still being typed.
    void DateChanged(const QDate &date);
    // By the user.
    void DateEdited(const QDate &date);

protected:
    void ShowUnderstood() override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    std::optional<QDateTime> Read() const;
    void Choose(const QDate &date);

    QDate m_date;
    QDate m_earliest;
    bool m_past = false;
    bool m_optional = false;
    bool m_withTime = false;
};
