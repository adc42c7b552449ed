/*
 * Shows one row for each document type that a series can be registered for in the chosen year, and
 * registers the ticked ones, online or with codes typed by hand. ShowTypes builds the table anew
 * from the database whenever the year or the mode changes and after a registration. What the user
 * has typed or ticked therefore lives in m_typedCodes and m_choices, by year and type, where
 * TypeChanged puts it and AddType finds it again. Register hands the ticked rows on, rebuilds the
 * table and then shows what was refused.
 */
#include "certification/registoseriedlg.h"

#include "certification/series.h"
#include "certification/seriesonline.h"
#include "certification/seriesregistrar.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "platform/database/query.h"

#include <QCoreApplication>
#include <QHeaderView>
#include <QKeyEvent>

// The order is that of the header labels in BuildScreen, and their number that of the columns
// lstTipos is made with.
enum TypeColumn { Type, ATType, FirstNumber, Code };

TRegistoSerieDlg::TRegistoSerieDlg(int seriesId, QWidget *owner) : TGrlForm(owner), m_seriesId(seriesId)
{
    BuildScreen();
    // Where online registration is off, the box is hidden and unticked, so the other methods need
    // to ask only whether it is ticked.
    const bool online = IsSeriesRegistrationOnline();
    chkOnline->setVisible(online);
    chkOnline->setChecked(online);
    // Ticking the box has already filled the table through its signal, but leaving it unticked
    // raises none, so the table is filled here in either case.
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
    // The range comes first, because a spin box cuts a value down to its present maximum, which is
    // 99 at the start. The next year can be chosen too, to register ahead.
    edAno->setRange(2023, year + 1);
    edAno->setValue(year);
    lbAjuda->setWordWrap(true);

    lstTipos->setHorizontalHeaderLabels({"Tipo de documento", "Tipo AT", "Primeiro nº", "Código de validação"});
    lstTipos->horizontalHeader()->setSectionResizeMode(Type, QHeaderView::Stretch);
    lstTipos->setColumnWidth(ATType, 80);
    lstTipos->setColumnWidth(FirstNumber, 105);
    lstTipos->setColumnWidth(Code, 175);
    lstTipos->horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    lstTipos->verticalHeader()->hide();
    lstTipos->setSelectionMode(QAbstractItemView::SingleSelection);
    lstTipos->setTabKeyNavigation(false);
    lstTipos->setMinimumSize(600, 200);

    SetLayout(Column{
        Row{Fields{{"&Ano", edAno}}, Space(16), chkOnline, Stretch},
        lbAjuda,
        Fill(lstTipos),
        Row{Stretch, btRegistar, btFechar},
    });
    resize(700, 560);
    LoadResGlyph(btRegistar, "certificate");
    LoadResGlyph(btFechar, "exit");
    SetDefaultButton(btRegistar);
    SetCancelButton(btFechar);
    SetModalResult(btFechar, mrOk);
    // Connected only after the year is set, so that setting it does not fill the table while the
    // screen is still being built.
    connect(edAno, &QSpinBox::valueChanged, this, &TRegistoSerieDlg::ShowTypes);
    connect(chkOnline, &QCheckBox::toggled, this, &TRegistoSerieDlg::ShowTypes);
    connect(lstTipos, &QTableWidget::itemChanged, this, &TRegistoSerieDlg::TypeChanged);
    // Where the codes are typed, a row has no other cell to type in.
    connect(lstTipos, &QTableWidget::currentCellChanged, this, [this](int row, int column) {
        // Moving to the code raises this signal again, now with the column Code, and it ends
        // there. The row is -1 when no cell is current.
        if (row >= 0 && column != Code && !chkOnline->isChecked())
            lstTipos->setCurrentCell(row, Code);
    });
    // Codes are typed one below the other, each ended with Enter.
    connect(
        lstTipos->itemDelegate(), &QAbstractItemDelegate::closeEditor, this,
        [this](QWidget *, QAbstractItemDelegate::EndEditHint hint) {
            // Enter closes the editor with this hint, while Tab and Escape give others. The
            // connection is queued so that the table has finished with the editor before the arrow
            // key reaches it.
            if (hint == QAbstractItemDelegate::SubmitModelCache) {
                QKeyEvent down(QEvent::KeyPress, Qt::Key_Down, Qt::NoModifier);
                QCoreApplication::sendEvent(lstTipos, &down);
            }
        },
        Qt::QueuedConnection);
    connect(btRegistar, &QPushButton::clicked, this, &TRegistoSerieDlg::Register);
}

void TRegistoSerieDlg::ShowHelp(const QString &series)
{
    lbAjuda->setText(
        chkOnline->isChecked()
            ? "Marcar os tipos de documento a emitir com esta série (os do ano anterior já vêm marcados). A"
              " AT dá um código a cada um. Para escrever um código que ela já deu, desmarcar \"Registar pela"
              " internet\"."
            : "Registar a série " + series
                  + " no Portal das Finanças, com o tipo e o primeiro número indicados na lista, e escrever"
                  + " aqui o código de validação de cada tipo de documento."
                  + (IsSeriesRegistrationOnline()
                         ? ""
                         : " Para o programa as registar pela internet, marcar \"Comunicar séries para a"
                           " AT\" em \"Diversos\\Configurar empresa\", no painel \"Internet\"."));
}

void TRegistoSerieDlg::ShowTypes()
{
    // Filling the table would otherwise raise itemChanged, and TypeChanged would take the ticks
    // set here for choices of the user.
    const QSignalBlocker blocker(lstTipos);
    lstTipos->setRowCount(0);
    TQuery types;
    types.Open(
        "SELECT T.CODIGO_TIPO, T.DESCRICAO FROM DOC_SERIES S JOIN TIPOS_DOCUMENTO T ON T.ID_EMPRESA = S.SRS_ID_EMPRESA"
        " WHERE S.SRS_ID = :SERIE ORDER BY T.CODIGO_TIPO",
        {{"SERIE", m_seriesId}});
    for (; !types.Eof(); types.Next()) {
        const int docType = types.Value(0).toInt();
        if (docType == ClientType::InvoiceReceipt)
            continue;
        // A type for which there is nothing to register in this year gets no row.
        if (const auto series = SeriesToRegister(docType, m_seriesId, edAno->value())) {
            ShowHelp(series->series);
            AddType(docType, types.Value(1).toString(), *series);
        }
    }
}

bool TRegistoSerieDlg::IsChosen(int docType) const
{
    const int year = edAno->value();
    const auto chosen = m_choices.find({year, docType});
    // A choice stands even when it is "no". A type registered for 2024 comes ticked in 2025; once
    // unticked, it stays so through each rebuild, while 2026 is still judged by what 2025 has
    // registered.
    return chosen != m_choices.end() ? *chosen
                                     : FindSeriesRegistration(docType, m_seriesId, QDate(year - 1, 1, 1)).id != 0;
}

void TRegistoSerieDlg::AddType(int docType, const QString &name, const TSeriesToRegister &series)
{
    const int year = edAno->value();
    const TSeriesRegistration registration = FindSeriesRegistration(docType, m_seriesId, QDate(year, 1, 1));
    const QString refusal = RefuseTypeInSeries(docType, m_seriesId, year);
    // Only an open row can be changed or registered. One that is registered already, or refused,
    // is shown but disabled.
    const bool open = registration.id == 0 && refusal.isEmpty();
    const int row = lstTipos->rowCount();
    lstTipos->insertRow(row);
    const auto add = [&](TypeColumn column, const QString &text, Qt::ItemFlags flags = Qt::NoItemFlags) {
        auto *item = new QTableWidgetItem(text);
        // A cell needs Enabled besides its own flag before it can be ticked or edited, so the
        // flags passed in have no effect on a row that is not open.
        item->setFlags(flags | Qt::ItemIsSelectable | (open ? Qt::ItemIsEnabled : Qt::NoItemFlags));
        item->setToolTip(refusal);
        lstTipos->setItem(row, column, item);
        return item;
    };
    QTableWidgetItem *type = add(Type, name, Qt::ItemIsUserCheckable);
    type->setData(Qt::UserRole, docType);
    type->setCheckState(registration.id == 0 ? Qt::Unchecked : Qt::Checked);
    add(ATType, series.docClass.typeCode);
    add(FirstNumber, open ? QString::number(series.firstNumber) : QString());
    // Codes typed by hand are kept while the box is ticked, but shown only when it is not.
    const QString typed = open && !chkOnline->isChecked() ? m_typedCodes.value({year, docType}) : QString();
    if (!typed.isEmpty() || (open && chkOnline->isChecked() && IsChosen(docType)))
        type->setCheckState(Qt::Checked);
    // Once a type is registered its typed code is done with. OnCloseQuery then no longer asks
    // about it, and GoToRefusedCode passes it by.
    if (!open)
        m_typedCodes.remove({year, docType});
    // Nothing typed is added unless the row is open, so a registered type shows just its stored
    // code.
    add(Code, refusal.isEmpty() ? registration.code + typed : "exige outra série",
        chkOnline->isChecked() ? Qt::NoItemFlags : Qt::ItemIsEditable);
}

void TRegistoSerieDlg::TypeChanged(QTableWidgetItem *item)
{
    QTableWidgetItem *type = lstTipos->item(item->row(), Type);
    const std::pair key(edAno->value(), type->data(Qt::UserRole).toInt());
    // By hand the tick follows the code, so only ticks made for the online registration are
    // remembered.
    if (item == type && chkOnline->isChecked())
        m_choices[key] = type->checkState() == Qt::Checked;
    if (item->column() != Code)
        return;
    // Spaces alone count as no code, but a code is kept just as it was typed.
    const bool typed = !item->text().trimmed().isEmpty();
    // This raises itemChanged for the type's own cell. That call returns at the column check
    // above, so it goes no deeper.
    type->setCheckState(typed ? Qt::Checked : Qt::Unchecked);
    if (typed)
        m_typedCodes[key] = item->text();
    else
        m_typedCodes.remove(key);
}

bool TRegistoSerieDlg::OnCloseQuery()
{
    // Codes typed for any year count, also for one that is not on the screen now.
    return m_typedCodes.isEmpty() || ConfirmDiscarding();
}

void TRegistoSerieDlg::GoToRefusedCode()
{
    for (int row = 0; row < lstTipos->rowCount(); ++row) {
        // ShowTypes has dropped the codes that were accepted, so the first one left on the screen
        // is one that still needs attention.
        if (m_typedCodes.contains({edAno->value(), lstTipos->item(row, Type)->data(Qt::UserRole).toInt()})) {
            lstTipos->setCurrentCell(row, Code);
            break;
        }
    }
    lstTipos->setFocus();
}

QString TRegistoSerieDlg::RegisterTicked()
{
    QMap<int, QString> codes;
    for (int row = 0; row < lstTipos->rowCount(); ++row) {
        const QTableWidgetItem *type = lstTipos->item(row, Type);
        // Registered types are ticked as well, but their rows are disabled and must not be sent
        // again.
        if (type->flags() & Qt::ItemIsEnabled && type->checkState() == Qt::Checked)
            codes[type->data(Qt::UserRole).toInt()] = lstTipos->item(row, Code)->text();
    }
    if (codes.isEmpty())
        return "Marcar pelo menos um tipo de documento.";
    // Online only the types are passed on, since the codes come back from the tax authority. Both
    // ways return the refused types with the reason, and nothing when all went well.
    const QMap<int, QString> refused = chkOnline->isChecked()
                                           ? RegisterSeriesOnline(m_seriesId, codes.keys(), edAno->value(), this)
                                           : RegisterSeriesCodes(m_seriesId, codes, edAno->value());
    QMap<QString, QStringList> typesByReason;  // which many often share
    for (const auto &[docType, problem] : refused.asKeyValueRange())
        typesByReason[problem] << SeriesTypeName(docType);
    QStringList lines;
    // Types 1 and 3 refused for reason A and type 2 for reason B give two paragraphs: the names of
    // 1 and 3 before A, and that of 2 before B.
    for (const auto &[problem, types] : typesByReason.asKeyValueRange())
        lines << types.join(", ") + ": " + problem;
    return lines.join("\r\r");
}

void TRegistoSerieDlg::Register()
{
    // The button's key leaves the cursor in the code that is being typed, which would not count.
    if (lstTipos->isAncestorOf(focusWidget()))
        lstTipos->setFocus();
    // Off while the registration runs, so that a second press cannot start another.
    btRegistar->setEnabled(false);
    QString problem;
    try {
        problem = RegisterTicked();
        // Needed even when something was refused, as other types may have been registered. After a
        // database error the table stays as it was.
        ShowTypes();
    } catch (const EDatabaseError &error) {
        problem = "Erro ao registar a série.\r\r" + error.Text();
    }
    btRegistar->setEnabled(true);
    if (problem.isEmpty())
        return;
    ShowGrlMessage(problem);
    GoToRefusedCode();
}
