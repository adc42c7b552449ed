/*
 * Runs the page on which a support request is written, from the choice of operation to a checked
 * draft. Choosing an operation first looks for a pending request of that kind, then proposes a
 * subject and a text and decides whether files or templates are attached. m_operation remembers
 * whose proposals are in the fields, so that typed input can be told from proposed text.
 * CheckedDraft gathers the fields into the draft that the window sends.
 */
#include "support/window/newrequestpage.h"

#include "frame/data/rows.h"
#include "frame/dialogs/filechooser.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "platform/forms/waitcursor.h"
#include "printing/designer/templatefile.h"
#include "support/requests/templatevalidation.h"
#include "support/window/grlsupdirwvmoddlg.h"

#include <QDir>
#include <QStandardItemModel>
#include <QStandardPaths>

using SupportOperation::ValidateTemplates;

static QString ProposedText(int operation)
{
    if (operation != ValidateTemplates)
        return {};
    return "Ao cuidado do apoio ao cliente.\n\nDevido a alterações efetuadas nos modelos, necessitamos que validem os "
           "que seguem em anexo.\n\nCom os melhores cumprimentos";
}

TNewRequestPage::TNewRequestPage(TGrlForm *form, const TSupportIdentity &identity) : TSupportPage(form, identity)
{
    lbPN_Cli->setText(identity.customerCode);
    lbPN_App->setText(identity.versionText
                      + (identity.serialNumber.isEmpty() ? QString() : " (" + identity.serialNumber + ")"));
    for (const TSupportOperation &operation : SupportOperations()) {
        if (operation.offered)
            cbPN_Oper->addItem(operation.text, operation.code);
    }
    cbPN_Oper->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    edPN_Ass->setMaxLength(TSupportRequest::SubjectLength);
    lstPN_Anexos->setFixedHeight(84);
    lstPN_Anexos->setTextElideMode(Qt::ElideMiddle);
    lstPN_Anexos->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    pPN_Descr->SetFullColours(true);
    pPN_Descr->EnableEditing();
    LoadResGlyph(btPN_Anexos, "attach");
    LoadResGlyph(btPN_AnexDel, "delete");
    Clear();

    // This signal comes from the user's choice and not from setCurrentIndex, so code that sets the
    // index calls cbPN_OperChange itself where it wants the effects.
    connect(cbPN_Oper, &QComboBox::activated, this, &TNewRequestPage::cbPN_OperChange);
    connect(btPN_Anexos, &QPushButton::clicked, this, &TNewRequestPage::Attach);
    connect(lstPN_Anexos, &QListWidget::doubleClicked, btPN_Anexos, &QPushButton::click);
    connect(btPN_AnexDel, &QPushButton::clicked, this, &TNewRequestPage::RemoveAttachment);
}

LayoutItem TNewRequestPage::Picture() const
{
    return Group{
        pPedidNovo,
        Fields{{"Cliente", Row{Fill(lbPN_Cli), "Aplicação", Fill(lbPN_App, 3), "Data registo", Fill(lbPN_DtReg)}},
               {"&Operação *", Row{cbPN_Oper, Stretch}},
               {"A&ssunto *", edPN_Ass},
               {"Anexos", Row{Fill(lstPN_Anexos), Column{btPN_Anexos, btPN_AnexDel}}}},
        Fill(Column{"&Descrição *", Fill(pPN_Descr)}), m_form->Make<QLabel>("lbObrigatorio", "(*) Obrigatório")};
}

// Typed input survives; the date, the block and the pending operations are brought up to date.
void TNewRequestPage::Open()
{
    lbPN_DtReg->setText(ServerNow().toString("dd-MM-yyyy"));
    m_blocked = false;
    GreyPendingOperations();
}

void TNewRequestPage::Focus()
{
    if (cbPN_Oper->currentIndex() < 0)
        cbPN_Oper->setFocus();
    else if (lstPN_Anexos->count() > 0)
        lstPN_Anexos->setFocus();
    else
        pPN_Descr->setFocus();
}

// The arrow keys pass over them.
void TNewRequestPage::GreyPendingOperations()
{
    // The cast holds as long as the combo box keeps its default model, a QStandardItemModel.
    const auto *lines = static_cast<QStandardItemModel *>(cbPN_Oper->model());
    for (int row = 0; row < lines->rowCount(); ++row) {
        const int operation = cbPN_Oper->itemData(row).toInt();
        const bool pending = HasPendingRequest(operation);
        // The text is built anew rather than extended, so the note does not pile up and goes away
        // with the pending request.
        lines->item(row)->setText(OperationText(operation) + (pending ? " (já existe um pedido pendente)" : ""));
        lines->item(row)->setEnabled(!pending);
    }
}

void TNewRequestPage::ChooseOperation(int code)
{
    cbPN_Oper->setCurrentIndex(cbPN_Oper->findData(code));
    cbPN_OperChange();
}

void TNewRequestPage::cbPN_OperChange()
{
    const int operation = cbPN_Oper->currentData().toInt();
    try {
        // Asked again because ChooseOperation can select a greyed line, and a request may have
        // been added since. The refusal leaves no operation selected but keeps m_operation and the
        // fields.
        m_blocked = HasPendingRequest(operation);
        if (m_blocked) {
            cbPN_Oper->setCurrentIndex(-1);
            m_form->ShowRefusal({"Já existe um pedido pendente deste tipo\r\rAguarde a resposta ao pedido \""
                                     + OperationText(operation) + "\".",
                                 "cbPN_Oper"});
        } else if (operation != m_operation) {
            Propose(operation);
        }
    } catch (const EDatabaseError &error) {
        cbPN_Oper->setCurrentIndex(-1);
        m_form->ShowRefusal({error.Text()});
    }
    RefreshButtons();
    Q_EMIT OperationChanged();
    // After a refusal currentData is empty, so the choice of templates opens for an accepted
    // operation alone.
    if (cbPN_Oper->currentData() == ValidateTemplates && lstPN_Anexos->count() == 0)
        Attach();
}

// A field is overwritten while it is empty or still holds the proposal for m_operation, so what
// the user typed stays; m_operation therefore changes last. The attachments swap with m_setAside
// when the choice moves to or from templates: with a.txt attached, a first change to templates
// shows an empty list, and going back brings a.txt up again.
void TNewRequestPage::Propose(int operation)
{
    if (edPN_Ass->text() == OperationText(m_operation) || edPN_Ass->text().isEmpty())
        edPN_Ass->setText(OperationText(operation));
    if (pPN_Descr->IsEmpty() || pPN_Descr->RichEdit1->toPlainText() == ProposedText(m_operation))
        pPN_Descr->SetText(ProposedText(operation));
    // Templates and other files do not travel together.
    if ((operation == ValidateTemplates) != (m_operation == ValidateTemplates))
        SetAttachments(std::exchange(m_setAside, Attachments()));
    m_operation = operation;
}

// An untouched proposal is no input, and neither are the files in m_setAside.
bool TNewRequestPage::HasInput() const
{
    return (!edPN_Ass->text().trimmed().isEmpty() && edPN_Ass->text() != OperationText(m_operation))
           || (!pPN_Descr->IsEmpty() && pPN_Descr->RichEdit1->toPlainText() != ProposedText(m_operation))
           || lstPN_Anexos->count() > 0;
}

void TNewRequestPage::Clear()
{
    cbPN_Oper->setCurrentIndex(-1);
    edPN_Ass->clear();
    pPN_Descr->SetText({});
    lstPN_Anexos->clear();
    m_setAside.clear();
    m_operation = 0;
    RefreshButtons();
}

bool TNewRequestPage::TakesFiles() const
{
    return cbPN_Oper->currentIndex() >= 0 && m_operation != ValidateTemplates;
}

void TNewRequestPage::RefreshButtons()
{
    btPN_Anexos->setEnabled(cbPN_Oper->currentIndex() >= 0);
    btPN_AnexDel->setEnabled(TakesFiles() && lstPN_Anexos->count() > 0);
    // An empty list shows no cursor, and would swallow what is typed next.
    lstPN_Anexos->setFocusPolicy(lstPN_Anexos->count() > 0 ? Qt::StrongFocus : Qt::ClickFocus);
}

// The path comes from the user data, because the visible text has the size added to it.
QStringList TNewRequestPage::Attachments() const
{
    QStringList paths;
    for (int row = 0; row < lstPN_Anexos->count(); ++row)
        paths << lstPN_Anexos->item(row)->data(Qt::UserRole).toString();
    return paths;
}

void TNewRequestPage::SetAttachments(const QStringList &paths)
{
    lstPN_Anexos->clear();
    for (const QString &path : paths) {
        // In thousands, as the server's limit counts.
        const QString size = QLocale().formattedDataSize(QFileInfo(path).size(), 1, QLocale::DataSizeSIFormat);
        (new QListWidgetItem(path + "  (" + size + ")", lstPN_Anexos))->setData(Qt::UserRole, path);
    }
}

// Whatever is no existing file, an empty path included, is ignored, and so is a path already
// listed.
void TNewRequestPage::AddAttachment(const QString &path)
{
    if (QFileInfo(path).isFile() && !Attachments().contains(path))
        SetAttachments(Attachments() << path);
    lstPN_Anexos->scrollToBottom();
    RefreshButtons();
}

// The operation decides: ordinary ones add a file, starting in the folder of the last one
// attached, while ValidateTemplates leads to the templates.
void TNewRequestPage::Attach()
{
    if (TakesFiles()) {
        const QString folder = Attachments().isEmpty() ? QString() : QFileInfo(Attachments().last()).path();
        AddAttachment(ChooseFileToOpen({.title = "Anexar ficheiros", .path = folder, .owner = m_form}));
        return;
    }
    const auto complain = [this](const QString &reason) {
        ShowGrlMessage("Não foi possível anexar os modelos.\r\r" + reason, GrlKind::Error, gbOk, {.owner = m_form});
    };
    try {
        AttachTemplates();
    } catch (const EDatabaseError &error) {
        complain(error.Text());
    } catch (const EArchiveError &error) {
        complain(error.Text());
    }
}

void TNewRequestPage::AttachTemplates()
{
    const TWaitCursor wait;
    const QList<TTemplate> offered = TemplatesToValidate();
    if (offered.isEmpty()) {
        TWindowAsk(m_form).Tell("Todos os modelos ativos desta empresa já estão validados.", TAsk::Tone::Information);
        return;
    }
    TGrlSupDirWvmodDlg chooser(offered, m_form);
    if (chooser.ShowModal() != mrOk)
        return;
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    QDir().mkpath(folder);
    QStringList files;
    for (const auto &[id, text] : chooser.Chosen())
        files << ExportTemplateFile(id, folder, text);
    // The list is replaced, not extended, and this waits until the chosen templates are all
    // exported; an exception on the way leaves the former attachments in place.
    SetAttachments(files);
    RefreshButtons();
}

void TNewRequestPage::RemoveAttachment()
{
    const QList<QListWidgetItem *> selected = lstPN_Anexos->selectedItems();
    // With nothing selected the last line goes. On an empty list item(-1) is null and delete does
    // nothing. Deleting a line also takes it out of the list.
    delete selected.value(0, lstPN_Anexos->item(lstPN_Anexos->count() - 1));
    if (lstPN_Anexos->count() == 0)
        btPN_Anexos->setFocus();
    RefreshButtons();
}

// The trimmed subject goes back into the field, so the user sees what is sent. An empty
// description is passed as empty bytes and not as RTF, so that it is empty for the check too.
std::optional<TRequestDraft> TNewRequestPage::CheckedDraft()
{
    edPN_Ass->setText(edPN_Ass->text().trimmed());
    const TRequestDraft draft{.operation = cbPN_Oper->currentData().toInt(),
                              .subject = edPN_Ass->text(),
                              .description = pPN_Descr->IsEmpty() ? QByteArray() : pPN_Descr->GetRtfStream(),
                              .attachments = Attachments()};
    const TVerdict refusal = CheckRequestDraft(draft);
    if (!refusal)
        return draft;
    m_form->ShowRefusal(*refusal);
    // The choice of attachments opens at once, but this draft stays refused; the user has to send
    // again.
    if (refusal->control == btPN_Anexos->objectName())
        Attach();
    return {};
}
