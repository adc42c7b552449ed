#include "masterdata/company/amountformatedit.h"

#include "platform/text/mask.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QRegularExpression>

static constexpr int MostDecimals = 6;
static constexpr int LongestSymbol = 8;
static constexpr long double Example = 1234.567891L;

TAmountFormatEdit::TAmountFormatEdit(QWidget *parent)
    : QWidget(parent), lstDecimais(new QComboBox(this)), edSimbolo(new QLineEdit(this))
{
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(lstDecimais, 1);
    row->addWidget(edSimbolo);
    setFocusProxy(lstDecimais);
    lstDecimais->setToolTip("Casas decimais");
    const QString longest = FormatMask("#,##0." + QString(MostDecimals, '0'), Example);
    lstDecimais->setMinimumWidth(fontMetrics().horizontalAdvance(longest) + 44);
    edSimbolo->setPlaceholderText("Símbolo");
    edSimbolo->setFixedWidth(fontMetrics().horizontalAdvance("Símbolo") + 26);
    // These would be read as a part of the number.
    edSimbolo->setValidator(
        new QRegularExpressionValidator(QRegularExpression(QString("[^#0-9.,;'\"]{0,%1}").arg(LongestSymbol)), this));
}

void TAmountFormatEdit::SetMask(const QString &mask)
{
    static const QRegularExpression number("[#0][#0,.]*");
    const QString positive = mask.section(';', 0, 0);
    const auto digits = number.match(positive);
    m_given = mask;
    m_givenDigits = digits.hasMatch() ? digits.captured() : "#,##0.00";
    m_givenSymbol = QString(positive).remove(number).remove('"').remove('\'').trimmed();
    m_symbolFirst = digits.capturedStart() > 0;

    QStringList choices{"#,##0"};
    for (int decimals = 1; decimals <= MostDecimals; ++decimals)
        choices << "#,##0." + QString(decimals, '0');
    if (!choices.contains(m_givenDigits))
        choices.prepend(m_givenDigits);
    lstDecimais->clear();
    for (const QString &choice : choices)
        lstDecimais->addItem(FormatMask(choice, Example), choice);
    lstDecimais->setCurrentIndex(lstDecimais->findData(m_givenDigits));
    edSimbolo->setText(m_givenSymbol);
}

QString TAmountFormatEdit::Mask() const
{
    const QString digits = lstDecimais->currentData().toString();
    const QString symbol = edSimbolo->text().trimmed();
    if (digits == m_givenDigits && symbol == m_givenSymbol)
        return m_given;
    return (m_symbolFirst ? symbol + ' ' + digits : digits + ' ' + symbol).trimmed();
}
