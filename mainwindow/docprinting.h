#pragma once

class TDocPage;

// Prints documents of the kind that the list shows: the selected one, or a range of numbers.
void PrintSelectedDoc(TDocPage &page);
void PrintDocRange(TDocPage &page);
