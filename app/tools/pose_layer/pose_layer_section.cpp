/*
 * Builds the pose layer tool's card: spacing sliders with the create and cancel actions, and a
 * preview of the resulting density. The card holds no values itself; the sliders write to the
 * tool's form, whose changes come back as notifications of the tool and rebuild the card. Creating
 * runs as a spawned task on that form, and its label and availability follow the form's state.
 */
#include "app/tools/pose_layer/pose_layer_section.h"

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/viewport.h"
#include "app/engine/context/workspace_port.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/tools/mesh/mesh_density_preview.h"
#include "app/tools/mesh/spacing_sliders.h"
#include "app/tools/pose_layer/pose_layer_tool.h"
#include "app/tools/settings/tool_rows.h"
#include "app/ui/kit/tool_card.h"

namespace quillo {

PoseLayerSection::PoseLayerSection(EditorContext& session) : session_(session), tool_(session.part<PoseLayerTool>()) {}

View PoseLayerSection::build() {
    watch(tool_);
    watch(session_.document.selection);
    // For the preview alone, whose zoom is taken from the canvas scale.
    watch(session_.viewport);
    // Used during this build only. The handlers ask the tool for its form when they run, because a
    // change of selection may have replaced it by then.
    PoseLayerForm& form = tool_.form();
    // The form is passed as an argument instead of being captured: a coroutine keeps its
    // parameters in its frame, but the captures of a lambda die with the temporary lambda object,
    // which would be gone once the task resumes. The reference stays good while the form is busy,
    // as the tool does not drop a busy form.
    const auto build = [this] { spawn([](PoseLayerForm& form) -> Task<> { co_await form.build(); }(tool_.form()), "PoseLayerSection"); };
    const auto cancel = [this] { session_.workspace.chooseTool(AppTool::select); };
    return view<KToolCard>(
        {.title = documentMessages().poseLayer(),
         .key = "pose",
         .sections = {
             toolSection({.title = documentMessages().poseLayer(),
                          .elastic = true,
                          .content = column({spacingSliders(this, form.settings(), form.spacing(),
                                                            [this](const MeshSpacing& spacing) { tool_.form().setSpacing(spacing); })}),
                          .footer = view<KActionStrip>(
                              {.actions = {{.label = form.isBusy() ? commonMessages().creating() : documentMessages().createPoseLayer(),
                                            .tooltip = form.canBuild() ? QString() : canvasMessages().selectTwoOrMoreLayers(),
                                            .enabled = form.canBuild(),
                                            .onTap = build},
                                           {.label = commonMessages().cancel(), .onTap = cancel}}}),
                          .rows = true}),
             toolSection({.title = commonMessages().preview(),
                          .width = KToolWidth::narrow,
                          .content = view<MeshDensityPreview>({.engine = &session_.engine.bindings(),
                                                               .spacing = form.spacing(),
                                                               .zoom = std::max(session_.viewport.scale(), kLeastPreviewZoom)})}),
         }});
}

}  // namespace quillo
