/*
 * Keeps the items on the stage with their order, selection and size, remembers how those that left
 * stood, and brings the tracked face to them. Frames of the open documents arrive in
 * onTrackerFrame(), which settles on one source session and keeps its frame; showFace() then
 * drives each item or lets go of it. The scene listens to itself, so a notice after a change also
 * runs showFace(). arrangement() and restore() copy the whole stage out and bring it back, and a
 * scene file is loaded through restore() too.
 */
#include "app/stage/scene/stage_scene.h"

#include <algorithm>

#include "app/document/model/document_state.h"
#include "app/document/project/document_file_state.h"
#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/live/editor_ticker.h"
#include "app/stage/scene/scene_file.h"
#include "app/tracker/drive/frame_drive.h"
#include "app/tracker/drive/live_drive.h"
#include "app/tracker/playback/mocap_bridge.h"
#include "app/tracker/playback/mocap_controller.h"

namespace quillo {

namespace {

// How long the last face is held when an empty frame comes while the phone is awaited.
constexpr std::chrono::milliseconds kUntilNextFace{500};

StageSceneItem* asDocument(StageItem* item) { return dynamic_cast<StageSceneItem*>(item); }

/// Empty when the item isn't of a document, or of one never saved.
QString projectPathOf(StageItem& item) {
    const StageSceneItem* const rig = asDocument(&item);
    return rig && rig->isOpen() ? rig->context().document.part<DocumentFileState>().path() : QString();
}

// How large a picture arranged at one size appears in another. Arranged at 1920x1080 and shown in
// 960x1080, it is min(0.5, 1) = 0.5.
double zoomAt(QSizeF size, QSizeF arrangedAt) {
    return std::min(size.width() / arrangedAt.width(), size.height() / arrangedAt.height());
}

/// About the stage's middle, and so that an item stands as it did when the stage is back at a size that it had.
void fit(StageItemState& state, QSizeF from, QSizeF to, QSizeF arrangedAt) {
    // Both sizes are measured against arrangedAt, so going there and back cancels out: narrowing
    // 1920x1080 to 960x1080 gives 0.5, widening it again gives 2. Comparing the two sizes directly
    // would give 0.5 and then 1, and the items would stay small.
    const double zoom = zoomAt(to, arrangedAt) / zoomAt(from, arrangedAt);
    state.position = (state.position - QRectF({}, from).center()) * zoom + QRectF({}, to).center();
    state.scale *= zoom;
}

}  // namespace

void StageArrangement::fitInto(QSizeF next) {
    // The items come first, since fit() needs the old size. arrangedAt stays as it is.
    for (Item& item : items) fit(item.state, size, next, arrangedAt);
    size = next;
}

StageScene::StageScene(Inputs inputs)
    : with_(std::move(inputs)),
      isShown_(with_.isVisible()),
      untilNextFace_("StageScene: face", kUntilNextFace, [this] {
          // Looks again at what the source has by now, as if that frame had just come. The source
          // may have gone in the meantime.
          if (source_) onTrackerFrame(*source_, source_->context().part<MocapController>().currentFrame());
      }) {
    if (with_.documentsChanged) documents_ = with_.documentsChanged->listen([this] { onDocumentsChanged(); });
    // Through this, an item that is added, hidden or changed gets or loses the face without a call
    // of its own.
    itself_ = listen([this] { showFace(); });
    followDocuments();
}

StageScene::~StageScene() = default;

void StageScene::setSize(QSizeF size) {
    // A size of zero would make the zoom zero, and the next resize would divide by it.
    if (size.width() < 1 || size.height() < 1) return;
    fitInto(size);
    resized_.notify(size);
    notifyListeners();
}

void StageScene::fitInto(QSizeF size) {
    for (const auto& item : items_) fit(*item, size_, size, arrangedAt_);
    // Those that left are fitted as well, so that lastStateOf() speaks of the present size.
    for (StageArrangement::Item& item : left_) fit(item.state, size_, size, arrangedAt_);
    size_ = size;
}

FittedContent StageScene::placeFor(QSizeF document) const {
    // The room is the arranged picture at its present zoom, centred, not the whole stage, so a
    // newcomer matches the others. Arranged at 1920x1080 and shown in 960x1080, the room is
    // 960x540 from y 270; a document of 1920x1080 gets scale 0.5 there.
    QRectF room({}, arrangedAt_ * zoomAt(size_, arrangedAt_));
    room.moveCenter(QRectF({}, size_).center());
    const FittedContent fitted = fitCentered(room.size(), document);
    return {fitted.scale, fitted.offset + room.topLeft()};
}

// ---- Items ----

StageItem* StageScene::item(qint64 id) const {
    const auto found = std::ranges::find(items_, id, [](const auto& item) { return item->id(); });
    return found == items_.end() ? nullptr : found->get();
}

StageSceneItem* StageScene::itemFor(const EditorSession& session) const {
    for (const auto& item : items_)
        if (StageSceneItem* const rig = asDocument(item.get()); rig && &rig->session() == &session) return rig;
    return nullptr;
}

bool StageScene::shows(const EditorSession& session) const {
    // With no items the stage stands for the document in front.
    return with_.isVisible() && (items_.empty() ? with_.current() == &session : itemFor(session) != nullptr);
}

StageItem& StageScene::addItem(std::unique_ptr<StageItem> item, bool select) {
    StageItem& added = *items_.emplace_back(std::move(item));
    if (select) {
        // Selected because it came, not because the artist picked it; selectItem() makes the
        // difference.
        selected_ = added.id();
        isChosen_ = false;
    }
    // Attached before the notice, because the notice runs showFace(), which may drive it at once.
    added.attach();
    notifyListeners();
    return added;
}

void StageScene::addDocument(const StageDocument& document) {
    const LayerDocument* const tree = document.session->context().document.layers.document();
    // An empty document has no size to divide by when it is fitted. A document stands on the stage
    // once at most here, as itemFor() finds only the first.
    if (!tree || tree->width <= 0 || tree->height <= 0 || itemFor(*document.session)) return;
    const FittedContent fitted = placeFor(QSizeF(tree->width, tree->height));
    auto item = std::make_unique<StageSceneItem>(document);
    item->position = fitted.offset;
    item->scale = fitted.scale;
    item->mocap = true;
    addItem(std::move(item), true);
}

void StageScene::addCurrentDocument() {
    if (!items_.empty()) return;
    const std::vector<StageDocument> open = with_.documents();
    const auto current = std::ranges::find(open, with_.current(), &StageDocument::session);
    if (current != open.end()) addDocument(*current);
}

void StageScene::removeItem(qint64 id) {
    const auto found = std::ranges::find(items_, id, [](const auto& item) { return item->id(); });
    if (found == items_.end()) return;
    // Taken out of the list but kept alive until the end, since listeners are told and the item is
    // released after it has left.
    std::unique_ptr<StageItem> removed = std::move(*found);
    items_.erase(found);
    const StageArrangement::Item place = placeOf(*removed);
    // One memory for each document or model: the latest place replaces the one before.
    std::erase_if(left_, [&](const auto& each) { return each.isSameAs(place); });
    left_.push_back(place);
    if (selected_ == id) selected_ = 0;
    notifyListeners();
    removed->release();
    // A model has no open document to be built from again, so it is kept for restore() to bring
    // back. endModel() drops it for good.
    if (!asDocument(removed.get())) removedModels_.push_back(std::move(removed));
}

void StageScene::endModel(qint64 id) {
    removeItem(id);
    std::erase_if(removedModels_, [id](const auto& model) { return model->id() == id; });
}

void StageScene::moveItem(qint64 id, int places) {
    const auto found = std::ranges::find(items_, id, [](const auto& item) { return item->id(); });
    if (found == items_.end()) return;
    const auto from = found - items_.begin();
    // Moving the second of three items by 5 gives place 2, the last. The limit is taken before the
    // erase and so is still a valid place to insert at afterwards.
    const auto to = std::clamp<std::ptrdiff_t>(from + places, 0, std::ssize(items_) - 1);
    if (from == to) return;
    std::unique_ptr<StageItem> moved = std::move(*found);
    items_.erase(found);
    items_.insert(items_.begin() + to, std::move(moved));
    notifyListeners();
}

void StageScene::placeItem(qint64 id, const StageItemTransform& to) {
    StageItem* const placed = item(id);
    if (!placed) return;
    placed->setTransform(to);
    // What the artist arranges by hand counts at the present size, so later zooms are measured
    // from here.
    arrangedAt_ = size_;
    notifyListeners();
}

const StageItemState* StageScene::lastStateOf(const StageArrangement::Item& item) const {
    // The result points into left_ and holds only until that list changes.
    const auto found = std::ranges::find_if(left_, [&](const auto& each) { return each.isSameAs(item); });
    return found == left_.end() ? nullptr : &found->state;
}

void StageScene::selectItem(qint64 id) {
    const qint64 before = selected_;
    // Runs even for the item already selected: one that was selected on arrival becomes chosen by
    // this. Listeners hear only of a new selection.
    choose(id);
    if (before != id) notifyListeners();
}

/// The Delete key means it wherever the stage is seen, also in a window of its own.
void StageScene::choose(qint64 id) {
    selected_ = id;
    isChosen_ = true;
    EditorSession* const front = with_.current();
    if (!front) return;
    auto& deleting = front->context().part<DeleteTargetService>();
    // An id of 0, or of an item that is gone, leaves the Delete key without a target.
    if (!item(id)) return deleting.clear();
    // Once another item is selected because it came, the key takes nothing.
    deleting.choose({.isHighlighted = [this, id] { return with_.isVisible() && item(id); },
                     .remove = [this, id] {
                         if (selected_ == id) removeItem(id);
                     }});
}

// ---- All at once ----

StageArrangement::Item StageScene::placeOf(const StageItem& item) {
    // A document is known by its session and a model by its id. The watch tells later whether that
    // session or item still lives.
    const auto* const rig = dynamic_cast<const StageSceneItem*>(&item);
    if (!rig) return {.model = item.id(), .state = item.state(), .open = item.watch()};
    return {.session = &rig->session(), .state = item.state(), .open = rig->session().watch()};
}

StageArrangement StageScene::arrangement() const {
    StageArrangement all{.size = size_, .arrangedAt = arrangedAt_};
    for (const auto& item : items_) all.items.push_back(placeOf(*item));
    return all;
}

void StageScene::restore(const StageArrangement& wanted) {
    // Leaves a null where the item was, so the others keep their index; the loop for left-over
    // models below relies on it.
    const auto take = [](std::vector<std::unique_ptr<StageItem>>& from, const StageArrangement::Item& place) {
        const auto found =
            std::ranges::find_if(from, [&](const auto& item) { return item && placeOf(*item).isSameAs(place); });
        return found == from.end() ? nullptr : std::move(*found);
    };
    const std::vector<StageDocument> open = with_.documents();
    // Has to run while items_ is still full. Items found in the arrangement get their state from
    // there afterwards; the fitting is for models it doesn't mention and for left_.
    fitInto(wanted.size);  // those that stay
    arrangedAt_ = wanted.arrangedAt;
    std::vector<std::unique_ptr<StageItem>> before = std::exchange(items_, {});  // released after the new ones came
    for (const StageArrangement::Item& each : wanted.items) {
        const auto document = std::ranges::find(open, each.session, &StageDocument::session);
        // An item that still stands is used first, then a model that was taken off, and last a new
        // item for a document that is still open. If none of these is found, the place is skipped.
        std::unique_ptr<StageItem> item = take(before, each);
        const bool wasGone = !item;
        if (wasGone) item = take(removedModels_, each);
        if (!item && each.session && each.open && document != open.end())
            item = std::make_unique<StageSceneItem>(*document);
        if (!item) continue;
        item->setState(each.state);
        items_.push_back(std::move(item));
        // An item that comes back becomes the chosen one; of several, the last.
        if (wasGone) choose(items_.back()->id());
    }
    // Clears the nulls that take() left behind.
    std::erase(removedModels_, nullptr);
    // Models that the arrangement doesn't mention stay near their old place: one at index 2 goes
    // to index 1 if only one item stands. Documents it doesn't mention end with `before`.
    for (std::size_t i = 0; i < before.size(); ++i)
        if (before[i] && !asDocument(before[i].get()))
            items_.insert(items_.begin() + std::ptrdiff_t(std::min(i, items_.size())), std::move(before[i]));
    for (const auto& item : items_) item->attach();
    // The selected item may not have come back.
    if (!selected()) selected_ = 0;
    notifyListeners();
}

// ---- Documents ----

void StageScene::onDocumentsChanged() {
    // Closed documents leave first, and the notice comes last, so that the showFace() it sets off
    // finds the sources settled.
    pruneClosedDocuments();
    followDocuments();
    // What rests since its document went to the back goes on.
    for (const auto& item : items_) item->attach();
    keepFaceGoing();
    notifyListeners();
}

/// A take of a document that went to the back plays on while the audience sees it.
void StageScene::keepFaceGoing() {
    if (EditorSession* const session = onAir()) session->context().part<EditorTicker>().start();
}

void StageScene::pruneClosedDocuments() {
    const std::vector<StageDocument> open = with_.documents();
    // A model is never closed in this sense, as it has no session to look for.
    const auto isClosed = [&](const std::unique_ptr<StageItem>& item) {
        const StageSceneItem* const rig = asDocument(item.get());
        return rig && std::ranges::none_of(open, [&](const StageDocument& each) { return each.session == &rig->session(); });
    };
    if (std::erase_if(items_, isClosed) && !item(selected_)) selected_ = 0;
    // Places of models stay, since they have no session.
    std::erase_if(left_, [](const auto& each) { return each.session && !each.open; });
}

void StageScene::followDocuments() {
    EditorSession* source = nullptr;
    // The old listeners go first, or a document that stayed open would be heard twice.
    frames_.clear();
    for (const StageDocument& document : with_.documents()) {
        EditorSession* const session = document.session;
        auto& bridge = session->context().part<MocapBridge>();
        // `alive` turns false with the scene, so a bridge that still holds this function then gets
        // a plain no.
        bridge.isBlocked = [this, alive = guard_.watch()] { return alive && takesTrackerFrames(); };
        bridge.moveAgain = [this] { showFace(); };
        bridge.isOnAir = [this, session, alive = guard_.watch()] { return alive && performs(*session); };
        frames_.listen(bridge.frames,
                       [this, session](const TrackerFramePtr& frame) { onTrackerFrame(*session, frame); });
        // The source stays only while its document is open. Without one, the next frame from any
        // document is taken.
        if (session == source_) source = session;
    }
    source_ = source;
    // A face that the document in front already has would otherwise wait for its next frame.
    if (EditorSession* const front = with_.current(); front && front != source_)
        onTrackerFrame(*front, front->context().part<MocapController>().currentFrame());
}

/// The takes and the phone of the document in front move the stage, once it has a face. Until then the figures follow
/// the document before.
void StageScene::onTrackerFrame(EditorSession& from, const TrackerFramePtr& frame) {
    // A frame equal to the default one tells that there is no face.
    const bool isFace = *frame != TrackerFrame();
    EditorSession* const front = with_.current();
    // With A as the source and B in front, all frames of A pass, those of B only once they carry a
    // face, and those of a third document not at all.
    if (source_ && source_ != &from && !(isFace && front == &from)) return;
    // When the face ends, the document in front takes over as the source.
    source_ = isFace ? &from : front;
    // face_ is left alone here, so the items keep their last pose until the phone's next face or
    // the end of the wait.
    if (!isFace && takesTrackerFrames() && isPhonesTurn()) return untilNextFace_.request();
    face_ = frame;
    // Remembered for isPhonesTurn(), which lets a linked phone that isn't streaming count if the
    // last face was its own.
    isPhonesFace_ = isFace && from.context().part<MocapController>().mode() == MocapSourceMode::live;
    showFace();
}

/// Then a document was only loaded, or came to the front: it gets the phone's next face.
bool StageScene::isPhonesTurn() const {
    EditorSession* const front = with_.current();
    return front && front->context().part<MocapController>().awaitsPhone() &&
           (with_.isPhoneStreaming() || (isPhonesFace_ && with_.isPhoneLinked()));
}

bool StageScene::performs(const EditorSession& session) const {
    // Once items stand there, one source moves them all: a document on the stage performs even
    // when the take that plays belongs to another one.
    EditorSession* const performer = items_.empty() ? with_.current() : source_;
    return performer && shows(session) &&
           performer->context().part<MocapController>().mode() != MocapSourceMode::manual;
}

bool StageScene::showsTakeOfOther(const EditorContext& session) const {
    EditorSession* const shown = onAir();
    return shown && &shown->context() != &session &&
           shown->context().part<MocapController>().mode() == MocapSourceMode::recorded;
}

/// The face goes from the documents to the stage's items, or back to the documents.
void StageScene::onShownOrHidden() {
    const bool isShown = with_.isVisible();
    // The new state is noted even on an empty stage, so a later call doesn't mistake it for a
    // change.
    if (std::exchange(isShown_, isShown) == isShown || items_.empty()) return;
    if (isShown) {
        keepFaceGoing();
        return showFace();
    }
    // Every open document resumes, not only those with an item on the stage.
    for (const StageDocument& document : with_.documents())
        document.session->context().part<TrackerRelease>().resume();
}

/// What follows no face, or not any more, is let go of.
void StageScene::showFace() {
    if (!takesTrackerFrames()) return;
    const bool isFace = hasFace();
    for (const auto& item : items_) {
        // Keeps the old value to notice the change. Hiding an item that followed makes this false,
        // and letGo() runs below; a model gets that once, a document's item on each run while it
        // doesn't follow.
        const bool wasFollowing = std::exchange(item->followsFace, isFace && item->visible && item->mocap);
        if (item->followsFace) {
            // Made anew for each item, because their kernels may ask for different input.
            item->drive(liveDriveFromFrame(*face_, item->kernelSchema()));
            if (!wasFollowing) item->showNow();  // the audience is not to see it at rest first
        } else if (wasFollowing || asDocument(item.get())) {
            item->letGo();  // a document may have been driven before it came; a guest goes on driving its own rig
        }
    }
}

// ---- Scene files ----

SceneFile StageScene::toFile() const {
    SceneFile file{.size = size_};
    for (const auto& item : items_) {
        const QString path = projectPathOf(*item);
        // A file knows its items by path alone, so models, closed documents and those never saved
        // are left out. unsavedItems() names the same ones.
        if (path.isEmpty()) continue;
        file.items.push_back({path, item->state()});
    }
    return file;
}

QStringList StageScene::unsavedItems() const {
    QStringList names;
    for (const auto& item : items_)
        if (projectPathOf(*item).isEmpty()) names << item->name.value_or(item->label());
    return names;
}

QStringList StageScene::replaceWith(const SceneFile& file) {
    const std::vector<StageDocument> open = with_.documents();
    StageArrangement wanted{.size = file.size};
    QStringList missing;
    for (const SceneFile::Item& each : file.items) {
        // Files aren't opened here: a path has to belong to an open document already. The others
        // are returned, with a question mark for an item without a path.
        const auto document = std::ranges::find(open, each.path, &StageDocument::path);
        if (each.path.isEmpty() || document == open.end()) {
            missing << (each.path.isEmpty() ? QStringLiteral("?") : each.path);
        } else {
            wanted.items.push_back({.session = document->session, .state = each.state, .open = document->session->watch()});
        }
    }
    // Models on the stage stay, as restore() keeps those that an arrangement doesn't mention.
    restore(wanted);
    // restore() may have chosen an item that it brought in; a loaded scene starts with none
    // selected.
    selectItem(0);
    return missing;
}

}  // namespace quillo
