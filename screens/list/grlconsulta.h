#pragma once

#include "frame/data/typedvalue.h"
#include "frame/forms/grlform.h"

#include <QCheckBox>

class QGridLayout;
class QLabel;
class QScrollArea;

// A column for which the user may state a condition.
struct TConditionField
{
    TField column;         // as the list shows it
    QString choices = {};  // a SELECT whose second column he may pick from
    QString origin = {};   // the expression that the condition names; empty = the column's name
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
    void DropConditions();
    // One condition, by its field's name; -1 is the last field, any other number the first.
    void SetFldConsInit(const QVariant &field, const QVariant &from, const QVariant &to);

    TCondition GetWhereCons() const;
    // The condition on the column becomes the text, beside the others. False when it does not fit the column.
    bool Filter(const QString &field, const QString &text, bool wildcard);
    // Asks for the text, behind which anything may follow.
    bool FilterCons(const QString &field);

    const QList<TConditionField> &Fields() const { return m_fields; }
    QString From(int field) const { return m_from[field]; }
    QString To(int field) const { return m_to[field]; }
    // What one of these means, as the column shows it.
    QString Understood(int field, const QString &text, TTypedValue::Match match = TTypedValue::Equal) const;
    bool Wildcard() const { return m_wildcard; }
    bool Interval() const { return m_interval; }
    // Names of the fields with a condition.
    QStringList FilledFields() const;
    // "Nome: silva*  ·  Total: desde 25.000,00 €" for a reader: what was understood.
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
    // The first texts among which the user may choose; none when any will do.
    QStringList Choices(const QString &field, int most) const;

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
    QWidget *MakeEditor(const TConditionField &field, QWidget *begin = nullptr);
    void ShowConditions();
    void FocusFirst();
    void ShowLines();
    void Apply();
    int IndexOf(const QString &field) const;
    // Nothing for a text that does not fit the column.
    static std::optional<TTypedValue> Read(const TConditionField &field, const QString &text, bool wildcard,
                                           TTypedValue::Match match = TTypedValue::Equal);
    TCondition Where(int field, const QString &text, TTypedValue::Match match) const;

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
