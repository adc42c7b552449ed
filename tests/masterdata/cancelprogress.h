#pragma once

#include "frame/forms/progress.h"

#include <QApplication>
#include <QTimer>

// While it lives, presses "Cancelar" of the next progress window at the first moment at which a user could.
class TCancelProgress : QTimer
{
public:
    TCancelProgress()
    {
        callOnTimeout([this] {
            for (QWidget *window : QApplication::topLevelWidgets()) {
                if (auto *progress = qobject_cast<TGrlEstProc *>(window); progress && progress->isVisible()) {
                    stop();
                    progress->btFech->click();
                    return;
                }
            }
        });
        start(0);
    }
};
