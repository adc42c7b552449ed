#pragma once

#include "printing/template/template.h"
#include "printing/templates.h"

#include <QDateTime>
#include <QHash>
#include <QMap>

// What an item prints.
struct TItemValue
{
    QString text = {};  // its lines end in '\n', except the last; no other control characters
    QImage image = {};
};

// The value of an item that needs no document: a text, a picture, a datum of the company. Others are empty.
class TFixedValues
{
public:
    TItemValue Of(const TTemplateItem &item);

private:
    QString CompanyText(QChar code);

    QHash<QChar, QString> m_company;
};

// The values of a template's items while it is printed. Asks the fields of their owner, pass by pass.
class TTemplateValues
{
public:
    TTemplateValues(const TTemplate &printed, const TTemplateValueFnc &onValue, const QString &freeText, bool chained);

    // Answers the number of rows.
    int StartCopy(int copyIndex);
    // From 0. A document's may be looked at before it is their turn; all others go one after the other.
    void GoToRow(int row);
    // Words where other rows have numbers, or what its owner calls a heading.
    bool IsHeadingRow();
    // The present row begins on that page.
    void PlaceRow(int page);
    void EndCopy();

    TItemValue Of(const TTemplateItem &item, int page = 1, int pages = 1) const;
    // Whether the zone is printed for each row.
    bool IsRepeated(TZone zone) const;

private:
    QVariant Ask(TTemplatePass pass, int fieldId, QVariant value, QImage &image);
    QVariant Ask(TTemplatePass pass, const QVariant &value = {});
    void AddIssuerCountry(QString &taxNumber);
    void AskFields(bool repeated);
    TItemValue AtPageBreak(const TTemplateItem &item, int page, int pages) const;

    const TTemplate &m_template;
    TTemplateValueFnc m_onValue;
    TTemplateCall m_call;
    QString m_freeText;
    QDateTime m_started = QDateTime::currentDateTime();
    QHash<const TTemplateItem *, TItemValue> m_values;
    QHash<const TTemplateItem *, QMap<int, QString>> m_atEndOfPage;
    int m_row = 0;
    int m_rows = 0;
};

// Depends on the number of the page or of all pages, which are known last.
bool IsPageItem(const TTemplateItem &item);
// What would be read as another one, or lose its force, with a part of it missing.
bool MustStayWhole(const TTemplateItem &item);

// A text item's value with its caption sorted out. All empty when there is nothing to print.
struct TCaptionedText
{
    QString above = {};
    QString beside = {};
    QString text = {};
};
TCaptionedText WithCaption(const TTemplateItem &item, const QString &value);
