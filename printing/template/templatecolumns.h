#pragma once

#include "printing/template/template.h"

#include <QVariantMap>

// A template as the rows of CONFIG_IMPR_CAB and CONFIG_IMPR_DET, by the names of their columns: the one form that the
// database, the validation code and the exchange file share. CID_IMAGEM is a QByteArray.

QVariantMap HeaderColumns(const TTemplate &from);
// Without CID_CIC_ID.
QVariantMap ItemColumns(const TTemplateItem &item);

// What is missing, null or makes no sense keeps the value of a new template or item.
TTemplate TemplateFromColumns(const QVariantMap &columns);
TTemplateItem ItemFromColumns(const QVariantMap &columns);

// "E", "C", "D", "P", "GT"
QString TemplateTypeCode(TTemplateKind kind);
// "CB", "TL", "CD", "DT", "SM", "RD", "RL"
QString ZoneCode(TZone zone);
