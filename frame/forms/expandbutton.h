#pragma once

class QAbstractButton;

// Lets the button give its window the whole height of the screen, and take it back.
void SetUpExpandButton(QAbstractButton *button);
