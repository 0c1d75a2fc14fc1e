/*
 * Finds the entries of a ZIP archive through the directory at its end or, in a damaged file, by
 * searching for local headers, and gives out their data inflated, still deflated or as a stream.
 * The opening functions fill entries_; the reading methods then go from an Entry through
 * dataOffset() to its bytes. readAt() holds every range against the size taken at opening, and
 * Fields does the same for values within a block already read. Reading moves the position of the
 * one device, so calls on a reader must not overlap.
 */
#include "app/files/zip/zip_reader.h"

#include <algorithm>

#include <QBuffer>
#include <QFile>
#include <QtEndian>

#include "app/base/files.h"
#include "app/files/zip/zip_format.h"

namespace quillo {

namespace {

using namespace zip;

constexpr quint16 kEncrypted = 1;

/// Reads little-endian values one after another and refuses to pass the end.
class Fields {
public:
    // Keeps a view, not a copy: the bytes must stay in a named variable for as long as the Fields
    // is used, as headerBytes does below.
    explicit Fields(QByteArrayView bytes) : rest_(bytes) {}

    quint16 u16() { return take<quint16>(); }
    quint32 u32() { return take<quint32>(); }
    quint64 u64() { return take<quint64>(); }
    QByteArrayView bytes(quint64 size) {
        // Compared as 64 bits without a sign, before the cast to qsizetype could turn a huge size
        // negative.
        if (size > quint64(rest_.size())) throw ZipError("the ZIP archive is damaged: its directory ends early");
        const QByteArrayView taken = rest_.first(qsizetype(size));
        rest_ = rest_.sliced(qsizetype(size));
        return taken;
    }
    void skip(quint64 size) { bytes(size); }
    bool atEnd() const { return rest_.isEmpty(); }

private:
    template <class Value>
    Value take() {
        return qFromLittleEndian<Value>(bytes(sizeof(Value)).data());
    }
    QByteArrayView rest_;
};

/// Puts the values that didn't fit 32 bits in place from their extra field.
void readExtraField64(QByteArrayView extra, ZipReader::Entry& entry) {
    Fields fields(extra);
    while (!fields.atEnd()) {
        const quint16 kind = fields.u16();
        Fields field(fields.bytes(fields.u16()));
        if (kind != kExtraField64) continue;
        // The field holds just the values whose 32-bit place is full, in this order. If the offset
        // alone is 0xFFFFFFFF, the first eight bytes are the offset. A field too short for them
        // throws.
        for (quint64* value : {&entry.size, &entry.storedSize, &entry.offset})
            if (*value == kIn64) *value = field.u64();
        return;
    }
}

/// Where the record that ends the directory begins, within the last bytes of the file.
qsizetype findDirectoryEnd(const QByteArray& tail) {
    // Goes backwards, since the record stands last but for its comment. A mark whose comment would
    // run past the end of the file is passed over. A tail under 22 bytes skips the loop and
    // throws.
    for (qsizetype at = tail.size() - kDirectoryEndSize; at >= 0; --at) {
        if (qFromLittleEndian<quint32>(tail.data() + at) != kDirectoryEnd) continue;
        const quint16 commentSize = qFromLittleEndian<quint16>(tail.data() + at + kDirectoryEndSize - 2);
        if (at + kDirectoryEndSize + commentSize <= tail.size()) return at;
    }
    throw ZipError("this is no ZIP archive, or its end is missing");
}

QString nameOf(QByteArrayView bytes) { return QString::fromUtf8(bytes).replace(QLatin1Char('\\'), QLatin1Char('/')); }

std::unique_ptr<QFile> opened(const QString& path) {
    auto file = std::make_unique<QFile>(path);
    if (!file->open(QIODevice::ReadOnly | QIODevice::Unbuffered)) throw FileError(QStringLiteral("read"), path, file->errorString());
    return file;
}

/// Where the next one begins, from `at` on; `end` when there is none.
quint64 findLocalHeader(QIODevice& device, quint64 at, quint64 end) {
    constexpr qint64 kStep = 1024 * 1024;
    // kLocalHeader as it lies in the file, lowest byte first.
    const QByteArray mark("PK\3\4", 4);
    while (at < end && device.seek(qint64(at))) {
        const QByteArray bytes = device.read(kStep);
        if (const qsizetype found = bytes.indexOf(mark); found >= 0) return at + quint64(found);
        if (bytes.size() < kStep) break;
        // Steps overlap by three bytes, so that a mark cut by the end of one is whole in the next:
        // after 1048576 bytes, `at` moves on by 1048573.
        at += quint64(bytes.size() - mark.size() + 1);
    }
    return end;
}

}  // namespace

ZipReader ZipReader::openFile(const QString& path) {
    ZipReader reader(opened(path));
    reader.readDirectory();
    return reader;
}

ZipReader ZipReader::openDamagedFile(const QString& path) {
    ZipReader reader(opened(path));
    // A directory that reads without error is taken as it is. One that fails midway may have left
    // entries behind, which findEntries() clears first.
    try {
        reader.readDirectory();
    } catch (const ZipError&) {
        reader.findEntries();
    }
    return reader;
}

ZipReader ZipReader::openBytes(QByteArray bytes) {
    auto buffer = std::make_unique<QBuffer>();
    buffer->setData(bytes);
    buffer->open(QIODevice::ReadOnly);
    ZipReader reader(std::move(buffer));
    reader.readDirectory();
    return reader;
}

// size_ is taken from device_, which must therefore stay declared before it.
ZipReader::ZipReader(std::unique_ptr<QIODevice> device) : device_(std::move(device)), size_(quint64(device_->size())) {}

/// By what stands before each entry's data. The last one of a name counts.
void ZipReader::findEntries() {
    entries_.clear();
    for (quint64 at = 0; at + kLocalHeaderSize <= size_;) {
        const quint64 found = findLocalHeader(*device_, at, size_);
        if (found + kLocalHeaderSize > size_) return;
        const QByteArray headerBytes = readAt(found, kLocalHeaderSize);
        Fields header(headerBytes);
        // Skips the mark, version and flags; the next skip passes the time and date.
        header.skip(8);
        Entry entry{.method = header.u16(), .offset = found};
        header.skip(4);
        entry.crc32 = header.u32();
        entry.storedSize = header.u32();
        entry.size = header.u32();
        const quint64 nameSize = header.u16(), extraSize = header.u16();
        // Set before anything can fail: whatever goes wrong below, the search resumes just behind
        // this mark and so comes to an end.
        at = found + 4;
        try {
            const QByteArray texts = readAt(found + kLocalHeaderSize, nameSize + extraSize);
            readExtraField64(QByteArrayView(texts).sliced(qsizetype(nameSize)), entry);
            const quint64 data = found + kLocalHeaderSize + nameSize + extraSize;
            // The subtraction can't wrap, as readAt() has shown that everything before `data` lies
            // within the file.
            if (entry.storedSize > size_ - data) continue;
            entries_.set(nameOf(texts.first(qsizetype(nameSize))), entry);
            // Jumps over the data, so that the headers of an archive stored inside this one aren't
            // taken for entries.
            at = data + entry.storedSize;
        } catch (const ZipError&) {
        }
    }
}

void ZipReader::readDirectory() {
    constexpr quint64 kLongestTail = kDirectoryEndSize + 0xFFFF;  // the record and the longest comment
    const quint64 tailSize = std::min(size_, kLongestTail);
    const QByteArray tail = readAt(size_ - tailSize, tailSize);
    const qsizetype endInTail = findDirectoryEnd(tail);

    // Ten bytes hold the mark, two disk numbers and the count for this disk; the total count
    // follows.
    Fields end(QByteArrayView(tail).sliced(endInTail + 10));
    quint64 count = end.u16();
    quint64 size = end.u32();
    quint64 start = end.u32();
    const quint64 endAt = size_ - tailSize + quint64(endInTail);
    // A full field may also be a true value: without a locator right before the record, a count of
    // 65535 stands as it is.
    if ((count == kIn64Short || size == kIn64 || start == kIn64) && endAt >= kDirectoryEnd64LocatorSize) {
        const QByteArray locatorBytes = readAt(endAt - kDirectoryEnd64LocatorSize, kDirectoryEnd64LocatorSize);
        Fields locator(locatorBytes);
        if (locator.u32() == kDirectoryEnd64Locator) {
            locator.skip(4);
            const QByteArray end64Bytes = readAt(locator.u64(), kDirectoryEnd64Size);
            Fields end64(end64Bytes);
            if (end64.u32() != kDirectoryEnd64) throw ZipError("the ZIP archive is damaged: its directory is missing");
            // Skips the record's size (8), two versions (4), two disk numbers (8) and the count
            // for this disk (8).
            end64.skip(28);
            count = end64.u64();
            size = end64.u64();
            start = end64.u64();
        }
    }
    readEntries(start, size, count);
}

void ZipReader::readEntries(quint64 start, quint64 size, quint64 count) {
    const QByteArray directory = readAt(start, size);
    Fields fields(directory);
    // A false count can't keep this running for long: each round uses up at least 46 bytes of the
    // directory, and Fields throws at its end.
    for (quint64 i = 0; i < count; ++i) {
        if (fields.u32() != kDirectoryEntry) throw ZipError("the ZIP archive is damaged: its directory is unreadable");
        fields.skip(4);
        const quint16 flags = fields.u16();
        Entry entry;
        entry.method = fields.u16();
        fields.skip(4);
        entry.crc32 = fields.u32();
        entry.storedSize = fields.u32();
        entry.size = fields.u32();
        const quint16 nameSize = fields.u16();
        const quint16 extraSize = fields.u16();
        const quint16 commentSize = fields.u16();
        fields.skip(8);
        entry.offset = fields.u32();
        const QString name = nameOf(fields.bytes(nameSize));
        readExtraField64(fields.bytes(extraSize), entry);
        fields.skip(commentSize);
        // One encrypted entry makes the whole archive refused.
        if (flags & kEncrypted) throw ZipError("the ZIP archive is encrypted");
        entries_.set(name, entry);
    }
}

QByteArray ZipReader::read(const Entry& entry, quint64 most) {
    // Takes of a face that never moves are compressed to a thousandth: the first gigabyte is free.
    const quint64 mostOfAll = (1ull << 30) + 32 * size_;
    // Checked before the data is read or inflated. unfolded_ grows just by sizes that passed here,
    // so it stays within mostOfAll and the subtraction can't wrap. An entry read twice counts
    // twice; one that fails doesn't count.
    if (entry.size > std::min(most, mostOfAll - unfolded_)) throw ZipError("a ZIP entry is damaged: nothing is as long");
    const QByteArray stored = storedData(entry);
    if (entry.method != kStored && entry.method != kDeflated) throw ZipError("unknown compression in the ZIP archive");
    if (entry.method == kStored && entry.size != entry.storedSize) throw ZipError("a ZIP entry is damaged: wrong size");
    const QByteArray bytes = entry.method == kStored ? stored : inflateBytes(stored, entry.size);
    if (crc32Of(bytes) != entry.crc32) throw ZipError("a ZIP entry is damaged: wrong checksum");
    unfolded_ += entry.size;
    return bytes;
}

// An entry with 1 MiB of stored data may give up to 64 + 32 = 96 MiB of text.
QByteArray ZipReader::readText(const Entry& entry) {
    // Long lists of numbers are never compressed to less than a tenth, short ones of zeros to a thousandth.
    return read(entry, 64 * 1024 * 1024 + 32 * entry.storedSize);
}

// The method isn't looked at, so the caller must know that the entry is deflated.
DeflatedBytes ZipReader::readDeflated(const Entry& entry) { return {storedData(entry), entry.crc32, entry.size}; }

ZipEntryStream ZipReader::stream(const Entry& entry) {
    // A stream needs a file descriptor, which the QBuffer behind openBytes() doesn't have.
    const auto* file = qobject_cast<QFileDevice*>(device_.get());
    if (!file) throw std::logic_error("only archives in files can be streamed");
    if (entry.method != kStored && entry.method != kDeflated) throw ZipError("unknown compression in the ZIP archive");
    // The stream duplicates the handle while it is constructed, so the reader may go afterwards.
    // What it gives isn't added to unfolded_.
    return ZipEntryStream({.file = file->handle(),
                           .offset = dataOffset(entry),
                           .storedSize = entry.storedSize,
                           .size = entry.size,
                           .crc32 = entry.crc32,
                           .isDeflated = entry.method == kDeflated});
}

QByteArray ZipReader::storedData(const Entry& entry) { return readAt(dataOffset(entry), entry.storedSize); }

// The name and extra field before the data may differ in length from those in the directory, so
// the lengths are read from the local header itself.
quint64 ZipReader::dataOffset(const Entry& entry) {
    const QByteArray headerBytes = readAt(entry.offset, kLocalHeaderSize);
    Fields header(headerBytes);
    if (header.u32() != kLocalHeader) throw ZipError("a ZIP entry is damaged: its header is missing");
    header.skip(22);
    const quint64 nameSize = header.u16();
    const quint64 extraSize = header.u16();
    return entry.offset + kLocalHeaderSize + nameSize + extraSize;
}

QByteArray ZipReader::readAt(quint64 offset, quint64 size) {
    // `offset + size` could wrap around, this subtraction can't. It also comes before the
    // allocation, so that a false size can't ask for more memory than the archive is long.
    if (offset > size_ || size > size_ - offset) throw ZipError("the ZIP archive is damaged: it ends early");
    if (!device_->seek(qint64(offset))) throw ZipError(device_->errorString().toStdString());
    QByteArray bytes(qsizetype(size), Qt::Uninitialized);
    if (device_->read(bytes.data(), bytes.size()) != bytes.size()) throw ZipError("the ZIP archive could not be read to its end");
    return bytes;
}

}  // namespace quillo
