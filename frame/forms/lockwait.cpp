/*
 * Keeps the user informed, and able to give up, while the caller retries something that another
 * workstation holds. The first call to GoesOn opens one modal window, which later calls only
 * relabel. Each call also spends a tenth of a second on events, so it paces the retries.
 */
#include "frame/forms/lockwait.h"

#include <QApplication>
#include <QEventLoop>
#include <QProgressDialog>
#include <QTimer>

TLockWait::TLockWait() = default;
TLockWait::~TLockWait() = default;

bool TLockWait::GoesOn(For awaited, const QString &owner)
{
    if (!m_window) {
        m_window = std::make_unique<QProgressDialog>(QString(), "&Cancelar", 0, 0, QApplication::activeWindow());
        m_window->setObjectName("LockWait");
        m_window->setWindowModality(Qt::ApplicationModal);
        m_window->setWindowTitle("À espera de outro posto");
        m_since.start();
    }
    constexpr int PatienceMs = 15'000;
    // Counted from the first call: at 14 999 ms the text is still the short one, from 15 000 ms it
    // adds the advice.
    m_window->setLabelText((owner.isEmpty() ? "Outro posto" : owner)
                           + (awaited == For::Numbering ? " está a numerar um documento deste tipo."
                                                        : " está a alterar dados de que este documento precisa.")
                           + "\nA operação continua assim que terminar."
                           + (m_since.elapsed() < PatienceMs
                                  ? ""
                                  : "\n\nSe esse posto não responde, um supervisor pode desligá-lo em"
                                    "\n\"Diversos\\Utilizadores\", com \"Desligar\". Demora cerca de um minuto."));
    m_window->show();

    // A local event loop instead of a sleep, so that a click on the button is heard before
    // wasCanceled is read.
    QEventLoop loop;
    QTimer::singleShot(100, &loop, &QEventLoop::quit);
    loop.exec();
    return !m_window->wasCanceled();
}
