/*
 * Answers from MODOPAG; an unknown mode counts as out of use.
 */
#include "documents/paymentmode.h"

#include "frame/data/rows.h"

bool IsPaymentModeInUse(int mode)
{
    return RowExists("SELECT 1 FROM MODOPAG WHERE CODIGO_MODO_PAG = :MODO AND MDP_ATIVO = 'S'", {{"MODO", mode}});
}
