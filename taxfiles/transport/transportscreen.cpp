#include "taxfiles/transport/transportscreen.h"

#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"
#include "frame/links.h"
#include "frame/menus/mainwindow.h"
#include "printing/preview/grlimpres.h"
#include "sales/form/salecommands.h"
#include "sales/print/saleprint.h"
#include "screens/list/listrows.h"
#include "taxfiles/saft/saftcommands.h"
#include "taxfiles/transport/pendingguides.h"
#include "taxfiles/transport/sendlog.h"
#include "taxfiles/transport/transportanswer.h"
#include "taxfiles/viewlist.h"

// The code, or why a sending has brought none.
static QString CodeOrReason()
{
    using enum TATOutcome;
    return QString(
               "TRIM(CASE WHEN D.DCC_ATDOCCODEID > '' THEN D.DCC_ATDOCCODEID WHEN %1 THEN '(aguarda AT)'"
               " WHEN D.EST_ENV_DIR IS NULL THEN '' WHEN %2 THEN '(ver na AT)' WHEN %3 THEN ''"
               " WHEN D.EST_ENV_DIR IS NOT NULL%4 THEN '(reenviar)' ELSE '(recusado)' END)")
        .arg(AwaitingFileCondition(), SendingEndedIn({RegisteredBefore, HeldOtherwise}),
             SendingEndedIn({Registered, OnlyNoted}), UnsentCondition(TGuideRoute::Direct));
}

static QString GuidesStatement()
{
    return QString(
               "SELECT T.DESCRICAO, D.NUMERO, %6 AS CODIGO_AT, D.DATA_EMISSAO, D.DATAHORA, D.CLIENTE_NIF, D.CLIENTE_NOME,"
               " D.DCC_ATDOCCODEID, D.CODIGO_DOCUMENTO, D.DCC_PSEUDON, TRIM(CASE WHEN L.LEV_TYPE_ID = %1 THEN 'Direto' WHEN L.LEV_TYPE_ID = %2"
               " THEN 'Export.' WHEN D.EST_ENV_DIR = 0 AND D.DCC_ATDOCCODEID > '' THEN 'Manual' END) AS TIPOENV"
               " FROM DOC_CAB_CLI D LEFT JOIN LOG_ENV L ON L.LEV_ID = D.LOG_ENV_DIR%3 WHERE D.CODIGO_ESTADO <> %4 AND %5")
        .arg(int(TSendLog::Transports))
        .arg(int(TSendLog::TransportFile))
        .arg(JoinDocType)
        .arg(DocState::Cancelled)
        .arg(ReportableGuidesCondition(), CodeOrReason());
}

static void PrintGuide(TGrlEdicao &list)
{
    const TListRows &row = *list.QueryEdicao;
    TWindowAsk ask(&list);
    const int guide = row.Value("CODIGO_DOCUMENTO").toInt();
    if (row.Value("DCC_PSEUDON") == "S")
        return ask.Tell("Documentos pseudonimizados não podem ser impressos.");
    if (guide != 0 && (!row.Value("DCC_ATDOCCODEID").toString().isEmpty() || ConfirmPrintWithoutCode(ask)))
        PrintSale(guide, ask);
}

static void AddCommands(TGrlEdicao *list)
{
    const auto changing = [list](const std::function<void(QWidget *)> &work) {
        return [list, work] {
            work(list);
            list->btRelerClick();
            if (TMainWindow::Current())
                TMainWindow::Current()->RefreshDocs();
        };
    };
    if (Links().sendTransportDocs)
        list->SetAuxButton({.index = 1,
                            .caption = "&Direto",
                            .onClick = changing(Links().sendTransportDocs),
                            .hint = "Envio direto de docum. de transporte (via internet)"});
    list->SetAuxButton({.index = 2,
                        .caption = "E&xportar",
                        .onClick = changing(ExportTransportDocumentsFile),
                        .hint = "Criar ficheiro de docum. de transporte, para envio (via e-fatura)"});
    list->SetAuxButton({.index = 3,
                        .caption = "Impor&tar",
                        .onClick = changing(ImportTransportAnswer),
                        .hint = "Importar ficheiro de resposta dos docum. de transporte (via e-fatura)"});
    const TListRows *rows = list->QueryEdicao;
    QAction *typeCode = list->SetEditMenu("Escrever o código dado pela AT", changing([rows](QWidget *owner) {
                                              TypeTransportCode(rows->Value("CODIGO_DOCUMENTO").toInt(), owner);
                                          }));
    const auto follow = [rows, typeCode] { typeCode->setEnabled(rows->Active() && !rows->IsEmpty()); };
    QObject::connect(rows, &TDataSet::CurrentChanged, typeCode, follow);
    follow();
    list->SetEditMenu("Log do envio direto de docum. de transporte",
                      [list] { ShowATSendLog(TSendLog::Transports, list); });
    list->SetEditMenu("Log de exportação e importação via e-fatura",
                      [list] { ShowATSendLog(TSendLog::TransportFile, list); });

    list->btNovo->setText("E&mitir");
    list->btNovo->setToolTip("Imprimir documento");
    LoadResGlyph(list->btNovo, "print");
    list->SetEditEvents({.onNew = [](TGrlEdicao &shown, const QString &) {
        PrintGuide(shown);
        return false;
    }});
}

void ShowTransportDocs(bool justIssued, QWidget *owner)
{
    const TLandscapeLists landscape;
    TGrlEdicao *list = NewViewList(
        {.table = "DOC_CAB_CLI",
         .orderFields = {-5, -6, 1, -2},
         .sql = GuidesStatement(),
         .title = "Códigos de documentos de transporte",
         .subTitle =
             justIssued
                 ? "Para obter o código da AT, envie o documento, exporte-o e importe a resposta, ou escreva o código em \"Operaç.\"."
                 : "",
         .flags = justIssued ? Cfg::ViewOnly : Cfg::AskFirst | Cfg::NoEdit | Cfg::NoDelete},
        {{"DESCRICAO", "Tipo Documento", 16, {}, DocTypeNames(SQLList(ClientType::Guides))},
         {"NUMERO", "Número", 10, DocNumberMask},
         {"CODIGO_AT", "Cód.Identif.", 12},
         {"TIPOENV",
          "Tipo env.",
          9,
          {},
          "SELECT TRIM('Direto') FROM RDB$DATABASE UNION SELECT TRIM('Export.') FROM RDB$DATABASE UNION SELECT TRIM('Manual') FROM RDB$DATABASE"},
         {"DATA_EMISSAO", "Dt.Emissão", 10},
         {"DATAHORA", "Dt.Inicio Transp.", 16, "dd-MM-yyyy HH:mm"},
         {"CLIENTE_NIF", "NIF", 15},
         {.name = "CLIENTE_NOME", .caption = "Cliente", .width = 10, .stretches = true},
         {"DCC_ATDOCCODEID"},
         {"CODIGO_DOCUMENTO"},
         {"DCC_PSEUDON"}},
        owner);
    list->SetEditFldCond("DATAHORA", ServerNow().date(), {});
    AddCommands(list);
    list->ShowModal();
}
