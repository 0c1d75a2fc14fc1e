/*
 * Builds the JSON messages for the phone and reads and writes the two leading bytes of binary
 * datagrams: the first tells the kind, the second carries flags.
 */
#include "app/tracker/link/tracker_messages.h"

#include "app/base/json.h"

namespace quillo {

namespace {

constexpr char kFrameChunk = 2;
constexpr char kRecording = 1;

}  // namespace

Json handshakeMessage(quint16 replyPort) {
    return {{"type", "handshake"}, {"command", "start"}, {"replyPort", replyPort}};
}

Json heartbeatMessage() { return {{"type", "heartbeat"}}; }

Json streamControlMessage(bool start) { return {{"type", "stream_control"}, {"start", start}}; }

bool isFrameChunk(QByteArrayView datagram) { return !datagram.isEmpty() && datagram[0] == kFrameChunk; }

// Only the lowest bit counts; others may be set.
bool tellsRecording(QByteArrayView frameChunk) { return frameChunk.size() >= 2 && (frameChunk[1] & kRecording); }

QByteArray statusDatagram(bool isRecording) {
    return QByteArray(1, kFrameChunk) + (isRecording ? kRecording : char(0));
}

}  // namespace quillo
