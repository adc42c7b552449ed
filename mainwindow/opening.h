#pragma once

#include <functional>

class QWidget;
class TMainForm;

// The way from the connection to the window. False when the program cannot go on; the user knows why.
bool OpenSession(TMainForm &form);

// Whether the data are whole.
bool CheckData(TMainForm &form);
// Whether the print templates can be told apart. If not, the user is told and the designer stays closed.
bool CheckTemplates(TMainForm &form);
// Whether the current company has what it needs to issue documents. What is missing is asked for; where that is its
// very name, the user may have a backup restored instead.
using TRestoreOffer = std::function<bool(QWidget *owner)>;
bool CompleteCompany(const TRestoreOffer &restore = {});
