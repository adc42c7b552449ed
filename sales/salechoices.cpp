#include "sales/salechoices.h"

#include "frame/start/session.h"

TVerdict CheckSaleTables()
{
    static const std::pair<QString, QString> tables[] = {
        {"PRECARIO WHERE", "O preçário"},
        {"COND_PAG WHERE CNDP_ATIVO = 'S' AND", "As condições de pagamento"},
        {"MODOPAG WHERE MDP_ATIVO = 'S' AND", "Os modos de pagamento"},
        {"MODOEXP WHERE MDE_ATIVO = 'S' AND", "Os modos de expedição"},
        {"VENDEDORES WHERE VND_ATIVO = 'S' AND", "Os vendedores"},
    };
    QStringList questions;
    for (const auto &[rows, name] : tables)
        questions << "(SELECT FIRST 1 1 FROM " + rows + " ID_EMPRESA = :EMPRESA)";
    const TRow present =
        ReadRow("SELECT " + questions.join(", ") + " FROM RDB$DATABASE", {{"EMPRESA", CurrentCompanyId()}}).value();
    QString missing;
    for (int i = 0; const auto &[rows, name] : tables) {
        if (present.At(i++).isNull())
            missing += " • " + name + ".\r";
    }
    if (missing.isEmpty())
        return {};
    return TRefusal{"Tem de definir:\r" + missing + "Antes de poder emitir documentos."};
}

QStringList SaleVehicles(const TSale &sale)
{
    QStringList plates;
    const auto add = [&plates](const TRow &row) { plates << row.At(0).toString(); };
    // A supplier's code may also be that of a client.
    if (sale.doc.client > 0) {
        ForEachRow(
            QString("SELECT VEICULO FROM DOC_CAB_CLI"
                    " WHERE CODIGO_CLIENTE = :CLIENTE AND VEICULO <> '' AND VEICULO <> :NENHUM AND CODIGO_TIPO + 0 ")
                + (sale.IsSupplierOrder() ? "=" : "<>")
                + " :ENCOMENDA GROUP BY VEICULO ORDER BY COUNT(*) DESC, VEICULO",
            {{"CLIENTE", sale.doc.client}, {"NENHUM", QString(NoVehicle)}, {"ENCOMENDA", ClientType::SupplierOrder}},
            add);
    }
    plates << NoVehicle;
    ForEachRow("SELECT EVC_MATRICULA FROM EMP_VEICULOS WHERE EVC_ID_EMPRESA = :EMPRESA ORDER BY EVC_MATRICULA",
               {{"EMPRESA", CurrentCompanyId()}}, add);
    return plates;
}

std::array<QString, 3> ExemptDiscountCaptions()
{
    const auto rows = ReadRows("SELECT DESC_DESCR FROM DESC_ISENTOS WHERE DESC_ID_EMPRESA = :EMPRESA ORDER BY DESC_ID",
                               {{"EMPRESA", CurrentCompanyId()}});
    std::array<QString, 3> captions;
    for (size_t i = 0; i < captions.size() && !rows.empty(); ++i)
        captions[i] = rows[std::min(i, rows.size() - 1)].Text("DESC_DESCR") + ':';
    return captions;
}
