#pragma once

#include "frame/ask.h"

#include <QStringList>

#include <vector>

struct TDocLine;
struct TSourceDoc;

// An article, and the batch of it that is meant; 0 = none.
struct TArticleKey
{
    int article = 0;
    int batch = 0;

    bool operator==(const TArticleKey &) const = default;
};

// What the rules of any line ask besides messages.
class TVATAsk : public virtual TAsk
{
public:
    // A row of IVAS, beginning at the typed rate; 0 when the user gives up.
    virtual int ChooseVATRate(long double typed) = 0;
};

// What those of a sale ask too.
class TLineAsk : public TVATAsk
{
public:
    // The same as ChooseVATRate, where only a rate of 0 will do.
    virtual int ChooseExemptRate() { return ChooseVATRate(0); }
    // A supervisor's approval, for a user who may not change prices.
    virtual bool Authorise(const QString &operation) = 0;
    // One of the article's prices in currency 1; nothing leaves it to the price list.
    virtual std::optional<long double> ChoosePrice(int article) = 0;
    // One of a choice group's alternatives; nothing when the user gives up.
    virtual std::optional<TArticleKey> ChooseAlternative(const std::vector<TArticleKey> &alternatives) = 0;
    // All serial numbers of the line.
    virtual QStringList ChooseSerialNumbers(const TDocLine &line) = 0;
};

// What an import asks besides the questions about its lines.
class TImportAsk : public TLineAsk
{
public:
    // Nothing when the user gives up.
    virtual std::optional<bool> WantsWhole(const QString &question) = 0;
    // Codes of the source's lines; none means all. Nothing when the user gives up.
    virtual std::optional<QList<int>> ChooseLines(const TSourceDoc &source) = 0;
    virtual std::optional<QString> InputReason(const QString &prompt, const QString &value, int maxLength) = 0;
};

// What the checks before an issue ask besides messages.
class TIssueAsk : public virtual TAsk
{
public:
    enum class Answer { Yes, No, Cancel };

    // A warning with "Sim", "Cancelar" and, when it is allowed, "Não". Enter must not answer it.
    virtual Answer AskYesOrCancel(const QString &question, bool allowNo) = 0;
    // A warning under the title "ATENÇÃO", with "Sim" and "Não". Enter must not answer it.
    virtual bool AcceptWarnings(const QString &question) = 0;
    // The step at which a point of sale takes the money.
    virtual bool ConfirmPayment() { return true; }
};
