#pragma once

#include "sales/import/sourcedoc.h"
#include "sales/lineask.h"

#include <QDate>

#include <random>

// A new installation with the cards of a small business, and the person who works there.

class TDice
{
public:
    explicit TDice(unsigned seed) : m_random(seed) {}

    int Between(int from, int to) { return from + int(m_random() % unsigned(to - from + 1)); }
    bool OneIn(int times) { return Between(1, times) == 1; }
    template <class T>
    T OneOf(const QList<T> &choices)
    {
        return choices[Between(0, int(choices.size()) - 1)];
    }

private:
    std::mt19937 m_random;
};

// Goes on whatever the warning, and leaves the choices to the dice.
class TClerk : public TImportAsk, public TIssueAsk
{
public:
    explicit TClerk(TDice &dice) : m_dice(dice) {}

    void Tell(const QString &text, Tone) override { lastTold = text; }
    // Whoever began a simplified invoice issues one.
    bool Confirm(const QString &question, Preset) override
    {
        return !question.contains("emitir Fatura, em alternativa");
    }
    std::optional<QString> Input(const QString &prompt, const QString &value, int) override;
    bool Authorise(const QString &) override { return true; }
    int ChooseVATRate(long double) override { return wantedVATRate; }
    std::optional<long double> ChoosePrice(int) override { return {}; }
    std::optional<TArticleKey> ChooseAlternative(const std::vector<TArticleKey> &all) override { return all.front(); }
    QStringList ChooseSerialNumbers(const TDocLine &line) override;
    std::optional<bool> WantsWhole(const QString &) override { return m_dice.OneIn(2); }
    std::optional<QList<int>> ChooseLines(const TSourceDoc &source) override;
    std::optional<QString> InputReason(const QString &, const QString &, int) override { return "Acerto & devolução"; }
    Answer AskYesOrCancel(const QString &, bool allowNo) override { return allowNo ? Answer::No : Answer::Yes; }
    bool AcceptWarnings(const QString &) override { return true; }

    int wantedVATRate = 0;
    QStringList unitsInHand;  // serial numbers named in the document that he writes
    QString lastTold;

private:
    TDice &m_dice;
};

struct TYearShop
{
    static constexpr int Year = 2025;
    static constexpr char Password[] = "Ano-2025";

    QList<TArticleKey> goods;  // what is bought and sold by quantity; one entry for each batch
    QList<int> services;       // one of them with withholding
    int machine = 0;           // has serial numbers
    int basket = 0;            // composed before the sale
    int kit = 0;               // stands for its components

    QList<int> clients;  // those below too
    QList<int> foreignClients;
    int madeiraClient = 0;
    int azoresClient = 0;
    QList<int> suppliers;
};

// Makes the database in DataFolder(), and leaves its supervisor at work in it on the first day of the year.
void InstallYearShop();
// The same, with articles, clients and suppliers.
TYearShop OpenYearShop(TClerk &clerk);
// Has a series registered in that year for every type.
void RegisterYearSeries(int year);
// Whether the company types its prices of sales and purchases with VAT from now on. The form greys that choice after
// the first document; it is made all the same, so that one year has both modes.
void KeepPricesWithVAT(bool withVAT);
// From now on its invoices, notes and receipts may go into a cash-VAT series.
void AdoptCashVAT();
// The key of the company's VAT rate with this code, such as "NOR".
int VATRateOf(const QString &code);

// What the program refused although it should have been done.
void Insist(const TVerdict &refusal, const char *what);
