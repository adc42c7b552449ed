#pragma once

#include "frame/forms/grlform.h"
#include "screens/linegrid.h"

#include <QLabel>

// The units of one line of a sale or a purchase.
struct TSerialLine
{
    int article = 0;
    QStringList numbers = {};
    bool goodsComeIn = false;  // the list then offers the units that have left, otherwise those in stock
    bool readOnly = false;
    QStringList elsewhere = {};  // those of the article that the document's other lines have, which are refused
};

// Shows the line's serial numbers and answers them as the user leaves them.
QStringList EditSerialNumbers(const TSerialLine &line, QWidget *owner);

class TNumsSerieDlg : public TGrlForm
{
    Q_OBJECT

public:
    TNumsSerieDlg(const TSerialLine &line, QWidget *owner);

    QStringList Numbers() const;

    QLabel *lbArtigo = Make<QLabel>("lbArtigo");
    TLineGrid *DBGridSel = Make<TLineGrid>("DBGridSel");
    QLabel *NumReg = Make<QLabel>("NumReg");
    QLabel *UltDocEnt = Make<QLabel>("UltDocEnt");
    QLabel *UltDocSai = Make<QLabel>("UltDocSai");
    QLabel *EstGarantia = Make<QLabel>("EstGarantia");
    QPushButton *btLista = Make<QPushButton>("btLista", "&Lista");
    QPushButton *btHistorico = Make<QPushButton>("btHistorico", "&Histórico");
    QPushButton *btEliminar = Make<QPushButton>("btEliminar", "&Eliminar");
    QPushButton *btFechar = Make<QPushButton>("btFechar", "&Fechar");

protected:
    bool OnCloseQuery() override;

private:
    class TNumbers;

    void BuildLayout();
    void ConnectControls();
    QString CurrentNumber() const;
    void ShowCurrent();
    void btListaClick();
    void btEliminarClick();
    bool RefuseNumbersOfOtherLines();
    bool ConfirmTyped();

    TSerialLine m_line;
    QStringList m_accepted;  // those that the line came with, and those that were picked from the list
    TNumbers *QueryDump;
};
