/*
 * Lets a user set a new password together with a recovery question, and uses that question to help
 * one who forgot the password. The constructor loads the stored question, the radio buttons drive
 * QuestionChosen, and Save runs Check, asks for confirmations and stores the result; a refusal
 * leaves the dialog open. Throughout, the index of a radio button is the type of its question.
 * ExecLoginSetDlg runs the dialog, and ExecPasswordRecovery opens the same dialog only after a
 * right answer.
 */
#include "frame/login/grlloginsetdlg.h"

#include "frame/data/sql.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/grlmessage.h"
#include "frame/login/login.h"
#include "frame/login/password.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"

#include <QKeyEvent>
#include <QLabel>

static const QString RecoveryTitle = "Recuperação da \"Password\"";
constexpr int MaxAnswerLength = 100;
constexpr int MaxWrongAnswers = 3;

static QString Required(const QString &caption)
{
    return "Valor obrigatório em \"" + caption + "\"";
}

TGrlLoginSetDlg::TGrlLoginSetDlg(int userCode, QWidget *owner)
    : TGrlForm(owner)
    , m_userCode(userCode)
    , m_ofSupervisor(IsSupervisor(userCode))
    , m_storedQuestion(ReadRecoveryQuestion(userCode))
{
    setWindowTitle("Definir Password");
    for (size_t i = 0; i < rbQuestion.size(); ++i) {
        // Names count from 1 and types from 0: rbQuestion[2] is called "rbQuestion3" and shows
        // RecoveryQuestionText(2).
        rbQuestion[i] =
            Make<QRadioButton>(qPrintable("rbQuestion" + QString::number(i + 1)), RecoveryQuestionText(int(i)));
        // Connected before the stored question is checked below, so that this first choice already
        // runs QuestionChosen.
        connect(rbQuestion[i], &QRadioButton::toggled, this, &TGrlLoginSetDlg::QuestionChosen);
    }
    // Whoever has entered without a question may never have seen it.
    edLogin->setText(GetFldVal("USERS", "CODIGO_UTILIZADOR = " + QString::number(userCode), "LOGIN").toString());
    edLogin->setReadOnly(true);
    edLogin->setFocusPolicy(Qt::NoFocus);
    for (QLineEdit *edit : {edPassW, edPassConf}) {
        edit->setEchoMode(QLineEdit::Password);
        edit->setMaxLength(MaxPasswordLength);
    }
    for (QLineEdit *edit : {edQuestion, edAnswer})
        edit->setMaxLength(MaxAnswerLength);
    pRecover->setTitle(RecoveryTitle);
    BuildLayout();

    edQuestion->setText(m_storedQuestion.ownText);
    // No button is checked yet, so this fires toggled, and QuestionChosen enables or disables the
    // two edits to match.
    rbQuestion[size_t(m_storedQuestion.type)]->setChecked(true);
    LoadResGlyph(btOk, "ok");
    LoadResGlyph(btCancel, "cancel");
    SetDefaultButton(btOk);
    // keyPressEvent decides where Enter leads from the password fields.
    SetEnterMovesOn(false);
    SetAsksBeforeDiscarding(false);
    connect(btOk, &QPushButton::clicked, this, &TGrlLoginSetDlg::Save);
    connect(btCancel, &QPushButton::clicked, this, &TGrlLoginSetDlg::reject);
    connect(edPassW, &QLineEdit::textChanged, this, [this](const QString &password) {
        lbCurta->setVisible(m_ofSupervisor && !password.isEmpty() && IsShortForSupervisor(password));
    });
    // textChanged has not fired for the empty field, so the hint has to be hidden here once.
    lbCurta->hide();
    edPassW->setFocus();
}

void TGrlLoginSetDlg::BuildLayout()
{
    SetLayout(Column{
        "Escolha a password com que entra no programa.",
        Fields{{"Login", edLogin}, {"Password", Row{Fill(edPassW), lbCurta}}, {"Confirmar", edPassConf}},
        Group{pRecover,
              Column{
                  rbQuestion[0],
                  rbQuestion[1],
                  rbQuestion[2],
                  rbQuestion[3],
                  rbQuestion[4],
                  rbQuestion[5],
                  rbQuestion[6],
                  rbQuestion[7],
                  Fields{{"Pergunta", edQuestion}, {"Resposta", edAnswer}},
              }},
        Row{Stretch, btOk, btCancel},
    });
}

// A change of choice toggles two buttons, the old and the new, so this can run twice in a row. It
// therefore works out everything afresh from Question and keeps no state.
void TGrlLoginSetDlg::QuestionChosen()
{
    const TRecoveryQuestion question = Question();
    edQuestion->setEnabled(question.type == TRecoveryQuestion::Own);
    edAnswer->setEnabled(question.type != TRecoveryQuestion::None);
    // The stored answer is never shown.
    const bool answered = question.type != TRecoveryQuestion::None && question.type == m_storedQuestion.type;
    edAnswer->setPlaceholderText(answered ? "(a mesma)" : "");
}

TRecoveryQuestion TGrlLoginSetDlg::Question() const
{
    TRecoveryQuestion question;
    for (size_t i = 0; i < rbQuestion.size(); ++i) {
        if (rbQuestion[i]->isChecked())
            question.type = int(i);
    }
    // A disabled edQuestion keeps its text. Reading it only for Own stops that text from
    // travelling with another type.
    if (question.type == TRecoveryQuestion::Own)
        question.ownText = edQuestion->text().trimmed();
    return question;
}

// Returns the first refusal, in the order in which the fields stand on the form, or nothing when
// Save may go on. It only reads the form and the stored question, and shows nothing itself.
std::optional<TRefusal> TGrlLoginSetDlg::Check() const
{
    // Password and confirmation both pass through ReadingsOf, so that like is compared with like.
    const QString password = ReadingsOf(edPassW->text()).first();
    const TRecoveryQuestion question = Question();
    if (password.isEmpty())
        return TRefusal{Required("Password"), "edPassW"};
    if (password != ReadingsOf(edPassConf->text()).first())
        return TRefusal{"\"Password\" e \"Confirmar\" têm de ser iguais", "edPassConf"};
    if (question.type == TRecoveryQuestion::Own && question.ownText.isEmpty())
        return TRefusal{Required(RecoveryQuestionText(TRecoveryQuestion::Own)), "edQuestion"};
    // An empty answer is accepted while the question equals the stored one; choosing a different
    // question demands a new answer.
    if (question.type != TRecoveryQuestion::None && edAnswer->text().trimmed().isEmpty()
        && question != m_storedQuestion)
        return TRefusal{Required("Resposta"), "edAnswer"};
    return {};
}

// The checks that need only the entries come first, then the confirmations and the comparison with
// the present password. Each return without CloseWith keeps the dialog open with what was typed.
void TGrlLoginSetDlg::Save()
{
    if (const auto refusal = Check()) {
        ShowRefusal(*refusal);
        return;
    }
    const TRecoveryQuestion question = Question();
    if (question.type == TRecoveryQuestion::None
        && ShowGrlMessage(
               "Confirma não indicar uma pergunta em \"" + RecoveryTitle
                   + "\"?\r\rSem ela, quem esquecer a password só volta a entrar quando um supervisor lhe der "
                   + "outra. Se for o único supervisor, não volta a entrar.",
               GrlKind::Confirmation, gbYes | gbNo | gbEnterNo)
               != mrYes) {
        rbQuestion[0]->setFocus();
        return;
    }
    const QString password = edPassW->text();
    try {
        // Needs what is stored for the user, so it stands inside the try, unlike Check.
        if (IsPasswordOf(m_userCode, password)) {
            ShowRefusal({"Password não pode ser igual a anterior.", "edPassW"});
            return;
        }
        // A short password is refused to nobody outright: a supervisor has to confirm it, and for
        // other users the question is skipped.
        if (m_ofSupervisor && IsShortForSupervisor(password)
            && ShowGrlMessage(ShortPasswordQuestion, GrlKind::Confirmation, gbYes | gbNo | gbEnterNo, {.owner = this})
                   != mrYes) {
            edPassW->setFocus();
            return;
        }
        // The dialog closes with mrOk only after this has returned. If it throws a database error,
        // the user sees the reason and can try again.
        ChangePassword(m_userCode, password, question, edAnswer->text());
        CloseWith(mrOk);
    } catch (const EDatabaseError &error) {
        ShowGrlMessage("A password não foi guardada.\r" + error.Text(), GrlKind::Error);
    }
}

// Enter leads from the password to its confirmation, and from there to the answer if the chosen
// question takes one. Everywhere else, and with no question chosen, the base form handles the key.
void TGrlLoginSetDlg::keyPressEvent(QKeyEvent *event)
{
    const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (enter && focusWidget() == edPassW)
        edPassConf->setFocus();
    else if (enter && focusWidget() == edPassConf && edAnswer->isEnabled())
        edAnswer->setFocus();
    else
        TGrlForm::keyPressEvent(event);
}

bool ExecLoginSetDlg(int userCode, QString *newPassword)
{
    TGrlLoginSetDlg dialog(userCode < 1 ? CurrentUserCode() : userCode, QApplication::activeWindow());
    if (dialog.ShowModal() != mrOk)
        return false;
    // The dialog is closed but still exists, so the field can be read.
    if (newPassword)
        *newPassword = dialog.edPassW->text();
    return true;
}

// Recovered means that a new password was stored and stands in the parameter. Refused is kept for
// the third wrong answer, on which TLoginForm::Recover closes the login; after Nothing the login
// stays open.
Recovery ExecPasswordRecovery(QString &password, int userCode)
{
    const int user = userCode < 1 ? CurrentUserCode() : userCode;
    const QString question = ReadRecoveryQuestion(user).Text();
    if (question.isEmpty())
        return Recovery::Nothing;
    for (int wrong = 0; wrong < MaxWrongAnswers; ++wrong) {
        QString answer;
        if (GrlInputBox(question, answer, {.caption = RecoveryTitle, .maxLength = MaxAnswerLength}) != mrOk
            || answer.trimmed().isEmpty())
            return Recovery::Nothing;
        const TAnswerCheck check = CheckRecoveryAnswer(user, answer);
        // The right answer alone changes nothing: whoever then cancels the dialog gets Nothing.
        if (check.right)
            return ExecLoginSetDlg(user, &password) ? Recovery::Recovered : Recovery::Nothing;
        // Having to wait ends the questions early, but as Nothing, so the login window survives
        // it.
        if (check.secondsToWait > 0) {
            ShowGrlMessage(TooSoonText(check.secondsToWait), GrlKind::Error);
            return Recovery::Nothing;
        }
        ShowGrlMessage("Resposta incorreta", GrlKind::Error);
    }
    return Recovery::Refused;
}
