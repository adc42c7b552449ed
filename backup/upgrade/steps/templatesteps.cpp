/*
 * Brings stored print templates up to date with SQL on their headers in CONFIG_IMPR_CAB and their
 * items in CONFIG_IMPR_DET. The steps for given versions first adapt, rename, delete or switch off
 * what is there; then the program's own templates are replaced, and copies of those that are new
 * to the data go to each company. Several changes run inside KeepingValidation, because a
 * validation is a fingerprint of the template and could lapse with an edit.
 * ReportLapsedValidations comes last and names active templates whose validation no longer holds.
 */
#include "backup/upgrade/steps/templatesteps.h"

#include "backup/ground/catalog.h"
#include "backup/upgrade/conversionrun.h"
#include "frame/company/doctypes.h"
#include "printing/defaults/defaulttemplates.h"
#include "printing/template/templatestore.h"
#include "printing/template/validation.h"

namespace Upgrade {

using namespace ClientType;

// DropClosingTemplates acts from this version on, while IsNewTo gives sales and purchase templates
// to data below it.
constexpr int FirstVersionWithValidTemplates = 144;

// Items are tied to their template by CID_CIC_ID, so a condition on the header becomes a subquery
// on that number.
static QString OfTemplates(const QString &condition)
{
    return "CID_CIC_ID IN (SELECT CIC_ID FROM CONFIG_IMPR_CAB WHERE " + condition + ")";
}

static void UpdateItems(const QString &assignments, const QString &condition, const TParams &params = {})
{
    ExecSQL("UPDATE CONFIG_IMPR_DET SET " + assignments + " WHERE " + condition, params);
}

static void DeleteTemplates(const QString &condition)
{
    for (const TRow &row : ReadRows("SELECT CIC_ID FROM CONFIG_IMPR_CAB WHERE " + condition))
        DeleteTemplate(row.Int("CIC_ID"));
}

// What the program itself changes does not end a validation, and gives none either.
static void KeepingValidation(const std::function<void()> &change)
{
    // The list is made before the change, because an edited template may no longer match its
    // stored fingerprint and would then be missed.
    QList<int> validated;
    for (const TRow &row : ReadRows("SELECT CIC_ID FROM CONFIG_IMPR_CAB WHERE CIC_DOC_CHK <> ''")) {
        if (IsTemplateValidated(row.Int("CIC_ID")))
            validated << row.Int("CIC_ID");
    }
    change();
    for (const int id : std::as_const(validated)) {
        // The fingerprint is taken anew from the changed template. The change must not delete a
        // validated template, since value() needs the reloaded one to exist.
        ExecSQL(
            "UPDATE CONFIG_IMPR_CAB SET CIC_DOC_CHK = :CODIGO, CIC_DOC_CHK_CTRL = 1"
            " WHERE CIC_ID = :ID AND CIC_DOC_CHK <> :CODIGO",
            {{"CODIGO", TemplateFingerprint(LoadTemplate(id).value())}, {"ID", id}});
    }
}

// A fixed text gives way to the field with the certificate's line, which needs more room.
static void ReplaceProcessedByComputer()
{
    // The items are selected by their old text, so that text is replaced last; done earlier, the
    // other updates would find nothing.
    const QString text = "LOWER(CID_DESCRICAO) = 'processado por computador' AND ";
    const QString onSheets = text + OfTemplates("CIC_TIPO = 'D' AND CIC_GRUPO IN ('1', '11')");
    const QString onRolls = text + OfTemplates("CIC_TIPO = 'GT' AND CIC_GRUPO IN ('1', '11')");
    const QString automatic = "CID_ALINHA = 'L', CID_TAM_AUTO = 'S', CID_LARG = 0";
    const TParams width{{"LARGURA", 117}};
    UpdateItems(automatic, onRolls);
    UpdateItems("CID_FONTE_TAM = 6, CID_FONTE_N = 'N'", onSheets);
    // Of items narrower than 117, one at 20 with width 60 ends at 80 and gets an automatic width.
    // One at 100 with width 60 ends at 160, so it moves to 43 and with width 117 still ends at
    // 160. SIGN leaves a width of 0 at 0.
    const QString narrow = onSheets + " AND COALESCE(CID_LARG, 0) < :LARGURA AND CID_ESQ + COALESCE(CID_LARG, 0)";
    UpdateItems(automatic, narrow + " < :LARGURA", width);
    // It keeps its right edge.
    UpdateItems("CID_ESQ = CID_ESQ + COALESCE(CID_LARG, 0) - :LARGURA, CID_LARG = SIGN(CID_LARG) * :LARGURA",
                narrow + " >= :LARGURA", width);
    UpdateItems(
        "CID_DESCRICAO = '<Docum.: Processado por>', CID_TIPO = 'CC', CID_CAMPO_ID = 1000, CID_DIM_TST = 95,"
        " CID_ACTIVO = 'S'",
        onSheets + " OR " + onRolls);
}

void AdaptOldestTemplates(TConversionRun &run)
{
    if (!run.HadTable("CONFIG_IMPR_CAB"))
        return;
    // This and the next update set lower limits: wider items, and those that size themselves, stay
    // as they are.
    UpdateItems("CID_LARG = 21, CID_DIM_TST = 11",
                "CID_DESCRICAO = '<Docum.: Número>' AND CID_TAM_AUTO = 'N' AND CID_LARG < 21");
    UpdateItems("CID_LARG = 60", "CID_DESCRICAO = '<Cliente: Localidade>' AND CID_TAM_AUTO = 'N' AND CID_LARG < 60");
    UpdateItems("CID_FONTE_TAM = 6, CID_FONTE_N = 'N'", "CID_CAMPO_ID = 1000 AND CID_FONTE_TAM < 6");
    // A template that already has a field 53 is left out, so that it does not get a second one.
    UpdateItems("CID_CAMPO_ID = 53, CID_DESCRICAO = '<Docum.: Total Ilíq. Moeda 1>'",
                "CID_CAMPO_ID = 54 AND NOT EXISTS(SELECT 1 FROM CONFIG_IMPR_DET X"
                " WHERE X.CID_CIC_ID = CONFIG_IMPR_DET.CID_CIC_ID AND X.CID_CAMPO_ID = 53)");
    ReplaceProcessedByComputer();
    // A roll has whole rows of characters.
    ExecSQL("UPDATE CONFIG_IMPR_CAB SET CIC_DT_ALT = ROUND(ROUND(CIC_DT_ALT) / 4) * 4 WHERE CIC_TIPO = 'GT'");
    ExecSQL("UPDATE CONFIG_IMPR_CAB SET CIC_DOC_ENCAD = 0");
    // This switches off every template of these groups, whoever owns it, so it has to run before
    // the steps that add new ones.
    ExecSQL("UPDATE CONFIG_IMPR_CAB SET CIC_ACTIVO = 'N' WHERE CIC_GRUPO IN ('1', '2')");
    run.report.notices << "Os modelos de documentos existentes, de clientes e fornecedores, foram inativados.\r\r"
                          "Foram adicionados modelos corrigidos e validados.\r\rCaso esteja a utilizar algum modelo "
                          "personalizado este tem de ser enviado, pelo suporte, para a Orvik, para ser validado.";
}

// Those for closing a till, whose fields have changed.
void DropClosingTemplates(TConversionRun &run)
{
    // As the table limits this step to versions below 145, only data of version 144 lose these
    // templates.
    if (run.Version() >= FirstVersionWithValidTemplates)
        DeleteTemplates("CIC_GRUPO = '111'");
}

void RetireReceiptTemplates(TConversionRun &)
{
    // Old receipts that name a document become compensations in TurnSettlementsIntoLines, and
    // their templates are deleted. Those for receipts are only switched off; IsNewTo hands out new
    // ones below the same version, 163.
    DeleteTemplates("CIC_SUBTIPO = " + QString::number(OldReceipt));
    ExecSQL("UPDATE CONFIG_IMPR_CAB SET CIC_ACTIVO = 'N' WHERE CIC_SUBTIPO = :RECIBO", {{"RECIBO", Receipt}});
}

namespace {

// A line of an address. That of loading was the company's second, for which items had codes of their own.
struct TAddressLine
{
    // Second half of the item's description, as in '<Carga: Morada>'.
    const char *name;
    const char *companyCode;
    int loadingField;
    int unloadingField;
    int characters;
};
constexpr TAddressLine AddressLines[] = {
    {"Morada", "ED", 10, 13, 250}, {"Localidade", "EE", 9, 12, 150}, {"Código Postal", "EF", 7, 11, 50}};

}  // namespace

// A changed item no longer has the company's type, so a later call that looks for that type passes
// it over.
static void TurnIntoField(const TAddressLine &line, bool loading, const QString &condition)
{
    UpdateItems("CID_TIPO = 'CC', CID_DESCRICAO = :NOME, CID_CAMPO_ID = :CAMPO, CID_DIM_TST = :TAMANHO", condition,
                {{"NOME", QString("<%1: %2>").arg(loading ? "Carga" : "Descarga", line.name)},
                 {"CAMPO", loading ? line.loadingField : line.unloadingField},
                 {"TAMANHO", line.characters}});
}

void MoveLoadingItems(TConversionRun &)
{
    KeepingValidation([] {
        // Returned goods go the other way.
        const QStringList returns =
            ReadNames(TDatabase::Main(),
                      "SELECT DISTINCT CID_CIC_ID FROM CONFIG_IMPR_DET WHERE CID_TIPO IN ('ED', 'EE', 'EF') AND "
                          + OfTemplates("CIC_GRUPO = '1' AND CIC_SUBTIPO = " + QString::number(ReturnNote)));
        for (const TAddressLine &line : AddressLines) {
            const QString ofCompany = QString("CID_TIPO = '%1'").arg(line.companyCode);
            // For returns the order matters. With Morada, field 13 first becomes 10, and only then
            // do the 'ED' items become field 13; the other way round they would all end as field
            // 10. After this loop the returns have no 'ED' items left, so the general rule below
            // does not touch them.
            for (const QString &id : returns) {
                const QString inIt = " AND CID_CIC_ID = " + id;
                TurnIntoField(line, true,
                              "CID_TIPO = 'CC' AND CID_CAMPO_ID = " + QString::number(line.unloadingField) + inIt);
                TurnIntoField(line, false, ofCompany + inIt);
            }
            // Only sales know these fields.
            TurnIntoField(line, true, ofCompany + " AND " + OfTemplates("CIC_GRUPO = '1' AND CIC_TIPO IN ('D', 'GT')"));
        }
    });
}

void WidenReceiptNumbers(TConversionRun &)
{
    KeepingValidation([] {
        const QString receipts = "CIC_SUBTIPO IN " + SQLList({Receipt, CashVATRectification, Compensation});
        const QString onRolls = OfTemplates(receipts + " AND CIC_TIPO = 'GT'");
        UpdateItems("CID_TAM_AUTO = 'S'", "CID_CAMPO_ID = 24 AND " + OfTemplates(receipts + " AND CIC_TIPO = 'D'"));
        // The label is switched off so that the number can start at the left edge in the next
        // update.
        UpdateItems("CID_ACTIVO = 'N'", "CID_TIPO = 'T.' AND CID_DESCRICAO = 'Nº:' AND " + onRolls);
        UpdateItems("CID_ESQ = 0, CID_LARG = 19.6", "CID_CAMPO_ID = 24 AND CID_ESQ > 0 AND " + onRolls);
    });
}

void RenameSalesSummaries(TConversionRun &)
{
    KeepingValidation([] {
        // Only these exact names are changed, so a title that a user has altered is kept. The
        // longer one becomes 'Resumo de vendas - Talão (GenericText-Star)'.
        ExecSQL(
            "UPDATE CONFIG_IMPR_CAB SET CIC_DESCRICAO = REPLACE(CIC_DESCRICAO, 'Fecho POS', 'Resumo de vendas')"
            " WHERE CIC_DESCRICAO IN ('Fecho POS', 'Fecho POS - Talão (GenericText-Star)')");
        UpdateItems("CID_DESCRICAO = '<Detalhe: Resumo>'", "CID_DESCRICAO = '<Detalhe: Fecho>'");
        UpdateItems("CID_DESCRICAO = 'Resumo de vendas'", "CID_DESCRICAO = 'Resumo de fecho'");
    });
}

// The program's own sheets, and what users have made of them, ended where many printers cut off the QR code.
void RaiseFeetOfSheets(TConversionRun &)
{
    // Only a margin of exactly 8 is raised; sheets with another margin keep it.
    KeepingValidation(
        [] { ExecSQL("UPDATE CONFIG_IMPR_CAB SET CIC_MARGEM_FUN = 15 WHERE CIC_TIPO = 'D' AND CIC_MARGEM_FUN = 8"); });
}

// Printing falls back on these where a company has no validated template, so they are always the program's own.
void ReplaceDefaultTemplates(TConversionRun &)
{
    DeleteTemplates("CIC_ID_EMPRESA = " + QString::number(TTemplate::DefaultsCompany));
    // Items whose header is gone belong to no template and are cleared before new headers arrive.
    ExecSQL("DELETE FROM CONFIG_IMPR_DET WHERE NOT EXISTS(SELECT 1 FROM CONFIG_IMPR_CAB WHERE CIC_ID = CID_CIC_ID)");
    InstallDefaultTemplates();
}

// Whether the companies of that data lack such a template, or have one that no longer does.
static bool IsNewTo(const TConversionRun &run, const TTemplate &one)
{
    // Data of version 170 get the cash VAT rectification and any template that shows AtcudField,
    // but no longer a simplified invoice without that field. From version 200 on nothing is new,
    // provided the data had the table.
    const int version = run.Version();
    return !run.HadTable("CONFIG_IMPR_CAB")
           || (version < FirstVersionWithValidTemplates
               && (one.group == TemplateGroup::Sales || one.group == TemplateGroup::Purchases))
           || (version < 147 && one.subType == SimplifiedInvoice)
           || (version < 163 && IsOneOf(one.subType, ClientType::Receipts))
           || (version < 180 && one.subType == CashVATRectification) || (version < 200 && one.ShowsField(AtcudField));
}

// Copies are added beside the templates a company already has, which stay untouched.
void GiveNewTemplatesToCompanies(TConversionRun &run)
{
    const std::vector<TRow> companies = ReadRows("SELECT ID_EMPRESA FROM EMPRESA ORDER BY ID_EMPRESA");
    const QList<TTemplate> defaults = DefaultTemplates();
    qint64 done = 0;
    for (const TTemplate &one : defaults) {
        run.Advance(++done, defaults.size());
        if (!IsNewTo(run, one))
            continue;
        for (const TRow &company : companies) {
            TTemplate copy = one;
            copy.company = company.Int("ID_EMPRESA");
            StoreTemplate(copy);
        }
    }
}

// Else the business would find its invoices on the program's template, and not know why.
void ReportLapsedValidations(TConversionRun &run)
{
    if (run.HasPresentRules())
        return;
    QStringList names;
    // A template without any validation mark is not named; only a mark that no longer holds
    // counts.
    for (const TRow &row : ReadRows("SELECT CIC_ID, CIC_DESCRICAO FROM CONFIG_IMPR_CAB WHERE CIC_ACTIVO = 'S'"
                                    " AND CIC_DOC_CHK <> '' AND CIC_TIPO IN ('D', 'GT') ORDER BY CIC_ID")) {
        if (!IsTemplateValidated(row.Int("CIC_ID")))
            names << row.Text("CIC_DESCRICAO");
    }
    run.NoticeOf(names,
                 "Há modelos de documentos que têm de ser enviados, pelo suporte, para a Orvik, para serem validados"
                 " de novo. Até lá são usados os modelos do programa.\r\rModelos",
                 "Modelo por validar");
}

// An item that stands twice in one template cannot be told from its twin: the start-up check switches that template
// off.
void RepairTemplateItemIds(TConversionRun &)
{
    if (RowExists("SELECT 1 FROM CONFIG_IMPR_DET GROUP BY CID_ID, CID_CIC_ID HAVING COUNT(*) > 1"))
        return;
    // Of items that share a number across templates, the one in the template with the lowest
    // number keeps it. With item 5 in templates 3, 8 and 9, those in 8 and 9 get new numbers.
    UpdateItems("CID_ID = GEN_ID(GEN_CONFIG_IMPR_DET_ID, 1)",
                "EXISTS(SELECT 1 FROM CONFIG_IMPR_DET X"
                " WHERE X.CID_ID = CONFIG_IMPR_DET.CID_ID AND X.CID_CIC_ID + 0 < CONFIG_IMPR_DET.CID_CIC_ID)");
}

}  // namespace Upgrade
