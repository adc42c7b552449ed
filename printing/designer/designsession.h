#pragma once

#include "printing/template/template.h"
#include "printing/templates.h"

#include <QObject>

// What the designer works on, without its window: the templates of a group with their unsaved changes, the open one,
// its current zone and its selected items. Nothing reaches the database before Save.
class TDesignSession : public QObject
{
    Q_OBJECT

public:
    using TChange = std::function<void(TTemplate &)>;
    // Positions in the items of the open template.
    using TSelection = QList<int>;

    explicit TDesignSession(TTemplateDesign design, QObject *parent = nullptr);

    const TTemplateDesign &Design() const { return m_design; }

    // The list. A key names a template until Reload; that of a template that was read is its id.
    int SubType() const { return m_subType; }
    void SetSubType(int subType);
    QList<int> Keys() const;
    const TTemplate &Template(int key) const { return Entry(key).edited; }
    bool IsModified(int key) const { return Entry(key).edited != Entry(key).saved; }
    void Add(const TTemplate &added);
    void Remove(const QList<int> &keys);

    // The open template; 0 and null when the list is empty.
    int CurrentKey() const { return m_current; }
    const TTemplate *Current() const { return m_current ? &Template(m_current) : nullptr; }
    void Open(int key);
    bool MayEdit() const;
    // Items are changed only in edit mode, which ends when another template is opened.
    bool EditMode() const { return m_editMode; }
    void SetEditMode(bool on);

    TZone Zone() const { return m_zone; }
    const TSelection &Selection() const { return m_selection; }
    // The first selected one, or null.
    const TTemplateItem *CurrentItem() const;
    // Of one zone, in the order of their captions.
    TSelection ItemsOf(TZone zone) const;
    void Select(TZone zone, const TSelection &items = {});

    // Changes the open template. Changes that follow each other from the same source are undone as one.
    void Change(const TChange &change, const void *source = nullptr);
    void ChangeSelection(const std::function<void(TTemplateItem &)> &change, const void *source = nullptr);
    // Into the current zone; they become the selection.
    void AddItems(QList<TTemplateItem> items);
    void RemoveSelection();
    void BringToFront();
    void SendToBack();

    bool CanUndo() const { return m_current && !Entry(m_current).undo.isEmpty(); }
    bool CanRedo() const { return m_current && !Entry(m_current).redo.isEmpty(); }
    void Undo() { Travel(&TEntry::undo, &TEntry::redo); }
    void Redo() { Travel(&TEntry::redo, &TEntry::undo); }

    bool HasPendingChanges() const;
    bool HasPendingItemChanges() const;
    // The descriptions of modified templates that another workstation has changed since they were read.
    QStringList ChangedElsewhere() const;
    // All or nothing: after an EDatabaseError every change is still pending.
    void Save();
    // Forgets what is pending, reads the list again and opens that template, or the first.
    void Reload(int openId = 0);

Q_SIGNALS:
    // Any of the above.
    void Changed();

private:
    struct TStep
    {
        TTemplate value;
        TZone zone;
        TSelection selection;
    };
    struct TEntry
    {
        int key;
        TTemplate edited;
        std::optional<TTemplate> saved = {};   // as it was last read or saved here
        std::optional<TTemplate> stored = {};  // as the database gave it back then
        QList<TStep> undo = {};
        QList<TStep> redo = {};
    };

    const TEntry &Entry(int key) const;
    TEntry &Entry(int key) { return const_cast<TEntry &>(std::as_const(*this).Entry(key)); }
    QList<TEntry> ReadSubType(int subType) const;
    void Travel(QList<TStep> TEntry::*from, QList<TStep> TEntry::*to);

    const TTemplateDesign m_design;
    QList<TEntry> m_entries;
    QSet<int> m_readSubTypes;
    QList<int> m_removedIds;
    int m_lastNewKey = 0;  // they count downwards

    int m_subType = 0;
    int m_current = 0;
    bool m_editMode = false;
    TZone m_zone;
    TSelection m_selection;
    const void *m_lastSource = nullptr;
};
