#pragma once

#include "frame/forms/grlform.h"

#include <QCheckBox>
#include <QScrollArea>

#include <functional>

class TDataSet;

enum class TCardMode { New, Edit, Consult };

// What a card is opened for.
struct TCardRequest
{
    TCardMode mode = TCardMode::Consult;
    int key = 0;  // for a new record, that of one to copy
    // A card that is consulted from a list walks its rows; keyField names the key among their fields.
    TDataSet *rows = nullptr;
    QString keyField = {};
};

// What the cards of clients, suppliers and articles have in common: their modes, the row of buttons, walking a list,
// and a save whose failure is told and leaves what was typed. A card ends its layout with ButtonRow and its
// constructor with Start.
class TCardForm : public TGrlForm
{
    Q_OBJECT

public:
    // Of the record that was saved last; 0 when none was.
    int SavedKey() const { return m_savedKey; }

    QPushButton *btPrimReg = Make<QPushButton>("btPrimReg", "&1º Reg.");
    QPushButton *btRegAnt = Make<QPushButton>("btRegAnt", "Reg.&Ant.");
    QPushButton *btRegSeg = Make<QPushButton>("btRegSeg", "Reg.&Seg.");
    QPushButton *btUltReg = Make<QPushButton>("btUltReg", "Últ.&Reg.");
    QCheckBox *chkVarias = Make<QCheckBox>("chkVarias", "&Várias Introduções");
    QCheckBox *chkLimpar = Make<QCheckBox>("chkLimpar", "&Limpar Automaticamente");
    QPushButton *btGuardar = Make<QPushButton>("FlatButton2", "&Guardar");  // "&Imprimir" while consulting
    QPushButton *btFechar = Make<QPushButton>("FlatButton1", "&Fechar");

protected:
    // The noun completes "Erro ao guardar ": "o cliente".
    TCardForm(const TCardRequest &request, const QString &noun, QWidget *owner);

    LayoutItem ButtonRow();
    // A card holds more than a small screen does; there this part of it scrolls.
    QScrollArea *Scrolling(const LayoutItem &picture);
    // Shows the first record. Raises when it cannot be read.
    void Start();

    TCardMode Mode() const { return m_request.mode; }
    bool Consulting() const { return Mode() == TCardMode::Consult; }
    // The record that the next new one is a copy of, 0 for none: the one asked for, later the last if it is not
    // cleared.
    int KeyToCopy() const;
    // For a record that may only be looked at, whatever was asked for.
    void TurnToConsult();
    // Runs a click's work; a failed statement is told to the user.
    void Guarded(const std::function<void()> &work);

    // Fills the controls with this record, or for key 0 with a new one. False when it no longer exists.
    virtual bool ShowRecord(int key) = 0;
    // Checks and writes what was typed and answers the record's key; 0 keeps the card open, as an exception does.
    virtual int SaveRecord() = 0;
    virtual void PrintRecord() = 0;

private:
    void MainButtonClick();
    void Save();
    void MovReg(void (TDataSet::*move)());
    void ShowMode();
    void EnableMoves();

    TCardRequest m_request;
    QString m_noun;
    int m_savedKey = 0;
    bool m_busy = false;
};
