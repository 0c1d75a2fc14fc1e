/*
 * Builds small ZIP files in memory and the delta between two of them, in the form that
 * applyZipDelta reads. Package writes local records and central directory side by side and keeps
 * both apart as well as joined. deltaOf takes them from the target and packs them, with a manifest
 * of hashes, into another Package.
 */
#pragma once

// Packages of releases, and what changed between two of them.

#include <vector>

#include <QtEndian>

#include "app/base/json.h"
#include "platform/secrets/digest.h"

namespace quillo {

inline QByteArray hashOf(QByteArrayView bytes) {
    platform::Sha256 hash;
    hash.add(bytes);
    return hash.hex();
}

/// A ZIP file of stored members, and the pieces that it consists of.
struct Package {
    std::vector<std::pair<QByteArray, QByteArray>> records;  // by name
    QByteArray central;
    QByteArray bytes;

    explicit Package(const std::vector<std::pair<QByteArray, QByteArray>>& members) {
        // The argument's type sets how many bytes are written, hence the casts at each call.
        const auto number = [](auto value) {
            const auto little = qToLittleEndian(value);
            return QByteArray(reinterpret_cast<const char*>(&little), sizeof little);
        };
        for (const auto& [name, data] : members) {
            // Sixteen bytes that both headers share: a checksum left at zero, the size twice as
            // nothing is compressed, the name's length and no extra field. With 4 + 10 before them
            // the local header has its 30 bytes.
            const QByteArray sizes = number(quint32(0)) + number(quint32(data.size())) + number(quint32(data.size())) +
                                     number(quint16(name.size())) + number(quint16(0));
            records.emplace_back(name, number(quint32(0x04034b50)) + QByteArray(10, '\0') + sizes + name + data);
            // bytes doesn't hold this record yet, so its size is the record's offset. Appending
            // the record first would make every offset wrong.
            central += number(quint32(0x02014b50)) + QByteArray(12, '\0') + sizes + QByteArray(10, '\0') +
                       number(quint32(bytes.size())) + name;
            bytes += records.back().second;
        }
        // Taken before the end record joins central, since the directory's length doesn't include
        // it.
        const quint32 length = quint32(central.size());
        central += number(quint32(0x06054b50)) + QByteArray(4, '\0') + number(quint16(members.size())) +
                   number(quint16(members.size())) + number(length) + number(quint32(bytes.size())) +
                   number(quint16(0));
        bytes += central;
    }
};

// changed must be an index into target.records. The other records must be the same in base under
// the same names, or their hashes won't match.
inline Package deltaOf(const Package& base, const Package& target, int changed) {
    Json entries = Json::array();
    for (int i = 0; i < int(target.records.size()); ++i)
        entries.push_back({{"name", target.records[i].first.toStdString()},
                           {"from", i == changed ? "delta" : "base"},
                           {"sha256", hashOf(target.records[i].second).toStdString()}});
    const Json list{{"schema", 1},
                    {"base_sha256", hashOf(base.bytes).toStdString()},
                    {"target_sha256", hashOf(target.bytes).toStdString()},
                    {"entries", entries}};
    return Package({{"delta.json", jsonText(list)},
                    {"entries/" + QByteArray::number(changed) + ".bin", target.records[changed].second},
                    {"central.bin", target.central}});
}

}  // namespace quillo
