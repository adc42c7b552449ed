#pragma once

#include <QDateTime>

#include <random>
#include <span>
#include <vector>

// Years of a busy shop, made up in memory so that accounts, settlements, numbers and stock agree with one another.
// The same every time.
class TShop
{
public:
    struct Client
    {
        long double owes = 0;
        std::vector<int> unpaid;   // invoices, oldest first
        std::vector<int> credits;  // credit notes that no receipt has taken into account
    };
    struct Article
    {
        double price = 0;
        double cost = 0;
        int vatRate = 23;
        int sold = 0;
        int bought = 0;
    };
    struct Line
    {
        int article = 0;  // of a receipt: the settled document
        int quantity = 0;
        int discount = 0;
        double amount = 0;  // price x quantity, or what the receipt settles
    };
    struct Doc
    {
        int type = 0;
        int client = -1;
        int series = 1;
        int state = 1;
        qint64 number = 0;
        QDateTime moment;
        double gross = 0;
        double discount = 0;
        double vat = 0;
        double total = 0;
        double settled = 0;
        size_t firstLine = 0;
        size_t lineCount = 0;

        bool MovesStock() const { return type == 1 || type == 4 || type == 8 || type == 16; }
    };
    struct Purchase
    {
        int supplier = 0;
        QDate date;
        QDate due;
        bool paid = false;  // whole, on the day when it fell due
        double vat = 0;
        double total = 0;
        std::vector<Line> lines;
    };

    TShop(int clientCount, int articleCount, int docCount);

    std::vector<Client> clients;
    std::vector<Article> articles;
    std::vector<Doc> docs;  // in the order of issue
    std::vector<Line> lines;
    std::vector<Purchase> purchases;  // by date

    static constexpr int Suppliers = 200;
    static constexpr int FirstYear = 2019;
    static constexpr int LastYear = 2025;

private:
    struct Sums
    {
        long double gross = 0, net = 0, vat = 0;
    };

    int Random(int from, int to) { return from + int(m_random() % unsigned(to - from + 1)); }
    int NextType();
    void Sell(Doc &doc);
    // Rounded once for each rate.
    Sums SumsOf(std::span<const Line> goods) const;
    void AddTotals(Doc &doc);
    void Buy(int year);
    // False when nobody owes anything for long enough.
    bool Settle(Doc &doc);

    std::mt19937 m_random{20190102};
    size_t m_oldestUnpaid = 0;
};
