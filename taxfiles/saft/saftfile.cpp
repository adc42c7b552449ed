/*
 * Names the file and writes it in two passes. The first puts the documents of each section in a
 * temporary file, which gathers totals and master data on the way. The second writes the header
 * and master files and copies each section in behind its totals. WriteSaftFile keeps the steps in
 * order, turns a cancel into false and commits only a finished file.
 */
#include "taxfiles/saft/saftfile.h"

#include "certification/taxrules.h"
#include "frame/company/company.h"
#include "platform/files/outputfile.h"
#include "taxfiles/saft/saftdocs.h"
#include "taxfiles/saft/saftmasters.h"
#include "taxfiles/transport/pendingguides.h"
#include "taxfiles/xmllines.h"

#include <QTemporaryFile>

#include <list>

QString SaftFileName(const TSaftExport &what)
{
    // A month such as March 2024 starts with "DadosFat_2024-03". Transport files are named by the
    // second they were started, so later ones get names of their own.
    const QString kind = what.mode == TSaftMode::Full      ? "SAF-T-PT_" + what.period.from.toString("yyyy")
                         : what.mode == TSaftMode::Monthly ? "DadosFat_" + what.period.from.toString("yyyy-MM")
                                                           : "DadosTransp_" + what.started.toString("yyyyMMdd_HHmmss");
    return kind + "_NIF" + NormalizeNIF(Company().taxNumber) + "_Ver_" + SaftVersion + ".xml";
}

namespace {

// The file names its totals and master data before its documents, so these wait on the disk.
class TSpooledSection
{
public:
    TSpooledSection(const QString &fileName, TSaftMasters &masters, const TSaftExport &what, TSaftSection section)
        : codes(SaftDocCodes(what, section))
        , m_section(section)
        , m_spool(fileName + ".XXXXXX")
        , m_docs(m_xml, masters, what.mode, section)
    {
        if (!m_spool.open())
            throw EOutputError(SaveFailure(fileName, errno));
    }

    void Add(int code) { m_docs.Write(code); }

    void CopyTo(TXmlLines &xml)
    {
        // Indexed by the section, so the names must keep the order of TSaftSection.
        static constexpr const char *Elements[] = {"SalesInvoices", "MovementOfGoods", "WorkingDocuments", "Payments"};
        if (codes.empty())
            return;
        // Two buffers to empty, first the writer's and then the file's. Otherwise the end of the
        // last documents could be missing from the copy.
        m_xml.Flush();
        if (!m_spool.flush())
            throw EOutputError(SaveFailure(m_spool.fileName(), errno));
        xml.Element(Elements[int(m_section)], [&] {
            m_docs.WriteControlTotals(xml);
            xml.Append(m_spool);
        });
    }

    const std::vector<int> codes;

private:
    static constexpr int DocumentDepth = 3;

    TSaftSection m_section;
    QTemporaryFile m_spool;
    // Members are built in the order they are declared: the writer needs the spool before it, and
    // m_docs needs the writer.
    TXmlLines m_xml{m_spool, TXmlLines::Windows1252, DocumentDepth};
    TSaftDocs m_docs;
};

// Not a std::exception, so that a cancel is not taken for an error on its way to WriteSaftFile.
struct TStopped
{
};

// Raises TStopped when the user wants no more.
void Report(const TSaftProgress &progress, size_t total, size_t section)
{
    if (progress && !progress(int(total), int(section)))
        throw TStopped();
}

// In percent; the rest is for the master files and the copying.
constexpr size_t DocsShare = 95;

void SpoolDocs(std::list<TSpooledSection> &sections, const TSaftProgress &progress)
{
    size_t all = 0;
    for (const TSpooledSection &section : sections)
        all += section.codes.size();
    size_t done = 0;
    for (TSpooledSection &section : sections) {
        for (size_t i = 0; i < section.codes.size(); ++i) {
            section.Add(section.codes[i]);
            // With 50 of 200 documents done, the total shows 50 * 95 / 200 = 23. No division by
            // zero can occur, as the loop runs only where there are codes.
            Report(progress, ++done * DocsShare / all, (i + 1) * 100 / section.codes.size());
        }
    }
}

void WriteAuditFile(QIODevice &file, const TSaftMasters &masters, std::list<TSpooledSection> &sections,
                    const TSaftProgress &progress)
{
    const QString space = QString("urn:OECD:StandardAuditFile-Tax:PT_") + SaftVersion;
    TXmlLines xml(file, TXmlLines::Windows1252, 1);
    // The encoding named here must be that of both writers, since the spooled bytes are appended
    // to this file.
    xml.Line("<?xml version=\"1.0\" encoding=\"Windows-1252\"?>");
    xml.Line(QString("<AuditFile xmlns:xsi=\"http://www.w3.org/2001/XMLSchema-instance\""
                     " xsi:schemaLocation=\"%1 .\\SAFTPT%2.xsd\" xmlns=\"%1\">")
                 .arg(space, SaftVersion));
    masters.WriteHeader(xml);
    masters.WriteMasterFiles(xml, [&](size_t done, size_t all) { Report(progress, DocsShare, done * 100 / all); });
    xml.Element("SourceDocuments", [&] {
        for (TSpooledSection &section : sections)
            section.CopyTo(xml);
    });
    xml.Line("</AuditFile>");
    xml.Flush();
}

}  // namespace

bool WriteSaftFile(const TSaftExport &what, const QString &fileName, const TSaftProgress &progress)
{
    TOutputFile file(fileName);
    // Comes before the snapshot, so that the sections can read what it restores.
    RestoreMissingClients(what);
    std::vector<int> guides;
    try {
        const TSnapshot snapshot;
        TSaftMasters masters(what);
        // A list builds each section in place and never moves it, which the references between its
        // members depend on.
        std::list<TSpooledSection> sections;
        for (const TSaftSection section : SaftSections) {
            sections.emplace_back(fileName, masters, what, section);
            if (section == TSaftSection::MovementOfGoods)
                guides = sections.back().codes;
        }
        SpoolDocs(sections, progress);
        WriteAuditFile(file, masters, sections, progress);
        Report(progress, 100, 100);
    } catch (const TStopped &) {
        return false;
    }
    // A cancel has returned before this line. The guides are logged only after the commit, so none
    // is noted for a file that was not finished.
    file.Commit();
    if (what.mode == TSaftMode::Transport && !guides.empty())
        LogTransportFile(guides, what.started);
    return true;
}
