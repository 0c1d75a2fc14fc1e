/*
 * Turns changes to a document's mocap library into undo steps. An edit runs on a copy of the data,
 * EditMocapCommand keeps the difference between the library and that copy, and the library itself
 * changes when the command is applied from the command stack. Deleting a keyframe or a group also
 * changes the PairList, and both changes then travel in one CompoundCommand. An edit that changes
 * nothing leaves no command behind, so callers may pass ids or positions that don't exist.
 */
#include "app/tracker/edits/mocap_edits.h"

#include <algorithm>

#include "app/base/ids.h"
#include "app/document/commands/command_stack.h"
#include "app/document/commands/compound_command.h"
#include "app/document/commands/value_change_command.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/account_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/rig/model/common/numbered_name.h"
#include "app/rig/model/kernel/pair_list.h"
#include "app/tracker/edits/list_change.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {

namespace {

MocapLibrary& libraryOf(EditorContext& session) { return session.document.part<MocapLibrary>(); }

class EditMocapCommand final : public DocumentCommand {
public:
    // The library must still be in its state before the edit here, as the differences are taken
    // against it. The command holds on to the library by reference, not to a copy.
    EditMocapCommand(MocapLibrary& library, const TrackerDataSet& after)
        : library_(library),
          snapshots_(library.data().snapshots, after.snapshots),
          recordings_(library.data().recordings, after.recordings),
          keyframes_(library.data().keyframes, after.keyframes),
          groups_(library.data().groups, after.groups) {}

    bool isEmpty() const {
        return snapshots_.isEmpty() && recordings_.isEmpty() && keyframes_.isEmpty() && groups_.isEmpty();
    }
    void apply() override {
        // All four lists change within a single update().
        library_.update([this](TrackerDataSet& data) {
            snapshots_.apply(data.snapshots);
            recordings_.apply(data.recordings);
            keyframes_.apply(data.keyframes);
            groups_.apply(data.groups);
        });
    }
    void undo() override {
        library_.update([this](TrackerDataSet& data) {
            snapshots_.undo(data.snapshots);
            recordings_.undo(data.recordings);
            keyframes_.undo(data.keyframes);
            groups_.undo(data.groups);
        });
    }

private:
    MocapLibrary& library_;
    // Only differences are kept, so elements that others add to the library between apply() and
    // undo() stay in it.
    const ListChange<TrackerFrame> snapshots_;
    const ListChange<Recording> recordings_;
    const ListChange<TrackedKeyframe> keyframes_;
    const ListChange<KeyframeGroup> groups_;
};

using Commands = std::vector<std::unique_ptr<DocumentCommand>>;

// The edit works on a copy that is thrown away afterwards. What it changes outside the four lists
// that EditMocapCommand compares doesn't reach the library.
void addLibraryEdit(Commands& commands, EditorContext& session, const std::function<void(TrackerDataSet&)>& edit) {
    TrackerDataSet after = libraryOf(session).data();
    edit(after);
    auto command = std::make_unique<EditMocapCommand>(libraryOf(session), after);
    if (!command->isEmpty()) commands.push_back(std::move(command));
}

/// The pairs follow what happens to keyframes and groups.
void addPairEdit(Commands& commands, EditorContext& session, const std::function<void(PairList&)>& edit) {
    auto& pairs = session.document.part<PairList>();
    // A copy, because the edit changes the PairList in place; the library, by contrast, stays
    // untouched until its command is applied.
    std::vector<MatchedPair> before = pairs.pairs();
    edit(pairs);
    if (pairs.pairs() == before) return;
    // Captures the document's PairList itself, not the local name for it, so the function can be
    // called long after addPairEdit() has returned.
    const auto setPairs = [&pairs](const std::vector<MatchedPair>& list) { pairs.replaceAll(list); };
    commands.push_back(
        std::make_unique<ValueChangeCommand<std::vector<MatchedPair>>>(ValueChange<std::vector<MatchedPair>>{
            .before = std::move(before), .after = pairs.pairs(), .setValue = setPairs}));
}

// However many commands there are, they become one step, and one undo takes all of them back.
// Without commands the stack is left alone.
bool push(EditorContext& session, Commands commands) {
    if (commands.empty()) return false;
    session.commands.push(std::make_unique<CompoundCommand>(std::move(commands)));
    return true;
}

template <class List>
auto findById(List& list, const QString& id) {
    return std::find_if(list.begin(), list.end(), [&](const auto& item) {
        // Takes have an id() method, while keyframes and groups have an id field; which of them to
        // read is decided at compile time.
        if constexpr (requires { item.id(); }) return item.id() == id;
        else return item.id == id;
    });
}

template <class List>
bool hasId(const List& list, const QString& id) {
    return findById(list, id) != list.end();
}

// An unknown id leaves the list as it is, which later makes for an empty difference and no undo
// step.
template <class List>
void eraseById(List& list, const QString& id) {
    if (const auto found = findById(list, id); found != list.end()) list.erase(found);
}

template <class List, class Name>
std::vector<QString> namesIn(const List& list, Name name) {
    std::vector<QString> names;
    std::transform(list.begin(), list.end(), std::back_inserter(names), name);
    return names;
}

}  // namespace

bool editMocapLibrary(EditorContext& session, const std::function<void(TrackerDataSet&)>& edit) {
    // Has to come before the library is copied and compared, so that this step builds on what the
    // open edits leave behind.
    session.commands.commitOpenEdits();
    Commands commands;
    addLibraryEdit(commands, session, edit);
    return push(session, std::move(commands));
}

void renameRecording(EditorContext& session, const QString& id, const QString& name) {
    editMocapLibrary(session, [&](TrackerDataSet& data) {
        // The name that the take already has makes no difference, and so no step.
        if (const auto take = findById(data.recordings, id); take != data.recordings.end()) take->rename(name);
    });
}

void deleteRecording(EditorContext& session, const QString& id) {
    editMocapLibrary(session, [&](TrackerDataSet& data) { eraseById(data.recordings, id); });
}

void renameSnapshot(EditorContext& session, std::size_t snapshot, const QString& name) {
    editMocapLibrary(session, [&](TrackerDataSet& data) {
        if (snapshot < data.snapshots.size()) data.snapshots[snapshot].label = name;
    });
}

void deleteSnapshot(EditorContext& session, std::size_t snapshot) {
    editMocapLibrary(session, [&](TrackerDataSet& data) {
        // The position is checked first, since erasing at or past the end of a vector is
        // undefined.
        if (snapshot < data.snapshots.size()) data.snapshots.erase(data.snapshots.begin() + std::ptrdiff_t(snapshot));
    });
}

// ---- Captured keyframes ----

void addMocapKeyframe(EditorContext& session, TrackedKeyframe keyframe) {
    // Moving the keyframe out relies on the edit being called exactly once, as addLibraryEdit()
    // does.
    editMocapLibrary(session, [&](TrackerDataSet& data) { data.keyframes.push_back(std::move(keyframe)); });
}

void renameMocapKeyframe(EditorContext& session, const QString& id, const QString& name) {
    editMocapLibrary(session, [&](TrackerDataSet& data) {
        if (const auto found = findById(data.keyframes, id); found != data.keyframes.end()) found->tracking.name = name;
    });
}

void deleteMocapKeyframe(EditorContext& session, const QString& id) {
    session.commands.commitOpenEdits();
    Commands commands;
    addLibraryEdit(commands, session, [&](TrackerDataSet& data) {
        eraseById(data.keyframes, id);
        // Ids of the keyframe must not linger in any group. A group that loses its last member
        // this way stays, with none.
        for (KeyframeGroup& group : data.groups) std::erase(group.members, id);
    });
    // Goes into the same step as the library edit, so that one undo brings back the keyframe, its
    // place in its groups and its pairs.
    addPairEdit(commands, session, [&](PairList& pairs) {
        pairs.removeWhere([&](const MatchedPair& pair) { return pair.mocapId == id; });
    });
    push(session, std::move(commands));
}

void addMocapGroup(EditorContext& session, const QString& name, std::span<const TrackerFrame> frames) {
    // Without frames there would be a group with no members, so nothing is made at all.
    if (frames.empty()) return;
    editMocapLibrary(session, [&](TrackerDataSet& data) {
        KeyframeGroup group{.id = makeTimestampedId("grp_"), .name = name.trimmed()};
        // A name of blanks counts as none: " " becomes "Mocap group 8" when "Mocap group 7" is the
        // only group.
        if (group.name.isEmpty()) group.name = nextMocapGroupName(data);
        for (const TrackerFrame& frame : frames) {
            const QString id = makeTimestampedId("mk");
            // Comes before the name is put together, where members.size() serves as the number:
            // the first keyframe of "Mocap group 8" is "Mocap group 8 · 1".
            group.members.push_back(id);
            // A time of 1250 is shown as "1.25".
            const QString seconds = QString::number(double(frame.time) / 1000, 'f', 2);
            MocapKeyframe tracking{.id = id,
                                   .name = QStringLiteral("%1 · %2").arg(group.name).arg(group.members.size()),
                                   .source = trackerMessages().labelSecondsS(trackerMessages().mocap(), seconds),
                                   .frame = frame};
            // Clears the label in the keyframe's own copy of the frame only; the keyframe goes by
            // tracking.name.
            tracking.frame.label.reset();
            data.keyframes.push_back({.id = id, .tracking = std::move(tracking)});
        }
        data.groups.push_back(std::move(group));
    });
}

void deleteKeyframeGroup(EditorContext& session, const QString& id) {
    session.commands.commitOpenEdits();
    Commands commands;
    // Groups refer to keyframes by id, so erasing one leaves the keyframes in their list.
    addLibraryEdit(commands, session, [&](TrackerDataSet& data) { eraseById(data.groups, id); });
    // The pairs stay but no longer name this group.
    addPairEdit(commands, session, [&](PairList& pairs) { pairs.forgetGroup(id); });
    push(session, std::move(commands));
}

QString nextMocapGroupName(const TrackerDataSet& data) {
    return nextNumberedName(namesIn(data.groups, [](const KeyframeGroup& group) { return group.name; }),
                            QStringLiteral("Mocap group"),
                            [](qint64 number) { return trackerMessages().mocapGroupNumber(number); });
}

QString nextTakeName(const TrackerDataSet& data) {
    return nextNumberedName(namesIn(data.recordings, [](const Recording& take) { return take.name(); }),
                            QStringLiteral("Take"),
                            [](qint64 number) { return trackerMessages().takeNumber(number); });
}

QString nextMocapKeyframeName(const TrackerDataSet& data) {
    // The name that counts is the one inside tracking, the same that renameMocapKeyframe() sets.
    return nextNumberedName(
        namesIn(data.keyframes, [](const TrackedKeyframe& keyframe) { return keyframe.tracking.name; }),
        QStringLiteral("Mocap"), [](qint64 number) { return trackerMessages().mocapNumber(number); });
}

QString wayToTakes(const EditorContext& session) {
    // Takes are kept in a document, so without one the advice is to open a project first.
    return session.document.layers.document() ? motionMessages().noClipsLoadedLoadMocapRecordingsFirst()
                                              : accountMessages().openAProjectToPutTheMocapIn();
}

// ---- Sets ----

void mergeMocapSet(EditorContext& session, TrackerDataSet set) {
    editMocapLibrary(session, [&](TrackerDataSet& data) {
        // Snapshots have no id to compare, so merging the same set twice brings them in twice.
        data.snapshots.insert(data.snapshots.end(), set.snapshots.begin(), set.snapshots.end());
        // Looks in the list as it grows, so two takes with one id inside the set are told apart as
        // well. The copy has an id of its own, which renameRecording() and deleteRecording() need
        // to find the right take.
        for (const Recording& take : set.recordings)
            data.recordings.push_back(hasId(data.recordings, take.id()) ? take.copy() : take);
        // Groups of the set can still refer to a keyframe that is left out here, as the one in the
        // library has the same id.
        for (TrackedKeyframe& keyframe : set.keyframes)
            if (!hasId(data.keyframes, keyframe.id)) data.keyframes.push_back(std::move(keyframe));
        // A keyframe belongs to one group at most, which a plain push_back() wouldn't keep: if "k"
        // is in "g" and a group "h" with "k" arrives, "k" moves to "h" and the emptied "g" goes.
        for (KeyframeGroup& group : set.groups)
            if (!hasId(data.groups, group.id)) data.putGroup(std::move(group));
    });
}

}  // namespace quillo
