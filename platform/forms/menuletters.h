#pragma once

class QMenu;

// A letter that no entry of the menu has underlined goes to the next entry that begins with it. A scan closes the
// menu and goes to the window below.
void GoByLetters(QMenu *menu);
