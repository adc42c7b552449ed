#pragma once

class QApplication;

// Numbers, dates and Qt's own texts (menus of the fields, file and colour dialogs) as they are read in Portugal.
void SpeakPortuguese(QApplication &application);
