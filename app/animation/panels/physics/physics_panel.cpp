/*
 * Shows the soft body of the selected layer as a card of four sections: its nodes, a test of its
 * response, a pad for frequency and damping, and sliders for the rest. Values are read from the
 * physics editor at each build and written back either to the body's shared parameters or, while
 * the focused node has values of its own, to all selected nodes. Pad and sliders send many small
 * changes and then commit them once with finishChange(). Checkboxes and pasting have no such end
 * and pass Change::whole instead.
 */
#include "app/animation/panels/physics/physics_panel.h"

#include <QClipboard>
#include <QGuiApplication>

#include "app/animation/panels/physics/physics_tune_view.h"
#include "app/animation/physics/physics_editor.h"
#include "app/animation/physics/physics_settings_block.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/rig/model/mesh_store.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/choice_rows.h"
#include "app/ui/kit/pads.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/tool_card.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

// As the least width of its section, this also sets how much room the dock wins when that section
// is closed.
constexpr double kTuneViewWidth = 460;  // its sliders stand side by side, with their figures beside them
constexpr double kPadWidth = 200;

}  // namespace

PhysicsPanel::PhysicsPanel(EditorContext& session) : session_(session), editor_(session.part<PhysicsEditor>()) {}

// Decides where the pad and the sliders read and write. A focused node without overrides does not
// count, so its user still edits the values of the whole body.
bool PhysicsPanel::isNodeMode() const {
    const PhysicsNode* const node = editor_.focusedNode();
    return node && node->hasOverrides();
}

View PhysicsPanel::build() {
    watch(editor_);
    const PhysicsModel* const body = editor_.model();
    // One node alone has nothing to be linked to, so the test view waits for a second one, and
    // until then the section tells how to go on.
    const bool canTune = body && body->nodes.size() >= 2;
    // The same sections in every state: the cards beside this one keep their places when a body is begun.
    return view<KToolCard>(
        {.title = motionMessages().physics(),
         .key = "physics",
         .sections = {nodeSection(),
                      toolSection({.title = commonMessages().response(),
                                   .width = KToolWidth::flex,
                                   .minWidth = kTuneViewWidth,
                                   .content = canTune ? widget<PhysicsTuneView>(
                                                            [this] { return std::make_unique<PhysicsTuneView>(session_); })
                                                      : view<KEmptyState>({.icon = "spline",
                                                                           .message = howToBegin()}),
                                   .padded = false}),
                      padSection(), settingsSection()}});
}

// Watching the mesh store here rebuilds the panel when a cage is added or removed, which is why
// this method is not const. Without a layer the store is not even asked, and the dereference on
// the right is reached only with one.
bool PhysicsPanel::hasCage() {
    return editor_.layer() && watch(session_.document.part<MeshStore>()).firstCageOfLayer(*editor_.layer());
}

// The steps are checked in the order the user must take them: a layer, then a cage on it, then
// nodes.
QString PhysicsPanel::howToBegin() {
    const MotionMessages say = motionMessages();
    if (!editor_.layer()) return say.selectALayerToGiveItPhysics();
    return hasCage() ? say.placeNodesWithACtrlClick() : say.selectALayerWithACage();
}

// ---- The node ----

View PhysicsPanel::nodeSection() {
    const MotionMessages say = motionMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const PhysicsModel* const body = editor_.model();
    const PhysicsNode* const node = editor_.focusedNode();
    const auto check = [&](QString label, bool value, Callback<void(bool)> change, QString hint = {}) {
        return row({.gap = theme.spacing.sm, .padding = {theme.spacing.sm, 0, theme.spacing.xs, 0}},
                   {view<KCheckRow>({.label = std::move(label), .value = value, .onChanged = std::move(change)}),
                    view<KText>({.text = std::move(hint), .style = &TextStyleSet::smallMuted}).expand()})
            .height(theme.sizes.row);
    };
    Views rows;
    // Here the check tells whether a node is focused along with the handle, so switching it gives
    // physics to handles or takes it away.
    if (editor_.focusedHandle())
        rows.add(check(say.physicsHandle(), editor_.focusedNode() != nullptr,
                       [this](bool on) { editor_.setPhysicsOnHandles(on); },
                       node ? say.removePhysicsFromHandle() : say.addPhysicsToHandle()));
    if (body)
        rows.add(check(say.simulate(), editor_.params().enabled, [this](bool on) {
            // The parameters are copied, changed in one field and handed back together, so the
            // other values stay as they are.
            PhysicsParams params = editor_.params();
            params.enabled = on;
            editor_.applyParams(params, PhysicsEditor::Change::whole);
        }));
    if (node) {
        rows.add(check(say.pinned(), node->fixed,
                       [this](bool on) {
                           // The check shows the focused node, but the change goes to every
                           // selected node, so a mixed selection becomes uniform.
                           editor_.applyToSelectedNodes([on](PhysicsNode& edited) { edited.fixed = on; },
                                                        PhysicsEditor::Change::whole);
                       },
                       say.drivenByTheRigNotSimulated()));
        // This switches isNodeMode(), and with it the target of the pad and the sliders.
        rows.add(check(say.ownValues(), node->hasOverrides(), [this](bool on) { editor_.setOwnSettings(on); },
                       node->hasOverrides() ? say.backToTheCageValues() : say.giveThisNodeItsOwnValues()));
    }
    // Each cage handle counts as one, and an owner, if there is one, as one more: two handles and
    // an owner give 3. Without a node the count is 0.
    const int bound = node ? int(node->handles.size()) + node->ownedBy.has_value() : 0;
    QString hint;
    // The first obstacle wins: no node or no cage comes before binding, and binding before the
    // reminder that nothing is bound. A pinned node with no binding gets no hint.
    if (!node || !hasCage()) hint = howToBegin();
    else if (editor_.isBinding()) hint = say.clickCageNodesToBindPressAgain();
    else if (bound == 0 && !node->fixed) hint = say.bindThisNodeToCageNodes();  // until then it carries nothing
    if (!hint.isEmpty())
        rows.add(row({.padding = {theme.spacing.sm, theme.spacing.xs}},
                     {view<KText>({.text = hint, .style = &TextStyleSet::smallMuted, .maxLines = 0}).expand()}));

    // Stays empty without a node, so the section then has no footer.
    View bind;
    if (node) {
        const bool isBinding = editor_.isBinding();
        // A toggle with a single segment: its index 0 is selected exactly while binding is on, and
        // the index passed to onToggle therefore says nothing new.
        bind = view<KSegmentedToggles<int>>(
            {.segments = {{.label = isBinding ? say.binding() : say.bindCount(bound),
                           .tooltip = isBinding ? say.clickCageNodesToBindPressAgain() : say.bindThisNodeToCageNodes()}},
             .selected = isBinding ? std::vector<int>{0} : std::vector<int>{},
             .onToggle = [this](int) { editor_.toggleBindMode(); }});
    }
    return toolSection({.title = say.physics(),
                        .width = KToolWidth::regular,
                        .elastic = true,
                        .content = column(std::move(rows)),
                        .footer = std::move(bind),
                        .padded = false});
}

// ---- The pad ----

View PhysicsPanel::padSection() {
    const MotionMessages say = motionMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const PhysicsParams shared = editor_.params();
    // Null outside node mode, even when a node is focused, so the points then show the shared
    // values.
    const PhysicsNode* const node = isNodeMode() ? editor_.focusedNode() : nullptr;
    std::vector<KPointPad::Point> points;
    for (const PhysicsPadEntry& entry : physicsPadEntries()) {
        // An entry holds pointers to members, so the same table serves the shared parameters and a
        // node's own values.
        double frequency = shared.*entry.frequency, damping = shared.*entry.damping;
        if (node) {
            // Frequency and damping fall back separately: a node with an own frequency of 4 and no
            // own damping is drawn at 4 with the damping of the body.
            frequency = (node->*entry.ownFrequency).value_or(frequency);
            damping = (node->*entry.ownDamping).value_or(damping);
        }
        // The points keep the order of physicsPadEntries(), because movePoint() gets back only the
        // index of the point and looks its entry up there.
        points.push_back({.x = frequencyToPadX(frequency), .y = dampingToPadY(damping), .label = entry.label()});
    }
    return toolSection({.title = say.corePhysics(),
                        .width = KToolWidth::narrow,
                        .minWidth = kPadWidth,
                        .elastic = true,
                        .content = view<KPointPad>({.points = std::move(points),
                                                    .onMove = [this](int index, QPointF place) { movePoint(index, place); },
                                                    .onEnd = [this](int) { finishChange(); },
                                                    .xLabel = commonMessages().speed(),
                                                    .yLabel = say.bounce(),
                                                    .scaleStrip = kPadOff,
                                                    .stripLabel = commonMessages().off(),
                                                    .color = theme.dynamicCard.styleFor("physics").vertical.text,
                                                    .label = say.physicsPad()})
                                       .enabled(editor_.model() != nullptr)
                                       .expand()});
}

void PhysicsPanel::movePoint(int index, QPointF place) {
    const PhysicsPadEntry& entry = physicsPadEntries()[std::size_t(index)];
    // The inverse of the mapping in padSection(), so a point stays where it was dropped when the
    // pad is rebuilt.
    const FrequencyDamping value = padToFrequencyDamping(place);
    if (isNodeMode()) {
        editor_.applyToSelectedNodes([&](PhysicsNode& node) {
            // Both values are written together, so a node that had only one of them its own has
            // both after a move.
            node.*entry.ownFrequency = value.frequency;
            node.*entry.ownDamping = value.damping;
        });
        return;
    }
    PhysicsParams params = editor_.params();
    params.*entry.frequency = value.frequency;
    params.*entry.damping = value.damping;
    // Sent without Change::whole, since more moves may follow. finishChange() commits when the
    // drag ends.
    editor_.applyParams(params);
}

void PhysicsPanel::finishChange() { editor_.commitEdit(); }

// ---- Settings ----

KNumberSlider::Props PhysicsPanel::slider(const PhysicsSliderSpec& spec) {
    double value = spec.get(editor_.params());
    // A setting without a member for nodes shows the shared value even in node mode, and a node
    // that has not set its own shows it too.
    if (spec.own && isNodeMode()) value = (editor_.focusedNode()->*spec.own).value_or(value);
    // The callback keeps a reference to the spec, so the table it comes from must outlive the
    // slider. A spec with a positive offBelow shows the word for off in place of zero.
    return {.label = spec.label(),
            .value = value,
            .min = spec.min,
            .max = spec.max,
            .format = {.decimals = spec.decimals, .zero = spec.offBelow > 0 ? commonMessages().off() : QString()},
            .onChanged = [this, &spec](double chosen) { setValue(spec, chosen); },
            .onChangeEnd = [this] { finishChange(); }};
}

void PhysicsPanel::setValue(const PhysicsSliderSpec& spec, double value) {
    // Snaps the low end of the range to its minimum, so that off can be hit without aiming: with a
    // minimum of 0 and offBelow at 0.5, a choice of 0.3 becomes 0.
    if (value < spec.offBelow) value = spec.min;
    // The same condition as in slider(), and it has to stay so, or the slider would show one value
    // and set another.
    if (spec.own && isNodeMode()) {
        editor_.applyToSelectedNodes([&](PhysicsNode& node) { node.*spec.own = value; });
        return;
    }
    PhysicsParams params = editor_.params();
    spec.set(params, value);
    editor_.applyParams(params);
}

View PhysicsPanel::settingsSection() {
    const MotionMessages say = motionMessages();
    std::vector<KNumberSlider::Props> sliders;
    // The specs are walked by reference because each slider keeps the address of its own.
    for (const PhysicsSliderSpec& spec : physicsSliderSpecs()) sliders.push_back(slider(spec));
    return toolSection(
        {.title = say.physicsSettings(),
         .width = KToolWidth::regular,
         .elastic = true,
         .content = column({alignedSliders(this, std::move(sliders))}).enabled(editor_.model() != nullptr),
         .footer = view<KActionStrip>(
             {.actions = {{.icon = "copy", .tooltip = say.copyThesePhysicsSettings(), .onTap = [this] { copySettings(); }},
                          {.icon = "clipboard",
                           .tooltip = say.pasteCopiedPhysicsSettingsHere(),
                           .enabled = editor_.model() != nullptr,
                           .onTap = [this] { pasteSettings(); }}}}),
         .rows = true});
}

void PhysicsPanel::copySettings() {
    // The shared parameters are copied even in node mode; values of single nodes are not part of
    // the block. Without a body the clipboard is left alone.
    if (editor_.model()) QGuiApplication::clipboard()->setText(physicsSettingsBlockText(editor_.params()));
}

/// Pasting never switches a layer's physics on or off.
void PhysicsPanel::pasteSettings() {
    // The clipboard may hold anything. Text that can't be read as a settings block gives no
    // parameters, and then nothing is changed.
    std::optional<PhysicsParams> params = parsePhysicsSettingsBlock(QGuiApplication::clipboard()->text());
    if (!params) return;
    // The block may carry its own switch, so it is overwritten before the parameters are applied:
    // a body that is off stays off even if the copied one was on.
    params->enabled = editor_.params().enabled;
    editor_.applyParams(*params, PhysicsEditor::Change::whole);
}

}  // namespace quillo
