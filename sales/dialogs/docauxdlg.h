#pragma once

#include "frame/forms/grlform.h"
#include "platform/forms/grid.h"
#include "platform/forms/scannerkeys.h"

#include <QStandardItemModel>

struct TQuickEntry
{
    QString reference;
    std::optional<long double> quantity = {};  // nothing when none was typed
};

// Empty when the user gives up.
QList<TQuickEntry> AskQuickEntries(QWidget *owner);

// Collects references and quantities as they are typed or scanned: reference, Enter, quantity, Enter. The keys always
// go to the last row, wherever the cursor stands.
class TDocAuxDlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TDocAuxDlg(QWidget *owner);

    QList<TQuickEntry> Entries() const;

    TGrid *vlRefer = Make<TGrid>("vlRefer");
    QPushButton *btEliminar = Make<QPushButton>("btEliminar", "&Eliminar");
    QPushButton *btOk = Make<QPushButton>("btOk", "&Ok");
    QPushButton *btCancelar = Make<QPushButton>("btCancelar", "&Cancelar");

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    QModelIndex TypedCell() const { return m_pairs->index(m_pairs->rowCount() - 1, m_column); }
    void SetTyped(const QString &text);
    void Type(QChar key);
    void Erase();
    void CloseCell();
    void GoToNextCell();
    void TakeNextScan();
    void btEliminarClick();

    QStandardItemModel *m_pairs = Make<QStandardItemModel>("pairs", 1, 2);
    int m_column = 0;
    TScannerKeys m_scanner;
    QString m_beforeScan;  // in the typed cell
};
