/*
 * Finds the templates that still wait for validation and applies the validation that comes back
 * with a support answer. ApplyReturnedTemplateSeals goes through the .dat files in the request's
 * reply folder and hands each to ApplySeal, which looks for active local templates with the same
 * signed text. A match gets its fingerprint written to its own row. Titles never decide a match;
 * they only word the sentences and show whether the template that was sent is still waiting.
 */
#include "support/requests/templatevalidation.h"

#include "documents/print/printtexts.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "platform/system/settings.h"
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

// Empty parts are dropped so that no separator is left hanging. A sales ticket with the type name
// "Fatura" and the description "Loja" becomes "Vendas (talão) - Fatura - Loja"; without a
// description it ends after "Fatura".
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

// The title is simplified because a line break in a description would split the sentence.
static QString Sentence(const TTemplate &named, const char *outcome)
{
    return "Modelo «" + TemplateTitle(named).simplified() + "» " + outcome;
}

// Answers a sentence on each template that has the code now, and on the one that was sent if it has not.
static QStringList ApplySeal(const TTemplateFileHeader &header, const TTemplate &returned)
{
    const bool isSigned = IsSignedByMaker(returned);
    // Takes in the active templates of all companies except the one that holds the defaults. A
    // template deactivated since it was sent is therefore no candidate and cannot be matched.
    const std::vector<TRow> candidates = ReadRows(
        "SELECT CIC_ID FROM CONFIG_IMPR_CAB"
        " WHERE CIC_ID_EMPRESA <> :ORIGINAIS AND CIC_ACTIVO = 'S' AND CIC_GRUPO = :GRUPO AND CIC_TIPO = :TIPO",
        {{"ORIGINAIS", TTemplate::DefaultsCompany}, {"GRUPO", header.group}, {"TIPO", header.type}});
    QStringList outcomes;
    // The name is no part of the code, so a twin may get it while the one that was sent has changed.
    bool namesakeSealed = false, namesakeWaits = false;
    for (const TRow &row : candidates) {
        const std::optional<TTemplate> local = LoadTemplate(row.Int("CIC_ID"));
        if (!local)
            continue;
        const bool namesake = TemplateTitle(*local) == TemplateTitle(returned);
        // An unsigned file matches nothing. The loop still runs for it, to learn whether a
        // template of that title is waiting.
        if (!isSigned || SignedTemplateText(*local) != SignedTemplateText(returned)) {
            namesakeWaits |= namesake && !IsTemplateValidated(*local);
            continue;
        }
        // One that is validated already is not written again, but still gets its sentence below.
        if (!IsTemplateValidated(*local))
            UpdateRow("CONFIG_IMPR_CAB", {{"CIC_ID", local->id}}, {{"CIC_DOC_CHK", TemplateFingerprint(*local)}});
        namesakeSealed |= namesake;
        outcomes << Sentence(*local, "validado. Não é preciso importá-lo.");
    }
    // Suppose A was sent and then changed, while its copy B is still as sent. B is validated and
    // has its sentence, but A waits under the returned title, so a second sentence must say so.
    // The reason given depends on the signature: a signed file means that the local template
    // changed or was deactivated, an unsigned one that the key is not set here or that the
    // support's reply explains it.
    if (outcomes.isEmpty() || (namesakeWaits && !namesakeSealed))
        outcomes << Sentence(returned, isSigned ? "não validado: foi alterado ou desativado depois do envio. "
                                                  "Envie-o de novo para validação."
                                       : WorkstationSetting(MakerKeySetting).isEmpty()
                                           ? "não validado: falta a este posto a chave do produtor (ChaveModelos, em "
                                             "settings.ini)."
                                           : "não validado: veja a resposta do suporte.");
    return outcomes;
}

QStringList ApplyReturnedTemplateSeals(const TSupportRequest &request)
{
    // Answers to other operations may bring .dat files too; those are not looked at.
    if (request.operation != SupportOperation::ValidateTemplates)
        return {};
    QStringList outcomes;
    for (const QFileInfo &file : QDir(ReplyFolder(request.number)).entryInfoList({"*.dat"}, QDir::Files)) {
        if (const std::optional<TTemplateFileHeader> returned = ReadTemplateFileHeader(file.filePath()))
            outcomes << ApplySeal(*returned, ReadTemplateFile(file.filePath()));
    }
    // Titles do not name the company, so equal templates in two companies produce the same
    // sentence twice.
    outcomes.removeDuplicates();
    return outcomes;
}
