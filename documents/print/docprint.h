#pragma once

#include "printing/templates.h"

// Printing and exporting a stored client document through a template. The first print that succeeds is its original.

// Whether the code is that of a country of the European Union, Portugal aside.
bool IsOtherUnionCountry(const QString &code);

// The country that the print names for the client.
struct TDocPrintCountry
{
    QString code = "PT";
    bool nifWithCountry = true;  // the client's tax number is printed after the code
};
TDocPrintCountry PrepareDocPrintCountry(int docCode);

// From now on the first copy says "Segunda Via"; false when the original is lost and has still to come. The seal does
// not cover this mark and is left alone: a new one would hide a change.
void MarkDocPrinted(int docCode, bool printed = true);
bool WasDocPrinted(int docCode);

struct TDocPrint
{
    int docCode = 0;
    TTemplatePrint print;
    bool hasOneOriginal = true;  // false: each print is the original
};

// Answers the id of the template used, and then the document is marked; 0 when nothing was printed or exported.
// The original leaves its preview once; the user who wants more gets a preview of the "Segunda Via".
int PrintDocWithTemplate(const TDocPrint &doc);
// The same, offering to sign an exported PDF file where the company has a signing service.
int PrintIssuedDoc(TDocPrint doc, const TSignFnc &onSign);

struct TExportedDoc
{
    QString fileName = {};  // empty: there is no template, or the print was refused
    bool hasQrCode = false;
};
// A sales document as a PDF file in the session's temporary folder, marked as printed. Raises EOutputError.
TExportedDoc ExportDocWithTemplate(int docCode, int docType, const TTemplateValueFnc &onValue,
                                   const QString &documentTitle = {});
