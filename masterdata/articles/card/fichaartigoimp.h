#pragma once

#include "masterdata/cards/cardprint.h"

class TFichaArtigoDlg;

// The article on paper, in the words and masks in which its card shows it.
QList<TPrintedSection> PrintedArticle(const TFichaArtigoDlg &card);
void Imprime_Ficha_Artigo(const TFichaArtigoDlg &card);
