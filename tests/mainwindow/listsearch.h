#pragma once

class TGrlEdicao;

// Types what each column of the list shows into the search box, into "Localiz." and into the conditions, and expects
// its row. Leaves the list in another order. Answers how many columns had something to find.
int ExpectToFindWhatIsShown(TGrlEdicao &list);
