#include <atomic>
#include <set>

#include "app/base/log.h"
#include "app/files/bundle/bundle_format.h"
#include "app/files/bundle/clean_numbers.h"
#include "app/files/bundle/project_bundle.h"
#include "app/files/zip/deflate_blocks.h"
#include "app/files/zip/in_parallel.h"
#include "app/files/zip/zip_archive.h"

namespace quillo {

using namespace bundle;

namespace {

QByteArray cleanTextOf(const std::string& what, const Json& value) {
    int replaced = 0;
    const QByteArray text = cleanJsonText(value, replaced);
    logReplacedNumbers(what, replaced);
    return text;
}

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

/// Everything that goes into project.json and its parts, by key.
class ProjectValues {
public:
    explicit ProjectValues(ProjectBundle& bundle) : json_(std::move(bundle.sections)), late_(std::move(bundle.lateSections)) {
        for (const char* list : {"calibrationPairs", "cages"})
            if (!has(list)) json_[list] = Json::array();
        if (!has("layerTranslations")) json_["layerTranslations"] = Json::object();

        json_["version"] = kVersion;
        json_["readableFrom"] = kVersion;
        if (bundle.recoveryOf) json_["recoveryOf"] = bundle.recoveryOf->toJson();
        json_["profile"] = "project";
        json_["projectId"] = bundle.projectId ? Json(*bundle.projectId) : Json();
        if (bundle.cloudProjectId) json_["cloudProjectId"] = *bundle.cloudProjectId;
        json_["psdPath"] = bundle.psdPath;
        json_["layers"] = layersToJson(bundle.layers);
    }

    bool has(const std::string& key) const { return json_.contains(key) || late_.contains(key); }
    void set(const std::string& key, Json value) { json_[key] = std::move(value); }

    std::set<std::string> keys() const {
        std::set<std::string> keys;
        for (const auto& [key, value] : json_.items()) keys.insert(key);
        for (const auto& [key, list] : late_) keys.insert(key);
        return keys;
    }

    /// The canonical text of an object with some of the values.
    QByteArray text(const std::set<std::string>& keys) const {
        std::vector<std::pair<std::string, QByteArray>> members;
        for (const std::string& key : keys) members.emplace_back(key, textOf(key));
        return joinCanonicalJson(std::move(members));
    }

private:
    QByteArray textOf(const std::string& key) const {
        const auto late = late_.find(key);
        if (late == late_.end()) return cleanTextOf(key, json_.at(key));
        std::atomic<int> replaced = 0;
        std::vector<QByteArray> elements(late->second.size());
        inParallel(elements.size(), [&](std::size_t i) {
            int count = 0;
            elements[i] = cleanJsonText(late->second[i](), count);
            replaced += count;
        });
        logReplacedNumbers(key, replaced);
        return joinJsonList(elements);
    }

    Json json_;
    LateSections late_;
};

/// Borrows the values until the archive is written.
void addProject(ZipArchive& archive, ProjectValues& project) {
    const auto add = [&](const QString& name, std::set<std::string> keys) {
        archive.addLater(name, [&project, keys = std::move(keys)] { return deflateInBlocks(project.text(keys)); });
    };
    std::set<std::string> parts;
    std::set<std::string> others = project.keys();
    for (const Part& part : kPartTable) {
        std::set<std::string> keys;
        for (const std::string& key : part.keys)
            if (others.erase(key) > 0) keys.insert(key);
        if (keys.empty()) continue;
        add(QString::fromStdString(part.file), std::move(keys));
        parts.insert(part.file);
    }
    project.set("parts", parts);
    others.insert("parts");
    add(kProjectEntry, std::move(others));
}

DeflatedBytes compressedTexture(const LayerPixels& texture) { return {texture.compressed, *texture.crc32, quint64(texture.rawSize())}; }

/// Borrows the layer until the archive is written.
void addLayer(ZipArchive& archive, const BundleLayerRecord& layer) {
    archive.addLater(meshEntry(layer.layerId), [&layer] { return deflateBytes(encodeMesh(layer.mesh)); });
    if (!layer.hasPixels()) return;
    if (!layer.texture.compressed.isEmpty() && layer.texture.crc32) {
        archive.addDeflated(textureEntry(layer.layerId), compressedTexture(layer.texture));
    } else {  // gets the form that the document would have given it a moment later
        archive.addLater(textureEntry(layer.layerId), [&layer] { return compressedTexture(compressPixels(layer.texture)); });
    }
}

}  // namespace

WrittenFile writeProjectBundle(const QString& path, ProjectBundle bundle, const ReplacedFile& replaced) {
    inParallel(bundle.layers.size(), [&](std::size_t i) {
        LayerPixels& texture = bundle.layers[i].texture;
        if (!texture.hash && !texture.raw.isEmpty()) texture.hash = pixelHash(texture.raw);
    });
    cleanNumbers(bundle.tracker);
    ProjectValues project(bundle);

    ZipArchive archive;
    archive.addStored(QStringLiteral("qilproject"), R"({"format":"qilproject","version":1})");
    if (!bundle.cover.isEmpty()) archive.addStored(kCoverEntry, bundle.cover);
    if (bundle.depthManifest && !bundle.depthMaps.empty()) {
        archive.add(kDepthManifestEntry, cleanTextOf("the depth manifest", *bundle.depthManifest));
        for (const auto& [layer, png] : bundle.depthMaps) archive.addStored(depthEntry(layer), png);
    }
    addProject(archive, project);
    for (const BundleLayerRecord& layer : bundle.layers) addLayer(archive, layer);
    addBundleTrackerEntries(archive, bundle.tracker);

    const WrittenFile written = writeBundleFile(path, archive, replaced);
    logLine("ProjectBundleService", QStringLiteral("Saved bundle to ") + path);
    return written;
}

}  // namespace quillo
