#pragma once

#include "frame/forms/grlform.h"

#include <QCheckBox>

class QScrollArea;
class TFieldEditor;
class TGrlEdicao;

// The card in which a record of any list is made or changed, built from the fields of the list.
class TGrlFichaAlter : public TGrlForm
{
    Q_OBJECT

public:
    TGrlFichaAlter(TGrlEdicao &list, bool inserting);

    // True when at least one record was written.
    bool ExecEditRec(const QString &caption);

    QPushButton *btGuardar = Make<QPushButton>("btGuardar", "&Guardar");
    QPushButton *btFech = Make<QPushButton>("btFech", "&Fechar");
    QPushButton *btLimpar = Make<QPushButton>("btLimpar", "&Limp.Ficha");
    QPushButton *btLimparCmp = Make<QPushButton>("btLimparCmp", "Limp.&Campo");
    QCheckBox *chkVariasIntrod = Make<QCheckBox>("chkVariasIntrod", "&Várias Introduções");
    QCheckBox *chkLimparAuto = Make<QCheckBox>("chkLimparAuto", "Limpar &Automaticamente");
    // The editor of a field; null when the card does not show it.
    TFieldEditor *Editor(const QString &field) const;

protected:
    bool OnCloseQuery() override;

private:
    void BuildRows();
    void BuildLayout();
    QVariant DefaultOf(int field) const;
    QVariantList Values() const;
    QVariantList Typed() const;
    void Save();
    void SaveAnother();
    void ShowRefused(int position, bool tell);
    void FocusUniqueField();
    void ClearAll();
    void FocusFirst();

    TGrlEdicao &m_list;
    const bool m_inserting;
    bool m_written = false;
    QScrollArea *m_scroll;
    QWidget *m_page;
    QList<TFieldEditor *> m_editors;  // one a field; null where the card does not show it
    QVariantList m_hidden;            // the values of those
    QVariantList m_saved;             // what the editors held when there was nothing left to save
};
