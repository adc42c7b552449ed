/*
 * Supplies the designer's Portuguese wording, the zones that each kind of template has, and the
 * codes of the company and system values it offers. The functions keep no state. Several captions
 * are picked by the number of an enum value, so their order here must follow that enum.
 */
#include "printing/designer/designwords.h"

QString KindCaption(TTemplateKind kind)
{
    return QStringList{"Etiquetas", "Cartões", "Documentos", "Cartões PVC", "Talões"}.at(int(kind));
}

// The order matters: a session starts in the first zone, and TDesignSession::Open searches for one
// with height in this order.
QList<TZone> ZonesOf(TTemplateKind kind)
{
    using enum TZone;
    switch (kind) {
    case TTemplateKind::PvcCards: return {Title, Summary};
    case TTemplateKind::Ticket: return {Title, ColumnHeader, Detail, Summary};
    default: return {PageHeader, Title, ColumnHeader, Detail, Summary, PageFooter, Page};
    }
}

QString ZoneCaption(TTemplateKind kind, TZone zone)
{
    // Cards have two zones, so whatever is not Title is the back.
    if (kind == TTemplateKind::PvcCards)
        return zone == TZone::Title ? "Frente" : "Verso";
    // The general list gives this caption to another zone, but a ticket has no page header, so the
    // two do not meet.
    if (kind == TTemplateKind::Ticket && zone == TZone::Title)
        return "Cabeçalho";
    // Indexed by the zone's number, with one caption for each of the seven zones.
    return QStringList{"Cabeçalho", "Título", "Cabeç.Detalhe", "Detalhe", "Sumário", "Rodapé", "Fundo Docum."}.at(
        int(zone));
}

QStringList ShapeCaptions()
{
    return {"Elipse", "Retângulo", "Linha Horizontal", "Linha Vertical", "Esquerda e Direita", "Topo e Fundo"};
}

QStringList FillCaptions()
{
    return {"Transparente",  "Sólido",         "Cruz",       "Cruz Diagonal",
            "Diagonal Cima", "Diagonal Baixo", "Horizontal", "Vertical"};
}

QStringList ContourCaptions()
{
    return {"Transparente", "Sólido", "Traços", "Traço Ponto", "Traço Ponto Ponto", "Pontos", "Moldura Interna"};
}

QStringList TicketModeCaptions()
{
    return {"<Texto>", "Citizen", "Epson", "Star", "Seiko"};
}

QList<TKnownValue> CompanyValues()
{
    // Pairs of caption and code. Codes here begin with E and those in SystemValues with D, so no
    // code is in both lists.
    return {
        {"NIF", "EA"},
        {"Nome", "E3"},
        {"Morada", "E5"},
        {"Localidade", "E6"},
        {"Código Postal", "E7"},
        {"Código Postal e Localidade", "EP"},
        {"Telefone", "E8"},
        {"Fax", "E9"},
        {"Designação comercial", "E4"},
        {"2ª Morada", "ED"},
        {"2ª Localidade", "EE"},
        {"2º Código Postal", "EF"},
        {"Cap.Social/Registo/Conserv./Dt.Reg.", "EJ"},
        {"Capital Social", "EG"},
        {"Nº Registo", "EH"},
        {"Conservatória", "E1"},
        {"Data Registo", "EM"},
        {"Logo", "EI"},
        {"e-mail", "EL"},
        {"Página de Internet", "EK"},
        {"Texto Livre Cab.", "EB"},
        {"Texto Livre Rod.", "EC"},
    };
}

QList<TKnownValue> SystemValues()
{
    return {
        {"Data", "DD"},
        {"Hora", "DH"},
        {"Data + Hora", "DS"},
        {"Nº Página", "DN"},
        {"Nº Total Pág.", "DO"},
        {"Nº Página / Nº Total Pág.", "DP"},
        {"Nº de Linha de Detalhe", "DL"},
        {"Texto Livre de Impressão", "DX"},
        {"Total de Linhas de Detalhe", "DT"},
    };
}

// The description wins over the text. ItemsOf sorts by this caption and the question before
// deleting shows it.
QString ItemCaption(const TTemplateItem &item)
{
    // Simplified puts the caption on one line and makes one of mere spaces empty: " Total \n geral
    // " becomes "Total geral".
    for (const QString &caption : {item.description.simplified(), item.text.simplified()}) {
        if (!caption.isEmpty())
            return caption;
    }
    return item.IsShape() ? "<Forma>" : item.IsPicture() ? "<Imagem>" : "<Texto>";
}
