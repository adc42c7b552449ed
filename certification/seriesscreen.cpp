/*
 * Shows and edits the billing series of the current company, lists their registrations at the tax
 * authority and offers to register last year's series for a new year. ShowSeries sets up the list
 * and hands it callbacks: ValidateSeries judges an edit, MayDeleteSeries a deletion, and two
 * buttons open the registration dialog or ShowRegistrations. The callbacks read the stored row
 * from the list's QueryEdicao and compare it with what was typed. CheckYearSeriesRegistrations
 * ends in the same screen, while RevalidateSeriesAT registers one document type without opening
 * it.
 */
#include "certification/seriesscreen.h"

#include "certification/lostnumbers.h"
#include "certification/registoseriedlg.h"
#include "certification/series.h"
#include "certification/seriesonline.h"
#include "frame/company/company.h"
#include "frame/data/adminlog.h"
#include "frame/data/sql.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"

#include <QApplication>

// Serves both as lookup for the editor and as a joined table for the grid. RDB$DATABASE has
// exactly one row, so each SELECT adds one kind. A kind stored in SRS_TIPO but absent here shows
// without a description.
static const char *const Kinds =
    "SELECT 0 AS COD, 'Normal' AS DESCR FROM RDB$DATABASE"
    " UNION ALL SELECT 2, 'IVA de caixa' FROM RDB$DATABASE"
    " UNION ALL SELECT 100, 'Cópia' FROM RDB$DATABASE"
    " UNION ALL SELECT 101, 'Cópia Manual' FROM RDB$DATABASE"
    " UNION ALL SELECT 102, 'Cópia RIC' FROM RDB$DATABASE"
    " UNION ALL SELECT 103, 'Cópia Man.RIC' FROM RDB$DATABASE";

// Documents and registrations carry the code of their series for good.
static bool IsSeriesUsed(int seriesId)
{
    const QString id = QString::number(seriesId);
    const QString company = QString::number(CurrentCompanyId());
    // Gives one row when any of the three EXISTS holds and none otherwise, so has_value() is the
    // answer. Registrations are looked up by series alone, documents by company as well.
    return TDatabase::Main()
        .Row("SELECT 1 FROM RDB$DATABASE WHERE EXISTS(SELECT 1 FROM SERIES_VAL WHERE SRSV_SRS_ID = " + id
             + ") OR EXISTS(SELECT 1 FROM DOC_CAB_CLI WHERE ID_EMPRESA = " + company + " AND DCC_SRS_ID = " + id
             + ") OR EXISTS(SELECT 1 FROM DOC_CAB_CLI_AV WHERE ID_EMPRESA = " + company + " AND DCC_SRS_ID = " + id
             + ')')
        .has_value();
}

// Counts the editable fields from 1 up to the named one, because the values handed to
// ValidateSeries follow that count: the third editable field gives 3 and its value is values[2].
// The name must be in the list, since 0 would lead to index -1.
static int FieldPosition(const TGrlEdicao &list, const QString &name)
{
    int position = 0;
    for (const TEditField &field : list.EditFields) {
        if (field.Editable())
            ++position;
        if (field.name == name)
            return position;
    }
    return 0;
}

static bool IsSuspended(const TListRows &row)
{
    return row.Value("SRS_ACTIVO").toString() == SeriesState::Suspended;
}

// The third state gets a word only while there are suspended series; otherwise the list offers
// just yes and no.
static QString States()
{
    return YesNoWords + (HasSuspendedSeries() ? QString(";%1=Suspensa").arg(SeriesState::Suspended) : QString());
}

// Returns 0 to accept the edit, or the position of the field at fault once a message has been
// shown. The tests on the typed values and the state come before the return for new series, so
// they hold for these too; what follows needs a stored row to compare with.
static int ValidateSeries(TGrlEdicao &list, const QString &, QVariantList &values)
{
    const int code = FieldPosition(list, "SRS_CODIGO");
    const int kind = FieldPosition(list, "SRS_TIPO");
    static const QRegularExpression twoDigits("^\\d\\d$");
    if (!twoDigits.match(values[code - 1].toString()).hasMatch()) {
        ShowGrlMessage("O código da série tem dois algarismos, de 00 a 99.");
        return code;
    }
    const bool isNew = list.GetEditStat(0).toBool();
    const TListRows &row = *list.QueryEdicao;
    const int state = FieldPosition(list, "SRS_ACTIVO");
    // Refused in both directions: the suspended state cannot be chosen here, and a series that
    // already has it cannot be edited at all, whichever field was changed.
    if (values[state - 1].toString() == SeriesState::Suspended || (!isNew && IsSuspended(row))) {
        ShowGrlMessage(SuspendedSeriesText());
        return state;
    }
    // Looked up by the typed code, not by id, so a new active series cannot take over the code of
    // one that was closed for the year.
    if (values[state - 1].toString() == SeriesState::Active && IsSeriesClosedForYear(values[code - 1].toString())) {
        ShowGrlMessage("A série " + values[code - 1].toString()
                       + " foi inativada por perda de documentos. Para que nenhum número se repita, só pode voltar a"
                       + " estar ativa no próximo ano.\r\rCriar uma série nova, com outro código, e registá-la na AT.");
        // A new series can get by with another code; for an existing one it is the state that has
        // to change back.
        return isNew ? code : state;
    }
    if (isNew)
        return 0;
    // Only the code and the kind are frozen by use; the description may still change. The
    // documents are searched only when one of these two differs.
    const bool changed = values[code - 1].toString() != row.Value("SRS_CODIGO").toString()
                         || values[kind - 1].toInt() != row.Value("SRS_TIPO").toInt();
    if (changed && IsSeriesUsed(row.Value("SRS_ID").toInt())) {
        ShowGrlMessage("A série já foi usada ou registada na AT: o código e o tipo não podem ser alterados.");
        return code;
    }
    return 0;
}

// A suspended series stays even when nothing refers to it yet.
static bool MayDeleteSeries(TGrlEdicao &list, const QString &)
{
    return !IsSuspended(*list.QueryEdicao) && !IsSeriesUsed(list.QueryEdicao->Value("SRS_ID").toInt());
}

// A registration stays as long as a document of this company points to it through DCC_SRSV_ID.
static bool MayDeleteRegistration(TGrlEdicao &list, const QString &)
{
    const TListRows &row = *list.QueryEdicao;
    if (TDatabase::Main().Row(
            "SELECT FIRST 1 CODIGO_DOCUMENTO FROM DOC_CAB_CLI WHERE ID_EMPRESA = :EMPRESA AND DCC_SRSV_ID = :ID",
            {{"EMPRESA", CurrentCompanyId()}, {"ID", row.Value("SRSV_ID")}}))
        return false;
    // Logged once the deletion is allowed but before it happens, while the row can still be read.
    AdminLog(LogCategory::Series, 0, "Eliminar registo de série na AT: " + row.Value("SRSV_CODIGO").toString());
    return true;
}

static void ShowRegistrations(int seriesId, const QString &title)
{
    auto *list = new TGrlEdicao(QApplication::activeWindow());
    // The left joins keep registrations whose document type or user no longer exists. New and edit
    // are switched off, which leaves deletion as the only change, under MayDeleteRegistration.
    list->SetEditCfg(
        {.table = "SERIES_VAL",
         .orderFields = {-2, 3},
         .sql = "SELECT SERIES_VAL.*, T.DESCRICAO AS TIPO_DESCR, U.NOME AS USER_NOME FROM SERIES_VAL"
                " LEFT JOIN TIPOS_DOCUMENTO T ON T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = SERIES_VAL.SRSV_CODIGO_TIPO"
                " LEFT JOIN USERS U ON U.CODIGO_UTILIZADOR = SERIES_VAL.SRSV_USER_ID WHERE SRSV_SRS_ID = "
                + QString::number(seriesId),
         .title = title,
         .flags = Cfg::NoNew | Cfg::NoEdit});
    list->SetEditFld({.fieldName = "SRSV_ID", .flags = Fld::Hidden | Fld::Key});
    list->SetEditFld({.fieldName = "SRSV_ANO", .caption = "Ano", .width = 7});
    list->SetEditFld({.fieldName = "TIPO_DESCR", .caption = "Tipo de documento", .flags = Fld::Stretch, .width = 20});
    list->SetEditFld({.fieldName = "SRSV_CODIGO", .caption = "Código de validação", .width = 18});
    list->SetEditFld({.fieldName = "SRSV_NUM_INI", .caption = "Primeiro nº", .width = 10});
    list->SetEditFld({.fieldName = "SRSV_DATA", .caption = "Registada em", .width = 12});
    list->SetEditFld({.fieldName = "USER_NOME", .caption = "Por", .width = 15});
    list->SetEditEvents({.onDelete = MayDeleteRegistration});
    list->ShowModal();
}

void ShowSeries(int series)
{
    auto *list = new TGrlEdicao(QApplication::activeWindow());
    const QString company = QString::number(CurrentCompanyId());
    list->SetEditCfg(
        {.table = "DOC_SERIES",
         .orderFields = {3},
         .sql = QString("SELECT DOC_SERIES.*, K.DESCR AS KIND_DESCR FROM DOC_SERIES LEFT JOIN (") + Kinds
                + ") K ON K.COD = DOC_SERIES.SRS_TIPO WHERE SRS_ID_EMPRESA = " + company,
         .title = "Séries de faturação",
         .subTitle = HasSuspendedSeries() ? "Suspensa: por perda de documentos, até um supervisor decidir" : "",
         .logo = QPixmap::fromImage(Company().logo),
         .headerText = Company().name});
    list->SetEditFld({.fieldName = "SRS_ID_EMPRESA", .flags = Fld::Hidden | Fld::Unique});
    // Names no field, so it has to follow the SetEditFld it belongs to. The default puts a new
    // series under the current company; without it the query above would not show the row.
    list->SetEditFldEvents({.defaultValue = company});
    list->SetEditFld({.fieldName = "SRS_ID", .flags = Fld::Hidden | Fld::ReadOnly | Fld::Key});
    list->SetEditFld(
        {.fieldName = "SRS_CODIGO", .caption = "Código", .flags = Fld::Required | Fld::Unique, .width = 7});
    list->SetEditFld({.fieldName = "SRS_DESCR", .caption = "Descrição", .flags = Fld::Stretch});
    // The kind appears twice: this code is edited but kept out of the grid, and KIND_DESCR shows
    // its description only there.
    list->SetEditFld({.fieldName = "SRS_TIPO", .caption = "Tipo", .flags = Fld::NotInGrid});
    list->SetEditFldEvents({.defaultValue = 0, .lookup = Kinds, .keyField = "COD", .displayField = "DESCR"});
    list->SetEditFld({.fieldName = "KIND_DESCR", .caption = "Tipo", .flags = Fld::OnlyInGrid, .width = 14});
    list->SetEditFldEvents({.lookup = Kinds, .keyField = "COD", .displayField = "DESCR"});
    list->SetEditFld(
        {.fieldName = "SRS_ACTIVO", .caption = "Ativa", .flags = Fld::Required, .width = 6, .displayFormat = States()});
    list->SetEditFldEvents({.defaultValue = "S"});
    list->SetEditEvents({.onDelete = MayDeleteSeries, .onValidate = ValidateSeries});
    // Wraps the work of a button so that an empty list does nothing, and reads the id at the
    // click, not when the button is made.
    const auto withSeries = [list](const std::function<void(int)> &work) {
        return [list, work] {
            if (!list->QueryEdicao->IsEmpty())
                work(list->QueryEdicao->Value("SRS_ID").toInt());
        };
    };
    list->SetAuxButton({.index = 1,
                        .caption = "Registar A&T",
                        .onClick = withSeries([list](int id) { TRegistoSerieDlg(id, list).ShowModal(); }),
                        .glyph = ResGlyph("certificate")});
    list->SetAuxButton({.index = 2,
                        .caption = "Re&gistos",
                        .onClick = withSeries([list](int id) {
                            ShowRegistrations(id, "Registos da série "
                                                      + list->QueryEdicao->Value("SRS_CODIGO").toString() + " na AT");
                        }),
                        .glyph = ResGlyph("list")});
    // Once it stands.
    if (series != 0)
        QTimer::singleShot(0, list, [list, series] { list->QueryEdicao->GoToKey("SRS_ID", series); });
    list->ShowModal();
}

void CheckYearSeriesRegistrations()
{
    const QDate today = QDate::currentDate();
    if (!ATCUDInForce(today) || !IsSeriesRegistrationOnline())
        return;
    // One series is enough to ask. In 2026 it finds an active one with a registration for 2025 and
    // none for 2026. The document type is not compared, so a single type registered this year
    // already keeps the series out.
    const auto left = TDatabase::Main().Row(
        "SELECT FIRST 1 SRS_ID FROM DOC_SERIES WHERE SRS_ID_EMPRESA = :EMPRESA AND SRS_ACTIVO = 'S'"
        " AND EXISTS(SELECT 1 FROM SERIES_VAL WHERE SRSV_SRS_ID = SRS_ID AND SRSV_ANO = :ANTERIOR)"
        " AND NOT EXISTS(SELECT 1 FROM SERIES_VAL WHERE SRSV_SRS_ID = SRS_ID AND SRSV_ANO = :ANO)",
        {{"EMPRESA", CurrentCompanyId()}, {"ANTERIOR", today.year() - 1}, {"ANO", today.year()}});
    if (left
        && ShowGrlMessage("Existem séries de faturação por registar na AT para este ano.\r\rRegistar agora?",
                          GrlKind::Confirmation, gbYes | gbNo)
               == mrYes)
        ShowSeries();
}

// False covers three cases: nothing to renew, the user declined, or the registration failed. Only
// the last one changes the message.
bool RevalidateSeriesAT(int docType, int seriesId, QString &message, const QDate &date)
{
    // The registration is sought one year before the date of the document, not before today; id 0
    // means there was none.
    if (!IsSeriesRegistrationOnline() || FindSeriesRegistration(docType, seriesId, date.addYears(-1)).id == 0)
        return false;
    if (ShowGrlMessage("A série escolhida está registada na AT para emitir este tipo de documento no ano passado.\r\r"
                       "Deseja registar para este ano?",
                       GrlKind::Confirmation, gbYes | gbNo)
        != mrYes)
        return false;
    QString problem;
    try {
        problem = RegisterSeriesOnline(seriesId, {docType}, date.year(), QApplication::activeWindow()).value(docType);
    } catch (const EDatabaseError &error) {
        // Database errors end in the same text as refusals, so the caller has one kind of failure
        // to handle.
        problem = error.Text();
    }
    if (!problem.isEmpty())
        message = "Erro ao registar a série.\r\r" + problem;
    return problem.isEmpty();
}
