/*
 * Lists the company's clients that pass the filters and prints address labels for the current one
 * or for all rows. Each change of filter or order leads to LoadClients, which rebuilds the query,
 * refills the grid and switches the print buttons. Printing doesn't query again: LabelOf reads the
 * grid's rows, so the labels follow the order and filters on screen. The chosen format decides the
 * sheet, and with it how far the starting row may go.
 */
#include "reports/labels/maildlg.h"

#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"
#include "frame/start/session.h"
#include "platform/paper/report.h"
#include "platform/text/text1252.h"

// Even if each of the 30 characters took an escape, the pattern with its two percent signs would
// have 62, which fits the VARCHAR(100) in Contains.
static constexpr int FilterSize = 30;

// The order texts go into ORDER BY as they stand, so each must be valid there for the SELECT in
// LoadClients.
static const struct
{
    const char *caption;
    const char *order;
} OrderKeys[] = {{"Código Postal", "CODIGO_POSTAL"},
                 {"Localidade", "LOCALIDADE COLLATE WIN_PTBR"},
                 {"Nº Cliente", "NUMERO"},
                 {"Nome", "NOME COLLATE WIN_PTBR"}};

// Whatever its capitals and accents.
static QString Contains(const QString &column, const QString &typed, TParams &params)
{
    // An empty filter adds neither a condition nor a parameter.
    if (typed.isEmpty())
        return {};
    // The column's name is also the parameter's. "silva" for NOME sets :NOME to "%silva%", so one
    // statement can hold only one such filter per column.
    params.Set(column, '%' + LikeEscaped(StorableText(typed)) + '%');
    return QString(" AND %1 COLLATE WIN_PTBR LIKE CAST(:%1 AS VARCHAR(100)) ESCAPE '\\'").arg(column);
}

// The signals are connected after the controls are filled, so that filling them runs no queries.
// That is why ShowFormat and LoadClients are called here once by hand.
TMailDlg::TMailDlg(QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Mail para Clientes");
    BuildLayout();
    SetUpControls();
    ConnectControls();
    ShowFormat();
    LoadClients();
    DBGrid1->setFocus();
    resize(920, 640);
}

void TMailDlg::BuildLayout()
{
    SetLayout(Column{
        Row{
            Fill(Group{"Filtros", Fields{{"Nome", edNome}, {"Tipo Cliente", Tipo}, {"Localidade", edLocalidade}}}),
            Group{"Ordenado por", Fields{{"1º", cbOrdem1}, {"2º", cbOrdem2}}, Stretch},
        },
        Fill(DBGrid1),
        Group{"Dimensões das etiquetas (Largura x Altura x Nº por página A4)",
              Row{rbFormato1, rbFormato2, rbFormato3, Stretch, lbPrimeira, "linha", spLinha, "coluna", spColuna}},
        Row{lbClientes, Stretch, btImprimirUm, btImprimirTodos, btFechar},
    });
}

void TMailDlg::SetUpControls()
{
    edNome->setMaxLength(FilterSize);
    edLocalidade->setMaxLength(FilterSize);
    // The leading entry has key 0, which LoadClients takes as no condition on the type.
    Tipo->SetChoices({.table = "TIPOS_CLIENTE",
                      .key = "CODIGO_TIPO",
                      .activeColumn = "TPC_ATIVO",
                      .leading = {{"< Todos >", 0}},
                      .orderBy = "CODIGO_TIPO"});
    // The blank entry carries no data, so a second order is optional.
    cbOrdem2->addItem({});
    for (const auto &key : OrderKeys) {
        cbOrdem1->addItem(key.caption, key.order);
        cbOrdem2->addItem(key.caption, key.order);
    }
    DBGrid1->SetColumns("CODIGO_CLIENTE", {{.field = "NOME", .caption = "Nome", .width = 24, .stretch = true},
                                           {"MORADA", "Morada", 28},
                                           {"LOCALIDADE", "Localidade", 18},
                                           {"CODIGO_POSTAL", "Cód. Postal", 14}});
    DBGrid1->SetEmptyText("Nenhum cliente corresponde aos filtros.");
    // Sheet() falls back to the third format when neither of the first two is checked, so one
    // button has to be checked from the start.
    rbFormato2->setChecked(true);
    spLinha->setMinimum(1);
    spColuna->setRange(1, 2);
    LoadResGlyph(btImprimirUm, "print");
    LoadResGlyph(btImprimirTodos, "print");
    LoadResGlyph(btFechar, "exit");
}

void TMailDlg::ConnectControls()
{
    for (QLineEdit *filter : {edNome, edLocalidade})
        connect(filter, &QLineEdit::textChanged, this, &TMailDlg::LoadClients);
    // The cast gives the braced list a single element type, which the loop needs.
    for (QComboBox *box : {static_cast<QComboBox *>(Tipo), cbOrdem1, cbOrdem2})
        connect(box, &QComboBox::currentIndexChanged, this, &TMailDlg::LoadClients);
    for (QRadioButton *format : {rbFormato1, rbFormato2, rbFormato3})
        connect(format, &QRadioButton::toggled, this, &TMailDlg::ShowFormat);
    connect(btImprimirUm, &QPushButton::clicked, this, &TMailDlg::PrintForOne);
    connect(btImprimirTodos, &QPushButton::clicked, this, &TMailDlg::PrintForAll);
    SetModalResult(btFechar, mrOk);
}

void TMailDlg::LoadClients()
{
    TParams params{{"EMPRESA", CurrentCompanyId()}, {"TIPO", Tipo->Key()}};
    // The grid and the count share this text, so the number shown belongs to the same conditions
    // as the rows.
    const QString clients = " FROM CLIENTES WHERE ID_EMPRESA = :EMPRESA" + Contains("NOME", edNome->text(), params)
                            + Contains("LOCALIDADE", edLocalidade->text(), params)
                            + (Tipo->Key() != 0 ? " AND TIPO = :TIPO" : "");
    // NUMERO comes last to settle ties. "Localidade" with a blank second order gives "LOCALIDADE
    // COLLATE WIN_PTBR, NUMERO".
    QStringList order{cbOrdem1->currentData().toString(), cbOrdem2->currentData().toString(), "NUMERO"};
    order.removeAll(QString());
    // PAIS is null for clients in the country abbreviated PT, so their labels get an empty
    // country.
    DBGrid1->Show(
        "SELECT NOME, MORADA, LOCALIDADE, CODIGO_POSTAL, CODIGO_CLIENTE, (SELECT NAC_DESCR FROM LIVRO_NACION"
        " WHERE ID_NACION = CLI_ID_NACION_SEDE AND NAC_ABREV <> 'PT') AS PAIS"
            + clients + " ORDER BY " + order.join(", "),
        params);
    const int count = ReadValue("SELECT COUNT(*)" + clients, params).toInt();
    lbClientes->setText(count > 0 ? "Clientes " + QString::number(count) : QString());
    btImprimirUm->setEnabled(DBGrid1->Key() != 0);
    btImprimirTodos->setEnabled(DBGrid1->Key() != 0);
}

const TLabelSheet &TMailDlg::Sheet() const
{
    // The buttons stand for the sheets by position, the same indexes that give them their
    // captions.
    return AddressSheets()[rbFormato1->isChecked() ? 0 : rbFormato2->isChecked() ? 1 : 2];
}

void TMailDlg::ShowFormat()
{
    // Lowering the maximum also pulls down a larger value already entered: row 9 becomes 8 on a
    // sheet of 8 rows.
    spLinha->setMaximum(Sheet().rows);
    lbPrimeira->setText(QString("1ª Etiqueta (1-%1,1-2):").arg(Sheet().rows));
}

TAddressLabel TMailDlg::LabelOf(int row) const
{
    const auto text = [&clients = *DBGrid1->Rows, row](const char *field) {
        return clients.ValueAt(row, clients.FieldIndex(field)).toString();
    };
    return {text("NOME"), text("MORADA"), text("LOCALIDADE"), text("CODIGO_POSTAL"), text("PAIS")};
}

void TMailDlg::Print(const QString &question, const QList<TAddressLabel> &labels)
{
    // A blank or repeated order is dropped from the question only; the query is built separately
    // in LoadClients.
    QStringList order{cbOrdem1->currentText(), cbOrdem2->currentText()};
    order.removeAll(QString());
    order.removeDuplicates();
    if (!TWindowAsk(this).Confirm(question
                                  + QString(" na linha %1 na coluna %2, ordenado por %3?")
                                        .arg(spLinha->text(), spColuna->text(), order.join(", "))))
        return;
    TReport report;
    LayOutAddressLabels(report, Sheet(), spLinha->value(), spColuna->value(), labels);
    PrintLabelSheets(report, this);
}

void TMailDlg::PrintForOne()
{
    // Relies on LoadClients disabling the button while the grid has no key, since the row isn't
    // checked here.
    const TAddressLabel label = LabelOf(DBGrid1->Rows->Row());
    Print("Deseja imprimir etiqueta para mail do cliente " + label.name + ",\rno formato " + Sheet().name, {label});
}

void TMailDlg::PrintForAll()
{
    QList<TAddressLabel> labels;
    for (int row = 0, count = DBGrid1->Rows->RecordCount(); row < count; ++row)
        labels << LabelOf(row);
    Print("Deseja imprimir etiquetas para todos os " + lbClientes->text() + ", \rno formato " + Sheet().name
              + " a começar",
          labels);
}
