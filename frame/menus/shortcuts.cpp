/*
 * Reads and changes the shortcuts in the database. LISTA_BOTOES holds those on offer and ATALHOS
 * the copies of each user; both are read through ReadShortcuts, which needs the same column names
 * from either query. Each change runs in one transaction, committed after its last statement.
 */
#include "frame/menus/shortcuts.h"

#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"

#include <QPixmap>

// By PIC_ID, from 1.
static const char *const Pictures[] = {"clients",   "suppliers", "articles", "worksheets", "sales",
                                       "purchases", "overdue",   "pending",  "receipts",   "documents",
                                       "stock",     "prices",    "taxfile",  "transport"};

QIcon TShortcut::Icon() const
{
    // Ids count from 1 and the array from 0: 1 gives "clients" and 14, the last, "transport". With
    // any other id the stored picture is used, and bytes that cannot be read as one give an empty
    // icon.
    if (pictureId > 0 && pictureId <= int(std::size(Pictures)))
        return ResGlyph(Pictures[pictureId - 1]);
    QPixmap pixmap;
    pixmap.loadFromData(picture);
    return pixmap;
}

static QList<TShortcut> ReadShortcuts(const QString &sql, int userCode)
{
    QList<TShortcut> shortcuts;
    for (const TRow &row : ReadRows(sql, {{"USER_CODE", userCode}}))
        shortcuts.append(
            {row.Int("ID"), row.Int("CODIGO_ATALHO"), row.Text("DESCRICAO"), row.Bytes("LOGOTIPO"), row.Int("PIC_ID")});
    return shortcuts;
}

QList<TShortcut> UserShortcuts(int userCode)
{
    return ReadShortcuts(
        "SELECT ID, CODIGO_ATALHO, DESCRICAO, LOGOTIPO, PIC_ID FROM ATALHOS"
        " WHERE CODIGO_USER = :USER_CODE ORDER BY ID",
        userCode);
}

QList<TShortcut> FreeShortcuts(int userCode)
{
    // What is on offer has no id of a copy, so 0 fills the column that ReadShortcuts expects.
    return ReadShortcuts(
        "SELECT 0 AS ID, CODIGO_ATALHO, DESCRICAO, LOGOTIPO, PIC_ID FROM LISTA_BOTOES"
        " WHERE NOT EXISTS (SELECT 1 FROM ATALHOS WHERE ATALHOS.CODIGO_ATALHO = LISTA_BOTOES.CODIGO_ATALHO"
        " AND ATALHOS.CODIGO_USER = :USER_CODE) ORDER BY DESCRICAO",
        userCode);
}

// A picture of the program is not stored as well.
static TParams Contents(const TShortcut &shortcut)
{
    // Leaves out the id and the user, so that ExchangeShortcuts can write these values over
    // another row without changing its place or owner.
    return {{"CODIGO_ATALHO", shortcut.code},
            {"DESCRICAO", shortcut.description},
            {"LOGOTIPO", shortcut.pictureId > 0 || shortcut.picture.isEmpty() ? QVariant() : shortcut.picture},
            {"PIC_ID", shortcut.pictureId}};
}

void AddShortcuts(int userCode, const QList<TShortcut> &shortcuts)
{
    TTransaction transaction;
    for (const TShortcut &shortcut : shortcuts) {
        TParams columns = Contents(shortcut);
        columns.Set("CODIGO_USER", userCode);
        InsertRow("ATALHOS", columns);
    }
    transaction.Commit();
}

void DeleteShortcuts(const QList<TShortcut> &shortcuts)
{
    TTransaction transaction;
    // By the id of the copy, so the same shortcut stays with other users and on offer.
    for (const TShortcut &shortcut : shortcuts)
        ExecSQL("DELETE FROM ATALHOS WHERE ID = :ID", {{"ID", shortcut.id}});
    transaction.Commit();
}

void ExchangeShortcuts(const TShortcut &one, const TShortcut &other)
{
    TTransaction transaction;
    // The ids give the order and stay where they are; the contents change rows. With ids 5 and 6,
    // row 6 gets what 5 held and row 5 what 6 held. Both were read beforehand, so the first update
    // loses nothing.
    UpdateRow("ATALHOS", {{"ID", other.id}}, Contents(one));
    UpdateRow("ATALHOS", {{"ID", one.id}}, Contents(other));
    transaction.Commit();
}

QString ShortcutMenuItem(int code)
{
    // Read from the offer at the time of the call, as the user's copy does not hold the name.
    return ReadValue("SELECT FUNCAO FROM LISTA_BOTOES WHERE CODIGO_ATALHO = :CODE", {{"CODE", code}}).toString();
}
