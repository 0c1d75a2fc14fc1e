#pragma once

#include <map>
#include <optional>
#include <vector>

#include <QByteArrayView>

#include "app/tracker/model/tracker_frame.h"

namespace quillo {

/// Puts tracker frames together from the datagrams that they arrive in. Whatever the bytes are, it reads no further
/// than they go; what makes no whole frame is dropped.
class TrackerFrameDecoder {
public:
    /// The names of the blend shapes, in the order of their values. Without them no frame can be read.
    void setSchema(std::vector<QString> names) { schema_ = std::move(names); }
    bool hasSchema() const { return schema_.has_value(); }
    /// The frame that this datagram completes, received at that time; else null.
    TrackerFramePtr decode(QByteArrayView chunk, qint64 receivedAt);
    void reset() { *this = TrackerFrameDecoder(); }

private:
    bool beginFrame(QByteArrayView chunk);
    static std::vector<TrackerFrame::Point> readPoints(QByteArrayView area);
    void logJitter(const std::vector<TrackerFrame::Point>& points);

    std::optional<std::vector<QString>> schema_;
    std::optional<quint16> sequence_;  // of the frame that is being put together
    unsigned chunkCount_ = 0;
    std::map<quint8, std::vector<TrackerFrame::Point>> points_;  // by datagram: one may overtake another
    TrackerFrame pending_;

    std::vector<TrackerFrame::Point> before_;
    int comparisons_ = 0;
};

}  // namespace quillo
