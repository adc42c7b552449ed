#pragma once

#include <QString>

#include <optional>

// Dated notes with a picture and a file, kept with any record: "TabCLIENTES" and a client's code, "TabFORNECEDORES" and
// a supplier's. Without a record, those of the whole group are listed; new ones need a record.
void ShowAnnexes(const QString &group, std::optional<int> recordId, const QString &subTitle, bool readOnly = false);
