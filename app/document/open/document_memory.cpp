/*
 * Adds up, for each session, the bytes of its layers' pixels, mesh arrays, cached images and the
 * engine's rig. The figures are taken afresh from the session's context at each call; nothing is
 * kept between calls.
 */
#include "app/document/open/document_memory.h"

#include <set>

#include "app/document/model/document_state.h"
#include "app/document/model/layer_image_cache.h"
#include "app/document/model/layer_pixel_store.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/editor_session.h"
#include "app/engine/session/engine_session_holder.h"

namespace quillo {

namespace {

template <class Value>
qint64 bytesOf(const std::vector<Value>& values) {
    // Counts the elements in use, not the capacity that the vector may have reserved.
    return qint64(values.size() * sizeof(Value));
}

DocumentMemoryUse memoryUseOf(const EditorContext& context) {
    DocumentMemoryUse use;
    for (const auto& [layer, record] : context.pixels.records()) {
        // The finest record may be the layer's own; the set then holds it once, and its bytes are
        // not counted twice.
        for (const LayerPixelRecordPtr& kept : std::set{record, finestOf(record)})
            use.pixels += kept->pixels().raw.size() + kept->pixels().compressed.size();
        // A layer whose image is not in the cache adds nothing.
        if (const QImage* image = context.images.image(layer)) use.textures += image->sizeInBytes();
    }
    for (const auto& [layer, mesh] : context.document.meshes.all())
        use.liveMeshes +=
            bytesOf(mesh->vertices()) + bytesOf(mesh->uvs()) + bytesOf(mesh->indices()) + bytesOf(mesh->restVertices());
    // Without a running engine the count stays 0.
    if (LiveEngine* const engine = context.engine.engine())
        use.rigSolvers = context.engine.bindings().Engine_RigMemoryBytes(engine);
    return use;
}

}  // namespace

DocumentMemoryUse& DocumentMemoryUse::operator+=(const DocumentMemoryUse& other) {
    pixels += other.pixels;
    liveMeshes += other.liveMeshes;
    rigSolvers += other.rigSolvers;
    textures += other.textures;
    return *this;
}

std::vector<DocumentMemoryUse> sampleDocumentMemory(const std::vector<EditorSession*>& sessions) {
    std::vector<DocumentMemoryUse> uses;
    for (EditorSession* session : sessions) uses.push_back(memoryUseOf(session->context()));
    return uses;
}

}  // namespace quillo
