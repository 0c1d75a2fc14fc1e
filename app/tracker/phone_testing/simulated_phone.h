#pragma once

#include <functional>
#include <optional>
#include <vector>

#include <QHostAddress>
#include <QUdpSocket>

#include "app/base/json_fwd.h"
#include "app/tracker/model/tracker_frame.h"

namespace quillo {

/// The datagrams in which a phone sends a frame: the shapes in the order of `schema`, then as many points in each as fit.
std::vector<QByteArray> frameChunks(const TrackerFrame& frame, const std::vector<QString>& schema, quint16 sequence,
                                    bool isRecording);

/// The phone's end of the link, on this machine.
class SimulatedPhone {
public:
    explicit SimulatedPhone(std::vector<QString> schema);

    quint16 port() const { return socket_.localPort(); }

    bool answersHandshakes = true;
    bool obeysStreamControl = true;
    bool isRecording = false;  // what it tells the studio

    /// The studio wants frames.
    bool isStreaming() const { return isStreaming_; }
    /// What the studio told last of its own recording.
    std::optional<bool> studioRecords() const { return studioRecords_; }
    int handshakes() const { return handshakes_; }

    /// Nothing before the first handshake.
    void send(const TrackerFrame& frame);
    void send(const QByteArray& datagram);

private:
    void read(const QByteArray& datagram, const QHostAddress& studio);

    const std::vector<QString> schema_;
    QUdpSocket socket_;
    QHostAddress studio_;
    quint16 replyPort_ = 0;
    quint16 sequence_ = 0;
    bool isStreaming_ = false;
    std::optional<bool> studioRecords_;
    int handshakes_ = 0;
};

}  // namespace quillo
