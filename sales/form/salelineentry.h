#pragma once

#include "masterdata/cards/keycombo.h"
#include "sales/articleline.h"
#include "sales/form/saleask.h"
#include "sales/form/salelinemodel.h"
#include "sales/form/salepanel.h"

#include <QCheckBox>
#include <QLabel>
#include <QRadioButton>
#include <QTimer>
#include <QToolButton>

// The grid of a sale's lines, and what decides how an article enters it.
class TSaleLineEntry : public TSalePanel
{
    Q_OBJECT

public:
    TSaleLineEntry(TSale &sale, TForm *form);

    LayoutItem Picture() const;
    // Without reading the lines again, which QueryDocDump->Reload does.
    void Show();
    // Puts the cursor where the next article is scanned; on the first line when there can be none.
    void Resume();
    void SearchArticle();
    // Of the current line; from the blank row, of the last article.
    void GoToQuantity();
    // What is to be said of the article that was entered last: that its price has to be typed.
    QString Hint() const;
    // With the line that is being typed.
    TSale SaleAsTyped() const;
    // Says that the lines do not follow a price list that was chosen after them. False when there is nothing to say.
    bool TellKeptPrices();

    TLineGrid *DBGridDump = Make<TLineGrid>("DBGridDump");
    TSaleLineModel *QueryDocDump;
    QLabel *lbLinhas = Make<QLabel>("lbLinhas");
    QRadioButton *rbInterna = Make<QRadioButton>("FlatRadioButton1", "Interna");
    QRadioButton *rbFornecedor = Make<QRadioButton>("FlatRadioButton2", "Fornecedor");
    QRadioButton *rbCodBarras = Make<QRadioButton>("FlatRadioButton3", "Cód.&Barras");
    QToolButton *btLancCB = Make<QToolButton>("btLancCB");
    TKeyCombo *Precario = Make<TKeyCombo>("Precario");
    QCheckBox *chkDocIsento = Make<QCheckBox>("chkDocIsento", "Documento isento de IVA");

Q_SIGNALS:
    // The user asked for an article in a document that takes its lines from another.
    void ImportWanted();
    // A line is being changed. The document is as it would be issued if that ended here.
    void Edited(const TClientDoc &doc);
    void HintChanged();

private:
    QList<std::pair<QRadioButton *, TReferenceKind>> ReferenceKinds() const;
    void ConnectOptions();
    void ConnectGrid();
    void TellEdited();
    void GoToNextEntry();
    bool GoToImportedQuantity(int fromRow);
    bool GoOnBelow(int row);
    bool TakeValue(const QModelIndex &cell);
    void chkDocIsentoClick();

    bool DBGridDumpKeyPress(const QModelIndex &cell);
    bool LooksUp(const QModelIndex &cell) const;
    bool LookUp(const QModelIndex &cell);
    void PutFound(int row, const TArticleSearch &found, bool scanned);
    void Scan(const QString &code);
    TInsertedLine Insert(const TArticleSearch &found, std::optional<long double> quantity = {});
    void GoOnAfter(const TInsertedLine &inserted, bool scanned);
    void HintAtPrice(int article);
    void btLancCBClick();

    void DBGridDumpEditButtonClick(const QModelIndex &cell);
    void EditSerials(int row);
    void ShowArticleCard(const TDocLine &line);
    void ChoosePrice(const QModelIndex &cell);
    void Calculate(const QModelIndex &cell);

    TSaleAsk m_ask;
    QTimer *m_typing = Make<QTimer>("typing");
    QString m_soughtInVain;
    QString m_priceHint;
    int m_unpriced = 0;         // the article that it is about
    int m_formerPriceList = 0;  // of the lines, before a choice that was not told yet
};
