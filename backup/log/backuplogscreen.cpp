/*
 * Shows the backup log as a list and compares what two of its records say of the signed documents.
 * ShowBackupLog opens the list, whose two buttons show the documents of the chosen record or
 * compare it with the one before. The comparison hands conditions around rather than rows:
 * DocsAfter builds the text of a WHERE clause over LOG_HST_DET, HasAny asks whether it finds
 * something, and ShowDocs puts the same text into the query of a view-only list. The log object
 * stays with the caller and has to outlive the windows that read from it.
 */
#include "backup/log/backuplogscreen.h"

#include "backup/log/backuplog.h"
#include "frame/company/numbering.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"

// Told after a restore that lost documents, just before the list of them opens. Each \r\r starts a
// new paragraph of the message.
static constexpr const char *LostDocs =
    "A cópia restaurada não contém os documentos que vão ser indicados de seguida.\r\r"
    "Os documentos perdidos devem, de acordo com a lei, ser recuperados como \"Cópia do original\" indicando no campo "
    "respectivo o nº do documento a que se refere: numa série do tipo \"Cópia\" ou \"Cópia Manual\" (no regime de IVA de "
    "caixa, \"Cópia RIC\" ou \"Cópia Man.RIC\"), com a opção \"Movimentos\\Recuperação de documentos\" ligada.\r\r"
    "Também devem ser inativadas as séries em uso, durante o ano a que se referem os documentos perdidos, podendo estas "
    "ser reativadas posteriormente.\r\r"
    "Esta lista pode ser consultada em \"Diversos\\Log das cópias de segurança\", utilizando a opção \"Comparar\".";

// Which of a record's documents came after the last one of another. Damage may have changed the key of one that both
// have.
static QString DocsAfter(TBackupLog &log, int record, int other)
{
    // When NewestDoc gives 120 for the other record, only keys from 121 on are candidates. A
    // document with a lower key does not count as a difference.
    const QString later = QString("HSTD_HST_ID = %1 AND HSTD_DOC_ID > %2").arg(record).arg(log.NewestDoc(other));
    // Rows of this record for which the other one has a row with the same type, number, date,
    // company, client and total, under whatever key. They are no difference. A NULL in one of
    // these columns equals nothing in SQL, so such a row stays in the result.
    QStringList inBoth;
    // Not by the other's index, which would be searched for each.
    log.Database().Rows("SELECT D.HSTD_ID FROM (SELECT * FROM LOG_HST_DET WHERE " + later
                            + ") D JOIN LOG_HST_DET O ON O.HSTD_DOC_TYPE = D.HSTD_DOC_TYPE"
                            + " AND O.HSTD_DOC_NUM = D.HSTD_DOC_NUM AND O.HSTD_DOC_DATE = D.HSTD_DOC_DATE"
                            + " AND O.HSTD_CMP_NAME = D.HSTD_CMP_NAME AND O.HSTD_CLI_NAME = D.HSTD_CLI_NAME"
                            + " AND O.HSTD_DOC_TOTAL = D.HSTD_DOC_TOTAL WHERE O.HSTD_HST_ID + 0 = :OTHER",
                        {{"OTHER", other}},
                        [&inBoth](const auto &, const QVariantList &row) { return inBoth << row[0].toString(), true; });
    // Firebird limits the values of an IN list, so at most 1000 matches are excluded and further
    // ones stay in the result. Without matches the shorter condition is returned, as an empty list
    // would not be valid SQL.
    constexpr qsizetype LongestList = 1000;
    return inBoth.isEmpty() ? later : later + " AND HSTD_ID NOT IN (" + inBoth.mid(0, LongestList).join(',') + ')';
}

static bool HasAny(TBackupLog &log, const QString &docs)
{
    // Only the existence of a row matters, so FIRST 1 lets the engine stop at the first match.
    return log.Database().Row("SELECT FIRST 1 1 FROM LOG_HST_DET WHERE " + docs).has_value();
}

// The caller decides on titles and order. Table, query and flags are set here and replace whatever
// cfg brought, but cfg is a copy, so the caller's own stays as it was.
static void ShowDocs(TBackupLog &log, const QString &docs, TEditCfg cfg, QWidget *owner)
{
    cfg.table = "LOG_HST_DET";
    cfg.sql =
        "SELECT HSTD_ID, HSTD_SRS_TIPO, HSTD_DOC_TYPE, HSTD_DOC_NUM, HSTD_DOC_DATE, HSTD_CLI_NAME, HSTD_DOC_TOTAL"
        " FROM LOG_HST_DET WHERE "
        + docs;
    cfg.flags = Cfg::ViewOnly | Cfg::KeepOpen;
    TGrlEdicao list(log.Database(), owner);
    list.SetEditCfg(cfg);
    list.SetEditFld({.fieldName = "HSTD_ID", .caption = "Ordem", .flags = Fld::Key, .width = 8});
    list.SetEditFld({.fieldName = "HSTD_DOC_TYPE", .caption = "Tipo", .width = 18});
    list.SetEditFld({.fieldName = "HSTD_DOC_NUM", .caption = "Número", .width = 12, .displayFormat = DocNumberMask});
    list.SetEditFld({.fieldName = "HSTD_DOC_DATE", .caption = "Data emissão", .width = 12});
    list.SetEditFld({.fieldName = "HSTD_SRS_TIPO", .caption = "Série", .width = 22});
    list.SetEditFld({.fieldName = "HSTD_CLI_NAME", .caption = "Cliente", .flags = Fld::Stretch, .width = 24});
    list.SetEditFld({.fieldName = "HSTD_DOC_TOTAL", .caption = "Total", .width = 12, .displayFormat = "#,##0.00"});
    list.ShowModal();
}

void CompareLogRecords(TBackupLog &log, int record, bool afterRestore, QWidget *owner)
{
    const int previous = log.RecordBefore(record);
    const QString previousText = QString::number(previous);
    // Seen from the earlier record: what it has and this one lacks. If record 7 ends at key 120
    // and record 8 at 115, the keys 116 to 120 of record 7 are lost, unless record 8 has the same
    // documents under other keys.
    const QString lost = DocsAfter(log, previous, record);
    const bool hasLost = HasAny(log, lost);
    // Leaves before any window is built, so a restore without losses stays silent even where
    // documents were added.
    if (afterRestore && !hasLost)
        return;
    const QString added = DocsAfter(log, record, previous);
    TWindowAsk ask(owner);
    TEditCfg cfg{.table = {}, .orderFields = {1}, .title = "Comparação da informação"};
    if (afterRestore)
        ask.Tell(LostDocs);
    else
        cfg.title += " do Registo Nº " + QString::number(record) + " com o Nº " + previousText;

    // The order of the cases matters. With both lost and added documents only the lost ones are
    // listed, and the last case is reached only when some were added and none lost.
    if (previous == 0) {
        ask.Tell("Não existe registo anterior para comparar.");
    } else if (!hasLost && !HasAny(log, added)) {
        ask.Tell("Comparação de informação concluída sem diferenças.", TAsk::Tone::Information);
    } else if (hasLost) {
        cfg.subTitle = (afterRestore ? "Documentos que não constam na cópia restaurada"
                                     : "Documentos que constam no Registo Nº " + previousText)
                       + ", a recuperar como \"Cópia do original\"";
        ShowDocs(log, lost, cfg, owner);
    } else {
        cfg.subTitle = "Documentos que não constam no Registo Nº " + previousText;
        ShowDocs(log, added, cfg, owner);
    }
}

static void ShowDetail(TBackupLog &log, TGrlEdicao &records)
{
    // Needs a current row. The button's handler sees to that through onRecord.
    const TListRows &row = *records.QueryEdicao;
    ShowDocs(
        log, "HSTD_HST_ID = " + row.Value("HST_ID").toString(),
        {.table = {},
         .orderFields = {-1},
         .title = "Detalhe do log das cópias de segurança (documentos assinados)",
         .subTitle = "Registo nº: " + row.Value("HST_ID").toString() + "  Tipo: " + row.Value("HST_TYPE").toString()
                     + "  Data: " + row.Value("HST_DATE").toDateTime().toString("dd-MM-yyyy HH:mm:ss")},
        &records);
}

void ShowBackupLog(QWidget *owner)
{
    TBackupLog log;
    if (const QString notice = TakeNewLogNotice(); !notice.isEmpty())
        TWindowAsk(owner).Tell(notice);
    TGrlEdicao list(log.Database(), owner);
    // MOTIVO is filled only for records of the Restored kind: the reason from the REST_HST row
    // with the highest REST_ID that has the same description and is dated no later than the
    // record. The text from Own has to bring its own separator, as WHERE stands right before it.
    list.SetEditCfg({.table = "LOG_HST",
                     .orderFields = {-1},
                     .sql = QString("SELECT LOG_HST.*, (SELECT FIRST 1 REST_REASON FROM REST_HST WHERE HST_TYPE_ID = %1"
                                    " AND REST_DESCR = HST_DESCR AND REST_DATE <= HST_DATE ORDER BY REST_ID DESC)"
                                    " AS MOTIVO FROM LOG_HST WHERE")
                                .arg(TBackupLog::Restored)
                            + log.Own("HST"),
                     .title = "Log das cópias de segurança",
                     .flags = Cfg::ViewOnly | Cfg::KeepOpen});
    list.SetEditFld({.fieldName = "HST_ID", .caption = "Registo", .flags = Fld::Key, .width = 5});
    list.SetEditFld({.fieldName = "HST_DATE", .caption = "Data", .width = 16, .displayFormat = "dd-MM-yyyy HH:mm"});
    list.SetEditFld({.fieldName = "HST_TYPE", .caption = "Tipo", .width = 15});
    list.SetEditFld({.fieldName = "HST_USR_NAME", .caption = "Utilizador", .width = 13});
    list.SetEditFld({.fieldName = "HST_USR_LOGIN", .caption = "Login", .width = 8});
    list.SetEditFld({.fieldName = "HST_TERM_NAME", .caption = "Terminal", .width = 12});
    list.SetEditFld({.fieldName = "HST_DESCR", .caption = "Localização", .flags = Fld::Stretch, .width = 20});
    list.SetEditFld({.fieldName = "MOTIVO", .caption = "Motivo", .flags = Fld::Stretch, .width = 14});
    // Wraps a command so that it runs only if the list has a row at the moment of the click. The
    // handler holds its own copy of the command but only a reference to list, so it must not be
    // called once this function has returned.
    const auto onRecord = [&list](const std::function<void()> &command) {
        return [&list, command] {
            if (!list.QueryEdicao->IsEmpty())
                command();
        };
    };
    list.SetAuxButton({.index = 1,
                       .caption = "&Detalhe",
                       .onClick = onRecord([&] { ShowDetail(log, list); }),
                       .glyph = ResGlyph("list"),
                       .needsRow = true});
    // With false for afterRestore the comparison gives an answer even when nothing differs or
    // there is no earlier record.
    list.SetAuxButton(
        {.index = 2,
         .caption = "Co&mparar",
         .onClick = onRecord([&] { CompareLogRecords(log, list.QueryEdicao->Value("HST_ID").toInt(), false, &list); }),
         .glyph = ResGlyph("balance"),
         .hint = "Comparar com o registo anterior",
         .needsRow = true});
    list.ShowModal();
}
