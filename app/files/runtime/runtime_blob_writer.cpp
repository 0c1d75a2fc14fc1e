/*
 * Appends values to one growing buffer and wraps payloads in chunks of tag, length and bytes.
 * startChunk leaves the length open and finishChunk fills it in, so chunks can't be nested. Writes
 * go through reserve, which refuses a payload over the 32-bit limit and makes room; a pointer into
 * the buffer holds only until the next reserve.
 */
#include "app/files/runtime/runtime_blob_writer.h"

namespace quillo {

void runtimeBlobLayoutCheck(const char* name, quint64 count, quint64 needed) {
    if (count != needed)
        throw RuntimeBlobError(QStringLiteral("%1: %2 values, the layout needs %3").arg(QLatin1String(name)).arg(count).arg(needed));
}

quint64 runtimeBlobLayoutMultipleCheck(const char* name, quint64 count, quint64 divisor) {
    if (count % divisor != 0)
        throw RuntimeBlobError(QStringLiteral("%1: %2 values, not a multiple of %3").arg(QLatin1String(name)).arg(count).arg(divisor));
    // Gives the number of elements for later checks: 8 values by 2 are 4 points, while 7 leave a
    // rest and throw.
    return count / divisor;
}

void RuntimeBlobWriter::startChunk(const char (&tag)[5]) {
    // Set before the tag is written, so that the chunk before doesn't count towards the limit.
    payloadStart_ = position_;
    writeBytes({tag, 4});
    writeU32(0);
    payloadStart_ = position_;
}

void RuntimeBlobWriter::finishChunk() {
    // Loses nothing, since reserve has kept the payload within 32 bits.
    const auto length = quint32(position_ - payloadStart_);
    std::memcpy(data_ + payloadStart_ - sizeof length, &length, sizeof length);
}

void RuntimeBlobWriter::writeString(const QString& text) { writeCountedBytes(text.toUtf8()); }

void RuntimeBlobWriter::writeCountedBytes(QByteArrayView bytes) {
    writeU32(bytes.size());
    writeBytes(bytes);
}

void RuntimeBlobWriter::writeCountedF32s(std::span<const float> values) {
    writeU32(qint64(values.size()));
    writeF32Array(values);
}

void RuntimeBlobWriter::writeCountedI32s(std::span<const int> values) {
    writeU32(qint64(values.size()));
    writeI32Array(values);
}

void RuntimeBlobWriter::writePointList(std::span<const QPointF> points) {
    writeU32(qint64(points.size()));
    reserve(points.size() * 2 * sizeof(float));
    // Taken after reserve, which may move the buffer. The loop then writes without further checks,
    // and position_ follows at the end.
    char* to = data_ + position_;
    for (const QPointF& point : points) {
        const float pair[] = {float(point.x()), float(point.y())};
        std::memcpy(to, pair, sizeof pair);
        to += sizeof pair;
    }
    position_ = to - data_;
}

void RuntimeBlobWriter::writeIndexedPointLists(const std::map<int, std::vector<QPointF>>& lists) {
    writeList(lists, [this](const auto& entry) {
        writeU32(entry.first);
        writePointList(entry.second);
    });
}

QByteArray RuntimeBlobWriter::take() {
    bytes_.truncate(position_);
    bytes_.squeeze();
    data_ = nullptr;
    position_ = payloadStart_ = 0;
    return std::exchange(bytes_, {});
}

void RuntimeBlobWriter::clear() { position_ = payloadStart_ = 0; }

void RuntimeBlobWriter::putRaw(const void* source, quint64 size) {
    // An empty source may have a null pointer, which memcpy must not get even for no bytes.
    if (size == 0) return;
    reserve(size);
    std::memcpy(data_ + position_, source, size);
    position_ += qsizetype(size);
}

void RuntimeBlobWriter::grow(qsizetype needed) {
    // Doubles from what is there: 256 bytes become 1024 when 1000 are needed.
    qsizetype capacity = std::max(bytes_.size(), kFirstCapacity);
    while (capacity < needed) capacity *= 2;
    bytes_.resize(capacity);
    data_ = bytes_.data();
}

void RuntimeBlobWriter::throwTooLarge() const {
    // After startChunk the tag lies eight bytes before the payload. Outside a chunk payloadStart_
    // is 0 and there is no tag to name.
    const QByteArray tag = payloadStart_ >= 8 ? QByteArray(data_ + payloadStart_ - 8, 4).trimmed() : QByteArray("Payload");
    throw RuntimeBlobError(QStringLiteral("%1: more than %2 bytes, the layout allows no more")
                               .arg(QString::fromLatin1(tag)).arg(kLargestPayload));
}

}  // namespace quillo
