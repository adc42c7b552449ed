/*
 * Draws a percentage as a pie and, with a timer, moves it on by 5 each second between the values
 * that callers set.
 */
#include "support/window/piegauge.h"

#include <QPainter>

TPieGauge::TPieGauge(QWidget *parent) : QWidget(parent)
{
    constexpr int Step = 5;
    setFixedSize(25, 25);
    m_timer.setInterval(1000);
    // After 95 comes 100, and only the step behind that starts again at 0.
    connect(&m_timer, &QTimer::timeout, this, [this] { SetProgress(m_percent + Step > 100 ? 0 : m_percent + Step); });
}

void TPieGauge::SetProgress(int percent)
{
    m_percent = std::clamp(percent, 0, 100);
    // Starting a running timer restarts it, so a set value stands a full second.
    if (isVisible())
        m_timer.start();
    update();
}

void TPieGauge::paintEvent(QPaintEvent *)
{
    constexpr int FullCircle = 360 * 16;
    const QRectF circle = QRectF(rect()).adjusted(2, 2, -2, -2);
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(palette().highlight().color());
    painter.setBrush(palette().base());
    painter.drawEllipse(circle);
    painter.setBrush(palette().highlight());
    // Qt counts sixteenths of a degree anticlockwise from three o'clock: the pie starts at the top
    // and, being negative, runs clockwise. 25 percent gives -1440, a quarter.
    painter.drawPie(circle, FullCircle / 4, -FullCircle * m_percent / 100);
}
