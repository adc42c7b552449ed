/*
 * Decides whether a document's state may be set by hand, and switches it between open and closed.
 * RefuseStateChange answers with the reason against it, and ToggleDocState does the change without
 * asking again, so callers need an empty answer from the first before they call the second.
 */
#include "mainwindow/docstate.h"

#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/data/adminlog.h"
#include "frame/data/rows.h"
#include "purchases/purchaseimport.h"

using DocState::Closed;
using DocState::Open;

// Orders, guides and movements within the house, which nobody pays.
static bool IsClosedByHand(const TDocKind &kind)
{
    // Client and supplier kinds have type lists of their own, so the side is settled before
    // docType is compared.
    if (!kind.KeptWithClients()) {
        using namespace SupplierType;
        return IsOneOf(kind.docType, {DeliveryGuide, ReturnNote, InternalIn, InternalOut, ConsignmentGuide});
    }
    using namespace ClientType;
    return IsTransportDoc(TClientType(kind.docType))
           || IsOneOf(kind.docType, {Quote, ProForma, InternalOut, InternalIn, Order, SupplierOrder});
}

QString RefuseStateChange(const TDocKind &kind, const TDocPage::TDoc &doc)
{
    const QString refusal = "Estado do documento não pode ser alterado.";
    if (!IsClosedByHand(kind) || (doc.state != Open && doc.state != Closed))
        return refusal;
    if (kind.KeptWithClients())
        return {};
    // A purchase document that another one has taken in keeps its state, and the refusal names
    // that other document by type, number and date. The LEFT JOIN still finds it when its type has
    // no description.
    const auto collector = TDatabase::Main().Row(
        "SELECT FIRST 1 T.DESCRICAO, D.NUMERO, D.DATA_REGISTO FROM DOC_DUMP_FORN L"
        " JOIN DOC_CAB_FORN D ON D.CODIGO_DOCUMENTO = L.CODIGO_DOC_ASSOC"
        " LEFT JOIN TIPOS_DOCUMENTO T ON T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = D.CODIGO_TIPO WHERE L.CODIGO_DOCUMENTO = :DOC",
        {{"DOC", doc.code}});
    if (!collector)
        return {};
    return refusal + "\r\r" + collector->at(0).toString() + " " + FormatDocNumber(collector->at(1).toLongLong()) + ", "
           + collector->at(2).toDate().toString("dd-MM-yyyy");
}

int ToggleDocState(const TDocKind &kind, const TDocPage::TDoc &doc)
{
    // Whatever is not Open becomes Open, which is right only for the two states that
    // RefuseStateChange lets through.
    const int state = doc.state == Open ? Closed : Open;
    TTransaction transaction;
    // The state that the list showed is part of the condition. If the list says Open but the row
    // has been closed since, no row matches, the count is 0 and the exception leaves before the
    // Commit.
    const qint64 changed =
        ExecSQLCounted("UPDATE " + QString(kind.KeptWithClients() ? "DOC_CAB_CLI" : "DOC_CAB_FORN")
                           + " SET CODIGO_ESTADO = :NOVO WHERE CODIGO_DOCUMENTO = :DOC AND CODIGO_ESTADO = :ANTIGO",
                       {{"NOVO", state}, {"DOC", doc.code}, {"ANTIGO", doc.state}});
    if (changed != 1)
        throw EDatabaseError(EDatabaseError::RecordChanged, "O documento foi alterado por outro utilizador.");
    // Done before the Commit, so that the order is restated in the same transaction as its new
    // state.
    if (kind.KeptWithClients() && kind.docType == ClientType::SupplierOrder)
        RestateOrder(doc.code);
    transaction.Commit();
    // Logged after the Commit, so a change that failed leaves no entry.
    AdminLog(LogCategory::StateChange, 0,
             kind.caption + " " + FormatDocNumber(doc.number) + ": " + (state == Open ? "Em aberto" : "Fechado"));
    return state;
}
