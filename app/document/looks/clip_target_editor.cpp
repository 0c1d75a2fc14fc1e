/*
 * Keeps one pick at a time: the layer, the images it stands for, and the clip targets each had
 * before. While it lasts, every change of the selection is written straight into the looks, so the
 * document itself holds the preview. finish() turns the difference into a single undo step, while
 * cancel() writes the old targets back. Both go through end(), which closes the pick before
 * anything else happens.
 */
#include "app/document/looks/clip_target_editor.h"

#include <utility>

#include "app/document/commands/command_stack.h"
#include "app/document/commands/compound_command.h"
#include "app/document/commands/layer_look_command.h"
#include "app/document/model/document_state.h"
#include "app/document/project/document_file_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/workspace_port.h"

namespace quillo {

namespace {

/// Only images have pixels to be clipped, and to be clipped to: groups and unified images stand for those that they
/// are made of.
void addImages(const LayerModel& layers, const LayerNode* layer, OrderedSet<int>& images) {
    if (const auto* group = layerAs<GroupLayer>(layer)) {
        for (const auto& child : group->children) addImages(layers, child.get(), images);
    } else if (const auto* unified = layerAs<UnifiedImageLayer>(layer)) {
        for (const int member : unified->memberLayerIds)
            if (layerAs<ImageLayer>(layers.layerNodeById(member))) images.insert(member);
    } else if (layerAs<ImageLayer>(layer)) {
        images.insert(layer->id);
    }
}

}  // namespace

// Whatever needs open edits to end finishes the pick, and so does a change to another workspace
// than the one it began in. Without a pick, finish() does nothing.
ClipTargetEditor::ClipTargetEditor(EditorContext& context)
    : context_(context),
      finishWhenAsked_(context.commands.openEditsMustEnd().listen([this] { finish(); })),
      finishWhenLeft_(context.workspace.listen([this] {
          if (pick_ && pick_->workspace != context_.workspace.workspace()) finish();
      })) {}

ValueNotifier<std::vector<int>>& ClipTargetEditor::targetsOf(int image) const {
    return context_.document.layers.looks().clipTargetsOf(image);
}

void ClipTargetEditor::start(int layer) {
    if (this->layer() == layer) return;
    // Puts the targets of an earlier pick back before any are read below. This happens even if the
    // new layer turns out to have no images.
    cancel();
    // Comes before `pick_` is set, so a finish() that it sets off can't end the new pick.
    context_.commands.commitOpenEdits();
    OrderedSet<int> images;
    addImages(context_.document.layers, context_.document.layers.layerNodeById(layer), images);
    if (images.empty()) return;
    Pick pick{layer, context_.workspace.workspace(), {},
              context_.document.selection.listen([this] { followSelection(); })};
    // The targets are remembered before followSelection() writes the first new ones; cancel() and
    // the undo step depend on that.
    for (const int image : images) pick.images.push_back({image, targetsOf(image).value()});
    pick_ = std::move(pick);
    // The listener hears only of later changes, so what is selected already is taken up here.
    followSelection();
    notifyListeners();
}

/// No image is clipped to itself.
void ClipTargetEditor::addTargets(int layer, OrderedSet<int>& targets) const {
    addImages(context_.document.layers, context_.document.layers.layerNodeById(layer), targets);
    // Takes out all images of the pick, not just one: if a unified image is made of 4 and 5,
    // neither can be clipped to the other. Needs a pick to be on.
    for (const Clipped& clipped : pick_->images) targets.erase(clipped.image);
}

bool ClipTargetEditor::canBePicked(int layer) const {
    if (!pick_) return true;
    OrderedSet<int> targets;
    addTargets(layer, targets);
    return !targets.empty();
}

void ClipTargetEditor::followSelection() {
    OrderedSet<int> targets;
    for (const int id : context_.document.selection.selectedIds()) addTargets(id, targets);
    // All images of the pick get the same list. With no usable target left they show their old
    // ones again, so finishing then changes nothing.
    for (const auto& [image, before] : pick_->images)
        show(image, targets.empty() ? before : std::vector<int>(targets.begin(), targets.end()));
}

/// The document has changed, though its undo step comes only at the end: an autosave holds what is seen.
void ClipTargetEditor::show(int image, const std::vector<int>& targets) {
    // The same targets again don't mark the document as modified.
    if (targetsOf(image).value() == targets) return;
    targetsOf(image).set(targets);
    context_.document.part<DocumentFileState>().markModified();
}

/// The artist goes on with the layer that was clipped.
std::optional<ClipTargetEditor::Pick> ClipTargetEditor::end() {
    // Emptied first, so that a call coming back here finds no pick and ends nothing twice.
    auto pick = std::exchange(pick_, std::nullopt);
    if (!pick) return {};
    // Stops listening before the selection changes below. Otherwise followSelection() would run
    // with `pick_` already empty.
    pick->selection = {};
    // The layer may have gone while the pick was on.
    if (context_.document.layers.layerNodeById(pick->layer)) context_.document.selection.select(pick->layer);
    return pick;
}

void ClipTargetEditor::finish() {
    const auto pick = end();
    if (!pick) return;
    std::vector<std::unique_ptr<DocumentCommand>> commands;
    for (const auto& [image, before] : pick->images) {
        // The looks already hold the result, so it is read from there. If 3 had [4] and now has
        // [4, 7], the command gets both lists; equal lists give no command.
        const std::vector<int> after = targetsOf(image).value();
        if (after.empty()) targetsOf(image).set(before);
        else if (after != before)
            commands.push_back(std::make_unique<SetClipTargetsCommand>(context_.document, image, before, after));
    }
    // One compound command, so a unified image with many members is still undone in one step.
    if (!commands.empty()) context_.commands.push(std::make_unique<CompoundCommand>(std::move(commands)));
    notifyListeners();
}

void ClipTargetEditor::cancel() {
    const auto pick = end();
    if (!pick) return;
    // Written back directly, without a command: a cancelled pick leaves no undo step.
    for (const auto& [image, before] : pick->images) targetsOf(image).set(before);
    notifyListeners();
}

void ClipTargetEditor::clear(int layer) {
    // The pick may be for this very layer; only after it is cancelled is `before` what the layer
    // had without the preview.
    cancel();
    const std::vector<int> before = targetsOf(layer).value();
    if (before.empty()) return;
    context_.commands.push(
        std::make_unique<SetClipTargetsCommand>(context_.document, layer, before, std::vector<int>()));
}

void ClipTargetEditor::reset() {
    // Just forgets the pick: targets and selection stay as they are, and no command is made.
    if (std::exchange(pick_, std::nullopt)) notifyListeners();
}

}  // namespace quillo
