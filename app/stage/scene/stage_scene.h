#pragma once

#include <functional>
#include <vector>

#include "app/base/signal.h"
#include "app/base/timers.h"
#include "app/stage/scene/stage_item.h"
#include "app/tracker/model/tracker_frame.h"

namespace quillo {

struct SceneFile;

/// What stands on the stage, and how, to come back to it.
struct StageArrangement {
    struct Item {
        EditorSession* session = nullptr;  // the rig's; null for a runtime model,
        qint64 model = 0;                  // which is known by its item
        StageItemState state{};
        WeakGuard open{};  // the session or the model still lives

        bool isSameAs(const Item& other) const { return session == other.session && model == other.model; }
        bool operator==(const Item& other) const { return isSameAs(other) && state == other.state; }
    };
    std::vector<Item> items{};
    QSizeF size{1920, 1080};  // of the stage
    QSizeF arrangedAt{size};  // its size when the artist placed the items last

    /// The items stay together, and all that the artist saw of them stays in sight.
    void fitInto(QSizeF size);

    bool operator==(const StageArrangement& other) const { return items == other.items && size == other.size; }
};

/// What stands on the stage, from back to front. Listeners hear of every item that comes, goes or moves, of the
/// selection, and of documents that open and close.
class StageScene final : public ChangeNotifier {
public:
    struct Inputs {
        std::function<std::vector<StageDocument>()> documents;  // the open ones
        std::function<EditorSession*()> current;                // the one in front; null without one
        const ChangeNotifier* documentsChanged = nullptr;       // tells when these are others
        std::function<bool()> isVisible;                        // somebody sees the stage
        std::function<bool()> isPhoneStreaming = [] { return false; };
        std::function<bool()> isPhoneLinked = [] { return false; };  // it may be silent for a moment
    };
    explicit StageScene(Inputs inputs);
    ~StageScene();

    QSizeF size() const { return size_; }  // the stage's own pixels
    /// Its window is of another size: everything is fitted into it.
    void setSize(QSizeF size);
    /// Told of that size, which is nobody's edit.
    const Signal<QSizeF>& resized() const { return resized_; }
    /// As large as fits, in the middle, also when the stage is back at the size that it was arranged at.
    FittedContent placeFor(QSizeF document) const;

    const std::vector<std::unique_ptr<StageItem>>& items() const { return items_; }
    StageItem* item(qint64 id) const;  // null for one that has gone
    StageSceneItem* itemFor(const EditorSession& session) const;
    /// Whether somebody sees the document's rig on the stage; the one in front stands by itself on an empty stage.
    bool shows(const EditorSession& session) const;

    /// `select` shows it as the selected one, but leaves the Delete key alone.
    StageItem& addItem(std::unique_ptr<StageItem> item, bool select = false);
    /// Puts a document on the stage, as large as fits; nothing for one that is there or has nothing to show.
    void addDocument(const StageDocument& document);
    /// On an empty stage the document in front stands by itself. Makes it an item, so that it stays when others join it.
    void addCurrentDocument();
    /// A runtime model can be brought back by restore(), until it is ended.
    void removeItem(qint64 id);
    void endModel(qint64 id);
    /// So many places towards the front, as far as there are any.
    void moveItem(qint64 id, int places);
    /// The artist moves, scales or turns it.
    void placeItem(qint64 id, const StageItemTransform& to);
    /// How it stood when it was last taken off the stage; null for one that never was.
    const StageItemState* lastStateOf(const StageArrangement::Item& item) const;

    StageItem* selected() const { return item(selected_); }
    /// The artist chooses it: the Delete key takes it off the stage then, and no layer of the document in front.
    void selectItem(qint64 id);
    /// The selected item, unless it is selected because it came.
    StageItem* chosen() const { return isChosen_ ? selected() : nullptr; }

    StageArrangement arrangement() const;
    /// Brings everything back to where it was, and selects what was gone. Runtime models stay, and closed documents stay
    /// away.
    void restore(const StageArrangement& wanted);

    /// Whether the tracked face moves the stage's items, and not the document in front.
    bool takesTrackerFrames() const { return !items_.empty() && with_.isVisible(); }
    /// The document whose face the audience sees, if any.
    EditorSession* onAir() const { return takesTrackerFrames() && hasFace() ? source_ : nullptr; }
    /// Whether the audience sees the document's rig with a performer's face, and not with one that was only clicked.
    bool performs(const EditorSession& session) const;
    /// Then a document follows the phone only once the artist wants it to.
    bool showsTakeOfOther(const EditorContext& session) const;
    /// The face that the figures have, or would have if there were any.
    const TrackerFramePtr& trackedFace() const { return face_; }
    /// To be called when the stage may have come into sight or out of it.
    void onShownOrHidden();

    std::vector<StageDocument> documents() const { return with_.documents(); }
    EditorSession* currentDocument() const { return with_.current(); }

    // ---- Scene files ----

    SceneFile toFile() const;
    /// The names of the items that a file can't hold, since their documents have none.
    QStringList unsavedItems() const;
    /// Puts the file's scene in the place of this one; runtime models stay. Gives the paths of those documents that
    /// aren't open.
    QStringList replaceWith(const SceneFile& file);

private:
    static StageArrangement::Item placeOf(const StageItem& item);
    void choose(qint64 id);
    void fitInto(QSizeF size);
    void onDocumentsChanged();
    void pruneClosedDocuments();
    void followDocuments();
    void onTrackerFrame(EditorSession& from, const TrackerFramePtr& frame);
    bool isPhonesTurn() const;
    void keepFaceGoing();
    bool hasFace() const { return *face_ != TrackerFrame(); }
    void showFace();

    const Inputs with_;
    bool isShown_;
    QSizeF size_ = StageArrangement().size;
    QSizeF arrangedAt_ = size_;
    Signal<QSizeF> resized_;
    std::vector<std::unique_ptr<StageItem>> items_;
    std::vector<std::unique_ptr<StageItem>> removedModels_;
    std::vector<StageArrangement::Item> left_;  // each as it stood last
    qint64 selected_ = 0;
    bool isChosen_ = false;  // by the artist
    EditorSession* source_ = nullptr;  // of the face
    LifetimeGuard guard_;
    TrackerFramePtr face_ = std::make_shared<const TrackerFrame>();  // that the figures have
    bool isPhonesFace_ = false;
    Debouncer untilNextFace_;
    ListenerScope frames_;
    Subscription documents_;
    Subscription itself_;
};

}  // namespace quillo
