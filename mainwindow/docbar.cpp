/*
 * Runs the side bar from which the user opens the status overview or one kind of client or
 * supplier document. Two values hold its state: m_group, the group whose kinds are listed, and
 * m_current, the kind chosen, null for the overview. Every choice goes through Select, which
 * stores it, brings up its group, sets the marks and then emits KindSelected. Reload fills the
 * list from the kinds the company has and the rights the user has, and MarkCurrent brings the
 * buttons and the list in line with the state.
 */
#include "mainwindow/docbar.h"

#include "frame/company/company.h"
#include "frame/company/documentchecks.h"
#include "frame/company/modules.h"
#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"
#include "frame/users/rights.h"
#include "mainwindow/overviewpage.h"
#include "platform/forms/layout.h"

#include <QListWidget>
#include <QPushButton>

std::span<const TDocKind> DocKinds()
{
    using enum TDocGroup;
    // Each kind is known by its address in this table: list items, m_current and KindSelected all
    // carry pointers to it. It must therefore stay static and not be copied. The number after the
    // type is the right that Reload and FirstKind look for among those withheld.
    static const TDocKind kinds[] = {
        {Clients, ClientType::Invoice, 100, "Faturas", "doc-invoice"},
        {Clients, ClientType::CashSale, 101, "Vendas a dinheiro", "doc-cash"},
        {Clients, ClientType::DeliveryGuide, 102, "Guias de remessa", "doc-delivery"},
        {Clients, ClientType::TransportGuide, 103, "Guias de transporte", "doc-transport"},
        {Clients, ClientType::CreditNote, 104, "Notas de crédito", "doc-credit"},
        {Clients, ClientType::DebitNote, 105, "Notas de débito", "doc-debit"},
        {Clients, ClientType::ProForma, 106, "Faturas pró-forma", "doc-proforma"},
        {Clients, ClientType::Quote, 107, "Orçamentos", "doc-quote"},
        {Clients, ClientType::ReturnNote, 108, "Notas de devolução", "doc-return"},
        {Clients, ClientType::InternalOut, 109, "Saídas internas", "doc-out"},
        {Clients, ClientType::InternalIn, 110, "Entradas internas", "doc-in"},
        {Clients, ClientType::SalesTicket, 111, "Talões de venda", "doc-ticket"},
        {Clients, ClientType::Order, 112, "Encomendas", "doc-order"},
        {Clients, ClientType::ConsignmentGuide, 113, "Guias consignação", "doc-consignment"},
        {Clients, ClientType::SimplifiedInvoice, 114, "Faturas simplificadas", "doc-simple"},
        {Suppliers, SupplierType::Invoice, 200, "Faturas", "doc-invoice"},
        {Suppliers, SupplierType::CashPurchase, 201, "Vendas a dinheiro", "doc-cash"},
        {Suppliers, SupplierType::DebitNote, 203, "Notas de débito", "doc-debit"},
        {Suppliers, SupplierType::CreditNote, 204, "Notas de crédito", "doc-credit"},
        {Suppliers, SupplierType::DeliveryGuide, 205, "Guias de remessa", "doc-delivery"},
        {Suppliers, SupplierType::ReturnNote, 206, "Notas de devolução", "doc-return"},
        {Suppliers, SupplierType::InternalIn, 207, "Entradas", "doc-in"},
        {Suppliers, SupplierType::InternalOut, 208, "Saídas", "doc-out"},
        {Suppliers, SupplierType::ConsignmentGuide, 209, "Guias consignação", "doc-consignment"},
        {Suppliers, ClientType::SupplierOrder, 210, "Encomendas", "doc-order"},
    };
    return kinds;
}

// Kinds that were closed by law or belong to an optional module are offered only to a company that has them.
static std::vector<const TDocKind *> OfferedKinds(TDocGroup group)
{
    const bool consignments = ModuleInUse(TModule::Consignments);
    // Only client types are compared with those closed by law; the supplier group gets an empty
    // set.
    const QSet<int> unused = group == TDocGroup::Clients ? UnusedClosedTypes() : QSet<int>();
    std::vector<const TDocKind *> offered;
    for (const TDocKind &kind : DocKinds()) {
        if (kind.group == group && !unused.contains(kind.docType)
            && (consignments || kind.docType != ClientType::ConsignmentGuide))
            offered.push_back(&kind);
    }
    return offered;
}

TDocBar::TDocBar(QWidget *parent)
    : QWidget(parent)
    , m_overview(new QPushButton("Ponto de situação", this))
    , m_clients(new QPushButton("Clientes", this))
    , m_suppliers(new QPushButton("Fornecedores", this))
    , m_kinds(new QListWidget(this))
{
    setObjectName("opBar");
    setAttribute(Qt::WA_StyledBackground);
    m_overview->setObjectName("opBarOverview");
    m_clients->setObjectName("opBarClients");
    m_suppliers->setObjectName("opBarSuppliers");
    m_kinds->setObjectName("opBarKinds");
    for (QPushButton *button : {m_overview, m_clients, m_suppliers}) {
        // A click toggles a checkable button by itself, even to unchecked when it is the current
        // one. MarkCurrent, which runs after each of these clicks, puts the right state back.
        button->setCheckable(true);
        button->setAutoDefault(false);
        button->setProperty("bare", true);
    }
    m_kinds->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_kinds->setFrameShape(QFrame::NoFrame);
    m_kinds->setIconSize(QSize(18, 18));
    m_overview->setIcon(ResGlyph("overview"));
    // Follows the font: the width of the longest caption plus a fixed allowance for icon and
    // margins.
    setFixedWidth(fontMetrics().horizontalAdvance("Faturas simplificadas") + 90);

    BuildLayout(this, Column{m_overview, Space(6), Row{Fill(m_clients, 2), Fill(m_suppliers, 3)}, Fill(m_kinds)});
    layout()->setContentsMargins(8, 12, 8, 8);

    connect(m_overview, &QPushButton::clicked, this, [this] { Select(nullptr); });
    connect(m_clients, &QPushButton::clicked, this, [this] { GroupClicked(TDocGroup::Clients); });
    connect(m_suppliers, &QPushButton::clicked, this, [this] { GroupClicked(TDocGroup::Suppliers); });
    connect(m_kinds, &QListWidget::itemClicked, this, &TDocBar::ItemClicked);
    // Activation adds the keyboard to the mouse. A double click can report the same kind more than
    // once, so a receiver of KindSelected must cope with repeats.
    connect(m_kinds, &QListWidget::itemActivated, this, &TDocBar::ItemClicked);
}

// The constructor leaves the list empty and ShowGroup fills it only when the group changes, so
// this has to be called once at the start, and again when rights or modules change.
void TDocBar::Reload()
{
    // Read as a whole before anything changes: a failure must not leave half a bar.
    std::vector<std::pair<const TDocKind *, bool>> kinds;
    const QSet<int> withheld = WithheldRights();
    for (const TDocKind *kind : OfferedKinds(m_group))
        kinds.emplace_back(kind, !withheld.contains(kind->right));
    m_overview->setEnabled(MayUseOverview());
    m_overview->setToolTip(m_overview->isEnabled() ? QString() : "Sem acesso ao ponto de situação.");
    m_kinds->clear();
    for (const auto &[kind, allowed] : kinds) {
        auto *item = new QListWidgetItem(ResGlyph(kind->glyph), kind->caption, m_kinds);
        item->setData(Qt::UserRole, QVariant::fromValue(kind));
        if (!allowed) {
            // A kind without the right stays visible but cannot be chosen; its tooltip gives the
            // reason.
            item->setFlags(Qt::NoItemFlags);
            item->setToolTip("Sem acesso a estes documentos.");
        }
    }
    // Clearing the list took the marked row with it.
    MarkCurrent();
}

void TDocBar::ShowGroup(TDocGroup group)
{
    if (m_group != group) {
        m_group = group;
        Reload();
    }
    // Also needed when the group is the same, since the click has already toggled its button.
    MarkCurrent();
}

// Null where the user may see none.
static const TDocKind *FirstKind(TDocGroup group)
{
    const std::vector<const TDocKind *> kinds = OfferedKinds(group);
    const auto first = std::ranges::find_if(
        kinds, [withheld = WithheldRights()](const TDocKind *kind) { return !withheld.contains(kind->right); });
    return first == kinds.end() ? nullptr : *first;
}

// Both groups have "Faturas": the list of one must not stay beside the bar of the other.
void TDocBar::GroupClicked(TDocGroup group)
{
    ShowGroup(group);
    // From the overview only the list changes and the overview stays open. With a document kind
    // open, the first permitted kind of the new group replaces it; if there is none, the null from
    // FirstKind leads to the overview.
    if (m_current && m_current->group != group)
        Select(FirstKind(group));
}

void TDocBar::SelectFirst()
{
    const TDocKind *kind = nullptr;
    for (const TDocGroup group : {TDocGroup::Clients, TDocGroup::Suppliers}) {
        // Whoever may use the overview starts there, with kind left null. Others get the first
        // permitted client kind, or failing that the first supplier kind. Null is also what comes
        // out when neither group has one, so it does not prove a right to the overview.
        if (!kind && !MayUseOverview())
            kind = FirstKind(group);
    }
    Select(kind);
}

void TDocBar::ItemClicked(QListWidgetItem *item)
{
    // Kinds without the right were given no flags in Reload, so choosing them does nothing.
    if (item->flags() & Qt::ItemIsEnabled)
        Select(item->data(Qt::UserRole).value<const TDocKind *>());
}

void TDocBar::Select(const TDocKind *kind)
{
    // Stored before ShowGroup, whose marks already depend on it.
    m_current = kind;
    if (kind)
        ShowGroup(kind->group);
    // For the overview ShowGroup is not called, so the marks have to be set here.
    MarkCurrent();
    // Comes last, so that receivers find the bar already showing the new choice. It is sent even
    // when the kind has not changed.
    Q_EMIT KindSelected(kind);
}

void TDocBar::MarkCurrent()
{
    m_overview->setChecked(!m_current);
    m_clients->setChecked(m_group == TDocGroup::Clients);
    m_suppliers->setChecked(m_group == TDocGroup::Suppliers);
    // The mark is taken off first, because the current kind may belong to the group not listed,
    // and then no row may stay marked. Setting the row from code does not emit itemClicked, so
    // this does not lead back into Select.
    m_kinds->setCurrentRow(-1);
    for (int row = 0; m_current && row < m_kinds->count(); ++row)
        if (m_kinds->item(row)->data(Qt::UserRole).value<const TDocKind *>() == m_current)
            m_kinds->setCurrentRow(row);
}
