/*
 * Builds the tool card for the way between two expressions: a graph section with a threshold
 * slider, the pair of faces and a compute button, next to a flexible section that holds the timing
 * curves. The panel keeps only references to parts of the session; input goes straight to the
 * editor or the graph service, and the views read their values back when they are built. The graph
 * section asks the other helpers for their views, and these return nothing when there is no target
 * or no finished graph to tell of.
 */
#include "app/rig/panels/transition/transition_panel.h"

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/model/expressions/expression_keyframe.h"
#include "app/rig/panels/parts/expression_parts.h"
#include "app/rig/panels/transition/timing_profile.h"
#include "app/rig/thumbnails/expression_thumbnails.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/rig/transitions/transition_editor.h"
#include "app/rig/transitions/transition_graph.h"
#include "app/tracker/library/mocap_library.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/number_slider.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

// Both parts are looked up once and kept as references, so the session and its parts have to
// outlive the panel.
TransitionPanel::TransitionPanel(EditorContext& session)
    : session_(session),
      editor_(session.part<TransitionEditor>()),
      graph_(session.part<TransitionGraphService>()) {}

// The graph service and the editor are watched here on behalf of pair() and summary(), which read
// them without a watch of their own. A helper that starts to read another part needs a watch for
// it, here or in itself, as graphSection() does.
View TransitionPanel::build() {
    watch(graph_);
    watch(editor_);
    watch(session_.part<ExpressionThumbnails>());
    return view<KToolCard>(
        {.title = poseMessages().transition(),
         .key = "transition",
         .sections = {graphSection(),
                      toolSection({.title = motionMessages().timingProfile(),
                                   .width = KToolWidth::flex,
                                   .minWidth = appThemeTokensOf(this).sizes.rackFlex,
                                   .content = widget<TimingProfile>([&session = session_] {
                                                  // The capture binds to the session that the member
                                                  // refers to and not to this panel, so the factory
                                                  // needs only the session to be alive when it runs.
                                                  return std::make_unique<TimingProfile>(session);
                                              }).expand(),
                                   .padded = false})}});
}

/// The two expressions as faces with an arrow between them.
Views TransitionPanel::pair() {
    // The name column is 12 wider than the face above it. The arrow gets the height of a face, so
    // in the row aligned to the start it spans the pictures and not the names below them.
    constexpr double kFace = 48, kName = 60;
    const ThemeTokens& theme = appThemeTokensOf(this);
    // Without a target there is no transition to show, and the section leaves the space free. A
    // missing source is allowed: its face then carries the text for no expression instead of a
    // name.
    const ExpressionKeyframe* const target = editor_.target();
    if (!target) return {};
    const ExpressionKeyframe* const source = editor_.source();
    const auto face = [&](const ExpressionKeyframe* expression) {
        return column({.gap = theme.spacing.xs, .align = Align::Center},
                      {expressionThumbnail(session_, expression, kFace),
                       view<KText>({.text = expression ? expression->name : poseMessages().noExpression(),
                                    .style = &TextStyleSet::smallSecondary,
                                    .align = Qt::AlignCenter})})
            .width(kName);
    };
    // Only the target's switches count, since they belong to the way into it; one of the three is
    // enough to bring up the reset button.
    const bool hasSwitches = target->visibilityThreshold || target->blendThreshold || target->clipThreshold;
    Views views;
    views.add(row({.align = Align::Start},
                  {face(source),
                   view<KText>({.text = QStringLiteral("→"), .style = &TextStyleSet::smallMuted}).height(kFace),
                   face(target)}));
    if (hasSwitches)
        views.add(view<KActionStrip>({.actions = {{.label = poseMessages().resetSwitches(),
                                                   .tooltip = poseMessages().unsetTheVisibilityBlendAndClipSwitches(),
                                                   .onTap = [this] { editor_.resetSwitches(); }}}}));
    return views;
}

/// What was found in the clips.
View TransitionPanel::summary() {
    // A running computation hides the summary even if a graph from before is still held, so old
    // counts never stand beside the progress on the button. An edge can stand for several
    // transitions: two edges with counts 3 and 5 are reported as 8 transitions over 2 edges.
    const std::optional<TransitionGraph>& graph = graph_.graph();
    if (!graph || graph_.isBusy()) return {};
    int transitions = 0;
    for (const TransitionGraph::Edge& edge : graph->edges) transitions += edge.count;
    const double side = appThemeTokensOf(this).spacing.sm;
    return row({.padding = side},
               {view<KText>({.text = motionMessages().transitionGraphSummary(graph->frameCount, transitions,
                                                                             qint64(graph->edges.size())),
                             .style = &TextStyleSet::smallMuted,
                             .maxLines = 0})
                    .expand()});
}

View TransitionPanel::graphSection() {
    // Both conditions are watched because they decide whether the button below can be pressed.
    const bool isTrained = watch(session_.part<KernelTrainer>()).isReady();
    const bool hasTakes = !watch(session_.document.part<MocapLibrary>()).data().recordings.empty();
    // This text is the tooltip and also the condition for the button, which is enabled only while
    // nothing is missing. An untrained kernel is named first, so the hint about clips appears only
    // once training is done.
    const QString missing = !isTrained  ? poseMessages().trainTheKernelFirstDiscoverRegionsFit()
                            : !hasTakes ? motionMessages().noClipsLoadedLoadMocapRecordingsFirst()
                                        : QString();
    // The service keeps the threshold as a fraction and the slider shows percent: 0.65 appears as
    // 65, and a move to 70 stores 0.7. Both conversions have to change together. While the service
    // is busy the button shows the frame count and is disabled, so it can't start a second run
    // over the first.
    return toolSection({
        .title = motionMessages().graph(),
        .width = KToolWidth::regular,
        .content = column({view<KNumberSlider>({.label = commonMessages().threshold(),
                                                .value = 100 * graph_.threshold(),
                                                .min = 30,
                                                .max = 95,
                                                .format = {.decimals = 0, .unit = QStringLiteral("%")},
                                                .onChanged = [this](double percent) { graph_.setThreshold(percent / 100); }}),
                           column({.padding = {appThemeTokensOf(this).spacing.sm, 0}}, {pair()}), spring(), summary()}),
        .footer = view<KActionStrip>(
            {.actions = {{.label = graph_.isBusy() ? motionMessages().computingFrames(graph_.frameCount())
                                                   : motionMessages().computeFromClips(),
                          .tooltip = missing,
                          .enabled = !graph_.isBusy() && missing.isEmpty(),
                          .onTap = [this] { spawn(graph_.compute(), "TransitionGraphService"); }}}}),
        .rows = true,
    });
}

}  // namespace quillo
