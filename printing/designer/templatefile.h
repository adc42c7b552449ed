#pragma once

#include "platform/files/archive.h"
#include "printing/template/template.h"

// The file in which a template travels between installations and to the maker for validation: a zip archive with its
// header (CI_CAB.DB) and its items (CI_DET.DB), each a JSON array of rows. Nothing is ever unpacked to disk.

// Answers the path of the new file: the name, or else the template's description, then date and time. It stays in the
// folder whatever the name holds, and replaces no other file. Raises EArchiveError and EDatabaseError.
QString ExportTemplateFile(int templateId, const QString &folder, const QString &name = {});

// The template in a file, as it was exported. Raises EArchiveError for what is damaged, foreign or beyond all measure.
TTemplate ReadTemplateFile(const QString &fileName);

struct TTemplateFileHeader
{
    QString group;
    QString type;
    QString code;  // of validation
};
// Nothing when the file is no template.
std::optional<TTemplateFileHeader> ReadTemplateFileHeader(const QString &fileName);

// The list that a template is imported into.
struct TTemplatePlace
{
    TTemplateKind kind;
    quint32 group;
    int subType;
};
// Makes it a new, active template of the current company and answers its id. With a place, a template of another kind
// or group is refused. Raises EArchiveError and EDatabaseError, and has then written nothing.
int ImportTemplateFile(const QString &fileName, const std::optional<TTemplatePlace> &place = {});
