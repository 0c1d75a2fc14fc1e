#include "app/files/tracker/frame_file.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include <QStringDecoder>
#include <QtEndian>

#include "app/base/ordered_set.h"

namespace quillo {

namespace {

constexpr quint32 kMagic = 0x5646524D;
constexpr quint16 kVersion = 1;
constexpr double kPointScale = 10000;   // steps in one unit
constexpr double kShapeScale = 65534;   // steps from 0 to 1
constexpr quint16 kNoValue = 0xFFFF;
constexpr qsizetype kLongestText = 0xFFFF;
constexpr qsizetype kSmallestFrame = 78;  // time, transform, length of the label, number of points

class Writer {
public:
    template <class Value>
    void write(Value value) {
        const auto stored = qToLittleEndian(value);
        bytes.append(reinterpret_cast<const char*>(&stored), sizeof stored);
    }
    /// Text after its 16-bit length. One that is too long is cut between two characters.
    void writeText(const QString& text) {
        QByteArray utf8 = text.toUtf8();
        if (utf8.size() > kLongestText) {
            qsizetype end = kLongestText;
            while ((quint8(utf8[end]) & 0xC0) == 0x80) --end;
            utf8.truncate(end);
        }
        write(quint16(utf8.size()));
        bytes += utf8;
    }
    QByteArray bytes;
};

OrderedSet<QString> shapeNamesOf(std::span<const TrackerFrame> frames) {
    OrderedSet<QString> names;
    for (const TrackerFrame& frame : frames)
        for (const auto& [name, value] : frame.blendShapes) names.insert(name);
    if (names.size() > std::numeric_limits<quint16>::max()) throw FrameFileError("too many blend shapes for a frame file");
    return names;
}

quint16 storedShape(const double* value) {
    if (!value) return kNoValue;
    const double clamped = *value < 1 ? std::max(*value, 0.0) : 1.0;  // a value that is no number gives 1
    return quint16(std::lround(clamped * kShapeScale));
}

qint16 storedCoordinate(double value) {
    if (!std::isfinite(value)) throw FrameFileError("a tracked point is not finite");
    return qint16(std::lround(std::clamp(value * kPointScale, -32768.0, 32767.0)));
}

}  // namespace

QByteArray writeVFramesFile(std::span<const TrackerFrame> frames) {
    const OrderedSet<QString> names = shapeNamesOf(frames);
    Writer out;
    out.write(kMagic);
    out.write(kVersion);
    out.write(quint16(names.size()));
    for (const QString& name : names) out.writeText(name);
    out.write(quint32(frames.size()));
    out.write(quint32(frames.empty() ? 0 : frames.back().time - frames.front().time));
    out.write(kPointScale);
    for (const TrackerFrame& frame : frames) {
        out.write(frame.time);
        for (const double value : frame.headTransform) out.write(float(value));
        for (const QString& name : names) out.write(storedShape(frame.blendShapes.get(name)));
        out.writeText(frame.label.value_or(QString()));
        out.write(quint32(frame.points.size()));
        for (const TrackerFrame::Point& point : frame.points)
            for (const double coordinate : point) out.write(storedCoordinate(coordinate));
    }
    return out.bytes;
}

FrameFileReader::FrameFileReader(QByteArray file) : file_(std::move(file)) {
    if (read<quint32>() != kMagic) throw FrameFileError("not a VFRM clip");
    if (const auto version = read<quint16>(); version != kVersion)
        throw FrameFileError("unsupported clip version " + std::to_string(version));
    const auto nameCount = read<quint16>();
    for (int i = 0; i < nameCount; ++i) shapeNames_.push_back(readUtf8(read<quint16>()));
    frameCount_ = read<quint32>();
    duration_ = read<quint32>();
    pointScale_ = read<double>();
}

TrackerFrame FrameFileReader::readFrame() {
    TrackerFrame frame;
    frame.time = read<qint64>();
    for (double& value : frame.headTransform) value = double(read<float>());
    for (const QString& name : shapeNames_)
        if (const auto value = read<quint16>(); value != kNoValue) frame.blendShapes.set(name, value / kShapeScale);
    if (const QString label = readUtf8(read<quint16>()); !label.isEmpty()) frame.label = label;
    const auto pointCount = read<quint32>();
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

qint64 FrameFileReader::skipFrame() {
    const auto time = read<qint64>();
    readBytes(64 + 2 * qint64(shapeNames_.size()));
    readBytes(read<quint16>());
    readBytes(6 * qint64(read<quint32>()));
    return time;
}

template <class Value>
Value FrameFileReader::read() {
    return qFromLittleEndian<Value>(readBytes(sizeof(Value)).data());
}

QByteArrayView FrameFileReader::readBytes(qint64 size) {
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
    frames.reserve(std::min<std::size_t>(reader.frameCount(), std::size_t(file.size() / kSmallestFrame)));
    for (quint32 i = 0; i < reader.frameCount(); ++i) frames.push_back(reader.readFrame());
    return frames;
}

}  // namespace quillo
