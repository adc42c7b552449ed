#pragma once

#include <QDateTime>
#include <QLineEdit>

// A line for a date, and a time where that is wanted, which may stay empty. It takes what people type ("1-3", "010324",
// "1/3/2024 9:30") and opens a calendar with F4.
class TDateLine : public QLineEdit
{
    Q_OBJECT

public:
    explicit TDateLine(QWidget *parent = nullptr);

    // Replaces the date and leaves a typed time.
    void SetDate(const QDate &date);
    void ShowCalendar();

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
};
