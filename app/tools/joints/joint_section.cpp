/*
 * Builds the card from which the phase of the joint tool is chosen and its selected joints are
 * deleted. Phases are written to JointRigStore, where the tool reads them, so card and tool share
 * that state and do not call each other for it. What build() reads from the document decides which
 * choices are enabled, which hint is shown and whether the delete button appears.
 */
#include "app/tools/joints/joint_section.h"

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/rig/model/mesh_store.h"
#include "app/tools/common/shaping_hints.h"
#include "app/tools/joints/joint_chain_tool.h"
#include "app/tools/joints/joint_rig_edits.h"
#include "app/tools/settings/tool_rows.h"
#include "app/ui/kit/tool_card.h"

namespace quillo {

namespace {

QString hintForPhase(RotationToolPhase phase) {
    const MotionMessages say = motionMessages();
    switch (phase) {
        case RotationToolPhase::placeAnchor: return say.clickWhereTheChainHangs();
        case RotationToolPhase::placing: return say.clickToHangTheNextNode();
        case RotationToolPhase::binding: return say.selectANodeThenItsCagePoints();
        // Idle gives an empty string, which leaves the row without a hint.
        case RotationToolPhase::idle: break;
    }
    return {};
}

}  // namespace

JointSection::JointSection(EditorContext& session) : session_(session), tool_(session.part<JointChainTool>()) {}

View JointSection::build() {
    watch(tool_);
    auto& rigs = watch(session_.document.part<JointRigStore>());
    const RotationToolPhase phase = rigs.phase();
    // Choosing the phase that is already on turns it off: a second tap on binding goes back to
    // idle. The store is asked at the time of the tap, not when the card was built.
    const auto choose = [&rigs](RotationToolPhase chosen) {
        rigs.setPhase(chosen == rigs.phase() ? RotationToolPhase::idle : chosen);
    };
    const std::vector<int> selected = tool_.selectedJoints();
    const JointRig* const rig = rigs.activeRigId() ? rigs.rig(*rigs.activeRigId()) : nullptr;
    // Deleting takes dependent joints along, so the count has to include them. In a chain of
    // three, joint 0 gives 3 of 3 and the tooltip warns; joint 1 gives 2 of 3 and it does not.
    const bool deletesAll = rig && !selected.empty() && withDependentJoints(*rig, selected).size() == rig->joints.size();
    watch(session_.document.meshes);
    watch(session_.document.layers.looks().revision());
    const auto& cages = watch(session_.document.part<MeshStore>());
    const std::optional<int> layer = session_.document.selection.firstId();
    const LayerNode* const node = layer ? session_.document.layers.layerNodeById(*layer) : nullptr;
    const bool hasLayer = node && node->kind() != LayerKind::group;
    // Only binding needs a cage. Joints can be laid on a layer without one, so the other phases do
    // not ask for it.
    const bool lacksCage = hasLayer && phase == RotationToolPhase::binding && !cages.firstCageOfLayer(*layer);
    // The first obstacle wins: no layer or no cage, then what hintForSelectedLayer() reports. The
    // hint of the phase is shown only when this one is empty.
    const QString hint = !node || lacksCage ? canvasMessages().selectALayerWithACageFirst() : hintForSelectedLayer(session_);
    return view<KToolCard>(
        {.title = canvasMessages().rotation(),
         .key = "rotation",
         .sections = {toolSection(
             {.title = canvasMessages().rotation(),
              .width = KToolWidth::regular,
              .elastic = true,
              .content = column(
                  {choiceStrips<RotationToolPhase>(
                       {{{.value = RotationToolPhase::placeAnchor, .label = motionMessages().addAnchor(), .enabled = hasLayer}},
                        {{.value = RotationToolPhase::placing, .label = motionMessages().placeNodes(), .enabled = hasLayer}},
                        {{.value = RotationToolPhase::binding, .label = motionMessages().binding(), .enabled = hasLayer}}},
                       phase, choose),
                   hintRow(this, hint.isEmpty() ? hintForPhase(phase) : hint)}),
              .footer = when(hint.isEmpty() || !selected.empty(),
                             [&] {
                                 // With no hint in the way the strip also shows when no joint is
                                 // selected, but its button is disabled then. The tap skips the
                                 // isActive() test that deleteSelection() makes.
                                 return view<KActionStrip>(
                                     {.actions = {{.label = canvasMessages().deleteNode(),
                                                   .tooltip = deletesAll ? canvasMessages().deletesTheWholeChain() : QString(),
                                                   .enabled = !selected.empty(),
                                                   .onTap = [this] { tool_.deleteSelectedJoints(); }}}});
                             }),
              .padded = false})}});
}

}  // namespace quillo
