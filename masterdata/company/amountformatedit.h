#pragma once

#include <QWidget>

class QComboBox;
class QLineEdit;

// The mask of a currency as a user sees it: examples that differ in their decimals, and the currency's symbol.
class TAmountFormatEdit : public QWidget
{
    Q_OBJECT

public:
    explicit TAmountFormatEdit(QWidget *parent = nullptr);

    void SetMask(const QString &mask);
    // As it was given, unless the user changed something.
    QString Mask() const;

    QComboBox *lstDecimais;
    QLineEdit *edSimbolo;

private:
    QString m_given;
    QString m_givenDigits;
    QString m_givenSymbol;
    bool m_symbolFirst = false;
};
