#pragma once

#include "frame/forms/grlform.h"
#include "screens/list/listselect.h"

#include <QCheckBox>

class QGridLayout;
class QLabel;
class QScrollArea;

// A column for which the user may state a condition.
struct TConditionField
{
    QString name;
    QString caption;
    TFieldType type = TFieldType::String;
    QString lookup = {};       // a SELECT of a key and a text from which the user may pick
    bool lookupByKey = false;  // the column holds the key, not the text
    QString origin = {};       // the expression that the condition names; empty = the name
    QString words = {};        // for its codes, as in a display format
};

// The conditions of a list, a line for each column: a value, or from and to. They become a WHERE text whose values are
// parameters.
class TGrlConsulta : public TGrlForm
{
    Q_OBJECT

public:
    explicit TGrlConsulta(QWidget *owner = nullptr);

    // Without conditions, until they are set below or by the user.
    void SetCons(const QList<TConditionField> &fields, const QString &caption);
    void SetConsInit(const QVariantList &from, const QVariantList &to, bool wildcard, bool interval, bool onlyFilled);
    // One condition, by its field's name; -1 is the last field, any other number the first.
    void SetFldConsInit(const QVariant &field, const QVariant &from, const QVariant &to);

    TCondition GetWhereCons() const;
    // The condition on the column becomes the text, with anything behind it; others with an interval end. False when
    // the value does not fit the column.
    bool Filter(const QString &field, const QString &text);
    // Asks for the text first.
    bool FilterCons(const QString &field);

    const QList<TConditionField> &Fields() const { return m_fields; }
    QString From(int field) const { return m_from[field]; }
    QString To(int field) const { return m_to[field]; }
    bool Wildcard() const { return m_wildcard; }
    bool Interval() const { return m_interval; }
    // Names of the fields with a condition.
    QStringList FilledFields() const;
    // "Nome: silva*; Ativo: Sim" for a reader.
    QString Description() const;
    // The user changed something when the dialog was shown last.
    bool Modified() const { return m_modified; }

    QPushButton *tbLimpar = Make<QPushButton>("tbLimpar", "&Limpar");
    QPushButton *btNovo = Make<QPushButton>("btNovo", "&Novo");
    QPushButton *tbAplicar = Make<QPushButton>("tbAplicar", "&Aplicar");
    QPushButton *tbFech = Make<QPushButton>("tbFech", "&Fechar");
    QCheckBox *chkAsteris = Make<QCheckBox>("chkAsteris", "* = Quaisquer Caracteres");
    QCheckBox *chkInterv = Make<QCheckBox>("chkInterv", "Intervalo");
    QCheckBox *chkSoPre = Make<QCheckBox>("chkSoPre", "Só Preenchidos");
    // The first control of a condition; null before the dialog was shown.
    QWidget *FromEditor(const QString &field) const;

protected:
    void OnShow() override;

private:
    struct Line
    {
        QLabel *caption;
        QWidget *from;
        QWidget *to;
    };

    void BuildLines();
    QWidget *MakeEditor(const TConditionField &field);
    void ShowConditions();
    void ShowLines();
    void Apply();
    int IndexOf(const QString &field) const;
    TCondition Compare(int field, const QString &value, bool isTo) const;
    static bool Fits(const TConditionField &field, const QString &value, bool wildcard);

    QList<TConditionField> m_fields;
    QStringList m_from;
    QStringList m_to;
    bool m_wildcard = true;
    bool m_interval = true;
    bool m_onlyFilled = false;
    bool m_modified = false;
    QString m_findField;
    QString m_findText;
    QList<Line> m_lines;
    QScrollArea *m_scroll;
    QLabel *m_fromTitle = nullptr;
    QLabel *m_toTitle = nullptr;
};
