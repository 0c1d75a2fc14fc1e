// The studio's main road, in the program's own window and with its own dialogs.
#include <csignal>

#include <QCoroTask>
#include <QProcess>
#include <QTemporaryDir>
#include <QTest>
#include <gmock/gmock.h>

#include "app/canvas/offscreen_cover_renderer.h"
#include "app/l10n/common_messages.h"
#include "app/rig/commands/cage_commands.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/expressions/key_package_list.h"
#include "app/rig/model/mesh_store.h"
#include "app/shell/service_locator.h"
#include "runner/walk/studio_testing.h"

namespace quillo {

namespace {

const QString kArt = QStringLiteral(QUILLO_WALK_ART);

/// How many of a hundred pixels differ clearly.
double difference(const QImage& left, const QImage& right) {
    // Counts as wholly different, so a null picture can't pass where 0 is expected.
    if (left.size() != right.size() || left.isNull()) return 100;
    // One format for both, with four bytes to a pixel, lets the loops compare them channel by
    // channel.
    const QImage a = left.convertToFormat(QImage::Format_RGBA8888_Premultiplied);
    const QImage b = right.convertToFormat(QImage::Format_RGBA8888_Premultiplied);
    qint64 count = 0;
    for (int y = 0; y < a.height(); ++y) {
        const uchar *p = a.constScanLine(y), *q = b.constScanLine(y);
        for (int x = 0; x < 4 * a.width(); x += 4) {
            int most = 0;
            for (int i = 0; i < 4; ++i) most = std::max(most, std::abs(p[x + i] - q[x + i]));
            // The channel that differs most decides: 24 apart doesn't count, 25 does. A result of
            // 0 therefore means no clear difference, not equal bytes.
            count += most > 24;
        }
    }
    // For example, 1000 differing pixels in a picture of 1000 by 500 give 0.2.
    return 100.0 * double(count) / (double(a.width()) * a.height());
}

class StudioWalk : public testing::Test {
protected:
    StudioWalk() {
        // The process that gets killed keeps the APPDATA it inherits from the walk. With a folder
        // of its own, its autosave would not be where the walk's next studio looks.
        if (!qEnvironmentVariableIsSet("QUILLO_WALK_CRASH")) qputenv("APPDATA", folder.path().toUtf8());
    }
    const QTemporaryDir folder;
    const QString project = folder.filePath(QStringLiteral("portrait.qilproject"));
};

/// Run by the walk in a process of its own: edits the project, and is killed.
TEST_F(StudioWalk, DISABLED_EditsUntilKilled) {
    Studio studio({qEnvironmentVariable("QUILLO_WALK_CRASH")});
    studio.awaitDocument();
    studio.moveCagePoint(3, {0, 90});
    // Exactly one autosave has to be written before the kill, or there would be nothing to
    // recover.
    ASSERT_EQ(QCoro::waitFor(studio.tabs().autosaves().runOnce()), 1);
    // This signal can't be caught, so no destructor runs and the edit stays out of the project
    // file.
    raise(SIGKILL);
}

}  // namespace

TEST_F(StudioWalk, ArtworkIsMovedSavedRecoveredAndPlayed) {
    // Declared outside the blocks, because later runs of the studio are compared with `moved`.
    QImage atRest, moved;
    {
        Studio studio;
        studio.drop(kArt + QStringLiteral("/portrait.psd"));
        studio.awaitDocument();
        const QImage preview(kArt + QStringLiteral("/preview.png"));
        EXPECT_LT(difference(services().get<OffscreenCoverRenderer>().render(studio.editor().view(), preview.size()), preview), 0.2);

        EXPECT_TRUE(QCoro::waitFor(studio.editor().remesh().remeshLayer(studio.idOf("Lower lip"))));
        studio.addCage("Lower lip");
        atRest = studio.picture();
        studio.moveCagePoint(2, {70, 90});
        moved = studio.picture();
        // Both bounds are percentages: in a picture of a million pixels, more than 300 but fewer
        // than 3000 may change.
        EXPECT_GT(difference(moved, atRest), 0.03) << "the mouth moves";
        EXPECT_LT(difference(moved, atRest), 0.3) << "and nothing else";
        // `atRest` was taken with the cage already there, so one undo has to take back the move
        // alone.
        studio.press(Qt::Key_Z);
        EXPECT_EQ(difference(studio.picture(), atRest), 0);
        studio.press(Qt::Key_Y);
        EXPECT_EQ(difference(studio.picture(), moved), 0);

        // A key that opens the mouth, for the exported model.
        ExpressionKeyframe open{.id = QStringLiteral("open"), .name = QStringLiteral("Open")};
        open.deltas[studio.idOf("Lower lip")] = {{0, 0}, {0, 0}, {0, 40}, {0, 40}};
        // Added after `moved` was taken. The reopened project is still compared with that picture,
        // so neither the expression nor its key may change what is shown.
        studio.document().part<ExpressionList>().add(open);
        KeyPackage key{.label = QStringLiteral("Open")};
        key.samples = {{.pos = {0, 0}, .exprId = open.id}};
        studio.document().part<KeyPackageList>().add(key);

        studio.press(Qt::Key_S);
        studio.chooseFile(project);
        // Waits for the path as well as the clean state, since the saving goes on after the dialog
        // has been answered.
        ASSERT_TRUE(waitFor([&] { return studio.file().path() == project && !studio.file().isModified(); }));
    }
    {
        Studio studio({project});
        studio.awaitDocument();
        EXPECT_EQ(difference(studio.picture(), moved), 0) << "as it was saved";
    }

    QProcess crash;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(QStringLiteral("QUILLO_WALK_CRASH"), project);
    crash.setProcessEnvironment(environment);
    // Starts this same test program again. The filter picks the test by the end of its name, so
    // the two must be renamed together, and a disabled test runs only with the extra flag.
    crash.start(QCoreApplication::applicationFilePath(),
                {QStringLiteral("--gtest_also_run_disabled_tests"), QStringLiteral("--gtest_filter=*EditsUntilKilled")});
    ASSERT_TRUE(crash.waitForFinished(60000));
    // A failed assertion in the child would end it with a normal exit, so only the kill passes
    // here; otherwise its output is shown.
    ASSERT_EQ(crash.exitStatus(), QProcess::CrashExit) << crash.readAll().toStdString();

    const QString runtime = folder.filePath(QStringLiteral("portrait.qilruntime"));
    {
        Studio studio({project});
        // The question about restoring is answered before the document is awaited.
        studio.click(commonMessages().restore());
        studio.awaitDocument();
        const QImage recovered = studio.picture();
        // The child moved another corner than the walk did, so the recovered picture must differ
        // from the saved one.
        EXPECT_GT(difference(recovered, moved), 0.03) << "the edit before the crash is there";

        // Held, not awaited: the export asks for a file, and the next line has to answer that
        // dialog.
        const Task<> exported = studio.tabs().exportRuntime();
        studio.chooseFile(runtime);
        ASSERT_TRUE(waitFor([&] { return exported.isReady(); }));
        EXPECT_EQ(difference(studio.picture(), recovered), 0);
    }
    QProcess player;
    player.start(QStringLiteral(QUILLO_PLAY_RIG), {runtime});
    ASSERT_TRUE(player.waitForFinished());
    EXPECT_EQ(player.exitCode(), 0) << player.readAllStandardError().toStdString();
    const std::string moves = player.readAllStandardOutput().toStdString();
    // The first digit must not be zero: "Lower lip: 12" matches, "Lower lip: 0.4" doesn't.
    EXPECT_THAT(moves, testing::ContainsRegex("Lower lip: [1-9]"));
    // The key moves the lip only, so the player may not name the nose at all.
    EXPECT_THAT(moves, testing::Not(testing::HasSubstr("Nose")));
}

}  // namespace quillo
