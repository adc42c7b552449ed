/*
 * Builds the keyboard selling screen and runs its import of an invoice into the sale that the
 * caller passes in. The constructor makes the type buttons and boxes, lays everything out, hides
 * three panels and ties both import buttons to TipoDocImportClick. That handler turns the sale
 * into a credit note, lets the user choose documents and hands them to ImportDocs.
 */
#include "dormant/pos/docposdlg.h"

#include "frame/forms/grlmessage.h"
#include "platform/forms/grid.h"
#include "sales/form/saleask.h"
#include "sales/import/saleimport.h"
#include "sales/import/sourcelists.h"

#include <QBoxLayout>
#include <QScopeGuard>

static const QStringList DocTypes{"Talão de Venda", "Venda a Dinheiro", "Orçamento", "Encomenda"};

TDocPosDlg::TDocPosDlg(TSale &sale, QWidget *owner) : TGrlForm(owner), m_sale(sale)
{
    setWindowTitle("POS (Venda a dinheiro)");
    // Must come before BuildLayout, which places chkTpDoc[0] to chkTpDoc[3] and would index an
    // empty list otherwise.
    MakeTypes();
    BuildLayout();
    for (QWidget *panel : std::initializer_list<QWidget *>{pTipoDoc, pConfig, pTpDocumentoImportar})
        panel->hide();
    const auto imports = [this](QPushButton *button, TClientType source) {
        connect(button, &QPushButton::clicked, this,
                [this, source] { TellFailureOf(this, [&] { TipoDocImportClick(source); }); });
    };
    imports(btImportaFatura, ClientType::Invoice);
    imports(btImportaSimplificada, ClientType::SimplifiedInvoice);
}

void TDocPosDlg::MakeTypes()
{
    auto *column = new QBoxLayout(QBoxLayout::BottomToTop, pTipoDoc);
    for (const QString &type : DocTypes) {
        // Counted before the button is added, so the first type gets key "1" and the fourth "4".
        // The same text serves the caption, the shortcut and the end of the box's name.
        const QString key = QString::number(typeButtons.size() + 1);
        QPushButton *button = typeButtons.emplace_back(Make<QPushButton>("", key + "  " + type));
        column->addWidget(button);
        addAction("", QKeySequence(key), button, &QPushButton::click);

        QCheckBox *box = chkTpDoc.emplace_back(Make<QCheckBox>(qPrintable("chkTpDoc" + key), type));
        box->setChecked(true);
        // Keeps at least one type checked: a click that clears the last box checks it again. The
        // signal is clicked, which setChecked does not emit, so the handler does not set itself
        // off.
        connect(box, &QCheckBox::clicked, this, [this, box] {
            if (std::ranges::none_of(chkTpDoc, &QCheckBox::isChecked))
                box->setChecked(true);
        });
    }
}

void TDocPosDlg::BuildLayout()
{
    const QStringList functions{"F1 Quantid.", "F2 Val.unit.",   "F3 Desconto",     "F4 Cliente",  "F5 Eliminar",
                                "F6 Emitir",   "F7 Abr.Gav.",    "F8 Doc.integral", "F9 Cancelar", "F10 Resumo",
                                "F11 Sair",    "F12 Utilizador", "C&onfigurar",     "&Caixa",      "Estornar"};
    SetLayout(Column{
        Row{"Nome:", Stretch, "NIF:", Stretch, "Total:", Stretch, "Troco:", Stretch},
        Fill(Row{
            Fill(Make<TGrid>("DBGridDump")),
            pTipoDoc,
            Group{pTpDocumentoImportar, btImportaSimplificada, btImportaFatura},
            Group{pConfig, Make<QCheckBox>("chkReimpDoc", "Reimprimir o último documento emitido"),
                  Row{Make<QCheckBox>("chkBloqAuto", "Bloquear automaticamente o terminal"),
                      Make<QSpinBox>("seBloqAutoSeg"), "Seg."},
                  Make<QCheckBox>("chkImpTalao", "Imprimir em talão"),
                  Group{"Tipos de documento a emitir", chkTpDoc[0], chkTpDoc[1], chkTpDoc[2], chkTpDoc[3]}},
        }),
        IdleButtons(*this, functions, 6),
    });
    resize(800, 600);
}

void TDocPosDlg::TipoDocImportClick(TClientType source)
{
    pTpDocumentoImportar->hide();
    TSaleAsk ask(m_sale, this);
    if (m_sale.doc.client == 0)
        return ask.Tell("Necessário escolher ficha de cliente!");
    if (!m_sale.doc.lines.rows.empty())
        return ask.Tell("O documento não pode ter nenhuma linha associada!");
    // Set before ImportKinds and ChooseDocsToImport, which are given the sale in this state.
    m_sale.doc.type = ClientType::CreditNote;
    m_sale.referencedDoc = 0;
    m_sale.emissionReason.clear();
    // Runs on every way out from here, an exception included. If no line arrived, the sale becomes
    // a cash sale; with lines it stays a credit note.
    const auto backToSelling = qScopeGuard([this] {
        if (m_sale.doc.lines.rows.empty())
            m_sale.doc.type = ClientType::CashSale;
    });
    const std::vector<TSourceKind> kinds = ImportKinds(m_sale);
    const QList<int> chosen = ChooseDocsToImport(m_sale, *std::ranges::find(kinds, source, &TSourceKind::type), this);
    if (const TVerdict refusal = ImportDocs(m_sale, source, chosen, ask))
        ShowRefusal(*refusal);
}
