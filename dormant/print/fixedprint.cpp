/*
 * Chooses a built-in layout from the model in FixedModel, the document's type and the request,
 * fills a report with it and prints it. PrintFixed is the way in: it hands back nothing for a
 * document with a hash or while the model is Off, and turns an EOutputError from below into a
 * message and a false. Models and types that match no special form end in Imprime or, for tickets,
 * in Imprime_Talao.
 */
#include "dormant/print/fixedprint.h"

#include "documents/print/printtexts.h"
#include "dormant/print/fixedlayouts.h"
#include "dormant/print/fixedticket.h"
#include "printing/preview/grlimpres.h"
#include "printing/settings/doctypeparams.h"

// The reference lets a caller set the model by assignment; it then holds for the whole process.
TFixedModel &FixedModel()
{
    static TFixedModel model = TFixedModel::Off;
    return model;
}

// The copies follow only an original that went to the printer.
static bool Imprime(const TFixedDoc &fixed, bool preview)
{
    const TClientDoc &doc = fixed.doc;
    TReport original;
    LayOutBuiltIn(original, fixed, 0, true);
    if (preview)
        GrlImpres->SetQuickRep(original, {.title = fixed.typeName + " nº " + DocIdText(doc),
                                          .mailTo = ConsentedEmail(doc.client, fixed.isOrder)});
    if (!(preview ? GrlImpres->Printed() : original.Print()))
        return false;
    // The number counts what follows the original: with copies at 2, copies 1 and 2 are laid out
    // here, three prints in all.
    for (int copy = 1, copies = DocTypeParams(doc.type).copies; copy <= copies; ++copy) {
        TReport report;
        LayOutBuiltIn(report, fixed, copy, true);
        report.Print();
    }
    return true;
}

static bool PrintDocSaiGTrans1(const TFixedDoc &fixed)
{
    for (int copy = 0, copies = DocTypeParams(fixed.doc.type).copies; copy <= copies; ++copy) {
        TReport report;
        LayOutCarrierGuide(report, fixed, copy, true);
        report.Print();
    }
    return true;
}

static bool Print(const TFixedDoc &fixed, const TDocPrintRequest &request)
{
    static const std::map<TFixedModel, void (*)(TReport &, const TFixedDoc &, bool)> invoices{
        {TFixedModel::Invoice1, LayOutInvoice1},
        {TFixedModel::Invoice2, LayOutInvoice2},
        {TFixedModel::Invoice3, LayOutInvoice3}};
    const bool guide = fixed.doc.type == ClientType::TransportGuide;
    const bool ticket = fixed.doc.type == ClientType::SalesTicket;
    if (guide && FixedModel() == TFixedModel::CarrierGuide)
        return PrintDocSaiGTrans1(fixed);
    // A guide under another model than CarrierGuide skips the invoice forms and goes on to Imprime
    // or the ticket.
    if (const auto layOut = invoices.find(FixedModel()); layOut != invoices.end() && !guide && !ticket) {
        TReport report;
        layOut->second(report, fixed, true);
        return report.Print();
    }
    // A request for a ticket counts for other types too, but only after the carrier and invoice
    // forms have had their turn.
    if (!ticket && !request.ticket)
        return Imprime(fixed, request.preview);
    Imprime_Talao(fixed);
    return true;
}

std::optional<bool> PrintFixed(const TClientDoc &doc, const TDocPrintRequest &request, TAsk &ask)
{
    if (FixedModel() == TFixedModel::Off || !doc.issue.hash.isEmpty())
        return {};
    try {
        return Print(TFixedDoc(doc), request);
    } catch (const EOutputError &error) {
        ask.Tell(error.Text(), TAsk::Tone::Error);
        return false;
    }
}
