/*
 * Builds the program's own print templates and stores them. Defaults() lists recipes by kind,
 * group and sub-type, and nothing is laid out until Make() runs one. InstallDefaultTemplates
 * stores the whole set under the defaults' company; EnsureTemplates makes what a company lacks
 * from the same recipes, not from the stored rows. Both look again after locking a row and before
 * they write.
 */
#include "printing/defaults/defaulttemplates.h"

#include "frame/company/doctypes.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "printing/defaults/documentform.h"
#include "printing/defaults/labellayouts.h"
#include "printing/template/templatecolumns.h"
#include "printing/template/templatestore.h"
#include "printing/template/validation.h"

namespace {

// A default template, made only when it is needed.
struct TDefault
{
    TTemplateKind kind;
    quint32 group;
    int subType;
    std::function<TTemplate()> layOut;
    std::function<TTemplate()> layOutSpare = {};  // comes with it, for the user to switch on

    QList<TTemplate> Make() const
    {
        QList<TTemplate> all{layOut()};
        if (layOutSpare) {
            all << layOutSpare();
            all.last().state = TTemplate::Inactive;
        }
        for (TTemplate &made : all) {
            made.company = TTemplate::DefaultsCompany;
            made.group = group;
            made.subType = subType;
            // Taken last, when state, company, group and sub-type are set, so that it belongs to
            // the template as Make() hands it out.
            made.validationCode = TemplateFingerprint(made);
        }
        return all;
    }
};

TTemplate DocumentTemplate(TTemplateKind kind, const TDocumentForm &form)
{
    const bool roll = kind == TTemplateKind::Ticket;
    TTemplate made = roll ? OnRoll(form) : OnSheet(form);
    made.description = roll ? "Talão de 80 mm" : "Folha A4";
    made.editable = false;
    // The law wants goods to travel with their papers in triplicate.
    made.copies = form.isGuide ? 3 : 1;
    return made;
}

TTemplate UnpricedGuide(TTemplateKind kind, int type)
{
    TTemplate made = DocumentTemplate(kind, UnpricedGuideForm(type));
    made.description += ", sem preços";
    return made;
}

QList<TDefault> Defaults()
{
    QList<TDefault> defaults = {{TTemplateKind::Labels, TemplateGroup::Sales, 0, ClientLabels},
                                {TTemplateKind::Labels, TemplateGroup::Purchases, 0, SupplierLabels},
                                {TTemplateKind::Labels, TemplateGroup::Articles, 0, ArticleLabels}};
    const auto add = [&defaults](quint32 group, TDocumentForm (*formOf)(int), std::initializer_list<int> types) {
        for (const int type : types) {
            // Each type comes twice, as a sheet and as a roll. The lambda copies kind, formOf and
            // type, since it runs after add() has returned and its variables are gone.
            for (const TTemplateKind kind : {TTemplateKind::Document, TTemplateKind::Ticket})
                defaults << TDefault{kind, group, type, [=] { return DocumentTemplate(kind, formOf(type)); }};
        }
    };
    {
        using namespace ClientType;
        add(TemplateGroup::Sales, SalesForm,
            {Invoice, CashSale, DebitNote, CreditNote, Quote, ProForma, TransportGuide, DeliveryGuide, ReturnNote,
             InternalOut, InternalIn, SalesTicket, Order, SimplifiedInvoice, SupplierOrder, ConsignmentGuide});
        // Looks at the sub-type alone, so it has to run before the purchases are added, whose
        // numbers come from SupplierType.
        for (TDefault &one : defaults) {
            if (IsOneOf(one.subType, {TransportGuide, DeliveryGuide}))
                one.layOutSpare = std::bind(UnpricedGuide, one.kind, one.subType);
        }
        add(TemplateGroup::Receipts, ReceiptForm, {Receipt, Compensation});
        add(TemplateGroup::Rectifications, ReceiptForm, {CashVATRectification});
    }
    using namespace SupplierType;
    // ClientType and SupplierType share names such as Invoice; the block above keeps the two from
    // being open together.
    add(TemplateGroup::Purchases, PurchaseForm,
        {Invoice, CashPurchase, DebitNote, CreditNote, DeliveryGuide, ReturnNote, InternalIn, InternalOut,
         ConsignmentGuide});
    return defaults;
}

// Asks for no state, so an inactive template counts as present. The group is compared as text,
// hence the string.
bool HasTemplate(int company, const TDefault &like)
{
    return RowExists(
        "SELECT CIC_ID FROM CONFIG_IMPR_CAB"
        " WHERE CIC_ID_EMPRESA = :COMPANY AND CIC_TIPO = :KIND AND CIC_GRUPO = :GROUP_TEXT"
        " AND CIC_SUBTIPO = :SUB_TYPE",
        {{"COMPANY", company},
         {"KIND", TemplateTypeCode(like.kind)},
         {"GROUP_TEXT", QString::number(like.group)},
         {"SUB_TYPE", like.subType}});
}

// EnsureTemplates has asked HasTemplate already, but the answer may have changed before the row
// was locked, so it is asked again here.
void CopyToCompany(const TDefault &wanted, int company)
{
    TTransaction transaction;
    // Two workstations may print their first document at the same moment.
    if (!LockRow("EMPRESA", "ID_EMPRESA", company) || HasTemplate(company, wanted))
        return;
    // Make() marks its templates for the defaults' company, so the company is replaced before
    // storing. A spare goes in with its main template, in one transaction.
    for (TTemplate &copy : wanted.Make()) {
        copy.company = company;
        StoreTemplate(copy);
    }
    transaction.Commit();
}

}  // namespace

QList<TTemplate> DefaultTemplates()
{
    QList<TTemplate> all;
    for (const TDefault &one : Defaults())
        all << one.Make();
    return all;
}

void InstallDefaultTemplates()
{
    // One row under the defaults' company is proof enough, so the set has to be committed as a
    // whole. A recipe added to Defaults() later is not stored where a set exists, though
    // EnsureTemplates can still give it to a company.
    const auto installed = [] {
        return RowExists("SELECT 1 FROM CONFIG_IMPR_CAB WHERE CIC_ID_EMPRESA = :COMPANY",
                         {{"COMPANY", TTemplate::DefaultsCompany}});
    };
    if (installed())
        return;
    TTransaction transaction;
    // The first workstations may log in together.
    if (!LockRow("ZOR", "ID", 1) || installed())
        return;
    for (TTemplate &one : DefaultTemplates())
        StoreTemplate(one);
    transaction.Commit();
}

void EnsureTemplates(TTemplateKind kind, quint32 group, std::optional<int> subType)
{
    for (const TDefault &one : Defaults()) {
        // Without a sub-type each recipe is compared with its own and passes. HasTemplate comes
        // last, so only recipes that fit cost a query.
        if (one.kind == kind && one.group == group && one.subType == subType.value_or(one.subType)
            && !HasTemplate(CurrentCompanyId(), one))
            CopyToCompany(one, CurrentCompanyId());
    }
}
