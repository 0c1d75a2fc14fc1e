/*
 * Puts together the context menu of a layer row. It first settles which layers the menu is about,
 * then adds entries by what these allow: remeshing, and for several layers a pose or unified
 * layer. The entries run later, so they refer to the session and carry their own copies of the
 * ids; longer work is spawned as a task.
 */
#include "app/document/panels/layers/layer_menu.h"

#include <algorithm>

#include "app/base/task.h"
#include "app/document/clipboard/layer_edit_service.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/workspace_port.h"
#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/rig/mesh/mesh_layer_builder.h"
#include "app/rig/mesh/remesh_service.h"

namespace quillo {

namespace {

// Takes the ids by value, since they must live in the coroutine after the menu is gone. The
// builder is a reference and has to outlive the task. The bool result is dropped.
Task<> unify(MeshLayerBuilder& builder, std::vector<int> images) {
    Task<bool> made = builder.createUnifiedImage(std::move(images));
    co_await std::move(made);
}

}  // namespace

QString renameKey(const EditorContext& session) {
    return session.workspace.workspace() == AppMode::rig ? QString() : QStringLiteral("F2");
}

std::vector<KMenuItem> layerMenu(EditorContext& session, int layer, std::function<void()> rename) {
    const CanvasMessages say = canvasMessages();
    const LayerSelection& selection = session.document.selection;
    const OrderedSet<int>& selected = selection.selectedIds();
    // A row outside the selection stands for itself: with 1 and 2 selected, a menu on 3 has only 3
    // as its target.
    const bool several = selected.size() > 1 && selected.contains(layer);
    const std::vector<int> targets = several ? std::vector<int>(selected.begin(), selected.end()) : std::vector{layer};
    std::vector<int> meshable;
    std::copy_if(targets.begin(), targets.end(), std::back_inserter(meshable),
                 [&](int id) { return session.part<RemeshService>().canRemesh(id); });

    std::vector<KMenuItem> items{
        {.label = commonMessages().rename(),
         .shortcut = renameKey(session),
         .onTap = std::move(rename)},
        {.label = commonMessages().copy(), .onTap = [&session] { session.part<LayerEditService>().copyLayer(); }},
        {.label = documentMessages().deleteLayer(),
         .onTap = [&session] { session.part<LayerEditService>().deleteSelectedLayers(); }},
    };
    if (!meshable.empty()) {
        // Counts what can be remeshed, not what is selected: of three layers with one meshable,
        // the wording is for one.
        const bool all = meshable.size() > 1;
        items.push_back(menuSeparator());
        items.push_back({.label = all ? say.remeshAllCustom() : say.remeshCustom(), .onTap = [&session, meshable] {
                             // The selection is narrowed first, so that the mesh tool opens on the
                             // meshable layers alone. The tool comes last, after the workspace it
                             // is used in.
                             session.document.selection.setAll(OrderedSet<int>(meshable.begin(), meshable.end()));
                             session.workspace.enterWorkspace(AppMode::image);  // only there can a mesh be worked on
                             session.workspace.chooseTool(AppTool::mesh);
                         }});
        items.push_back({.label = all ? say.remeshAllAdaptiveDefault() : say.remeshAdaptiveDefault(),
                         .onTap = [&session, meshable] {
                             spawn(session.part<RemeshService>().remeshLayers(meshable), "LayersPanel: remesh");
                         }});
    }
    // The entries from here on make one layer out of several.
    if (!several) return items;

    items.push_back(menuSeparator());
    items.push_back({.label = documentMessages().createPoseLayer(),
                     .onTap = [&session] { session.workspace.chooseTool(AppTool::poseSelect); }});
    // Other kinds in the selection are passed over, not refused: two images and a group still
    // offer a unified layer, made of the two images.
    std::vector<int> images;
    std::copy_if(targets.begin(), targets.end(), std::back_inserter(images),
                 [&](int id) { return layerAs<ImageLayer>(session.document.layers.layerNodeById(id)) != nullptr; });
    if (images.size() > 1)
        items.push_back({.label = documentMessages().createUnifiedLayer(), .onTap = [&session, images] {
                             spawn(unify(session.part<MeshLayerBuilder>(), images), "LayersPanel: unify");
                         }});
    return items;
}

}  // namespace quillo
