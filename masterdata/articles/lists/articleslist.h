#pragma once

class TGrlEdicao;

// The company's articles: the door to their cards, their movements and their labels.

void ShowArticlesList();
void ShowArticlesListAt(int article);
// The active ones with their prices and the number of labels to print.
void ShowArticleLabelsList();

// Make a list ready to be shown.
void SetUpArticlesList(TGrlEdicao &list);
void SetUpArticleLabelsList(TGrlEdicao &list);
