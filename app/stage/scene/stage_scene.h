#pragma once

#include <functional>
#include <vector>

#include "app/base/signal.h"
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

    bool operator==(const StageArrangement&) const = default;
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
    };
    explicit StageScene(Inputs inputs);
    ~StageScene();

    QSizeF size() const { return size_; }  // the stage's own pixels
    void setSize(QSizeF size);

    const std::vector<std::unique_ptr<StageItem>>& items() const { return items_; }
    StageItem* item(qint64 id) const;  // null for one that has gone
    StageSceneItem* itemFor(const EditorSession& session) const;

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

    StageItem* selected() const { return item(selected_); }
    /// The Delete key takes it off the stage then, and no layer of the document in front.
    void selectItem(qint64 id);

    StageArrangement arrangement() const;
    /// Brings everything back to where it was, and selects what was gone. Runtime models stay, and closed documents stay
    /// away.
    void restore(const StageArrangement& wanted);

    /// Whether the tracked face moves the stage's items, and not the document in front.
    bool takesTrackerFrames() const { return !items_.empty() && with_.isVisible(); }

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
    void onDocumentsChanged();
    void pruneClosedDocuments();
    void followCurrentDocument();
    void onTrackerFrame(const TrackerFramePtr& frame);

    const Inputs with_;
    QSizeF size_{1920, 1080};
    std::vector<std::unique_ptr<StageItem>> items_;
    std::vector<std::unique_ptr<StageItem>> removedModels_;
    qint64 selected_ = 0;
    EditorSession* followed_ = nullptr;
    LifetimeGuard guard_;
    TrackerFramePtr face_ = std::make_shared<const TrackerFrame>();  // the latest
    Subscription frames_;
    Subscription documents_;
    Subscription itself_;
};

}  // namespace quillo
