/*
 * Checks a tax document and its template before printing and words each refusal for the user; an
 * empty text means that the check passed. TMissingFields collects faults in two lists, fields that
 * must be shown and pairs of which one is enough, and Text joins them into one message.
 * RefuseTemplate takes such a message and adds the frame around it.
 */
#include "documents/print/printchecks.h"

#include "certification/taxrules.h"
#include "frame/company/company.h"
#include "frame/company/documentchecks.h"
#include "printing/template/validation.h"

void TMissingFields::Require(bool shown, const QString &caption)
{
    if (!shown)
        m_missing += "• \"" + caption + "\".\r";
}

void TMissingFields::RequireOneOf(bool shown, const QString &one, const QString &other)
{
    if (!shown)
        m_alternatives += "• " + one + " ou em alternativa " + other + ".\r\r";
}

void TMissingFields::RequireIssuer(const TTemplate &printed)
{
    // EA has to be shown, while either E3 or E4 is enough for the name.
    Require(printed.Shows("EA"), "Empresa: NIF");
    RequireOneOf(printed.Shows("E3") || printed.Shows("E4"), "\"Empresa: Nome\"", "\"Empresa: Designação comercial\"");
}

QString TMissingFields::Text() const
{
    // A heading appears only with entries below it, so a template that lacks nothing gives an
    // empty text. RefuseTemplate depends on that to tell complete templates from others.
    return (m_missing.isEmpty() ? QString() : "Campos visíveis obrigatórios:\r\r" + m_missing + '\r')
           + (m_alternatives.isEmpty() ? QString()
                                       : "Campos visíveis obrigatórios, alternativos:\r\r" + m_alternatives);
}

static const char *const NotValidated =
    "O modelo de impressão não está validado. Enviar o modelo para a Orvik para ser validado.\r\r"
    "Via “Ajuda\\Suporte direto”:\r"
    "• Selecionar a operação “Validar modelos de documentos” num novo pedido.\r\r"
    "• Anexar os modelos da lista, que pretende validar (têm que estar ativos e não validados).\r\r"
    "• Quando o pedido for respondido os modelos idênticos são automaticamente validados.\r\r\r"
    "Via “Suporte técnico” no site da Orvik:\r"
    "• Exportar e enviar o modelo para a Orvik para ser validado.\r\r"
    "• Importar o modelo após ter sido validado.\r\r"
    "• Eliminar ou inativar o modelo não validado.\r\r\r";

QString RefuseTemplate(const TTemplate &printed, const QString &missingFields, const QString &folder)
{
    // Both have to hold: a validated template that lacks a field is refused as well. When fields
    // are missing the message names only them, so the text about validation first appears once the
    // fields are complete.
    if (missingFields.isEmpty() && IsTemplateValidated(printed))
        return {};
    return "Por exigência da certificação, da aplicação, é necessário corrigir os pontos indicados, ou importar um modelo da pasta \"\\Modelos\\"
           + folder + "\".\r\r" + (missingFields.isEmpty() ? NotValidated : missingFields)
           + "Impossível continuar com a impressão.";
}

QString RefuseDocWithoutLines(int docType, int docCode, qint64 number)
{
    if (!DocHasNoLines(docType, docCode))
        return {};
    return "Encontrada inconsistência de dados em detalhes de documento " + QString::number(number)
           + ".\r\rContactar os serviços da Orvik o mais rápido possível para tentar resolver o problema, se continuar a "
           + "utilizar o programa arrisca erros sem solução.\r\rImpossível continuar com a impressão.";
}

bool IsIssuerTaxNumberValid()
{
    // Normalized first, so that the comparison does not depend on how the number was typed.
    return NormalizeNIF(Company().taxNumber) != FinalConsumerNIF;
}

QString RefuseIssuerTaxNumber()
{
    return IsIssuerTaxNumberValid() ? ""
                                    : "O NIF da empresa emitente não está válido, corrigir para permitir imprimir.";
}
