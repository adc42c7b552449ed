/*
 * Runs the designer's window, from making sure that templates exist to keeping the controls in
 * step with the session. Buttons and menu entries are actions whose work goes through Run, which
 * reports a failure and then calls ShowSession. The session's Changed signal ends in ShowSession
 * too, so what the lists, the validation label and the enabled actions show is taken afresh from
 * the session and not kept up by the single commands. The constructor builds the layout and the
 * commands first, then connects the signals, and opens a template last.
 */
#include "printing/designer/grlcfgdocdlg.h"

#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/links.h"
#include "platform/forms/waitcursor.h"
#include "printing/defaults/defaulttemplates.h"
#include "printing/template/validation.h"

#include <QApplication>
#include <QLayout>
#include <QScreen>
#include <QToolTip>

void ExecCfgDoc(const TTemplateDesign &design)
{
    // The wait cursor lasts while templates are prepared and the window is built. It is held in an
    // optional so that it can end before ShowModal, which returns only when the window closes.
    std::optional<TWaitCursor> waiting(std::in_place);
    EnsureTemplates(design.kind, design.group);
    TGrlCfgDocDlg designer(design, QApplication::activeWindow());
    designer.resize(designer.screen()->availableSize());
    designer.setWindowState(Qt::WindowMaximized);
    waiting.reset();
    designer.ShowModal();
}

TGrlCfgDocDlg::TGrlCfgDocDlg(const TTemplateDesign &design, QWidget *owner) : TGrlForm(owner), m_session(design)
{
    setWindowTitle((design.title + " [" + KindCaption(design.kind) + "]").trimmed());
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    BuildLayout();
    BuildToolBar();
    BuildTemplateCommands();
    BuildItemCommands();
    ConnectLists();
    ConnectSurface();
    // Connected before Open, so that a change told while the first template opens is shown as
    // well. By now the actions and their conditions exist, and ShowSession needs them.
    connect(&m_session, &TDesignSession::Changed, this, &TGrlCfgDocDlg::ShowSession);
    m_session.Open(m_session.CurrentKey());
    // Set after Open, because ShowItems may turn to the item page when it meets a new selection.
    pPaineis->setCurrentWidget(pConfDocum);
    DBGridDocum->setFocus();
}

void TGrlCfgDocDlg::BuildLayout()
{
    constexpr int Margin = 8;
    SetLayout(Column{
        Row{btnEditarModelo, btGuardar, btDesfazer, btRefazer, btPrever, btExemplos, Stretch, btReduzir, btAjustar,
            btAmpliar, Stretch, btFechar},
        Fill(Row{
            Column{
                lstSubTipo,
                Fill(DBGridDocum, 2),
                Row{btNovoDocum, btEliminarDocum, btConfDocum},
                Space(Margin),
                Row{"&Zona", Fill(lstZonas), btConfZona},
                Fill(DBGridItens, 5),
                Row{btNovoItem, btEliminarItem, btConfItem},
            },
            Fill(pConf),
            pPaineis,
        }),
        Row{Fill(lbDica), lbValidacao},
    });
    layout()->setContentsMargins(Margin, Margin, Margin, Margin);
    pPaineis->addTab(pConfDocum, "Modelo");
    pPaineis->addTab(pConfZona, "Zona");
    pPaineis->addTab(pConfItem, "Item");
    // Ignored makes the layout disregard the width of the text. A long caption in the box, or a
    // long hint below, would otherwise widen its column or the whole window.
    lstSubTipo->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    lbDica->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    // New items are described in angle brackets, such as "<Imagem>". A label that guessed the
    // format could take such words for markup and swallow them.
    lbDica->setTextFormat(Qt::PlainText);
}

// ---- Commands

void TGrlCfgDocDlg::Run(const TWork &work)
{
    // The work is called from Qt slots, and an exception must not pass through Qt's signal
    // delivery. ShowSession follows in both cases, so work that stopped halfway is shown as it
    // stands.
    try {
        work();
    } catch (const std::exception &error) {
        ShowGrlMessage(
            QString("Não foi possível concluir a operação. As alterações por guardar mantêm-se.\r\r") + error.what(),
            GrlKind::Error, gbOk, {.owner = this});
    }
    ShowSession();
}

// Makes an action without a button, as menus need it. Its condition is kept for ShowSession; an
// action without one is left out there and stays enabled, as "Fechar" does.
QAction *TGrlCfgDocDlg::Add(const TCommand &command)
{
    auto *action = Make<QAction>(command.name, command.caption);
    if (!command.glyph.isEmpty())
        action->setIcon(ResGlyph(command.glyph));
    action->setShortcut(command.keys);
    // The work is copied into the slot, since the command is usually a temporary of the caller and
    // is gone long before the user clicks.
    connect(action, &QAction::triggered, this, [this, work = command.work] { Run(work); });
    if (command.possible)
        m_conditions.emplace_back(action, command.possible);
    return action;
}

// Puts a command behind a button. As the default action, it gives the button its text, icon, hint,
// check mark and enabled state, so later changes must be made to defaultAction() and not to the
// button.
void TGrlCfgDocDlg::Give(QToolButton *button, const TCommand &command, const QString &hint)
{
    QAction *action = Add(command);
    const QString keys = command.keys.toString(QKeySequence::NativeText);
    // Save, for one, reads "Guardar as alterações (Ctrl+S)" where that is the platform's key.
    // Without a key the brackets are left out.
    action->setToolTip(hint + (keys.isEmpty() ? "" : " (" + keys + ")"));
    // If it were not set, Qt would derive this text from the caption and drop the & of "&Novo",
    // and the button would lose its Alt key.
    action->setIconText(command.caption);
    button->setDefaultAction(action);
    button->setToolButtonStyle(command.caption.isEmpty() ? Qt::ToolButtonIconOnly : Qt::ToolButtonTextBesideIcon);
    // A click does not take the focus away from the sheet, a list or a field, while the Tab key
    // still reaches the button.
    button->setFocusPolicy(Qt::TabFocus);
}

void TGrlCfgDocDlg::BuildToolBar()
{
    const auto opened = [this] { return m_session.Current() != nullptr; };
    // One button both starts and ends editing. Ending goes straight to the session, but starting
    // goes through the commands, and the keyboard then belongs to the sheet.
    const auto edit = [this] {
        m_session.EditMode() ? m_session.SetEditMode(false) : m_commands.StartEditing();
        pConf->setFocus();
    };
    // Nothing is announced unless Save reports success. The template is fetched from the session
    // only after that, and the advice is added when the design needs validation and the saved
    // template lacks it.
    const auto save = [this] {
        if (!m_commands.Save())
            return;
        const TTemplate *saved = m_session.Current();
        const bool unusable = saved && m_session.Design().needsValidation && !IsTemplateValidated(*saved);
        ShowGrlMessage("Configuração guardada." + (unusable ? "\r\r" + TDesignCommands::ValidationAdvice() : QString()),
                       GrlKind::Information, gbOk, {.owner = this});
    };
    const auto unsaved = [this] { return m_session.HasPendingChanges(); };
    Give(btnEditarModelo, {"acEditar", "Editar", edit, opened, "edit", Qt::Key_F2}, "Alterar os itens do modelo");
    // A click flips the check mark at once, whatever comes of it. ShowSession then sets it from
    // EditMode(), so the button does not stay pressed when editing did not start.
    btnEditarModelo->defaultAction()->setCheckable(true);
    Give(btGuardar, {"acGuardar", "Guardar", save, unsaved, "save", QKeySequence::Save}, "Guardar as alterações");
    // Binds a member function to the session, so that Undo and CanUndo serve as work and condition
    // without a lambda for each.
    const auto ofSession = [this](auto member) { return std::bind_front(member, &m_session); };
    Give(btDesfazer,
         {"acDesfazer", "", ofSession(&TDesignSession::Undo), ofSession(&TDesignSession::CanUndo), "undo",
          QKeySequence::Undo},
         "Desfazer");
    Give(btRefazer,
         {"acRefazer", "", ofSession(&TDesignSession::Redo), ofSession(&TDesignSession::CanRedo), "redo",
          Qt::CTRL | Qt::Key_Y},
         "Refazer");
    Give(btPrever, {"acPrever", "Pré-visualizar", [this] { m_commands.Preview(); }, opened, "view", Qt::Key_F5},
         "Ver o modelo com dados de exemplo");
    Give(btExemplos, {"acExemplos", "Exemplos", [this] { ShowSamples(); }, opened, "text", Qt::Key_F4},
         "Mostrar valores em vez dos nomes dos campos");
    btExemplos->defaultAction()->setCheckable(true);
    // A design in which no field has a sample has nothing to show in place of the names, so the
    // button is not offered.
    btExemplos->setVisible(std::ranges::any_of(m_session.Design().fields,
                                               [](const TTemplateField &field) { return !field.samples.isEmpty(); }));
    Give(btReduzir, {"acReduzir", {}, [this] { pConf->ZoomOut(); }, opened, "zoomout", QKeySequence::ZoomOut},
         "Reduzir");
    // "100%" is only the first text: ZoomChanged replaces it with the zoom in use.
    Give(btAjustar, {"acAjustar", "100%", [this] { pConf->FitWidth(); }, opened, {}, Qt::CTRL | Qt::Key_0},
         "Ajustar à largura");
    Give(btAmpliar, {"acAmpliar", {}, [this] { pConf->ZoomIn(); }, opened, "zoomin", QKeySequence::ZoomIn}, "Ampliar");
    Give(btFechar, {"acFechar", "Fechar", [this] { reject(); }, {}, "cancel"}, "Fechar (Esc)");
    for (QToolButton *button :
         {btnEditarModelo, btGuardar, btDesfazer, btRefazer, btPrever, btExemplos, btReduzir, btAmpliar, btFechar})
        button->setIconSize({20, 20});
    for (QToolButton *button : {btnEditarModelo, btGuardar, btDesfazer, btRefazer})
        button->setVisible(!m_session.Design().readOnly);
    // Hiding the button would leave F2 working, because the condition of this command asks for an
    // open template and not for a writable design. An invisible action gives up its shortcut too.
    btnEditarModelo->defaultAction()->setVisible(!m_session.Design().readOnly);
}

void TGrlCfgDocDlg::BuildTemplateCommands()
{
    // Creating and importing need no open template, so this condition is enough for them. Copying
    // and duplicating need both, and exporting is possible in a read-only design as well.
    const auto writable = [this] { return !m_session.Design().readOnly; };
    const auto opened = [this] { return m_session.Current() != nullptr; };
    const auto copyable = [=] { return opened() && writable(); };
    const auto of = [this](void (TDesignCommands::*command)()) { return [this, command] { (m_commands.*command)(); }; };
    // Deletes what is marked in the list, which may be several templates and not just the open
    // one.
    const auto remove = [this] { m_commands.DeleteTemplates(DBGridDocum->SelectedKeys()); };

    Give(btNovoDocum, {"acNovoDocum", "Novo", of(&TDesignCommands::NewTemplate), writable, "new"}, "Novo Modelo");
    Give(btEliminarDocum, {"acEliminarDocum", "Eliminar", remove, [this] { return m_session.MayEdit(); }, "delete"},
         "Eliminar o modelo");
    // Has no condition, so the menu opens even when the list is empty: pasting and importing are
    // ways to get a first template.
    Give(btConfDocum, {"acConfDocum", "Config.", [this] { PopUp(mnConfDocum, btConfDocum); }},
         "Copiar, exportar e importar modelos");
    mnConfDocum->addActions({
        Add({"smnConfDocumProp", "Propriedades", [this] { ShowPanel(pConfDocum); }, opened}),
        Add({"smnConfDocumCop", "Copiar", of(&TDesignCommands::CopyTemplate), copyable}),
        Add({"smnConfDocumCol", "Colar", of(&TDesignCommands::PasteTemplate),
             [this] { return m_commands.HasCopiedTemplate(); }}),
        Add({"smnConfDocumDup", "Duplicar", of(&TDesignCommands::DuplicateTemplate), copyable}),
        Add({"smnConfDocumExp", "Exportar", of(&TDesignCommands::ExportTemplate), opened}),
        Add({"smnConfDocumImp", "Importar", of(&TDesignCommands::ImportTemplate), writable}),
    });
    // The entry is not even created unless the design needs validation and the links have the
    // sending turned on.
    if (m_session.Design().needsValidation && Links().sendTemplatesForValidation)
        mnConfDocum->addAction(
            Add({"smnConfDocumVal", "Enviar para validação", of(&TDesignCommands::SendForValidation), copyable}));
}

void TGrlCfgDocDlg::BuildItemCommands()
{
    const auto editable = [this] { return m_session.MayEdit(); };
    const auto selected = [this] { return m_session.CurrentItem() != nullptr; };
    const auto changeable = [=] { return editable() && selected(); };
    // Wraps work so that it first calls RequireEditMode and is dropped when that says no. The
    // conditions ask MayEdit and decide whether a button is enabled; edit mode is checked only at
    // the click.
    const auto editing = [this](const TWork &work) {
        return [this, work] {
            if (m_commands.RequireEditMode())
                work();
        };
    };
    const auto offerNew = [this] {
        // Forgets the place of the last right click. Otherwise an item made from the button would
        // be offered that old corner.
        m_newItemCorner = {};
        PopUp(mnNovoItem, btNovoItem);
    };

    Give(btConfZona,
         {"acConfZona",
          {},
          [this] { ShowPanel(pConfZona); },
          [=, this] { return editable() && TZonePanel::HasSettings(m_session); },
          "settings"},
         "Altura, cor e moldura da zona");
    Give(btNovoItem, {"acNovoItem", "&Novo", editing(offerNew), editable, "new"}, "Novo item na zona");
    Give(btEliminarItem, {"acEliminarItem", "&Eliminar", [this] { m_commands.DeleteItems(); }, changeable, "delete"},
         "Eliminar os itens selecionados");
    // Edit mode is required for opening this menu, though copying alone does not need it: the
    // sheet's own menu and Ctrl+C offer that without the check.
    Give(btConfItem, {"acConfItem", "&Config.", editing([this] { PopUp(mnConfItem, btConfItem); }), editable},
         "Copiar, colar e ordenar itens");
    mnConfItem->addActions({
        Add({"smnConfItemProp", "Propriedades", [this] { ShowPanel(pConfItem); }, selected}),
        Add({"smnConfItemCop", "Copiar", [this] { m_commands.CopyItems(); }, selected, {}, QKeySequence::Copy}),
        Add({"smnConfItemCol",
             "Colar",
             [this] { m_commands.PasteItems(); },
             [=, this] { return editable() && m_commands.HasCopiedItems(); },
             {},
             QKeySequence::Paste}),
        Add({"smnConfItemMF", "Mover para a frente", editing([this] { m_session.BringToFront(); }), changeable}),
        Add({"smnConfItemMT", "Mover para trás", editing([this] { m_session.SendToBack(); }), changeable}),
    });
    // The sheet's menu takes the same action objects as the item menu, so one condition and one
    // shortcut serve both places.
    mnFolha->addMenu(mnNovoItem);
    mnFolha->addActions(mnConfItem->actions());
    mnFolha->addAction(Add(
        {"smnEliminarItem", "Eliminar", [this] { m_commands.DeleteItems(); }, changeable, {}, QKeySequence::Delete}));

    // These keys mean items only where items are; in a field they mean its text.
    for (QAction *action : mnFolha->actions()) {
        if (action->shortcut().isEmpty())
            continue;
        // With this context a key works only while a widget that holds the action has the focus,
        // so the action is added to the sheet and to the item list themselves. Ctrl+C in a field
        // of a panel therefore still copies text.
        action->setShortcutContext(Qt::WidgetShortcut);
        pConf->addAction(action);
        DBGridItens->addAction(action);
    }
    // The menu only hands over a function that makes the item. Run finishes before the slot
    // returns, so capturing by reference is enough, and the focus then goes to the sheet, where
    // the arrow keys work.
    connect(mnNovoItem, &TNewItemMenu::ItemChosen, this, [this](const TNewItemMenu::TMaker &make) {
        Run([&] { m_commands.AddItem(make, m_newItemCorner); });
        pConf->setFocus();
    });
}

void TGrlCfgDocDlg::PopUp(QMenu *menu, const QWidget *button)
{
    // Unlike exec, popup returns at once. The Run that opened the menu is therefore over before a
    // chosen entry starts its own.
    menu->popup(button->mapToGlobal(button->rect().bottomLeft()));
}

void TGrlCfgDocDlg::ConnectLists()
{
    for (const TTemplateDesign::TSubType &subType : m_session.Design().subTypes)
        lstSubTipo->addItem(subType.caption, subType.id);
    lstSubTipo->setVisible(lstSubTipo->count() > 0);
    // The opened list shows its types without scrolling; sales has 16, more than the 10 that Qt
    // shows by default.
    lstSubTipo->setMaxVisibleItems(lstSubTipo->count());
    for (const TZone zone : ZonesOf(m_session.Design().kind))
        lstZonas->addItem(ZoneCaption(m_session.Design().kind, zone), int(zone));
    DBGridDocum->SetEmptyText("Ainda não há modelos.");
    DBGridItens->SetEmptyText("Esta zona não tem itens.");

    // activated comes only from a choice by the user, so ShowTemplates can set the index without
    // opening anything again. If the choice fails, the ShowSession at the end of Run puts the box
    // back to the session's type.
    connect(lstSubTipo, &QComboBox::activated, this,
            [this] { Run([this] { m_commands.OpenSubType(lstSubTipo->currentData().toInt()); }); });
    connect(DBGridDocum, &TDesignList::SelectionChosen, this, [this] {
        // The first marked row is the one to open. When nothing is marked, the current template's
        // key stands in for it.
        Run([this] { m_commands.OpenTemplate(DBGridDocum->SelectedKeys().value(0, m_session.CurrentKey())); });
    });
    connect(DBGridDocum, &TDesignList::doubleClicked, this, [this] { ShowPanel(pConfDocum); });
    connect(lstZonas, &QComboBox::activated, this,
            [this] { m_session.Select(TZone(lstZonas->currentData().toInt())); });
    // The keys of this list are indexes into the template's items, as ShowItems writes them, and
    // go to the session unchanged.
    connect(DBGridItens, &TDesignList::SelectionChosen, this,
            [this] { m_session.Select(m_session.Zone(), DBGridItens->SelectedKeys()); });
    connect(DBGridItens, &TDesignList::doubleClicked, this, [this] { ShowPanel(pConfItem); });
}

void TGrlCfgDocDlg::ConnectSurface()
{
    pConf->SetEmptyText("Crie um modelo com \"Novo\", ou cole ou importe um em \"Config.\".");
    // A zoom of 1.254 is shown as "125%".
    connect(pConf, &TDesignSurface::ZoomChanged, this,
            [this] { btAjustar->defaultAction()->setIconText(QString::number(qRound(pConf->Zoom() * 100)) + "%"); });
    connect(pConf, &TDesignSurface::Hint, this, &TGrlCfgDocDlg::ShowHint);
    // A read-only design gets no advice to turn on editing, as its button for that is hidden.
    connect(pConf, &TDesignSurface::EditRefused, this, [this] {
        if (!m_session.Design().readOnly)
            QToolTip::showText(QCursor::pos(), TDesignCommands::NotInEditMode, pConf);
    });
    // The cast gives both branches one type, since the panels are different classes. Without a
    // current item the zone is what the user sees the properties of.
    connect(pConf, &TDesignSurface::PropertiesWanted, this,
            [this] { ShowPanel(m_session.CurrentItem() ? static_cast<TPanel *>(pConfItem) : pConfZona); });
    connect(pConf, &TDesignSurface::MenuWanted, this, [this](const QPoint &onScreen, const QPointF &place) {
        // The place is kept before the menu opens, because ItemChosen reads it later, when an item
        // is picked.
        m_newItemCorner = place;
        mnFolha->popup(onScreen);
    });
}

bool TGrlCfgDocDlg::OnCloseQuery()
{
    // Starts as false, so that the window stays open if MayLeave throws and Run has caught the
    // error.
    bool mayLeave = false;
    Run([&] { mayLeave = m_commands.MayLeave(); });
    return mayLeave;
}

// ---- Showing

void TGrlCfgDocDlg::ShowSession()
{
    ShowTemplates();
    ShowItems();
    ShowValidation();
    ShowHint({});
    // Taken from the session, which also undoes the flip of a click that changed nothing.
    btnEditarModelo->defaultAction()->setChecked(m_session.EditMode());
    // This submenu has no action made by Add and so no entry in m_conditions; it must be enabled
    // here.
    mnNovoItem->setEnabled(m_session.MayEdit());
    for (const auto &[action, possible] : std::as_const(m_conditions))
        action->setEnabled(possible());
}

static QString YesOrNo(bool yes)
{
    return yes ? "Sim" : "Não";
}

void TGrlCfgDocDlg::ShowTemplates()
{
    QList<TDesignList::TListed> rows;
    for (const int key : m_session.Keys()) {
        const TTemplate &listed = m_session.Template(key);
        rows.append({key,
                     {(m_session.IsModified(key) ? "• " : "") + listed.description,
                      YesOrNo(listed.state == TTemplate::Active), QString::number(listed.order)}});
    }
    // Several stay marked for as long as the open one is the first of them.
    QList<int> marked = DBGridDocum->SelectedKeys();
    // Drops the marks of templates that are gone. If 7 is open, marks on 7 and 9 stay, while marks
    // on 9 and 7, or on 9 alone, give way to 7: the first mark has to be the open template.
    marked.removeIf([keys = m_session.Keys()](int key) { return !keys.contains(key); });
    if (marked.value(0) != m_session.CurrentKey())
        marked = {m_session.CurrentKey()};
    DBGridDocum->ShowRows(rows, marked);
    lstSubTipo->setCurrentIndex(lstSubTipo->findData(m_session.SubType()));
}

void TGrlCfgDocDlg::ShowItems()
{
    QList<TDesignList::TListed> rows;
    // The loop body reads Current() without a check, and so relies on ItemsOf giving nothing while
    // no template is open.
    for (const int index : m_session.ItemsOf(m_session.Zone())) {
        const TTemplateItem &item = m_session.Current()->items[index];
        rows.append({index, {ItemCaption(item), YesOrNo(item.active)}});
    }
    DBGridItens->ShowRows(rows, m_session.Selection());
    lstZonas->setEnabled(m_session.Current());
    lstZonas->setCurrentIndex(lstZonas->findData(int(m_session.Zone())));
    // exchange stores the new selection and returns the one shown before. The item page comes
    // forward only when the two differ, so a user who turned to another page is not pulled back by
    // each refresh.
    if (std::exchange(m_shownSelection, m_session.Selection()) != m_session.Selection() && m_session.CurrentItem())
        pPaineis->setCurrentWidget(pConfItem);
}

void TGrlCfgDocDlg::ShowSamples()
{
    // Keyed by field, with the first sample of each. When the button is not checked the map stays
    // empty, which takes the values off the sheet again.
    QHash<int, QString> samples;
    for (const TTemplateField &field : m_session.Design().fields) {
        if (btExemplos->defaultAction()->isChecked() && !field.samples.isEmpty())
            samples[field.fieldId] = field.samples.first();
    }
    pConf->ShowSamples(samples);
}

// Before it is saved, the user must learn that a change takes the template out of service.
void TGrlCfgDocDlg::ShowValidation()
{
    const TTemplate *current = m_session.Current();
    lbValidacao->setVisible(current && m_session.Design().needsValidation);
    // isHidden tells what setVisible has just asked for, even before the window is on screen, when
    // isVisible would still be false. The return also guards the use of current below.
    if (lbValidacao->isHidden())
        return;
    const bool validated = IsTemplateValidated(*current);
    lbValidacao->setText(validated ? "Modelo validado" : "Modelo não validado: não imprime documentos");
    // The leading tag makes Qt treat the hint as rich text, which it wraps into several lines. The
    // advice itself must then be escaped.
    lbValidacao->setToolTip("<p>" + TDesignCommands::ValidationAdvice().toHtmlEscaped());
    lbValidacao->setStyleSheet(validated ? "" : "color: palette(bright-text); font-weight: 600");
}

void TGrlCfgDocDlg::ShowHint(const QString &hint)
{
    const char *usual = m_session.EditMode()
                            ? "Setas: mover  ·  Shift+setas: tamanho  ·  Ctrl: sem grelha  ·  Botão direito: novo item"
                            : "Clique em Editar para alterar os itens.";
    // An empty hint brings back the usual line for the mode, and a sheet that is missing or
    // read-only gets none.
    lbDica->setText(!hint.isEmpty() ? hint : m_session.Current() && !m_session.Design().readOnly ? usual : "");
}

void TGrlCfgDocDlg::ShowPanel(TPanel *panel)
{
    // The page is turned first, so that the control that takes the focus is on the visible one.
    pPaineis->setCurrentWidget(panel);
    panel->FocusFirstControl();
}
