#pragma once

#include "sales/form/saleask.h"
#include "sales/form/salepanel.h"

class QMenu;
class TDocumentoSaidaDlg;
struct TSourceKind;

// The commands that fill the form's sale from other documents, and a supplier order with the articles that are missing.
class TSaleSources : public TSalePanel
{
    Q_OBJECT

public:
    explicit TSaleSources(TDocumentoSaidaDlg &form);

    void btAssistenteClick();

private:
    using TCommand = void (TSaleSources::*)(const TSourceKind &);
    void AddItems(QMenu *menu, const std::vector<TSourceKind> &kinds, TCommand command);
    void ImportaDocClick(const TSourceKind &kind);
    void DuplicaDocClick(const TSourceKind &kind);
    void ChangeSale(const std::function<TVerdict()> &change);

    TDocumentoSaidaDlg &m_dialog;
    TSaleAsk m_ask;
};
