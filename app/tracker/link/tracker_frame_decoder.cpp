/*
 * Reads the binary datagrams of a tracked face and joins them into whole frames. Datagram 0 opens
 * a frame: it resets what was gathered and brings the head, the blend shapes and the first points.
 * Later datagrams add points only, and are taken only while their sequence number matches. Once as
 * many datagrams as announced are there, the points are joined by index and the frame is handed
 * out. The schema has to be set first, since its length decides where the points of datagram 0
 * begin.
 */
#include "app/tracker/link/tracker_frame_decoder.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include <QtEndian>

#include "app/base/log.h"

namespace quillo {

namespace {

// Where the fields of a datagram stand. The first one of a frame tells the head and the blend shapes, too.
constexpr qsizetype kSequence = 2;
constexpr qsizetype kChunkIndex = 4;
constexpr qsizetype kChunkCount = 5;
// In datagram 0 the head's position stands here, three numbers of two bytes; in the later ones the
// points begin here at once.
constexpr qsizetype kHeaderEnd = 6;
constexpr qsizetype kRotation = 12;
constexpr qsizetype kShapes = 20;

// One step is 0.1 mm, so 16 bits reach about 3.27 m to either side.
constexpr double kStepsInMetre = 10000;
constexpr double kQuaternionUnit = 32767;
constexpr qsizetype kPointSize = 6;

template <class Value>
Value valueAt(QByteArrayView bytes, qsizetype place) {
    // Does not check the length: each caller has to make sure that the bytes are there.
    return qFromLittleEndian<Value>(bytes.data() + place);
}

TrackerFrame::Point pointAt(QByteArrayView bytes, qsizetype place) {
    return {valueAt<qint16>(bytes, place) / kStepsInMetre, valueAt<qint16>(bytes, place + 2) / kStepsInMetre,
            valueAt<qint16>(bytes, place + 4) / kStepsInMetre};
}

/// Column by column.
TrackerFrame::Transform headTransform(QByteArrayView chunk) {
    std::array<double, 4> q;
    for (std::size_t i = 0; i < 4; ++i) q[i] = valueAt<qint16>(chunk, kRotation + 2 * qsizetype(i)) / kQuaternionUnit;
    const double length = std::sqrt(q[0] * q[0] + q[1] * q[1] + q[2] * q[2] + q[3] * q[3]);
    // A quaternion of zeros stays as it is and gives no rotation, instead of a division by zero.
    if (length > 0)
        for (double& value : q) value /= length;
    const auto [x, y, z, w] = q;
    const auto [left, up, near] = pointAt(chunk, kHeaderEnd);
    return {1 - 2 * (y * y + z * z),
            2 * (x * y + z * w),
            2 * (x * z - y * w),
            0,
            2 * (x * y - z * w),
            1 - 2 * (x * x + z * z),
            2 * (y * z + x * w),
            0,
            2 * (x * z + y * w),
            2 * (y * z - x * w),
            1 - 2 * (x * x + y * y),
            0,
            left,
            up,
            near,
            1};
}

}  // namespace

TrackerFramePtr TrackerFrameDecoder::decode(QByteArrayView chunk, qint64 receivedAt) {
    // The header has to be whole before sequence, index and count can be read.
    if (!schema_ || chunk.size() < kHeaderEnd) return nullptr;
    const auto sequence = valueAt<quint16>(chunk, kSequence);
    const auto index = valueAt<quint8>(chunk, kChunkIndex);
    qsizetype points = kHeaderEnd;
    if (index == 0) {
        sequence_ = sequence;
        chunkCount_ = valueAt<quint8>(chunk, kChunkCount);
        points_.clear();
        pending_ = {};
        if (!beginFrame(chunk)) return nullptr;
        // With two blend shapes the points of datagram 0 begin at 20 + 2 = 22.
        points = kShapes + qsizetype(schema_->size());
    } else if (sequence_ != sequence || points_.contains(index)) {
        // Drops a datagram of another frame, one that comes before its datagram 0, and one that is
        // already there. While no frame is open sequence_ is empty and equals no number.
        return nullptr;
    }
    if (chunk.size() < points + 2) return nullptr;
    points_[index] = readPoints(chunk.sliced(points));
    if (points_.size() < chunkCount_) return nullptr;

    // From here on late datagrams of this frame are ignored until the next datagram 0.
    sequence_.reset();
    // The map is sorted by index, so the points come out in the order of sending, whatever the
    // order of arrival.
    for (const auto& [place, some] : points_) pending_.points.insert(pending_.points.end(), some.begin(), some.end());
    pending_.time = receivedAt;
    logJitter(pending_.points);
    return std::make_shared<const TrackerFrame>(std::exchange(pending_, {}));
}

bool TrackerFrameDecoder::beginFrame(QByteArrayView chunk) {
    if (chunk.size() < kShapes + qsizetype(schema_->size())) return false;
    pending_.headTransform = headTransform(chunk);
    qsizetype place = kShapes;
    // One byte for each name, in the schema's order: 51 becomes 0.2.
    for (const QString& name : *schema_) pending_.blendShapes.set(name, valueAt<quint8>(chunk, place++) / 255.0);
    return true;
}

/// As many as the datagram tells of and holds.
std::vector<TrackerFrame::Point> TrackerFrameDecoder::readPoints(QByteArrayView area) {
    // The caller has checked that the two bytes of the count are there. An area of 20 bytes that
    // tells of five points gives min(5, 18 / 6) = 3.
    std::vector<TrackerFrame::Point> points(std::min<std::size_t>(valueAt<quint16>(area, 0), std::size_t(area.size() - 2) / kPointSize));
    for (std::size_t i = 0; i < points.size(); ++i) points[i] = pointAt(area, 2 + kPointSize * qsizetype(i));
    return points;
}

/// How much the tracker trembles, for those who look for the reason.
void TrackerFrameDecoder::logJitter(const std::vector<TrackerFrame::Point>& points) {
    // Exchanged before any return, so that the next frame is compared with this one even if this
    // one is skipped.
    const std::vector<TrackerFrame::Point> before = std::exchange(before_, points);
    if (points.empty() || before.size() != points.size()) return;
    int moved = 0;
    double least = std::numeric_limits<double>::infinity();
    double most = 0;
    double sum = 0;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const double distance =
            std::hypot(points[i][0] - before[i][0], points[i][1] - before[i][1], points[i][2] - before[i][2]);
        // Far below one step of 1e-4 m, so this is rounding and not movement. Points at rest don't
        // count towards least and average.
        if (distance <= 1e-9) continue;
        ++moved;
        sum += distance;
        least = std::min(least, distance);
        most = std::max(most, distance);
    }
    // Logs at every 30th comparison. If no point moved there is nothing to divide by and least is
    // still infinite.
    if (++comparisons_ % 30 != 0 || moved == 0) return;
    const auto millimetres = [](double metres) {
        return QString::number(metres * 1000, 'f', 3) + QStringLiteral("mm");
    };
    logLine("TrackerFrameDecoder",
            QStringLiteral("[Jitter] %1/%2 points moved — min=%3 avg=%4 max=%5 (quantization step = %6)")
                .arg(moved)
                .arg(points.size())
                .arg(millimetres(least), millimetres(sum / moved), millimetres(most), millimetres(1 / kStepsInMetre)));
}

}  // namespace quillo
