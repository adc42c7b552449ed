#pragma once

#include "frame/forms/grlform.h"
#include "frame/start/sessiontimer.h"
#include "platform/forms/grid.h"

#include <QStandardItemModel>

#include <functional>

struct TQuickEntry
{
    QString reference;
    std::optional<long double> quantity = {};  // nothing when none was typed
};

// Whether an article has this code.
using TKnowsArticle = std::function<bool(const QString &code)>;

struct TQuickList
{
    QList<TQuickEntry> entries = {};  // none when the user gives up
    bool sessionEnded = false;        // nobody may be there to read what became of them
};
TQuickList AskQuickEntries(const TKnowsArticle &knowsArticle, QWidget *owner);

// Collects references and quantities as they are typed or scanned: reference, Enter, quantity, Enter. The keys always
// go to the last row, wherever the cursor stands. Whoever scans gives no quantities, however his scanner ends a code:
// what arrives in the place of one and is a code goes to the next row.
class TDocAuxDlg : public TGrlForm, public TKeptWork
{
    Q_OBJECT

public:
    TDocAuxDlg(const TKnowsArticle &knowsArticle, QWidget *owner);

    QList<TQuickEntry> Entries() const;
    // The sale that takes the list is kept after it.
    QString KeepWork() override;
    bool IsKept() const { return m_kept; }

    TGrid *vlRefer = Make<TGrid>("vlRefer");
    QPushButton *btEliminar = Make<QPushButton>("btEliminar", "&Eliminar");
    QPushButton *btOk = Make<QPushButton>("btOk", "&Ok");
    QPushButton *btCancelar = Make<QPushButton>("btCancelar", "&Cancelar");

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    QModelIndex TypedCell() const { return m_pairs->index(m_pairs->rowCount() - 1, m_column); }
    void SetTyped(const QString &text);
    void Type(QChar key, quint64 time);
    void Erase();
    void CloseCell(quint64 time);
    void GoToNextCell();
    void GoToNextRow();
    void MoveCodeOn();
    void btEliminarClick();

    const TKnowsArticle m_knowsArticle;
    QStandardItemModel *m_pairs = Make<QStandardItemModel>("pairs", 1, 2);
    int m_column = 0;
    bool m_kept = false;
    QString m_keys;           // typed into the cell, also those that no quantity has
    quint64 m_secondKey = 0;  // of a scanner that ends a code with two comes until then
    QString m_beforeScan;     // in the typed cell
    quint64 m_typedAt = 0;
    QString m_beforePause;  // of m_keys: by hand, where the rest is a slow scanner's
};
