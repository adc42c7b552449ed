#pragma once

#include "tests/taxfiles/official.h"

#define SKIP_WITHOUT_UBL_RULES() SKIP_WITHOUT_OFFICIAL("ubl/EN16931-UBL-validation.xslt")

// What the UBL schema, CIUS-PT and EN 16931 have against these electronic invoices; empty when nothing. A call takes
// seconds however few they are.
inline std::string UblComplaints(const QStringList &files)
{
    return Complaints("python3", QStringList{SourcePath("tests/atcomm/einvoice/judgeubl.py")} + files);
}
