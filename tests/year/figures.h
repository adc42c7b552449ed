#pragma once

#include <cstdio>

// Every figure that the program shows of the open database's business, as text: each listing, ranking, rebate, balance
// and account, with its rows sorted. Of two versions of the program over the same data, the difference is what one of
// them reckons otherwise. Nothing is written to the database.
void WriteFigures(std::FILE *file);
