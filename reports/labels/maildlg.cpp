#include "reports/labels/maildlg.h"

#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"
#include "frame/start/session.h"
#include "platform/paper/report.h"
#include "platform/text/text1252.h"

static constexpr int FilterSize = 30;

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
    if (typed.isEmpty())
        return {};
    params.Set(column, '%' + LikeEscaped(StorableText(typed)) + '%');
    return QString(" AND %1 COLLATE WIN_PTBR LIKE CAST(:%1 AS VARCHAR(100)) ESCAPE '\\'").arg(column);
}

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
            Fill(Group{"Filtros", Fields{{"Nome", Edit3}, {"Tipo Cliente", Tipo}, {"Localidade", Edit4}}}),
            Group{"Ordenado por", Fields{{"1º", FlatComboBox1}, {"2º", FlatComboBox2}}, Stretch},
        },
        Fill(DBGrid1),
        Group{"Dimensões das etiquetas (Largura x Altura x Nº por página A4)",
              Row{RadioButton1, RadioButton2, RadioButton3, Stretch, lbPrimeira, "linha", Edit1, "coluna", Edit2}},
        Row{Label5, Stretch, FlatButton1, FlatButton2, FlatButton6},
    });
}

void TMailDlg::SetUpControls()
{
    Edit3->setMaxLength(FilterSize);
    Edit4->setMaxLength(FilterSize);
    Tipo->SetChoices({.table = "TIPOS_CLIENTE",
                      .key = "CODIGO_TIPO",
                      .activeColumn = "TPC_ATIVO",
                      .leading = {{"< Todos >", 0}},
                      .orderBy = "CODIGO_TIPO"});
    FlatComboBox2->addItem({});
    for (const auto &key : OrderKeys) {
        FlatComboBox1->addItem(key.caption, key.order);
        FlatComboBox2->addItem(key.caption, key.order);
    }
    DBGrid1->SetColumns("CODIGO_CLIENTE", {{.field = "NOME", .caption = "Nome", .width = 24, .stretch = true},
                                           {"MORADA", "Morada", 28},
                                           {"LOCALIDADE", "Localidade", 18},
                                           {"CODIGO_POSTAL", "Cód. Postal", 14}});
    DBGrid1->SetEmptyText("Nenhum cliente corresponde aos filtros.");
    RadioButton2->setChecked(true);
    Edit1->setMinimum(1);
    Edit2->setRange(1, 2);
    LoadResGlyph(FlatButton1, "print");
    LoadResGlyph(FlatButton2, "print");
    LoadResGlyph(FlatButton6, "exit");
}

void TMailDlg::ConnectControls()
{
    for (QLineEdit *filter : {Edit3, Edit4})
        connect(filter, &QLineEdit::textChanged, this, &TMailDlg::LoadClients);
    for (QComboBox *box : {static_cast<QComboBox *>(Tipo), FlatComboBox1, FlatComboBox2})
        connect(box, &QComboBox::currentIndexChanged, this, &TMailDlg::LoadClients);
    for (QRadioButton *format : {RadioButton1, RadioButton2, RadioButton3})
        connect(format, &QRadioButton::toggled, this, &TMailDlg::ShowFormat);
    connect(FlatButton1, &QPushButton::clicked, this, &TMailDlg::PrintForOne);
    connect(FlatButton2, &QPushButton::clicked, this, &TMailDlg::PrintForAll);
    SetModalResult(FlatButton6, mrOk);
}

void TMailDlg::LoadClients()
{
    TParams params{{"EMPRESA", CurrentCompanyId()}, {"TIPO", Tipo->Key()}};
    const QString clients = " FROM CLIENTES WHERE ID_EMPRESA = :EMPRESA" + Contains("NOME", Edit3->text(), params)
                            + Contains("LOCALIDADE", Edit4->text(), params)
                            + (Tipo->Key() != 0 ? " AND TIPO = :TIPO" : "");
    QStringList order{FlatComboBox1->currentData().toString(), FlatComboBox2->currentData().toString(), "NUMERO"};
    order.removeAll(QString());
    DBGrid1->Show(
        "SELECT NOME, MORADA, LOCALIDADE, CODIGO_POSTAL, CODIGO_CLIENTE, (SELECT NAC_DESCR FROM LIVRO_NACION"
        " WHERE ID_NACION = CLI_ID_NACION_SEDE AND NAC_ABREV <> 'PT') AS PAIS"
            + clients + " ORDER BY " + order.join(", "),
        params);
    const int count = ReadValue("SELECT COUNT(*)" + clients, params).toInt();
    Label5->setText(count > 0 ? "Clientes " + QString::number(count) : QString());
    FlatButton1->setEnabled(DBGrid1->Key() != 0);
    FlatButton2->setEnabled(DBGrid1->Key() != 0);
}

const TLabelSheet &TMailDlg::Sheet() const
{
    return AddressSheets()[RadioButton1->isChecked() ? 0 : RadioButton2->isChecked() ? 1 : 2];
}

void TMailDlg::ShowFormat()
{
    Edit1->setMaximum(Sheet().rows);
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
    QStringList order{FlatComboBox1->currentText(), FlatComboBox2->currentText()};
    order.removeAll(QString());
    order.removeDuplicates();
    if (!TWindowAsk(this).Confirm(question
                                  + QString(" na linha %1 na coluna %2, ordenado por %3?")
                                        .arg(Edit1->text(), Edit2->text(), order.join(", "))))
        return;
    TReport report;
    LayOutAddressLabels(report, Sheet(), Edit1->value(), Edit2->value(), labels);
    PrintLabelSheets(report, this);
}

void TMailDlg::PrintForOne()
{
    const TAddressLabel label = LabelOf(DBGrid1->Rows->Row());
    Print("Deseja imprimir etiqueta para mail do cliente " + label.name + ",\rno formato " + Sheet().name, {label});
}

void TMailDlg::PrintForAll()
{
    QList<TAddressLabel> labels;
    for (int row = 0, count = DBGrid1->Rows->RecordCount(); row < count; ++row)
        labels << LabelOf(row);
    Print("Deseja imprimir etiquetas para todos os " + Label5->text() + ", \rno formato " + Sheet().name + " a começar",
          labels);
}
