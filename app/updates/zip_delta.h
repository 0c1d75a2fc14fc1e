#pragma once

#include <optional>
#include <vector>

#include <QByteArray>
#include <QByteArrayView>

namespace quillo {

/// One member of a ZIP file, with its local record: header, name, extra field and data.
struct StoredZipEntry {
    QByteArray name{};
    qint64 localOffset = 0;
    qint64 recordLength = 0;
};

/// Where the members of a ZIP file lie in its bytes, which must outlive it. Their data is taken as it is stored.
struct StoredZipIndex {
    QByteArrayView bytes{};
    std::vector<StoredZipEntry> entries{};  // as the central directory lists them

    const StoredZipEntry* find(QByteArrayView name) const;
    QByteArrayView record(const StoredZipEntry& entry) const {
        return bytes.sliced(entry.localOffset, entry.recordLength);
    }
    QByteArrayView storedData(const StoredZipEntry& entry) const;
};

/// None for what is no ZIP file, for ZIP64 and for members whose sizes stand behind their data.
std::optional<StoredZipIndex> indexStoredZip(QByteArrayView bytes);

/// A package as the pieces of which it consists, one after the other. They lie in the two packages that it was made of.
struct RebuiltPackage {
    std::vector<QByteArrayView> pieces{};
    QByteArray sha256{};  // of the whole, lower-case hexadecimal
};

/// The package of a release, made of an older one and a delta package. None unless every part of it, and the whole,
/// have the hashes that the delta names. Throws when the delta's own list can't be read.
std::optional<RebuiltPackage> applyZipDelta(const QByteArray& base, const QByteArray& delta);

}  // namespace quillo
