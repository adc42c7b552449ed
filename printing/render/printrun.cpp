/*
 * Takes a print request from the choice of a template to the output. Printing and PDF export both
 * choose a template first and then build and output the report inside Run, which asks the caller's
 * onValue for the passes Before and After around it. The answer is the id of the template, or 0 if
 * nothing came of it. When printing, a chained template follows only if the first one gave output.
 */
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "platform/forms/waitcursor.h"
#include "printing/defaults/defaulttemplates.h"
#include "printing/preview/grlimpres.h"
#include "printing/preview/printersetupdlg.h"
#include "printing/render/grlcfgdocrep.h"
#include "printing/render/templatechoicedlg.h"
#include "printing/template/templatestore.h"
#include "printing/template/validation.h"
#include "printing/templates.h"

#include <QApplication>

static QList<TTemplate> ActiveTemplates(int company, const TTemplatePrint &print)
{
    QList<TTemplate> found = ListTemplates(company, print.kind, print.group);
    found.removeIf(
        [&print](const TTemplate &one) { return one.state != TTemplate::Active || one.subType != print.subType; });
    // Items are loaded after the filter, so only for templates that stay in the list.
    std::ranges::for_each(found, LoadItems);
    return found;
}

static QList<TTemplate> OfferedTemplates(const TTemplatePrint &print)
{
    QList<TTemplate> offered = ActiveTemplates(CurrentCompanyId(), print);
    if (offered.isEmpty()) {
        // The list was read before the templates were ensured, so it has to be read again.
        EnsureTemplates(print.kind, print.group, print.subType);
        offered = ActiveTemplates(CurrentCompanyId(), print);
    }
    // Whoever switches off all templates wants none, the program's own least of all.
    if (!print.options.checkValidated || offered.isEmpty())
        return offered;
    // A copy that waits for its validation would only be refused, and make every print ask which template.
    QList<TTemplate> validated = offered;
    validated.removeIf([](const TTemplate &one) { return !IsTemplateValidated(one); });
    if (!validated.isEmpty())
        return validated;
    // Reached only when active templates exist and none is validated. The program's own are then
    // offered first, followed by the others, and the added words tell them apart in the list.
    InstallDefaultTemplates();
    QList<TTemplate> defaults = ActiveTemplates(TTemplate::DefaultsCompany, print);
    for (TTemplate &one : defaults)
        one.description += " (modelo do programa)";
    for (TTemplate &one : offered)
        one.description += " (não validado)";
    return defaults + offered;
}

static std::optional<TTemplate> ChooseTemplate(const TTemplatePrint &print)
{
    std::optional<TTemplate> chosen;
    // A given id passes by the list, and with it the tests for active and validated templates.
    if (print.templateId != 0) {
        chosen = LoadTemplate(print.templateId);
    } else {
        const QList<TTemplate> offered = OfferedTemplates(print);
        if (offered.size() == 1) {
            chosen = offered.first();
        } else if (offered.size() > 1) {
            TTemplateChoiceDlg choice(offered, print.title);
            const int id = choice.Choose();
            // Giving up the choice ends here, without the message below that no template is
            // active.
            if (id == 0)
                return {};
            // In the list, its description says more than its own.
            chosen = LoadTemplate(id);
            // One that is refused would be proposed again at the next print.
            if (!print.options.checkValidated || (chosen && IsTemplateValidated(*chosen)))
                choice.Remember();
        }
    }
    if (!chosen)
        ShowGrlMessage(
            "Nenhum modelo, de impressão, ativo.\r\rOs modelos ativam-se em \"Diversos\\Configurações"
            " diversas\\Configurador de modelos\".");
    return chosen;
}

// The passes Before and After around the output, which answers whether anything came of it.
static bool Run(const TTemplatePrint &print, const TTemplate &printed, bool chained,
                const std::function<bool()> &output)
{
    const auto ask = [&](TTemplatePass pass, int fieldId) {
        // The value starts at 0, so a handler that leaves it alone lets the print go on. Only -1
        // stops it, and then After is not asked.
        QVariant value = 0;
        QImage none;
        print.onValue({.kind = printed.kind,
                       .subType = printed.subType,
                       .group = printed.group,
                       .pass = pass,
                       .fieldId = fieldId,
                       .chained = chained,
                       .printed = &printed},
                      value, none);
        return value.toInt();
    };
    // Before gets the template's id as its field, After gets 0.
    if (ask(TTemplatePass::Before, printed.id) == -1)
        return false;
    bool done = false;
    try {
        done = output();
    } catch (...) {
        // After must follow Before even when the output fails. The exception then goes on to the
        // caller.
        ask(TTemplatePass::After, 0);
        throw;
    }
    ask(TTemplatePass::After, 0);
    return done;
}

static bool PreviewOrPrint(TReport &report, const TPrintOptions &options, bool preview)
{
    report.onLost = options.onLost;
    if (!preview) {
        // Leaving the printer dialog counts as no output, so a chained template does not follow.
        if (!ChoosePrinter(report.printer))
            return false;
        // Set only after the dialog has closed, and it lasts until printing is done.
        const TWaitCursor wait;
        if (!options.exports.title.isEmpty())
            report.title = options.exports.title;
        return report.Print();
    }
    const QString exported = GrlImpres->SetQuickRep(report, options.exports, bool(options.onSecondCopy));
    if (GrlImpres->SecondCopyWanted())
        options.onSecondCopy();
    // Looking at the preview alone is not output: something must have been printed or exported.
    return GrlImpres->Printed() || !exported.isEmpty();
}

// A failure is told here: the chained template's must not hide that the first one was printed.
static bool PrintOne(const TTemplatePrint &print, const TTemplate &printed, bool chained)
{
    QString freeText = print.hint;
    // Asked before Run, so cancelling leaves the handler without any pass. Templates without "DX"
    // items use the hint as it is.
    if (printed.Shows("DX") && GrlInputBox("Texto Livre de Impressão:", freeText, {.caption = print.title}) != mrOk)
        return false;
    try {
        return Run(print, printed, chained, [&] {
            // Built inside Run because a ticket asks for its values in the constructor, which must
            // come after Before. It lives until the preview or print returns, as the report's
            // callbacks need it.
            TGrlCfgDocRep renderer(printed, print.onValue, freeText, chained);
            // The caller and the template must both agree to a preview, otherwise it goes to the
            // printer.
            return PreviewOrPrint(renderer.QRConfDoc, print.options, print.options.previewAllowed && printed.preview);
        });
    } catch (const std::exception &error) {
        ShowGrlMessage("Não foi possível imprimir.\r\r" + QString::fromUtf8(error.what()), GrlKind::Error);
        return false;
    }
}

int PrintTemplateOpt(const TTemplatePrint &print)
{
    // What has just been issued shows its number before the paper is on its way.
    if (QWidget *form = QApplication::activeWindow())
        form->repaint();
    const std::optional<TTemplate> chosen = ChooseTemplate(print);
    if (!chosen)
        return 0;
    const std::optional<TTemplate> next = chosen->chained > 0 ? LoadTemplate(chosen->chained) : std::nullopt;
    if (!PrintOne(print, *chosen, false))
        return 0;
    if (next && next->state == TTemplate::Active) {
        TTemplatePrint following = print;
        // Both callbacks belong to the first template, so the chained one must not call them
        // again.
        following.options.onSecondCopy = following.options.onLost = {};
        // Its result is not used: the first template has been output, and its id is the answer.
        // The chained template's own link is not followed, so two that name each other do not go
        // round in circles.
        PrintOne(following, *next, true);
    }
    return chosen->id;
}

int ExportTemplatePdf(const TTemplatePrint &print, const QString &fileName, const QString &documentTitle)
{
    const std::optional<TTemplate> chosen = ChooseTemplate(print);
    // Reads the chosen template without a test, which holds because Run is reached only when there
    // is one.
    const auto output = [&] {
        TTemplate original = *chosen;
        // The file holds a single copy, whatever the template says. The hint goes to the "DX"
        // items without a question, and an exception reaches the caller once After has been asked.
        original.copies = 1;
        TGrlCfgDocRep renderer(original, print.onValue, print.hint);
        return renderer.QRConfDoc.Generate()->SavePdf(fileName,
                                                      documentTitle.isEmpty() ? chosen->description : documentTitle);
    };
    return chosen && Run(print, *chosen, false, output) ? chosen->id : 0;
}
