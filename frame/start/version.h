#pragma once

// The last part of the program's version. Documents name the version that issued them, and the database the one whose
// data it holds.
constexpr int ProgramVersion = 215;
