#pragma once

#include <QByteArrayView>

#include "app/base/json_fwd.h"

namespace quillo {

// What the studio tells the phone.

Json handshakeMessage(quint16 replyPort);
Json heartbeatMessage();
Json streamControlMessage(bool start);

// The two bytes that begin a datagram with a piece of a frame. Every other datagram is JSON.

bool isFrameChunk(QByteArrayView datagram);
bool tellsRecording(QByteArrayView frameChunk);
/// The answer to each datagram of the phone.
QByteArray statusDatagram(bool isRecording);

}  // namespace quillo
