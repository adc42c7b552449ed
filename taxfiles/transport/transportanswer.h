#pragma once

#include "frame/ask.h"

#include <QStringList>

#include <vector>

// The tax authority's answer to a file of transport documents.

struct Tresp_docs_trans
{
    struct Tdoc
    {
        QString DocumentNumber;  // "7 2401/000123"
        QString ATDocCodeID;
    };
    struct Terror
    {
        QString ErrorMessage;
        QString LineNumbers;  // of the file that was sent, with commas
    };

    std::vector<Tdoc> Docs = {};
    std::vector<Terror> Errors = {};  // one for each message
};

// An XML file, or a zip archive that holds it. Nothing when it is damaged or something else.
std::optional<Tresp_docs_trans> parse_resp_docs_trans(const QString &fileName);

struct TAnswerOutcome
{
    int registered = 0;
    int sent = 0;               // in the file that it answers; 0 when that is not known
    int refusals = 0;           // messages of the tax authority that are errors
    QStringList problems = {};  // of this program's own
};
// Stores the codes and completes the log, all or nothing. Raises EDatabaseError.
TVerdict StoreTransportAnswer(const Tresp_docs_trans &answer, TAnswerOutcome &outcome);

// With its file chooser and messages.
void ImportTransportAnswer(QWidget *owner);
