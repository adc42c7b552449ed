/*
 * Keeps requests and their answers in the table APP_SUPPORT, one row for each SUP_REQUEST_ID, and
 * lists the operations a request can have. Reading goes straight to the table, while every write
 * passes through WriteInTurn. Requests that are not yet answered are updated by StorePendingState
 * and StoreIncompleteReply, whose conditions leave an answered row as it is.
 */
#include "support/requests/supportstore.h"

#include "frame/data/rows.h"
#include "platform/text/text1252.h"

std::span<const TSupportOperation> SupportOperations()
{
    // Static because the span only points to the array, which has to outlive the call.
    // OperationText also compares iterators from two calls, which works only on one and the same
    // array.
    static constexpr TSupportOperation operations[] = {
        {1, "Assistência"},       {SupportOperation::PaymentProof, "Comprovativo de pagamento"},
        {3, "Informação", false}, {4, "Pedido de apoio"},
        {5, "Sugestão"},          {SupportOperation::ValidateTemplates, "Validar modelos de documentos"}};
    return operations;
}

QString OperationText(int code)
{
    const auto found = std::ranges::find(SupportOperations(), code, &TSupportOperation::code);
    return found == SupportOperations().end() ? QString() : found->text;
}

std::optional<TSupportRequest> LoadSupportRequest(int number)
{
    const auto row = ReadRow("SELECT * FROM APP_SUPPORT WHERE SUP_REQUEST_ID = :PEDIDO", {{"PEDIDO", number}});
    if (!row)
        return {};
    return TSupportRequest{.number = number,
                           .operation = row->Int("SUP_OPER_TYPE"),
                           .registered = row->Moment("SUP_REGIST_DATE"),
                           .subject = row->Text("SUP_SUBJECT"),
                           .annexes = row->Text("SUP_ANNEXES"),
                           .description = row->Bytes("SUP_DESCR"),
                           .reply = {.state = row->Int("SUP_REPLY_STATE"),
                                     .date = row->Moment("SUP_REPLY_DATE"),
                                     .annexes = row->Text("SUP_REPLY_ANNEXES"),
                                     .message = row->Bytes("SUP_REPLY_MSG")}};
}

// Shared by the routines that store a whole request and a whole reply, so both write the same four
// columns.
static TParams ReplyColumns(const TSupportReply &reply)
{
    return {{"SUP_REPLY_STATE", reply.state},
            {"SUP_REPLY_DATE", reply.date},
            {"SUP_REPLY_ANNEXES", StorableText(reply.annexes)},
            {"SUP_REPLY_MSG", reply.message}};
}

// Workstations that synchronise at once write the same requests, and none sees a row that another has not committed.
// They take turns at the database's one row of ZOR.
static void WriteInTurn(const std::function<void()> &write)
{
    TTransaction transaction;
    // Has to come before write: a workstation that waits here starts its own statements only after
    // the other's transaction has ended.
    LockRow("ZOR", "ID", 1);
    write();
    transaction.Commit();
}

static void WriteInTurn(const QString &sql, const TParams &params)
{
    WriteInTurn([&] { ExecSQL(sql, params); });
}

void StoreSupportRequest(const TSupportRequest &request)
{
    TParams columns{{"SUP_REQUEST_ID", request.number},
                    {"SUP_OPER_TYPE", request.operation},
                    {"SUP_REGIST_DATE", request.registered},
                    {"SUP_SUBJECT", request.subject.left(TSupportRequest::SubjectLength)},
                    {"SUP_ANNEXES", StorableText(request.annexes)},
                    {"SUP_DESCR", request.description}};
    // The reply belongs to the row, so storing a request that exists already also overwrites its
    // reply columns with those of the request passed in.
    columns.Add(ReplyColumns(request.reply));
    // Columns and parameters share their names: the keys A and B give "(A, B) VALUES (:A, :B)".
    // MATCHING updates the row that has this number, or inserts one.
    WriteInTurn("UPDATE OR INSERT INTO APP_SUPPORT (" + columns.keys().join(", ")
                    + ") VALUES (:" + columns.keys().join(", :") + ") MATCHING (SUP_REQUEST_ID)",
                columns);
}

void StoreSupportReply(int number, const TSupportReply &reply)
{
    // Unlike the two routines below, this has no condition on the state, so it replaces an answer
    // that is already stored.
    WriteInTurn([&] { UpdateRow("APP_SUPPORT", {{"SUP_REQUEST_ID", number}}, ReplyColumns(reply)); });
}

void StorePendingState(int number, bool inProgress)
{
    // A row already in the wanted state is left untouched, and an answered one never goes back to
    // waiting or in progress.
    WriteInTurn(
        "UPDATE APP_SUPPORT SET SUP_REPLY_STATE = :ESTADO"
        " WHERE SUP_REQUEST_ID = :PEDIDO AND SUP_REPLY_STATE NOT IN (:ESTADO, :RESPONDIDO)",
        {{"PEDIDO", number},
         {"ESTADO", inProgress ? ReplyState::InProgress : ReplyState::Waiting},
         {"RESPONDIDO", ReplyState::Answered}});
}

void StoreIncompleteReply(int number, const TSupportReply &reply)
{
    // Keeps what has come of the answer but not its state, so the request still counts as pending
    // in HasPendingRequest.
    WriteInTurn(
        "UPDATE APP_SUPPORT"
        " SET SUP_REPLY_DATE = :DIA, SUP_REPLY_ANNEXES = :ANEXOS, SUP_REPLY_MSG = :TEXTO"
        " WHERE SUP_REQUEST_ID = :PEDIDO AND SUP_REPLY_STATE <> :RESPONDIDO",
        {{"PEDIDO", number},
         {"DIA", reply.date},
         {"ANEXOS", StorableText(reply.annexes)},
         {"TEXTO", reply.message},
         {"RESPONDIDO", ReplyState::Answered}});
}

bool HasPendingRequest(int operation)
{
    // Pending is every state other than Answered, in progress as well as waiting.
    return RowExists("SELECT 1 FROM APP_SUPPORT WHERE SUP_OPER_TYPE = :OPERACAO AND SUP_REPLY_STATE <> :RESPONDIDO",
                     {{"OPERACAO", operation}, {"RESPONDIDO", ReplyState::Answered}});
}

QMap<int, int> SupportRequestStates()
{
    // The keys are request numbers, in ascending order, and one query fetches them all.
    QMap<int, int> states;
    ForEachRow("SELECT SUP_REQUEST_ID, SUP_REPLY_STATE FROM APP_SUPPORT", {},
               [&states](const TRow &row) { states[row.Int("SUP_REQUEST_ID")] = row.Int("SUP_REPLY_STATE"); });
    return states;
}
