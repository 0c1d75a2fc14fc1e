#pragma once

#include <map>
#include <optional>
#include <vector>

#include <QByteArray>
#include <QString>

#include "app/base/deflate.h"
#include "app/base/failures.h"
#include "app/base/json.h"
#include "app/document/model/layer_pixels.h"
#include "app/files/bundle/bundle_file.h"
#include "app/files/bundle/mesh_entry.h"
#include "app/files/bundle/project_sections.h"
#include "app/files/tracker/tracker_entries.h"

namespace quillo {

/// A layer with a mesh.
struct BundleLayerRecord {
    int layerId = 0;
    BundleMesh mesh{};
    bool isMeshLeftOut = false;  // it was too long to be one
    /// The size, and the hash when it is known, are there even when the bundle has no pixels for the layer.
    LayerPixels texture{};
    std::optional<std::vector<int>> boundaryIndices{};  // only from older bundles, as the next
    std::optional<double> meshPadding{};

    bool hasPixels() const { return !texture.raw.isEmpty() || !texture.compressed.isEmpty(); }
};

/// All that a project file holds, as values that can go from thread to thread.
struct ProjectBundle {
    QString psdPath{};  // the artwork that the document was made from
    std::optional<QString> projectId{};
    std::optional<QString> cloudProjectId{};
    std::optional<FileStamp> recoveryOf{};  // autosaves: the project file that this one stands in for
    QByteArray cover{};                     // PNG
    std::vector<BundleLayerRecord> layers{};
    /// What the domains keep, by key; ProjectSections fills and reads it.
    Json sections = Json::object();
    LateSections lateSections{};  // further ones, which writing finishes
    TrackerDataSet tracker{};
    std::optional<Json> depthManifest{};
    std::map<int, QByteArray> depthMaps{};  // PNG, by layer
    bool isDepthDamaged = false;            // it was read without the two
};

/// Writes the bundle as writeBundleFile() does it. Equal bundles give equal bytes. Numbers that are not finite don't
/// keep a project from being saved: see clean_numbers.h. Throws FileError, ZipError or JsonError.
WrittenFile writeProjectBundle(const QString& path, ProjectBundle bundle, const ReplacedFile& replaced = {});

/// Throws BundleTooNewException, BundleDamagedException or another error that tells what is wrong with the file.
/// Textures stay compressed; they are checked when they are inflated.
ProjectBundle readProjectBundle(const QString& path);

/// The textures of a bundle alone, by layer: all that are whole, however damaged the file is. Throws FileError when it
/// can't be opened.
std::map<int, DeflatedBytes> readBundleTextures(const QString& path);

/// Whether a version text is the same as another or newer. Three numbers count; what is no number is 0.
bool versionAtLeast(const QString& version, const QString& other);

}  // namespace quillo
