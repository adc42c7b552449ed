/*
 * Measures how far the workstation's clock is from an NTP server's, and words a warning when the
 * difference is too large. ClockWarning asks the first server and turns to the second only when
 * that gives no usable time. sync_datetime gets one packet through AskTimeServer and subtracts the
 * server's transmit time from the computer's own. An empty result means that the difference is
 * unknown, and leads to no warning.
 */
#include "atcomm/authority/internetclock.h"

#include "platform/system/settings.h"

#include <QDateTime>
#include <QEventLoop>
#include <QTimer>
#include <QUdpSocket>
#include <QUrl>
#include <QtEndian>

namespace {

constexpr int NtpPort = 123;
constexpr int PacketSize = 48;
constexpr int TransmitTimeAt = 40;
constexpr char ClientOfVersion4 = 0x23;
constexpr qint64 SecondsFrom1900To1970 = 2'208'988'800;
constexpr int WaitMilliseconds = 1500;
constexpr int ToleratedSeconds = 30;

QByteArray AskTimeServer(const QString &host)
{
    const QUrl address("ntp://" + host);
    QUdpSocket socket;
    QEventLoop waiting;
    QObject::connect(&socket, &QUdpSocket::connected,
                     [&socket] { socket.write(QByteArray(1, ClientOfVersion4).leftJustified(PacketSize, '\0')); });
    QObject::connect(&socket, &QUdpSocket::readyRead, &waiting, &QEventLoop::quit);
    // Queued, because an error raised within connectToHost would otherwise call quit before exec
    // has begun. That quit would be lost, and the loop would wait for the timer.
    QObject::connect(&socket, &QUdpSocket::errorOccurred, &waiting, &QEventLoop::quit, Qt::QueuedConnection);
    QTimer::singleShot(WaitMilliseconds, &waiting, &QEventLoop::quit);
    socket.connectToHost(address.host(), quint16(address.port(NtpPort)));
    waiting.exec(QEventLoop::ExcludeUserInputEvents);
    // Datagram, error and timer all end the loop alike; only a pending datagram tells an answer
    // from the rest.
    return socket.isValid() && socket.hasPendingDatagrams() ? socket.read(PacketSize) : QByteArray();
}

QString DurationText(qint64 seconds)
{
    const std::pair<int, const char *> units[] = {{24 * 3600, " dias"}, {3600, " horas"}, {60, " minutos"}};
    for (const auto &[length, name] : units) {
        // A unit serves from twice its length on, which keeps its plural right, and is rounded to
        // the nearest: 5400 seconds give 90 minutos, 9000 give 3 horas.
        if (seconds >= 2 * length)
            return QString::number((seconds + length / 2) / length) + name;
    }
    return QString::number(seconds) + " segundos";
}

}  // namespace

std::optional<qint64> sync_datetime(const QString &host)
{
    const QByteArray answer = AskTimeServer(host);
    // Stratum 0 is a server that asks to be left alone, and tells no time.
    if (answer.size() < PacketSize || answer[1] == 0)
        return {};
    // In 32 bits, as the protocol counts: the difference stays right when they run over in 2036.
    const auto own = quint32(QDateTime::currentSecsSinceEpoch() + SecondsFrom1900To1970);
    // Read as signed, so that a slow clock comes out negative: own 100 and server 105 wrap to
    // 4294967291, which is -5.
    return qint32(own - qFromBigEndian<quint32>(answer.constData() + TransmitTimeAt));
}

QString ClockWarning()
{
    auto ahead = sync_datetime(WorkstationSetting("AT/Relogio1", "ntp02.oal.ul.pt"));
    if (!ahead)
        ahead = sync_datetime(WorkstationSetting("AT/Relogio2", "ntp04.oal.ul.pt"));
    if (!ahead || std::abs(*ahead) <= ToleratedSeconds)
        return {};
    return QString(
               "O relógio deste computador está %1 %2. A AT pode recusar o envio.\r\r"
               "Para continuar é aconselhado acertar a data e hora do computador a partir da internet.")
        .arg(*ahead > 0 ? "adiantado" : "atrasado", DurationText(std::abs(*ahead)));
}
