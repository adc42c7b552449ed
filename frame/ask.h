#pragma once

#include <QString>

#include <optional>

class QWidget;

// Why something was not done, and the control that has to change. Checks without a window return it.
struct TRefusal
{
    QString text;          // empty when the user declined and needs no telling
    QString control = {};  // its component name
    int row = -1;          // of a grid
};
// Nothing when all is well.
using TVerdict = std::optional<TRefusal>;

// How a routine without a window talks to the user. A screen answers with windows, a test from a list.
class TAsk
{
public:
    enum class Tone { Warning, Error, Information };
    // What Enter answers.
    enum class Preset {
        Yes,
        No,
        None  // no, once the window has been seen: it sounds, and takes no Enter of a scanner
    };

    virtual ~TAsk() = default;

    virtual void Tell(const QString &text, Tone tone = Tone::Warning) = 0;
    virtual bool Confirm(const QString &question, Preset preset = Preset::Yes) = 0;
    // The same where neither answer leads back, but "Cancelar" and Esc do: nothing then.
    virtual std::optional<bool> ConfirmOrCancel(const QString &question, Preset preset = Preset::Yes)
    {
        return Confirm(question, preset);
    }
    // Nothing when the user gives up.
    virtual std::optional<QString> Input(const QString &prompt, const QString &value = {}, int maxLength = 0) = 0;
    // Refuses to store a document while something was scanned or typed that it has not got yet.
    virtual TVerdict RefuseMoreGoods() { return {}; }
};

// Asks with the program's message windows.
class TWindowAsk : public virtual TAsk
{
public:
    explicit TWindowAsk(QWidget *owner = nullptr) : m_owner(owner) {}

    void Tell(const QString &text, Tone tone = Tone::Warning) override;
    bool Confirm(const QString &question, Preset preset = Preset::Yes) override;
    std::optional<bool> ConfirmOrCancel(const QString &question, Preset preset = Preset::Yes) override;
    std::optional<QString> Input(const QString &prompt, const QString &value = {}, int maxLength = 0) override;
    TVerdict RefuseMoreGoods() override;

protected:
    QWidget *Owner() const { return m_owner; }

private:
    QWidget *m_owner;
};
