/*
 * Shows the clients or suppliers of the current company for browsing, printing labels or picking
 * one. ShowPartyList builds the query and columns from the description, adds the events that open
 * the card, and gives the list either label buttons or views of the current row. It then runs the
 * list through ShowPersonalData, so exports are logged, and reads the picked code from the row
 * that is still current.
 */
#include "masterdata/parties/partylist.h"

#include "frame/company/modules.h"
#include "frame/links.h"
#include "frame/menus/mainwindow.h"
#include "frame/start/session.h"
#include "masterdata/parties/partydetails.h"
#include "masterdata/tables/referencetables.h"
#include "platform/forms/waitcursor.h"
#include "screens/list/listrows.h"

// Read-only, because the text belongs to the joined table and not to the party's own row.
TCardColumn JoinedColumn(const QString &field, const QString &caption, const QString &table,
                         const QString &activeColumn, int width)
{
    return {{field, caption, Fld::ReadOnly, width}, NamesOf(table, "DESCRICAO", activeColumn + " = 'S'")};
}

// The name serves as code and as text, because the column itself holds the name and a condition
// has to compare with that.
TCardColumn CountryColumn(const QString &field, const QString &caption, int width)
{
    return {{field, caption, Fld::ReadOnly, width},
            "SELECT NAC_DESCR AS COD, NAC_DESCR AS DESCR FROM LIVRO_NACION WHERE ID_EMPRESA = 0"
            " ORDER BY NAC_DESCR COLLATE WIN_PTBR"};
}

// An empty view stays empty. Wrapped, it would look like a usable one, and AddViews would enable
// its button.
std::function<void(int, QWidget *)> ChangingDocs(const std::function<void(int, QWidget *)> &view)
{
    if (!view)
        return {};
    // The view is copied, as the result outlives this call. The refresh waits until the view has
    // returned, and is skipped when there is no main window.
    return [view](int code, QWidget *owner) {
        view(code, owner);
        if (TMainWindow::Current())
            TMainWindow::Current()->RefreshDocs();
    };
}

static QString PartyRows(const TPartyList &description)
{
    const TPartyKind &kind = description.kind;
    // Left joins keep a party that has no bank, terms or country. EMAIL_CONS gives the address if
    // there is consent or if it is empty, and otherwise the NoEmailConsent text, so a missing
    // address is not reported as missing consent. The arguments are filled in by a single call, so
    // a percent sign inside one of them is not replaced in turn.
    return QString(
               "SELECT %1.*, BANCOS.DESCRICAO AS BDESCRICAO, COND_PAG.DESCRICAO AS CDESCRICAO,"
               " MODOPAG.DESCRICAO AS MDESCRICAO, MODOEXP.DESCRICAO AS EDESCRICAO, LIVRO_NACION.NAC_DESCR,"
               " IIF(%2_CONS_EMAIL = 'S' OR COALESCE(%1.EMAIL, '') = '', %1.EMAIL, '%3') AS EMAIL_CONS%4"
               " FROM %1"
               " LEFT JOIN BANCOS ON BANCOS.CODIGO_BANCO = %1.CODIGO_BANCO"
               " LEFT JOIN COND_PAG ON COND_PAG.CODIGO_COND_PAG = %1.CODIGO_COND_PAG"
               " LEFT JOIN MODOPAG ON MODOPAG.CODIGO_MODO_PAG = %1.CODIGO_MODO_PAG"
               " LEFT JOIN MODOEXP ON MODOEXP.CODIGO_MODO_EXP = %1.CODIGO_MODO_EXP"
               " LEFT JOIN LIVRO_NACION ON LIVRO_NACION.ID_NACION = %1.ID_NACION%5"
               " WHERE %1.ID_EMPRESA = %6")
        .arg(kind.table, kind.prefix, NoEmailConsent, description.joinedColumns + AuditNames(),
             description.joins + AuditJoins(kind.table, kind.prefix), QString::number(CurrentCompanyId()));
}

static void SetUpRows(TGrlEdicao &list, const TPartyList &description, TPartyListMode mode)
{
    const TPartyKind &kind = description.kind;
    const QString active = kind.prefix + "_ATIVO";
    TEditCfg cfg{
        .table = kind.table, .sql = PartyRows(description), .title = description.title, .flags = Cfg::KeepOpen};
    // Only picking lets the user choose a row as the answer.
    cfg.flags.setFlag(Cfg::Select, mode == TPartyListMode::Pick);
    QList<TCardColumn> columns = description.columns + AuditColumns(kind.prefix);
    columns << TCardColumn{{"EMAIL_CONS", "E-Mail", Fld::ReadOnly, 25}};
    QStringList shown{kind.key,    "NUMERO",    "CONTRIBUINTE", "NOME",          "EMAIL_CONS", "TELEFONE",
                      "TELEFONE2", "TELEMOVEL", "FAX",          "CONTACTO",      "CONT_TEL",   "CONT_TELE",
                      "CONT_FAX",  "MORADA",    "LOCALIDADE",   "CODIGO_POSTAL", active};
    if (mode == TPartyListMode::Labels) {
        // Layouts are kept by the title, and these are other columns.
        cfg.title = description.labels.title;
        cfg.flags |= Cfg::ViewOnly;
        // Label mode puts the number of labels first and replaces the usual choice of columns with
        // the description's own.
        columns.prepend({{"NUM_ETIQS", "Nº Etiq."}});
        shown = description.shownForLabels;
    }
    SetUpCardList(list, cfg, columns, "NUMERO", shown);
    list.SetEditFldCond(active, "S", "S");
}

static void AddViews(TGrlEdicao &list, const TPartyList &description)
{
    const TPartyKind &kind = description.kind;
    // The row is looked up at the click, so the view gets the party that is current then; on an
    // empty list nothing happens. The list and kind are held by reference and must last as long as
    // the buttons, which they do while ShowPartyList runs.
    const auto ofCurrent = [&list, &kind](const std::function<void(int, QWidget *)> &show) {
        return [&list, &kind, show] {
            if (!list.QueryEdicao->IsEmpty())
                show(list.QueryEdicao->Value(kind.key).toInt(), &list);
        };
    };
    const std::array buttons{list.btReDef1, list.btReDef2, list.btReDef3};
    // The views fill the buttons from the right, and there may be three at most. Two views start
    // at index 1, so they take btReDef2 and btReDef3, and SetAuxButton, which counts from 1, gets
    // 2 and 3.
    int index = int(buttons.size() - size_t(description.buttons.size()));
    for (const TPartyView &view : description.buttons) {
        // A view without a function keeps its caption but is disabled, because calling an empty
        // function would throw.
        buttons[size_t(index)]->setEnabled(bool(view.show));
        list.SetAuxButton(
            {.index = ++index, .caption = view.caption, .onClick = ofCurrent(view.show), .needsRow = bool(view.show)});
    }

    // Leaving here skips the annexes entry too, not just the two consignment reports.
    if (!ModuleInUse(TModule::Consignments))
        return;
    const auto addReport = [&](const QString &caption, const QString &report) {
        // The report's name is copied, since the entry is used after this function has ended. The
        // entry is hidden when no report function is registered.
        const auto show = [report](int code, QWidget *owner) { Links().showPartyReport(report, code, owner); };
        AddRowMenu(list, caption, ofCurrent(show))->setVisible(bool(Links().showPartyReport));
    };
    addReport("Consignações", description.consignmentsReport);
    addReport("Artigos Consignados", description.consignedArticlesReport);
    // From the list, annexes can be looked at but not changed. Name and tax number are read from
    // the current row when the entry is chosen.
    AddRowMenu(list, "Anexos", ofCurrent([&list, &kind](int code, QWidget *) {
                   const auto text = [&list](const char *field) { return list.QueryEdicao->Value(field).toString(); };
                   ShowPartyAnnexes(kind, code, PartyDescription(text("NOME"), text("CONTRIBUINTE")), true);
               }));
}

int ShowPartyList(const TPartyList &description, TPartyListMode mode, QWidget *owner)
{
    const TWaitCursor wait;
    TGrlEdicao list(owner);
    SetUpRows(list, description, mode);
    // Opening a row and copying one both use the same showCard, so a copy is finished in the
    // ordinary card.
    TEditEvents events = CardEvents(list, description.kind.key, description.showCard);
    events.findHint = "Localizar número, nome ou NIF";
    events.findWithin = {"NOME", "CONTRIBUINTE"};
    list.SetEditEvents(events);
    OfferCopy(list, description.kind.key, description.showCard);
    // Labels have their own buttons in place of the views, so the menu entries for reports and
    // annexes are missing in that mode.
    if (mode == TPartyListMode::Labels)
        SetLabelButtons(list, description.labels);
    else
        AddViews(list, description);

    // The list has closed but still exists, so its current row can be read. A result other than
    // mrOk answers 0, whatever row was current.
    const bool picked = ShowPersonalData(list, description.kind) == mrOk;
    return picked ? list.QueryEdicao->Value(description.kind.key).toInt() : 0;
}
