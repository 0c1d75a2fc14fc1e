#pragma once

#include <vector>

#include "app/files/tracker/frame_file.h"

namespace quillo {

/// The frames of a take in the order of their times, which begin at 0. Each is decoded when it is asked for: an hour
/// costs 12 bytes a frame beside its file. Never changes, so any thread may read it.
class FrameIndex {
public:
    /// Throws FrameFileError for a damaged file.
    explicit FrameIndex(const QByteArray& frameFile);

    int frameCount() const { return int(times_.size()); }
    /// Milliseconds.
    qint64 timeOf(int frame) const { return times_[std::size_t(frame)]; }
    qint64 duration() const { return times_.empty() ? 0 : times_.back(); }
    /// The last frame whose time is not after that; the first for a time before all.
    int frameAtTime(double milliseconds) const;

    // A frame may be damaged inside: both throw FrameFileError.
    TrackerFrame frameAt(int frame) const;
    /// The frame's blend shapes, one for each of shapeNames(); 0 for one that it lacks.
    void readShapes(int frame, std::span<float> values) const;
    const std::vector<QString>& shapeNames() const { return reader_.shapeNames(); }

private:
    FrameFileReader readerAt(int frame) const;

    FrameFileReader reader_;
    std::vector<quint32> times_;
    std::vector<quint64> places_;
};

}  // namespace quillo
