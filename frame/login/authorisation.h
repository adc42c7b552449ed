#pragma once

#include <QString>

class QWidget;

// "Autorizar operações restritas"
inline constexpr int AuthorisationRight = 400;

// Whether the current user may do what is reserved for supervisors. Who may not can let a supervisor log in on the spot
// and approve it, which the administrative log notes; with checkOnly nobody is asked.
bool AuthoriseOperation(bool checkOnly, const QString &operation = {});

// Keeps the handler of a button from running again while it still runs, because it lets the program live:
//
//     const TButtonGuard guard(btGuardar);
//     if (!guard)
//         return;
class TButtonGuard
{
public:
    explicit TButtonGuard(QWidget *button);
    ~TButtonGuard();
    TButtonGuard(const TButtonGuard &) = delete;
    TButtonGuard &operator=(const TButtonGuard &) = delete;

    explicit operator bool() const { return m_first; }

private:
    QWidget *m_button;
    bool m_first;
};
