/*
 * Checks the keys when a user enters the program or before data are converted, and asks a
 * supervisor what to do when they are lost or a new signing key has been found. SettleKeys gives
 * the state, the answers are carried out, and the state is then settled again. Other users only
 * get a message.
 */
#include "certification/keyscheck.h"

#include "certification/keysetup.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"
#include "platform/system/installation.h"

static bool AskWhetherLost()
{
    return ShowGrlMessage(
               KeysProblem(KeyState::Missing)
                   + "\r\rSó se as chaves se perderam de vez se deve continuar com chaves novas. Os documentos"
                   + " já emitidos mantêm-se, mas deixa de se poder verificar se foram alterados; as senhas da"
                   + " AT e das plataformas têm de ser indicadas de novo; e nos outros postos tem de entrar"
                   + " este supervisor.\r\rAs chaves perderam-se?",
               GrlKind::Error, gbYes | gbNo | gbEnterNo)
           == mrYes;
}

static QString TrialWarning()
{
    // An empty text adds nothing to the question that AskAboutSigningKey puts.
    if (!HasUncertifiedDocs())
        return {};
    return "\r\rATENÇÃO: já há documentos emitidos sem certificado. Se foram só para experimentar o programa, responda"
           " \"Não\": com \"Sim\", as faturas a sério continuam os números e os códigos da experiência. Depois feche o"
           " programa, mude o nome da pasta "
           + DataFolder() + " e ponha os ficheiros do certificado numa pasta nova:\r" + KeyFolder();
}

// Any answer other than mrYes sets the new file aside, so the question is not left open.
static void AskAboutSigningKey()
{
    if (ShowGrlMessage(KeysProblem(KeyState::NewSigningKey)
                           + "\r\rOs documentos já emitidos não são alterados. Os outros postos recebem a chave ao"
                           + " voltarem a entrar. Com \"Não\", o ficheiro é posto de lado e mantém-se a chave atual."
                           + TrialWarning() + "\r\rAssinar os próximos documentos com a chave nova?",
                       GrlKind::Confirmation, gbYes | gbNo | gbEnterNo)
        == mrYes)
        InstallSigningKey();
    else
        DeclineSigningKey();
}

bool CheckInstallationKeys()
{
    KeyState state = SettleKeys();
    if (state != KeyState::Ready && IsSupervisor(CurrentUserCode())) {
        if (state == KeyState::Missing) {
            // No second message is needed here: the question itself began with the text about the
            // missing keys.
            if (!AskWhetherLost())
                return false;
            ReplaceLostKeys();
        }
        // After ReplaceLostKeys the state still says Missing, so this question is not put in the
        // same round.
        if (state == KeyState::NewSigningKey)
            AskAboutSigningKey();
        // The answers may have changed the keys, so only a fresh state can tell whether documents
        // can be issued.
        state = SettleKeys();
    }
    if (state != KeyState::Ready)
        ShowGrlMessage(KeysProblem(state), GrlKind::Error);
    return state == KeyState::Ready;
}

bool CheckKeysForConversion()
{
    // Only lost keys hold up a conversion; in any other state it goes ahead without a message.
    if (SettleKeys() != KeyState::Missing)
        return true;
    // They are replaced afterwards: the older data lack what goes with the new ones.
    if (IsSupervisor(CurrentUserCode()))
        return AskWhetherLost();
    ShowGrlMessage(KeysProblem(KeyState::Missing), GrlKind::Error);
    return false;
}
