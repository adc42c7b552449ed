#include "taxfiles/xmlrecords.h"

#include <QIODevice>
#include <QXmlStreamReader>

namespace {

// No file of the tax authority comes near these.
constexpr int Deepest = 32;
constexpr qsizetype LongestText = 64 * 1024;
constexpr qsizetype MostTexts = 10'000;

class TRecordReader
{
public:
    TRecordReader(QIODevice &file, const QStringList &paths, const std::function<void(const TXmlRecord &)> &visit)
        : m_xml(&file), m_paths(paths), m_visit(visit)
    {
    }

    void Read(const std::function<void(int)> &progress)
    {
        for (qint64 token = 0; !m_xml.atEnd(); ++token) {
            if (const QIODevice &file = *m_xml.device(); progress && token % 4096 == 0)
                progress(int(file.pos() * 100 / std::max<qint64>(1, file.size())));
            switch (m_xml.readNext()) {
            case QXmlStreamReader::DTD:
                throw EXmlError("O ficheiro tem uma declaração de tipo de documento (DTD), que não é aceite.");
            case QXmlStreamReader::StartElement: Enter(); break;
            case QXmlStreamReader::Characters: AddText(); break;
            case QXmlStreamReader::EndElement: Leave(); break;
            default: break;
            }
        }
        if (m_xml.error() == QXmlStreamReader::PrematureEndOfDocumentError)
            throw EXmlError("O ficheiro está incompleto. Copiá-lo ou exportá-lo de novo.");
        if (m_xml.hasError())
            throw EXmlError(QString("O ficheiro não é XML válido, ou a sua codificação não é conhecida (linha %1).")
                                .arg(m_xml.lineNumber()));
    }

private:
    QString PathInRecord() const { return m_path.mid(m_recordLength + 1); }

    void Enter()
    {
        if (m_lengths.empty() && m_xml.name() != m_paths.first().section('/', 0, 0))
            throw EXmlError("O ficheiro não é do tipo esperado.");
        if (m_lengths.size() == Deepest || (m_record && m_record->texts.size() == MostTexts))
            throw EXmlError("O ficheiro tem uma estrutura inesperada.");
        m_lengths.push_back(m_path.size());
        if (!m_path.isEmpty())
            m_path += '/';
        m_path += m_xml.name();
        m_text.clear();
        if (!m_record && m_paths.contains(m_path)) {
            m_record = TXmlRecord{m_xml.name().toString()};
            m_recordLength = m_path.size();
        } else if (m_record && m_repeatDepth == 0 && m_record->texts.contains(PathInRecord())) {
            m_repeatDepth = m_lengths.size();
        }
    }

    void AddText()
    {
        if (m_record)
            m_text += m_xml.text().left(std::max<qsizetype>(0, LongestText - m_text.size()));
    }

    void Leave()
    {
        if (m_record && m_path.size() == m_recordLength)
            m_visit(*std::exchange(m_record, std::nullopt));
        else if (m_record && m_repeatDepth == 0)
            m_record->texts.insert(PathInRecord(), m_text);
        if (m_lengths.size() == m_repeatDepth)
            m_repeatDepth = 0;
        m_text.clear();
        m_path.truncate(m_lengths.back());
        m_lengths.pop_back();
    }

    QXmlStreamReader m_xml;
    const QStringList &m_paths;
    const std::function<void(const TXmlRecord &)> &m_visit;
    QString m_path;
    std::vector<qsizetype> m_lengths;  // of the path before each open element
    QString m_text;
    std::optional<TXmlRecord> m_record;
    qsizetype m_recordLength = 0;
    size_t m_repeatDepth = 0;  // of an open element that the record has had before: nothing in it counts
};

}  // namespace

void ReadXmlRecords(QIODevice &file, const QStringList &paths, const std::function<void(const TXmlRecord &)> &visit,
                    const std::function<void(int percent)> &progress)
{
    TRecordReader(file, paths, visit).Read(progress);
}
