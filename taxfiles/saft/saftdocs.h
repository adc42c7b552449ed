#pragma once

#include "documents/clientdoc.h"
#include "taxfiles/saft/saftselection.h"

class TSaftMasters;
class TXmlLines;
struct TReceipt;

// Writes the documents of one section, and adds up what stands at its head.
class TSaftDocs
{
public:
    TSaftDocs(TXmlLines &xml, TSaftMasters &masters, TSaftMode mode, TSaftSection section)
        : m_xml(xml), m_masters(masters), m_section(section), m_priced(mode != TSaftMode::Transport)
    {
    }

    void Write(int docCode);
    // Of the documents written so far.
    void WriteControlTotals(TXmlLines &xml) const;

private:
    void WriteInvoice(const TClientDoc &doc);
    void WriteStockMovement(const TClientDoc &doc);
    void WriteWorkDocument(const TClientDoc &doc);
    void WritePayment(const TReceipt &receipt);

    void WriteIdentity(const char *element, const TClientDoc &doc);
    void WriteStatus(const TClientDoc &doc, const char *status, const char *date, const char *source);
    void WriteSignature(const TClientDoc &doc);
    void WriteShipping(const TClientDoc &doc);
    void WriteLines(const TClientDoc &doc);
    void WriteLine(const TClientDoc &doc, const TDocLine &line, int number);
    // An amount below zero goes to the other side.
    void WriteSide(const TClientDoc &doc, long double amount, bool debit, int decimals);
    void WriteTax(const TLineVAT &vat);
    void WriteTotals(const TClientDoc &doc);
    void WritePaymentMode(const char *element, const TClientDoc &doc, long double amount);
    void WriteWithholding(long double amount);
    bool IsGuide() const { return m_section == TSaftSection::MovementOfGoods; }

    TXmlLines &m_xml;
    TSaftMasters &m_masters;
    TSaftSection m_section;
    bool m_priced;

    int m_docs = 0;
    int m_lines = 0;
    // In millionths, so that no sum of half a million lines drifts.
    qint64 m_debit = 0;
    qint64 m_credit = 0;
    qint64 m_quantity = 0;
};
