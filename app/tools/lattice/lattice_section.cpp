/*
 * Builds the card of the lattice tool: what the lattice applies to, its rows and columns, a hint,
 * and the buttons that end a deformation. The card keeps no values of its own; it reads them from
 * the tool on each build and writes changes straight back. It watches the tool and the parts of
 * the document that it reads, so that a change in them can bring the card up to date.
 */
#include "app/tools/lattice/lattice_section.h"

#include "app/document/commands/layer_changes.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/rig/model/mesh_store.h"
#include "app/tools/common/shaping_hints.h"
#include "app/tools/lattice/lattice_warp_tool.h"
#include "app/tools/settings/tool_rows.h"
#include "app/ui/kit/tool_card.h"

namespace quillo {

LatticeSection::LatticeSection(EditorContext& session) : session_(session), tool_(session.part<LatticeWarpTool>()) {}

View LatticeSection::build() {
    watch(tool_);
    watch(session_.document.selection);
    watch(session_.document.meshes);
    watch(session_.document.part<LayerChanges>().changed);  // a mesh that was made anew
    watch(session_.document.layers.looks().revision());
    const auto& cages = watch(session_.document.part<MeshStore>());
    const std::optional<int> layer = session_.document.selection.firstId();
    // Only the first selected layer counts; a cage on another selected layer does not help.
    const bool hasCage = layer && cages.firstCageOfLayer(*layer);
    const CanvasMessages say = canvasMessages();
    QString hint = hasCage ? hintForBending(session_) : say.selectALayerWithACageFirst();
    // The call to draw a lasso comes last: it shows only when a cage exists, hintForBending() has
    // nothing to say and no deformation is under way.
    if (hint.isEmpty() && !tool_.isDeforming()) hint = say.drawAroundThePartToBend();
    // Both steppers share the limits of WarpGrid. Each setter passes the other dimension as the
    // tool has it at that moment, so changing the rows does not bring back an older number of
    // columns.
    const auto size = [this](QString label, int value, auto set) {
        return stepperRow(this, {.label = std::move(label),
                                 .value = value,
                                 .min = WarpGrid::kFewest,
                                 .max = WarpGrid::kMost,
                                 .onChanged = set});
    };
    // The edit is fetched from the tool at the tap and not kept from the build, so the buttons act
    // on the one the tool has then.
    const auto commit = [this] { tool_.edit().commit(); };
    const auto cancel = [this] { tool_.edit().cancel(); };
    return view<KToolCard>(
        {.title = say.lattice(),
         .key = "lattice",
         .sections = {toolSection(
             {.title = say.deformMode(),
              .content = column({
                  view<KSegmentedChoice<LatticeApplyMode>>(
                      {.segments = {{.value = LatticeApplyMode::inverse,
                                     .label = documentMessages().image(),
                                     .tooltip = say.latticeShapesTheImageCageDeltasAre()},
                                    {.value = LatticeApplyMode::direct,
                                     .label = say.cage(),
                                     .tooltip = say.latticeMovesTheLassoedCageHandlesThemselves()}},
                       .value = tool_.applyMode(),
                       .onChanged = [this](LatticeApplyMode mode) { tool_.setApplyMode(mode); }}),
                  size(say.rows(), tool_.rows(), [this](int rows) { tool_.setSize(rows, tool_.columns()); }),
                  size(say.cols(), tool_.columns(), [this](int columns) { tool_.setSize(tool_.rows(), columns); }),
                  hintRow(this, hint),
              }),
              .footer = when(tool_.isDeforming(),
                             [&] {
                                 // Shown only while the tool is deforming, so neither button is
                                 // offered without a deformation to end.
                                 return view<KActionStrip>({.actions = {{.label = commonMessages().commit(), .onTap = commit},
                                                                        {.label = commonMessages().cancel(), .onTap = cancel}}});
                             }),
              .padded = false})}});
}

}  // namespace quillo
