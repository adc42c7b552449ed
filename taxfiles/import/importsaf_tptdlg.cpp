/*
 * Runs the import of a SAF-T (PT) file as a wizard of four pages. A change of the path surveys the
 * file at once, and Offer turns the result into the tables that can be ticked. Leaving the
 * selection page checks the ticks and loads the default values; leaving the defaults page shows
 * the results page and starts the import. Survey and import both run through Busy, which shows
 * progress, locks the dialog and turns an exception into a text.
 */
#include "taxfiles/import/importsaf_tptdlg.h"

#include "documents/linerules.h"
#include "documents/print/printtexts.h"
#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/dialogs/filechooser.h"
#include "frame/start/session.h"
#include "masterdata/tables/vatrates.h"
#include "platform/forms/waitcursor.h"

#include <QCoreApplication>
#include <QFileInfo>

TImportSAF_TPTDlg::TImportSAF_TPTDlg(QWidget *owner) : TGrlForm(owner)
{
    setWindowTitle("Importação de ficheiros SAF-T (PT)");
    LayOut();
    btDirFich->setToolTip("Indicar localização do ficheiro");
    lbVerSaft->setTextFormat(Qt::PlainText);
    lbVerSaft->setWordWrap(true);
    mForeign->setReadOnly(true);
    mForeign->hide();
    SetDefaultButton(btSeg);
    SetCancelButton(btCancel);
    SetAsksBeforeDiscarding(false);
    // Does not go below the first page, because ShowPage enables this button only on the two
    // middle ones.
    connect(btAnt, &QPushButton::clicked, this, [this] { ShowPage(Page(m_page - 1)); });
    connect(btSeg, &QPushButton::clicked, this, &TImportSAF_TPTDlg::btSegClick);
    connect(btCancel, &QPushButton::clicked, this, &TImportSAF_TPTDlg::reject);
    connect(btDirFich, &QPushButton::clicked, this, &TImportSAF_TPTDlg::btDirFichClick);
    connect(edFich, &QLineEdit::textChanged, this, &TImportSAF_TPTDlg::edFichChange);
    // Starts with nothing to import. ShowPage comes last, as it reads the ticks that Offer sets.
    Offer({});
    SetStatusMessage({});
    ShowPage(Start);
}

QLabel *TImportSAF_TPTDlg::Heading(const char *text)
{
    return new QLabel("<b>" + QString(text) + "</b>", this);
}

QLabel *TImportSAF_TPTDlg::Explanation(const QStringList &points)
{
    // Joins the points as bullets with an empty line between them: "A" and "B" become "• A", a
    // gap, "• B". The last line break leaves room below.
    return new QLabel("• " + points.join("\n\n• ") + '\n', this);
}

void TImportSAF_TPTDlg::LayOut()
{
    // All four pages stand in the same column; ShowPage keeps all but one hidden.
    SetLayout(Column{
        Fill(Group(pInicio, Heading("Para importar dados de um ficheiro SAF-T deve:"),
                   Explanation({"Indicar o caminho para o ficheiro SAF-T (PT).",
                                "Selecionar as tabelas que pretende atualizar.",
                                "Indicar, para as tabelas selecionadas, quais os valores por omissão a aplicar.",
                                "Preencher todos os campos obrigatórios.", "Iniciar o processo de importação.",
                                "Registos existentes, iguais aos importados, não são alterados nem duplicados."}),
                   Stretch)),
        Fill(Group(
            pSelec, Heading("Caminho e seleção:"),
            Explanation({"O ficheiro tem de ter uma estrutura válida de qualquer versão, até à 1.04_01, do SAF-T (PT).",
                         "Só é possível selecionar a atualização de tabelas com registos no ficheiro."}),
            Row{"Caminho para o ficheiro:", Fill(edFich), btDirFich}, lbVerSaft,
            Group("Tabelas a importar",
                  Row{Fill(Column{chkEmp, lbRegEmp}), Fill(Column{chkArt, lbRegArt}), Fill(Column{chkCli, lbRegCli})}),
            Stretch)),
        Fill(Group(
            pOmiss, Heading("Valores por omissão e obrigatórios:"),
            Explanation(
                {"Indicar os valores por omissão e obrigatórios a aplicar.", "Iniciar o processo de importação."}),
            Row{Fill(Group(pOmissCli, Fields{{"Número inicial", seNumCli}, {"Tipo", lstTiposCli}}, Stretch)),
                Fill(Group(pOmissArt, Fields{{"Número inicial", seNumArt},
                                             {"", chkMovStk},
                                             {"Unidade", lstUnidArt},
                                             {"Taxa de IVA", lstIvasArt}}))},
            new QLabel("A referência de cada artigo passa a ser o seu número; do ficheiro fica o código de barras.",
                       this),
            Stretch)),
        Fill(Group(pResult, Heading("Resultados da importação:"),
                   Explanation({"São indicados abaixo os resultados da importação, para as tabelas selecionadas.",
                                "Registos existentes, iguais aos importados, não foram alterados nem duplicados."}),
                   Row{Fill(Group(pResultCli, Fields{{"Total", lbResCliTot}, {"Importados", lbResCliImp}})),
                       Fill(Group(pResultArt, Fields{{"Total", lbResArtTot}, {"Importados", lbResArtImp}}))},
                   Fill(mForeign), Stretch)),
        Row{lbMsg, gMsg, Stretch, btAnt, btSeg, btCancel},
    });
    // The buttons stay under the mouse from page to page.
    setMinimumSize(720, 420);
}

void TImportSAF_TPTDlg::ShowPage(Page page)
{
    m_page = page;
    // Indexed by Page, like the list of first controls below, so both must follow the order of the
    // enum.
    QGroupBox *const pages[] = {pInicio, pSelec, pOmiss, pResult};
    // All are hidden before one is shown, so two pages never claim room in the column together.
    for (QGroupBox *box : pages)
        box->hide();
    pages[page]->show();
    // From the results there is no way back, since the import has been done.
    btAnt->setEnabled(page == Selection || page == Defaults);
    btSeg->setEnabled(page != Results);
    // Enter behind a typed number must not start an import that nothing takes back.
    SetEnterMovesOn(page == Defaults);
    btSeg->setText(page >= Defaults ? "&Iniciar" : "&Seguinte");
    // Where the user begins on each page. Behind the selection it is the number of the clients if
    // they are imported, otherwise that of the articles; on the results btSeg is disabled, so it
    // is btCancel.
    QWidget *const first[] = {btSeg, edFich, chkCli->isChecked() ? seNumCli : seNumArt, btCancel};
    first[page]->setFocus();
}

void TImportSAF_TPTDlg::btSegClick()
{
    if (m_page == Selection) {
        // A refusal keeps the user on the selection page, with the lists not yet loaded.
        if (const TVerdict refusal = CheckSelection())
            return ShowRefusal(*refusal);
        // Set for the defaults and the results together, so a table that was not chosen is grey on
        // both pages.
        for (QGroupBox *box : {pOmissCli, pResultCli})
            box->setEnabled(chkCli->isChecked());
        for (QGroupBox *box : {pOmissArt, pResultArt})
            box->setEnabled(chkArt->isChecked());
        // Runs each time the selection is left. The start numbers are fresh, but whatever was
        // typed on the defaults page before going back is replaced.
        LoadDefaultLists();
    }
    // Shown before the import starts, so the progress appears over the results page. If the import
    // fails, ImportTables goes back to the defaults.
    ShowPage(Page(m_page + 1));
    if (m_page == Results)
        ImportTables();
}

TVerdict TImportSAF_TPTDlg::CheckSelection() const
{
    if (edFich->text().trimmed().isEmpty())
        return TRefusal{"Indicar o caminho para o ficheiro a importar", "edFich"};
    // Offer enables chkEmp exactly when a survey has succeeded, so it stands here for a readable
    // file; m_fileFault holds the reason when it is not.
    if (!chkEmp->isEnabled())
        return TRefusal{"Nada a importar ou ficheiro inválido\r\r" + m_fileFault, "edFich"};
    if (!chkEmp->isChecked() && !chkCli->isChecked() && !chkArt->isChecked())
        return TRefusal{"Selecionar uma ou mais tabelas para importar", "chkEmp"};
    return {};
}

void TImportSAF_TPTDlg::btDirFichClick()
{
    const QString fileName = ChooseFileToOpen({.title = "Importar ficheiro",
                                               .filter = "Ficheiro SAF-T (PT) (*.xml)",
                                               .path = edFich->text().trimmed(),
                                               .owner = this});
    if (fileName.isEmpty())
        return;
    // The same name again is a wish to have it read again.
    edFich->clear();
    edFich->setText(fileName);
    // setText has already run edFichChange, so the fault is that of the chosen file. A message can
    // be shown here because the user has just left a file dialog and is not typing.
    if (!m_fileFault.isEmpty())
        TWindowAsk(this).Tell(m_fileFault, TAsk::Tone::Error);
}

void TImportSAF_TPTDlg::edFichChange()
{
    // Drops the tables of the previous file first. If the new one is missing or cannot be read,
    // nothing of the old one can still be ticked.
    Offer({});
    const QString fileName = edFich->text().trimmed();
    // Stands as the reason if the path names no file; otherwise the result of Busy replaces it,
    // empty when the survey succeeded.
    m_fileFault = "O ficheiro indicado não existe.";
    if (!QFileInfo(fileName).isFile())
        return;
    // Offer is called inside the work, after the survey has returned, so a survey that throws
    // leaves the tables disabled.
    m_fileFault =
        Busy("A analisar...", [&](const TReadProgress &progress) { Offer(SurveySaftFile(fileName, progress)); });
    // No message: it would take the keys of somebody who is still typing.
    if (!m_fileFault.isEmpty())
        lbVerSaft->setText(m_fileFault);
}

// Without contents all is disabled and unticked. Each call sets the ticks anew, so a change of the
// path also discards those the user made.
void TImportSAF_TPTDlg::Offer(const std::optional<TSaftContents> &contents)
{
    const TSaftContents found = contents.value_or(TSaftContents());
    lbVerSaft->setText(contents ? "(Versão " + found.version + ')' : "");
    chkEmp->setEnabled(contents.has_value());
    lbRegEmp->setEnabled(contents.has_value());
    const QString address =
        ReadValue("SELECT MORADA FROM EMPRESA WHERE ID_EMPRESA = :EMPRESA", {{"EMPRESA", CurrentCompanyId()}})
            .toString();
    // Ticked beforehand only while the company has no address yet. A company whose data are filled
    // in is replaced only if the user ticks it himself.
    chkEmp->setChecked(contents && address.trimmed().isEmpty());
    // A table can be ticked, and is ticked at first, only if the file has records for it. The same
    // count fills the total on the results page, long before the import runs.
    const auto offer = [](int count, QCheckBox *box, QLabel *records, QLabel *total) {
        box->setEnabled(count > 0);
        box->setChecked(count > 0);
        records->setEnabled(count > 0);
        records->setText(QString("(%1 registos)").arg(count));
        total->setNum(count);
    };
    offer(found.clients, chkCli, lbRegCli, lbResCliTot);
    offer(found.articles, chkArt, lbRegArt, lbResArtTot);
}

void TImportSAF_TPTDlg::LoadDefaultLists()
{
    // Proposes the number behind the highest one in use and allows none below it, so the import
    // does not start among existing numbers. A last number of 41 gives 42; an empty table gives
    // NULL, read as 0, and so 1. The clamp keeps the range valid at the top: 999999999 becomes
    // 999999998, plus 1. Column and table are joined into the SQL because parameters cannot stand
    // for names; both come from the literals below.
    const auto startBehind = [](QSpinBox *spin, const QString &column, const QString &table) {
        const int last = ReadValue("SELECT MAX(" + column + ") FROM " + table + " WHERE ID_EMPRESA = :EMPRESA",
                                   {{"EMPRESA", CurrentCompanyId()}})
                             .toInt();
        spin->setRange(std::clamp(last, 0, 999'999'998) + 1, 999'999'999);
        // setRange keeps an earlier value that still fits, so the proposal has to be set as well.
        spin->setValue(spin->minimum());
    };
    startBehind(seNumCli, "NUMERO", "CLIENTES");
    startBehind(seNumArt, "CODIGO_ARTIGO", "ARTIGOS");
    lstTiposCli->SetChoices({.table = "TIPOS_CLIENTE", .key = "CODIGO_TIPO", .activeColumn = "TPC_ATIVO"});
    lstTiposCli->SetKey(0);
    chkMovStk->setChecked(true);
    lstUnidArt->SetChoices({.table = "UNIDADES", .key = "ID_UNIDADE", .text = "UNIDADE", .activeColumn = "UND_ATIVO"});
    lstUnidArt->SetKey(0);
    lstIvasArt->SetChoices({.table = "IVAS", .key = "IVA_ID", .text = VatRateText, .orderBy = "IVA_TAX, IVA_CODE"});
    // The VAT rate of the company is proposed; the one chosen here goes to all imported articles.
    lstIvasArt->SetKey(Company().vatId);
}

void TImportSAF_TPTDlg::ImportTables()
{
    // Taken from the controls once, before the work begins. The rate is needed again below, for
    // the remark on the articles.
    const TSaftImport what{.company = chkEmp->isChecked(),
                           .clients = chkCli->isChecked(),
                           .articles = chkArt->isChecked(),
                           .firstClient = seNumCli->value(),
                           .clientType = lstTiposCli->Key(),
                           .firstArticle = seNumArt->value(),
                           .unit = lstUnidArt->Key(),
                           .vatRate = lstIvasArt->Key(),
                           .productsMoveStock = chkMovStk->isChecked()};
    // Filled only when the import returns; the results below are read after a failure has been
    // dealt with.
    TSaftImported done;
    const QString failure = Busy("A importar...", [&](const TReadProgress &progress) {
        done = ImportSaftFile(edFich->text().trimmed(), what, progress);
    });
    // The text promises that nothing was imported, so it relies on ImportSaftFile leaving nothing
    // behind when it throws. Back on the defaults page, the values can be changed and the import
    // started again.
    if (!failure.isEmpty()) {
        TWindowAsk(this).Tell(failure + "\r\rNada foi importado.", TAsk::Tone::Error);
        return ShowPage(Defaults);
    }
    // ShowPage had given it the focus, but it was disabled while the import ran.
    btCancel->setFocus();
    lbResCliImp->setNum(done.clients);
    lbResArtImp->setNum(done.articles);
    // Each remark brings its own blank line in front, so they can be joined in any combination.
    // Any remark turns the final message into a warning, and so does every import that brought in
    // clients or articles.
    QString remarks;
    if (!done.companyRefusal.isEmpty())
        remarks += "\r\rOs dados da empresa não foram importados: " + done.companyRefusal;
    if (done.cutValues > 0)
        remarks += "\r\rValores cortados por excederem o tamanho do campo: " + QString::number(done.cutValues);
    if (!done.foreignRecords.isEmpty()) {
        // The message only counts these records; the list goes to the results page, where it can
        // still be read after the message is closed.
        remarks += "\r\rFichas com caracteres que não podem ser guardados, e que ficaram \"?\": "
                   + QString::number(done.foreignRecords.size())
                   + ". São indicadas nos resultados: corrigi-las antes de emitir documentos.";
        mForeign->setPlainText(done.foreignRecords.join('\n'));
        mForeign->show();
    }
    // If the chosen rate cannot be read, the remark names that of the company.
    if (done.articles > 0)
        remarks += "\r\rOs artigos importados ficaram todos com IVA a "
                   + RateText(ReadVATRate(what.vatRate).value_or(CompanyVAT()).rate)
                   + " e sem preço. A taxa dos que têm outra muda-se na ficha, antes de os vender.";
    if (done.clients > 0)
        remarks +=
            "\r\rOs clientes importados ficaram a pronto pagamento. Quem paga mais tarde precisa de \"Cond. de pagam.\""
            " na ficha, ou as faturas simplificadas dele contam como pagas.";
    if (!done.repeatedClients.isEmpty())
        remarks += "\r\rClientes importados com um NIF que outra ficha já tinha: nº " + done.repeatedClients.join(", ")
                   + ". Eliminar os repetidos.";
    TWindowAsk(this).Tell("Operação concluida" + remarks,
                          remarks.isEmpty() ? TAsk::Tone::Information : TAsk::Tone::Warning);
}

QString TImportSAF_TPTDlg::Busy(const QString &status, const std::function<void(const TReadProgress &)> &work)
{
    // Empty means success, so callers test the text and need no exception handling of their own.
    QString failure;
    SetStatusMessage(status);
    try {
        // Lives only inside the try block, so the normal cursor is back before the caller shows a
        // message.
        const TWaitCursor wait;
        work([this](int percent) {
            gMsg->setValue(percent);
            // Lets the progress bar be painted while the work holds the thread. Keys and clicks
            // are held back, or the user could change the path or press a button in the middle of
            // a run.
            QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
        });
    } catch (const std::exception &error) {
        failure = QString::fromUtf8(error.what());
    }
    SetStatusMessage({});
    return failure;
}

void TImportSAF_TPTDlg::SetStatusMessage(const QString &text)
{
    // The text itself is the switch: any text locks the dialog, an empty one frees it. Work must
    // therefore be given a status that is not empty.
    m_busy = !text.isEmpty();
    btCancel->setEnabled(!m_busy);
    lbMsg->setText(text);
    gMsg->setValue(0);
    gMsg->setVisible(m_busy);
}

void ShowSaftImportWizard(QWidget *owner)
{
    TImportSAF_TPTDlg(owner).ShowModal();
}
