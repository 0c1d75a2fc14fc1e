/*
 * Plays the phone's side of a UDP link, with JSON for control messages and binary chunks for
 * frames. A handshake tells where the studio listens; until then, whatever is sent is dropped. The
 * answer names the order of the blend shapes, and the chunks carry their values in that order
 * without names, so both must come from the same schema.
 */
#include "app/tracker/phone_testing/simulated_phone.h"

#include <cmath>

#include <QNetworkDatagram>
#include <QQuaternion>
#include <QtEndian>

#include "app/base/json.h"

namespace quillo {

namespace {

// A point takes 6 bytes. A later chunk has 6 bytes of header, 2 for the count and up to 1380 of
// points, 1388 in all. The first also carries 14 bytes of head and one per shape, hence fewer
// points.
constexpr std::size_t kPointsInFirst = 180;
constexpr std::size_t kPointsInNext = 230;  // keeps a datagram below 1,400 bytes

// Keeps the low 16 bits, so a sequence number above 32767 arrives intact when it is read as
// unsigned.
void put16(QByteArray& out, int value) {
    const auto stored = qToLittleEndian(qint16(value));
    out.append(reinterpret_cast<const char*>(&stored), 2);
}

// Steps of 0.0001: 0.1234 is stored as 1234, and 16 bits reach as far as 3.2767 either way.
void putMetres(QByteArray& out, double value) { put16(out, int(std::lround(value * 10000))); }

void putHead(QByteArray& out, const TrackerFrame::Transform& head) {
    for (int i = 12; i < 15; ++i) putMetres(out, head[std::size_t(i)]);
    // The transform is stored by columns, but QMatrix3x3 reads its array by rows, so the elements
    // are picked crosswise.
    const float axes[9]{float(head[0]), float(head[4]), float(head[8]), float(head[1]), float(head[5]),
                        float(head[9]), float(head[2]), float(head[6]), float(head[10])};
    const QQuaternion turn = QQuaternion::fromRotationMatrix(QMatrix3x3(axes));
    for (const float value : {turn.x(), turn.y(), turn.z(), turn.scalar()}) put16(out, int(std::lround(value * 32767)));
}

}  // namespace

std::vector<QByteArray> frameChunks(const TrackerFrame& frame, const std::vector<QString>& schema, quint16 sequence,
                                    bool isRecording) {
    std::vector<QByteArray> chunks;
    std::size_t next = 0;
    // Runs at least once: a frame without points still sends its head and shapes.
    do {
        QByteArray chunk;
        chunk.append(char(2));
        chunk.append(char(isRecording));
        put16(chunk, sequence);
        chunk.append(char(chunks.size()));
        chunk.append('\0');
        if (chunks.empty()) {
            putHead(chunk, frame.headTransform);
            // A shape that the frame lacks is sent as 0, or all later ones would shift. A value of
            // 0.5 becomes 128.
            for (const QString& name : schema)
                chunk.append(char(std::lround(frame.blendShapes.valueOr(name, 0) * 255)));
        }
        // 500 points are split into 180, 230 and 90.
        const std::size_t end = std::min(frame.points.size(), next + (chunks.empty() ? kPointsInFirst : kPointsInNext));
        put16(chunk, int(end - next));
        for (; next < end; ++next)
            for (const double coordinate : frame.points[next]) putMetres(chunk, coordinate);
        chunks.push_back(std::move(chunk));
    } while (next < frame.points.size());
    // The total is known only now; it replaces the zero written into each header.
    for (QByteArray& chunk : chunks) chunk[5] = char(chunks.size());
    return chunks;
}

SimulatedPhone::SimulatedPhone(std::vector<QString> schema) : schema_(std::move(schema)) {
    // Port 0 has the system pick a free one, which port() then tells.
    socket_.bind(QHostAddress::AnyIPv4, 0);
    QObject::connect(&socket_, &QUdpSocket::readyRead, &socket_, [this] {
        while (socket_.hasPendingDatagrams()) {
            const QNetworkDatagram datagram = socket_.receiveDatagram();
            read(datagram.data(), datagram.senderAddress());
        }
    });
}

void SimulatedPhone::read(const QByteArray& datagram, const QHostAddress& studio) {
    // JSON text can't begin with this byte, so it tells the two kinds of message apart.
    if (datagram.startsWith('\2')) {
        studioRecords_ = datagram[1] != 0;
        return;
    }
    const Json message = parseJson(datagram);
    if (message["type"] == "handshake") {
        ++handshakes_;
        // Counted before this check, so handshakes() also tells of unanswered attempts.
        if (!answersHandshakes) return;
        studio_ = studio;
        // Replies go to the port named in the message, which needn't be the one it was sent from.
        replyPort_ = message["replyPort"].get<quint16>();
        isStreaming_ = true;
        send(jsonText({{"type", "handshake_ack"}}));
        send(jsonText({{"type", "schema"}, {"blendShapeOrder", schema_}}));
    } else if (message["type"] == "stream_control" && obeysStreamControl) {
        isStreaming_ = message["start"].get<bool>();
        if (!isStreaming_) send(jsonText({{"type", "stream_stopped"}}));
    }
}

void SimulatedPhone::send(const TrackerFrame& frame) {
    // All chunks of a frame share one number; after 65535 it starts again at 0.
    for (const QByteArray& chunk : frameChunks(frame, schema_, sequence_++, isRecording)) send(chunk);
}

void SimulatedPhone::send(const QByteArray& datagram) {
    if (replyPort_ != 0) socket_.writeDatagram(datagram, studio_, replyPort_);
}

}  // namespace quillo
