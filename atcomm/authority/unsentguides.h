#pragma once

#include <QDateTime>

#include <set>

// The transport documents that the tax authority has still to register. Conditions know the header as D and the company
// as :EMPRESA.

// A guide that left in a file waits for that file's answer: it may go into another file, but is not sent directly.
enum class TGuideRoute { Direct, File };

QString CompanyGuides();
// Guides that it has to know of: issued since it asks for them, for goods that stay in the country.
QString ReportableGuidesCondition();
// Begins with AND: never sent, or to be sent again.
QString UnsentCondition(TGuideRoute route);
// Left in a file whose answer has not come.
QString AwaitingFileCondition();
// Those of both conditions; a cancelled one only when it had a code.
QString PendingGuidesCondition(TGuideRoute route);

// Sets a column of those of the guides that are still unsent. For the work of a posting that has locked them.
void ChangeUnsentGuides(const std::set<int> &guides, TGuideRoute route, const QString &column, int value);
// Guides whose transport began three months ago are of no more interest to it.
void EncerrarTransportesAntigos(TGuideRoute route, const QDateTime &now);
