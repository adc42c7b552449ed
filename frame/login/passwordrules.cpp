/*
 * Decides when a password has run out, and keeps password, recovery question and answer in the
 * USERS table. ChangePassword writes them together and also resets the flag and the date that
 * IsPasswordChangeDue looks at. Secrets go in through HashSecret and are compared through
 * SecretMatches; a recovery answer is checked inside TrySecret, so that wrong ones count.
 * ReadRecoveryQuestion gives type None whenever the stored question could not be used.
 */
#include "frame/login/passwordrules.h"

#include "frame/data/appprops.h"
#include "frame/data/sql.h"
#include "frame/links.h"
#include "frame/login/logintries.h"
#include "frame/login/password.h"
#include "frame/start/session.h"

#include <QDateTime>

static const QString ValidityProp = "DIAS_VAL_PASS";

int PasswordValidity()
{
    // Text that is no number reads as 0, for ever; 1000 would be cut to 730.
    return std::clamp(GetAppProp(ValidityProp, AppPropOwner::Everybody).prop1.toInt(), 0, MaxValidityDays);
}

bool SetPasswordValidity(int days)
{
    return SetAppProp(ValidityProp, {QString::number(days)}, AppPropOwner::Everybody);
}

bool IsPasswordChangeDue()
{
    const TParams key{{"CODE", CurrentUserCode()}};
    const auto row = ReadRow(
        "SELECT USR_REDEF_PASSWD, USR_PASSWD_DATE, CURRENT_TIMESTAMP(0) AS NOW_THERE FROM USERS"
        " WHERE CODIGO_UTILIZADOR = :CODE",
        key);
    if (!row)
        return false;
    if (row->Text("USR_REDEF_PASSWD") == "1")
        return true;
    // For a user without a date the days count from this first check, even while the validity is
    // 0, so that switching it on later does not find the date missing.
    if (row->IsNull("USR_PASSWD_DATE")) {
        ExecSQL("UPDATE USERS SET USR_PASSWD_DATE = CURRENT_TIMESTAMP(0) WHERE CODIGO_UTILIZADOR = :CODE", key);
        return false;
    }
    const int validity = PasswordValidity();
    // Both dates come from the database, so the workstation's clock plays no part. With a validity
    // of 30, day 30 still passes and day 31 is due.
    return validity > 0 && row->Date("USR_PASSWD_DATE").daysTo(row->Date("NOW_THERE")) > validity;
}

QString RecoveryQuestionText(int type)
{
    static const char *const texts[] = {"Nenhuma",
                                        "Qual o nome do seu melhor amigo de infância?",
                                        "Qual o nome do seu primeiro professor?",
                                        "Qual o nome do seu gerente, no seu primeiro emprego?",
                                        "Qual era o seu primeiro número de telefone?",
                                        "Qual é a matrícula do seu veículo?",
                                        "Qual a sua alcunha na escola.",
                                        "A minha própria pergunta…"};
    return type >= 0 && type < int(std::size(texts)) ? texts[type] : QString();
}

QString TRecoveryQuestion::Text() const
{
    // None gives an empty text here, while RecoveryQuestionText(0) gives "Nenhuma".
    // ReadRecoveryQuestion relies on the empty one.
    return type == Own ? ownText : type == None ? QString() : RecoveryQuestionText(type);
}

TRecoveryQuestion ReadRecoveryQuestion(int userCode)
{
    const auto row =
        ReadRow("SELECT USR_RECOV_TYPE, USR_RECOV_QST, USR_RECOV_ANS FROM USERS WHERE CODIGO_UTILIZADOR = :CODE",
                {{"CODE", userCode}});
    if (!row)
        return {};
    const TRecoveryQuestion question{row->Int("USR_RECOV_TYPE"), row->Text("USR_RECOV_QST")};
    // A question without an answer would let nobody in.
    return question.Text().isEmpty() || row->Text("USR_RECOV_ANS").isEmpty() ? TRecoveryQuestion() : question;
}

// The column name becomes part of the statement, so pass only fixed names, as the callers here do.
static QString Stored(int userCode, const QString &column)
{
    return ReadValue("SELECT " + column + " FROM USERS WHERE CODIGO_UTILIZADOR = :CODE", {{"CODE", userCode}})
        .toString();
}

bool IsPasswordOf(int userCode, const QString &password)
{
    return SecretMatches(password, Stored(userCode, "PASSWD"));
}

void ChangePassword(int userCode, const QString &password, const TRecoveryQuestion &question, const QString &answer)
{
    QVariantMap values{
        {"CODE", userCode}, {"PASSWD", HashSecret(password)}, {"TYPE", question.type}, {"QUESTION", question.ownText}};
    QString answerChange;
    // A changed question must not keep the old answer. If the new one is left empty, an empty text
    // is stored, and ReadRecoveryQuestion then reports no question.
    if (!answer.trimmed().isEmpty() || question != ReadRecoveryQuestion(userCode)) {
        answerChange = ", USR_RECOV_ANS = :ANSWER";
        values["ANSWER"] = HashSecret(question.type == TRecoveryQuestion::None ? QString() : answer);
    }
    TTransaction transaction;
    if (ExecSQLCounted(
            "UPDATE USERS SET PASSWD = :PASSWD, USR_REDEF_PASSWD = '0', USR_PASSWD_DATE = CURRENT_TIMESTAMP(0),"
            " USR_RECOV_TYPE = :TYPE, USR_RECOV_QST = :QUESTION"
                + answerChange + " WHERE CODIGO_UTILIZADOR = :CODE",
            values)
        != 1)
        throw EDatabaseError(EDatabaseError::RecordChanged, "Este utilizador já não existe.");
    // Commit comes last, so an exception from here or from passwordKnown leaves the new password
    // uncommitted. The hook gets the clear text, which the hash could not give back.
    ForgetFailedTries(userCode);
    if (Links().passwordKnown)
        Links().passwordKnown(userCode, password);
    transaction.Commit();
}

TAnswerCheck CheckRecoveryAnswer(int userCode, const QString &answer)
{
    const QString stored = Stored(userCode, "USR_RECOV_ANS");
    // An empty stored answer has to be ruled out, as SecretMatches would accept an empty entry for
    // it.
    const TAnswerCheck tried = TrySecret(userCode, "Recuperação da password recusada: resposta errada",
                                         [&] { return !stored.isEmpty() && SecretMatches(answer, stored); });
    if (!tried.right)
        return tried;
    // An answer still stored in clear is replaced by its hash now that it is known to be right.
    // The result of the update is not looked at: the answer counts either way.
    if (!IsHashed(stored))
        TryExecSQL("UPDATE USERS SET USR_RECOV_ANS = :HASH WHERE CODIGO_UTILIZADOR = :CODE",
                   {{"HASH", HashSecret(answer)}, {"CODE", userCode}});
    return tried;
}
