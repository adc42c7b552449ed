#pragma once

#include "frame/forms/grlform.h"

#include <QElapsedTimer>
#include <QFlags>
#include <QFrame>
#include <QLabel>
#include <QLineEdit>
#include <QTextEdit>

// What a message is about: its picture and colour.
enum class GrlKind { Warning, Error, Information, Confirmation, Input };

// The answers that a message offers, and which one Enter gives. Without the last two, Enter is the first button.
enum GrlButton : int {
    gbYes = 1,
    gbNo = 2,
    gbOk = 4,
    gbCancel = 8,
    gbEnterNo = 32,
    gbEnterCancel = 64,
};
Q_DECLARE_FLAGS(GrlButtons, GrlButton)
Q_DECLARE_OPERATORS_FOR_FLAGS(GrlButtons)

struct GrlMessageOptions
{
    QString caption = {};      // the program's name when empty
    QWidget *owner = nullptr;  // the active window when null
    // Sounds, and wants to be seen: keys only decline what it asks or take note of what it says, and Enter not before
    // the window has stood a moment.
    bool alert = false;
};

// Shows a message and waits. Returns mrYes, mrNo, mrOk or mrCancel; closing the window counts as mrCancel.
int ShowGrlMessage(const QString &text, GrlKind kind = GrlKind::Warning, GrlButtons buttons = gbOk,
                   const GrlMessageOptions &options = {});

// Runs what the user started. A failure is told, once, and leaves the form standing. It names a code that was scanned.
void TellFailureOf(QWidget *form, const std::function<void()> &work, const QString &code = {});

// Names what was typed or scanned while the window was at work, and is too late for it.
void TellTypedMeanwhile(QWidget *owner);

struct GrlInputOptions
{
    QString caption = {};
    QWidget *owner = nullptr;
    bool password = false;
    int maxLength = 0;  // any
};

// Asks for one line. mrOk with the text in value, or mrCancel with value unchanged.
int GrlInputBox(const QString &prompt, QString &value, const GrlInputOptions &options = {});

// The window behind all of them.
class TGrlMessage : public TGrlForm
{
    Q_OBJECT

public:
    TGrlMessage(const QString &text, GrlKind kind, GrlButtons buttons, const QString &caption, QWidget *owner);

    QFrame *pMsg = Make<QFrame>("pMsg");
    QLabel *imgMsg = Make<QLabel>("imgMsg");
    QTextEdit *mMsg = Make<QTextEdit>("mMsg");
    QLineEdit *eEdit = Make<QLineEdit>("eEdit");
    QPushButton *btOk = Make<QPushButton>("btOk", "&Sim");
    QPushButton *btCancel = Make<QPushButton>("btCancel", "&Não");
    QPushButton *btCancel2 = Make<QPushButton>("btCancel2", "&Cancelar");

    void SetAlert();

protected:
    void showEvent(QShowEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void BuildLayout();
    void SetText(const QString &text);
    void SetKind(GrlKind kind);
    void SetButtons(GrlButtons buttons);
    bool OnlyTells() const { return btCancel->isHidden(); }
    bool Heeds(const QKeyEvent *event) const;

    bool m_alert = false;
    QPushButton *m_enter = btOk;
    QElapsedTimer m_shown;
};
