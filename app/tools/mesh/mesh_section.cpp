/*
 * Builds the mesh tool's card from the tool's mode and the selection, and starts the remeshing of
 * layers. The card shows the mode choice beside a second section, which is a RemeshForm in remesh
 * mode and a hint otherwise, or when no selected layer can be remeshed. The form keeps its own
 * spacing, fed by the sliders and read by both the density preview and the automesh action. Either
 * remesh action hands the layers to RemeshService and then switches to the select tool.
 */
#include "app/tools/mesh/mesh_section.h"

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/viewport.h"
#include "app/engine/context/workspace_port.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/rig/mesh/remesh_service.h"
#include "app/tools/common/shaping_hints.h"
#include "app/tools/mesh/mesh_density_preview.h"
#include "app/tools/mesh/mesh_tool.h"
#include "app/tools/mesh/spacing_sliders.h"
#include "app/tools/settings/tool_rows.h"
#include "app/ui/kit/tool_card.h"

namespace quillo {

// ---- Making a new mesh ----

RemeshForm::RemeshForm(EditorContext& session, std::vector<int> layers)
    : session_(session),
      layers_(std::move(layers)),
      settings_(session.part<RemeshService>().settingsOf(layers_.front())),
      spacing_(settings_.standard) {}

// The viewport is watched because the preview's zoom follows the canvas scale, with
// kLeastPreviewZoom as its floor: at a scale of 0.5 the preview uses 1.5, at 3 it uses 3.
View RemeshForm::build() {
    watch(session_.viewport);
    const ThemeTokens& theme = appThemeTokensOf(this);
    const auto remesh = [this] { this->remesh(true); };
    const auto reset = [this] { this->remesh(false); };
    const double gap = theme.spacing.sm, line = theme.card.borderWidth;
    return row({row({.padding = {gap, gap, 0, gap}},
                    {view<MeshDensityPreview>({.engine = &session_.engine.bindings(),
                                               .spacing = spacing_,
                                               .zoom = std::max(session_.viewport.scale(), kLeastPreviewZoom)})
                         .expand()})
                    .expand(4),
                // The strip ends with the section: its lower line would double the edge of the dock.
                column({.padding = {0, gap, 0, -line}},
                       {spacingSliders(this, settings_, spacing_,
                                       [this](const MeshSpacing& spacing) {
                                           // The new spacing must be stored and the form rebuilt
                                           // together. The slider handlers hold a copy of the
                                           // spacing they were built with, so without a rebuild
                                           // the next slider moved would start from the old values
                                           // and undo this change. The preview gets its spacing in
                                           // the same rebuild.
                                           spacing_ = spacing;
                                           requestRebuild();
                                       }),
                        spring(),
                        row({.fill = theme.colors.borderSubtle}, {}).height(line),
                        view<KActionStrip>(
                            {.actions = {{.label = canvasMessages().automesh(), .onTap = remesh},
                                         {.label = commonMessages().reset(),
                                          .tooltip = canvasMessages().remeshWithTheAdaptiveDefaultForEach(),
                                          .onTap = reset},
                                         {.label = commonMessages().close(), .onTap = [this] { close(); }}}})})
                    .expand(5)});
}

// With `asChosen` false, `values` stays as default-constructed, so nothing set on the sliders
// reaches the service; that is how the reset action works.
void RemeshForm::remesh(bool asChosen) {
    RemeshValues values;
    // The padding is cut to a whole number, not rounded: 7.9 becomes 7. The other two values keep
    // their fractions.
    if (asChosen)
        values = {.padding = int(spacing_.padding), .minSpacing = spacing_.minSpacing, .maxSpacing = spacing_.maxSpacing};
    // The task is spawned, not awaited, so the tool changes without waiting for the new meshes to
    // be finished.
    spawn(session_.part<RemeshService>().remeshLayers(layers_, values), "RemeshForm");
    close();
}

void RemeshForm::close() { session_.workspace.chooseTool(AppTool::select); }

// ---- The card ----

MeshSection::MeshSection(EditorContext& session) : session_(session), tool_(session.part<MeshTool>()) {}

View MeshSection::modes() {
    const CanvasMessages say = canvasMessages();
    return choiceStrips<MeshToolMode>({{{.value = MeshToolMode::remesh, .label = say.automesh()}},
                                       {{.value = MeshToolMode::rest, .label = say.editRest()}},
                                       {{.value = MeshToolMode::delta, .label = say.editDelta()}}},
                                      tool_.mode(), [this](MeshToolMode mode) { tool_.setMode(mode); });
}

// Expects at least one layer, since both the title and the form read the first one; build() shows
// a hint instead when the list is empty. The form's key is the list of ids, such as "3,5" for
// layers 3 and 5. A form's layers and settings are fixed when it is constructed, so another
// selection needs another form. Order counts too: "5,3" is a different key, as the settings come
// from the first layer.
View MeshSection::remeshSection(const std::vector<int>& layers) {
    QStringList ids;
    for (const int layer : layers) ids << QString::number(layer);
    const auto form = [this, layers] { return std::make_unique<RemeshForm>(session_, layers); };
    const QString title = layers.size() == 1
                              ? canvasMessages().meshLayerLayer(session_.document.layers.layerNodeById(layers.front())->name)
                              : canvasMessages().meshCountLayers(int(layers.size()));
    return toolSection({.title = title,
                        .width = KToolWidth::wide,
                        .elastic = true,
                        .content = widget<RemeshForm>(form).key(ids.join(u',')),
                        .padded = false,
                        .id = QStringLiteral("remesh")});
}

// The layers are watched besides the selection because the title shows a layer's name, and what
// can be remeshed is asked anew on each build.
View MeshSection::build() {
    watch(tool_);
    watch(session_.document.selection);
    watch(session_.document.layers);
    watch(session_.document.layers.looks().revision());
    // Keeps the order of the selection, so the first layer that can be remeshed gives the form its
    // slider limits and standard spacing. Selected layers that cannot be remeshed are left out
    // without a message as long as one other can.
    std::vector<int> layers;
    for (const int layer : session_.document.selection.selectedIds())
        if (session_.part<RemeshService>().canRemesh(layer)) layers.push_back(layer);

    const CanvasMessages say = canvasMessages();
    // An obstacle reported for the selected layer takes the place of the mode's usual advice, so
    // the artist reads why nothing can be done before reading how to do it.
    const auto hint = [&](QString title, QString text) {
        const QString obstacle = hintForSelectedLayer(session_);
        return toolSection({.title = std::move(title),
                            .width = KToolWidth::wide,
                            .elastic = true,
                            .content = hintText(obstacle.isEmpty() ? std::move(text) : obstacle),
                            .id = QStringLiteral("hint")});
    };
    View second;
    switch (tool_.mode()) {
        case MeshToolMode::remesh:
            second = layers.empty() ? hint(say.automesh(), say.selectALayerToRemesh()) : remeshSection(layers);
            break;
        case MeshToolMode::rest: second = hint(say.editRest(), say.dragAVertexToMoveItIn()); break;
        case MeshToolMode::delta: second = hint(say.editDelta(), say.dragAVertexToSculptTheCurrent()); break;
    }
    return view<KToolCard>({.title = say.mesh(),
                            .key = "mesh",
                            .sections = {toolSection({.title = commonMessages().mode(),
                                                      .width = KToolWidth::narrow,
                                                      .content = modes(),
                                                      .padded = false}),
                                         std::move(second)}});
}

}  // namespace quillo
