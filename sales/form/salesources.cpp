/*
 * Builds the menus for importing and duplicating documents, and runs their commands and the one
 * that adds missing articles to a supplier order. Each menu item keeps its own source kind and
 * passes it to the method that AddItems was given. The three commands go through ChangeSale, which
 * takes the form's input, runs the change on the shared sale, shows the result and tells a
 * refusal.
 */
#include "sales/form/salesources.h"

#include "frame/company/documentchecks.h"
#include "frame/company/modules.h"
#include "frame/login/authorisation.h"
#include "sales/form/documentosaidadlg.h"
#include "sales/form/salelineentry.h"
#include "sales/form/salelinemenu.h"
#include "sales/import/saleduplicate.h"
#include "sales/import/saleimport.h"
#include "sales/import/sourcelists.h"

// What is no longer issued is offered only to a company that has some.
static void HideUnused(const QMenu *menu)
{
    QSet<int> unused = UnusedClosedTypes();
    if (!ModuleInUse(TModule::Consignments))
        unused << ClientType::ConsignmentGuide;
    // Visibility is set both ways, so a type that has come into use shows again. A separator has
    // no data and is looked up as 0.
    for (QAction *item : menu->actions())
        item->setVisible(!unused.contains(item->data().toInt()));
}

TSaleSources::TSaleSources(TDocumentoSaidaDlg &form)
    : TSalePanel(form.Sale(), &form), m_dialog(form), m_ask(m_sale, &form)
{
    AddItems(form.lineMenu->Importar1, ImportKinds(m_sale), &TSaleSources::ImportaDocClick);
    AddItems(form.lineMenu->Duplicar1, DuplicateKinds(m_sale), &TSaleSources::DuplicaDocClick);
    // Only then, since few sales are made from others.
    connect(form.lineMenu->Duplicar1, &QMenu::aboutToShow, this,
            [menu = form.lineMenu->Duplicar1] { HideUnused(menu); });
}

void TSaleSources::AddItems(QMenu *menu, const std::vector<TSourceKind> &kinds, TCommand command)
{
    int group = kinds.empty() ? 0 : kinds.front().group;
    for (const TSourceKind &kind : kinds) {
        // The exchange stores the new group and returns the previous one. Groups 1, 1, 2 get one
        // separator, before the third item; starting from the first group keeps a separator off
        // the top.
        if (std::exchange(group, kind.group) != kind.group)
            menu->addSeparator();
        QAction *item = Make<QAction>(kind.item, kind.caption);
        item->setData(int(kind.type));
        menu->addAction(item);
        // The kind is copied into the lambda, since the reference points into the caller's vector,
        // which need not outlive this call.
        On(item, &QAction::triggered, [=, this] { (this->*command)(kind); });
    }
}

void TSaleSources::ImportaDocClick(const TSourceKind &kind)
{
    ChangeSale([&]() -> TVerdict {
        // A filled verdict is a refusal, an empty one lets the work go on. Checking first spares
        // the user a choice that could not be used.
        if (const TVerdict refusal = CheckImportPossible(m_sale))
            return refusal;
        return ImportDocs(m_sale, kind.type, ChooseDocsToImport(m_sale, kind, m_form), m_ask);
    });
}

void TSaleSources::DuplicaDocClick(const TSourceKind &kind)
{
    ChangeSale([&] {
        const QList<int> codes = ChooseDocsToDuplicate(m_sale, kind, m_form);
        // Choosing nothing gives an empty verdict, so the command ends without a message.
        return codes.isEmpty() ? TVerdict() : DuplicateDocs(m_sale, kind.type, codes, m_ask);
    });
}

void TSaleSources::btAssistenteClick()
{
    const TButtonGuard guard(m_dialog.btAssistente);
    if (!guard)
        return;
    ChangeSale([this]() -> TVerdict {
        if (m_sale.doc.client <= 0)
            return TRefusal{"Indicar o fornecedor"};
        return AddProposedLines(m_sale, ChooseMissingArticles(m_sale.doc, m_form), m_ask);
    });
}

// The form shows what the sale has got, also when the change ends half-way.
void TSaleSources::ChangeSale(const std::function<TVerdict()> &change)
{
    if (!m_dialog.TakeInput())
        return;
    const size_t before = m_sale.doc.lines.rows.size();
    // Stays empty when the change ends before it returns, so no refusal is told on top of the
    // failure.
    TVerdict refusal;
    TellFailureOf(m_form, [&] { refusal = change(); });
    if (m_sale.doc.lines.rows.size() != before)
        m_form->MarkModified();
    m_dialog.ShowFilledSale();
    // A refusal without text stops the change silently.
    if (refusal && !refusal->text.isEmpty())
        m_ask.Tell(refusal->text);
}
