/*
 * Tests the service with the real default file and a user's file in a temporary folder. The tests
 * go through load(), assign() and resetToDefaults(), and compare the file's bytes with the
 * bindings in force, since a change must reach both and a refused one neither.
 */
#include "app/settings/keys/input_mapping_service.h"

#include <set>

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>
#include <gmock/gmock.h>

#include "app/base/files.h"
#include "app/base/log.h"
#include "app/settings/assets/asset_path.h"
#include "app/settings/assets/asset_path_testing.h"

using namespace quillo;
using Outcome = KeyAssignment::Outcome;

namespace {

constexpr KeyChord kFree{Qt::Key_F12, true, true};  // no default binding has it

class InputMapping : public testing::Test {
protected:
    // The service exists before this body runs, but it looks for no file until load(), when
    // APPDATA points to the temporary folder. The folder of the user's file is made here because
    // write() needs it.
    InputMapping() {
        useSourceAssets();
        qputenv("APPDATA", folder_.path().toUtf8());
        QDir().mkpath(QFileInfo(InputMappingService::userFile()).path());
        setLogSink([this](const QString& line) { log << line; });
    }
    // The sink holds `this`, so it has to go before the log does.
    ~InputMapping() override { setLogSink({}); }

    static QByteArray defaults() { return readFile(assetPath("config/keybindings.yaml")); }
    static void write(const QByteArray& text) { writeFileReplacing(InputMappingService::userFile(), text); }
    static bool hasFile() { return QFileInfo::exists(InputMappingService::userFile()); }

    QStringList log;
    InputMappingService service;

private:
    QTemporaryDir folder_;
};

TEST_F(InputMapping, theDefaultFileBindsEveryActionOnce) {
    ASSERT_TRUE(service.load());
    // An unknown key label would have been logged as a warning.
    EXPECT_EQ(log, QStringList());
    EXPECT_FALSE(hasFile());

    std::set<AppAction> bound;
    const auto check = [&bound](const ChordTable& table) {
        // A new set for each table: a chord may appear in two tables, but not twice in one.
        std::set<QString> chords;
        for (const auto& [action, chord] : table) {
            bound.insert(action);
            EXPECT_TRUE(chords.insert(chord.label()).second) << chord.label().toStdString();
        }
    };
    check(service.globalBindings());
    for (const auto& [mode, table] : service.modeBindings()) check(table);
    for (const PointerBinding& binding : service.pointerBindings()) bound.insert(binding.action);
    // The count in a set is 0 or 1 and is compared with a bool: an action with a command id must
    // be bound, while one without an id, and toolBrush, must not be.
    for (const AppAction action : enumMembers<AppAction>())
        EXPECT_EQ(bound.count(action), !commandId(action).isEmpty() && action != AppAction::toolBrush)
            << commandId(action).toStdString();
}

TEST_F(InputMapping, rebindingChangesOneEntryOfTheUsersFile) {
    service.load();
    int changes = 0;
    const Subscription subscription = service.listen([&changes] { ++changes; });
    // panCanvas has no key press in the global table that could be rewritten. The throw comes
    // before the reload, so `changes` is still 0 here.
    EXPECT_THROW(service.assign({}, AppAction::panCanvas, kFree), std::exception);
    EXPECT_EQ(service.assign({}, AppAction::toolMove, kFree).outcome, Outcome::assigned);
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(*service.globalBindings().get(AppAction::toolMove), kFree);
    // The new file is the default one with a single entry changed, byte for byte.
    EXPECT_EQ(readFile(InputMappingService::userFile()),
              defaults().replace("tool_move: { input: key_down, key: v }",
                                 "tool_move: { input: key_down, key: f12, modifiers: [ctrl, shift] }"));

    // toolMove now has the chord globally, which also blocks it for an action of a workspace.
    const KeyAssignment taken = service.assign("Stage", AppAction::lightMoveUp, kFree);
    EXPECT_EQ(taken.outcome, Outcome::taken);
    EXPECT_EQ(taken.takenBy, AppAction::toolMove);
    EXPECT_EQ(service.assign({}, AppAction::undo, {Qt::Key_W, false, true}).takenBy, AppAction::lightAimUp);
    // Home is a key without a name for the file.
    EXPECT_EQ(service.assign({}, AppAction::undo, {Qt::Key_Home}).outcome, Outcome::unsupportedKey);
    EXPECT_EQ(changes, 1);

    service.resetToDefaults();
    EXPECT_FALSE(hasFile());
    EXPECT_EQ(*service.globalBindings().get(AppAction::toolMove), KeyChord{Qt::Key_V});
}

TEST_F(InputMapping, everyKeyCanBeSetBackToItsDefault) {
    service.load();
    // Takes the table by value: assign() replaces the service's bindings while this loop runs over
    // them.
    const auto checkAll = [this](const QString& mode, const ChordTable defaults) {
        for (const auto& [action, chord] : defaults) {
            EXPECT_EQ(service.assign(mode, action, kFree).outcome, Outcome::assigned);
            // Fails if a default chord that also occurs in another table is reported as taken.
            EXPECT_EQ(service.assign(mode, action, chord).outcome, Outcome::assigned)
                << mode.toStdString() << ' ' << commandId(action).toStdString();
        }
    };
    checkAll({}, service.globalBindings());
    // A copy, for the same reason.
    const auto modes = service.modeBindings();
    for (const auto& [mode, table] : modes) checkAll(mode, table);
}

TEST_F(InputMapping, aBadFileLeavesTheBindingsInForce) {
    write("actions: {");
    EXPECT_FALSE(service.load());
    // One line for the bad file; taking the defaults instead logs nothing.
    EXPECT_EQ(log.size(), 1);
    EXPECT_EQ(*service.globalBindings().get(AppAction::toolMove), KeyChord{Qt::Key_V});
    // The broken text can't be edited either, and it stays as the user left it.
    EXPECT_THROW(service.assign({}, AppAction::toolMove, kFree), std::exception);
    EXPECT_EQ(readFile(InputMappingService::userFile()), "actions: {");

    write("actions:\n  tool_move: {input: key_down, key: k}\n");
    EXPECT_TRUE(service.load());
    // Valid YAML this time, but "actions" is no map. K stays in force, not the default V, since
    // bindings had been read before.
    write("actions: 5\n");
    EXPECT_FALSE(service.load());
    EXPECT_EQ(*service.globalBindings().get(AppAction::toolMove), KeyChord{Qt::Key_K});
}

TEST_F(InputMapping, newDefaultsAreWrittenToTheUsersFileOnce) {
    write("# mine\nactions:\n   tool_move: {input: key_down, key: k}\n");
    EXPECT_TRUE(service.load());
    EXPECT_EQ(*service.globalBindings().get(AppAction::toolMove), KeyChord{Qt::Key_K});
    EXPECT_EQ(*service.globalBindings().get(AppAction::undo), (KeyChord{Qt::Key_Z, true}));
    const QByteArray merged = readFile(InputMappingService::userFile());
    // New entries go to the top of the section and take on the user's indentation of three spaces.
    EXPECT_TRUE(merged.startsWith("# mine\nactions:\n   tool_mesh:"));
    EXPECT_TRUE(service.load());
    // The second load finds nothing to add.
    EXPECT_EQ(readFile(InputMappingService::userFile()), merged);
}

}  // namespace
