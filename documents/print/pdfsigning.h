#pragma once

#include "documents/clientdoc.h"
#include "printing/preview/grlexport.h"

// Has an exported PDF file of this document signed by the company's signing service.
TSignFnc DocumEvSign(const TClientDoc &doc);
