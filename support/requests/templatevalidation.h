#pragma once

#include "printing/template/template.h"
#include "support/requests/supportstore.h"

// The current company's active templates of documents that cannot print until the maker has seen them.
QList<TTemplate> TemplatesToValidate();

// Its group, its type of document and its name.
QString TemplateTitle(const TTemplate &named);

// The templates that came with the answer to a request for validation give their codes to those here, of any company,
// that are exactly as they were sent. A file that cannot be read is passed over. Answers a sentence on each template
// that was validated, or was sent and is not.
QStringList ApplyReturnedTemplateSeals(const TSupportRequest &request);
