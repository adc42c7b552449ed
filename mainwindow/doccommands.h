#pragma once

#include "mainwindow/docpage.h"

// What the buttons of the document list do with documents of this kind.
TDocPage::TCommands DocCommands(const TDocKind &kind, TDocPage &page);
