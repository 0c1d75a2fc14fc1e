/*
 * Packs the live state of a rig into one little-endian datagram and reads it back. A frame starts
 * with five bytes: marker, version, a byte of Part bits and a two-byte sequence number. The parts
 * that are present follow in the order of their bits, without lengths or names, so writeFrame()
 * and decodeRigFrame() must put and take the same things in the same order. FrameWriter brings
 * values into range before they are stored, while FrameReader remembers the first failure, and one
 * check at the end decides about the whole frame.
 */
#include "app/collab/messages/rig_frame.h"

#include <algorithm>
#include <cmath>

#include <QDataStream>

namespace quillo {

namespace {

constexpr quint8 kVersion = 1;
constexpr qsizetype kMostBytes = 65'507 - 128;  // of a UDP datagram, less what relays and hosts put before it
constexpr std::size_t kMostEntries = 65'535;
constexpr std::size_t kMostRegions = 255;  // their count has one byte
// At two bytes each these take 50,000 of the 65,379 bytes allowed, which leaves 15,379 for names,
// expressions and the other parts.
constexpr std::size_t kMostWeights = 25'000;  // leaves room for the rest of a frame

// Each is one bit of the third byte of a frame. Both the values and their order belong to the
// format, so changing either needs another kVersion.
enum Part : quint8 { head = 1, kernel = 2, expressions = 4, parameters = 8, directions = 16, clips = 32, gaze = 64 };

double within(double value, double least, double most) {
    // std::clamp() would let NaN through, and rounding that to an integer has no defined result.
    // NaN and the infinities become 0, which lies in both ranges used here.
    return std::isfinite(value) ? std::clamp(value, least, most) : 0;
}

class FrameWriter {
public:
    FrameWriter() {
        stream_.setByteOrder(QDataStream::LittleEndian);
        // With this setting a double, too, would take four bytes. FrameReader has to set the same
        // byte order and precision.
        stream_.setFloatingPointPrecision(QDataStream::SinglePrecision);
    }

    template <class Number>
    void put(Number number) {
        // The type alone decides how many bytes are written, which is why callers cast to the
        // exact width that the reader takes.
        stream_ << number;
    }
    void putText(const QString& text) {
        // The length has one byte, so the text is cut at 255 bytes of UTF-8, not at 255
        // characters.
        const QByteArray bytes = text.toUtf8().left(255);
        put(quint8(bytes.size()));
        stream_.writeRawData(bytes.constData(), int(bytes.size()));
    }
    // Spreads 0 to 1 over all 16 bits: 0 and 1 come back exactly, 0.5 becomes 32,768 and is read
    // as about 0.500008.
    void putShare(double value) { put(quint16(std::lround(within(value, 0, 1) * 65'535))); }
    // Scales by 32,767 on both sides of zero, so that -1, 0 and 1 are exact; -32,768 is never
    // written.
    void putSigned(double value) { put(qint16(std::lround(within(value, -1, 1) * 32'767))); }
    void putPoint(QPointF point) {
        putSigned(point.x());
        putSigned(point.y());
    }
    /// Calls putEntry for each, as far as the count can tell them.
    template <class List, class PutEntry>
    void putList(const List& list, PutEntry putEntry) {
        // The count goes out before the entries, so it must already be the limited one. Entries
        // beyond 65,535 are left out.
        std::size_t left = std::min(std::size_t(list.size()), kMostEntries);
        put(quint16(left));
        for (const auto& entry : list) {
            if (left-- == 0) break;
            putEntry(entry);
        }
    }
    void putShares(const OrderedMap<QString, double>& values) {
        putList(values, [this](const auto& entry) {
            putText(entry.first);
            putShare(entry.second);
        });
    }

    const QByteArray& bytes() const { return bytes_; }

private:
    // Must stand before stream_, which is given its address when it is built.
    QByteArray bytes_;
    QDataStream stream_{&bytes_, QIODevice::WriteOnly};
};

class FrameReader {
public:
    // fromRawData() copies nothing, so the caller's bytes have to outlive the reader.
    explicit FrameReader(QByteArrayView bytes) : stream_(QByteArray::fromRawData(bytes.data(), bytes.size())) {
        stream_.setByteOrder(QDataStream::LittleEndian);
        stream_.setFloatingPointPrecision(QDataStream::SinglePrecision);
    }

    // A failed status stays, so callers may read on after an error and ask once at the end.
    bool isSound() const { return stream_.status() == QDataStream::Ok; }

    template <class Number>
    Number take() {
        Number number{};
        stream_ >> number;
        return number;
    }
    QString takeText() {
        QByteArray bytes(take<quint8>(), '\0');
        if (stream_.readRawData(bytes.data(), int(bytes.size())) != bytes.size())
            stream_.setStatus(QDataStream::ReadPastEnd);
        return QString::fromUtf8(bytes);
    }
    double takeShare() { return take<quint16>() / 65'535.0; }
    QPointF takePoint() {
        const double x = take<qint16>() / 32'767.0;
        return {x, take<qint16>() / 32'767.0};
    }
    /// A head that points nowhere would spoil the rig's physics for good.
    double takeFinite() {
        const float value = take<float>();
        if (!std::isfinite(value)) stream_.setStatus(QDataStream::ReadCorruptData);
        return value;
    }
    /// Nothing is made for entries that aren't there.
    template <class TakeEntry>
    void takeList(int count, TakeEntry takeEntry) {
        // A count of 65,535 in a short datagram costs little, since the loop ends with the entry
        // at which the bytes run out.
        for (int i = 0; i < count && isSound(); ++i) takeEntry();
    }
    std::vector<float> takeShares(int count) {
        std::vector<float> values;
        takeList(count, [&] { values.push_back(float(takeShare())); });
        return values;
    }
    OrderedMap<QString, double> takeNamedShares() {
        OrderedMap<QString, double> values;
        takeList(take<quint16>(), [&] {
            const QString name = takeText();
            values.set(name, takeShare());
        });
        return values;
    }

private:
    QDataStream stream_;
};

bool fits(const KernelWeightsRequest& weights) {
    // Larger counts would wrap in their one or two bytes: 256 rows would be written as 0. Only the
    // first row's length matters, as putKernel() gives all rows that length.
    return weights.regionWeights.size() <= kMostRegions && weights.features.size() <= kMostEntries &&
           (weights.regionWeights.empty() || weights.regionWeights.front().size() <= kMostEntries);
}

void putKernel(FrameWriter& out, const KernelWeightsRequest& weights) {
    out.putText(weights.schemaId);
    out.putList(weights.features, [&](float value) { out.putShare(value); });
    const auto& rows = weights.regionWeights;
    // The first row sets the length of all: longer rows are cut and shorter ones filled with 0.
    // Rows {1, 0} and {0} are sent as 1, 0, 0, 0.
    const std::size_t length = rows.empty() ? 0 : rows.front().size();
    out.put(quint8(rows.size()));
    out.put(quint16(length));
    for (const std::vector<float>& row : rows)
        for (std::size_t i = 0; i < length; ++i) out.putShare(i < row.size() ? row[i] : 0);
}

KernelWeightsRequest takeKernel(FrameReader& in) {
    KernelWeightsRequest weights{.schemaId = in.takeText()};
    weights.features = in.takeShares(in.take<quint16>());
    const int rows = in.take<quint8>();
    const int length = in.take<quint16>();
    in.takeList(rows, [&] { weights.regionWeights.push_back(in.takeShares(length)); });
    return weights;
}

QByteArray writeFrame(const LiveDriveRequest& drive, quint16 sequence, bool withKernel) {
    // Collected before anything is written, because this byte stands ahead of the parts. The roll
    // has no bit of its own and travels only with a head direction.
    quint8 parts = 0;
    if (drive.headDirection) parts |= head;
    if (withKernel) parts |= kernel;
    if (!drive.expressions.empty()) parts |= expressions;
    if (!drive.parameters.empty()) parts |= parameters;
    if (!drive.parameterDirections.empty()) parts |= directions;
    if (!drive.clips.empty()) parts |= clips;
    if (drive.gaze) parts |= gaze;

    FrameWriter out;
    out.put(quint8(kRigFrameByte));
    out.put(kVersion);
    out.put(parts);
    out.put(sequence);
    if (parts & head)
        for (const double value : {drive.headDirection->x(), drive.headDirection->y(), drive.headRoll})
            out.put(float(value));
    if (parts & kernel) putKernel(out, *drive.kernelWeights);
    if (parts & expressions) out.putShares(drive.expressions);
    if (parts & parameters) out.putShares(drive.parameters);
    if (parts & directions)
        out.putList(drive.parameterDirections, [&](const auto& entry) {
            out.putText(entry.first);
            out.putPoint(entry.second);
        });
    if (parts & clips)
        out.putList(drive.clips, [&](const ClipRequest& clip) {
            // 0 stands for play and 1 for stop, as decodeRigFrame() reads them.
            out.put(quint8(clip.kind == ClipEventKind::stop));
            out.putText(clip.clipId);
        });
    if (parts & gaze) out.putPoint(*drive.gaze);
    return out.bytes();
}

}  // namespace

QByteArray encodeRigFrame(const LiveDriveRequest& drive, quint16 sequence) {
    // Counts that fit can still be too many bytes together, and names vary in length, so the frame
    // is written and then measured. If it is too long, it is written anew without the kernel, and
    // the rest of the pose still goes out.
    if (drive.kernelWeights && fits(*drive.kernelWeights))
        if (const QByteArray frame = writeFrame(drive, sequence, true); frame.size() <= kMostBytes) return frame;
    return writeFrame(drive, sequence, false);
}

int mostRegionsInFrame(std::size_t faces) {
    // 200 faces leave room for 125 regions; 50 would allow 500, but the one-byte count stops at
    // 255. No faces count as one, which avoids a division by zero, and the answer is at least 1.
    return int(std::clamp<std::size_t>(kMostWeights / std::max<std::size_t>(faces, 1), 1, kMostRegions));
}

std::optional<LiveDriveRequest> decodeRigFrame(QByteArrayView bytes) {
    FrameReader in(bytes);
    // An empty datagram yields 0 here and fails at the marker. The cast matters where char is
    // signed, as 0xC0 would then be negative and never equal.
    if (in.take<quint8>() != quint8(kRigFrameByte) || in.take<quint8>() != kVersion) return std::nullopt;
    const auto parts = in.take<quint8>();
    in.take<quint16>();  // the sequence number tells only who watches the line

    LiveDriveRequest drive;
    if (parts & head) {
        // Taken on a line of its own, since the order in which a call's arguments are evaluated
        // isn't fixed and x and y could change places. The names below are taken first for the
        // same reason.
        const double x = in.takeFinite();
        drive.headDirection = QPointF(x, in.takeFinite());
        drive.headRoll = in.takeFinite();
    }
    if (parts & kernel) drive.kernelWeights = takeKernel(in);
    if (parts & expressions) drive.expressions = in.takeNamedShares();
    if (parts & parameters) drive.parameters = in.takeNamedShares();
    if (parts & directions)
        in.takeList(in.take<quint16>(), [&] {
            const QString name = in.takeText();
            drive.parameterDirections.set(name, in.takePoint());
        });
    if (parts & clips)
        in.takeList(in.take<quint16>(), [&] {
            const auto kind = in.take<quint8>();
            const QString clip = in.takeText();
            // A kind from 2 up is passed over, but its bytes have been taken by now, so what
            // follows is still read from the right place.
            if (kind < 2)
                drive.clips.push_back({.kind = kind == 0 ? ClipEventKind::play : ClipEventKind::stop, .clipId = clip});
        });
    if (parts & gaze) drive.gaze = in.takePoint();
    // Up to here zeros may have stood in for missing bytes, so nothing of the request may be used
    // before this check.
    if (!in.isSound()) return std::nullopt;
    return drive;
}

}  // namespace quillo
