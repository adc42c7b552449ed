#pragma once

#include "frame/company/doctypes.h"

#include <QWidget>

#include <span>

class QListWidget;
class QListWidgetItem;
class QPushButton;

enum class TDocGroup { Clients, Suppliers };

// A kind of document that the user lists and issues.
struct TDocKind
{
    TDocGroup group;
    int docType;  // TIPOS_DOCUMENTO.CODIGO_TIPO
    int right;    // the right that a user may lack
    QString caption;
    QString glyph;

    // Supplier orders are written by the sales form and kept with the client documents.
    bool KeptWithClients() const { return group == TDocGroup::Clients || docType == ClientType::SupplierOrder; }
    QString PartyCaption() const { return group == TDocGroup::Clients ? "Cliente" : "Fornecedor"; }
};

std::span<const TDocKind> DocKinds();

// The navigation on the left of the main window: the status overview, and the kinds of documents of clients and of
// suppliers.
class TDocBar : public QWidget
{
    Q_OBJECT

public:
    explicit TDocBar(QWidget *parent = nullptr);

    // Shows the kinds that the company uses and greys those that the user has no right to.
    void Reload();
    // Null while the overview is selected.
    const TDocKind *Current() const { return m_current; }
    void Select(const TDocKind *kind);
    // The overview or, for a user who may not see it, the first kind of documents that he may.
    void SelectFirst();

Q_SIGNALS:
    void KindSelected(const TDocKind *kind);

private:
    void ShowGroup(TDocGroup group);
    void GroupClicked(TDocGroup group);
    void ItemClicked(QListWidgetItem *item);
    void MarkCurrent();

    QPushButton *m_overview;
    QPushButton *m_clients;
    QPushButton *m_suppliers;
    QListWidget *m_kinds;
    TDocGroup m_group = TDocGroup::Clients;
    const TDocKind *m_current = nullptr;
};
