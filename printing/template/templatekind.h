#pragma once

enum class TTemplateKind { Labels, Cards, Document, PvcCards, Ticket };

// The groups of the program's own templates. A list window has one of its own, made of its name.
namespace TemplateGroup {
constexpr unsigned Sales = 1;      // of labels: clients
constexpr unsigned Purchases = 2;  // of labels: suppliers
constexpr unsigned Articles = 3;
constexpr unsigned Receipts = 11;
constexpr unsigned Rectifications = 12;
}  // namespace TemplateGroup
