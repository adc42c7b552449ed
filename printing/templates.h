#pragma once

#include "printing/preview/grlexport.h"
#include "printing/template/templatekind.h"

#include <QImage>
#include <QVariant>

// Print templates: pages, labels and tickets that users draw themselves. Whoever has something to print names the
// fields that a template may show and answers their values; the designer and the renderer know nothing else of the
// data.

struct TTemplate;

// A field that the designer offers. Items of a template remember its id.
struct TTemplateField
{
    QString caption;
    QString kind;  // "C" text, "N" number, "I" picture, "IR" QR code; empty for a line between fields
    int fieldId = 0;
    int size = 0;              // characters
    QStringList samples = {};  // what the designer's preview shows, row by row
};
using TTemplateFields = QList<TTemplateField>;
void AddTemplateField(TTemplateFields &fields, const QString &caption, const QString &kind, int fieldId, int size);

// What the renderer asks of its caller, in this order.
enum class TTemplatePass {
    Before,   // once, with the template's id; -1 as the value calls the run off
    Start,    // of each copy: the value becomes the number of detail rows, the data go to the first
    Value,    // of a field: first those outside the detail, then the detail's for each row
    NextRow,  // the value is the number of the row to go to, counted from 1
    End,      // of each copy: the data go back to the first row
    After,    // once, unless the run was called off
};

struct TTemplateCall
{
    TTemplateKind kind;
    int subType = 0;
    quint32 group = 0;
    TTemplatePass pass;
    int fieldId = 0;
    int copyIndex = 0;                   // 0 is the original
    bool chained = false;                // the template follows the one that was chosen
    const TTemplate *printed = nullptr;  // for checks of what it shows
};
// Who does not know a pass or a field leaves the value alone.
using TTemplateValueFnc = std::function<void(const TTemplateCall &call, QVariant &value, QImage &image)>;

struct TPrintOptions
{
    bool checkValidated = false;  // offers the program's own templates when the company has no validated one
    bool previewAllowed = true;   // false: straight to the printer, whatever the template says
    TExportOptions exports = {};  // from the preview
    // Of an original, which leaves the preview once: the user has closed it by asking for a second copy.
    std::function<void()> onSecondCopy = {};
    // The printer has refused the paper after this was over.
    std::function<void()> onLost = {};
};

// Prints with one of the company's active templates of this kind, sub-type and group.
struct TTemplatePrint
{
    TTemplateKind kind = TTemplateKind::Document;
    int subType = 0;
    TTemplateValueFnc onValue;
    quint32 group = 0;
    int templateId = 0;  // 0: the user chooses when there are several
    QString title = {};
    QString hint = {};
    TPrintOptions options = {};
};

struct TTemplateDesign
{
    struct TSubType
    {
        int id;
        QString caption;
    };

    TTemplateKind kind = TTemplateKind::Document;
    QList<TSubType> subTypes = {};
    TTemplateFields fields;
    quint32 group = 0;
    bool readOnly = false;
    QString title = {};
    QString groupSeparator = {};   // in a caption: what stands before it becomes a submenu
    bool needsValidation = false;  // only validated templates of this group print
};

// Lets the user draw the templates of a group.
void ExecCfgDoc(const TTemplateDesign &design);

// Answers the id of the template that was printed or exported; 0 when none was, and the user knows why.
int PrintTemplateOpt(const TTemplatePrint &print);
// The original alone, straight into a PDF file: no preview, copies or chained template. 0 and no file when there is no
// template or the run was called off. Raises EOutputError, and what the callback raises.
int ExportTemplatePdf(const TTemplatePrint &print, const QString &fileName, const QString &documentTitle = {});
