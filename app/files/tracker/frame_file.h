#pragma once

#include <span>
#include <stdexcept>
#include <vector>

#include <QByteArray>

#include "app/tracker/model/tracker_frame.h"

namespace quillo {

/// A frame or clip file that can't be read or written.
class FrameFileError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

/// The frames as a frame file (.vframes). Blend shapes are kept to 1/65534, points to 1/10000 within
/// ±3.2768. Throws FrameFileError for a point that is not finite.
QByteArray writeVFramesFile(std::span<const TrackerFrame> frames);

/// Walks through a frame file. Every call throws FrameFileError where the file is damaged.
class FrameFileReader {
public:
    /// Reads the header and stands at the first frame. The bytes are shared.
    explicit FrameFileReader(QByteArray file);

    quint32 frameCount() const { return frameCount_; }
    qint64 duration() const { return duration_; }  // milliseconds

    /// The frame at this place, and moves past it.
    TrackerFrame readFrame();
    /// Moves past a frame and gives its time.
    qint64 skipFrame();
    /// Where the next frame begins; seek() comes back to it.
    qsizetype position() const { return position_; }
    void seek(qsizetype position) { position_ = position; }

private:
    template <class Value>
    Value read();
    QByteArrayView readBytes(qint64 size);
    QString readUtf8(qint64 size);

    QByteArray file_;
    qsizetype position_ = 0;
    std::vector<QString> shapeNames_;
    quint32 frameCount_ = 0;
    quint32 duration_ = 0;
    double pointScale_ = 1;
};

std::vector<TrackerFrame> decodeAllFrames(const QByteArray& file);

}  // namespace quillo
