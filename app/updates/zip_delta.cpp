/*
 * Rebuilds a release package from an installed one and a delta, without copying package bytes.
 * indexStoredZip finds the end record, walks the central directory and notes where each member's
 * local record lies. applyZipDelta indexes both packages, checks the base against the delta's
 * manifest, then collects views of records in the manifest's order, from the base or from the
 * delta. Each piece is hashed before it is taken, and a running hash covers the whole. The result
 * points into both inputs, so they must outlive it.
 */
#include "app/updates/zip_delta.h"

#include <algorithm>
#include <unordered_map>

#include <QStringDecoder>
#include <QtEndian>

#include "app/base/json_record.h"
#include "platform/secrets/digest.h"

namespace quillo {

namespace {

constexpr qint64 kEndSize = 22;
constexpr qint64 kLongestComment = 65535;
constexpr qint64 kCentralSize = 46;
constexpr qint64 kLocalSize = 30;

/// Little-endian numbers; those beyond the end are no signature and no length that fits.
struct Numbers {
    QByteArrayView bytes;
    // Subtracts rather than adds, so a large offset can't overflow. two and four check nothing
    // themselves: their callers must know that the bytes are there.
    bool has(qint64 at, qint64 size) const { return at >= 0 && size >= 0 && at <= bytes.size() - size; }
    quint16 two(qint64 at) const { return qFromLittleEndian<quint16>(bytes.data() + at); }
    quint32 four(qint64 at) const { return qFromLittleEndian<quint32>(bytes.data() + at); }
};

// Searches backwards, because a comment of up to 65535 bytes may follow the fixed 22 bytes. For
// fewer than 22 bytes the start is negative and the loop doesn't run.
std::optional<qint64> findEnd(const Numbers& zip) {
    const qint64 last = zip.bytes.size() - kEndSize;
    for (qint64 at = last; at >= 0 && at >= last - kLongestComment; --at)
        if (zip.four(at) == 0x06054b50) return at;
    return std::nullopt;
}

bool isUtf8(QByteArrayView text) {
    QStringDecoder decoder(QStringDecoder::Utf8, QStringConverter::Flag::Stateless);
    // Decoding happens on conversion to a string. Without this line hasError would have nothing to
    // report.
    const QString read = decoder(text);
    return !decoder.hasError();
}

QByteArray sha256Of(QByteArrayView bytes) {
    platform::Sha256 hash;
    hash.add(bytes);
    return hash.hex();
}

}  // namespace

// The first of several members with one name, or null. The pointer holds as long as entries isn't
// changed.
const StoredZipEntry* StoredZipIndex::find(QByteArrayView name) const {
    const auto found =
        std::find_if(entries.begin(), entries.end(), [&](const StoredZipEntry& entry) { return entry.name == name; });
    return found == entries.end() ? nullptr : &*found;
}

QByteArrayView StoredZipIndex::storedData(const StoredZipEntry& entry) const {
    const Numbers zip{bytes};
    // The lengths of name and extra field come from the local header, since the extra field there
    // may differ from the central one. indexStoredZip counted the same lengths into the record, so
    // the slice fits.
    const qint64 header = kLocalSize + zip.two(entry.localOffset + 26) + zip.two(entry.localOffset + 28);
    return record(entry).sliced(header);
}

std::optional<StoredZipIndex> indexStoredZip(QByteArrayView bytes) {
    const Numbers zip{bytes};
    const std::optional<qint64> end = findEnd(zip);
    if (!end) return std::nullopt;
    const int count = zip.two(*end + 10);
    const qint64 size = zip.four(*end + 12);
    qint64 at = zip.four(*end + 16);
    // Fields filled with ones are how ZIP64 says that the real number stands elsewhere.
    if (count == 0xFFFF || size == 0xFFFFFFFF || at == 0xFFFFFFFF) return std::nullopt;

    StoredZipIndex index{.bytes = bytes};
    index.entries.reserve(std::size_t(count));
    for (int i = 0; i < count; ++i) {
        // Bit 3 of the flags marks sizes that follow the data; the local record's length couldn't
        // be told from the header then.
        if (!zip.has(at, kCentralSize) || zip.four(at) != 0x02014b50 || zip.two(at + 8) & 8) return std::nullopt;
        const qint64 nameLength = zip.two(at + 28);
        const qint64 local = zip.four(at + 42);
        if (!zip.has(at + kCentralSize, nameLength) || !zip.has(local, kLocalSize) || zip.four(local) != 0x04034b50)
            return std::nullopt;
        const QByteArrayView name = bytes.sliced(at + kCentralSize, nameLength);
        // A name of 5 bytes, no extra field and 100 bytes of data make 30 + 5 + 0 + 100 = 135. The
        // sum is 64 bits wide, so a size near 4 GB doesn't wrap.
        const qint64 length = kLocalSize + zip.two(local + 26) + zip.two(local + 28) + qint64(zip.four(at + 20));
        if (!zip.has(local, length) || !isUtf8(name)) return std::nullopt;
        index.entries.push_back({name.toByteArray(), local, length});
        at += kCentralSize + nameLength + zip.two(at + 30) + zip.two(at + 32);
    }
    return index;
}

std::optional<RebuiltPackage> applyZipDelta(const QByteArray& base, const QByteArray& delta) {
    const std::optional<StoredZipIndex> changed = indexStoredZip(delta);
    const std::optional<StoredZipIndex> installed = indexStoredZip(base);
    if (!changed || !installed) return std::nullopt;
    const StoredZipEntry* const list = changed->find("delta.json");
    const StoredZipEntry* const central = changed->find("central.bin");
    if (!list || !central) return std::nullopt;

    const Json json = parseJson(changed->storedData(*list));
    const JsonRecord manifest(json);
    if (QString::fromLatin1(sha256Of(base)) != manifest.get<QString>("base_sha256")) return std::nullopt;

    // The pointers lead into installed->entries, which stays unchanged from here on.
    std::unordered_map<std::string, const StoredZipEntry*> byName;  // the first of each name
    for (const StoredZipEntry& entry : installed->entries) byName.try_emplace(entry.name.toStdString(), &entry);
    RebuiltPackage package;
    platform::Sha256 whole;
    const auto append = [&](QByteArrayView piece) {
        package.pieces.push_back(piece);
        whole.add(piece);
    };
    const Json* const entries = manifest.value("entries");
    if (!entries || !entries->is_array()) throw JsonError(QStringLiteral("the delta has no entries"));
    int position = 0;
    for (const Json& entry : *entries) {
        const JsonRecord record(entry);
        QByteArrayView piece;
        if (record.get<QString>("from") == QLatin1String("base")) {
            const auto found = byName.find(record.get<QString>("name").toStdString());
            if (found == byName.end()) return std::nullopt;
            piece = installed->record(*found->second);
        } else {
            // position counts the base's entries too: if only the eighth entry changed, its member
            // is entries/7.bin. That member's data is a complete local record, header included.
            const StoredZipEntry* const found = changed->find("entries/" + QByteArray::number(position) + ".bin");
            if (!found) return std::nullopt;
            piece = changed->storedData(*found);
        }
        if (QString::fromLatin1(sha256Of(piece)) != record.get<QString>("sha256")) return std::nullopt;
        append(piece);
        ++position;
    }
    append(changed->storedData(*central));
    package.sha256 = whole.hex();
    // The manifest has no separate hash for central.bin, so this comparison is what covers it.
    if (QString::fromLatin1(package.sha256) != manifest.get<QString>("target_sha256")) return std::nullopt;
    return package;
}

}  // namespace quillo
