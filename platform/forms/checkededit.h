#pragma once

#include "platform/forms/valueedit.h"

#include <functional>

// A line for a code that must be a valid one. An empty line always is.
class TCheckedEdit : public TValueEdit
{
    Q_OBJECT

public:
    explicit TCheckedEdit(QWidget *parent) : TValueEdit(parent) {}

    // The rule answers the code as it is written properly, or nothing.
    void SetRule(const std::function<std::optional<QString>(const QString &typed)> &rule, const QString &refusal);

    QString Refusal() const override;
    // All other codes are goods, which nobody leaves the line for.
    bool TakesScan(const QString &code) const override { return m_rule(code).has_value(); }

Q_SIGNALS:
    // The user left a valid code, or none, in the line.
    void CodeEdited();

protected:
    void ShowUnderstood() override;

private:
    std::optional<QString> Understood() const;

    std::function<std::optional<QString>(const QString &)> m_rule;
    QString m_refusal;
};
