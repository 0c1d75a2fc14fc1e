/*
 * Turns a list of named contents into the bytes of a ZIP archive. An entry's content is stored
 * bytes, finished deflate data or a function that makes such data during write(). The entries go
 * out in their order, each as a local header and its data, while the writer notes sizes, checksum
 * and offset. From these notes it writes the directory at the end, with 64-bit records where the
 * short fields don't suffice.
 */
#include "app/files/zip/zip_archive.h"

#include <deque>
#include <future>
#include <vector>

#include <QBuffer>
#include <QIODevice>
#include <QtEndian>

#include "app/files/zip/deflate_blocks.h"
#include "app/files/zip/zip_format.h"

namespace quillo {

namespace {

using namespace zip;

constexpr quint16 kVersion = 20;
constexpr quint16 kNamesAreUtf8 = 0x0800;
constexpr quint16 kTime = 0;
constexpr quint16 kDate = 0x0021;                  // 1 January 1980: bytes don't tell when they were written
constexpr quint32 kAttributes = 0644u << 16;       // the mode of a plain file

// Appends little-endian numbers in chained calls. A value too large for its field is cut without
// notice, so callers limit or check it first.
class Record {
public:
    Record& u16(quint64 value) { return put(quint16(value)); }
    Record& u32(quint64 value) { return put(quint32(value)); }
    Record& u64(quint64 value) { return put(value); }
    Record& raw(const QByteArray& data) {
        bytes += data;
        return *this;
    }
    QByteArray bytes;

private:
    template <class Value>
    Record& put(Value value) {
        const Value stored = qToLittleEndian(value);
        bytes.append(reinterpret_cast<const char*>(&stored), sizeof stored);
        return *this;
    }
};

struct WrittenEntry {
    QByteArray name;
    quint16 method;
    quint32 crc32;
    quint64 storedSize;
    quint64 size;
    quint64 offset;
};

quint64 in32Bits(quint64 value) { return std::min<quint64>(value, kIn64); }

/// The extra field for those values that 32 bits can't hold.
QByteArray extraField64(std::initializer_list<quint64> values) {
    Record large;
    // Only the large values are there, in the order given, and a reader tells which from the short
    // fields that hold kIn64. If the offset alone is large, the field has 4 + 8 = 12 bytes.
    for (const quint64 value : values)
        if (value >= kIn64) large.u64(value);
    if (large.bytes.isEmpty()) return {};
    return Record().u16(kExtraField64).u16(quint64(large.bytes.size())).raw(large.bytes).bytes;
}

class Writer {
public:
    explicit Writer(QIODevice& device) : device_(device) {}

    void writeEntry(const QString& name, quint16 method, const DeflatedBytes& content) {
        // The position is taken before anything is written, so the offset in the directory points
        // to the local header.
        WrittenEntry entry{name.toUtf8(), method, content.crc32, quint64(content.data.size()), content.size, position_};
        if (entry.name.size() >= kIn64Short) throw ZipError("the name of a ZIP entry is too long");

        // A local header holds both sizes in its ZIP64 field or none.
        const bool isLarge = entry.size >= kIn64 || entry.storedSize >= kIn64;
        // 16 is the length of the two sizes. The plain size comes first here, whereas the short
        // fields below begin with the stored size.
        const QByteArray extra = isLarge ? Record().u16(kExtraField64).u16(16).u64(entry.size).u64(entry.storedSize).bytes : QByteArray();
        Record header;
        header.u32(kLocalHeader).u16(kVersion).u16(kNamesAreUtf8).u16(method).u16(kTime).u16(kDate).u32(entry.crc32);
        header.u32(isLarge ? kIn64 : entry.storedSize).u32(isLarge ? kIn64 : entry.size);
        header.u16(quint64(entry.name.size())).u16(quint64(extra.size())).raw(entry.name).raw(extra);
        write(header.bytes);
        write(content.data);
        written_.push_back(std::move(entry));
    }

    void writeDirectory() {
        const quint64 start = position_;
        Record record;
        for (const WrittenEntry& entry : written_) {
            const QByteArray extra = extraField64({entry.size, entry.storedSize, entry.offset});
            record.u32(kDirectoryEntry).u16(kVersion).u16(kVersion).u16(kNamesAreUtf8).u16(entry.method).u16(kTime).u16(kDate);
            record.u32(entry.crc32).u32(in32Bits(entry.storedSize)).u32(in32Bits(entry.size));
            record.u16(quint64(entry.name.size())).u16(quint64(extra.size()));
            record.u16(0).u16(0).u16(0);  // no comment, first disk, no internal attributes
            record.u32(kAttributes).u32(in32Bits(entry.offset)).raw(entry.name).raw(extra);
        }
        write(record.bytes);
        const quint64 size = position_ - start;
        const quint64 count = written_.size();
        // A value equal to the limit needs the 64-bit record too, because in the short field it
        // means "look there".
        if (count >= kIn64Short || size >= kIn64 || start >= kIn64) writeDirectoryEnd64(count, size, start);

        const quint64 shortCount = std::min<quint64>(count, kIn64Short);
        Record end;
        end.u32(kDirectoryEnd).u16(0).u16(0).u16(shortCount).u16(shortCount).u32(in32Bits(size)).u32(in32Bits(start)).u16(0);
        write(end.bytes);
    }

private:
    void writeDirectoryEnd64(quint64 count, quint64 size, quint64 start) {
        const quint64 at = position_;
        Record record;
        // The size leaves out the signature and the size field itself, 4 + 8 bytes.
        record.u32(kDirectoryEnd64).u64(kDirectoryEnd64Size - 12).u16(kVersion).u16(kVersion).u32(0).u32(0);
        record.u64(count).u64(count).u64(size).u64(start);
        record.u32(kDirectoryEnd64Locator).u32(0).u64(at).u32(1);
        write(record.bytes);
    }

    void write(const QByteArray& bytes) {
        // A full disk takes a part first and tells its reason only when asked again.
        for (qint64 done = 0; done < bytes.size();) {
            const qint64 taken = device_.write(bytes.data() + done, bytes.size() - done);
            // Zero counts as failure too, or the loop would never end.
            if (taken <= 0) throw ZipError(device_.errorString().toStdString());
            done += taken;
        }
        // Counted here and not asked of the device, so offsets start at the first byte of the
        // archive wherever the device stood.
        position_ += quint64(bytes.size());
    }

    QIODevice& device_;
    quint64 position_ = 0;
    std::vector<WrittenEntry> written_;
};

}  // namespace

// Nothing is compressed yet: the function keeps the bytes and runs in each write().
void ZipArchive::add(const QString& name, QByteArray bytes) {
    addLater(name, [bytes = std::move(bytes)] { return deflateInBlocks(bytes); });
}

void ZipArchive::write(QIODevice& device) const {
    // Workers compress the next few entries while one is written; more would only fill memory. An entry for which the
    // system refuses a thread is made when its turn comes.
    constexpr std::size_t kAhead = 4;
    // Holds results in the order of the entries, so the front one belongs to the entry whose turn
    // it is. If writing throws, the futures wait for their running workers as they are destroyed.
    std::deque<std::future<DeflatedBytes>> compressed;
    auto next = entries_.begin();
    const auto compressAhead = [&] {
        for (; next != entries_.end() && compressed.size() < kAhead; ++next) {
            if (const auto* make = std::get_if<std::function<DeflatedBytes()>>(&(*next).second))
                compressed.push_back(std::async(std::launch::async | std::launch::deferred, *make));
        }
    };

    Writer writer(device);
    for (const auto& [name, content] : entries_) {
        if (const auto* stored = std::get_if<Stored>(&content)) {
            writer.writeEntry(name, kStored, {stored->bytes, crc32Of(stored->bytes), quint64(stored->bytes.size())});
        } else if (const auto* deflated = std::get_if<DeflatedBytes>(&content)) {
            writer.writeEntry(name, kDeflated, *deflated);
        } else {
            // Fills the queue for the first such entry. With six of them, A to F, it starts A to
            // D; once A is taken, the second call starts E, which runs while A is written.
            compressAhead();
            // Waits for the worker, and throws here what the compression threw.
            const DeflatedBytes bytes = compressed.front().get();
            compressed.pop_front();
            compressAhead();
            writer.writeEntry(name, kDeflated, bytes);
        }
    }
    writer.writeDirectory();
}

QByteArray ZipArchive::toBytes() const {
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    write(buffer);
    return buffer.data();
}

}  // namespace quillo
