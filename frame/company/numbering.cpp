#include "frame/company/numbering.h"

#include <QApplication>
#include <QEventLoop>
#include <QProgressDialog>
#include <QTimer>

QString FormatDocNumber(qint64 number)
{
    return QString("%1/%2").arg(number / 1'000'000, 3, 10, QChar('0')).arg(number % 1'000'000, 6, 10, QChar('0'));
}

namespace {

// Stands while another workstation numbers a document. A wait that is over at once shows nothing.
class TNumberingWait
{
public:
    explicit TNumberingWait(QWidget *parent) : m_window({}, "&Cancelar", 0, 0, parent)
    {
        m_window.setObjectName("NumberingWait");
        m_window.setWindowModality(Qt::ApplicationModal);
        m_window.setWindowTitle("Numeração de documentos");
        m_window.setMinimumDuration(500);
        m_window.setValue(0);
    }

    void Tell(const QString &owner)
    {
        m_window.setLabelText((owner.isEmpty() ? "Outro posto" : owner)
                              + " está a numerar um documento deste tipo.\n"
                                "A numeração deste documento continua assim que terminar.");
    }

    // False when the user gave up.
    bool Pause()
    {
        QEventLoop loop;
        QTimer::singleShot(200, &loop, &QEventLoop::quit);
        QObject::connect(&m_window, &QProgressDialog::canceled, &loop, &QEventLoop::quit);
        // Nothing may be clicked behind a window that is not there yet.
        loop.exec(m_window.isVisible() ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents);
        return !m_window.wasCanceled();
    }

private:
    QProgressDialog m_window;
};

}  // namespace

std::unique_ptr<TRowLock> LockDocTypeForNumbering(int docType)
{
    auto lock = std::make_unique<TRowLock>();
    std::unique_ptr<TNumberingWait> wait;
    for (;;) {
        try {
            const int rows = lock->Lock(
                "SELECT CODIGO_TIPO FROM TIPOS_DOCUMENTO"
                " WHERE ID_EMPRESA = -1 AND CODIGO_TIPO = :TIPO WITH LOCK",
                {{"TIPO", docType}});
            if (rows == 0)
                throw EDatabaseError(EDatabaseError::Other, "Erro ao preparar o registo. Impossível continuar.");
            return lock;
        } catch (const EDatabaseError &error) {
            if (error.GetKind() != EDatabaseError::LockConflict)
                throw;
            if (!wait)
                wait = std::make_unique<TNumberingWait>(QApplication::activeWindow());
            wait->Tell(TDatabase::Main().TransactionOwner(error.Blocker()));
        }
        if (!wait->Pause())
            return nullptr;
    }
}
