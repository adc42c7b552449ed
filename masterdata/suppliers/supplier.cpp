/*
 * Creates, loads, checks and writes suppliers as plain values, adding the type to what the party
 * functions do. CheckSupplier stops at the first refusal and may change the supplier it is given,
 * so the checked value is the one to pass to WriteSupplier.
 */
#include "masterdata/suppliers/supplier.h"

#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "masterdata/cards/cardrules.h"

static constexpr int SupplierTypeSize = 50;

TSupplier NewSupplier()
{
    TSupplier supplier;
    supplier.number = NextPartyNumber(SupplierKind());
    supplier.country = HomeCountry();
    return supplier;
}

std::optional<TSupplier> LoadSupplier(int code)
{
    TSupplier supplier;
    const auto row = ReadParty(SupplierKind(), code, supplier);
    if (!row)
        return {};
    supplier.type = row->Text("TIPO");
    return supplier;
}

QStringList SupplierTypesInUse()
{
    QStringList types;
    // TIPO > '' leaves out empty types and also NULL, for which the comparison is not true.
    ForEachRow("SELECT DISTINCT TIPO FROM FORNECEDORES WHERE ID_EMPRESA = :EMPRESA AND TIPO > '' ORDER BY TIPO",
               {{"EMPRESA", CurrentCompanyId()}}, [&types](const TRow &row) { types << row.Text("TIPO"); });
    return types;
}

// A wrong number that is stored already was agreed to.
static TVerdict CheckTaxNumber(const TSupplier &supplier, TAsk &ask)
{
    // The stored record is read only when the number is wrong, and the user is asked only when
    // that number differs from the stored one. A supplier that is not stored compares with an
    // empty number.
    if (IsTaxNumberWrong(supplier.taxNumber, supplier.country)
        && LoadSupplier(supplier.code).value_or(TSupplier()).taxNumber != supplier.taxNumber
        && !ask.Confirm("\"NIF\" incorreto.\r\rDeseja continuar?", TAsk::Preset::No))
        return TRefusal{{}, "FContribuinte"};
    return CheckSharedTaxNumber(SupplierKind(), supplier, ask);
}

TVerdict CheckSupplier(TSupplier &supplier, TAsk &ask)
{
    if (const TVerdict refusal = CheckPartyTexts(SupplierKind(), supplier))
        return refusal;
    if (const TVerdict refusal = CheckText(supplier.type, SupplierTypeSize, "Tipo", "Tipo"))
        return refusal;
    if (const TVerdict refusal = CheckPartyNumber(SupplierKind(), supplier, ask))
        return refusal;
    if (const TVerdict refusal = CheckTaxNumber(supplier, ask))
        return refusal;
    if (supplier.name.trimmed().isEmpty())
        return TRefusal{"\"Nome\" é obrigatório.", "FNome"};
    // Both limits are allowed: 0 and 100 pass, 100.5 is refused.
    if (supplier.discount < 0 || supplier.discount > 100)
        return TRefusal{"Valor incorreto no campo \"Desconto habitual\".", "DESCONTO"};
    if (const TVerdict refusal = CheckEmailConsent(supplier, ask))
        return refusal;
    // No value means a refusal that leads to the delivery address, true copies the office address
    // over it, and false keeps it. No refusal follows the copying.
    const auto moves = MovesDelivery(SupplierKind(), supplier, ask);
    if (!moves)
        return TRefusal{{}, "FMorada_Ent"};
    if (*moves)
        supplier.delivery = supplier.office;
    CompleteDelivery(supplier);
    return {};
}

static TParams SupplierColumns(const TSupplier &supplier)
{
    // Builds both the old and the new state for WriteSupplier. A column left out here would be
    // missing from both and never be saved.
    TParams columns = PartyColumns(SupplierKind(), supplier);
    columns.Set("TIPO", supplier.type);
    return columns;
}

int WriteSupplier(const TSupplier &supplier, const TSupplier &loaded)
{
    // The loaded state goes first, the new one second. Both have the same type, so the compiler
    // would not notice a swap.
    return WriteParty(SupplierKind(), supplier.code, SupplierColumns(loaded), SupplierColumns(supplier));
}
