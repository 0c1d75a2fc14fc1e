#pragma once

#include <memory>
#include <span>
#include <stdexcept>
#include <vector>

#include <QByteArray>

#include "app/base/ordered_set.h"
#include "app/tracker/model/tracker_frame.h"

namespace quillo {

/// A frame or clip file that can't be read or written.
class FrameFileError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

/// Makes a frame file (.vframes) from frames as they come: a running take needs no more memory than its file. Blend
/// shapes are kept to 1/65534, points to 1/10000 within ±3.2768.
class FrameFileWriter {
public:
    /// Names known before the first frame spare finish() a copy of the file.
    explicit FrameFileWriter(OrderedSet<QString> shapeNames = {}) : names_(std::move(shapeNames)) {}

    /// `start` is the time that counts as 0. Throws FrameFileError, and adds nothing, for a point that is not finite.
    void append(const TrackerFrame& frame, qint64 start = 0);
    quint32 frameCount() const { return frameCount_; }
    /// About as many bytes as finish() will give. There each frame has a place for every name, even for those that came
    /// later.
    qint64 fileSize() const { return file_.size() + 2 * (frameCount_ * qint64(names_.size()) - shapeCount_); }
    /// The whole file; the writer begins anew.
    QByteArray finish();

private:
    /// Frames that were written while there were only so many names.
    struct Stretch {
        qsizetype start;
        std::size_t names;
    };
    void writeHeader(QByteArray& file) const;
    void widen();

    OrderedSet<QString> names_;
    QByteArray file_;
    std::vector<Stretch> stretches_;
    quint32 frameCount_ = 0;
    qint64 shapeCount_ = 0;  // places for blend shapes that the frames have by now
    qint64 firstTime_ = 0;
    qint64 lastTime_ = 0;
};

QByteArray writeVFramesFile(std::span<const TrackerFrame> frames);

/// Walks through a frame file. Every call throws FrameFileError where the file is damaged. A copy reads on by itself
/// and costs nothing.
class FrameFileReader {
public:
    /// Reads the header and stands at the first frame. The bytes are shared.
    explicit FrameFileReader(QByteArray file);

    quint32 frameCount() const { return frameCount_; }
    qint64 duration() const { return duration_; }  // milliseconds
    const std::vector<QString>& shapeNames() const { return *shapeNames_; }

    /// The frame at this place, and moves past it.
    TrackerFrame readFrame();
    /// Only its blend shapes, one for each name; 0 for one that it lacks.
    void readShapes(std::span<float> values);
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
    std::shared_ptr<const std::vector<QString>> shapeNames_;
    quint32 frameCount_ = 0;
    quint32 duration_ = 0;
    double pointScale_ = 1;
};

std::vector<TrackerFrame> decodeAllFrames(const QByteArray& file);

}  // namespace quillo
