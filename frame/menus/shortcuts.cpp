#include "frame/menus/shortcuts.h"

#include "frame/data/sql.h"
#include "frame/forms/glyphs.h"

#include <QPixmap>

// By PIC_ID, from 1.
static const char *const Pictures[] = {"clients",   "suppliers", "articles", "worksheets", "sales",
                                       "purchases", "overdue",   "pending",  "receipts",   "documents",
                                       "stock",     "prices",    "taxfile",  "transport"};

QIcon TShortcut::Icon() const
{
    if (pictureId > 0 && pictureId <= int(std::size(Pictures)))
        return ResGlyph(Pictures[pictureId - 1]);
    QPixmap pixmap;
    pixmap.loadFromData(picture);
    return pixmap;
}

static QList<TShortcut> ReadShortcuts(const QString &sql, int userCode)
{
    QList<TShortcut> shortcuts;
    TQuery rows;
    rows.Open(sql, {{"USER_CODE", userCode}});
    for (; !rows.Eof(); rows.Next())
        shortcuts.append({rows.Value("ID").toInt(), rows.Value("CODIGO_ATALHO").toInt(),
                          rows.Value("DESCRICAO").toString(), rows.Value("LOGOTIPO").toByteArray(),
                          rows.Value("PIC_ID").toInt()});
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
    return ReadShortcuts(
        "SELECT 0 AS ID, CODIGO_ATALHO, DESCRICAO, LOGOTIPO, PIC_ID FROM LISTA_BOTOES"
        " WHERE NOT EXISTS (SELECT 1 FROM ATALHOS WHERE ATALHOS.CODIGO_ATALHO = LISTA_BOTOES.CODIGO_ATALHO"
        " AND ATALHOS.CODIGO_USER = :USER_CODE) ORDER BY DESCRICAO",
        userCode);
}

// A picture of the program is not stored as well.
static QVariantMap Contents(const TShortcut &shortcut)
{
    return {{"CODE", shortcut.code},
            {"DESCRIPTION", shortcut.description},
            {"PICTURE", shortcut.pictureId > 0 || shortcut.picture.isEmpty() ? QVariant() : shortcut.picture},
            {"PICTURE_ID", shortcut.pictureId}};
}

void AddShortcuts(int userCode, const QList<TShortcut> &shortcuts)
{
    TTransaction transaction;
    for (const TShortcut &shortcut : shortcuts) {
        QVariantMap values = Contents(shortcut);
        values["USER_CODE"] = userCode;
        ExecSQL(
            "INSERT INTO ATALHOS (CODIGO_ATALHO, CODIGO_USER, DESCRICAO, LOGOTIPO, PIC_ID)"
            " VALUES (:CODE, :USER_CODE, :DESCRIPTION, :PICTURE, :PICTURE_ID)",
            values);
    }
    transaction.Commit();
}

void DeleteShortcuts(const QList<TShortcut> &shortcuts)
{
    TTransaction transaction;
    for (const TShortcut &shortcut : shortcuts)
        ExecSQL("DELETE FROM ATALHOS WHERE ID = :ID", {{"ID", shortcut.id}});
    transaction.Commit();
}

void ExchangeShortcuts(const TShortcut &one, const TShortcut &other)
{
    TTransaction transaction;
    const auto put = [](const TShortcut &shortcut, int id) {
        QVariantMap values = Contents(shortcut);
        values["ID"] = id;
        ExecSQL(
            "UPDATE ATALHOS SET CODIGO_ATALHO = :CODE, DESCRICAO = :DESCRIPTION, LOGOTIPO = :PICTURE,"
            " PIC_ID = :PICTURE_ID WHERE ID = :ID",
            values);
    };
    put(one, other.id);
    put(other, one.id);
    transaction.Commit();
}

QString ShortcutMenuItem(int code)
{
    return GetFldVal("LISTA_BOTOES", "CODIGO_ATALHO = " + QString::number(code), "FUNCAO").toString();
}
