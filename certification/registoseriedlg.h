#pragma once

#include "frame/forms/grlform.h"

#include <QCheckBox>
#include <QSpinBox>
#include <QTableWidget>

struct TSeriesToRegister;

// Registers a billing series at the tax authority for the document types of a year.
class TRegistoSerieDlg : public TGrlForm
{
    Q_OBJECT

public:
    TRegistoSerieDlg(int seriesId, QWidget *owner);

    QSpinBox *edAno = Make<QSpinBox>("edAno");
    QCheckBox *chkOnline = Make<QCheckBox>("chkOnline", "Registar pela &internet");
    QLabel *lbAjuda = Make<QLabel>("lbAjuda");
    // A row for each document type: ticked to be registered, what the tax authority asks for, and its validation code.
    QTableWidget *lstTipos = Make<QTableWidget>("lstTipos", 0, 4);
    QPushButton *btRegistar = Make<QPushButton>("btRegistar", "&Registar");
    QPushButton *btFechar = Make<QPushButton>("btFechar", "&Fechar");

protected:
    bool OnCloseQuery() override;

private:
    void BuildScreen();
    void ShowTypes();
    void ShowHelp(const QString &series);
    // To be registered online: what was registered for the year before, until the user says otherwise.
    bool IsChosen(int docType) const;
    void AddType(int docType, const QString &name, const TSeriesToRegister &series);
    void TypeChanged(QTableWidgetItem *item);
    void GoToRefusedCode();
    void Register();
    // The text for the user about what was refused.
    QString RegisterTicked();

    const int m_seriesId;
    QMap<std::pair<int, int>, QString> m_typedCodes;  // not registered yet, by year and type
    QMap<std::pair<int, int>, bool> m_choices;        // that the user made for the online registration, likewise
};
