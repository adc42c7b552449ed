#include "support/requests/templatevalidation.h"

#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "printing/designer/templatefile.h"
#include "printing/template/templatestore.h"
#include "printing/template/validation.h"
#include "support/requests/replyfolders.h"

#include <QDir>

QList<TTemplate> TemplatesToValidate()
{
    using namespace TemplateGroup;
    QList<TTemplate> waiting;
    for (const quint32 group : {Sales, Purchases, Receipts, Rectifications}) {
        for (const TTemplateKind kind : {TTemplateKind::Document, TTemplateKind::Ticket}) {
            for (const TTemplate &listed : ListTemplates(CurrentCompanyId(), kind, group)) {
                if (listed.state == TTemplate::Active && !IsTemplateValidated(listed.id))
                    waiting << listed;
            }
        }
    }
    return waiting;
}

static void ApplySeal(const TTemplateFileHeader &returned)
{
    const std::vector<TRow> candidates = ReadRows(
        "SELECT CIC_ID FROM CONFIG_IMPR_CAB"
        " WHERE CIC_ID_EMPRESA <> :ORIGINAIS AND CIC_ACTIVO = 'S' AND CIC_GRUPO = :GRUPO AND CIC_TIPO = :TIPO",
        {{"ORIGINAIS", TTemplate::DefaultsCompany}, {"GRUPO", returned.group}, {"TIPO", returned.type}});
    for (const TRow &row : candidates) {
        const std::optional<TTemplate> local = LoadTemplate(row.Int("CIC_ID"));
        if (local && !IsTemplateValidated(*local) && TemplateFingerprint(*local) == returned.code)
            UpdateRow("CONFIG_IMPR_CAB", {{"CIC_ID", local->id}}, {{"CIC_DOC_CHK", returned.code}});
    }
}

void ApplyReturnedTemplateSeals(const TSupportRequest &request)
{
    if (request.operation != SupportOperation::ValidateTemplates)
        return;
    for (const QFileInfo &file : QDir(ReplyFolder(request.number)).entryInfoList({"*.dat"}, QDir::Files)) {
        if (const std::optional<TTemplateFileHeader> returned = ReadTemplateFileHeader(file.filePath()))
            ApplySeal(*returned);
    }
}
