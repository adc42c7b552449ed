/*
 * Tells of one serial-numbered unit how it last came in, how it last went out and how long its
 * warranty runs, as texts ready for display. ReadSerialHistory binds the article and the number
 * once and hands the same parameters to the queries on NUM_SERIE. Where several rows match, the
 * highest NS_ID wins. One text may be "..." while the others are filled.
 */
#include "sales/dialogs/serialhistory.h"

#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/data/rows.h"
#include "frame/values/period.h"

#include <QRegularExpression>

QString CleanSerialNumber(const QString &typed)
{
    // The set is negated: what it lists stays and the rest goes, blanks and accented letters
    // included, so "ab 12#3" becomes "AB123".
    static const QRegularExpression refused(R"([^!$%*+\-./0-9A-Za-z_])");
    return QString(typed).remove(refused).toUpper();
}

static QString DocText(const TRow &doc)
{
    return doc.Text("DESCRICAO") + " " + FormatDocNumber(doc.Large("NUMERO"));
}

static QString PassageText(const QString &party, const QString &docs, const QString &parties, const QString &key,
                           int code)
{
    // Names of tables and columns cannot be SQL parameters, so they are joined into the text;
    // LastPassage passes literals. The outer joins keep a document whose type or party is not
    // found.
    const auto doc =
        ReadRow("SELECT T.DESCRICAO, H.NUMERO, H.DATA_EMISSAO, P.NUMERO AS ENTIDADE FROM " + docs + " H"
                    + " LEFT JOIN TIPOS_DOCUMENTO T ON T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = H.CODIGO_TIPO"
                    + " LEFT JOIN " + parties + " P ON P." + key + " = H." + key + " WHERE H.CODIGO_DOCUMENTO = :DOC",
                {{"DOC", code}});
    if (!doc)
        return "...";
    return party + " Nº " + doc->Text("ENTIDADE") + "\n" + DocText(*doc) + "\nData Emis. "
           + DateText(doc->Date("DATA_EMISSAO"));
}

// The columns begin with NS_DOC_ENT or NS_DOC_SAI.
static QString LastPassage(const QString &columns, const TParams &unit)
{
    const auto last = ReadRow("SELECT FIRST 1 " + columns + "_CLI AS CLIENTE, " + columns + "_FOR AS FORNECEDOR"
                                  + " FROM NUM_SERIE WHERE NS_ID_ARTIGO = :ARTIGO AND NS_NUM_SERIE = :NUMERO AND ("
                                  + columns + "_CLI > 0 OR " + columns + "_FOR > 0) ORDER BY NS_ID DESC",
                              unit);
    if (!last)
        return "...";
    // The query lets through rows with one of the two above 0, so what is not a client's document
    // is a supplier's. With both, the client's counts.
    if (last->Int("CLIENTE") > 0)
        return PassageText("Cliente", "DOC_CAB_CLI", "CLIENTES", "CODIGO_CLIENTE", last->Int("CLIENTE"));
    return PassageText("Fornecedor", "DOC_CAB_FORN", "FORNECEDORES", "CODIGO_FORNECEDOR", last->Int("FORNECEDOR"));
}

static QString Warranty(int article, const TParams &unit)
{
    using namespace ClientType;
    const int months = ReadValue("SELECT MESES_GARANTIA FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO AND TEM_GARANTIA = 'S'",
                                 {{"ARTIGO", article}})
                           .toInt();
    if (months <= 0)
        return "\nSem Garantia";
    // Apart from the last exit: a unit that left again later on another kind of document keeps the
    // warranty of its latest sale.
    const auto sale = ReadRow(
        "SELECT FIRST 1 T.DESCRICAO, H.NUMERO, H.DATA_EMISSAO FROM NUM_SERIE"
        " JOIN DOC_CAB_CLI H ON H.CODIGO_DOCUMENTO = NS_DOC_SAI_CLI"
        " LEFT JOIN TIPOS_DOCUMENTO T ON T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = H.CODIGO_TIPO"
        " WHERE NS_ID_ARTIGO = :ARTIGO AND NS_NUM_SERIE = :NUMERO AND H.CODIGO_TIPO IN "
            + SQLList({Invoice, CashSale, SalesTicket, SimplifiedInvoice}) + " ORDER BY NS_ID DESC",
        unit);
    if (!sale)
        return "...";
    const QDate start = sale->Date("DATA_EMISSAO");
    // The end lies one day before the anniversary: 12 months from 15 March 2024 end on 14 March
    // 2025.
    return "Inicio " + DateText(start) + "\n" + DocText(*sale) + "\n\nFim "
           + DateText(start.addMonths(months).addDays(-1)) + " (" + QString::number(months) + " meses)";
}

TSerialHistory ReadSerialHistory(int article, const QString &number)
{
    if (number.isEmpty())
        return {};
    const TParams unit{{"ARTIGO", article}, {"NUMERO", number}};
    return {LastPassage("NS_DOC_ENT", unit), LastPassage("NS_DOC_SAI", unit), Warranty(article, unit)};
}
