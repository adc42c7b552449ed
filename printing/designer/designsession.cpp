/*
 * Holds the templates of a group as entries, each with its edited value, the last saved one, what
 * the database gave back and its own undo and redo steps. Sub types are read when first shown and
 * stay in memory with their changes. Edits to the open template go through Change, which works on
 * a copy, records an undo step and emits Changed; Undo and Redo swap whole templates through
 * Travel. Selections are positions in the item list, so they must be renewed when items come or
 * go. Save writes the pending entries and removals in one transaction.
 */
#include "printing/designer/designsession.h"

#include "frame/start/session.h"
#include "platform/database/database.h"
#include "printing/designer/designwords.h"
#include "printing/template/templatestore.h"

static constexpr int UndoSteps = 200;

TDesignSession::TDesignSession(TTemplateDesign design, QObject *parent)
    : QObject(parent), m_design(std::move(design)), m_zone(ZonesOf(m_design.kind).first())
{
    SetSubType(m_design.subTypes.isEmpty() ? 0 : m_design.subTypes.first().id);
}

const TDesignSession::TEntry &TDesignSession::Entry(int key) const
{
    // The key must be in the list: the search result is used without a test for the end.
    return *std::ranges::find(m_entries, key, &TEntry::key);
}

QList<TDesignSession::TEntry> TDesignSession::ReadSubType(int subType) const
{
    QList<TEntry> entries;
    for (const TTemplate &header : ListTemplates(CurrentCompanyId(), m_design.kind, m_design.group)) {
        // A template deleted since it was listed loads as nothing and is skipped.
        const auto read = header.subType == subType ? LoadTemplate(header.id) : std::nullopt;
        if (read)
            entries << TEntry{read->id, *read, read, read};
    }
    return entries;
}

void TDesignSession::SetSubType(int subType)
{
    // Reading a sub type a second time would double its entries; coming back to it shows the
    // pending edits again.
    if (!m_readSubTypes.contains(subType))
        m_entries << ReadSubType(subType);
    m_readSubTypes << subType;
    m_subType = subType;
    Open(Keys().value(0));
}

QList<int> TDesignSession::Keys() const
{
    QList<int> keys;
    for (const TEntry &entry : m_entries) {
        if (entry.edited.subType == m_subType)
            keys << entry.key;
    }
    return keys;
}

void TDesignSession::Add(const TTemplate &added)
{
    // New keys run -1, -2 and so on, apart from the ids of stored templates and from 0, which
    // means that none is open.
    m_entries << TEntry{--m_lastNewKey, added};
    Open(m_lastNewKey);
}

void TDesignSession::Remove(const QList<int> &keys)
{
    const qsizetype position = Keys().indexOf(m_current);
    for (const int key : keys) {
        // A template that was never saved has id 0 and needs no deletion in the database.
        if (const int id = Template(key).id)
            m_removedIds << id;
        m_entries.removeIf([key](const TEntry &entry) { return entry.key == key; });
    }
    for (TEntry &entry : m_entries) {
        if (m_removedIds.contains(entry.edited.chained))
            entry.edited.chained = 0;
    }
    const QList<int> left = Keys();
    // With keys 4, 7, 9 and 9 open, removing 9 leaves two, so position 2 becomes 1 and 7 opens.
    // With nothing left the position is -1, which value turns into key 0.
    Open(left.value(std::min(position, left.size() - 1)));
}

void TDesignSession::Open(int key)
{
    m_current = key;
    m_editMode = false;
    const auto isThere = [this](TZone zone) { return zone == TZone::Page || Current()->Zone(zone).height > 0; };
    const QList<TZone> zones = ZonesOf(m_design.kind);
    // Keeps the zone from the template open before if it has height here, else takes the first
    // that has. If none but Page qualifies, the zone stays.
    if (m_current && !isThere(m_zone)) {
        if (const auto first = std::ranges::find_if(zones, isThere); first != zones.end() && *first != TZone::Page)
            m_zone = *first;
    }
    Select(m_zone);
}

bool TDesignSession::MayEdit() const
{
    return m_current && Current()->editable && !m_design.readOnly;
}

void TDesignSession::SetEditMode(bool on)
{
    m_editMode = on && MayEdit();
    Q_EMIT Changed();
}

const TTemplateItem *TDesignSession::CurrentItem() const
{
    return m_selection.isEmpty() ? nullptr : &Current()->items.at(m_selection.first());
}

TDesignSession::TSelection TDesignSession::ItemsOf(TZone zone) const
{
    TSelection found;
    for (int i = 0; m_current && i < Current()->items.size(); ++i) {
        if (Current()->items[i].zone == zone)
            found << i;
    }
    // Stable, so items with equal captions keep their order in the template.
    std::stable_sort(found.begin(), found.end(), [this](int a, int b) {
        return QString::localeAwareCompare(ItemCaption(Current()->items[a]), ItemCaption(Current()->items[b])) < 0;
    });
    return found;
}

void TDesignSession::Select(TZone zone, const TSelection &items)
{
    m_zone = zone;
    m_selection = items;
    // Ends the run of changes that are undone as one.
    m_lastSource = nullptr;
    Q_EMIT Changed();
}

// A change that alters nothing leaves undo, redo and selection alone, but Changed is emitted all
// the same.
void TDesignSession::Change(const TChange &change, const void *source)
{
    if (!m_current)
        return;
    TTemplate changed = *Current();
    change(changed);
    TEntry &entry = Entry(m_current);
    if (changed != entry.edited) {
        // A run from one source records only the state before its first change: three letters
        // typed in one field come back in a single undo. A null source records a step each time.
        if (!source || source != m_lastSource)
            entry.undo << TStep{entry.edited, m_zone, m_selection};
        if (entry.undo.size() > UndoSteps)
            entry.undo.removeFirst();
        entry.redo.clear();
        // Positions mean nothing once items have come or gone.
        if (changed.items.size() != entry.edited.items.size())
            m_selection.clear();
        entry.edited = changed;
        m_lastSource = source;
        // Follows the current item if the change has moved it to another zone.
        if (CurrentItem())
            m_zone = CurrentItem()->zone;
    }
    Q_EMIT Changed();
}

void TDesignSession::ChangeSelection(const std::function<void(TTemplateItem &)> &change, const void *source)
{
    Change(
        [&](TTemplate &changed) {
            for (const int index : std::as_const(m_selection))
                change(changed.items[index]);
        },
        source);
}

// Of the items that have not been brought to the front.
static int HighestOrder(const TTemplate &searched, TZone zone)
{
    int highest = 0;
    for (const TTemplateItem &item : searched.items) {
        if (item.zone == zone && item.order < TTemplateItem::InFront)
            highest = std::max(highest, item.order);
    }
    return highest;
}

void TDesignSession::AddItems(QList<TTemplateItem> items)
{
    TSelection added;
    Change([&](TTemplate &changed) {
        const int order = HighestOrder(changed, m_zone);
        double bottom = 0;
        for (TTemplateItem &item : items) {
            item.id = 0;
            item.zone = m_zone;
            // Never below the highest order already in the zone, leaving aside items brought to
            // the front.
            item.order = std::max(item.order, order);
            bottom = std::max(bottom, item.box.bottom());
            added << int(changed.items.size());
            changed.items << item;
        }
        // A zone without height would hide them.
        if (m_zone != TZone::Page && changed.Zone(m_zone).height <= 0)
            changed.Zone(m_zone).height = TicketRowHeight * std::ceil(bottom / TicketRowHeight);
    });
    // Must follow Change, which clears the selection when the number of items changes.
    Select(m_zone, added);
}

void TDesignSession::RemoveSelection()
{
    TSelection fromLast = m_selection;
    // From the highest position down, so that a removal does not shift those still to go. With 1
    // and 3 selected, removing 1 first would move the item at 3 to 2.
    std::ranges::sort(fromLast, std::greater());
    Change([&fromLast](TTemplate &changed) {
        for (const int index : std::as_const(fromLast))
            changed.items.removeAt(index);
    });
}

void TDesignSession::BringToFront()
{
    Change([this](TTemplate &changed) {
        // Items brought to the front earlier drop to just above the ordinary ones. With orders 2,
        // 5 and InFront, bringing the first to the front gives InFront, 5 and 6.
        const int behind = HighestOrder(changed, m_zone) + 1;
        for (const int index : ItemsOf(m_zone)) {
            int &order = changed.items[index].order;
            order = m_selection.contains(index) ? TTemplateItem::InFront : std::min(order, behind);
        }
    });
}

void TDesignSession::SendToBack()
{
    Change([this](TTemplate &changed) {
        for (const int index : ItemsOf(m_zone)) {
            int &order = changed.items[index].order;
            // The others rise by one to make room for 0, but not beyond InFront. With orders 0, 4
            // and InFront, sending the second back gives 1, 0 and InFront.
            order = m_selection.contains(index) ? 0 : std::min(order, TTemplateItem::InFront - 1) + 1;
        }
    });
}

void TDesignSession::Travel(QList<TStep> TEntry::*from, QList<TStep> TEntry::*to)
{
    if (!m_current || (Entry(m_current).*from).isEmpty())
        return;
    TEntry &entry = Entry(m_current);
    // The present state goes to the other list, so each undo can be redone and the reverse. Change
    // is bypassed, as it would clear the redo steps.
    TStep step = (entry.*from).takeLast();
    entry.*to << TStep{entry.edited, m_zone, m_selection};
    // It may have been saved for the first time since.
    step.value.id = entry.edited.id;
    entry.edited = step.value;
    Select(step.zone, step.selection);
}

bool TDesignSession::HasPendingChanges() const
{
    return !m_removedIds.isEmpty()
           || std::ranges::any_of(m_entries, [](const TEntry &entry) { return entry.edited != entry.saved; });
}

bool TDesignSession::HasPendingItemChanges() const
{
    // Looks at the open template alone. A new one is compared with an empty template, so it counts
    // only once it has items.
    return m_current && Current()->items != Entry(m_current).saved.value_or(TTemplate()).items;
}

QStringList TDesignSession::ChangedElsewhere() const
{
    QStringList descriptions;
    for (const TEntry &entry : m_entries) {
        // New templates have no stored value and are skipped. One deleted elsewhere loads as
        // nothing, which differs from stored, so it is listed too.
        if (entry.stored && entry.edited != entry.saved && LoadTemplate(entry.edited.id) != entry.stored)
            descriptions << entry.edited.description;
    }
    return descriptions;
}

void TDesignSession::Save()
{
    // Works on a copy: if anything raises before Commit, m_entries and m_removedIds are still as
    // they were.
    QList<TEntry> entries = m_entries;
    TTransaction transaction;
    for (const int id : std::as_const(m_removedIds))
        DeleteTemplate(id);
    for (TEntry &entry : entries) {
        if (entry.edited == entry.saved)
            continue;
        StoreTemplate(entry.edited);
        // Taken after storing, so that saved includes the id of a new template. Stored is read
        // back for ChangedElsewhere to compare like with like.
        entry.saved = entry.edited;
        entry.stored = LoadTemplate(entry.edited.id);
    }
    transaction.Commit();
    m_entries = entries;
    m_removedIds.clear();
    m_lastSource = nullptr;
    Q_EMIT Changed();
}

void TDesignSession::Reload(int openId)
{
    // Read before anything is forgotten. Other sub types are read afresh when next shown, and all
    // keys are ids again.
    m_entries = ReadSubType(m_subType);
    m_readSubTypes = {m_subType};
    m_removedIds.clear();
    Open(Keys().contains(openId) ? openId : Keys().value(0));
}
