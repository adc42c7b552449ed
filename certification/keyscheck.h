#pragma once

// After the login: tells the user when this workstation lacks the keys, and how to bring them. A supervisor decides on
// a new signing key, and may go on with new keys when they are lost. False when the program cannot go on.
bool CheckInstallationKeys();
// The same before older data are converted, which renews seals. Without the keys only if they are lost for good.
bool CheckKeysForConversion();
