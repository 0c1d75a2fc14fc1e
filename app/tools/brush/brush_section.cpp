/*
 * Builds the brush card: a choice of modes and sliders for a layer with a cage, otherwise a hint
 * to select one. The card keeps no state of its own. Each control reads the tool's settings,
 * changes one field and hands them back through setSettings; the tool then notifies, and since
 * build watches it, the card is built again with the new values.
 */
#include "app/tools/brush/brush_section.h"

#include "app/document/commands/layer_changes.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/rig/model/mesh_store.h"
#include "app/tools/brush/ffd_brush_tool.h"
#include "app/tools/common/shaping_hints.h"
#include "app/tools/settings/tool_rows.h"
#include "app/ui/kit/number_slider.h"
#include "app/ui/kit/tool_card.h"

namespace quillo {

// Both references are only borrowed, so the session and its tool must outlive the card.
BrushSection::BrushSection(EditorContext& session) : session_(session), tool_(session.part<FfdBrushTool>()) {}

View BrushSection::sliders() {
    const FfdBrushTool::Settings now = tool_.settings();
    // The pointer to a member says which setting a slider shows and changes, so one lambda serves
    // all three.
    const auto slider = [&](QString label, double FfdBrushTool::Settings::*value, double min, double max, NumberFormat format) {
        return KNumberSlider::Props{.label = std::move(label),
                                    .value = now.*value,
                                    .min = min,
                                    .max = max,
                                    .format = std::move(format),
                                    .onChanged = [this, value](double chosen) {
                                        // Read again at the time of the change, not taken from
                                        // `now`, so that a mode or value set since the card was
                                        // built isn't overwritten.
                                        FfdBrushTool::Settings settings = tool_.settings();
                                        settings.*value = chosen;
                                        tool_.setSettings(settings);
                                    }};
    };
    // The order matters, as the lines below hide rows by index. The upper end of the strength,
    // 0.25, equals kMostStrength in the brush tool, by which the colours of its spokes are scaled;
    // change both together.
    std::vector<KNumberSlider::Props> rows{
        slider(commonMessages().size(), &FfdBrushTool::Settings::radius, 10, 200,
               {.decimals = 0, .unit = QStringLiteral(" px")}),
        slider(commonMessages().strength(), &FfdBrushTool::Settings::strength, 0.005, 0.25, {.decimals = 3}),
        slider(canvasMessages().brushDamping(), &FfdBrushTool::Settings::damping, 0.05, 10, {.decimals = 2})};
    // Grab shifts the drawing by the pointer's own way and never reads the strength.
    rows[1].isHidden = now.mode == BrushMode::grab;
    // Damping belongs to the fit of the cage to the drawing; push and pull move the handles
    // without a fit.
    rows[2].isHidden = !worksOnDrawing(now.mode);
    return column({alignedSliders(this, std::move(rows)), hintRow(this, hintForBending(session_))});
}

View BrushSection::build() {
    // All watches come before the early return below, so that the card with the hint is also
    // rebuilt when the selection changes or a cage appears.
    watch(tool_);
    watch(session_.document.selection);
    watch(session_.document.meshes);
    watch(session_.document.part<LayerChanges>().changed);  // a mesh that was made anew
    watch(session_.document.layers.looks().revision());
    const auto& cages = watch(session_.document.part<MeshStore>());
    const CanvasMessages say = canvasMessages();
    const ThemeSizes& sizes = appThemeTokensOf(this).sizes;
    // With several layers selected, the first alone decides, as in the brush tool.
    const std::optional<int> layer = session_.document.selection.firstId();
    if (!layer || !cages.firstCageOfLayer(*layer))
        return view<KToolCard>({.title = say.brush(),
                                .key = "brush",
                                .sections = {toolSection({.title = say.brush(),
                                                          .minWidth = sizes.rackNarrow + sizes.rackRegular,  // as with one
                                                          .elastic = true,
                                                          .content = hintText(say.selectALayerWithACageFirst())})}});

    const BrushMode mode = tool_.settings().mode;
    // Changes the mode alone; radius, strength and damping stay as they were.
    const auto choose = [this](BrushMode chosen) {
        FfdBrushTool::Settings settings = tool_.settings();
        settings.mode = chosen;
        tool_.setSettings(settings);
    };
    return view<KToolCard>(
        {.title = say.brush(),
         .key = "brush",
         .sections = {
             toolSection({.title = commonMessages().mode(),
                          .width = KToolWidth::narrow,
                          .elastic = true,
                          .content = choiceStrips<BrushMode>({{{.value = BrushMode::grab, .label = say.grab()}},
                                                              {{.value = BrushMode::expand, .label = say.expand()},
                                                               {.value = BrushMode::shrink, .label = say.shrink()}},
                                                              {{.value = BrushMode::push, .label = say.pushHandles()}},
                                                              {{.value = BrushMode::pull, .label = say.pullHandles()}}},
                                                             mode, choose),
                          .footer = when(worksOnDrawing(mode),
                                         [&] {
                                             // The button has the tick colour while the tool has
                                             // no basis, and otherwise an invalid QColor, which
                                             // names no colour. The strip is there only for modes
                                             // that work on the drawing, as the others need no
                                             // basis.
                                             const QColor color = tool_.hasBasis() ? QColor() : appThemeTokensOf(this).colors.tick;
                                             return view<KActionStrip>(
                                                 {.actions = {{.label = say.recalibrateBrush(),
                                                               .tooltip = say.captureTheBasisFieldsTheBrushSolves(),
                                                               .onTap = [this] { tool_.recalibrate(); },
                                                               .color = color}}});
                                         }),
                          .padded = false}),
             toolSection({.title = say.brush(), .elastic = true, .content = sliders(), .rows = true}),
         }});
}

}  // namespace quillo
