#pragma once

class QWidget;

// Asks for a day and lists the stock at its end. Who may send the inventory to the tax authority gets its button.
void ShowStockInventory(QWidget *owner);
