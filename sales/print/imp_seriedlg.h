#pragma once

#include "documents/print/docfields.h"
#include "frame/forms/grlform.h"

#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QProgressBar>

// Prints a run of stored documents of one type: a range of numbers, one document, or a list.
class TImp_SerieDlg : public TGrlForm
{
    Q_OBJECT

public:
    struct TKind
    {
        int docType = 0;
        bool withSuppliers = false;  // in DOC_CAB_FORN
        QString caption = {};
        TPrintDoc print = {};
    };

    // Asks for a range, unless one of the next two is called.
    TImp_SerieDlg(const TKind &kind, QWidget *owner);
    void SetDocument(int code, qint64 number);
    // What follows a tab in a line of the description stands at the right.
    void SetList(const QList<int> &codes, const QString &description);

    QLabel *lbTpDoc = Make<QLabel>("lbTpDoc");
    QLabel *lbDe = Make<QLabel>("Label1", "De:");
    QLineEdit *nDe = Make<QLineEdit>("nDe");
    QLabel *lbA = Make<QLabel>("Label2", "a");
    QLineEdit *nA = Make<QLineEdit>("nA");
    QPlainTextEdit *fmDocs = Make<QPlainTextEdit>("fmDocs");
    QProgressBar *gDocs = Make<QProgressBar>("gDocs");
    QLabel *lbCount = Make<QLabel>("lbCount");
    QPushButton *btImprim = Make<QPushButton>("btImprim", "Im&primir");
    QPushButton *btTalao = Make<QPushButton>("btTalao", "&Talão");
    QPushButton *btCancel = Make<QPushButton>("btCancel", "&Cancelar");

protected:
    // While a run goes on, closing asks it to stop.
    bool OnCloseQuery() override;

private:
    void HideRange();
    QList<int> CodesInRange() const;
    void ImprimClick(bool ticket);
    void Run(const QList<int> &codes, bool ticket);

    TKind m_kind;
    std::optional<QList<int>> m_codes;
    bool m_single = false;
    bool m_running = false;
    bool m_stop = false;
};
