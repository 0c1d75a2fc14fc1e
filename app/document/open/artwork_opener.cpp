/*
 * Reads artwork, makes it the session's document and waits for the images of its visible layers.
 * The three public roads differ only in the reader and the resolution that they hand to open().
 * That awaits the reading, then lets install replace the document, its meshes, pixels and
 * selection in one go without waiting. The session may end during each wait, so its guard is asked
 * before the session is touched again.
 */
#include "app/document/open/artwork_opener.h"

#include "app/base/guarded.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_pixel_store.h"
#include "app/document/open/engine_meshes.h"
#include "app/document/open/layered_artwork.h"
#include "app/document/open/visible_images.h"
#include "app/document/project/document_file_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/editor_session.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/l10n/document_messages.h"
#include "app/notices/notice_centre.h"
#include "app/rig/mesh/layer_mesh_sync.h"
#include "app/settings/database/preferences_store.h"

namespace quillo {

namespace {

/// A document that takes the place of another must not be saved over its file; a session without one may have the
/// path of a project that is about to begin.
void leaveFile(DocumentState& document) {
    if (document.layers.document()) document.part<DocumentFileState>().reset();
}

/// Every layer begins with a grid of its own size.
void createMesh(const EditorContext& context, const ImageLayer& layer) {
    // The grid has to exist under the same id and size in the engine and in the document before
    // the sync can work on the two.
    context.engine.meshes.createGridMesh(layer.id, layer.width, layer.height);
    context.document.meshes.create(layer.id, layer.width, layer.height);
    LayerMeshSync sync(context.document, context.engine);
    sync.pullMesh(layer.id);
    sync.pushMesh(layer.id);
}

void install(EditorSession& session, const QString& path, int resolution, LayeredArtwork artwork) {
    const EditorContext& context = session.context();
    DocumentState& document = context.document;
    // Looks for the old document, so it must run before setDocument puts the new one in its place.
    leaveFile(document);
    session.resetSession();
    document.layers.setWorkingResolution(resolution);
    document.layers.setDocument(std::move(artwork.document));

    const std::vector<ImageLayer*> layers = pixelLayers(document.layers.document()->rootLayers);
    for (const ImageLayer* layer : layers) createMesh(context, *layer);
    for (auto& [layer, pixels] : artwork.pixels)
        context.pixels.putRecord(layer, std::make_shared<LayerPixelRecord>(std::move(pixels)));
    document.selection.select(layers.empty() ? std::nullopt : std::optional(layers.front()->id));
    document.part<DocumentFileState>().artworkPath = path;
}

}  // namespace

Task<bool> ArtworkOpener::openPsdDocument(EditorSession& session, QString path) {
    // The same number goes to the reader and to the document, so that the pixels and the working
    // resolution agree.
    const int resolution = workingResolutionOf(preferences_);
    return open(session, path, resolution, loadPsdArtwork(workers_, path, resolution));
}

Task<bool> ArtworkOpener::importPngFolderInto(EditorSession& session, QString folder) {
    return open(session, folder, 1, loadPictureFolder(folder));
}

Task<bool> ArtworkOpener::loadPictureAsDocument(EditorSession& session, QString path) {
    return open(session, path, 1, loadPicture(path));
}

Task<bool> ArtworkOpener::open(EditorSession& session, QString path, int resolution, Task<LayeredArtwork> reading) {
    const WeakGuard alive = session.watch();
    const LoadingScope loading(session);
    QString error;
    try {
        LayeredArtwork artwork = co_await std::move(reading);
        // Nothing of the session has been changed up to here: if the reading throws, the old
        // document stays.
        if (!alive) co_return false;
        // From here on the old document is lost, so a failure empties the session before the outer
        // handler reports it.
        try {
            install(session, path, resolution, std::move(artwork));
        } catch (...) {
            session.resetSession();  // half a document must not be saved
            throw;
        }
        co_await loadVisibleImages(session);
        // loadVisibleImages also returns when the session has ended, which counts as not opened.
        co_return bool(alive);
    } catch (...) {
        error = currentErrorText();
    }
    if (alive) reportLoadRefused(notices_, documentMessages().couldNotOpenTheFileError(error), path);
    co_return false;
}

}  // namespace quillo
