/*
 * Carries out the designer's buttons and menu choices on a TDesignSession, with the questions and
 * messages around them. New, edited and deleted templates and changed items stay pending in the
 * session until Save writes them. Pasting and importing put a template into the database at once,
 * while exporting and sending work on what is stored, so these four first settle pending changes
 * through MayLeave or SaveFirst. After pasting, importing or sending, the session is reloaded and
 * forgets what was still pending. Copied templates and items are held here, outside the session,
 * and so outlive that reload.
 */
#include "printing/designer/designcommands.h"

#include "frame/dialogs/filechooser.h"
#include "frame/forms/grlmessage.h"
#include "frame/links.h"
#include "printing/designer/samplevalues.h"
#include "printing/designer/surface/designgeometry.h"
#include "printing/designer/templatefile.h"
#include "printing/designer/templatelimits.h"
#include "printing/preview/grlimpres.h"
#include "printing/render/grlcfgdocrep.h"
#include "printing/template/templatestore.h"

static QString Quoted(const QString &text)
{
    return '"' + text + '"';
}

QString TDesignCommands::ValidationAdvice()
{
    // The middle sentence depends on whether the link for sending templates is set: with it the
    // user sends from the menu, without it he exports a file and imports the answer.
    return QString(
               "Por exigência da certificação, um modelo novo ou alterado só imprime documentos depois de "
               "validado pela Orvik. ")
           + (Links().sendTemplatesForValidation
                  ? "Peça-o em \"Config.\", \"Enviar para validação\"."
                  : "Exporte-o em \"Config.\", envie o ficheiro e importe o que receber.")
           + " O logotipo e os textos livres mudam-se na ficha da empresa, sem validação.";
}

int TDesignCommands::AskToSave(bool mayCancel)
{
    return ShowGrlMessage("Guardar alterações?", GrlKind::Confirmation,
                          mayCancel ? gbYes | gbNo | gbCancel : gbYes | gbNo, {.owner = m_owner});
}

bool TDesignCommands::Save()
{
    // Compared with the database just before writing, so the question comes up only if a template
    // about to be overwritten has changed there. A no writes nothing and keeps the changes
    // pending.
    const QStringList changed = m_session.ChangedElsewhere();
    if (!changed.isEmpty()
        && !TWindowAsk(m_owner).Confirm("Entretanto outro posto alterou ou eliminou:\r" + changed.join('\r')
                                            + "\r\rSubstituir pelas suas alterações?",
                                        TAsk::Preset::No))
        return false;
    m_session.Save();
    return true;
}

bool TDesignCommands::MayLeave()
{
    if (!m_session.HasPendingChanges())
        return true;
    const int answer = AskToSave(true);
    // A no lets the user go but does not drop the changes from the session; that happens when the
    // caller reloads it. A yes still means staying if Save is then refused.
    return answer == mrNo || (answer == mrYes && Save());
}

// For what works on the stored templates.
bool TDesignCommands::SaveFirst()
{
    // Unlike in MayLeave, a no stops the command: the stored template would lack the changes, and
    // a new one is not stored at all.
    return !m_session.HasPendingChanges() || (AskToSave(false) == mrYes && Save());
}

void TDesignCommands::Preview()
{
    // A copy of the template as edited, unsaved changes included, so setting one copy does not
    // touch the session. A template must be open.
    TTemplate shown = *m_session.Current();
    shown.copies = 1;
    TGrlCfgDocRep renderer(shown, SampleValues(m_session.Design().fields, shown), "Texto livre");
    GrlImpres->SetQuickRep(renderer.QRConfDoc, {.mailAllowed = false});
}

// ---- Templates

// Declined, the changes stay pending.
void TDesignCommands::OfferToSaveItems()
{
    // Asks only about the items of the open template, but a yes saves all that is pending,
    // deletions and other templates included.
    if (m_session.HasPendingItemChanges() && AskToSave(false) == mrYes)
        Save();
}

void TDesignCommands::OpenTemplate(int key)
{
    // Opening the same template again would end edit mode and clear the selection.
    if (key == m_session.CurrentKey())
        return;
    OfferToSaveItems();
    m_session.Open(key);
}

void TDesignCommands::OpenSubType(int subType)
{
    if (subType == m_session.SubType())
        return;
    OfferToSaveItems();
    m_session.SetSubType(subType);
}

void TDesignCommands::NewTemplate()
{
    QString description;
    if (GrlInputBox("Descrição da Configuração:", description, {.owner = m_owner}) != mrOk)
        return;
    // The member hides the free function of the same name, hence the leading colons. Add opens the
    // new template, which ends edit mode, so edit mode has to be set after it.
    m_session.Add(::NewTemplate(m_session.Design().kind, m_session.Design().group, m_session.SubType(), description));
    m_session.SetEditMode(true);
}

void TDesignCommands::StartEditing()
{
    const QString validation = m_session.Design().needsValidation ? "\r\r" + ValidationAdvice() : QString();
    // A template that may be edited raises no question. Otherwise a yes adds and opens an editable
    // copy, leaving the original as it is.
    if (!m_session.MayEdit()
        && TWindowAsk(m_owner).Confirm("Este modelo não pode ser alterado." + validation + "\r\rEditar uma cópia?"))
        m_session.Add(CopyOfTemplate(*m_session.Current(), m_session.SubType()));
    // SetEditMode checks MayEdit again, so after a no the mode stays off.
    m_session.SetEditMode(true);
}

void TDesignCommands::DeleteTemplates(const QList<int> &keys)
{
    QList<int> deleted = keys;
    // Templates that are not editable drop out silently, before the question names what will go.
    // If none is left, nothing is asked.
    deleted.removeIf([this](int key) { return !m_session.Template(key).editable; });
    QStringList names;
    for (const int key : std::as_const(deleted))
        names << m_session.Template(key).description;
    const QString question =
        deleted.size() > 1 ? "Confirma Eliminar Configurações?" : "Confirma Eliminar Configuração?";
    if (!deleted.isEmpty() && TWindowAsk(m_owner).Confirm(question + "\r\r" + names.join('\r'), TAsk::Preset::No))
        m_session.Remove(deleted);
}

void TDesignCommands::PasteTemplate()
{
    // Reload below forgets pending changes, so they are settled first. Needs a copied template,
    // see HasCopiedTemplate.
    if (!MayLeave())
        return;
    TTemplate pasted = CopyOfTemplate(*m_copiedTemplate, m_session.SubType());
    // What it was chained to is for another type of document.
    if (pasted.subType != m_copiedTemplate->subType)
        pasted.chained = 0;
    // Written straight to the database, not added as pending. Reload then finds it by the id it
    // has once stored.
    StoreTemplate(pasted);
    m_session.Reload(pasted.id);
}

void TDesignCommands::DuplicateTemplate()
{
    // Copied before PasteTemplate asks about saving, so the duplicate holds the unsaved edits even
    // if the user declines to save them in the original. It also replaces a template copied
    // earlier.
    CopyTemplate();
    PasteTemplate();
}

void TDesignCommands::ExportTemplate()
{
    if (!SaveFirst()) {
        TWindowAsk(m_owner).Tell("Exportação cancelada.");
        return;
    }
    const QString folder = ChooseFolder({.title = "Exportar Configuração de Impressão", .owner = m_owner});
    if (folder.isEmpty())
        return;
    // The parts are joined with underscores: kind "Talões", sub type "Venda" and description
    // "Loja" give "Talões_Venda_Loja". Without a matching sub type the middle part is left out.
    QStringList name{KindCaption(m_session.Design().kind)};
    for (const TTemplateDesign::TSubType &subType : m_session.Design().subTypes) {
        if (subType.id == m_session.SubType())
            name << subType.caption;
    }
    name << m_session.Current()->description;
    const QString fileName = ExportTemplateFile(m_session.Current()->id, folder, name.join('_'));
    TWindowAsk(m_owner).Tell("Configuração exportada para " + Quoted(fileName) + ".", TAsk::Tone::Information);
}

// Pending changes that the user declined to save go only once the file has proved to be good.
void TDesignCommands::ImportTemplate()
{
    if (!MayLeave())
        return;
    const QString fileName = ChooseFileToOpen({.title = "Importar Configuração de Impressão",
                                               .filter = "Configuração de Impressão (*.dat)",
                                               .owner = m_owner});
    if (fileName.isEmpty())
        return;
    TWindowAsk ask(m_owner);
    int id = 0;
    // On failure the method returns before Reload, so the session and its pending changes stay as
    // they were.
    try {
        id = ImportTemplateFile(fileName, {{m_session.Design().kind, m_session.Design().group, m_session.SubType()}});
    } catch (const std::exception &error) {
        ask.Tell("Erro ao importar a Configuração de " + Quoted(fileName) + ".\r\r" + error.what(), TAsk::Tone::Error);
        return;
    }
    m_session.Reload(id);
    ask.Tell("Configuração importada de " + Quoted(fileName) + ".", TAsk::Tone::Information);
}

void TDesignCommands::SendForValidation()
{
    if (!SaveFirst())
        return;
    Links().sendTemplatesForValidation(m_owner);
    // Asks for the id and not for CurrentKey: a template added here keeps its negative key after
    // saving, and Reload knows templates by id alone.
    m_session.Reload(m_session.Current()->id);
}

// ---- Items

bool TDesignCommands::RequireEditMode()
{
    if (!m_session.EditMode())
        TWindowAsk(m_owner).Tell(NotInEditMode, TAsk::Tone::Information);
    return m_session.EditMode();
}

// All or nothing: one refused item refuses the whole list. Callers check edit mode first, which
// also guarantees that a template is open.
bool TDesignCommands::AcceptsHere(const QList<TTemplateItem> &items)
{
    TVerdict refusal;
    if (m_session.Current()->items.size() + items.size() > TemplateLimits::Items)
        refusal = TRefusal{"O modelo não pode ter mais itens."};
    for (const TTemplateItem &item : items)
        refusal = refusal ? refusal : CheckItemPlace(item, {m_session.Design().kind, m_session.Zone()});
    if (refusal)
        TWindowAsk(m_owner).Tell(refusal->text);
    return !refusal;
}

void TDesignCommands::AddItem(const TNewItemMenu::TMaker &make, const QPointF &corner)
{
    if (!RequireEditMode())
        return;
    const std::optional<TTemplateItem> item = make({m_session.Design().kind, m_session.Zone()});
    // The maker may give no item, and then nothing happens.
    if (!item || !AcceptsHere({*item}))
        return;
    // A scratch copy with the new item alone, at index 0: it is fitted and moved with the
    // template's own settings while the session stays untouched until AddItems. FreeCorner gets
    // the real template, as it needs the items already there.
    TTemplate trial = *m_session.Current();
    trial.items = {*item};
    FitItemBox(trial, trial.items.first());
    // A null corner, which is also what (0, 0) counts as, means that the item goes where there is
    // room.
    MoveItems(trial, {0}, corner.isNull() ? FreeCorner(*m_session.Current(), trial.items.first()) : corner.toPoint());
    m_session.AddItems(trial.items);
}

void TDesignCommands::DeleteItems()
{
    if (!RequireEditMode())
        return;
    const qsizetype count = m_session.Selection().size();
    // Needs a selection: with one item the question shows its caption, with more their number.
    const QString question = count > 1 ? "Confirma Eliminar Itens?\r\r" + QString::number(count) + " itens selecionados"
                                       : "Confirma Eliminar Item?\r\r" + ItemCaption(*m_session.CurrentItem());
    if (TWindowAsk(m_owner).Confirm(question, TAsk::Preset::No))
        m_session.RemoveSelection();
}

void TDesignCommands::CopyItems()
{
    // Copies values, not positions, so later edits or another open template do not affect them.
    // With nothing selected the earlier copy is lost.
    m_copiedItems.clear();
    for (const int index : m_session.Selection())
        m_copiedItems << m_session.Current()->items[index];
}

void TDesignCommands::PasteItems()
{
    // The boxes are kept, so the items land at the same place within the current zone, whichever
    // zone they came from.
    if (RequireEditMode() && AcceptsHere(m_copiedItems))
        m_session.AddItems(m_copiedItems);
}
