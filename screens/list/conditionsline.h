#pragma once

#include <QToolButton>

// Names the conditions that hold back rows, as far as there is room; a click is to drop them. Hidden without any.
class TConditionsLine : public QToolButton
{
    Q_OBJECT

public:
    explicit TConditionsLine(QWidget *parent = nullptr);

    void SetConditions(const QString &description);

    QSize minimumSizeHint() const override;

protected:
    void initStyleOption(QStyleOptionToolButton *option) const override;
};
