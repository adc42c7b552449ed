/*
 * Declares the window for the lines of a purchase, with the grid and model that show them and the
 * options that hold for the whole document. Input passes from the grid through the private
 * handlers into m_purchase, which the caller reads through Purchase() after closing.
 */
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
    // Made in the constructor's body, because it is built on m_purchase, which is declared further
    // down and initialised later than this pointer.
    TPurchaseLineModel *QueryDocDump;
    QLabel *lbReferencia = Make<QLabel>("lbReferencia", "Referência");
    QRadioButton *rbInterna = Make<QRadioButton>("FlatRadioButton1", "In&terna");
    QRadioButton *rbFornecedor = Make<QRadioButton>("FlatRadioButton2", "Fornece&dor");
    QRadioButton *rbCodBarras = Make<QRadioButton>("FlatRadioButton3", "Cód.&Barras");
    QRadioButton *rbLote = Make<QRadioButton>("FlatRadioButton4", "Lote");
    QCheckBox *chkCusto = Make<QCheckBox>("FlatCheckBox2", "&Preço de Custo");
    QCheckBox *chkSemStock = Make<QCheckBox>("FlatCheckBox1", "NÃO movim. &stock");
    QLabel *lbIvaInc = Make<QLabel>("lbIvaInc", "IVA Incluido");
    QLabel *lbTeclas = Make<QLabel>("lbTeclas");
    QLabel *lbTotal = Make<QLabel>("lbTotal");
    QPushButton *btNovoArtigo = Make<QPushButton>("FlatButton1", "&Novo Artigo");
    QPushButton *btImportar = Make<QPushButton>("FlatButton3", "&Importar Consign.");
    QPushButton *btNovoLote = Make<QPushButton>("btNovoLote", "Novo &Lote");
    QPushButton *btOk = Make<QPushButton>("FlatButton4", "&Ok");
    QPushButton *btCancelar = Make<QPushButton>("FlatButton2", "&Cancelar");

protected:
    void OnShow() override;

private:
    // The origin of the text decides what happens without a match: a description may stay as a
    // free line, while a scan ends in a message.
    enum class Sought { Reference, Description, Scan };

    // Joins the window's general questions with the choice of a VAT rate, so that one object
    // serves both the model and PutPurchaseLine.
    class TRateAsk : public TWindowAsk, public TVATAsk
    {
    public:
        using TWindowAsk::TWindowAsk;
        int ChooseVATRate(long double typed) override;
    };

    // A gathering purchase may itself be editable, but its lines come from the associated
    // documents and are not changed here.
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
    void btNovoArtigoClick();
    void btNovoLoteClick();
    void btImportarClick();
    void btOkClick();

    TPurchase m_purchase;
    // Codes that wait for the window to be shown; OnShow empties the list as it hands them down.
    QStringList m_scanned;
    // Found once in PrepareControls, so that ShowOptions need not ask for the rights at each
    // change of the lines.
    bool m_mayMakeArticles = false;
    QString m_unknownCode;  // that was sought last, if no article has it
    TRateAsk m_ask{this};
};
