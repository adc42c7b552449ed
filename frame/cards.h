#pragma once

#include <functional>

class QWidget;

// Cards of master data that screens of the frame show without knowing their windows.
enum class TCard { Client, Supplier, Article };

// Shows the record with this key, read-only, and waits.
using TShowCard = std::function<void(int key, QWidget *owner)>;

// The folder that has the card announces it when the program starts.
void AnnounceCard(TCard card, TShowCard show);
bool HasCard(TCard card);
void ShowCard(TCard card, int key, QWidget *owner);
