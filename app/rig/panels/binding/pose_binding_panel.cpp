/*
 * Shows which layers can be bound to the selected pose layer and which already are, and starts the
 * binding and unbinding. Each build stores the pose layer's id first, because the candidates, both
 * sections and the row buttons go by it. The candidates come from the canvas picks while the pick
 * tool is active and from the selection otherwise. Buttons change the document or the tool, not
 * the lists: those are read anew when something watched changes.
 */
#include "app/rig/panels/binding/pose_binding_panel.h"

#include <algorithm>

#include "app/document/model/document_state.h"
#include "app/document/model/layer_image_cache.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/workspace_port.h"
#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/binding/layer_binding.h"
#include "app/rig/binding/pose_bind_pick_tool.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/panels/parts/layer_picture.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/pictures.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/tool_card.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/lazy_list.h"

namespace quillo {

PoseBindingPanel::PoseBindingPanel(EditorContext& session)
    : session_(session), document_(session.document), picks_(session.part<PoseBindPicks>()) {}

// Picking has no flag of its own: it lasts as long as the workspace has the pick tool, so choosing
// another tool elsewhere ends it here, too.
bool PoseBindingPanel::isPicking() const { return session_.workspace.tool() == AppTool::poseBindPick; }

// While picking, the selection doesn't count at all, even if there are no picks yet. The result
// depends on poseLayer_, so build() has to set that before.
std::vector<int> PoseBindingPanel::candidates() const {
    const OrderedSet<int>& chosen = isPicking() ? picks_.value() : document_.selection.selectedIds();
    return layersToBind(document_, {chosen.begin(), chosen.end()}, poseLayer_);
}

View PoseBindingPanel::build() {
    // Watched before the early return below, so that the panel also leaves its hint when a pose
    // layer gets selected.
    watch(document_.selection);
    watch(document_.layers);
    watch(document_.part<PoseBindings>().changed());
    watch(picks_);
    watch(session_.workspace);
    watch(session_.images);
    // Only the first selected layer can be the pose. With 1 and 2 selected and 1 a pose layer, 1
    // is the target and 2 is left as a candidate.
    const std::optional<int> selected = document_.selection.firstId();
    const LayerNode* const layer = selected ? document_.layers.layerNodeById(*selected) : nullptr;
    const PoseMessages say = poseMessages();
    if (!layerAs<PoseLayerNode>(layer))
        return view<KToolCard>(
            {.title = say.poseBind(),
             .key = "pose-bind",
             .sections = {toolSection(
                 {.title = say.bind(),
                  .content = view<KText>(
                      {.text = say.pickOrSelectImageLayersToBind(), .style = &TextStyleSet::smallMuted, .maxLines = 0})})}});
    poseLayer_ = layer->id;
    return view<KToolCard>({.title = say.poseBind(), .key = "pose-bind", .sections = {bindSection(), boundSection()}});
}

View PoseBindingPanel::bindSection() {
    const PoseMessages say = poseMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const bool picking = isPicking();
    const std::vector<int> layers = candidates();
    const QString hint = picking ? say.clickLayersOnTheCanvasToBind() : say.noLayersToBindSelectLayersOr();
    // Only the first toggle is ever shown as on; the second acts as a button to stop and is
    // enabled just while picking. The list, the tooltip's count and the enabled state of the bind
    // button come from the same candidates, so they agree within one build.
    return toolSection({
        .title = say.bind(),
        .content = column(
            {view<KSegmentedToggles<bool>>(
                 {.segments = {{.value = true, .label = say.selectLayers(), .tooltip = say.clickLayersOnTheCanvasToBind()},
                               {.value = false, .label = canvasMessages().stopPicking(), .enabled = picking}},
                  .selected = picking ? std::vector{true} : std::vector<bool>(),
                  .onToggle = [this](bool start) { pick(start); }}),
             layers.empty() ? row({.padding = {theme.spacing.sm, theme.spacing.sm}},
                                  {view<KText>({.text = hint, .style = &TextStyleSet::smallMuted, .maxLines = 0}).expand()})
                            : view<LazyList>({.count = int(layers.size()),
                                              .rowHeight = theme.sizes.row,
                                              .row = [this, layers](int i) { return layerRow(layers[std::size_t(i)], false); }})
                                  .expand()}),
        .footer = view<KActionStrip>({.actions = {{.label = say.bind(),
                                                   .tooltip = layers.empty()
                                                                  ? say.pickOrSelectImageLayersToBind()
                                                                  : say.bindCountLayerSToThisPose(int(layers.size())),
                                                   .enabled = !layers.empty(),
                                                   .onTap = [this] { bindAll(); },
                                                   .color = layers.empty() ? QColor() : theme.colors.textPrimary}}}),
        .padded = false,
    });
}

View PoseBindingPanel::boundSection() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    // The row callback holds a copy of these ids, because the list asks for rows after this
    // function has returned.
    const std::vector<int> bound = document_.part<PoseBindings>().ownersOf(poseLayer_);
    return toolSection({
        .title = poseMessages().boundLayers(),
        .content = bound.empty()
                       ? row({.padding = {theme.spacing.sm, theme.spacing.sm}},
                             {view<KText>({.text = poseMessages().noLayersBoundYet(),
                                           .style = &TextStyleSet::smallMuted,
                                           .maxLines = 0})
                                  .expand()})
                       : view<LazyList>({.count = int(bound.size()),
                                         .rowHeight = theme.sizes.row,
                                         .row = [this, bound](int i) { return layerRow(bound[std::size_t(i)], true); }})
                             .expand(),
        .padded = false,
    });
}

// Serves both lists; only a bound layer gets the button that unbinds it.
View PoseBindingPanel::layerRow(int id, bool isBound) {
    const LayerNode* const layer = document_.layers.layerNodeById(id);
    // A binding can name an id that the tree lacks, since unknown ids may be bound. Its row stays
    // empty.
    if (!layer) return {};
    const QString name = layer->name.isEmpty() ? documentMessages().layerNumber(id) : layer->name;
    Views trailing{view<KImageTile>({.side = appThemeTokensOf(this).sizes.row - 4,
                                     .image = layerPicture(session_, id),
                                     .label = name})};
    if (isBound)
        trailing.add(view<KIconButton>({.icon = "x",
                                        .tooltip = commonMessages().remove(),
                                        .size = KIconSize::small,
                                        .onTap = [this, id] { unbindChildLayer(session_, id, poseLayer_); }}));
    return view<KRow>({.title = name, .trailing = std::move(trailing)}).key(id);
}

// Works as a switch: a start while already picking goes back to the select tool, as a stop does.
void PoseBindingPanel::pick(bool start) {
    session_.workspace.chooseTool(start && !isPicking() ? AppTool::poseBindPick : AppTool::select);
}

// Reads the candidates anew when tapped. With 1, 3 and 7 as candidates and 7 a unified image, the
// order becomes 7, 1, 3: the stable partition moves unified images to the front and otherwise
// keeps the order.
void PoseBindingPanel::bindAll() {
    std::vector<int> layers = candidates();
    // Its members can't be bound beside a unified image.
    std::ranges::stable_partition(layers, [this](int id) {
        return layerAs<UnifiedImageLayer>(document_.layers.layerNodeById(id)) != nullptr;
    });
    // The layers have to be read before the tool changes: after pick(false), candidates() would go
    // by the selection instead of the picks.
    spawn(bindChildLayers(session_, std::move(layers), poseLayer_), "PoseBindingPanel");
    if (isPicking()) pick(false);
}

}  // namespace quillo
