#pragma once

#include "screens/list/grledicao.h"

// What every list over the company's tables checks before it writes or deletes a record.

// Notes who changed the record; VAT rates have rules of their own. An event for TEditEvents::onValidate.
int ValidateListRecord(TGrlEdicao &list, const QString &table, QVariantList &values);

// False while documents, articles or other tables name the record. An event for TEditEvents::onDelete.
bool CheckListRecordInUse(TGrlEdicao &list, const QString &table);
// The same for a key.
bool IsRecordInUse(const QString &table, int key);
// Whether a client's card names the price list, or the preferences with which sales begin.
bool IsPaidByClients(int priceList);
