#pragma once

#include "frame/forms/grlform.h"

#include <QElapsedTimer>
#include <QLabel>
#include <QProgressBar>

// Shows how far a long operation is, until the scope ends, and lets the user stop it:
//
//     TProgress progress("Total:", "Em curso:", TProgress::CanCancel);
//     for (...) {
//         progress.Step(done * 100 / total);
//         if (progress.Cancelled())
//             break;
//     }
//
// There is one window: an operation inside another takes it over with its own captions until it ends.
class TProgress
{
public:
    enum Cancel { NoCancel, CanCancel };

    explicit TProgress(const QString &total, const QString &current = {}, Cancel cancel = NoCancel);
    ~TProgress();
    TProgress(const TProgress &) = delete;
    TProgress &operator=(const TProgress &) = delete;

    // Percent of the whole, and of the part that runs.
    void Step(int percent) { Show(0, percent); }
    void StepCurrent(int percent) { Show(1, percent); }
    // The part that runs cannot tell how far it is.
    void StepUnknown();
    void SetTotalCaption(const QString &total);
    void SetTitle(const QString &title);
    // The user wants the operation, or the one around it, to stop.
    bool Cancelled() const;

private:
    void Show(int gauge, int percent);

    QString m_outerTotal;
    QString m_outerCurrent;
    bool m_outerCancel = false;
    bool m_outermost;
};

class TGrlEstProc : public TGrlForm
{
    Q_OBJECT

public:
    explicit TGrlEstProc(QWidget *owner);

    QLabel *lbOp1 = Make<QLabel>("lbOp1");
    QProgressBar *gOp1 = Make<QProgressBar>("gOp1");
    QLabel *lbOp2 = Make<QLabel>("lbOp2");
    QProgressBar *gOp2 = Make<QProgressBar>("gOp2");
    QPushButton *btFech = Make<QPushButton>("btFech", "&Cancelar");

    void SetCaptions(const QString &total, const QString &current, bool canCancel);
    // Lets the window live. The operation may call it as often as it likes.
    void Breathe();
    bool Cancelled() const { return m_cancelled; }

protected:
    // Only the operation closes the window.
    bool OnCloseQuery() override { return false; }

private:
    void AskToCancel();

    bool m_cancelled = false;
    QElapsedTimer m_lastBreath;
};
