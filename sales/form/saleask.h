/*
 * Brings the questions about lines, import and issue together in one object, which can be passed
 * wherever one of its three bases is expected.
 */
#pragma once

#include "sales/lineask.h"

struct TSale;

// Answers the rules of a sale with windows.
class TSaleAsk : public TWindowAsk, public TImportAsk, public TIssueAsk
{
public:
    TSaleAsk(const TSale &sale, QWidget *owner) : TWindowAsk(owner), m_sale(sale) {}

    bool Authorise(const QString &operation) override;
    int ChooseVATRate(long double typed) override;
    int ChooseExemptRate() override;
    // An empty result means that no price was chosen, which differs from a price of 0.
    std::optional<long double> ChoosePrice(int article) override;
    std::optional<TArticleKey> ChooseAlternative(const std::vector<TArticleKey> &alternatives) override;
    QStringList ChooseSerialNumbers(const TDocLine &line) override;

    std::optional<bool> WantsWhole(const QString &question) override;
    std::optional<QList<int>> ChooseLines(const TSourceDoc &source) override;
    std::optional<QString> InputReason(const QString &prompt, const QString &value, int maxLength) override;

    Answer AskYesOrCancel(const QString &question, bool allowNo) override;
    bool AcceptWarnings(const QString &question) override;
    bool ConfirmPayment() override;

private:
    // Not a copy: the sale must outlive this object, and each question sees it as it then stands.
    const TSale &m_sale;
};
