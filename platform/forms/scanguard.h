#pragma once

class QWidget;

// A barcode reader types a code and Enter into whichever window is in front. In a window that has nothing to type into,
// an Enter or a blank that follows typed characters at once is the reader's and answers nothing; the user's own Enter
// still does.
void IgnoreScans(QWidget *window);
