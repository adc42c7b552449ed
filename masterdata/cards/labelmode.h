#pragma once

#include "platform/database/query.h"

#include <QImage>

#include <functional>

class TGrlEdicao;
struct TTemplate;
struct TTemplateCall;

// A list from which labels are printed: so many of each row as its column NUM_ETIQS says.

// A field that label templates may show. Stored templates know it by its id.
struct TLabelField
{
    int id = 0;
    QString caption;
    QString kind;  // as in TTemplateField
    int size = 0;
    QString column = {};
    QString mask = {};  // of a column that holds a number
    // Instead of a column: a text, the QImage of a picture field, or nothing.
    std::function<QVariant(const TDataSet &row)> value = {};
};

// Of the columns CODIGO_POSTAL and LOCALIDADE.
TLabelField PostalLineLabelField();

struct TLabelSet
{
    quint32 group = 0;  // of the templates
    QString title;
    QList<TLabelField> fields;
    QString designTitle = {};  // empty = the title
};

// Gives the list the buttons that print labels, design them and set their number.
void SetLabelButtons(TGrlEdicao &list, const TLabelSet &labels);

// The labels of the rows that the list shows, as a template asks for them.
class TLabelRun
{
public:
    TLabelRun(const TGrlEdicao &list, const TLabelSet &labels);

    qint64 Count() const { return m_lastLabels.empty() ? 0 : m_lastLabels.back(); }
    void Answer(const TTemplateCall &call, QVariant &value, QImage &image);
    // The rows whose labels would have no barcode that can be scanned, and why.
    QStringList BarcodeObstacles(const TTemplate &printed);

private:
    void GoTo(qint64 label);
    QString RowName() const;
    void Read(int fieldId, QVariant &value, QImage &image) const;

    QList<TLabelField> m_fields;
    TQuery m_rows;
    std::vector<qint64> m_lastLabels;  // the number of each row's last label
};
