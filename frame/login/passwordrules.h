#pragma once

#include "frame/login/logintries.h"

#include <QString>

// When a user has to choose a new password, and how a forgotten one is recovered.

constexpr int MaxValidityDays = 730;
// Days that a password stays valid; 0 = for ever.
int PasswordValidity();
[[nodiscard]] bool SetPasswordValidity(int days);
// The current user must choose a new password now.
bool IsPasswordChangeDue();

struct TRecoveryQuestion
{
    enum { None = 0, Own = 7 };
    int type = None;       // 1 to 6: the questions of RecoveryQuestionText
    QString ownText = {};  // of the user's own question

    QString Text() const;
    bool operator==(const TRecoveryQuestion &) const = default;
};
QString RecoveryQuestionText(int type);
TRecoveryQuestion ReadRecoveryQuestion(int userCode);

bool IsPasswordOf(int userCode, const QString &password);
// Stores a new password with the question that recovers it. An empty answer leaves the stored one, if the question is
// still the same.
void ChangePassword(int userCode, const QString &password, const TRecoveryQuestion &question, const QString &answer);

TAnswerCheck CheckRecoveryAnswer(int userCode, const QString &answer);
