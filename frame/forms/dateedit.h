#pragma once

#include "platform/forms/valueedit.h"
#include "platform/text/typed.h"

#include <QDate>

// The line for dates. It takes what people type ("1-3", "010324", "1/3/2024"), steps a day with the arrow keys and
// opens a calendar with F4.
class TDateEdit : public TValueEdit
{
    Q_OBJECT

public:
    explicit TDateEdit(QWidget *parent = nullptr) : TDateEdit(TDayFor::Period, parent) {}
    explicit TDateEdit(TDayFor use, QWidget *parent = nullptr);

    // An empty line is refused unless the date is optional.
    void SetOptional(bool optional = true) { m_optional = optional; }
    // A time may follow the date.
    void SetWithTime(bool withTime = true);
    // The other line begins what this one ends. Once the user changes it, what was typed here is read again.
    void SetBegin(const TDateEdit *begin);
    // The day of a paper that is older than today, from which its deadlines count. A next time is seen from the one
    // that is planned, and never past.
    void SetSeenFrom(const QDate &day) { m_seenFrom = day; }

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
    // For another beginning, until the text that was understood from it changes.
    void KeepTyped(const QString &typed) { m_typed = typed == text() ? m_typed : typed; }
    void keyPressEvent(QKeyEvent *event) override;

private:
    std::optional<QDateTime> Read() const;
    void Choose(const QDate &date);
    void ReadAgain();

    QString m_typed;
    QDate m_date;
    const TDayFor m_use;
    const TDateEdit *m_begin = nullptr;
    QDate m_seenFrom;
    bool m_optional = false;
    bool m_withTime = false;
};
