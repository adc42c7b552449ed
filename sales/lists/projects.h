#pragma once

class QWidget;

// The company's projects, under which client and supplier documents are gathered.

void ShowProjectos(QWidget *owner);
// Answers the PRJ_ID that the user chose, 0 for none.
int PickProject(QWidget *owner);
