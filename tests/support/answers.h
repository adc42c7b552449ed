#pragma once

#include <QObject>
#include <QString>

#include <deque>
#include <functional>

// Answers the modal windows that a test brings up, in the order in which it expects them. A window that nobody
// expected, one with another text, and one that never came fail the test. A member of the test's fixture:
//
//     answers.Expect("Eliminar o registo?", "Sim");
//     QTest::mouseClick(list.btDelete, Qt::LeftButton);
class Answers : public QObject
{
    Q_OBJECT

public:
    Answers();
    ~Answers() override;

    // The next modal window says this, somewhere. The button is clicked by its caption, accelerators left out; without
    // one, the window is left by its default button, its only button or Enter.
    void Expect(const QString &text, const QString &button = {});
    // The next modal window says this. The work types and clicks in it and ends it.
    void Expect(const QString &text, std::function<void(QWidget *)> work);

    // What the windows said so far.
    const QStringList &Heard() const { return m_heard; }
    // All that a window says: its title, labels and text.
    static QString TextOf(const QWidget *window);

    bool eventFilter(QObject *object, QEvent *event) override;

private:
    struct Expected
    {
        QString text;
        QString button;
        std::function<void(QWidget *)> work;
    };

    void Answer(QWidget *window);
    void Press(QWidget *window, const Expected &expected);

    std::deque<Expected> m_expected;
    QStringList m_heard;
};
