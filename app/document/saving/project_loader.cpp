#include "app/document/saving/project_loader.h"

#include <algorithm>

#include <QFileInfo>

#include "app/base/background.h"
#include "app/base/guarded.h"
#include "app/base/ids.h"
#include "app/base/log.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_pixel_store.h"
#include "app/document/open/engine_meshes.h"
#include "app/document/open/layered_artwork.h"
#include "app/document/open/visible_images.h"
#include "app/document/project/document_file_state.h"
#include "app/document/project/file_names.h"
#include "app/document/project/open_project.h"
#include "app/document/saving/recovery.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/editor_session.h"
#include "app/files/depth/depth_maps.h"
#include "app/files/zip/in_parallel.h"
#include "app/l10n/document_messages.h"
#include "app/notices/notice_centre.h"
#include "app/settings/database/preferences_store.h"

namespace quillo {

namespace {

/// For the message of the exception being handled.
QString refusalText() {
    try {
        throw;
    } catch (const BundleTooNewException&) {
        return documentMessages().thisProjectWasSavedByANewer();
    } catch (const BundleDamagedException& error) {
        return documentMessages().theProjectFileIsDamagedAndWas(error.message());
    } catch (...) {
        return documentMessages().couldNotOpenTheFileError(currentErrorText());
    }
}

struct ReadProject {
    ProjectBundle bundle{};
    std::set<int> savedLayers{};  // whose pixels are those of the project file
    bool isFileDamaged = false;   // the project file, of which this is the autosave
};

ReadProject readProject(const QString& path) {
    ReadProject project{.bundle = readProjectBundle(path)};
    for (const BundleLayerRecord& layer : project.bundle.layers)
        if (layer.hasPixels()) project.savedLayers.insert(layer.layerId);
    return project;
}

/// Whether the project can be opened, with as many textures.
bool isWhole(const QString& path, std::size_t textures) {
    try {
        const ProjectBundle project = readProjectBundle(path);
        return textures == std::size_t(std::count_if(project.layers.begin(), project.layers.end(),
                                                     [](const BundleLayerRecord& layer) { return layer.hasPixels(); }));
    } catch (...) {
        logCurrentError("loadProject: the project beside the autosave");
        return false;
    }
}

/// The textures that the autosave lacks are the project file's, and so are their sizes: it may have been saved at
/// another resolution since. An autosave is worth opening even when its project file can't be read any more.
ReadProject readAutosave(const QString& path, const QString& projectPath) {
    ReadProject project{.bundle = readProjectBundle(path)};
    try {
        const std::map<int, QSize> sizes = readTextureSizes(projectPath);
        for (BundleLayerRecord& layer : project.bundle.layers) {
            const auto size = sizes.find(layer.layerId);
            if (layer.hasPixels() || size == sizes.end()) continue;
            layer.texture.width = size->second.width();
            layer.texture.height = size->second.height();
        }
        const std::map<int, DeflatedBytes> textures = readBundleTextures(projectPath);
        project.savedLayers = fillMissingTextures(project.bundle, textures);
        project.isFileDamaged = !isWhole(projectPath, textures.size());
    } catch (...) {
        logCurrentError("loadProject: no textures for the autosave");
    }
    return project;
}

bool isReadableArtwork(const QString& path) { return isLayeredArtworkPath(path) && QFileInfo(path).isFile(); }

std::vector<ImageLayer*> layersWithoutPixels(const EditorContext& context) {
    std::vector<ImageLayer*> layers = pixelLayers(context.document.layers.document()->rootLayers);
    std::erase_if(layers, [&](const ImageLayer* layer) { return context.pixels.contains(layer->id); });
    return layers;
}

/// For a message: the first ones.
QString namesOf(const std::vector<ImageLayer*>& layers) {
    constexpr int kMostNames = 8;
    QStringList names;
    for (const ImageLayer* layer : layers) names.push_back(layer->name);
    const bool isLong = names.size() > kMostNames;
    return names.first(std::min<qsizetype>(names.size(), kMostNames)).join(QStringLiteral(", ")) +
           (isLong ? QStringLiteral(", …") : QString());
}

std::vector<int> damagedOf(const std::vector<std::pair<int, LayerPixels>>& pictures) {
    std::vector<char> isDamaged(pictures.size());
    inParallel(pictures.size(), [&](std::size_t i) {
        try {
            rawBytesOf(pictures[i].second);
        } catch (const DamagedPixelsError&) {
            isDamaged[i] = true;
        }
    });
    std::vector<int> damaged;
    for (std::size_t i = 0; i < pictures.size(); ++i)
        if (isDamaged[i]) damaged.push_back(pictures[i].first);
    return damaged;
}

/// What artwork gives to one layer of the document.
struct ArtworkLayer {
    QRect place{};  // in the document
    int downsampleFactor = 1;
    LayerPixels pixels{};
};
using ArtworkLayers = std::map<int, ArtworkLayer>;

QRect placeOf(const LayerNode& layer) { return {layer.x, layer.y, layer.width, layer.height}; }

ArtworkLayers layersOf(LayeredArtwork& artwork) {
    ArtworkLayers layers;
    for (const ImageLayer* layer : pixelLayers(artwork.document.rootLayers))
        if (const auto pixels = artwork.pixels.find(layer->id); pixels != artwork.pixels.end())
            layers[layer->id] = {placeOf(*layer), layer->downsampleFactor, std::move(pixels->second)};
    return layers;
}

/// Gives layers the pixels of the artwork's layer of the same id: all of them, or those that have none. Artwork that
/// was changed since may have another layer under that id, which rarely lies in the very same place.
void takePixels(const EditorContext& context, ArtworkLayers artwork, bool onlyMissing) {
    for (ImageLayer* layer : pixelLayers(context.document.layers.document()->rootLayers)) {
        const auto found = artwork.find(layer->id);
        if (found == artwork.end() || found->second.place != placeOf(*layer)) continue;
        if (onlyMissing && context.pixels.contains(layer->id)) continue;
        layer->downsampleFactor = found->second.downsampleFactor;
        context.pixels.putRecord(layer->id, std::make_shared<LayerPixelRecord>(std::move(found->second.pixels)));
    }
}

/// The layers that the project file has pixels of.
PixelRecords savedPixels(const LayerPixelStore& pixels, const std::set<int>& layers) {
    PixelRecords saved;
    for (const int layer : layers)
        if (const LayerPixelRecordPtr record = pixels.get(layer)) saved[layer] = record;
    return saved;
}

}  // namespace

Task<bool> ProjectLoader::loadProject(EditorSession& session, QString path, AutosaveFile recovery) {
    const WeakGuard alive = session.watch();
    const LoadingScope loading(session);
    QString refusal;
    try {
        co_await load(session, path, recovery);
        co_return bool(alive);
    } catch (...) {
        refusal = refusalText();
    }
    if (alive) reportLoadRefused(notices_, refusal);
    co_return false;
}

Task<> ProjectLoader::load(EditorSession& session, QString path, AutosaveFile recovery) {
    const WeakGuard alive = session.watch();
    const std::optional<FileStamp> stamp = readFileStamp(path);
    ReadProject read;
    if (recovery.path.isEmpty()) {
        read = co_await runInBackground(readProject, path);
    } else {
        read = co_await runInBackground(readAutosave, recovery.path, path);
    }
    if (!alive) co_return;

    DocumentState& document = session.context().document;
    const QString projectId = read.bundle.projectId.value_or(QString());
    const std::optional<QString> cloudProjectId = read.bundle.cloudProjectId;
    const QByteArray cover = read.bundle.cover;
    const QString artworkPath = read.bundle.psdPath;
    const bool hasWholeDepth = co_await install(session, std::move(read.bundle));
    if (!alive) co_return;

    auto& files = document.part<DocumentFileState>();
    files.reset();
    files.artworkPath = artworkPath;
    files.projectId = projectId.isEmpty() ? makeUuidV4() : projectId;
    files.cloudProjectId.set(cloudProjectId);
    files.cover.set(cover);
    files.fileStamp = stamp;
    files.isFileDamaged = read.isFileDamaged || !hasWholeDepth;
    files.autosave = recovery;
    files.rememberSavedPixels(savedPixels(session.context().pixels, read.savedLayers));
    files.setPath(path);
    if (!recovery.path.isEmpty()) files.markModified();
    session.context().pixels.mendDamaged = [this, &session] { return mendPictures(session); };
    if (!document.layers.document()) co_return;
    if (files.isFileDamaged || !layersWithoutPixels(session.context()).empty()) tellDamage(session, !hasWholeDepth);

    document.layers.setWorkingResolution(derivedWorkingResolution(document.layers, session.context().pixels));
    co_await reloadLayersAtResolution(session, workingResolutionOf(preferences_));
    if (alive) co_await loadVisibleImages(session);
}

/// All damaged pictures at once, since the artwork is read for them.
Task<> ProjectLoader::mendPictures(EditorSession& session) {
    const WeakGuard alive = session.watch();
    const EditorContext& context = session.context();
    std::vector<std::pair<int, LayerPixels>> pictures;
    for (const auto& [layer, record] : context.pixels.records()) pictures.emplace_back(layer, record->pixels());
    const std::vector<int> damaged = co_await runInBackground(damagedOf, std::move(pictures));
    if (!alive || damaged.empty() || !context.document.layers.document()) co_return;
    for (const int layer : damaged) context.pixels.remove(layer);

    auto& files = context.document.part<DocumentFileState>();
    files.isFileDamaged = true;
    files.markModified();
    if (const QString path = files.artworkPath; isReadableArtwork(path)) {
        try {
            LayeredArtwork artwork = co_await loadPsdArtwork(workers_, path, context.document.layers.workingResolution());
            if (!alive || !context.document.layers.document()) co_return;
            takePixels(context, layersOf(artwork), true);
        } catch (...) {
            logCurrentError("loadProject: the artwork of damaged pictures");
        }
    }
    if (alive) tellDamage(session);
}

void ProjectLoader::tellDamage(EditorSession& session, bool isWithoutDepth) {
    const auto& files = session.context().document.part<DocumentFileState>();
    QStringList texts;
    if (files.isFileDamaged) texts.push_back(documentMessages().theProjectFileIsDamagedItStays());
    if (isWithoutDepth) texts.push_back(documentMessages().itsDepthPicturesWereLeftOut());
    if (const std::vector<ImageLayer*> missing = layersWithoutPixels(session.context()); !missing.empty())
        texts.push_back(documentMessages().thePicturesOfTheseLayersAreMissing(namesOf(missing)));
    const QString text = texts.join(u' ');
    logLine("loadProject", text);
    const Notice notice{
        .message = text, .level = AppNoticeKind::warning, .key = QStringLiteral("damaged-") + files.path()};
    if (notices_) notices_->showNotice(notice);
}

/// A project that has neither layers nor artwork yet leaves the session empty. False when its depth pictures are damaged.
Task<bool> ProjectLoader::install(EditorSession& session, ProjectBundle bundle) {
    const WeakGuard alive = session.watch();
    const EditorContext& context = session.context();
    const int resolution = context.document.layers.workingResolution();
    std::optional<LayerDocument> tree = layerTreeOf(bundle);
    std::optional<ArtworkLayers> artwork;
    if (!tree && !bundle.psdPath.isEmpty()) {
        LayeredArtwork read = co_await loadPsdArtwork(workers_, bundle.psdPath, resolution);
        if (!alive) co_return true;
        artwork = layersOf(read);
        tree = std::move(read.document);
    }
    session.resetSession();
    if (!tree) co_return true;
    try {
        const auto upload = [&](int layer, const LiveMeshRecord&) { uploadNewMesh(context, layer); };
        openProject(context.document, context.pixels, sections_, bundle, std::move(*tree), upload);
        if (bundle.depthManifest && !bundle.depthMaps.empty()) {
            try {
                co_await installBundleDepthMaps(context.document.part<DepthStore>(), *bundle.depthManifest,
                                                bundle.depthMaps);
            } catch (...) {
                logCurrentError("loadProject: depth");
                bundle.isDepthDamaged = true;
            }
        }
        if (!alive) co_return true;
        if (!artwork && !layersWithoutPixels(context).empty() && isReadableArtwork(bundle.psdPath)) {
            LayeredArtwork read = co_await loadPsdArtwork(workers_, bundle.psdPath, resolution);
            if (!alive) co_return true;
            artwork = layersOf(read);
        }
        if (artwork) takePixels(context, std::move(*artwork), true);
        session.putAtRest().dismiss();
        const std::vector<ImageLayer*> layers = pixelLayers(context.document.layers.document()->rootLayers);
        context.document.selection.select(layers.empty() ? std::nullopt : std::optional(layers.front()->id));
    } catch (...) {
        if (alive) session.resetSession();  // half a document must not be saved
        throw;
    }
    co_return !bundle.isDepthDamaged;
}

Task<> ProjectLoader::reloadLayersAtResolution(EditorSession& session, int factor) {
    const WeakGuard alive = session.watch();
    const EditorContext& context = session.context();
    LayerModel& layers = context.document.layers;
    factor = std::max(factor, 1);
    if (factor == layers.workingResolution()) co_return;
    if (!layers.document()) co_return layers.setWorkingResolution(factor);
    const QString path = context.document.part<DocumentFileState>().artworkPath;
    if (!isReadableArtwork(path)) co_return;

    const LoadingScope loading(session);
    QString refusal;
    try {
        LayeredArtwork artwork = co_await loadPsdArtwork(workers_, path, factor);
        if (!alive || !layers.document()) co_return;
        takePixels(context, layersOf(artwork), false);
        layers.setWorkingResolution(factor);
        co_await loadVisibleImages(session);
    } catch (...) {
        refusal = documentMessages().couldNotOpenTheFileError(currentErrorText());
    }
    if (alive && !refusal.isEmpty()) reportLoadRefused(notices_, refusal);
}

}  // namespace quillo
