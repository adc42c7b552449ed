#include "support/requests/templatevalidation.h"

#include "documents/print/printtexts.h"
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

QString TemplateTitle(const TTemplate &named)
{
    static const QHash<quint32, QString> groups{{TemplateGroup::Sales, "Vendas"},
                                                {TemplateGroup::Purchases, "Compras"},
                                                {TemplateGroup::Receipts, "Recibos"},
                                                {TemplateGroup::Rectifications, "Retificações"}};
    QStringList parts{groups[named.group] + (named.kind == TTemplateKind::Ticket ? " (talão)" : ""),
                      DocTypeName(named.subType), named.description};
    parts.removeAll(QString());
    return parts.join(" - ");
}

// False when no template here is as the returned one.
static bool ApplySeal(const TTemplateFileHeader &returned)
{
    const std::vector<TRow> candidates = ReadRows(
        "SELECT CIC_ID FROM CONFIG_IMPR_CAB"
        " WHERE CIC_ID_EMPRESA <> :ORIGINAIS AND CIC_ACTIVO = 'S' AND CIC_GRUPO = :GRUPO AND CIC_TIPO = :TIPO",
        {{"ORIGINAIS", TTemplate::DefaultsCompany}, {"GRUPO", returned.group}, {"TIPO", returned.type}});
    bool found = false;
    for (const TRow &row : candidates) {
        const std::optional<TTemplate> local = LoadTemplate(row.Int("CIC_ID"));
        if (!local || TemplateFingerprint(*local) != returned.code)
            continue;
        found = true;
        if (!IsTemplateValidated(*local))
            UpdateRow("CONFIG_IMPR_CAB", {{"CIC_ID", local->id}}, {{"CIC_DOC_CHK", returned.code}});
    }
    return found;
}

static QString OutcomeText(const TTemplate &returned, bool sealed)
{
    const QString subject = "Modelo «" + TemplateTitle(returned).simplified() + "» ";
    if (sealed)
        return subject + "validado. Não é preciso importá-lo.";
    return subject
           + (IsTemplateValidated(returned) ? "não validado: foi alterado ou desativado depois do envio."
                                            : "não validado: veja a resposta do suporte.");
}

QStringList ApplyReturnedTemplateSeals(const TSupportRequest &request)
{
    if (request.operation != SupportOperation::ValidateTemplates)
        return {};
    QStringList outcomes;
    for (const QFileInfo &file : QDir(ReplyFolder(request.number)).entryInfoList({"*.dat"}, QDir::Files)) {
        if (const std::optional<TTemplateFileHeader> returned = ReadTemplateFileHeader(file.filePath()))
            outcomes << OutcomeText(ReadTemplateFile(file.filePath()), ApplySeal(*returned));
    }
    return outcomes;
}
