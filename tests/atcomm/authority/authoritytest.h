#pragma once

#include "atcomm/authority/atsender.h"
#include "atcomm/authority/sendingrun.h"
#include "receivables/cancel.h"
#include "tests/atcomm/authority/standin.h"
#include "tests/receivables/receivables.h"

#include <gmock/gmock.h>

// The small business, with access to a stand-in of the tax authority.
class AuthorityTest : public ReceivablesTest
{
protected:
    static inline const TPeriod March = MonthPeriod(2026, 3);

    static TSendingOutcome Send(TSendLog log, const TSendingProgress &progress = [](int, int) { return true; })
    {
        TATSender sender(log, ObterCredenciaisAT());
        return EnviarDocumentosAT(sender, log == TSendLog::Transports ? UnsentGuides() : UnsentDocs(March), March.from,
                                  progress);
    }
    static std::array<int, 3> Counts(const TSendingOutcome &outcome)
    {
        return {outcome.processed, outcome.registered, outcome.left};
    }

    std::vector<int> Invoices(int count)
    {
        std::vector<int> invoices;
        for (int i = 1; i <= count; ++i)
            invoices.push_back(Issue(ClientType::Invoice, garage, {{hammer, 1.0L * i}}));
        return invoices;
    }
    TSale DraftGuide(TClientType type = ClientType::TransportGuide)
    {
        TSale sale = Draft(type, bakery, {{hammer, 2.5}});
        sale.doc.loading = {"Rua da Sofia, 12", "Coimbra", "3000-389", 182};
        sale.doc.transportStart = ServerNow().addSecs(3600);
        return sale;
    }
    int Guide() { return Issue(DraftGuide()); }
    static void CancelDoc(int code)
    {
        EXPECT_EQ(Outcome(PostCancellation(code, TSentTransports::Cancelled, "Engano")), "ok");
    }
    // Behind the program's back.
    static void Change(int code, const TParams &columns)
    {
        UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", code}}, columns);
    }

    // "-" for a document that was never sent.
    static std::string States(const std::vector<int> &docs)
    {
        QStringList states;
        for (const int doc : docs)
            states << (Stored(doc).sendState ? QString::number(*Stored(doc).sendState) : "-");
        return states.join(' ').toStdString();
    }
    static TRow LastLog() { return ReadRow("SELECT FIRST 1 * FROM LOG_ENV ORDER BY LEV_ID DESC").value(); }
    static std::string Errors() { return LastLog().Text("LEV_LOG_ERR").toStdString(); }
    std::string Journal(TATStandIn::Column column) const { return at.Journal(column).join('|').toStdString(); }

    TATStandIn at;
};
