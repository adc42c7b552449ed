#pragma once

#include "frame/ask.h"

#include <QDate>

#include <array>

// How an article's stock is divided among its batches, and what describes a batch. Only a count changes the stock.
// Failures raise EDatabaseError.

// In place of a batch: the stock that is in none.
inline constexpr int Undistributed = 0;

struct TBatchMove
{
    struct THeld
    {
        long double from = 0;
        long double to = 0;
        bool operator==(const THeld &) const = default;
    };

    int article = 0;
    int from = Undistributed;
    int to = Undistributed;
    // When the connection broke at the commit: what the two held, and what they hold if it was stored.
    std::optional<std::pair<THeld, THeld>> unconfirmed = {};
    bool storedBefore = false;  // it was, so it was not made again
};
// More than nothing, and no more than is there by now.
TVerdict MoveBetweenBatches(TBatchMove &move, long double quantity);

// An active batch that has given more than it held. The undistributed quantity is there for it first.
struct TOverdrawnBatch
{
    int id = 0;
    QString text = {};  // its name and what it holds
};
std::vector<TOverdrawnBatch> OverdrawnBatches(int article);
// Which they are, in a paragraph for the end of a message; empty when there are none.
QString OverdrawnText(const std::vector<TOverdrawnBatch> &batches);
// All that it holds becomes undistributed; it stays active.
TVerdict EmptyBatch(int article, int batch);
// Of one that holds nothing, or less.
TVerdict DeactivateBatch(int article, int batch);
struct TBatchCount
{
    int article = 0;
    int batch = 0;
    long double counted = 0;
    // As the user saw them. The count is refused when they have changed.
    long double held = 0;
    long double undistributed = 0;
};
// The batch holds what was counted, and the article what its active batches hold: what is in none is gone.
TVerdict CountBatch(const TBatchCount &count);

struct TBatch
{
    static constexpr int TextSize = 30;
    static constexpr int Texts = 6;
    static constexpr int Dates = 2;

    int id = 0;  // 0 until it is stored
    int article = 0;
    QString reference = {};
    int warehouse = 0;
    int location = 0;
    std::array<QString, Texts> texts = {};
    std::array<QDate, Dates> dates = {};  // made on, best before
    // What its type calls the texts and then the dates; empty for those that it does not use. Never written.
    std::array<QString, Texts + Dates> captions = {};
    int unconfirmed = 0;  // the key that a new one has if it was stored when the connection broke
    // What it got of the undistributed stock when it was saved.
    long double taken = 0;
};

// Of the article's type, in its warehouse; not stored yet.
TBatch BlankBatch(int article);
std::optional<TBatch> LoadBatch(int id);
// Another active one of the article has its reference, by which users tell them apart.
bool IsReferenceTaken(const TBatch &batch);
// All its values in one line, by which documents and lists name it.
QString BatchText(const TBatch &batch);
// A new one gets its key. Also moves as much of the wanted quantity into it as is undistributed; not again, when a lost
// server has done it.
TVerdict SaveBatch(TBatch &batch, long double wantedQuantity = 0);
