#pragma once

#include "platform/forms/grid.h"

#include <QStandardItemModel>

// One of the designer's two lists. It knows its rows by keys and is told whenever anything may have changed.
class TDesignList : public TGrid
{
    Q_OBJECT

public:
    struct TListed
    {
        int key;
        QStringList texts;
    };

    TDesignList(const QStringList &captions, QWidget *parent);

    // The cursor goes to the first of the selected ones, unless it stands on another of them.
    void ShowRows(const QList<TListed> &rows, const QList<int> &selected);
    // That under the cursor first.
    QList<int> SelectedKeys() const;

Q_SIGNALS:
    // By the user, and once the mouse or the key has done its work.
    void SelectionChosen();

protected:
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void Select(const QList<int> &selected);
    void TellSelection();

    QStandardItemModel m_model;
    QList<int> m_keys;
    QList<int> m_told;
};
