#include "screens/users/userslist.h"

#include "frame/company/company.h"
#include "frame/data/sql.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/menus/grlbotoes.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"
#include "frame/users/users.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"
#include "screens/users/grlmutiliz.h"

namespace {

class TUsersList : public QObject
{
public:
    TUsersList(TGrlEdicao &list, const std::function<bool(int)> &standsOnDocuments)
        : m_list(list), m_standsOnDocuments(standsOnDocuments)
    {
    }

    void Configure();

private:
    int CurrentCode() const { return m_list.QueryEdicao->Value("CODIGO_UTILIZADOR").toInt(); }
    bool Add(int startFrom);
    bool Change();
    void View();
    void Delete();
    void Customise();
    void Disconnect();
    // Reads the list again and stands on that user.
    void Show(int code);
    void Guarded(const std::function<void()> &work);

    TGrlEdicao &m_list;
    const std::function<bool(int)> &m_standsOnDocuments;
};

void TUsersList::Configure()
{
    m_list.SetEditCfg(
        {.table = "USERS",
         .orderFields = {1},
         .layoutColumns = {10, 1, 6, 7, 8, 9},
         .sql = "SELECT USERS.CODIGO_UTILIZADOR, USERS.NOME, USERS.MORADA, USERS.LOCALIDADE, USERS.CODIGO_POSTAL,"
                " USERS.TELEFONE, USERS.SUPERVISIONA, USERS.INIBIDO, USERS.UTILIZACAO, USERS.DATA_ULTIMA_ENTRADA,"
                " USERS.LOGIN, USERS.ID_EMPRESA, USER_NEW.NOME AS USER_NEW_NOME, USERS.USR_NEW_DATE,"
                " USER_EDIT.NOME AS USER_EDIT_NOME, USERS.USR_EDIT_DATE FROM USERS"
                " LEFT JOIN USERS USER_NEW ON USER_NEW.CODIGO_UTILIZADOR = USERS.USR_NEW_USER_ID"
                " LEFT JOIN USERS USER_EDIT ON USER_EDIT.CODIGO_UTILIZADOR = USERS.USR_EDIT_USER_ID",
         .title = "Utilizadores",
         .flags = Cfg::KeepOpen | Cfg::AllRights,
         .fixedWhere = "USERS.ID_EMPRESA IN (-1, " + QString::number(CurrentCompanyId()) + ")",
         .logo = QPixmap::fromImage(Company().logo),
         .headerText = Company().name});
    const TEditFld fields[] = {
        {.fieldName = "NOME", .caption = "Nome", .flags = Fld::Stretch, .width = 30},
        {.fieldName = "MORADA", .caption = "Morada", .width = 30},
        {.fieldName = "LOCALIDADE", .caption = "Localidade", .width = 20},
        {.fieldName = "CODIGO_POSTAL", .caption = "Código Postal", .width = 20},
        {.fieldName = "TELEFONE", .caption = "Telefone", .width = 15},
        {.fieldName = "SUPERVISIONA", .caption = "Superv.", .displayFormat = YesNoWords},
        {.fieldName = "INIBIDO", .caption = "Inib.", .displayFormat = YesNoWords},
        {.fieldName = "UTILIZACAO", .caption = "Uso", .displayFormat = YesNoWords},
        {.fieldName = "DATA_ULTIMA_ENTRADA", .caption = "Última Entrada", .flags = Fld::ReadOnly, .width = 18},
        {.fieldName = "LOGIN", .caption = "Login", .flags = Fld::Key, .width = 14},
        {.fieldName = "USER_NEW_NOME", .caption = "Criado por", .flags = Fld::ReadOnly, .width = 15},
        {.fieldName = "USR_NEW_DATE", .caption = "Criado em", .flags = Fld::ReadOnly, .width = 14},
        {.fieldName = "USER_EDIT_NOME", .caption = "Editado por", .flags = Fld::ReadOnly, .width = 15},
        {.fieldName = "USR_EDIT_DATE", .caption = "Editado em", .flags = Fld::ReadOnly, .width = 14},
    };
    for (const TEditFld &field : fields)
        m_list.SetEditFld(field);
    m_list.SetEditEvents({.onNew = [this](TGrlEdicao &, const QString &) { return Add(0); },
                          .onEdit = [this](TGrlEdicao &, const QString &) { return Change(); },
                          .onCard = [this] { View(); },
                          .onRemove = [this] { Delete(); }});
    m_list.SetAuxButton({.index = 1,
                         .caption = "Cop&ia",
                         .onClick = [this] { Add(CurrentCode()); },
                         .glyph = ResGlyph("copy"),
                         .hint = "Criar Registo baseado Neste"});
    m_list.SetAuxButton({.index = 2,
                         .caption = "A&talhos",
                         .onClick = [this] { Customise(); },
                         .glyph = ResGlyph("favorite"),
                         .hint = "Personalizar Barra de Atalhos"});
    m_list.SetAuxButton({.index = 3,
                         .caption = "Desli&gar",
                         .onClick = [this] { Disconnect(); },
                         .glyph = ResGlyph("power"),
                         .hint = "Desligar Utilizador"});
}

void TUsersList::Guarded(const std::function<void()> &work)
{
    try {
        work();
    } catch (const EDatabaseError &error) {
        ShowGrlMessage("A operação não foi concluída.\r" + error.Text(), GrlKind::Error, gbOk, {.owner = &m_list});
    }
}

void TUsersList::Show(int code)
{
    m_list.btRelerClick();
    m_list.QueryEdicao->Locate({"CODIGO_UTILIZADOR"}, {code});
}

bool TUsersList::Add(int startFrom)
{
    int added = 0;
    Guarded([&] {
        TGrlMUtiliz card(TGrlMUtiliz::New, &m_list);
        card.ShowUser(startFrom);
        card.ShowModal();
        added = card.SavedCode();
    });
    if (added != 0)
        Show(added);
    return added != 0;
}

bool TUsersList::Change()
{
    bool changed = false;
    Guarded([&] {
        TGrlMUtiliz card(TGrlMUtiliz::Edit, &m_list);
        card.ShowUser(CurrentCode());
        card.FixNameIf([this] { return m_standsOnDocuments(CurrentCode()); });
        changed = card.ShowModal() == mrOk;
    });
    return changed;
}

void TUsersList::View()
{
    Guarded([&] {
        TGrlMUtiliz card(TGrlMUtiliz::View, &m_list);
        TListRows &rows = *m_list.QueryEdicao;
        const auto show = [&] {
            card.ShowUser(CurrentCode());
            for (QToolButton *button : {card.tbPReg, card.tbRegA})
                button->setEnabled(rows.Row() > 0);
            for (QToolButton *button : {card.tbRegS, card.tbUReg})
                button->setEnabled(rows.Row() + 1 < rows.RecordCount());
        };
        const auto onClick = [&](QToolButton *button, const std::function<void()> &move) {
            connect(button, &QToolButton::clicked, &card, [this, &show, move] {
                Guarded([&] {
                    move();
                    show();
                });
            });
        };
        onClick(card.tbPReg, [&rows] { rows.First(); });
        onClick(card.tbRegA, [&rows] { rows.Prior(); });
        onClick(card.tbRegS, [&rows] { rows.Next(); });
        onClick(card.tbUReg, [&rows] { rows.Last(); });
        show();
        card.ShowModal();
    });
}

// A user goes together with the rights, shortcuts and layouts.
void TUsersList::Delete()
{
    if (ShowGrlMessage("Confirma Eliminar Registo(s)?", GrlKind::Confirmation, gbYes | gbNo | gbEnterNo,
                       {.owner = &m_list})
        != mrYes)
        return;
    Guarded([&] {
        const TListRows &rows = *m_list.QueryEdicao;
        QList<int> codes;
        for (const int row : m_list.MarkedRows())
            codes << rows.ValueAt(row, rows.FieldIndex("CODIGO_UTILIZADOR")).toInt();
        if (codes.isEmpty())
            codes << CurrentCode();
        for (const int code : codes) {
            if (m_standsOnDocuments(code))
                ShowGrlMessage("Erro ao Eliminar o Registo.\r\rEm uso noutra tabela.", GrlKind::Error, gbOk,
                               {.owner = &m_list});
            else if (!DeleteUser(code))
                ShowGrlMessage("Este Utilizador não pode ser eliminado.", GrlKind::Warning, gbOk, {.owner = &m_list});
        }
    });
    m_list.btRelerClick();
}

void TUsersList::Customise()
{
    // A row whose user was deleted meanwhile has no code.
    if (CurrentCode() != 0)
        ExecShortcutBarDlg(CurrentCode(), MaxShortcuts, &m_list);
}

void TUsersList::Disconnect()
{
    if (m_list.QueryEdicao->IsEmpty())
        return;
    Guarded([&] {
        DisconnectUser(CurrentCode());
        m_list.RefreshLine();
    });
}

}  // namespace

void ShowUsersList(const std::function<bool(int)> &standsOnDocuments)
{
    // Whoever manages users can give themselves every right.
    if (!IsSupervisor(CurrentUserCode())) {
        ShowGrlMessage("Só um supervisor pode gerir os utilizadores.", GrlKind::Warning);
        return;
    }
    DeleteUnfinishedUser();
    TGrlEdicao list;
    TUsersList users(list, standsOnDocuments);
    users.Configure();
    list.ShowModal();
    // The user may have changed the own rights and name.
    ApplyMenuRights();
    SetCurrentUser(CurrentUserCode());
}
