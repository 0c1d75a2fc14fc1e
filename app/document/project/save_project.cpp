/*
 * Gathers an open document into a ProjectBundle that can be written without the document.
 * ContentCollector goes through the layers in file order and adds a record with mesh and texture
 * for those that have either. collectBundleContent then adds the file state, the sections, the
 * depth maps and the mocap data. Alongside the bundle it returns the pixel records whose bytes are
 * included and the edit count, with which the caller can later mark exactly this state as saved.
 */
#include "app/document/project/save_project.h"

#include <stdexcept>

#include "app/document/model/document_state.h"
#include "app/document/model/layer_pixel_store.h"
#include "app/stage/model/depth/depth_store.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {

namespace {

BundleMesh meshOf(const LiveMeshRecord& mesh) {
    // A mesh without rest vertices is written with its current ones as the rest shape.
    return {.restVertices = mesh.restVertices().empty() ? mesh.vertices() : mesh.restVertices(),
            .vertices = mesh.vertices(),
            .uvs = mesh.uvs(),
            .indices = {mesh.indices().begin(), mesh.indices().end()}};
}

/// The layers in the order of the file: those with pixels, pose layers, unified images.
std::vector<const LayerNode*> layersToWrite(const LayerList& roots) {
    std::vector<const LayerNode*> layers;
    for (const ImageLayer* layer : pixelLayers(roots)) layers.push_back(layer);
    for (const LayerKind kind : {LayerKind::pose, LayerKind::unifiedImage})
        forEachLayer(roots, [&](const LayerNode& layer) {
            if (layer.kind() == kind) layers.push_back(&layer);
        });
    return layers;
}

// Holds references to the document, the pixels and the options, so it must not outlive the call
// that made it.
class ContentCollector {
public:
    ContentCollector(DocumentState& document, const LayerPixelStore& pixels, const BundleSaveOptions& options)
        : document_(document), pixels_(pixels), files_(document.part<DocumentFileState>()), options_(options) {}

    /// A layer is in the file when it has a mesh or pixels.
    void addLayer(const LayerNode& layer) {
        BundleLayerRecord record{.layerId = layer.id, .texture = {.width = layer.width, .height = layer.height}};
        const auto mesh = document_.meshes.of(layer.id);
        if (mesh) record.mesh = meshOf(*mesh);
        // A layer may be shown with a reduced picture; the finest one is what belongs in the file.
        const LayerPixelRecordPtr pixels = layer.kind() == LayerKind::image ? finestOf(pixels_.get(layer.id)) : nullptr;
        if (record.mesh.vertices.empty() && !pixels) return;
        if (pixels) addPixels(layer.id, pixels, record.texture);
        content.bundle.layers.push_back(std::move(record));
    }

    ProjectContent content;

private:
    void addPixels(int layer, const LayerPixelRecordPtr& pixels, LayerPixels& texture) {
        // With textures included, everything is written. Otherwise a picture is written only if
        // changedTexturesOnly is set and the file state doesn't know this record as saved.
        const bool isWritten =
            options_.includeTextures || (options_.changedTexturesOnly && !files_.isSaved(layer, pixels));
        // Replaces the size taken from the layer with that of the picture, which can be smaller.
        texture = pixels->pixels();
        if (isWritten) {
            content.pixels[layer] = pixels;
        } else {
            // Only the bytes go. The size stays in the record, and the picture can be filled in
            // from the project file on recovery.
            texture.raw.clear();
            texture.compressed.clear();
        }
    }

    DocumentState& document_;
    const LayerPixelStore& pixels_;
    const DocumentFileState& files_;
    const BundleSaveOptions& options_;
};

}  // namespace

ProjectContent collectBundleContent(DocumentState& document, const LayerPixelStore& pixels,
                                    const ProjectSections& sections, const BundleSaveOptions& options) {
    if (!document.layers.document()) throw std::logic_error("no document is open");
    const auto& files = document.part<DocumentFileState>();
    const auto& depth = document.part<DepthStore>();

    ContentCollector collector(document, pixels, options);
    for (const LayerNode* layer : layersToWrite(document.layers.document()->rootLayers)) collector.addLayer(*layer);
    ProjectContent content = std::move(collector.content);
    // Taken together with the content, so edits made while the file is being written still count
    // as unsaved.
    content.edits = files.edits();

    ProjectBundle& bundle = content.bundle;
    bundle.psdPath = files.artworkPath;
    if (!files.projectId.isEmpty()) bundle.projectId = files.projectId;
    bundle.cloudProjectId = files.cloudProjectId.value();
    bundle.recoveryOf = options.recoveryOf;
    bundle.cover = files.cover.value();
    // Fills both the sections and lateSections. It has to come before the calibration section is
    // emptied below, since assigning the sections would bring the pairs back.
    bundle.sections = sections.write(document, bundle.lateSections);
    bundle.depthManifest = depthManifestToJson(depth);
    bundle.depthMaps = depthPngsOf(depth);
    if (options.includeMocap) {
        bundle.tracker = document.part<MocapLibrary>().data();
    } else {
        bundle.sections["calibrationPairs"] = Json::array();
    }
    return content;
}

}  // namespace quillo
