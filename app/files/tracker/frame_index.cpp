/*
 * Finds frames by number or time in a frame file without decoding them all. The constructor walks
 * the file once and notes each frame's place and time, sorted by time; later calls seek a copy of
 * the reader to the noted place.
 */
#include "app/files/tracker/frame_index.h"

#include <algorithm>
#include <limits>
#include <numeric>

namespace quillo {

namespace {

template <class Value>
std::vector<Value> inOrder(const std::vector<Value>& values, const std::vector<std::size_t>& order) {
    std::vector<Value> ordered;
    ordered.reserve(order.size());
    for (const std::size_t i : order) ordered.push_back(values[i]);
    return ordered;
}

}  // namespace

FrameIndex::FrameIndex(const QByteArray& frameFile) : reader_(frameFile) {
    FrameFileReader reader = reader_;
    std::vector<qint64> times;
    for (quint32 i = 0; i < reader_.frameCount(); ++i) {
        places_.push_back(quint64(reader.position()));
        times.push_back(reader.skipFrame());
    }
    if (!std::is_sorted(times.begin(), times.end())) {
        std::vector<std::size_t> order(times.size());
        std::iota(order.begin(), order.end(), 0);
        // Stable, so frames of equal time keep their file order. Times 10, 30, 20 give the order
        // 0, 2, 1, which is applied to both lists.
        std::stable_sort(order.begin(), order.end(), [&](std::size_t a, std::size_t b) { return times[a] < times[b]; });
        times = inOrder(times, order);
        places_ = inOrder(places_, order);
    }
    times_.reserve(times.size());
    for (const qint64 time : times) {
        const quint64 sinceStart = quint64(time) - quint64(times.front());  // a damaged time may lie anywhere
        times_.push_back(quint32(std::min<quint64>(sinceStart, std::numeric_limits<quint32>::max())));
    }
}

int FrameIndex::frameAtTime(double milliseconds) const {
    // With times 0, 33 and 66, 50 finds 66 and gives frame 1. An empty index also gives 0, so
    // check frameCount() first.
    const auto next = std::upper_bound(times_.begin(), times_.end(), milliseconds);
    return next == times_.begin() ? 0 : int(next - times_.begin()) - 1;
}

TrackerFrame FrameIndex::frameAt(int frame) const {
    TrackerFrame decoded = readerAt(frame).readFrame();
    decoded.time = timeOf(frame);
    return decoded;
}

void FrameIndex::readShapes(int frame, std::span<float> values) const { readerAt(frame).readShapes(values); }

FrameFileReader FrameIndex::readerAt(int frame) const {
    // A copy has its own position, so calls on several threads don't disturb each other. `frame`
    // must be below frameCount().
    FrameFileReader reader = reader_;
    reader.seek(qsizetype(places_[std::size_t(frame)]));
    return reader;
}

}  // namespace quillo
