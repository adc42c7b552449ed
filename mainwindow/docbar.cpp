#include "mainwindow/docbar.h"

#include "frame/company/company.h"
#include "frame/company/modules.h"
#include "frame/data/sql.h"
#include "frame/forms/glyphs.h"
#include "frame/users/rights.h"
#include "platform/forms/layout.h"

#include <QListWidget>
#include <QPushButton>

std::span<const TDocKind> DocKinds()
{
    using enum TDocGroup;
    static const TDocKind kinds[] = {
        {Clients, 1, 100, "Faturas", "doc-invoice"},
        {Clients, 2, 101, "Vendas a dinheiro", "doc-cash"},
        {Clients, 8, 102, "Guias de remessa", "doc-delivery"},
        {Clients, 7, 103, "Guias de transporte", "doc-transport"},
        {Clients, 4, 104, "Notas de crédito", "doc-credit"},
        {Clients, 3, 105, "Notas de débito", "doc-debit"},
        {Clients, 6, 106, "Faturas pró-forma", "doc-proforma"},
        {Clients, 5, 107, "Orçamentos", "doc-quote"},
        {Clients, 9, 108, "Notas de devolução", "doc-return"},
        {Clients, 10, 109, "Saídas internas", "doc-out"},
        {Clients, 11, 110, "Entradas internas", "doc-in"},
        {Clients, 12, 111, "Talões de venda", "doc-ticket"},
        {Clients, 14, 112, "Encomendas", "doc-order"},
        {Clients, 96, 113, "Guias consignação", "doc-consignment"},
        {Clients, 16, 114, "Faturas simplificadas", "doc-simple"},
        {Suppliers, 1, 200, "Faturas", "doc-invoice"},
        {Suppliers, 2, 201, "Vendas a dinheiro", "doc-cash"},
        {Suppliers, 3, 203, "Notas de débito", "doc-debit"},
        {Suppliers, 4, 204, "Notas de crédito", "doc-credit"},
        {Suppliers, 8, 205, "Guias de remessa", "doc-delivery"},
        {Suppliers, 9, 206, "Notas de devolução", "doc-return"},
        {Suppliers, 21, 207, "Entradas", "doc-in"},
        {Suppliers, 22, 208, "Saídas", "doc-out"},
        {Suppliers, 96, 209, "Guias consignação", "doc-consignment"},
        {Suppliers, 24, 210, "Encomendas", "doc-order"},
    };
    return kinds;
}

// Kinds that were closed by law or belong to an optional module are offered only to a company that has them.
static bool InUse(const TDocKind &kind)
{
    if (kind.docType == 96)
        return ModuleInUse(TModule::Consignments);
    const bool old = kind.group == TDocGroup::Clients && (kind.docType == 2 || kind.docType == 12);
    if (!old)
        return true;
    const QString condition =
        "ID_EMPRESA = " + QString::number(Company().id) + " AND CODIGO_TIPO = " + QString::number(kind.docType);
    return !GetFldVal("DOC_CAB_CLI", condition, "FIRST 1 CODIGO_DOCUMENTO").isNull();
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
        button->setCheckable(true);
        button->setAutoDefault(false);
    }
    m_kinds->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_kinds->setFrameShape(QFrame::NoFrame);
    m_kinds->setIconSize(QSize(18, 18));
    m_overview->setIcon(ResGlyph("overview"));
    setFixedWidth(fontMetrics().horizontalAdvance("Faturas simplificadas") + 90);

    BuildLayout(this, Column{m_overview, Space(6), Row{m_clients, m_suppliers}, Fill(m_kinds)});
    layout()->setContentsMargins(8, 12, 8, 8);

    connect(m_overview, &QPushButton::clicked, this, [this] { Select(nullptr); });
    connect(m_clients, &QPushButton::clicked, this, [this] { ShowGroup(TDocGroup::Clients); });
    connect(m_suppliers, &QPushButton::clicked, this, [this] { ShowGroup(TDocGroup::Suppliers); });
    connect(m_kinds, &QListWidget::itemClicked, this, &TDocBar::ItemClicked);
    connect(m_kinds, &QListWidget::itemActivated, this, &TDocBar::ItemClicked);
}

void TDocBar::Reload()
{
    m_kinds->clear();
    for (const TDocKind &kind : DocKinds()) {
        if (kind.group != m_group || !InUse(kind))
            continue;
        auto *item = new QListWidgetItem(ResGlyph(kind.glyph), kind.caption, m_kinds);
        item->setData(Qt::UserRole, QVariant::fromValue(&kind));
        if (!HasOtherRight(kind.right)) {
            item->setFlags(Qt::NoItemFlags);
            item->setToolTip("Sem acesso a estes documentos.");
        }
    }
    MarkCurrent();
}

void TDocBar::ShowGroup(TDocGroup group)
{
    if (m_group != group) {
        m_group = group;
        Reload();
    }
    MarkCurrent();
}

void TDocBar::ItemClicked(QListWidgetItem *item)
{
    if (item->flags() & Qt::ItemIsEnabled)
        Select(item->data(Qt::UserRole).value<const TDocKind *>());
}

void TDocBar::Select(const TDocKind *kind)
{
    m_current = kind;
    if (kind)
        ShowGroup(kind->group);
    MarkCurrent();
    Q_EMIT KindSelected(kind);
}

void TDocBar::MarkCurrent()
{
    m_overview->setChecked(!m_current);
    m_clients->setChecked(m_group == TDocGroup::Clients);
    m_suppliers->setChecked(m_group == TDocGroup::Suppliers);
    m_kinds->setCurrentRow(-1);
    for (int row = 0; m_current && row < m_kinds->count(); ++row)
        if (m_kinds->item(row)->data(Qt::UserRole).value<const TDocKind *>() == m_current)
            m_kinds->setCurrentRow(row);
}
