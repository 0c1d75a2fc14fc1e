/*
 * Shows the state of the cage tool as a card of four sections and turns taps and slider moves into
 * calls on that tool. The panel keeps no state of its own: each build reads the tool, the
 * selection and the document afresh, and what it reads is watched so that the card follows
 * changes. Whether a cage is being built, and whether it is being outlined, decides what the first
 * two sections hold; the mirror and overlay rows are the same in both cases.
 */
#include "app/tools/cage/cage_section.h"

#include <cmath>

#include "app/document/commands/layer_changes.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/mirror_switch.h"
#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/editor_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/rig/mesh/remesh_service.h"
#include "app/tools/cage/cage_builder_tool.h"
#include "app/tools/common/mirroring.h"
#include "app/tools/common/shaping_hints.h"
#include "app/tools/settings/tool_rows.h"
#include "app/ui/kit/number_slider.h"
#include "app/ui/kit/tool_card.h"

namespace quillo {

// The tool is looked up once and kept by reference, so the session and its parts must outlive the
// panel.
CageSection::CageSection(EditorContext& session) : session_(session), tool_(session.part<CageBuilderTool>()) {}

// The watches stand before the rows, which read these sources without watching them again; a row
// that reads something new needs a watch here or, as in mirrorRows, its own.
View CageSection::build() {
    watch(tool_);
    watch(session_.document.selection);
    watch(session_.document.meshes);
    watch(session_.document.part<LayerChanges>().changed);  // a mesh that was made anew
    watch(session_.document.layers.looks().revision());
    const CanvasMessages say = canvasMessages();
    // As many sections in every state: the cards beside this one keep their places while a cage is built.
    const bool outlines = tool_.isBuilding() && tool_.isOutlining();
    const double width = 1.5 * appThemeTokensOf(this).sizes.rackNarrow;  // of three buttons, or of sliders with their values
    return view<KToolCard>(
        {.title = say.cage(),
         .key = "cage",
         .sections = {
             toolSection({.title = editorMessages().build(),
                          .width = KToolWidth::narrow,
                          .minWidth = width,
                          .elastic = true,
                          .content = buildRows(),
                          .padded = false}),
             toolSection({.title = outlines ? say.autoBoundaryTitle() : say.points(),
                          .width = KToolWidth::narrow,
                          .minWidth = width,
                          .elastic = true,
                          .content = outlines ? outlineRows() : pointRows(),
                          .padded = false,
                          .rows = outlines}),
             toolSection({.title = say.mirror(),
                          .width = KToolWidth::narrow,
                          .elastic = true,
                          .content = mirrorRows(),
                          .rows = true,
                          .startsClosed = true}),
             toolSection({.title = commonMessages().visualise(),
                          .width = KToolWidth::narrow,
                          .elastic = true,
                          .content = overlayRows(),
                          .rows = true,
                          .startsClosed = true}),
         }});
}

// Gives one of two sets of rows: status, commit and cancel while a cage is built, otherwise the
// buttons that start, edit or delete one. The breakpoint button is shared by both.
View CageSection::buildRows() {
    const CanvasMessages say = canvasMessages();
    const CommonMessages common = commonMessages();
    // Has three states: no value when no point can be marked, which disables the button and makes
    // its tooltip ask for a point, else whether the point is a breakpoint now, which picks the
    // label.
    const std::optional<bool> isBreakpoint = tool_.isBreakpoint();
    // Called within this build, so it may refer to locals. The tap handler runs later and
    // therefore captures only this.
    const auto breakpoint = [&] {
        return KStripAction{.label = isBreakpoint.value_or(false) ? say.unbreak() : say.breakpoint(),
                            .tooltip = isBreakpoint ? say.markTheSelectedNodeAsABreakpoint() : say.selectAPointFirst(),
                            .enabled = isBreakpoint.has_value(),
                            .onTap = [this] { tool_.toggleBreakpoint(); }};
    };
    const auto strip = [](std::vector<KStripAction> actions) { return view<KActionStrip>({.actions = std::move(actions)}); };
    if (tool_.isBuilding()) {
        // True for a pose layer, which gets an extra hint. An id of -1 stands for no layer.
        const bool turns = layerAs<PoseLayerNode>(session_.document.layers.layerNodeById(tool_.layer().value_or(-1)));
        // Taken once, so the status line and the commit button agree on the counts.
        const int nodes = int(tool_.build().nodes.size()), edges = int(tool_.build().edges.size());
        return column({statusLine(this, motionMessages().nodesNodesEdgesEdges(nodes, edges)),
                       strip({breakpoint(),
                              {.label = common.commit(),
                               .tooltip = edges ? QString() : say.joinNodesFirst(),
                               .enabled = nodes >= 2 && edges >= 1,
                               .onTap = [this] { tool_.commitBuild(); }},
                              {.label = common.cancel(), .onTap = [this] { tool_.cancelBuild(); }}}),
                       hintRow(this, say.clickToPlaceNodesCtrlClickToJoin()),
                       hintRow(this, turns ? say.drawItAroundAllThatTurns() : QString()),
                       hintRow(this, hintForBending(session_))});
    }
    const bool hasCage = tool_.cage() != nullptr;
    const bool hasLayer = tool_.layer().has_value();
    // Both labels lead to the same call; only the wording tells that a cage exists already.
    return column({strip({{.label = hasCage ? say.replaceCage() : say.newCage(),
                           .enabled = hasLayer,
                           .onTap = [this] { tool_.startNew(); }},
                          {.label = say.autoBoundary(),
                           .enabled = tool_.canOutline(),
                           .onTap = [this] { tool_.startOutline(); }}}),
                   when(hasCage, [&] {
                       // Editing and deleting need a cage, so this strip depends on hasCage and
                       // not on the layer alone.
                       return strip({breakpoint(),
                                     {.label = say.editCage(), .onTap = [this] { tool_.startEditing(); }},
                                     {.label = say.deleteCage(), .onTap = [this] { tool_.deleteCage(); }}});
                   }),
                   hintRow(this, hasLayer ? hintForBending(session_) : say.selectALayerToGiveItACage())});
}

// Shown only while an outline is being made. Both sliders change the outline through setOutline,
// and their upper ends grow with the document.
View CageSection::outlineRows() {
    // Taken from the selection and not from the tool; -1 stands for nothing selected.
    const int layer = session_.document.selection.firstId().value_or(-1);
    const AdaptiveMeshSettings settings = session_.part<RemeshService>().settingsOf(layer);
    const LayerDocument* const document = session_.document.layers.document();
    // The side of a square with the document's area: 1600 by 900 gives 1200, so padding can reach
    // at least 180 and spacing 420. The cast comes before the product, which could overflow an
    // int. Without a document it is 0, and the upper ends come from the settings.
    const double side = document ? std::sqrt(double(document->width) * document->height) : 0;
    return column({alignedSliders(
        this, {{.label = commonMessages().padding(),
                .value = tool_.outlinePadding(),
                .min = 1,
                .max = std::max(0.15 * side, settings.highest.padding),
                .format = {.decimals = 0},
                .logarithmic = true,
                .onChanged = [this](double padding) { tool_.setOutline(padding, tool_.outlineSpacing()); }},
               {.label = canvasMessages().spacing(),
                .value = tool_.outlineSpacing(),
                .min = settings.lowest.minSpacing,
                .max = std::max(0.35 * side, settings.highest.maxSpacing),
                .format = {.decimals = 1},
                .logarithmic = true,
                .onChanged = [this](double spacing) { tool_.setOutline(tool_.outlinePadding(), spacing); }}})});
}

// Serves a build and a finished cage alike; what counts as selected differs between them.
View CageSection::pointRows() {
    const CanvasMessages say = canvasMessages();
    const bool builds = tool_.isBuilding();
    // Stays 0 during a build, which keeps the fill button disabled and its count slider hidden.
    const std::size_t selected = !builds && tool_.cage() ? tool_.selectedPoints().size() : 0;
    // A build removes its current node, a finished cage its selected points.
    const bool canRemove = builds ? tool_.build().current.has_value() : selected > 0;
    // A missing cage is the first thing to solve, so it replaces the given reason, except during a
    // build, which needs no cage yet.
    const auto whyNot = [&](const QString& why) { return builds || tool_.cage() ? why : say.noCageOnThisLayer(); };
    return column({view<KActionStrip>({.actions = {{.label = commonMessages().remove(),
                                                    .tooltip = canRemove ? commonMessages().deleteSelected()
                                                                         : whyNot(say.selectAPointFirst()),
                                                    .enabled = canRemove,
                                                    .onTap = [this] { tool_.deletePoints(); }},
                                                   {.label = say.fill(),
                                                    .tooltip = builds || selected == 2 ? say.fillNodesBetweenTheTwoSelected()
                                                                                       : whyNot(say.selectTwoPointsFirst()),
                                                    .enabled = selected == 2,
                                                    .onTap = [this] { tool_.fillPoints(); }}}}),
                   when(selected == 2, [&] {
                       // The slider deals in doubles; whole steps and no decimals make it a count
                       // from 1 to 20.
                       return view<KNumberSlider>({.label = say.fillCount(),
                                                   .value = double(tool_.fillCount()),
                                                   .min = 1,
                                                   .max = 20,
                                                   .step = 1,
                                                   .format = {.decimals = 0},
                                                   .onChanged = [this](double count) { tool_.setFillCount(count); }});
                   }),
                   when(!builds && tool_.cage() && selected == 0,
                        [&] { return hintRow(this, say.dragPointsToShapeTheLayer()); })});
}

View CageSection::mirrorRows() {
    auto& mirror = session_.document.part<MirrorSwitch>();
    // Watched here because no other rows read the mirror.
    watch(mirror.on);
    watch(mirror.axis);
    watch(mirror.centre);
    const QPointF centre = mirrorCentre(session_.document);
    // A vertical axis is placed by its x, the other by its y: a centre of (320, 200) shows 320 or
    // 200.
    const double position = mirror.axis.value() == MirrorAxis::vertical ? centre.x() : centre.y();
    // The reference is to a part of the document, not to a local, so the handler can still use it
    // after this call.
    return column({checkRow(this, canvasMessages().mirror(), mirror.on.value(), [&mirror](bool on) { mirror.on.set(on); }),
                   valueRow(this, commonMessages().position(), QString::number(position, 'f', 0))});
}

View CageSection::overlayRows() {
    using enum CageBuilderTool::Overlay;
    // The handler ignores the new state of the box and flips the overlay instead, which fits as
    // long as the box shows what the tool reports. The overlay is captured by value because the
    // handler outlives this call.
    const auto check = [this](QString label, CageBuilderTool::Overlay overlay) {
        return checkRow(this, std::move(label), tool_.shows(overlay), [this, overlay](bool) { tool_.toggle(overlay); });
    };
    return column({check(commonMessages().displacement(), Displacement), check(commonMessages().classify(), Classify),
                   check(canvasMessages().bind(), Bind)});
}

}  // namespace quillo
