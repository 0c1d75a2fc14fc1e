/*
 * Packs tracker frames into one little-endian byte array and reads them back one by one.
 * FrameFileWriter puts each appended frame behind the last, with a 16-bit place for each blend
 * shape name known by then; when names come later, finish() rewrites the file so that its frames
 * share one layout. FrameFileReader checks the header, then walks the frames with a position that
 * moves past what it has read. A frame doesn't store its size, so the next one is found by going
 * through the lengths inside the current one.
 */
#include "app/files/tracker/frame_file.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include <QScopeGuard>
#include <QtEndian>

namespace quillo {

namespace {

constexpr quint32 kMagic = 0x5646524D;
constexpr quint16 kVersion = 1;
constexpr double kPointScale = 10000;  // steps in one unit
constexpr double kShapeScale = 65534;  // steps from 0 to 1
// Lies just above the highest stored shape, 65534, so a missing value and a full one stay apart.
constexpr quint16 kNoValue = 0xFFFF;
constexpr qsizetype kLongestText = 0xFFFF;
constexpr qsizetype kShapesStart = 72;    // in a frame: behind its time and transform
constexpr qsizetype kSmallestFrame = 78;  // time, transform, length of the label, number of points

template <class Value>
void put(QByteArray& file, Value value) {
    const auto stored = qToLittleEndian(value);
    file.append(reinterpret_cast<const char*>(&stored), sizeof stored);
}

template <class Value>
void putAt(QByteArray& file, qsizetype place, Value value) {
    qToLittleEndian(value, file.data() + place);
}

/// Text after its 16-bit length. One that is too long is cut between two characters.
void putText(QByteArray& file, const QString& text) {
    QByteArray utf8 = text.toUtf8();
    if (utf8.size() > kLongestText) {
        // utf8[end] is the first byte to go. While it is a continuation byte the cut would split a
        // character, so it moves back to that character's first byte: with a two-byte character at
        // 65534, the text keeps 65534 bytes.
        qsizetype end = kLongestText;
        while ((quint8(utf8[end]) & 0xC0) == 0x80) --end;
        utf8.truncate(end);
    }
    put(file, quint16(utf8.size()));
    file += utf8;
}

// 0.5 is stored as 32767 and 1 as 65534; values outside 0 to 1 are clamped first.
quint16 storedShape(const double* value) {
    if (!value) return kNoValue;
    const double clamped = *value < 1 ? std::max(*value, 0.0) : 1.0;  // a value that is no number gives 1
    return quint16(std::lround(clamped * kShapeScale));
}

qint16 storedCoordinate(double value) {
    if (!std::isfinite(value)) throw FrameFileError("a tracked point is not finite");
    // Clamped before the cast, as the result must fit 16 bits: 0.5 becomes 5000, while 4.0 would
    // be 40000 and is kept as 32767, read back as 3.2767.
    return qint16(std::lround(std::clamp(value * kPointScale, -32768.0, 32767.0)));
}

void putPoints(QByteArray& file, const std::vector<TrackerFrame::Point>& points) {
    put(file, quint32(points.size()));
    const qsizetype start = file.size();
    // Three coordinates of two bytes each. The room is made before the loop, so `to` stays valid
    // while it is filled.
    file.resize(start + 6 * qsizetype(points.size()));
    char* to = file.data() + start;
    for (const TrackerFrame::Point& point : points)
        for (const double coordinate : point) {
            qToLittleEndian(storedCoordinate(coordinate), to);
            to += 2;
        }
}

}  // namespace

void FrameFileWriter::append(const TrackerFrame& frame, qint64 start) {
    // Names go in before the frame is written, since it gets a place for each known name, even for
    // those it lacks.
    for (const auto& [name, value] : frame.blendShapes) names_.insert(name);
    if (names_.size() > std::numeric_limits<quint16>::max())
        throw FrameFileError("too many blend shapes for a frame file");
    // The header waits for the first frame, so that it can hold that frame's names. Clearing drops
    // a header left behind by a first frame that failed.
    if (frameCount_ == 0) {
        file_.clear();
        writeHeader(file_);
    }

    const qsizetype place = file_.size();
    // A point that is not finite throws halfway through the frame; the guard then cuts the file
    // back to the end of the last whole one.
    auto takeBack = qScopeGuard([&] { file_.truncate(place); });
    put(file_, frame.time - start);
    for (const double value : frame.headTransform) put(file_, float(value));
    for (const QString& name : names_) put(file_, storedShape(frame.blendShapes.get(name)));
    putText(file_, frame.label.value_or(QString()));
    putPoints(file_, frame.points);
    takeBack.dismiss();

    // Names are only added, so a different count is enough to tell that the layout of the frames
    // has changed.
    if (stretches_.empty() || stretches_.back().names != names_.size()) stretches_.push_back({place, names_.size()});
    shapeCount_ += qint64(names_.size());
    lastTime_ = frame.time;
    if (frameCount_++ == 0) firstTime_ = lastTime_;
}

void FrameFileWriter::writeHeader(QByteArray& file) const {
    put(file, kMagic);
    put(file, kVersion);
    put(file, quint16(names_.size()));
    for (const QString& name : names_) putText(file, name);
    put(file, quint32(0));  // finish() tells the number of frames and the duration
    put(file, quint32(0));
    put(file, kPointScale);
}

QByteArray FrameFileWriter::finish() {
    if (frameCount_ == 0) {
        file_.clear();
        writeHeader(file_);
    } else if (stretches_.size() > 1) {
        widen();
    }
    // The header ends where the first frame starts. Its last 16 bytes are the frame count (4), the
    // duration (4) and the point scale (8), hence the steps back by 16 and 12.
    const qsizetype framesStart = stretches_.empty() ? file_.size() : stretches_.front().start;
    const qint64 duration = std::clamp<qint64>(lastTime_ - firstTime_, 0, std::numeric_limits<quint32>::max());
    putAt(file_, framesStart - 16, frameCount_);
    putAt(file_, framesStart - 12, quint32(duration));
    // Taken out before the writer is replaced by a fresh one, which keeps the names for the next
    // file.
    QByteArray file = std::move(file_);
    *this = FrameFileWriter(std::move(names_));
    return file;
}

/// Gives the frames of earlier stretches the names that came later, without values.
void FrameFileWriter::widen() {
    QByteArray wide;
    wide.reserve(file_.size() + qsizetype(frameCount_) * 2 * qsizetype(names_.size() - stretches_.front().names));
    writeHeader(wide);
    const qsizetype framesStart = wide.size();
    for (std::size_t i = 0; i < stretches_.size(); ++i) {
        const qsizetype end = i + 1 < stretches_.size() ? stretches_[i + 1].start : file_.size();
        const qsizetype shapesEnd = kShapesStart + 2 * qsizetype(stretches_[i].names);
        // Two bytes of 0xFF read as kNoValue. With 50 names in the stretch and 52 by now, each
        // frame gets 4 such bytes behind its 100 bytes of shapes.
        const QByteArray missing(2 * qsizetype(names_.size() - stretches_[i].names), char(0xFF));
        for (qsizetype at = stretches_[i].start; at < end;) {
            const char* const frame = file_.constData() + at;
            const qsizetype label = qFromLittleEndian<quint16>(frame + shapesEnd);
            const qsizetype points = qFromLittleEndian<quint32>(frame + shapesEnd + 2 + label);
            const qsizetype size = shapesEnd + 2 + label + 4 + 6 * points;
            // Relies on new names standing behind the old ones in names_: the gap goes between the
            // old shapes and the label, and the rest is copied unchanged.
            wide.append(frame, shapesEnd);
            wide.append(missing);
            wide.append(frame + shapesEnd, size - shapesEnd);
            at += size;
        }
    }
    file_ = std::move(wide);
    stretches_ = {{framesStart, names_.size()}};
}

QByteArray writeVFramesFile(std::span<const TrackerFrame> frames) {
    OrderedSet<QString> names;
    for (const TrackerFrame& frame : frames)
        for (const auto& [name, value] : frame.blendShapes) names.insert(name);
    FrameFileWriter writer(std::move(names));
    for (const TrackerFrame& frame : frames) writer.append(frame);
    return writer.finish();
}

FrameFileReader::FrameFileReader(QByteArray file) : file_(std::move(file)) {
    if (read<quint32>() != kMagic) throw FrameFileError("not a VFRM clip");
    if (const auto version = read<quint16>(); version != kVersion)
        throw FrameFileError("unsupported clip version " + std::to_string(version));
    std::vector<QString> names(read<quint16>());
    for (QString& name : names) name = readUtf8(read<quint16>());
    // Shared, so that copying a reader copies no names.
    shapeNames_ = std::make_shared<const std::vector<QString>>(std::move(names));
    frameCount_ = read<quint32>();
    duration_ = read<quint32>();
    pointScale_ = read<double>();
}

TrackerFrame FrameFileReader::readFrame() {
    TrackerFrame frame;
    frame.time = read<qint64>();
    for (double& value : frame.headTransform) value = double(read<float>());
    for (const QString& name : *shapeNames_)
        if (const auto value = read<quint16>(); value != kNoValue) frame.blendShapes.set(name, value / kShapeScale);
    // The writer stores a missing label as length 0, so an empty label comes back as none.
    if (const QString label = readUtf8(read<quint16>()); !label.isEmpty()) frame.label = label;
    const auto pointCount = read<quint32>();
    // Taken before the vector grows: a damaged count fails here instead of asking for a huge
    // amount of memory. The product is 64-bit and can't overflow.
    const QByteArrayView points = readBytes(6 * qint64(pointCount));
    frame.points.resize(pointCount);
    const char* from = points.data();
    for (TrackerFrame::Point& point : frame.points)
        for (double& coordinate : point) {
            coordinate = qFromLittleEndian<qint16>(from) / pointScale_;
            from += 2;
        }
    return frame;
}

void FrameFileReader::readShapes(std::span<float> values) {
    // Skips time and transform. Afterwards the reader stands behind the shapes, not at the next
    // frame, so seek() must come before another frame is read. `values` must not be longer than
    // shapeNames().
    readBytes(kShapesStart);
    const QByteArrayView bytes = readBytes(2 * qint64(values.size()));
    for (std::size_t i = 0; i < values.size(); ++i) {
        const auto value = qFromLittleEndian<quint16>(bytes.data() + 2 * i);
        values[i] = value == kNoValue ? 0.0f : float(value / kShapeScale);
    }
}

qint64 FrameFileReader::skipFrame() {
    const auto time = read<qint64>();
    // The transform is 16 floats, 64 bytes. The label and the points begin with their counts,
    // which must be read to know how far to go.
    readBytes(64 + 2 * qint64(shapeNames_->size()));
    readBytes(read<quint16>());
    readBytes(6 * qint64(read<quint32>()));
    return time;
}

template <class Value>
Value FrameFileReader::read() {
    return qFromLittleEndian<Value>(readBytes(sizeof(Value)).data());
}

QByteArrayView FrameFileReader::readBytes(qint64 size) {
    // The first test catches a seek() past the end, so the subtraction can't go below zero. A
    // failed read leaves position_ where it was.
    if (position_ > file_.size() || size > file_.size() - position_) throw FrameFileError("the frame file ends early");
    const QByteArrayView bytes = QByteArrayView(file_).sliced(position_, size);
    position_ += size;
    return bytes;
}

QString FrameFileReader::readUtf8(qint64 size) {
    const QByteArrayView bytes = readBytes(size);
    if (!bytes.isValidUtf8()) throw FrameFileError("a text in the frame file is damaged");
    return QString::fromUtf8(bytes);
}

std::vector<TrackerFrame> decodeAllFrames(const QByteArray& file) {
    FrameFileReader reader(file);
    std::vector<TrackerFrame> frames;
    // The count may be damaged, so no more is reserved than could fit: 7800 bytes hold at most 100
    // frames of 78 bytes.
    frames.reserve(std::min<std::size_t>(reader.frameCount(), std::size_t(file.size() / kSmallestFrame)));
    for (quint32 i = 0; i < reader.frameCount(); ++i) frames.push_back(reader.readFrame());
    return frames;
}

}  // namespace quillo
