#include "frame/dialogs/showaddress.h"

#include "frame/forms/grlmessage.h"
#include "platform/system/shell.h"

void ShowAddress(const QString &address, QWidget *owner)
{
    if (!OpenAddress(address))
        ShowGrlMessage("Não foi possível abrir:\r" + address, GrlKind::Warning, gbOk, {.owner = owner});
}

void ShowAddress(const QUrl &address, QWidget *owner)
{
    ShowAddress(address.toString(QUrl::FullyEncoded), owner);
}
