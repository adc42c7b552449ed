#include "certification/registoseriedlg.h"

#include "certification/ataccess.h"
#include "certification/series.h"
#include "certification/seriesregistrar.h"
#include "frame/glyphs.h"
#include "frame/grlmessage.h"
#include "frame/session.h"
#include "platform/query.h"
#include "platform/waitcursor.h"

#include <QHeaderView>

enum TypeColumn { Type, Code };

TRegistoSerieDlg::TRegistoSerieDlg(int seriesId, QWidget *owner) : TGrlForm(owner), m_seriesId(seriesId)
{
    BuildScreen();
    const bool online = IsSeriesRegistrationOnline();
    chkOnline->setVisible(online);
    chkOnline->setChecked(online);
    ShowMode();
    ShowTypes();
}

void TRegistoSerieDlg::BuildScreen()
{
    const auto series =
        TDatabase::Main().Row("SELECT SRS_CODIGO, SRS_DESCR FROM DOC_SERIES WHERE SRS_ID = :ID", {{"ID", m_seriesId}});
    setWindowTitle("Registar série na AT");
    if (series)
        setWindowTitle(windowTitle() + ": " + series->at(0).toString() + ' ' + series->at(1).toString());
    const int year = QDate::currentDate().year();
    edAno->setRange(2023, year + 1);
    edAno->setValue(year);
    lbAjuda->setWordWrap(true);

    lstTipos->setHorizontalHeaderLabels({"Tipo de documento", "Código de validação"});
    lstTipos->horizontalHeader()->setSectionResizeMode(Type, QHeaderView::Stretch);
    lstTipos->setColumnWidth(Code, 170);
    lstTipos->horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    lstTipos->verticalHeader()->hide();
    lstTipos->setSelectionMode(QAbstractItemView::SingleSelection);
    lstTipos->setTabKeyNavigation(false);
    lstTipos->setMinimumSize(480, 380);

    SetLayout(Column{
        Row{Fields{{"&Ano", edAno}}, Space(16), chkOnline, Stretch},
        lbAjuda,
        Fill(lstTipos),
        Row{Stretch, btRegistar, btFechar},
    });
    LoadResGlyph(btRegistar, "certificate");
    LoadResGlyph(btFechar, "exit");
    SetDefaultButton(btRegistar);
    SetCancelButton(btFechar);
    SetModalResult(btFechar, mrOk);
    connect(edAno, &QSpinBox::valueChanged, this, &TRegistoSerieDlg::ShowTypes);
    connect(chkOnline, &QCheckBox::toggled, this, [this] {
        ShowMode();
        ShowTypes();
    });
    connect(lstTipos, &QTableWidget::itemChanged, this, &TRegistoSerieDlg::TypeChanged);
    connect(btRegistar, &QPushButton::clicked, this, &TRegistoSerieDlg::Register);
}

void TRegistoSerieDlg::ShowMode()
{
    lbAjuda->setText(chkOnline->isChecked()
                         ? "Marcar os tipos de documento a emitir com esta série. A AT dá um código a cada um. Para"
                           " escrever um código que ela já deu, desmarcar \"Registar pela internet\"."
                         : "Registar a série no Portal das Finanças e escrever aqui o código de validação de cada"
                           " tipo de documento.");
}

void TRegistoSerieDlg::ShowTypes()
{
    const QSignalBlocker blocker(lstTipos);
    lstTipos->setRowCount(0);
    TQuery types;
    types.Open(
        "SELECT T.CODIGO_TIPO, T.DESCRICAO, S.SRS_TIPO FROM DOC_SERIES S"
        " JOIN TIPOS_DOCUMENTO T ON T.ID_EMPRESA = S.SRS_ID_EMPRESA WHERE S.SRS_ID = :SERIE ORDER BY T.CODIGO_TIPO",
        {{"SERIE", m_seriesId}});
    for (; !types.Eof(); types.Next()) {
        const int docType = types.Value(0).toInt();
        if (!SeriesClass(docType, types.Value(2).toInt()))
            continue;
        const TSeriesRegistration registration =
            FindSeriesRegistration(docType, m_seriesId, QDate(edAno->value(), 1, 1));
        auto *type = new QTableWidgetItem(types.Value(1).toString());
        const QString refusal = RefuseTypeInSeries(docType, m_seriesId, edAno->value());
        auto *code = new QTableWidgetItem(refusal.isEmpty() ? registration.code : "exige outra série");
        code->setToolTip(refusal);
        type->setToolTip(refusal);
        type->setData(Qt::UserRole, docType);
        const Qt::ItemFlags open = registration.id == 0 && refusal.isEmpty() ? Qt::ItemIsEnabled : Qt::NoItemFlags;
        type->setFlags(open | Qt::ItemIsSelectable | Qt::ItemIsUserCheckable);
        type->setCheckState(registration.id == 0 ? Qt::Unchecked : Qt::Checked);
        code->setFlags(open | Qt::ItemIsSelectable | (chkOnline->isChecked() ? Qt::NoItemFlags : Qt::ItemIsEditable));
        const int row = lstTipos->rowCount();
        lstTipos->insertRow(row);
        lstTipos->setItem(row, Type, type);
        lstTipos->setItem(row, Code, code);
    }
}

void TRegistoSerieDlg::TypeChanged(QTableWidgetItem *item)
{
    if (item->column() == Code)
        lstTipos->item(item->row(), Type)
            ->setCheckState(item->text().trimmed().isEmpty() ? Qt::Unchecked : Qt::Checked);
}

QString TRegistoSerieDlg::RegisterTicked()
{
    const TWaitCursor wait;
    const auto lock = BloquearComunicacao(SeriesLock);
    if (!lock)
        return LockedElsewhere;
    QStringList refused;
    int ticked = 0;
    for (int row = 0; row < lstTipos->rowCount(); ++row) {
        const QTableWidgetItem *type = lstTipos->item(row, Type);
        if (!(type->flags() & Qt::ItemIsEnabled) || type->checkState() != Qt::Checked)
            continue;
        ++ticked;
        TOnlineRegistrar online;
        TManualRegistrar manual(lstTipos->item(row, Code)->text());
        ISeriesRegistrar &registrar = chkOnline->isChecked() ? static_cast<ISeriesRegistrar &>(online) : manual;
        const QString problem = RegisterSeries(registrar, m_seriesId, type->data(Qt::UserRole).toInt(), edAno->value());
        if (!problem.isEmpty())
            refused << type->text() + ": " + problem;
    }
    return ticked == 0 ? QString("Marcar pelo menos um tipo de documento.") : refused.join("\r\r");
}

void TRegistoSerieDlg::Register()
{
    btRegistar->setEnabled(false);
    QString problem;
    try {
        problem = RegisterTicked();
        ShowTypes();
    } catch (const EDatabaseError &error) {
        problem = "Erro ao registar a série.\r\r" + error.Text();
    }
    btRegistar->setEnabled(true);
    if (!problem.isEmpty())
        ShowGrlMessage(problem);
}
