/*
 * Declares the window that joins an article search, an editable grid of batches and a print menu.
 * The controls are made by member initialisers, so they exist before the constructor lays them out
 * and connects them. Searching and sorting only change the members at the end, from which
 * LoadArticles then builds its query.
 */
#pragma once

#include "frame/forms/grlform.h"
#include "purchases/batches/distribution.h"
#include "screens/rowsgrid.h"
#include "screens/valuelines.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>

// Finds articles with their stock, corrects what their batches hold, and prints the stock listings.
class TInventarioGlobalDlg_S : public TGrlForm
{
    Q_OBJECT

public:
    explicit TInventarioGlobalDlg_S(QWidget *owner = nullptr);

    QLineEdit *FReferencia = Make<QLineEdit>("FReferencia");
    QLineEdit *FCodBarras = Make<QLineEdit>("FCodBarras");
    QLineEdit *FDescricao = Make<QLineEdit>("FDescricao");
    QLineEdit *FFamilia = Make<QLineEdit>("FFamilia");
    QLineEdit *FArmazem = Make<QLineEdit>("FArmazem");
    QLineEdit *FLocalizacao = Make<QLineEdit>("FLocalizacao");
    TRowsGrid *DBGridArtigos = Make<TRowsGrid>("DBGridArtigos");
    QLabel *lbLotes = Make<QLabel>(
        "lbLotes", "Lotes do artigo. Ao corrigir um deles, o stock do artigo passa a ser a soma de todos.");
    TLineGrid *DBGridLotes = Make<TLineGrid>("DBGridLotes");
    QCheckBox *chkPositivo = Make<QCheckBox>("chkPositivo", "Apenas artigos c/ stock exist. positivo");
    QCheckBox *chkLotes = Make<QCheckBox>("chkLotes", "Ver Lotes");
    QPushButton *btImprimir = Make<QPushButton>("btImprimir", "&Imprimir");
    QMenu *mnImprimir = Make<QMenu>("mnImprimir");
    QPushButton *btFechar = Make<QPushButton>("btFechar", "&Fechar");

protected:
    bool eventFilter(QObject *object, QEvent *event) override;
    // Closing submits the batch line being edited, and a refused quantity answers the question
    // with false.
    bool OnCloseQuery() override { return DBGridLotes->Submit(); }

private:
    void BuildLayout();
    void SetUpGrids();
    void SetUpPrintMenu();
    void ConnectControls();

    void Search(QLineEdit *box);
    void SortBy(int field);
    // Stays on the article.
    void LoadArticles();
    void LoadBatches();
    // True when the correction may go ahead, also when there was nothing to ask.
    bool ConfirmNewStock(const TBatchCount &count);
    TVerdict CorrectBatch(const TParams &batch, const TParams &before);
    void OpenArticle();

    // The prefixes are the table aliases of the query in LoadArticles. This member must stay below
    // the boxes, since members are initialised in the order of their declaration.
    const QHash<QLineEdit *, QString> m_searchColumns{
        {FReferencia, "A.REFERENCIA"}, {FCodBarras, "A.REFERENCIA_COD_BARRAS"},
        {FDescricao, "A.DESCRICAO"},   {FFamilia, "F.DESCRICAO"},
        {FArmazem, "R.DESCRICAO"},     {FLocalizacao, "C.DESCRICAO"}};
    TValueLines *m_batches = new TValueLines(DBGridLotes, "ID_LOTES_DUMP");
    QString m_searchColumn;  // empty until something is sought
    QString m_pattern;
    // An index into the orders of LoadArticles; 1 is the description.
    int m_sortField = 1;
    bool m_descending = false;
    // The article whose batches are shown, 0 for none.
    int m_batchesOf = 0;
};
