/*
 * Counts and adds up what a period's file would hold and lays it out as lines of text. SaftSummary
 * builds one TSummary under a snapshot, and its Lines joins the parts on the company, the period
 * and the documents. The queries share m_params, set once in the constructor, and are put together
 * from pieces of SQL text that name the header D and, where joined, its line L.
 */
#include "taxfiles/saft/saftsummary.h"

#include "certification/sending.h"
#include "certification/taxrules.h"
#include "documents/amounts.h"
#include "documents/print/printtexts.h"
#include "frame/company/company.h"
#include "frame/start/session.h"
#include "platform/text/mask.h"
#include "taxfiles/saft/saftanalyses.h"
#include "taxfiles/transport/pendingguides.h"

using namespace ClientType;

namespace {

class TSummary
{
public:
    explicit TSummary(const TPeriod &period)
        : m_period(period), m_params{{"EMPRESA", CurrentCompanyId()}, {"DE", period.from}, {"ATE", period.to}}
    {
    }

    QStringList Lines() const { return CompanyLines() + PeriodLines() + DocLines(); }

private:
    // "Empresa" is followed by 58 underscores; a text over 65 characters would not be cut.
    static QString Heading(const QString &text) { return text.leftJustified(65, '_'); }
    // Brings its own WHERE, so a join must stand before it and a further condition after it must
    // begin with AND.
    static QString InPeriod(const QString &types)
    {
        return " WHERE D.ID_EMPRESA = :EMPRESA AND D.DATA_EMISSAO BETWEEN :DE AND :ATE AND D.CODIGO_TIPO IN " + types;
    }

    QStringList CompanyLines() const
    {
        const TRow company = ReadRow("SELECT * FROM EMPRESA WHERE ID_EMPRESA = :EMPRESA", m_params).value();
        return {Heading("Empresa"),
                "Nome.........: " + company.Text("NOME"),
                "Morada.......: " + company.Text("MORADA"),
                "Localidade...: " + company.Text("LOCALIDADE"),
                "Cód.postal...: " + company.Text("COD_POSTAL"),
                "NIF..........: " + NormalizeNIF(company.Text("CONTRIBUINTE")),
                "Nº Registo...: " + company.Text("N_REGISTO"),
                "Conservatória: " + company.Text("CONSERVATORIA"),
                ""};
    }

    QStringList PeriodLines() const
    {
        const auto count = [this](const QString &rows) {
            return ReadValue("SELECT COUNT(*) FROM " + rows, m_params).toInt();
        };
        // Buyers without a card, told apart by number, name and delivery address. A header whose
        // CODIGO_CLIENTE is null is not counted, as null + 0 = 0 does not hold. With 200 cards and
        // 15 such buyers the text says 216, the final consumer being the one more.
        const int buyers =
            count("(SELECT DISTINCT CLIENTE_NIF, CLIENTE_NOME, MORADA_ENT, LOCAL_ENT, CPOSTAL_ENT FROM DOC_CAB_CLI D"
                  + InPeriod(SQLList({CashSale, SimplifiedInvoice, InvoiceReceipt}))
                  + " AND CODIGO_CLIENTE + 0 = 0 AND CLIENTE_NOME > '' AND CLIENTE_NIF > '')");
        const int clients = count("CLIENTES WHERE ID_EMPRESA = :EMPRESA");
        const int articles = count("ARTIGOS WHERE ID_EMPRESA = :EMPRESA AND TIPO_COMPOSTO < 3");
        return {
            Heading("Exercício"),
            "Ano..........: " + QString::number(m_period.from.year()),
            "Período......: " + DateText(m_period.from) + " a " + DateText(m_period.to),
            QString("Nº clientes..: %1 (%2 com ficha, %3 sem ficha e o consumidor final)")
                .arg(clients + buyers + 1)
                .arg(clients)
                .arg(buyers),
            QString("Nº artigos...: %1 (%2 com ficha e um para as linhas sem artigo)").arg(articles + 1).arg(articles),
            ""};
    }

    // "12 (1 anulados)"
    QString Counted(const QString &rows, const char *cancelled) const
    {
        // COUNT passes over nulls, so the second one counts the cancelled rows only, while the
        // first counts them with the others. The state is filled in before rows is added, so no
        // percent sign in rows can be taken for a place marker.
        const auto row =
            ReadRow(QString("SELECT COUNT(*), COUNT(IIF(D.CODIGO_ESTADO = %1, 1, NULL)) FROM DOC_CAB_CLI D")
                            .arg(DocState::Cancelled)
                        + rows,
                    m_params);
        return QString("%1 (%2 %3)").arg(row->At(0).toInt()).arg(row->At(1).toInt()).arg(cancelled);
    }

    // Lines of mere text are counted with the others, but stand in no file.
    QString CountedLines(const QString &rows) const
    {
        // Counts a column of L rather than rows, because the LEFT JOIN gives a document without
        // lines a row of nulls, which is no line of text.
        const int texts =
            ReadValue("SELECT COUNT(L.CODIGO_DUMP) FROM DOC_CAB_CLI D" + rows + " AND NOT " + SellsSomething(),
                      m_params)
                .toInt();
        return Counted(rows, "anuladas")
               + (texts == 0 ? QString() : QString("; %1 de texto, fora do ficheiro").arg(texts));
    }

    QStringList DocLines() const
    {
        const QString withLines = " LEFT JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO";
        const QString invoices = InPeriod(SalesTypes());
        const QString guides = InPeriod(SQLList(ClientType::Guides));
        // V is a line's value with the sign of its document; positive ones add to credit, negative
        // ones, turned positive, to debit. Lines of 100, 50 and -30 give 150 and 30. Cancelled
        // documents are left out here, though the counts include them. A period without lines
        // gives nulls, which convert to 0.
        const auto totals =
            ReadRow("SELECT SUM(MAXVALUE(V, 0)), SUM(MAXVALUE(-V, 0)) FROM (SELECT ROUND(" + CreditSign() + " * "
                        + LineValue() + ", 6) AS V FROM DOC_CAB_CLI D" + withLines + invoices
                        + QString(" AND D.CODIGO_ESTADO <> %1)").arg(DocState::Cancelled),
                    m_params);
        return {"Faturação:",
                "• Nº documentos: " + Counted(invoices, "anulados"),
                "• Nº linh. doc.: " + CountedLines(withLines + invoices),
                "• Tot. incid. crédito: " + FormatMask(Company().mask1, totals->At(0).toDouble()),
                "• Tot. incid. débito.: " + FormatMask(Company().mask1, totals->At(1).toDouble()),
                "",
                "• Nº recibos...: " + Counted(InPeriod(SQLList(ClientType::Receipts)), "anulados"),
                "",
                "Transporte:",
                "• Nº documentos: " + Counted(guides, "anulados"),
                "• Nº linh. doc.: " + CountedLines(withLines + guides),
                "• Doc. em Portugal: " + Counted(guides + " AND " + AtHomeCondition(), "anulados")};
    }

    TPeriod m_period;
    TParams m_params;
};

}  // namespace

QString SaftSummary(const TPeriod &period)
{
    // Must be a named object: a temporary would end with this statement, before the queries of
    // Lines run.
    const TSnapshot snapshot;
    return ListText(TSummary(period).Lines());
}
