/*
 * Declares the window that gathers the choices for labels and keeps the lines they're made from
 * until the user starts.
 */
#pragma once

#include "documents/docline.h"
#include "frame/forms/grlform.h"

#include <QCheckBox>
#include <QComboBox>
#include <QRadioButton>

// Asks how the goods of a purchase are to be labelled, and queues their labels.
class TEtiq2Std : public TGrlForm
{
    Q_OBJECT

public:
    TEtiq2Std(const TDocLines &lines, QWidget *owner);

    // The data of the chosen item is the price list's number, and its text is just the name.
    QComboBox *Precario = Make<QComboBox>("Precario");
    QRadioButton *rbInterna = Make<QRadioButton>("FlatRadioButton1", "Interna");
    QRadioButton *rbFornecedor = Make<QRadioButton>("FlatRadioButton2", "Fornecedor");
    QRadioButton *rbCodBarras = Make<QRadioButton>("FlatRadioButton3", "Cód.Barras");
    QCheckBox *IVA = Make<QCheckBox>("IVA", "Incluir IVA");
    QPushButton *tbExp = Make<QPushButton>("tbExp", "&Iniciar");
    QPushButton *tbFech = Make<QPushButton>("tbFech", "&Fechar");

private:
    void tbExpClick();

    // A copy, so the window doesn't depend on the caller's lines staying alive.
    TDocLines SourceLines;
};
