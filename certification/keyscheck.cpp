#include "certification/keyscheck.h"

#include "certification/keys.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"

bool CheckInstallationKeys()
{
    const QString problem = EnsureInstallationKeys();
    if (problem.isEmpty())
        return true;
    if (!IsSupervisor(CurrentUserCode())) {
        ShowGrlMessage(problem, GrlKind::Error);
        return false;
    }
    if (ShowGrlMessage(
            problem
                + "\r\rSe essas chaves se perderam, é possível continuar com as deste posto. Os documentos já"
                  " emitidos deixam de poder ser verificados e os outros postos ficam sem acesso até"
                  " receberem as novas chaves.\r\rAs chaves perderam-se?",
            GrlKind::Error, gbYes | gbNo | gbEnterNo)
        != mrYes)
        return false;
    ReplaceInstallationKeys();
    return true;
}
