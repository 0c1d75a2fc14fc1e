/*
 * Streams a performance from files the way a phone would, or uploads it once over HTTP and quits.
 * For streaming, the phone is announced on the network and answers the studio's datagrams, while a
 * timer sends the frame whose turn it is and starts over after the last. Socket and timer share
 * one event loop, so nothing they have in common needs a lock.
 */
#include <csignal>

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QElapsedTimer>
#include <QNetworkAccessManager>
#include <QNetworkInterface>
#include <QNetworkReply>
#include <QTimer>

#include "app/base/json.h"
#include "app/base/log.h"
#include "app/tracker/phone_testing/performer.h"
#include "app/tracker/phone_testing/simulated_phone.h"
#include "platform/dns_sd/service_announcer.h"

using namespace quillo;

namespace {

void log(const QString& text) { logLine("performer_phone", text); }

/// In between, the phone hears nothing and isn't heard.
std::sig_atomic_t volatile isInReach = 1;

/// Where this machine is reached from its network.
QHostAddress ownAddress() {
    // With several networks, the first one listed wins.
    for (const QHostAddress& address : QNetworkInterface::allAddresses())
        if (address.protocol() == QAbstractSocket::IPv4Protocol && !address.isLoopback()) return address;
    // Without a network, only programs on this machine reach the phone.
    return QHostAddress(QHostAddress::LocalHost);
}

void upload(const QString& host, const QString& name, const std::vector<TrackerFrame>& frames) {
    Json list = Json::array();
    for (const TrackerFrame& frame : frames) list.push_back(trackerFrameToCompactJson(frame));
    const QByteArray body = jsonText({{"name", name}, {"frames", std::move(list)}});
    log(QStringLiteral("uploading %1 MB").arg(body.size() / 1e6, 0, 'f', 1));
    // post() only starts the request, which goes on in app.exec() after this function has
    // returned. The manager owns the reply, so a local one would take the unfinished reply with
    // it.
    static QNetworkAccessManager network;
    QNetworkRequest request(QUrl(QStringLiteral("http://%1:16124/clips").arg(host)));
    request.setHeader(QNetworkRequest::ContentTypeHeader, "application/json");
    QNetworkReply* const reply = network.post(request, body);
    QObject::connect(reply, &QNetworkReply::finished, [reply] {
        // Without an HTTP answer, such as when no studio listens, the status is logged as 0.
        const int status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
        log(QStringLiteral("answer %1 %2").arg(status).arg(QString::fromUtf8(reply->readAll())));
        QCoreApplication::quit();
    });
}

}  // namespace

int main(int argc, char** argv) {
    QCoreApplication app(argc, argv);
    QCommandLineParser arguments;
    arguments.addHelpOption();
    arguments.addOptions(
        {{"face", "The performer's face.", "file"},
         {"take", "What it does, over and over.", "file"},
         {"name", "How the phone announces itself.", "name", "Phone 1"},
         {"record", "Tells the studio to record this long after the first handshake.", "seconds"},
         {"upload", "Uploads the take to the studio on this host, in place of streaming it.", "host"}});
    arguments.process(app);
    const PerformerFace face(arguments.value("face"));
    const std::vector<TrackerFrame> frames = readPerformance(arguments.value("take"), face);
    if (arguments.isSet("upload")) {
        upload(arguments.value("upload"), arguments.value("name"), frames);
        return app.exec();
    }

    SimulatedPhone phone(face.expressionNames());
    // The phone comes first: its constructor binds the port that is announced here.
    const platform::ServiceAnnouncer announcer("_vantor._udp", arguments.value("name"), ownAddress(), phone.port());
    log(QStringLiteral("%1 at %2:%3").arg(arguments.value("name"), ownAddress().toString()).arg(phone.port()));

    // Without the option this is 0, and the phone never claims to record.
    const double recordMs = arguments.value("record").toDouble() * 1000;
    QElapsedTimer clock;
    QTimer ticker;
    ticker.setTimerType(Qt::PreciseTimer);
    std::size_t next = 0;
    QObject::connect(&ticker, &QTimer::timeout, [&] {
        phone.answersHandshakes = isInReach;
        // `next` stays as it is, so the performance goes on after a pause where it stopped.
        if (!phone.isStreaming() || !isInReach) return;
        // Starts with the first frame sent and is never restarted: with 5 seconds given, the flag
        // falls 5000 ms later, even if the stream was interrupted meanwhile.
        if (!clock.isValid()) clock.start();
        phone.isRecording = double(clock.elapsed()) < recordMs;
        phone.send(frames[next]);
        next = (next + 1) % frames.size();
    });
    // About 62 frames a second, whatever times the frames carry.
    ticker.start(std::chrono::milliseconds(16));
    std::signal(SIGTERM, [](int) { QCoreApplication::quit(); });
    // The handler only flips the flag; the timer acts on it at its next tick.
    std::signal(SIGUSR1, [](int) { isInReach = !isInReach; });
    return app.exec();
}
