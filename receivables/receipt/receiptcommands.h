#pragma once

class QWidget;

// How other screens issue and show receipts. Those that issue answer the code of what was saved, 0 for nothing, and
// have told the user why.

// Lists the client's open documents and proposes them all, or only the one that is named. A document without a client
// is listed alone.
int IssueReceipt(int client, int docCode, QWidget *owner);
// Of all the client's documents, or of the one that is named where it has no client.
int IssueRICRectification(int client, QWidget *owner, int docCode = 0);
// A receipt, compensation or RIC rectification, to look at and to print.
void ShowReceipt(int code, QWidget *owner);
