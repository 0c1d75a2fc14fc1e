#pragma once

#include <map>
#include <memory>
#include <vector>

#include <QString>

#include "app/base/json.h"
#include "app/files/zip/zip_reader.h"

namespace quillo {

/// One file in a saved project.
struct BundlePart {
    QString path{};
    QString sha256{};
    qint64 size = 0;

    bool operator==(const BundlePart&) const = default;
};

/// A saved project file as it was when it was opened: a later save puts another file in its place.
struct SavedBundle {
    std::shared_ptr<ZipReader> archive{};
    std::vector<BundlePart> parts{};  // in the file's order

    /// Null when there is none.
    const BundlePart* part(const QString& path) const;
};

/// Opens the file and hashes everything in it; for a background thread. Throws FileError or ZipError.
SavedBundle openSavedBundle(const QString& path);

/// "auto" or "named": whether the studio or the artist saved.
QByteArray writeVersionManifest(const std::vector<BundlePart>& parts, const QString& kind, const QString& projectId);

struct VersionManifest {
    QString kind{};
    std::map<QString, QString> parts{};  // hashes, by path

    /// Throws JsonError.
    static VersionManifest read(const QByteArray& bytes);
    bool hasTextures() const;
};

bool isTexturePath(const QString& path);

}  // namespace quillo
