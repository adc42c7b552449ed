#include "mainwindow/doclist.h"

static TDocSelect Conditions(const TDocListFilter &filter)
{
    const bool client = filter.kind->KeptWithClients();
    TDocSelect where{"D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO = :TIPO",
                     {{"EMPRESA", filter.company}, {"TIPO", filter.kind->docType}}};
    const auto add = [&where](const QString &condition, const QString &param, const QVariant &value) {
        where.sql += " AND " + condition;
        where.params[param] = value;
    };
    if (filter.from.isValid())
        add("D.DATA_EMISSAO >= :DE", "DE", filter.from);
    if (filter.to.isValid())
        add("D.DATA_EMISSAO <= :ATE", "ATE", filter.to);
    if (filter.state)
        add("D.CODIGO_ESTADO = :ESTADO", "ESTADO", filter.state);
    if (!filter.text.isEmpty()) {
        // A number is typed as it is shown, "2401/000123", or by its end.
        const QString digits = QString(filter.text).remove('/');
        bool isNumber = false;
        const qint64 number = digits.toLongLong(&isNumber);
        QString match = client
                            ? "D.CLIENTE_NOME CONTAINING :TEXTO OR D.CLIENTE_NIF STARTING WITH :TEXTO"
                              " OR D.VOSSAREF CONTAINING :TEXTO"
                            : "D.NOSSA_REFERENCIA CONTAINING :TEXTO OR D.CODIGO_FORNECEDOR IN (SELECT CODIGO_FORNECEDOR"
                              " FROM FORNECEDORES WHERE NOME CONTAINING :TEXTO OR CONTRIBUINTE STARTING WITH :TEXTO)";
        if (isNumber) {
            match += " OR D.NUMERO = :NUMERO OR MOD(D.NUMERO, 1000000) = :NUMERO";
            where.params["NUMERO"] = number;
        }
        add("(" + match + ")", "TEXTO", filter.text);
    }
    if (!filter.condition.IsEmpty()) {
        where.sql += " AND (" + filter.condition.sql + ")";
        where.params.insert(filter.condition.params);
    }
    return where;
}

// Suppliers' documents hold the supplier's code alone.
static QString SupplierColumn(const QString &column)
{
    return "(SELECT " + column + " FROM FORNECEDORES F WHERE F.CODIGO_FORNECEDOR = D.CODIGO_FORNECEDOR)";
}

QList<TConditionField> DocConditionFields(const TDocKind &kind)
{
    const bool client = kind.KeptWithClients();
    return {
        {.name = "DATA_EMISSAO", .caption = "Data", .type = TFieldType::Date, .origin = "D.DATA_EMISSAO"},
        {.name = "DATA_VENCIMENTO", .caption = "Vencimento", .type = TFieldType::Date, .origin = "D.DATA_VENCIMENTO"},
        {.name = "NUMERO", .caption = "Número", .type = TFieldType::Float, .origin = "D.NUMERO"},
        {.name = "NOME", .caption = kind.PartyCaption(), .origin = client ? "D.CLIENTE_NOME" : SupplierColumn("NOME")},
        {.name = "DOC_NIF", .caption = "NIF", .origin = client ? "D.CLIENTE_NIF" : SupplierColumn("CONTRIBUINTE")},
        {.name = "DOC_REF", .caption = "Referência", .origin = client ? "D.VOSSAREF" : "D.NOSSA_REFERENCIA"},
        {.name = "VALOR_TOTAL1", .caption = "Total", .type = TFieldType::Float, .origin = "D.VALOR_TOTAL1"},
    };
}

TDocSelect DocListStatement(const TDocListFilter &filter)
{
    TDocSelect list = Conditions(filter);
    const bool client = filter.kind->KeptWithClients();
    // The engine walks its index from the newest document when it is asked for the first rows and nothing is joined.
    // Otherwise it sorts all of them before it answers one.
    const QString party = client ? "D.CLIENTE_NOME AS NOME, D.CLIENTE_NIF AS DOC_NIF, D.VOSSAREF AS DOC_REF"
                                 : SupplierColumn("NOME") + " AS NOME, " + SupplierColumn("CONTRIBUINTE")
                                       + " AS DOC_NIF, D.NOSSA_REFERENCIA AS DOC_REF";
    const QString links =
        client ? "D.CODIGO_CLIENTE, D.DCC_IMPORTED AS IMPORTED FROM DOC_CAB_CLI D"
               : "D.CODIGO_FORNECEDOR AS CODIGO_CLIENTE,"
                 " IIF(EXISTS(SELECT 1 FROM DOC_DUMP_FORN L WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
                 " AND L.CODIGO_DOC_ASSOC <> 0), 'S', 'N') AS IMPORTED FROM DOC_CAB_FORN D";
    list.sql = "SELECT FIRST 2147483647 D.DATA_EMISSAO, D.NUMERO, " + party + ", D.DATA_VENCIMENTO, D.VALOR_TOTAL1,"
               " (SELECT DESCRICAO FROM ESTADOS E WHERE E.CODIGO_ESTADO = D.CODIGO_ESTADO) AS DESCRICAO,"
               " (SELECT SIT_DESCR FROM SITUACOES WHERE SIT_ID = " + QString(client ? "D.DCC_SIT_ID" : "D.DCF_SIT_ID")
        + ") AS SIT_DESCR, D.CODIGO_DOCUMENTO, D.CODIGO_ESTADO, " + links + " WHERE " + list.sql
        + " ORDER BY D.DATA_EMISSAO DESC, D.NUMERO DESC";
    return list;
}

TDocSelect DocTotalsStatement(const TDocListFilter &filter)
{
    TDocSelect totals = Conditions(filter);
    totals.sql = "SELECT COUNT(*), SUM(IIF(D.CODIGO_ESTADO = 6, 0, D.VALOR_TOTAL1)) FROM "
                 + QString(filter.kind->KeptWithClients() ? "DOC_CAB_CLI" : "DOC_CAB_FORN") + " D WHERE " + totals.sql;
    return totals;
}

TDocSelect OldestDocStatement(const TDocListFilter &filter)
{
    TDocSelect oldest = Conditions(filter);
    oldest.sql = "SELECT FIRST 1 D.DATA_EMISSAO FROM "
                 + QString(filter.kind->KeptWithClients() ? "DOC_CAB_CLI" : "DOC_CAB_FORN")
                 + " D WHERE D.DATA_EMISSAO IS NOT NULL AND " + oldest.sql + " ORDER BY D.DATA_EMISSAO";
    return oldest;
}
