/*
 * Makes up a shop's books in one pass: the constructor draws the articles, issues documents in
 * order of time and finally buys what the sales need. For each document NextType picks a type,
 * then Settle or Sell appends its lines to the shared list and updates the client's account.
 * Indexes into docs link invoices, credit notes and receipts. The draws come from one generator
 * with a fixed seed, so a draw that is added, dropped or moved changes whatever is drawn after it.
 */
#include "shop.h"

#include "platform/text/mask.h"

#include <map>

TShop::TShop(int clientCount, int articleCount, int docCount)
    : clients(size_t(clientCount)), articles(size_t(articleCount))
{
    for (Article &article : articles) {
        article.cost = Random(20, 20'000) / 100.0;
        article.price = double(RoundDecimal(article.cost * Random(120, 180) / 100, 2));
        const int rate = Random(1, 10);
        article.vatRate = rate == 1 ? 6 : rate == 2 ? 13 : 23;
    }

    const QDate start(FirstYear, 1, 2);
    const auto days = start.daysTo(QDate(LastYear, 12, 31));
    std::map<std::tuple<int, int, int>, int> sequences;
    docs.reserve(size_t(docCount));
    lines.reserve(size_t(docCount) * 4);
    for (int i = 0; i < docCount; ++i) {
        // A day has ten hours of business.
        const qint64 day = qint64(i) * days / docCount;
        // The remainder of the division gives the time of day, so moments do not go backwards as i
        // grows. The period has 2555 days: with 5110 documents, document 1 falls on day 0 with
        // remainder 2555, half of the business day, at 14:00.
        const double partOfDay = double(qint64(i) * days % docCount) / docCount;
        Doc doc;
        doc.moment = QDateTime(start.addDays(day), QTime(9, 0).addSecs(int(partOfDay * 36'000)));
        doc.firstLine = lines.size();
        doc.type = NextType();
        // Settle returns false before it changes the document or adds lines, so the same document
        // can still be sold as type 16.
        if (doc.type == 13 && !Settle(doc))
            doc.type = 16;
        if (doc.type != 13)
            Sell(doc);
        doc.lineCount = lines.size() - doc.firstLine;
        doc.series = doc.type == 16 ? 2 : 1;
        const int year = doc.moment.date().year();
        // Two digits of the year, two of the series, six of the sequence: the first of series 1 in
        // 2019 is 1901000001. From 2022 on this no longer fits 32 bits, hence the LL.
        doc.number = (year % 100 * 100 + doc.series) * 1'000'000LL + ++sequences[{doc.type, doc.series, year}];
        docs.push_back(doc);
    }
    // Must wait for the last sale, when sold is final. Credit notes can push sold below zero,
    // which counts as 0 here.
    for (Article &article : articles)
        article.bought = std::max(article.sold, 0) + Random(0, 60);
    for (int year = FirstYear; year <= LastYear; ++year)
        Buy(year);
}

int TShop::NextType()
{
    const int choice = Random(1, 100);
    if (choice <= 40)
        return 1;
    if (choice <= 68)
        return 16;
    if (choice <= 71)
        return 4;
    if (choice <= 78)
        return 8;
    if (choice <= 84)
        return 5;
    if (choice <= 88)
        return 14;
    return 13;
}

void TShop::Sell(Doc &doc)
{
    // Half of the simplified invoices are for people whom nobody knows. The first client is by far the best.
    if (doc.type != 16 || Random(0, 1) == 0)
        doc.client = Random(1, 60) == 1 ? 0 : Random(0, int(clients.size()) - 1);
    const int count = doc.type == 16 ? Random(1, 4) : Random(2, 8);
    for (int i = 0; i < count; ++i) {
        // A few articles make most of the sales.
        const int pick = Random(0, 3) == 0 ? Random(0, int(articles.size()) - 1) : Random(0, int(articles.size()) / 10);
        Article &article = articles[size_t(pick)];
        Line line{.article = pick, .quantity = Random(1, 5), .discount = Random(0, 4) == 0 ? 10 : 0};
        line.amount = double(RoundDecimal(static_cast<long double>(article.price) * line.quantity, 6));
        lines.push_back(line);
        if (doc.MovesStock())
            article.sold += doc.type == 4 ? -line.quantity : line.quantity;
    }
    // Needs the lines in place, and the accounts below need the total it sets.
    AddTotals(doc);

    if (doc.type == 16) {
        doc.settled = doc.total;
        doc.state = 3;
    } else if (doc.type == 1) {
        clients[size_t(doc.client)].owes += doc.total;
        // The document is not in docs yet; docs.size() is the index that the constructor's
        // push_back will give it.
        clients[size_t(doc.client)].unpaid.push_back(int(docs.size()));
    } else if (doc.type == 4) {
        clients[size_t(doc.client)].owes -= doc.total;
        clients[size_t(doc.client)].credits.push_back(int(docs.size()));
    }
}

TShop::Sums TShop::SumsOf(std::span<const Line> goods) const
{
    // Rounding by rate is not rounding by line: two lines of 0.10 at 23% have VAT of 0.023 each,
    // 0.046 together, so 0.05 and not twice 0.02.
    std::map<int, Sums> byRate;
    for (const Line &line : goods) {
        const int rate = articles[size_t(line.article)].vatRate;
        const long double gross = line.amount;
        const long double net = gross * (100 - line.discount) / 100;
        byRate[rate].gross += gross;
        byRate[rate].net += net;
        byRate[rate].vat += net * rate / 100;
    }
    Sums all;
    for (const auto &[rate, sums] : byRate) {
        all.gross += RoundDecimal(sums.gross, 2);
        all.net += RoundDecimal(sums.net, 2);
        all.vat += RoundDecimal(sums.vat, 2);
    }
    return all;
}

void TShop::AddTotals(Doc &doc)
{
    // Takes the lines from firstLine to the end of the list, so no other document may have added
    // lines since.
    const auto [gross, net, vat] = SumsOf(std::span(lines).subspan(doc.firstLine));
    doc.gross = double(RoundDecimal(gross, 2));
    doc.discount = double(RoundDecimal(gross - net, 2));
    doc.vat = double(RoundDecimal(vat, 2));
    doc.total = double(RoundDecimal(net + vat, 2));
}

// Each article is bought once a year; ten articles make a document. Many of the last year are still owed.
void TShop::Buy(int year)
{
    constexpr int Years = LastYear - FirstYear + 1;
    constexpr size_t Together = 10;
    for (size_t first = 0; first < articles.size(); first += Together) {
        Purchase purchase;
        for (size_t i = first; i < std::min(first + Together, articles.size()); ++i) {
            const Article &article = articles[i];
            // The first year takes the remainder, so the years add up to bought: 20 over seven
            // years is 8, then six times 2.
            const int quantity = article.bought / Years + (year == FirstYear ? article.bought % Years : 0);
            if (quantity > 0)
                purchase.lines.push_back({.article = int(i),
                                          .quantity = quantity,
                                          .amount = double(RoundDecimal(article.cost * quantity, 2))});
        }
        if (purchase.lines.empty())
            continue;
        purchase.supplier = int(purchases.size() % Suppliers);
        // The offset stays below 360 days, which keeps the date within the year and the purchases
        // in order of date.
        purchase.date = QDate(year, 1, 3).addDays(qint64(first * 360 / articles.size()));
        purchase.due = purchase.date.addDays(60);
        purchase.paid = year < LastYear || (purchase.due.year() == LastYear && Random(0, 1) == 0);
        const Sums sums = SumsOf(purchase.lines);
        purchase.vat = double(RoundDecimal(sums.vat, 2));
        purchase.total = double(RoundDecimal(sums.net + sums.vat, 2));
        purchases.push_back(std::move(purchase));
    }
}

bool TShop::Settle(Doc &doc)
{
    // The index only moves forward, since an invoice in state 3 stays there. That spares a search
    // from the start for each receipt.
    while (m_oldestUnpaid < docs.size() && (docs[m_oldestUnpaid].type != 1 || docs[m_oldestUnpaid].state == 3))
        ++m_oldestUnpaid;
    if (m_oldestUnpaid == docs.size() || docs[m_oldestUnpaid].moment.daysTo(doc.moment) < 30)
        return false;
    doc.client = docs[m_oldestUnpaid].client;
    Client &client = clients[size_t(doc.client)];
    // The oldest unpaid invoice of the shop is also the first in its client's list, so count is at
    // least 1. The others may be younger than 30 days.
    const size_t count = std::min<size_t>(client.unpaid.size(), 6);
    long double total = 0;
    const auto settle = [this](int index) {
        Doc &settled = docs[size_t(index)];
        settled.settled = settled.total;
        settled.state = 3;
        lines.push_back({.article = index, .amount = settled.total});
        return settled.total;
    };
    for (size_t i = 0; i < count; ++i)
        total += settle(client.unpaid[i]);
    client.unpaid.erase(client.unpaid.begin(), client.unpaid.begin() + qsizetype(count));
    // Credit notes are deducted as long as something is left to pay.
    std::erase_if(client.credits, [&](int note) {
        // More than 1 must remain to pay. With 100 to pay, a note of 60 fits and leaves 40; one of
        // 39.50 then stays for a later receipt.
        const bool fits = docs[size_t(note)].total + 1 < total;
        if (fits)
            total -= settle(note);
        return fits;
    });
    // Invoices had raised the debt and credit notes lowered it, so the net total clears both.
    client.owes -= total;
    doc.total = doc.settled = double(RoundDecimal(total, 2));
    doc.state = 3;
    return true;
}
