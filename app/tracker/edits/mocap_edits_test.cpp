/*
 * Checks that edits, merges and file imports of the mocap library can be undone and redone, and
 * that they leave alone what they shouldn't touch. The fixture boils the library down to a list of
 * short strings, and expectUndoable() compares that list after an edit, its undo and its redo. The
 * edit is in force when expectUndoable() returns, so within a test each step starts from the
 * result of the one before.
 */
#include <QCoroTask>
#include <QTemporaryDir>
#include <gmock/gmock.h>

#include "app/base/files.h"
#include "app/base/task_testing.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/files/tracker/frame_file.h"
#include "app/rig/model/kernel/pair_list.h"
#include "app/tracker/edits/mocap_edits.h"
#include "app/tracker/edits/mocap_files.h"
#include "app/tracker/library/mocap_library.h"

using namespace quillo;

namespace {

// The order of the members matters, as each is initialized from those above it. data refers to the
// library's live data, so it shows every later change.
struct MocapEdits : testing::Test {
    TestEditingSession session;
    EditorContext& context = session.context;
    MocapLibrary& library = session.document.part<MocapLibrary>();
    const TrackerDataSet& data = library.data();

    // The takes of a test share their name and differ by id, which is what the edits go by.
    static Recording take(const char* id) {
        return {QString::fromLatin1(id), "Take", QDateTime::currentDateTime(), writeVFramesFile({})};
    }
    // Snapshots, takes, keyframes and groups in this order, each with a letter in front. The
    // member count directly follows a group's name: "g:Mocap group 82" is "Mocap group 8" with 2
    // members.
    QStringList names() const {
        QStringList list;
        for (const TrackerFrame& snapshot : data.snapshots) list += "s:" + snapshot.label.value_or("-");
        for (const Recording& recording : data.recordings) list += "r:" + recording.name();
        for (const TrackedKeyframe& keyframe : data.keyframes) list += "k:" + keyframe.tracking.name;
        for (const KeyframeGroup& group : data.groups)
            list += "g:" + group.name + QString::number(group.members.size());
        return list;
    }
    /// Undone, the library is as it was; done again, as it is.
    void expectUndoable(const std::function<void()>& edit, const QStringList& expected) {
        const QStringList before = names();
        edit();
        EXPECT_EQ(names(), expected);
        session.commands.undo();
        EXPECT_EQ(names(), before);
        session.commands.redo();
        EXPECT_EQ(names(), expected);
    }
};

TEST_F(MocapEdits, AreUndoSteps) {
    library.replaceAll(
        {.snapshots = {{.label = "a"}, {.label = "b"}, {.label = "c"}}, .recordings = {take("1"), take("2")}});
    expectUndoable([&] { deleteSnapshot(context, 1); }, {"s:a", "s:c", "r:Take", "r:Take"});
    expectUndoable([&] { renameSnapshot(context, 1, "d"); }, {"s:a", "s:d", "r:Take", "r:Take"});
    expectUndoable([&] { renameRecording(context, "2", "Talk"); }, {"s:a", "s:d", "r:Take", "r:Talk"});
    expectUndoable([&] { deleteRecording(context, "1"); }, {"s:a", "s:d", "r:Talk"});
    // Renaming to the present name and deleting an unknown id must both leave the undo list at
    // this length.
    const std::size_t steps = session.commands.undoList().size();
    renameRecording(context, "2", "Talk");
    deleteRecording(context, "gone");
    EXPECT_EQ(session.commands.undoList().size(), steps) << "nothing changed";

    // A take that arrives meanwhile stays, whatever is undone.
    library.update([](TrackerDataSet& live) { live.recordings.push_back(take("3")); });
    // Takes back the deletion of take "1" while the list is "2", "3": it is inserted at position 0
    // again, and "3" is merely pushed along.
    session.commands.undo();
    EXPECT_EQ(data.recordings.size(), 3u);
}

TEST_F(MocapEdits, KeyframesTakeGroupsAndPairsAlong) {
    auto& pairs = session.document.part<PairList>();
    // An empty group is enough to claim number 7, so the next unnamed group gets 8.
    library.replaceAll({.groups = {{.id = "x", .name = "Mocap group 7", .members = {}}}});
    expectUndoable(
        [&] {
            addMocapGroup(context, " ", std::vector<TrackerFrame>{{.time = 10}, {.time = 20}});
        },
        {"k:Mocap group 8 · 1", "k:Mocap group 8 · 2", "g:Mocap group 70", "g:Mocap group 82"});
    // Copies of the ids, because the keyframes and groups they come from are about to be deleted.
    const QString first = data.keyframes[0].id, second = data.keyframes[1].id, group = data.groups[1].id;
    pairs.add({.mocapId = first, .exprId = "smile", .group = group});
    pairs.add({.mocapId = second, .exprId = "smile", .group = group});

    expectUndoable([&] { deleteMocapKeyframe(context, first); },
                   {"k:Mocap group 8 · 2", "g:Mocap group 70", "g:Mocap group 81"});
    EXPECT_EQ(pairs.pairs().size(), 1u);
    // expectUndoable() left the keyframe deleted and one pair in the list; this undo restores the
    // keyframe and its pair together.
    session.commands.undo();
    EXPECT_EQ(pairs.pairs().size(), 2u);

    deleteKeyframeGroup(context, group);
    EXPECT_EQ(data.keyframes.size(), 2u);
    // The pair outlives its group and only loses the reference to it, which the undo below puts
    // back.
    EXPECT_FALSE(pairs.pairs()[0].group);
    session.commands.undo();
    EXPECT_EQ(pairs.pairs()[0].group, group);
}

TEST_F(MocapEdits, GoToFilesAndComeBack) {
    const QTemporaryDir folder;
    const auto write = [&](const char* name, QByteArrayView bytes) {
        writeFileReplacing(folder.filePath(name), bytes);
        return folder.filePath(name);
    };
    // The suffix in capitals shows that the kind of a file is recognized in either case.
    const QString frames = write("a.JSON", R"([{"t":1,"label":"x"},{"t":2,"label":"y"}])");
    const QString clip = write("b.vclip", "VCLP\2hi????[{\"t\":5}]");
    const auto import = [&](const QStringList& paths) { return valueOf(importMocapFiles(context, paths)); };
    library.replaceAll({.snapshots = {{.label = "old"}}});
    // The list of frames replaces "old", while the clip given twice becomes two takes. The text
    // file adds nothing to the library.
    expectUndoable([&] { import({frames, clip, clip, write("c.txt", "?")}); }, {"s:x", "s:y", "r:hi", "r:hi"});
    EXPECT_NE(data.recordings[0].id(), data.recordings[1].id());
    // The clip alone would be fine, but "d.json" isn't a list of frames and makes the whole import
    // fail before the library is edited.
    EXPECT_NE(failureOf(importMocapFiles(context, {clip, write("d.json", "{}")})), "");
    EXPECT_EQ(data.recordings.size(), 2u) << "nothing of a failed import stays";

    const QString set = folder.filePath("e.qilmocap");
    finish(saveMocapSet(context, set));
    // Neither the broken clip nor the empty list of frames is an error: both are reported by name
    // as files of no use.
    const ImportedMocap told = import({set, write("f.vclip", "text"), write("g.json", "[]")});
    EXPECT_EQ(data.recordings.size(), 2u) << "a set is opened, not imported";
    EXPECT_EQ(told.sets, QStringList(set));
    EXPECT_EQ(told.others, (QStringList{"f.vclip", "g.json"}));
    // Opening the set that was saved from this very library doubles its snapshots and takes, 2 and
    // 2 becoming 4 and 4.
    expectUndoable([&] { EXPECT_EQ(valueOf(openMocapSet(context, set)), QStringList()); },
                   {"s:x", "s:y", "s:x", "s:y", "r:hi", "r:hi", "r:hi", "r:hi"});
    EXPECT_NE(failureOf(openMocapSet(context, frames)), "");

    // The call notes which document is open before it waits for the file. Replacing the document
    // in between must keep the set out of the new one.
    auto late = openMocapSet(context, set);
    session.document.layers.setDocument(LayerDocument{.width = 1, .height = 1});
    library.replaceAll({});
    finish(std::move(late));
    EXPECT_TRUE(data.isEmpty()) << "another document is open now";

    // The library is empty by now, so the file holds nothing: opening it gives no list of names,
    // and importing it counts it among the others.
    finish(saveMocapSet(context, set));
    EXPECT_EQ(valueOf(openMocapSet(context, set)), std::nullopt);
    EXPECT_EQ(import({set}).others, QStringList("e.qilmocap"));
}

TEST_F(MocapEdits, MergesSets) {
    const TrackerDataSet set{.snapshots = {{}},
                             .recordings = {take("1")},
                             .keyframes = {{.id = "k"}},
                             .groups = {{.id = "g", .members = {"k"}}}};
    mergeMocapSet(context, set);
    // The second time, the snapshot is added again and the take is copied under a new id, but
    // keyframe "k" and group "g" are already there.
    mergeMocapSet(context, set);
    EXPECT_EQ(data.snapshots.size(), 2u);
    ASSERT_EQ(data.recordings.size(), 2u);
    EXPECT_NE(data.recordings[0].id(), data.recordings[1].id());
    EXPECT_EQ(data.keyframes.size(), 1u);
    EXPECT_EQ(data.groups.size(), 1u);
    // "h" takes over "k", the only member of "g", and "g" disappears.
    mergeMocapSet(context, {.groups = {{.id = "h", .members = {"k"}}}});
    EXPECT_THAT(data.groups, testing::ElementsAre(KeyframeGroup{.id = "h", .members = {"k"}}))
        << "a face is in one group";
}

}  // namespace
