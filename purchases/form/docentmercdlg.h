#pragma once

#include "documents/linerules.h"
#include "frame/forms/grlform.h"
#include "purchases/form/purchaselinemodel.h"

#include <QCheckBox>
#include <QLabel>
#include <QRadioButton>

// The window in which the goods of a purchase are typed. It works on a copy, which mrOk tells the caller to take.
class TDocEntMercDlg : public TGrlForm
{
    Q_OBJECT

public:
    // It may have been opened by scanning the first of the goods.
    TDocEntMercDlg(TPurchase purchase, QWidget *owner, const QStringList &scanned = {});
    // The grid reads the lines for as long as it lives.
    ~TDocEntMercDlg() override { delete DBGridDump; }

    const TPurchase &Purchase() const { return m_purchase; }

    TLineGrid *DBGridDump = Make<TLineGrid>("DBGridDump");
    TPurchaseLineModel *QueryDocDump;
    QLabel *lbReferencia = Make<QLabel>("lbReferencia", "Referência");
    QRadioButton *FlatRadioButton1 = Make<QRadioButton>("FlatRadioButton1", "In&terna");
    QRadioButton *FlatRadioButton2 = Make<QRadioButton>("FlatRadioButton2", "Fornece&dor");
    QRadioButton *FlatRadioButton3 = Make<QRadioButton>("FlatRadioButton3", "Cód.&Barras");
    QRadioButton *FlatRadioButton4 = Make<QRadioButton>("FlatRadioButton4", "Lote");
    QCheckBox *FlatCheckBox2 = Make<QCheckBox>("FlatCheckBox2", "&Preço de Custo");
    QCheckBox *FlatCheckBox1 = Make<QCheckBox>("FlatCheckBox1", "NÃO movim. &stock");
    QLabel *lbIvaInc = Make<QLabel>("lbIvaInc", "IVA Incluido");
    QLabel *lbTeclas = Make<QLabel>("lbTeclas");
    QLabel *lbTotal = Make<QLabel>("lbTotal");
    QPushButton *FlatButton1 = Make<QPushButton>("FlatButton1", "&Novo Artigo");
    QPushButton *FlatButton3 = Make<QPushButton>("FlatButton3", "&Importar Consign.");
    QPushButton *btNovoLote = Make<QPushButton>("btNovoLote", "Novo &Lote");
    QPushButton *FlatButton4 = Make<QPushButton>("FlatButton4", "&Ok");
    QPushButton *FlatButton2 = Make<QPushButton>("FlatButton2", "&Cancelar");

protected:
    void OnShow() override;

private:
    enum class Sought { Reference, Description, Scan };

    class TRateAsk : public TWindowAsk, public TVATAsk
    {
    public:
        using TWindowAsk::TWindowAsk;
        int ChooseVATRate(long double typed) override;
    };

    bool IsEditable() const { return m_purchase.editable && !m_purchase.doc.gathers; }
    QList<std::pair<QRadioButton *, TReferenceKind>> ReferenceKinds() const;
    void BuildLayout();
    void PrepareControls();
    void ConnectOptions();
    void ConnectGrid();
    void ShowLines();
    void ShowOptions();
    void Resume();

    bool DBGridDumpKeyPress(const QModelIndex &cell);
    bool GoToNextImported(const QModelIndex &cell);
    bool LookUp(int row, const QString &typed, Sought sought);
    bool PutChosen(int row, const std::vector<TArticleKey> &chosen, const std::optional<TScaleCode> &scale);
    int AddArticle(const TArticleKey &key, const std::optional<TScaleCode> &scale);
    void DBGridDumpEditButtonClick(const QModelIndex &cell);
    void FlatButton1Click();
    void btNovoLoteClick();
    void FlatButton3Click();
    void FlatButton4Click();

    TPurchase m_purchase;
    QStringList m_scanned;
    bool m_mayMakeArticles = false;
    QString m_unknownCode;  // that was sought last, if no article has it
    TRateAsk m_ask{this};
};
