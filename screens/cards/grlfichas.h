#pragma once

#include "frame/forms/grlform.h"

class QLabel;
class QScrollArea;
class TGrlEdicao;

// The current record of a list as a card to read: a line for each column of the grid. Addresses, pictures, files and
// long texts open with a click.
class TGrlFichas : public TGrlForm
{
    Q_OBJECT

public:
    explicit TGrlFichas(TGrlEdicao &list);

    QPushButton *tbPReg = Make<QPushButton>("tbPReg", "&1º Reg.");
    QPushButton *tbRegA = Make<QPushButton>("tbRegA", "Reg.&Ant.");
    QPushButton *tbRegS = Make<QPushButton>("tbRegS", "Reg.&Seg.");
    QPushButton *tbUReg = Make<QPushButton>("tbUReg", "Últ.&Reg.");
    QPushButton *btImprim = Make<QPushButton>("btImprim", "Im&prim.");
    QPushButton *tbFech = Make<QPushButton>("tbFech", "&Fechar");
    // The value that the card shows for a field; null when it has no line.
    QLabel *Value(const QString &field) const;

private:
    struct Line
    {
        int fieldNo;
        QLabel *value;
    };

    void BuildLayout();
    void ShowRecord();
    void Open(int fieldNo);
    void SaveFileAndOpen(int fieldNo);

    TGrlEdicao &m_list;
    QList<Line> m_lines;
    QScrollArea *m_scroll;
};

// Previews the cards of these rows, each on a page of its own.
void PrintCards(TGrlEdicao &list, const QList<int> &rows);
