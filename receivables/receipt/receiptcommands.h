#pragma once

class QWidget;

// How other screens issue and show receipts. Those that issue answer the code of what was saved, 0 for nothing, and
// have told the user why.

// Lists the client's open documents and proposes them all, or only the one that is named. A document without a client
// is listed alone.
int IssueReceipt(int client, int docCode, QWidget *owner);
int IssueRICRectification(int client, QWidget *owner);
// A receipt, compensation or RIC rectification, to look at and to print.
void ShowReceipt(int code, QWidget *owner);
