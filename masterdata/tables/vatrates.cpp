/*
 * Shows, checks and offers the company's VAT rates, and keeps exempt rates tied to a reason from
 * the code list IVA_Isento. VatTable describes the list, SetUpCompanyList makes it work, and the
 * functions that show or choose rates differ in flags, condition and starting row. ValidateVatRate
 * takes the values of an edited record to CheckVatRate, which holds the rules and knows nothing of
 * windows. Repairing reasons is a mode of the same list, marked by a property on the window that
 * the validation reads back.
 */
#include "masterdata/tables/vatrates.h"

#include "frame/company/company.h"
#include "frame/data/sql.h"
#include "frame/forms/grlmessage.h"
#include "frame/menus/mainwindow.h"
#include "frame/start/session.h"
#include "masterdata/tables/referencetables.h"
#include "screens/list/listrows.h"

// The code leads the text, and both this list and the sorting follow it, so reasons are found by
// their number.
static const char *const Reasons =
    "SELECT DES_CODIGO AS COD, DES_CODIGO || ': ' || DES_DESCR AS DESCR FROM DESCRICOES"
    " WHERE DES_TIPO = 'IVA_Isento' ORDER BY DES_CODIGO";
// RDB$DATABASE is Firebird's table of one row, so each SELECT adds one line. VatTable repeats
// these texts in its CASE; the two must agree, or a choice by name would not match what the grid
// shows.
static const char *const Regions =
    "SELECT 'PT' AS COD, 'Portugal - Continente' AS DESCR FROM RDB$DATABASE UNION ALL"
    " SELECT 'PT-MA', 'Portugal - Madeira' FROM RDB$DATABASE UNION ALL"
    " SELECT 'PT-AC', 'Portugal - Açores' FROM RDB$DATABASE";

// The inner REPLACE drops ".00" before the outer one turns the point into a comma: 23 becomes
// "23.00%" and then "23%", 6.5 becomes "6.50%" and then "6,50%". COALESCE is needed because
// joining text to NULL gives NULL, which would blank the whole rate.
const char *const VatRateText =
    "CAST(REPLACE(REPLACE(CAST(IVAS.IVA_TAX AS NUMERIC(5, 2)) || '%', '.00%', '%'), '.', ',')"
    " || ' (' || IVAS.IVA_CODE || ') ' || COALESCE(IVAS.IVA_TXT_IVAISE, '') AS VARCHAR(300))";

QString VatRateChoices()
{
    // Sorted by the number, not by the text, so 6% comes before 13%.
    return QString("SELECT IVA_ID AS COD, ") + VatRateText + " AS DESCR FROM IVAS WHERE ID_EMPRESA = "
           + QString::number(CurrentCompanyId()) + " ORDER BY IVA_TAX, IVA_CODE";
}

// Takes a comma or a point as the decimal sign and brings the result into 0 to 100: "-6,5" gives
// 6.5 and "250" gives 100. Text that is no number, even "23%", gives 0 and is then treated as an
// exempt rate.
static double ReadRate(const QString &text)
{
    const QString digits = QString(text).replace(',', '.');
    return qMin(100.0, std::abs(digits.toDouble()));
}

// No value means accepted. The entry is changed along the way, even when it is refused afterwards,
// so a caller should take it over only on acceptance.
std::optional<TVatRefusal> CheckVatRate(TVatRate &entry, bool inserting, bool repairing)
{
    // Comes first, because the region decides whether decimals are allowed.
    if (entry.region.isEmpty())
        entry.region = GetCompanyTaxRegion();
    const bool portuguese = entry.region == "PT" || entry.region == "PT-MA" || entry.region == "PT-AC";
    const double rate = ReadRate(entry.rate);
    // Written back as it was understood, with the decimal sign of the user's locale: "023,0"
    // becomes "23".
    entry.rate = QLocale().toString(rate, 'g', 6);
    // Portuguese regions take whole rates only: 6,5 is refused for PT-MA and passes for a region
    // outside the three.
    if (portuguese && rate != std::floor(rate))
        return TVatRefusal{TVatRefusal::Rate, "Valor de \"Taxa\" não é válido"};

    // A rate that already carries a reason may not become taxed. For a new one the reason is
    // simply dropped, so a taxed rate never keeps an exemption.
    if (rate != 0) {
        if (!inserting && !entry.exemptionCode.isEmpty())
            return TVatRefusal{TVatRefusal::Rate,
                               "\"Motivo base da isenção\" atribuído anteriormente não permite alterar a “Taxa”"};
        entry.exemption.clear();
        entry.exemptionCode.clear();
        return {};
    }
    // The opposite case: an existing rate without a reason was taxed and may not become 0. While
    // repairing, a missing reason is just what is being mended, so the next check asks for the
    // code instead.
    if (!inserting && !repairing && entry.exemptionCode.isEmpty())
        return TVatRefusal{TVatRefusal::Rate, "“Taxa” tem que ser diferente de zero"};
    if (entry.exemptionCode.isEmpty())
        return TVatRefusal{TVatRefusal::ExemptionCode, "Valor Incorreto/Obrigatório em \"Motivo da isenção base\""};
    // A printed text the user wrote is kept in ordinary editing; it is taken from the code list
    // when empty, or always while repairing.
    if (entry.exemption.isEmpty() || repairing) {
        const QString text =
            GetFldVal("DESCRICOES", "DES_TIPO = 'IVA_Isento' AND DES_CODIGO = " + SQLStr(entry.exemptionCode),
                      "DES_DESCR")
                .toString();
        // A code the list does not know brings no text, and the old one stays.
        if (!text.isEmpty())
            entry.exemption = text;
    }
    return {};
}

// The mode of the window in which exemption reasons are repaired.
static const char *const RepairMode = "alteracao_motivos_isencao";

int ValidateVatRate(TGrlEdicao &list, QVariantList &values, bool inserting)
{
    // The values hold the editable fields alone, so a position is the number of editable fields
    // before the one sought: after one editable and one locked field it is 1. The field sought
    // must be editable itself, since that is not tested here.
    const auto positionOf = [&list](const QString &name) {
        int position = 0;
        for (const TEditField &field : std::as_const(list.EditFields)) {
            if (field.name == name)
                return position;
            position += field.Editable();
        }
        qFatal("The list of VAT rates lacks %s.", qPrintable(name));
    };
    // These are references into the values, so the assignments at the end change the record; the
    // list may not grow or shrink in between.
    QVariant &rate = values[positionOf("IVA_TAX")];
    QVariant &exemption = values[positionOf("IVA_TXT_IVAISE")];
    QVariant &code = values[positionOf("IVA_TXT_IVAISE_COD")];
    QVariant &region = values[positionOf("IVA_REGION")];
    TVatRate entry{rate.toString(), exemption.toString(), code.toString(), region.toString()};
    // A window without the property gives an invalid value, which reads as false: ordinary
    // editing.
    if (const auto refusal = CheckVatRate(entry, inserting, list.property(RepairMode).toBool())) {
        ShowGrlMessage(refusal->text, GrlKind::Warning, gbOk, {.owner = &list});
        // One is added because 0 already means accepted; a refusal of the first value answers 1.
        return positionOf(refusal->field == TVatRefusal::Rate ? "IVA_TAX" : "IVA_TXT_IVAISE_COD") + 1;
    }
    // The margin schemes.
    if (entry.region.startsWith("PT") && entry.exemptionCode > "M11" && entry.exemptionCode < "M16")
        ShowGrlMessage("O regime da margem de lucro não está implementado neste programa.", GrlKind::Warning, gbOk,
                       {.owner = &list});
    // Reached only by accepted entries; a refused one leaves what the user typed. The codes M12 to
    // M15 bring a warning but are still stored.
    rate = entry.rate;
    exemption = entry.exemption;
    code = entry.exemptionCode;
    region = entry.region;
    return 0;
}

// In ordinary use the reason's code is set when a rate is made and the printed text when it is
// edited. Repairing turns this round: the code can be edited and the text is hidden, as
// CheckVatRate fills it from the code.
static TReferenceTable VatTable(bool repairing)
{
    // While repairing, the grid shows what the record itself holds, with " (Erro)" when the code
    // is unknown or the printed text is empty. Otherwise it shows the wording of the code list.
    const QString reason = repairing
                               ? "IVAS.IVA_TXT_IVAISE_COD || ': ' || IVAS.IVA_TXT_IVAISE"
                                 " || IIF(DESCRICOES.DES_CODIGO IS NULL OR IVAS.IVA_TXT_IVAISE = '', ' (Erro)', '')"
                               : "DESCRICOES.DES_CODIGO || ': ' || DESCRICOES.DES_DESCR";
    return {
        "IVAS",
        "IVA",
        "TaxasdeIVA1",
        "Taxas de I.V.A.",
        "IVA_ID",
        "IVA_TAX, IVA_CODE",
        {{{.fieldName = "IVA_TAX", .caption = "Taxa", .flags = Fld::Required, .width = 8}},
         {{.fieldName = "IVA_CODE", .caption = "Código", .flags = Fld::UpperCase | Fld::Required | Fld::Unique}},
         {{.fieldName = "IVA_DESCR", .caption = "Descrição", .flags = Fld::Stretch, .width = 20}},
         {{.fieldName = "DESCREGION", .caption = "Espaço Fiscal", .flags = Fld::OnlyInGrid, .width = 22},
          {.lookup = Regions, .keyField = "COD", .displayField = "DESCR"}},
         {{.fieldName = "IVA_TXT_IVAISE",
           .caption = "Motivo da isenção a imprimir",
           .flags = repairing ? Fld::Flags(Fld::Hidden) : Fld::Flags(Fld::NotInNew),
           .width = 20}},
         {{.fieldName = "IVA_TXT_IVAISE_COD",
           .caption = "Motivo da isenção base",
           .flags = repairing ? Fld::Flags(Fld::NotInGrid) : Fld::NotInGrid | Fld::NotInEdit},
          {.lookup = Reasons, .keyField = "COD", .displayField = "DESCR"},
          false},
         {{.fieldName = "MOTBASEISE",
           .caption = "Motivo da isenção base",
           .flags = Fld::OnlyInGrid,
           .width = repairing ? 40 : 20},
          {.lookup = Reasons, .keyField = "COD", .displayField = "DESCR"}},
         {{.fieldName = "IVA_REGION", .caption = "Espaço Fiscal", .flags = Fld::NotInGrid | Fld::NotInEdit},
          {.lookup = Regions, .keyField = "COD", .displayField = "DESCR"},
          false}},
        "ID_EMPRESA",
        "",
        ", " + reason + " AS MOTBASEISE, CASE IVAS.IVA_REGION WHEN 'PT' THEN 'Portugal - Continente'"
            + " WHEN 'PT-MA' THEN 'Portugal - Madeira' WHEN 'PT-AC' THEN 'Portugal - Açores' END AS DESCREGION",
        " LEFT JOIN DESCRICOES ON DESCRICOES.DES_TIPO = 'IVA_Isento' AND DESCRICOES.DES_CODIGO = IVAS.IVA_TXT_IVAISE_COD"};
}

void ShowVatRates()
{
    auto *list = new TGrlEdicao(QApplication::activeWindow());
    SetUpCompanyList(*list, VatTable(false));
    list->ShowModal();
}

// Shared by the functions that let the user choose. Rates can be neither changed nor deleted from
// here, and adding one needs the right to the menu entry.
static int SelectRate(const TReferenceTable &table, const QString &condition = {}, int start = 0)
{
    TGrlEdicao list(QApplication::activeWindow());
    Cfg::Flags flags = Cfg::Select | Cfg::KeepOpen | Cfg::NoEdit | Cfg::NoDelete;
    if (TMainWindow::Current() && !MenuItemEnabled("TaxasdeIVA1"))
        flags |= Cfg::NoNew;
    SetUpCompanyList(list, table, flags, condition);
    // Once it stands.
    QTimer::singleShot(0, &list, [&list, start] { list.QueryEdicao->GoToKey("IVA_ID", start); });
    return list.ShowModal() == mrOk ? list.QueryEdicao->Value("IVA_ID").toInt() : 0;
}

int SelectVatRate(long double typed)
{
    // A rate equal to the typed one comes first, and among equals the company's usual one. If 23
    // is typed and two rates have it, the usual one wins; if none has it, the usual one is still
    // first.
    const QVariant start = ReadValue(
        "SELECT FIRST 1 IVA_ID FROM IVAS WHERE ID_EMPRESA = :EMPRESA"
        " ORDER BY IIF(IVA_TAX = :TAXA, 0, 1), IIF(IVA_ID = :HABITUAL, 0, 1), IVA_CODE",
        {{"EMPRESA", CurrentCompanyId()}, {"TAXA", typed}, {"HABITUAL", Company().vatId}});
    return SelectRate(VatTable(false), {}, start.toInt());
}

int ChangeVatRate(int current)
{
    // 0 stands for no rate so far.
    return SelectRate(VatTable(false), {}, current != 0 ? current : Company().vatId);
}

int SelectExemptRate()
{
    TReferenceTable table = VatTable(false);
    table.title = "Motivo da isenção de I.V.A.";
    // Every row here has the rate 0, so the code is what is left to sort by.
    table.orderBy = "IVA_CODE";
    // Changes this copy of the description and no other list. The columns put aside merely start
    // hidden; the reason gets their room.
    for (TReferenceColumn &column : table.columns) {
        const QString &name = column.field.fieldName;
        if (name == "MOTBASEISE")
            column.field.width = 60;
        else if (name == "DESCREGION" || name == "IVA_TXT_IVAISE" || name == "IVA_TAX")
            column.shownAtFirst = false;
    }
    return SelectRate(table, " AND IVAS.IVA_TAX = 0");
}

void RepairVatExemptions()
{
    auto *list = new TGrlEdicao(QApplication::activeWindow());
    // Must be set before the window is shown, so that the first record saved is already judged as
    // a repair.
    list->setProperty(RepairMode, true);
    SetUpCompanyList(*list, VatTable(true), Cfg::NoNew, " AND IVAS.IVA_TAX = 0");
    list->ShowModal();
}

// Counts for the company given, not the current one. A NULL code equals nothing, so NOT EXISTS
// catches it together with unknown codes.
int CountInvalidExemptions(int company)
{
    return TDatabase::Main()
        .Row(
            "SELECT COUNT(*) FROM IVAS I WHERE I.ID_EMPRESA = :EMPRESA AND I.IVA_TAX = 0 AND (COALESCE(I.IVA_TXT_IVAISE, '') = ''"
            " OR NOT EXISTS(SELECT 1 FROM DESCRICOES D WHERE D.DES_TIPO = 'IVA_Isento' AND D.DES_CODIGO = I.IVA_TXT_IVAISE_COD))",
            {{"EMPRESA", company}})
        ->first()
        .toInt();
}
