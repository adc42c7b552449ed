#pragma once

class QWidget;
struct TArticle;

// What is linked to an article. "Novo" picks further records; "Eliminar" removes the link, never the record.

// Articles that can replace it.
void ShowCompatibleArticles(const TArticle &article, bool readOnly, QWidget *owner);
// Its manuals and data sheets.
void ShowArticlePublications(const TArticle &article, bool readOnly, QWidget *owner);
