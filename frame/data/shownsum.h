#pragma once

#include <QString>
#include <QVariant>

// The sum under a column adds the amounts as the column shows them, so that whoever adds up what he reads comes to the
// same total, on the screen and on paper. The mask is the column's; without one its values are shown whole.

long double ShownAmount(const QVariant &value, const QString &mask);
// The same sum by the database, over an expression that gives the column's values.
QString ShownSum(const QString &expression, const QString &mask);
