#pragma once

#include <QTimer>
#include <QWidget>

// A small pie beside a status text. While it is seen and nobody sets it, it fills by itself, again and again.
class TPieGauge : public QWidget
{
    Q_OBJECT

public:
    explicit TPieGauge(QWidget *parent = nullptr);

    void SetProgress(int percent);

protected:
    void paintEvent(QPaintEvent *event) override;
    void showEvent(QShowEvent *) override { m_timer.start(); }
    void hideEvent(QHideEvent *) override { m_timer.stop(); }

private:
    QTimer m_timer;
    int m_percent = 0;
};
