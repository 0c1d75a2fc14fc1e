#pragma once

#include <functional>
#include <map>
#include <variant>
#include <vector>

#include "app/base/subscription.h"
#include "app/base/timers.h"
#include "app/stage/model/stage_settings.h"
#include "app/stage/scene/stage_scene.h"

namespace quillo {

class DocumentCommand;
class StageService;

/// Undo and redo for the stage. Nobody has to tell it of an edit: once the artist's hand rests, what is different from
/// before is one step, be it an item, a light or the backdrop. Edits of the documents are steps too, wherever they are
/// made, so that everything is taken back in the order in which it was done.
class StageHistory {
public:
    /// Whose edits an undo or a redo is meant for.
    enum class Of : std::uint8_t { everything, stageAlone };

    StageHistory(StageScene& scene, StageService& stage);

    /// Goes on with the history of the document in front when nothing on the stage is left to undo.
    void undo(Of edits = Of::everything);
    void redo(Of edits = Of::everything);

    /// The last changes were nobody's edit.
    void skipChanges();

private:
    struct State {
        StageArrangement scene;
        StageSettings settings;
        bool operator==(const State&) const = default;
    };
    struct StageEdit {
        State before, after;
    };
    struct DocumentEdit {
        EditorSession* session;
        WeakGuard open;
        const DocumentCommand* command;
    };
    using Step = std::variant<StageEdit, DocumentEdit>;

    State state() const;
    void settle();
    void fitInto(QSizeF size);
    void record(Step step);
    void followDocuments();
    void onCommands(EditorSession& session);
    bool runNewest(std::vector<Step>& from, std::vector<Step>& to, bool forwards, Of edits);
    bool isInSight(const Step& step) const;
    static bool isSeen(const Step& step);
    bool run(const Step& step, bool forwards);

    StageScene& scene_;
    StageService& stage_;
    Debouncer settleSoon_;
    State last_;
    std::vector<Step> undo_;
    std::vector<Step> redo_;
    bool isRunning_ = false;  // a step that is undone or redone
    std::map<EditorSession*, const DocumentCommand*> newest_;  // of each open document
    ListenerScope documents_;
    ListenerScope listeners_;
};

}  // namespace quillo
