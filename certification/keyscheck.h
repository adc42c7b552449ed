#pragma once

// After the login: makes the installation's keys at the first start. Where the right ones are missing the user is told
// how to bring them; a supervisor may go on with new ones when they are lost. False when the program cannot go on.
bool CheckInstallationKeys();
