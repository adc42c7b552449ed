/*
 * Edits, previews and prints the page layout stored for each type of document. Choosing a type
 * reads its layout into m_layout, from which ShowElement fills the grid, the controls and the
 * picture. A change in a control redraws the picture from Edited(), a copy with the selected
 * element replaced, while m_layout itself changes once Store has written to the database. Testar
 * and btImprimir both end in Preview, the first with the page as edited, the second with a table
 * of the elements in m_layout.
 */
#include "dormant/layouts/configdocsdlg.h"

#include "frame/company/doctypes.h"
#include "frame/forms/grlmessage.h"
#include "platform/database/databaseerror.h"
#include "printing/designer/documentdesigns.h"
#include "printing/designer/newparts.h"
#include "printing/preview/grlimpres.h"
#include "printing/render/grlcfgdocrep.h"

// The combo box lists these in this order, so the first is shown on opening. The type goes along
// as item data, which DocType() reads back.
static constexpr std::pair<TClientType, const char *> DocTypes[] = {
    {ClientType::Invoice, "Fatura"},
    {ClientType::CashSale, "Venda a Dinheiro"},
    {ClientType::DebitNote, "Nota de Débito"},
    {ClientType::CreditNote, "Nota de Crédito"},
    {ClientType::Quote, "Orçamento"},
    {ClientType::ProForma, "Fatura Pro-Forma"},
    {ClientType::TransportGuide, "Guia de Transporte"},
    {ClientType::DeliveryGuide, "Guia de Remessa"},
    {ClientType::ReturnNote, "Nota de Devolução"},
    {ClientType::InternalOut, "Documento Interno de Saída"},
    {ClientType::InternalIn, "Documento Interno de Entrada"},
    {ClientType::Order, "Encomenda de Clientes"},
    {ClientType::SupplierOrder, "Encomenda a Fornecedores"},
    {ClientType::ConsignmentGuide, "Guia de Consignação"},
};

// Gives the cells in the order of DBGridLista's headings, and the printed list finds them by the
// same position. A visible element at 10, 20 sized 50 by 4 gives its description, S, 10, 20, 50,
// 4.
static QStringList TextsOf(const TLayoutElement &element)
{
    QStringList texts{element.description, element.visible ? "S" : "N"};
    for (const int length : {element.box.left(), element.box.top(), element.box.width(), element.box.height()})
        texts << QString::number(length);
    return texts;
}

TConfigDocsDlg::TConfigDocsDlg(QWidget *owner) : TGrlForm(owner)
{
    constexpr int LongestSide = 297;
    BuildLayout();
    lbAviso->setWordWrap(true);
    lbAviso->setText(
        "Este é o esquema de página antigo, sem ATCUD nem código QR. Os documentos já não são impressos "
        "com ele: desenhe-os no Configurador de modelos.");
    // TipoDoc is connected further down, so filling it reads no layout yet; the call of
    // TipoDocClick at the end does that once.
    for (const auto &[type, name] : DocTypes)
        TipoDoc->addItem(name, type);
    DBGridLista->setSelectionMode(QAbstractItemView::SingleSelection);
    for (QSpinBox *length : {Eskerda, Topo, comp, altura}) {
        // A spin box clamps what it is given, so a stored length outside 0 to 297 would show as
        // the nearest limit.
        length->setRange(0, LongestSide);
        connect(length, &QSpinBox::valueChanged, this, &TConfigDocsDlg::ReportamUs);
    }
    connect(Visivel, &QCheckBox::toggled, this, &TConfigDocsDlg::ReportamUs);
    connect(TipoDoc, &QComboBox::currentIndexChanged, this, &TConfigDocsDlg::TipoDocClick);
    connect(DBGridLista, &TDesignList::SelectionChosen, this, [this] {
        // The key is the row's index in m_layout; with nothing selected the current element stays.
        m_current = DBGridLista->SelectedKeys().value(0, m_current);
        ShowElement();
    });
    connect(OK, &QPushButton::clicked, this, [this] { Store(Edited()); });
    connect(Repor, &QPushButton::clicked, this, &TConfigDocsDlg::ReporClick);
    // The page already holds its sample texts, so one row without columns is enough.
    connect(Testar, &QPushButton::clicked, this, [this] { Preview(OlderLayoutTemplate(Edited(), DocType()), {{}}); });
    connect(btImprimir, &QPushButton::clicked, this, &TConfigDocsDlg::btImprimirClick);
    connect(btModelos, &QPushButton::clicked, this,
            [] { ExecCfgDoc(DocumentDesign(TemplateGroup::Sales, TTemplateKind::Document)); });
    SetDefaultButton(OK);
    SetCancelButton(Fechar);
    SetModalResult(Fechar, mrCancel);
    IgnoreInputOf(TipoDoc);
    resize(1000, 680);
    TipoDocClick();
}

void TConfigDocsDlg::BuildLayout()
{
    SetLayout(Column{
        Row{Fill(lbAviso), btModelos},
        Fill(Row{
            Column{
                Fields{{"Tipo de Documento:", TipoDoc}},
                Fill(DBGridLista),
                Group{"Propriedade a editar: (Milimetros)", Visivel,
                      Grid{
                          {"Valor esquerda", Eskerda, "Valor comprimento", comp},
                          {"Valor topo", Topo, "Valor altura", altura},
                      }},
            },
            Fill(QuickRep1),
        }),
        Row{OK, Repor, Testar, btImprimir, Stretch, Fechar},
    });
}

void TConfigDocsDlg::TipoDocClick()
{
    setWindowTitle("Configuração da impressão de documentos [" + TipoDoc->currentText() + "]");
    m_layout = ReadOlderLayout(DocType());
    // The old index may lie beyond the end of the layout just read.
    m_current = 0;
    ShowElement();
}

void TConfigDocsDlg::ShowElement()
{
    QList<TDesignList::TListed> rows;
    for (const TLayoutElement &element : std::as_const(m_layout))
        rows.append({int(rows.size()), TextsOf(element)});
    DBGridLista->ShowRows(rows, {m_current});

    // There must be an element at m_current; for a type with nothing stored, ReadOlderLayout
    // supplies the usual elements.
    const TLayoutElement &element = m_layout.at(m_current);
    Visivel->setChecked(element.visible);
    Eskerda->setValue(element.box.left());
    Topo->setValue(element.box.top());
    comp->setValue(element.box.width());
    altura->setValue(element.box.height());
    // The setters signal only a value that differs, so a new type whose first element has the same
    // values would otherwise keep the picture of the former type.
    ReportamUs();
    MarkSaved();
}

TOlderLayout TConfigDocsDlg::Edited() const
{
    TOlderLayout layout = m_layout;
    layout[m_current].visible = Visivel->isChecked();
    layout[m_current].box = {Eskerda->value(), Topo->value(), comp->value(), altura->value()};
    return layout;
}

void TConfigDocsDlg::ReportamUs()
{
    QuickRep1->ShowTemplate(OlderLayoutTemplate(Edited(), DocType()));
}

void TConfigDocsDlg::Store(const TOlderLayout &layout)
{
    // On a database error m_layout and the controls stay as they are, so the user can apply again.
    try {
        WriteOlderLayout(DocType(), layout);
    } catch (const EDatabaseError &error) {
        ShowGrlMessage("Erro ao guardar a configuração.\r" + error.Text(), GrlKind::Error);
        return;
    }
    m_layout = layout;
    ShowElement();
}

void TConfigDocsDlg::ReporClick()
{
    const int answer = ShowGrlMessage("Deseja repor todo o documento?\r\r\"Não\" repõe só o elemento selecionado.",
                                      GrlKind::Confirmation, gbYes | gbNo | gbCancel | gbEnterCancel);
    if (answer == mrCancel)
        return;
    // Starts from m_layout, not from Edited(), so values not yet applied are dropped. An element
    // that is reset also becomes visible again, and the result is stored at once.
    TOlderLayout layout = m_layout;
    for (int index = 0; index < layout.size(); ++index) {
        if (answer == mrYes || index == m_current) {
            layout[index].box = layout[index].usualBox;
            layout[index].visible = true;
        }
    }
    Store(layout);
}

// The fields of the page are the columns of the rows, by their position.
void TConfigDocsDlg::Preview(const TTemplate &page, const QList<QStringList> &rows)
{
    int row = 0;
    // The callback refers to the local row and to rows, so it may be called only while this method
    // runs. NextRow counts from 1, so 1 selects index 0, and a position outside the rows or
    // columns gives an empty text.
    TGrlCfgDocRep renderer(page, [&](const TTemplateCall &call, QVariant &value, QImage &) {
        if (call.pass == TTemplatePass::Start) {
            row = 0;
            value = rows.size();
        } else if (call.pass == TTemplatePass::NextRow) {
            row = value.toInt() - 1;
        } else if (call.pass == TTemplatePass::Value) {
            value = rows.value(row).value(call.fieldId);
        }
    });
    GrlImpres->SetQuickRep(renderer.QRConfDoc, {.title = windowTitle()});
}

void TConfigDocsDlg::btImprimirClick()
{
    constexpr double Line = 5;
    constexpr double DescriptionWidth = 90;
    constexpr double NumberWidth = 16;
    TTemplate page;
    page.Zone(TZone::PageHeader).height = 2 * Line;
    page.Zone(TZone::ColumnHeader).height = page.Zone(TZone::Detail).height = Line;
    page.items << NewTextItem({page.kind, TZone::PageHeader}, windowTitle());
    // Each column starts where the one before it ends: the description takes 0 to 90 and the five
    // narrow columns 16 each, so the last ends at 170.
    double left = 0;
    for (int column = 0; column < DBGridLista->model()->columnCount(); ++column) {
        const QString heading = DBGridLista->model()->headerData(column, Qt::Horizontal).toString();
        TTemplateItem cell{.code = "CC",
                           .box = {left, 0, column == 0 ? DescriptionWidth : NumberWidth, Line},
                           .description = heading,
                           .fieldId = column,
                           .sizing = TTemplateItem::Fixed,
                           .alignment = column == 0 ? Qt::AlignLeft : Qt::AlignRight};
        // The cell goes in twice: first as the value that fieldId picks from the row, then changed
        // into the bold heading of its column.
        page.items << cell;
        cell.code = "T.";
        cell.zone = TZone::ColumnHeader;
        cell.bold = true;
        page.items << cell;
        left = cell.box.right();
    }
    QList<QStringList> rows;
    for (const TLayoutElement &element : std::as_const(m_layout))
        rows << TextsOf(element);
    Preview(page, rows);
}
