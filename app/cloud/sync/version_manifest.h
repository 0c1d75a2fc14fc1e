#pragma once

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include <QString>

#include "app/base/json.h"
#include "app/files/bundle/file_stamp.h"
#include "app/files/zip/zip_reader.h"

namespace quillo {

/// One file in a saved project.
struct BundlePart {
    QString path{};
    QString sha256{};
    qint64 size = 0;
    /// That holds it, as it was when it was opened: a later save puts another in its place.
    std::shared_ptr<ZipReader> archive{};
};

/// What was read of a project file, to be read only once as long as the file stays as it was.
struct KnownFile {
    std::optional<FileStamp> stamp{};
    std::map<QString, QString> hashes{};  // of its parts, by path
    QString manifestSha256{};             // of the version that it is; empty until all of it was read
};

/// What a version is made of.
struct SavedBundle {
    std::vector<BundlePart> parts{};  // in the file's order
    KnownFile project{};              // for the next time
    QString missingPart{};            // one that is damaged or nowhere to be found; empty when there is none

    /// Null when there is none.
    const BundlePart* part(const QString& path) const;
};

// For a background thread. Both throw FileError, ZipError or JsonError.

/// Opens a project file and hashes everything in it.
SavedBundle openSavedBundle(const QString& path, KnownFile known);
/// The same for an autosave, with the pictures that it takes from its project file.
SavedBundle openSavedAutosave(const QString& path, const QString& projectPath, KnownFile known);

/// The pictures of a project's layers: the hash of their pixels, empty where it isn't known, by path.
using LayerPictures = std::map<QString, QString>;
/// As project.json tells them.
LayerPictures layerPicturesOf(const QByteArray& projectJson);
/// Whether a project that lacks a picture can take it from an earlier one: not when that has another one there.
bool canBorrow(const LayerPictures& own, const LayerPictures& earlier, const QString& path);

/// "auto" or "named": whether the studio or the artist saved.
QByteArray writeVersionManifest(const std::vector<BundlePart>& parts, const QString& kind, const QString& projectId);

struct VersionManifest {
    QString kind{};
    QString projectId{};
    std::map<QString, QString> parts{};  // hashes, by path

    /// Throws JsonError.
    static VersionManifest read(const QByteArray& bytes);
    bool hasTextures() const;
};

bool isTexturePath(const QString& path);

}  // namespace quillo
