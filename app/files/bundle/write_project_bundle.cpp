#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <memory>

#include <QFile>
#include <QFileInfo>
#include <unistd.h>

#include "app/base/files.h"
#include "app/base/log.h"
#include "app/files/bundle/bundle_format.h"
#include "app/files/bundle/project_bundle.h"
#include "app/files/zip/zip_archive.h"

namespace quillo {

using namespace bundle;

namespace {

Json layersToJson(const std::vector<BundleLayerRecord>& layers) {
    Json list = Json::array();
    for (const BundleLayerRecord& layer : layers) {
        Json json = Json::object();
        json["id"] = layer.layerId;
        json["texWidth"] = layer.texture.width;
        json["texHeight"] = layer.texture.height;
        if (layer.texture.hash) json["pixelHash"] = *layer.texture.hash;
        list.push_back(std::move(json));
    }
    return list;
}

/// Everything that goes into project.json and its parts.
Json projectJson(ProjectBundle& bundle) {
    Json project = std::move(bundle.sections);
    for (const char* list : {"calibrationPairs", "cages"})
        if (!project.contains(list)) project[list] = Json::array();
    if (!project.contains("layerTranslations")) project["layerTranslations"] = Json::object();

    project["version"] = kVersion;
    project["readableFrom"] = kVersion;
    if (bundle.recoveryOf) project["recoveryOf"] = bundle.recoveryOf->toJson();
    project["profile"] = "project";
    project["projectId"] = bundle.projectId ? Json(*bundle.projectId) : Json();
    if (bundle.cloudProjectId) project["cloudProjectId"] = *bundle.cloudProjectId;
    project["psdPath"] = bundle.psdPath;
    project["layers"] = layersToJson(bundle.layers);
    return project;
}

void addProject(ZipArchive& archive, Json project) {
    std::vector<std::string> parts;
    for (const Part& part : kPartTable) {
        Json content = Json::object();
        for (const std::string& key : part.keys) {
            const auto found = project.find(key);
            if (found == project.end()) continue;
            content[key] = std::move(*found);
            project.erase(found);
        }
        if (content.empty()) continue;
        archive.addLater(QString::fromStdString(part.file), [content = std::make_shared<const Json>(std::move(content))] {
            return deflateBytes(encodeCanonicalJson(*content));
        });
        parts.push_back(part.file);
    }
    std::sort(parts.begin(), parts.end());
    project["parts"] = parts;
    archive.add(kProjectEntry, encodeCanonicalJson(project));
}

/// Pixels that are not compressed yet get the form that the document would have given them a moment later.
DeflatedBytes compressedTexture(const LayerPixels& texture) {
    const bool isCompressed = !texture.compressed.isEmpty() && texture.crc32;
    const LayerPixels pixels = isCompressed ? texture : compressPixels(texture);
    return {pixels.compressed, *pixels.crc32, quint64(pixels.rawSize())};
}

/// Borrows the layer until the archive is written.
void addLayer(ZipArchive& archive, const BundleLayerRecord& layer) {
    archive.addLater(meshEntry(layer.layerId), [&layer] { return deflateBytes(encodeMesh(layer.mesh)); });
    if (!layer.hasPixels()) return;
    archive.addLater(textureEntry(layer.layerId), [&layer] { return compressedTexture(layer.texture); });
}

}  // namespace

void writeProjectBundle(const QString& path, ProjectBundle bundle) {
    for (BundleLayerRecord& layer : bundle.layers)
        if (!layer.texture.hash && !layer.texture.raw.isEmpty()) layer.texture.hash = pixelHash(layer.texture.raw);

    ZipArchive archive;
    archive.addStored(QStringLiteral("qilproject"), R"({"format":"qilproject","version":1})");
    if (!bundle.cover.isEmpty()) archive.addStored(kCoverEntry, bundle.cover);
    if (bundle.depthManifest && !bundle.depthMaps.empty()) {
        archive.add(kDepthManifestEntry, encodeCanonicalJson(*bundle.depthManifest));
        for (const auto& [layer, png] : bundle.depthMaps) archive.addStored(depthEntry(layer), png);
    }
    addProject(archive, projectJson(bundle));
    for (const BundleLayerRecord& layer : bundle.layers) addLayer(archive, layer);
    addBundleTrackerEntries(archive, bundle.tracker);

    writeBundleFile(path, archive);
    logLine("ProjectBundleService", QStringLiteral("Saved bundle to ") + path);
}

void writeBundleFile(const QString& path, const ZipArchive& archive) {
    const QFileInfo present(path);
    const QString target = present.isSymLink() && present.exists() ? present.canonicalFilePath() : path;
    QFile file(target + QStringLiteral(".tmp"));
    const auto fail = [&](const QString& reason) { throw FileError(QStringLiteral("write"), path, reason); };
    if (present.exists() && !present.isWritable()) fail(QStringLiteral("it is write-protected"));
    // Unbuffered: a buffer can't say why it could not be emptied.
    if (!file.open(QIODevice::WriteOnly | QIODevice::Truncate | QIODevice::Unbuffered)) fail(file.errorString());
    try {
        archive.write(file);
        if (::fsync(file.handle()) != 0) fail(QString::fromLocal8Bit(std::strerror(errno)));
        if (present.exists()) file.setPermissions(present.permissions());
        file.close();
        std::error_code error;
        std::filesystem::rename(file.filesystemFileName(), QFile(target).filesystemFileName(), error);
        if (error) fail(QString::fromStdString(error.message()));
    } catch (const std::exception& error) {
        file.close();
        file.remove();
        if (dynamic_cast<const ZipError*>(&error)) fail(QString::fromUtf8(error.what()));
        throw;
    }
}

}  // namespace quillo
