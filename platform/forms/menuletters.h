#pragma once

class QMenu;

// A letter that no entry of the menu has underlined goes to the next entry that begins with it.
void GoByLetters(QMenu *menu);
