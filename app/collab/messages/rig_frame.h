#pragma once

#include <optional>

#include <QByteArray>
#include <QByteArrayView>

#include "app/engine/session/live_drive_request.h"

namespace quillo {

/// The first byte of each kind of datagram; JSON messages begin with "{".
constexpr char kRigFrameByte = char(0xC0);
constexpr char kRelayFrameByte = char(0xC1);     // then the link's 16 bytes and any other datagram
constexpr char kForwardedFrameByte = char(0xC2);  // then 16 bytes that name the rig, and its rig frame

/// The live state of a rig as one datagram. Without the trained kernel's weights when they don't fit in.
QByteArray encodeRigFrame(const LiveDriveRequest& drive, quint16 sequence);

/// How many regions' weights a frame has room for when each has one weight per face.
int mostRegionsInFrame(std::size_t faces);

/// None for what is damaged or of another version.
std::optional<LiveDriveRequest> decodeRigFrame(QByteArrayView bytes);

}  // namespace quillo
