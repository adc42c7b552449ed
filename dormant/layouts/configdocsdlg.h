/*
 * Declares the form that edits the older layout of one type of document at a time. The controls
 * show a single element, the grid lists them all, and QuickRep1 draws the page with the values in
 * the controls. These reach m_layout through Store, after the database has accepted them.
 */
#pragma once

#include "dormant/layouts/olderlayout.h"
#include "frame/forms/grlform.h"
#include "printing/designer/designlist.h"
#include "printing/designer/surface/sheetview.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QSpinBox>

// Places the elements of the older page layout, beside a picture of it.
class TConfigDocsDlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TConfigDocsDlg(QWidget *owner = nullptr);

    QLabel *lbAviso = Make<QLabel>("lbAviso");
    QPushButton *btModelos = Make<QPushButton>("btModelos", "Configurador de &modelos");
    QComboBox *TipoDoc = Make<QComboBox>("TipoDoc");
    // The headings follow the order of the texts that TextsOf gives; btImprimirClick also takes
    // its columns from them.
    TDesignList *DBGridLista =
        Make<TDesignList>("DBGridLista", QStringList{"Descrição", "V", "Esq", "Top", "Com", "Alt"});
    QCheckBox *Visivel = Make<QCheckBox>("Visivel", "Visivel");
    QSpinBox *Eskerda = Make<QSpinBox>("Eskerda");
    QSpinBox *Topo = Make<QSpinBox>("Topo");
    QSpinBox *comp = Make<QSpinBox>("comp");
    QSpinBox *altura = Make<QSpinBox>("altura");
    TSheetView *QuickRep1 = Make<TSheetView>("QuickRep1");
    QPushButton *OK = Make<QPushButton>("OK", "&Aplicar");
    QPushButton *Repor = Make<QPushButton>("Repor", "&Repor");
    QPushButton *Testar = Make<QPushButton>("Testar", "&Testar");
    QPushButton *btImprimir = Make<QPushButton>("btImprimir", "Im&prim.Cfg.");
    QPushButton *Fechar = Make<QPushButton>("Fechar", "&Fechar");

private:
    void BuildLayout();
    // The combo box carries the type as item data; without a current item this is 0.
    int DocType() const { return TipoDoc->currentData().toInt(); }
    void TipoDocClick();
    void ShowElement();
    // The stored layout with what stands in the controls.
    TOlderLayout Edited() const;
    void ReportamUs();
    void Store(const TOlderLayout &layout);
    void ReporClick();
    void Preview(const TTemplate &page, const QList<QStringList> &rows);
    void btImprimirClick();

    // The elements as last read or stored, without pending edits.
    TOlderLayout m_layout;
    // Index into m_layout and key of the grid's row; it returns to 0 when another type is chosen.
    int m_current = 0;
};
