#pragma once

#include <bit>
#include <cstring>
#include <map>
#include <span>
#include <stdexcept>
#include <vector>

#include <QByteArray>
#include <QPointF>
#include <QString>

namespace quillo {

/// A document that the runtime model file can't hold.
class RuntimeBlobError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
    explicit RuntimeBlobError(const QString& text) : std::runtime_error(text.toStdString()) {}
};

/// Throws "<name>: <count> values, the layout needs <needed>" unless both are equal.
void runtimeBlobLayoutCheck(const char* name, quint64 count, quint64 needed);

/// count / divisor; throws "<name>: <count> values, not a multiple of <divisor>" when a rest is left.
quint64 runtimeBlobLayoutMultipleCheck(const char* name, quint64 count, quint64 divisor);

/// The growing bytes of a runtime model file, little-endian. Payloads are written between startChunk and
/// finishChunk; one written outside (for a live upload) has the same size limit.
class RuntimeBlobWriter {
public:
    RuntimeBlobWriter() { grow(kFirstCapacity); }
    RuntimeBlobWriter(const RuntimeBlobWriter&) = delete;
    RuntimeBlobWriter& operator=(const RuntimeBlobWriter&) = delete;

    void startChunk(const char (&tag)[5]);
    void finishChunk();

    void writeU8(quint8 value) { put(value); }
    void writeBool(bool value) { put(quint8(value)); }
    /// The low 32 bits, so that -1 becomes FF FF FF FF.
    void writeU32(qint64 value) { put(quint32(value)); }
    void writeF32(double value) { put(float(value)); }
    void writeString(const QString& text);
    void writeBytes(QByteArrayView bytes) { putRaw(bytes.data(), quint64(bytes.size())); }
    void writeF32Array(std::span<const float> values) { putRaw(values.data(), values.size_bytes()); }
    void writeI32Array(std::span<const int> values) { putRaw(values.data(), values.size_bytes()); }

    // From here on everything begins with its count.
    void writeCountedBytes(QByteArrayView bytes);
    void writeCountedF32s(std::span<const float> values);
    void writeCountedI32s(std::span<const int> values);
    void writePointList(std::span<const QPointF> points);
    void writeIndexedPointLists(const std::map<int, std::vector<QPointF>>& lists);
    /// Each element of a list or map as `writeOne` writes it.
    template <class List, class WriteOne>
    void writeList(const List& list, WriteOne writeOne) {
        writeU32(qint64(list.size()));
        for (const auto& element : list) writeOne(element);
    }

    QByteArrayView view() const { return {data_, position_}; }
    /// The written bytes; the writer is spent afterwards.
    QByteArray take();
    /// Begins anew and keeps the memory.
    void clear();

private:
    static_assert(std::endian::native == std::endian::little);
    static constexpr qsizetype kFirstCapacity = 256;
    static constexpr quint64 kLargestPayload = 0xFFFFFFFF;  // its length is told in 32 bits

    template <class Value>
    void put(Value value) {
        reserve(sizeof value);
        std::memcpy(data_ + position_, &value, sizeof value);
        position_ += sizeof value;
    }
    void putRaw(const void* source, quint64 size);
    void reserve(quint64 size) {
        if (size > kLargestPayload - quint64(position_ - payloadStart_)) throwTooLarge();
        if (position_ + qsizetype(size) > bytes_.size()) grow(position_ + qsizetype(size));
    }
    void grow(qsizetype needed);
    [[noreturn]] void throwTooLarge() const;

    QByteArray bytes_;  // its size is the capacity
    char* data_ = nullptr;
    qsizetype position_ = 0;
    qsizetype payloadStart_ = 0;
};

}  // namespace quillo
