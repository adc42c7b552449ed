#pragma once

#include "frame/data/batchname.h"

#include <QString>

// As the stock is kept.
inline constexpr int QuantityDecimals = 6;

// The batches into which the stock of an article is divided. All of one article have the same type.

// Of the article's newest batch, active or not; 0 when it has none.
int CurrentBatchType(int articleId);
// What the type calls the properties of its batches, in one line.
QString BatchCaptions(int batchType);

// Makes the article a batch article with at least one active batch of this type. Batches of another type are emptied
// and taken from it.
void AssignBatchType(int articleId, int batchType);
// Adds an empty batch in the article's warehouse and answers its key.
int AddBatch(int articleId, int batchType);
// An inactive batch holds nothing: what it held becomes undistributed.
void SetBatchActive(int batchId, bool active);

// Whether a batch is active or holds something.
bool HasBatchesInUse(int articleId);
double QuantityOfBatch(int batchId);
// The stock that lies in none of the article's active batches: all of it, when there are none.
long double UndistributedQuantity(int articleId);
// What may still go into the batch. One that has given more than it held makes the undistributed quantity seem larger
// than what is there; it may take that much more, whatever others lack. Without a batch, what is there.
long double DistributableQuantity(int articleId, int batchId = 0);
// What the article's active batches hold together.
double QuantityInBatches(int articleId);
