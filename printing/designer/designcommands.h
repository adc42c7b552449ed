#pragma once

#include "printing/designer/designsession.h"
#include "printing/designer/newitemmenu.h"

// What the designer's buttons and menus do to a session, with their questions and messages. Each raises when it fails,
// and leaves the pending changes pending.
class TDesignCommands
{
public:
    TDesignCommands(TDesignSession &session, QWidget *owner) : m_session(session), m_owner(owner) {}

    // False when the user keeps what another workstation has saved.
    bool Save();
    // Asks about pending changes. False when the user wants to stay.
    bool MayLeave();
    void Preview();

    void OpenTemplate(int key);
    void OpenSubType(int subType);
    // What a user must know before he changes a template of tax documents.
    static QString ValidationAdvice();
    void NewTemplate();
    void StartEditing();
    void DeleteTemplates(const QList<int> &keys);
    void CopyTemplate() { m_copiedTemplate = *m_session.Current(); }
    bool HasCopiedTemplate() const { return m_copiedTemplate.has_value(); }
    void PasteTemplate();
    void DuplicateTemplate();
    void ExportTemplate();
    void ImportTemplate();
    void SendForValidation();

    // Tells the user when the template is not in edit mode.
    bool RequireEditMode();
    // The corner is counted from that of the current zone.
    void AddItem(const TNewItemMenu::TMaker &make, const QPointF &corner);
    void DeleteItems();
    void CopyItems();
    bool HasCopiedItems() const { return !m_copiedItems.isEmpty(); }
    void PasteItems();

    static constexpr const char *NotInEditMode = "Modelo não se encontra em modo de edição, clique em Editar.";

private:
    int AskToSave(bool mayCancel);
    bool SaveFirst();
    void OfferToSaveItems();
    bool AcceptsHere(const QList<TTemplateItem> &items);

    TDesignSession &m_session;
    QWidget *m_owner;
    std::optional<TTemplate> m_copiedTemplate;
    QList<TTemplateItem> m_copiedItems;
};
