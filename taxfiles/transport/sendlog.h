#pragma once

#include "certification/sending.h"

class QWidget;

// The log of what was sent to the tax authority, and the documents of each sending.
void ShowATSendLog(TSendLog log, QWidget *owner);
