#pragma once

class QWidget;

// The company's clients, with their cards, accounts and balances.
void ShowClientsList(QWidget *owner);
// The same rows, for printing labels and mailings.
void ShowClientsMailing(QWidget *owner);
