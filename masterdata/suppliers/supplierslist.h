#pragma once

class QWidget;

// The company's suppliers, with their cards, accounts and balances.
void ShowSuppliersList(QWidget *owner);
// Lets the user choose one there. Answers its code, 0 for none.
int PickSupplier(QWidget *owner);
// The same rows, for printing labels and mailings.
void ShowSuppliersMailing(QWidget *owner);
