#pragma once

// The menu "Favoritos" of the main window: the commands that the current user uses most, the most used first. Clicks
// are counted whatever way a command is started and kept with the user's settings.

// After a login.
void BuildMenuFavorites();
// Before the user leaves.
void SaveMenuFavorites();
// Lets the user choose how many commands are shown and start counting anew.
void ExecMenuFavoritesDlg();
