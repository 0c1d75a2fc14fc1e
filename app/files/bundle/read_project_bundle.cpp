#include <algorithm>

#include "app/base/guarded.h"
#include "app/base/json_record.h"
#include "app/base/log.h"
#include "app/files/bundle/bundle_format.h"
#include "app/files/bundle/project_bundle.h"
#include "app/files/zip/in_parallel.h"
#include "app/files/zip/zip_reader.h"

namespace quillo {

using namespace bundle;

namespace {

constexpr std::size_t kMostVertices = 65535;  // what the editor draws

// In bytes, far above what is written.
constexpr quint64 kLongestMesh = 64 << 20;
constexpr quint64 kLongestCover = 16 << 20;
constexpr quint64 kLongestDepthPicture = 512 << 20;

[[noreturn]] void throwDamaged(const QString& entry, const QString& what) { throw BundleDamagedException(entry + QLatin1Char(' ') + what); }

[[noreturn]] void throwUnreadable(const QString& entry) {
    throwDamaged(entry, QStringLiteral("is unreadable (%1)").arg(currentErrorText()));
}

/// The number in "<before>7<after>".
std::optional<int> layerInName(const QString& name, QLatin1StringView before, QLatin1StringView after) {
    if (!name.startsWith(before) || !name.endsWith(after)) return std::nullopt;
    const QStringView digits = QStringView(name).sliced(before.size()).chopped(after.size());
    const bool areDigits = !digits.isEmpty() && std::all_of(digits.begin(), digits.end(), [](QChar c) { return c >= u'0' && c <= u'9'; });
    return areDigits ? idFromKey(digits.toLatin1().toStdString()) : std::nullopt;
}

Json readObject(ZipReader& archive, const ZipReader::Entry& entry) {
    Json json = parseJson(archive.readText(entry));
    if (!json.is_object()) throwJsonType("an object", json);
    return json;
}

/// Puts the keys of the part files back among those of the project.
void mergeParts(ZipReader& archive, Json& project, const QString& version) {
    const auto parts = JsonRecord(project).get<std::vector<std::string>>("parts", {});
    for (const std::string& name : parts) {
        const bool isKnown = std::any_of(kPartTable.begin(), kPartTable.end(), [&](const Part& part) { return part.file == name; });
        if (!isKnown) throw BundleTooNewException(version);
    }
    for (const std::string& name : parts) {
        const QString entryName = QString::fromStdString(name);
        const ZipReader::Entry* entry = archive.entries().get(entryName);
        if (!entry) throwDamaged(entryName, QStringLiteral("is missing"));
        try {
            Json part = readObject(archive, *entry);
            for (auto& [key, value] : part.items()) project[key] = std::move(value);
        } catch (const std::exception&) {
            throwUnreadable(entryName);
        }
    }
}

BundleMesh readMesh(ZipReader& archive, int layer, MeshLayout layout) {
    const QString name = meshEntry(layer);
    const ZipReader::Entry* entry = archive.entries().get(name);
    if (!entry) throwDamaged(name, QStringLiteral("is missing"));
    BundleMesh mesh;
    try {
        mesh = decodeMesh(archive.read(*entry), layout);
    } catch (const std::exception&) {
        throwUnreadable(name);
    }
    if (const std::size_t count = mesh.vertices.size() / 2; count > kMostVertices)
        throwDamaged(name, QStringLiteral("has %1 vertices, more than the editor draws (%2)").arg(count).arg(kMostVertices));
    return mesh;
}

/// The compressed data of a texture, without looking into it.
DeflatedBytes readTexture(ZipReader& archive, const ZipReader::Entry& entry) {
    return entry.method == 8 ? archive.readDeflated(entry) : deflateBytes(archive.read(entry));
}

bool isWhole(const DeflatedBytes& texture) {
    try {
        return crc32Of(inflateBytes(texture.data, texture.size)) == texture.crc32;
    } catch (const ZipError&) {
        return false;
    }
}

/// Pixels of another size than the layer's are of no use to anybody and left out.
void readPixels(ZipReader& archive, int layer, LayerPixels& texture) {
    const ZipReader::Entry* entry = archive.entries().get(textureEntry(layer));
    const bool hasSize = texture.width > 0 && texture.height > 0;
    if (!entry || !hasSize || entry->size % 4 != 0 || entry->size / 4 != quint64(texture.width) * quint64(texture.height)) return;
    DeflatedBytes bytes{.data = "unreadable"};  // as good as damaged, which shows when it is inflated
    runGuarded("ProjectBundleService: texture", [&] { bytes = readTexture(archive, *entry); });
    texture.compressed = std::move(bytes.data);
    texture.crc32 = bytes.crc32;
}

bool isMeshTooLong(ZipReader& archive, int layer) {
    const ZipReader::Entry* entry = archive.entries().get(meshEntry(layer));
    return entry && entry->size > kLongestMesh;
}

std::vector<BundleLayerRecord> readLayers(ZipReader& archive, const JsonRecord& project, MeshLayout layout) {
    std::vector<BundleLayerRecord> layers;
    for (const Json& json : project.get<std::vector<Json>>("layers")) {
        const JsonRecord record(json);
        BundleLayerRecord layer{.layerId = record.get<int>("id")};
        layer.isMeshLeftOut = isMeshTooLong(archive, layer.layerId);
        if (!layer.isMeshLeftOut) layer.mesh = readMesh(archive, layer.layerId, layout);
        layer.texture.width = record.get<int>("texWidth");
        layer.texture.height = record.get<int>("texHeight");
        layer.texture.hash = pixelHashOf(record);
        readPixels(archive, layer.layerId, layer.texture);
        if (const auto indices = record.find<std::vector<double>>("boundaryIndices")) {
            layer.boundaryIndices.emplace();
            for (const double index : *indices) layer.boundaryIndices->push_back(truncatedInt(index));
        }
        layer.meshPadding = record.find<double>("meshPadding");
        layers.push_back(std::move(layer));
    }
    return layers;
}

/// A project opens without its cover when that is damaged: the next save makes a new one.
QByteArray readCover(ZipReader& archive) {
    const ZipReader::Entry* cover = archive.entries().get(kCoverEntry);
    if (!cover) return {};
    try {
        return archive.read(*cover, kLongestCover);
    } catch (const ZipError&) {
        logLine("ProjectBundleService", QStringLiteral("cover unreadable (%1)").arg(currentErrorText()));
        return {};
    }
}

/// A project opens without its depth pictures when they are damaged: they can be made again.
void readDepth(ZipReader& archive, ProjectBundle& bundle) {
    const ZipReader::Entry* manifest = archive.entries().get(kDepthManifestEntry);
    if (!manifest) return;
    try {
        bundle.depthManifest = readObject(archive, *manifest);
        for (const auto& [name, entry] : archive.entries())
            if (const auto layer = layerInName(name, QLatin1StringView("depth/layer_"), QLatin1StringView(".png")))
                bundle.depthMaps[*layer] = archive.read(entry, kLongestDepthPicture);
    } catch (const std::exception&) {
        logLine("ProjectBundleService", QStringLiteral("depth manifest unreadable (%1)").arg(currentErrorText()));
        bundle.depthManifest.reset();
        bundle.depthMaps.clear();
        bundle.isDepthDamaged = true;
    }
}

/// What remains of the project when the bundle's own keys are taken out.
Json sectionsOf(Json project, bool isCurrentLayout) {
    for (const std::string& key : kOwnKeys) project.erase(key);
    if (!isCurrentLayout) project.erase("layerTranslations");  // they meant something else then
    JsonRecord(project).list("expressionChannels");
    project.erase("expressionChannels");  // given up
    return project;
}

ProjectBundle readProject(ZipReader& archive, Json project) {
    const QString version = JsonRecord(project).get<QString>("version", QStringLiteral("1.0.0"));
    if (!versionAtLeast(kVersion, JsonRecord(project).get<QString>("readableFrom", {}))) throw BundleTooNewException(version);
    mergeParts(archive, project, version);

    const JsonRecord record(project);
    const bool isCurrentLayout = versionAtLeast(version, QStringLiteral("3.0.0"));
    ProjectBundle bundle{.psdPath = record.get<QString>("psdPath"),
                         .projectId = record.find<QString>("projectId"),
                         .cloudProjectId = record.find<QString>("cloudProjectId"),
                         .recoveryOf = record.find<FileStamp>("recoveryOf")};
    bundle.cover = readCover(archive);
    bundle.layers = readLayers(archive, record, isCurrentLayout ? MeshLayout::withRestVertices : MeshLayout::withoutRestVertices);
    bundle.tracker = readTrackerEntries(archive);
    readDepth(archive, bundle);
    bundle.sections = sectionsOf(std::move(project), isCurrentLayout);
    return bundle;
}

}  // namespace

ProjectBundle readProjectBundle(const QString& path) {
    ZipReader archive = ZipReader::openFile(path);
    const ZipReader::Entry* entry = archive.entries().get(kProjectEntry);
    if (!entry) throw std::runtime_error("Invalid bundle: project.json missing");
    try {
        return readProject(archive, readObject(archive, *entry));
    } catch (const JsonError&) {
        throwUnreadable(kProjectEntry);
    } catch (const ZipError&) {
        throwUnreadable(kProjectEntry);
    }
}

std::map<int, DeflatedBytes> readBundleTextures(const QString& path) {
    ZipReader archive = ZipReader::openDamagedFile(path);
    std::vector<std::pair<int, DeflatedBytes>> found;
    for (const auto& [name, entry] : archive.entries()) {
        const auto layer = layerInName(name, QLatin1StringView("textures/layer_"), QLatin1StringView(".rgba"));
        if (layer) runGuarded("ProjectBundleService: texture", [&] { found.emplace_back(*layer, readTexture(archive, entry)); });
    }
    std::vector<char> whole(found.size());
    inParallel(found.size(), [&](std::size_t i) { whole[i] = isWhole(found[i].second); });
    std::map<int, DeflatedBytes> textures;
    for (std::size_t i = 0; i < found.size(); ++i)
        if (whole[i]) textures[found[i].first] = std::move(found[i].second);
    return textures;
}

bool versionAtLeast(const QString& version, const QString& other) {
    const auto numbersOf = [](const QString& text) {
        const QStringList pieces = text.split(QLatin1Char('.'));
        std::array<int, 3> numbers{};
        for (int i = 0; i < 3 && i < pieces.size(); ++i) numbers[std::size_t(i)] = pieces[i].toInt();
        return numbers;
    };
    return numbersOf(version) >= numbersOf(other);
}

}  // namespace quillo
