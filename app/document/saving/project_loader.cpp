/*
 * Makes a project file, or an autosave of it, the document of a session, and gets pictures that
 * are missing, damaged or too coarse from the layered artwork. A load reads the bundle in the
 * background, lets install() replace the session's document, then describes the file in
 * DocumentFileState and brings the pictures to the preferred resolution. Filling, mending and
 * reloading meet in takeFromArtwork(), which swaps new records into the session's pixel store. The
 * session can end while a coroutine waits, so load(), install(), mendPictures(), takeFromArtwork()
 * and reloadLayersAtResolution() look at a WeakGuard before they go on with it. The order in
 * load() matters, since later steps compare against what earlier ones remembered.
 */
#include "app/document/saving/project_loader.h"

#include <algorithm>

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
#include "app/files/zip/zip_reader.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/notices/notice_centre.h"
#include "app/settings/database/preferences_store.h"

namespace quillo {

namespace {

/// For the message of the exception being handled.
QString refusalText() {
    // Throws the current exception again, so that its type picks the text. This works only inside
    // a catch block: with no exception being handled, the bare throw ends the program.
    try {
        throw;
    } catch (const BundleTooNewException&) {
        return documentMessages().thisProjectWasSavedByANewer();
    } catch (const BundleDamagedException& error) {
        return documentMessages().theProjectFileIsDamagedAndWas(error.message());
    } catch (const ZipError&) {
        // The text for the user says nothing of the error itself, so the log has to.
        logCurrentError("loadProject");
        return commonMessages().theFileIsDamagedOrOfAnotherKind();
    } catch (...) {
        return documentMessages().couldNotOpenTheFileError(currentErrorText());
    }
}

// What the background step hands to load(). After readAutosave() the stamp and the place are the
// project file's, while the bundle is the autosave's with its gaps filled.
struct ReadProject {
    std::optional<FileStamp> stamp{};  // of the project file
    QString place{};
    ProjectBundle bundle{};
    std::set<int> savedLayers{};  // whose pixels are those of the project file
    bool isFileDamaged = false;   // the project file, of which this is the autosave
};

ReadProject readProject(const QString& path) {
    // Members are initialized in this order, so the stamp is taken before the contents. If the
    // file is replaced in between, the stamp kept is the older one and no longer fits the file on
    // disk.
    ReadProject project{.stamp = readFileStamp(path), .place = filePlaceOf(path), .bundle = readProjectBundle(path)};
    for (const BundleLayerRecord& layer : project.bundle.layers)
        if (layer.hasPixels()) project.savedLayers.insert(layer.layerId);
    return project;
}

/// Whether the project can be opened, with as many textures.
bool isWhole(const QString& path, std::size_t textures) {
    try {
        const ProjectBundle project = readProjectBundle(path);
        // Compares the layers that claim pixels with the textures that could be read: three such
        // layers and two textures make the project damaged. A bundle that can't be read at all
        // counts as damaged too.
        return textures == std::size_t(std::count_if(project.layers.begin(), project.layers.end(),
                                                     [](const BundleLayerRecord& layer) { return layer.hasPixels(); }));
    } catch (...) {
        logCurrentError("loadProject: the project beside the autosave");
        return false;
    }
}

/// The textures that the autosave lacks are the project file's, and so are their sizes: it may have been saved since, at
/// another resolution or with other layers. An autosave is worth opening even when its project file can't be read any more.
ReadProject readAutosave(const QString& path, const QString& projectPath) {
    // Stands outside the try block: without a readable autosave there is nothing to open, and the
    // exception goes up to loadProject(). Trouble with the project file below costs pictures, not
    // the document.
    ReadProject project{
        .stamp = readFileStamp(projectPath), .place = filePlaceOf(projectPath), .bundle = readProjectBundle(path)};
    try {
        std::map<int, DeflatedBytes> textures = readBundleTextures(projectPath);
        project.isFileDamaged = !isWhole(projectPath, textures.size());
        const std::map<int, ToldPicture> own = readToldPictures(path), saved = readToldPictures(projectPath);
        // The autosave remembers the stamp of the project file it was made of. While the stamps
        // agree, a layer number means the same layer in both files, and the pictures need no
        // comparing.
        const bool isAsItWas = readRecoveryOf(path) == project.stamp;
        for (BundleLayerRecord& layer : project.bundle.layers) {
            const auto found = saved.find(layer.layerId);
            if (layer.hasPixels() || found == saved.end()) continue;
            const auto& [id, picture] = *found;
            // In a file that was saved since, the number may belong to another layer. Its texture
            // is dropped then, and the layer stays without a picture here rather than getting a
            // stranger's.
            if (!isAsItWas && !picture.isSameAs(own.at(id))) textures.erase(id);
            // The size must fit the texture that is filled in below. If the autosave knew a
            // picture as 64 wide and the file was since saved at a quarter, this makes it 16.
            layer.texture.width = picture.size.width();
            layer.texture.height = picture.size.height();
        }
        // Gives the layers that were filled from the project file. Those whose pixels the autosave
        // brought itself are not among them, so load() won't take them for saved.
        project.savedLayers = fillMissingTextures(project.bundle, textures);
        // The hash goes with the texture, so it is taken over just for the layers filled above.
        for (BundleLayerRecord& layer : project.bundle.layers)
            if (const auto found = saved.find(layer.layerId);
                found != saved.end() && project.savedLayers.contains(layer.layerId))
                layer.texture.hash = found->second.hash;
    } catch (...) {
        // The autosave still opens with the pixels it has itself. For the other layers install()
        // tries the artwork.
        logCurrentError("loadProject: no textures for the autosave");
    }
    return project;
}

// A record of any resolution counts as pixels here; layers that are merely too coarse are the
// business of layersCoarserThan().
std::vector<ImageLayer*> layersWithoutPixels(const EditorContext& context) {
    std::vector<ImageLayer*> layers = pixelLayers(context.document.layers.document()->rootLayers);
    std::erase_if(layers, [&](const ImageLayer* layer) { return context.pixels.contains(layer->id); });
    return layers;
}

/// For a message: the first ones.
template <class Layer>
QString namesOf(const std::vector<Layer*>& layers) {
    // Nine layers give eight names and then ", …", which keeps the message short.
    constexpr int kMostNames = 8;
    QStringList names;
    for (const Layer* layer : layers) names.push_back(layer->name);
    const bool isLong = names.size() > kMostNames;
    return names.first(std::min<qsizetype>(names.size(), kMostNames)).join(QStringLiteral(", ")) +
           (isLong ? QStringLiteral(", …") : QString());
}

std::vector<int> damagedOf(const std::vector<std::pair<int, LayerPixels>>& pictures) {
    // Chars rather than bools: the tasks write to neighbouring elements at the same time, and
    // std::vector<bool> would pack those into shared bytes.
    std::vector<char> isDamaged(pictures.size());
    inParallel(pictures.size(), [&](std::size_t i) {
        try {
            // The bytes are thrown away; what counts is whether unpacking them fails.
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

/// Those that a project file may tell of, but lacks.
std::vector<WantedPicture> missingPictures(const EditorContext& context, const ProjectBundle& bundle) {
    std::map<int, std::optional<QString>> hashes;
    // A layer that the bundle doesn't list gets an empty hash from the lookup below, and can then
    // be recognized by its name but not by its picture.
    for (const BundleLayerRecord& layer : bundle.layers) hashes[layer.layerId] = layer.texture.hash;
    std::vector<WantedPicture> missing;
    for (const ImageLayer* layer : layersWithoutPixels(context)) missing.emplace_back(*layer, hashes[layer->id]);
    return missing;
}

/// The layers that the project file has pixels of.
PixelRecords savedPixels(const LayerPixelStore& pixels, const std::set<int>& layers) {
    PixelRecords saved;
    // A layer whose number is in the set but which has no record in the store is passed over, so
    // the result holds no null records.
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
        // load() also returns without an exception when the session ended while it waited, so the
        // guard decides whether this was a success.
        co_return bool(alive);
    } catch (...) {
        refusal = refusalText();
    }
    // Without a session nobody is waiting for the document, and the refusal is not shown.
    if (alive) reportLoadRefused(notices_, refusal, path);
    co_return false;
}

// The session stays untouched until the file has been read, so an unreadable file leaves the open
// document as it was.
Task<> ProjectLoader::load(EditorSession& session, QString path, AutosaveFile recovery) {
    const WeakGuard alive = session.watch();
    ReadProject read;
    if (recovery.path.isEmpty()) {
        read = co_await runInBackground(readProject, path);
    } else {
        read = co_await runInBackground(readAutosave, recovery.path, path);
    }
    if (!alive) co_return;

    DocumentState& document = session.context().document;
    // These are copied out now because install() takes the bundle over; read.bundle must not be
    // used after the move.
    const QString projectId = read.bundle.projectId.value_or(QString());
    const std::optional<QString> cloudProjectId = read.bundle.cloudProjectId;
    const QByteArray cover = read.bundle.cover;
    const QString artworkPath = read.bundle.psdPath;
    const QStringList leftOut = co_await install(session, std::move(read.bundle));
    if (!alive) co_return;

    auto& files = document.part<DocumentFileState>();
    files.reset();
    files.artworkPath = artworkPath;
    // A project without an id, or with an empty one, gets a new id here.
    files.projectId = projectId.isEmpty() ? makeUuidV4() : projectId;
    files.cloudProjectId.set(cloudProjectId);
    files.cover.set(cover);
    files.place = read.place;
    files.fileStamp = read.stamp;
    // Something left out by install(), such as a depth picture or a mesh, also makes the file
    // count as damaged, since the document no longer holds all that the file does.
    files.isFileDamaged = read.isFileDamaged || !leftOut.isEmpty();
    files.autosave = recovery;
    // Must come before the reload below. That one replaces records with finer ones, and
    // takeFromArtwork() finds out by these whether the document has moved away from the file.
    files.rememberSavedPixels(savedPixels(session.context().pixels, read.savedLayers));
    files.setPath(path);
    if (!recovery.path.isEmpty()) files.markMocapModified();  // takes may be only there
    // Set before any image is shown, so that damage found on first sight can be mended. The
    // function borrows this loader and the session, which both have to be there whenever the store
    // calls it.
    session.context().pixels.mendDamaged = [this, &session] { return mendPictures(session); };
    if (!document.layers.document()) co_return;
    const std::vector<ImageLayer*> missing = layersWithoutPixels(session.context());
    if (files.isFileDamaged || !missing.empty()) tellDamage(session, leftOut);
    // A whole file that has no pixels of any layer doesn't make its layers lost; they just have no
    // picture yet.
    if (!read.savedLayers.empty() || read.isFileDamaged)
        for (const ImageLayer* layer : missing) session.context().pixels.markLost(layer->id);

    // The reload returns at once when its factor equals the working resolution, so that has to say
    // first what the pixels really are. A file saved at a quarter, with a preference of 1, then
    // goes on to look for finer pictures.
    document.layers.setWorkingResolution(derivedWorkingResolution(document.layers, session.context().pixels));
    co_await reloadLayersAtResolution(session, workingResolutionOf(preferences_));
    // Needed even after the reload, which has several early returns that load no images.
    if (alive) co_await loadVisibleImages(session);
}

/// All damaged pictures at once, since the artwork is read for them. Until then each layer keeps its own, so that one that
/// is deleted meanwhile can come back.
Task<> ProjectLoader::mendPictures(EditorSession& session) {
    const WeakGuard alive = session.watch();
    const EditorContext& context = session.context();
    // Keeps the records as they are now. The pictures are checked in the background, and by
    // comparing with these it shows afterwards which layers were painted or deleted meanwhile.
    PixelRecords records;
    std::vector<std::pair<int, LayerPixels>> pictures;
    for (const auto& [layer, record] : context.pixels.records()) {
        records[layer] = record;
        pictures.emplace_back(layer, record->pixels());
    }
    const std::vector<int> damaged = co_await runInBackground(damagedOf, std::move(pictures));
    if (!alive || !context.document.layers.document()) co_return;
    const auto isUnchanged = [&](int layer) { return context.pixels.get(layer) == records[layer]; };
    std::vector<WantedPicture> wanted;
    for (const int layer : damaged) {
        const auto* const node = layerAs<ImageLayer>(context.document.layers.layerNodeById(layer));
        if (node && isUnchanged(layer)) wanted.emplace_back(*node, records[layer]->pixels().hash);
    }
    if (wanted.empty()) co_return;

    auto& files = context.document.part<DocumentFileState>();
    // Set before the artwork is tried: the file is damaged whether or not the pictures can be had,
    // and the document has to be saved again in both cases.
    files.isFileDamaged = true;
    files.markModified();
    co_await fillFromArtwork(session, files.artworkPath, std::move(wanted));
    if (!alive || !context.document.layers.document()) co_return;
    for (const int layer : damaged) {
        // A layer that was mended has another record by now and is skipped, as is one that was
        // deleted. What is left still has its damaged record, which the artwork could not replace.
        if (!context.pixels.contains(layer) || !isUnchanged(layer)) continue;
        context.pixels.remove(layer);
        context.pixels.markLost(layer);
    }
    // The artwork was read at the finest resolution wanted, which may be finer than the one on
    // show.
    co_await showPicturesAt(session, context.document.layers.workingResolution());
    if (alive && context.document.layers.document()) tellDamage(session);
}

/// Gives layers the artwork's pictures, where it has them.
Task<> ProjectLoader::fillFromArtwork(EditorSession& session, QString path, std::vector<WantedPicture> wanted) {
    const bool isReadable = !wanted.empty() && co_await isReadableArtwork(path);
    if (!isReadable) co_return;
    // The finest one decides: with pictures read at 1/1 and 1/4, all are read at 1/1, so none
    // comes back coarser than it was.
    const int factor = std::ranges::min(wanted, {}, &WantedPicture::readAt).readAt;
    try {
        co_await takeFromArtwork(session, path, factor, std::move(wanted));
    } catch (...) {
        // A failure is not passed on, because the callers find out by themselves which layers
        // still have no picture.
        logCurrentError("loadProject: the artwork of missing pictures");
    }
}

/// The same at 1/`factor` of their size. Layers that have got others meanwhile keep those.
Task<> ProjectLoader::takeFromArtwork(EditorSession& session, QString path, int factor,
                                      std::vector<WantedPicture> wanted) {
    const WeakGuard alive = session.watch();
    const EditorContext& context = session.context();
    // Layers are matched by number and place as they were when reading began. If the tree has
    // changed since, the whole result is dropped.
    const int revision = context.document.layers.documentRevision();
    PixelRecords before;
    for (const WantedPicture& picture : wanted) before[picture.layer] = context.pixels.get(picture.layer);
    std::map<int, LayerPixels> pictures = co_await readWantedPictures(workers_, path, factor, std::move(wanted));
    if (!alive || context.document.layers.documentRevision() != revision) co_return;
    auto& files = context.document.part<DocumentFileState>();
    for (auto& [id, pixels] : pictures) {
        LayerNode* const layer = context.document.layers.layerNodeById(id);
        if (!layer || context.pixels.get(id) != before[id]) continue;
        layer->downsampleFactor = factor;
        // Has to be asked before putRecord(), which replaces the record in question.
        if (files.isSaved(id, finestOf(context.pixels.get(id)))) files.markModified();  // the file has a coarser one
        context.pixels.putRecord(id, std::make_shared<LayerPixelRecord>(std::move(pixels)));
    }
}

void ProjectLoader::tellDamage(EditorSession& session, const QStringList& leftOut) {
    const auto& files = session.context().document.part<DocumentFileState>();
    QStringList texts;
    if (files.isFileDamaged) texts.push_back(documentMessages().theProjectFileIsDamagedItStays());
    texts += leftOut;
    if (const std::vector<ImageLayer*> missing = layersWithoutPixels(session.context()); !missing.empty())
        texts.push_back(documentMessages().thePicturesOfTheseLayersAreMissing(namesOf(missing)));
    const QString text = texts.join(u' ');
    // Logged in any case, since there may be no notice centre. The key below needs the path, which
    // load() has set by then.
    logLine("loadProject", text);
    const Notice notice{
        .message = text, .level = AppNoticeKind::warning, .key = QStringLiteral("damaged-") + files.path()};
    if (notices_) notices_->showNotice(notice);
}

/// A project that has neither layers nor artwork yet leaves the session empty. Gives texts about what was left out.
Task<QStringList> ProjectLoader::install(EditorSession& session, ProjectBundle bundle) {
    const WeakGuard alive = session.watch();
    const EditorContext& context = session.context();
    std::optional<LayerDocument> tree = layerTreeOf(bundle);
    // A project without a layer tree of its own gets the one of its artwork, read at the session's
    // working resolution.
    if (!tree && !bundle.psdPath.isEmpty()) {
        LayeredArtwork artwork =
            co_await loadPsdArtwork(workers_, bundle.psdPath, context.document.layers.workingResolution());
        if (!alive) co_return QStringList();
        tree = std::move(artwork.document);
    }
    // Comes after the artwork was read, so that an exception from there leaves the earlier
    // document alone. From here on a failure empties the session instead.
    session.resetSession();
    if (!tree) co_return QStringList();
    try {
        const auto upload = [&](int layer, const LiveMeshRecord&) { uploadNewMesh(context, layer); };
        openProject(context.document, context.pixels, sections_, bundle, std::move(*tree), upload);
        std::erase_if(bundle.depthMaps,  // of deleted layers, whose ids are given again
                      [&](const auto& map) { return !context.document.layers.layerNodeById(map.first); });
        if (bundle.depthManifest && !bundle.depthMaps.empty()) {
            try {
                co_await installBundleDepthMaps(context.document.part<DepthStore>(), *bundle.depthManifest,
                                                bundle.depthMaps);
            } catch (...) {
                // Depth is not worth refusing a project for: it is left out, and the user is told
                // through the texts returned below.
                logCurrentError("loadProject: depth");
                bundle.isDepthDamaged = true;
            }
        }
        if (!alive) co_return QStringList();
        // Can't be done earlier, since openProject() first has to put the bundle's own pixels in
        // the store for the gaps to show.
        co_await fillFromArtwork(session, bundle.psdPath, missingPictures(context, bundle));
        if (!alive) co_return QStringList();
        const std::vector<ImageLayer*> layers = pixelLayers(context.document.layers.document()->rootLayers);
        context.document.selection.select(layers.empty() ? std::nullopt : std::optional(layers.front()->id));
    } catch (...) {
        if (alive) session.resetSession();  // half a document must not be saved
        throw;
    }
    QStringList leftOut;
    if (bundle.isDepthDamaged) leftOut += documentMessages().itsDepthPicturesWereLeftOut();
    std::vector<const LayerNode*> shapeless;
    // Names the layers whose mesh was left out, as far as they are in the document.
    for (const BundleLayerRecord& layer : bundle.layers)
        if (const LayerNode* node = context.document.layers.layerNodeById(layer.layerId); node && layer.isMeshLeftOut)
            shapeless.push_back(node);
    if (!shapeless.empty()) leftOut += trackerMessages().couldNotReadNames(namesOf(shapeless));
    co_return leftOut;
}

Task<bool> ProjectLoader::isAllInArtwork(EditorSession& session) {
    const EditorContext& context = session.context();
    const QString path = context.document.part<DocumentFileState>().artworkPath;
    std::vector<WantedPicture> all;
    // Asks by the finest picture of each layer, not by the smaller one that may be on show.
    // Records whose number is no image layer in the tree don't count.
    for (const auto& [id, record] : context.pixels.records())
        if (const auto* layer = layerAs<ImageLayer>(context.document.layers.layerNodeById(id)))
            all.emplace_back(*layer, finestOf(record)->pixels().hash);
    const bool isReadable = co_await isReadableArtwork(path);
    // Without readable artwork the answer is true just when there is nothing to look for.
    if (!isReadable) co_return all.empty();
    try {
        constexpr int kSmall = 8;  // only which ones there are counts
        // Counted first, because the call below takes the list over.
        const std::size_t count = all.size();
        const std::map<int, LayerPixels> found = co_await readWantedPictures(workers_, path, kSmall, std::move(all));
        co_return found.size() == count;
    } catch (...) {
        logCurrentError("isAllInArtwork");
        co_return false;
    }
}

Task<> ProjectLoader::reloadLayersAtResolution(EditorSession& session, int factor) {
    const WeakGuard alive = session.watch();
    const EditorContext& context = session.context();
    LayerModel& layers = context.document.layers;
    // Zero and negative factors mean full size.
    factor = std::max(factor, 1);
    if (factor == layers.workingResolution()) co_return;
    // With no document there are no pictures to change. The number is kept for later, when
    // install() reads artwork at it.
    if (!layers.document()) co_return layers.setWorkingResolution(factor);
    const QString path = context.document.part<DocumentFileState>().artworkPath;
    const LoadingScope loading(session);
    const bool hasArtwork = co_await isReadableArtwork(path);
    if (!alive || !layers.document()) co_return;
    // Going finer may still work without artwork, since a picture shown smaller has its finest one
    // behind it: 8 wide on show can become 32 again.
    if (!hasArtwork && factor > layers.workingResolution()) co_return;

    QString refusal;
    try {
        std::vector<WantedPicture> wanted;
        for (const ImageLayer* layer : layersCoarserThan(context, factor))
            wanted.emplace_back(*layer, finestOf(context.pixels.get(layer->id))->pixels().hash);
        if (hasArtwork && !wanted.empty()) co_await takeFromArtwork(session, path, factor, std::move(wanted));
        if (!alive || !layers.document()) co_return;
        // Asked anew, since the artwork may have helped some layers. Those that remain are named
        // to the user.
        const std::vector<ImageLayer*> coarse = layersCoarserThan(context, factor);
        if (!coarse.empty()) tellCoarse(path, namesOf(coarse));
        // If no layer can reach the factor, the working resolution stays too. With two of three
        // layers too coarse, the third one is still shown finer.
        if (!coarse.empty() && coarse.size() == context.pixels.records().size()) co_return;
        co_await showPicturesAt(session, factor);
        if (!alive || !layers.document()) co_return;
        // Set last, so that an exception on the way leaves the old number, and a later call with
        // the same factor tries again instead of returning early.
        layers.setWorkingResolution(factor);
        co_await loadVisibleImages(session);
        co_return;
    } catch (...) {
        refusal = documentMessages().couldNotOpenTheFileError(currentErrorText());
    }
    if (alive) reportLoadRefused(notices_, refusal, path);
}

void ProjectLoader::tellCoarse(const QString& path, const QString& names) {
    const Notice notice{.message = documentMessages().theseLayersStayCoarse(names),
                        .level = AppNoticeKind::warning,
                        .key = QStringLiteral("coarse-") + path};
    if (notices_) notices_->showNotice(notice);
}

}  // namespace quillo
