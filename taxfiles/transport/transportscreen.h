#pragma once

class QWidget;

// The guides with the codes that the tax authority gave them; from here they are sent, exported and answered. The form
// that has just issued one goes straight to today's, and prints it itself.
void ShowTransportDocs(bool justIssued, QWidget *owner);
