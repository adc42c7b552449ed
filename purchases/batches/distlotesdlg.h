#pragma once

#include "purchases/batches/proplotedlg.h"
#include "screens/rowsgrid.h"

#include <QCheckBox>

// Keeps the batches of articles in line with their stock: moves quantities into, out of and between them, and makes and
// describes batches.
class TDistLotesDlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TDistLotesDlg(QWidget *owner = nullptr);

    QComboBox *Pesquisa = Make<QComboBox>("Pesquisa");
    QLineEdit *FPesquisa = Make<QLineEdit>("FPesquisa");
    QPushButton *btAtualizar = Make<QPushButton>("FlatButton4", "Atuali&zar...");
    QCheckBox *chkQtDistrib = Make<QCheckBox>("chkQtDistrib", "Só com quantidade por distribuir");
    TRowsGrid *DBGrid1 = Make<TRowsGrid>("DBGrid1");
    QPushButton *ADD = Make<QPushButton>("ADD", "&Distribuir Qtd");
    QPushButton *TRANSFERIR = Make<QPushButton>("TRANSFERIR", "&Transferir Qtd");
    QPushButton *KILL = Make<QPushButton>("KILL", "&Anular Qtd");
    TRowsGrid *DBGrid2 = Make<TRowsGrid>("DBGrid2");
    QPushButton *NEW = Make<QPushButton>("NEW", "&Novo Lote");
    QPushButton *PROP = Make<QPushButton>("PROP", "&Prop. Lote");
    QPushButton *btFechar = Make<QPushButton>("FlatButton1", "&Fechar");

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void BuildLayout();
    void SetUpControls();
    void ConnectControls();

    void Search();
    // These stay on the article and the batch.
    void Carrega_Artigos();
    void Carrega_Lotes();
    void EnableButtons();
    QString NameOf(int batch) const;

    void Distribute();
    void Transfer();
    void AskAndMove(const QString &question, int from, int to, long double proposed);
    void CancelQuantity();
    void NewBatch();
    void EditBatch();

    QString m_searched;  // the condition by which the articles were read
    QVariantMap m_searchParams;
};
