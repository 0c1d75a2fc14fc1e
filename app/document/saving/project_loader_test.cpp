#include "app/document/saving/project_loader.h"

#include "app/base/files.h"
#include "app/document/saving/saved_project_testing.h"
#include "app/document/saving/working_resolution_watcher.h"

namespace quillo {

using testing::ElementsAre;

struct ProjectLoaderTest : SavedProjectTest {
    void setResolution(const char* resolution) {
        preferences.setValue(preferences::kWorkingResolution, Json(resolution));
    }
    /// Gives one layer pixels that no artwork has.
    void paintMouth(DocumentSession& session) {
        const int mouth = pixelLayers(session.parts.document.layers.document()->rootLayers)[0]->id;
        session.parts.pixels.put(mouth, QByteArray(32 * 32 * 4, 'm'), 32, 32);
    }
};

TEST_F(ProjectLoaderTest, RecoversEveryPictureWhateverTheResolution) {
    DocumentSession session;
    ASSERT_TRUE(openArtwork(session));
    save(session);
    const QString moved = folder.filePath(QStringLiteral("moved.psd"));

    // Opened at another resolution, the layers have other pixels than the project file.
    setResolution("4");
    DocumentSession quarter;
    ASSERT_TRUE(load(quarter));
    EXPECT_TRUE(quarter.isAtRest);
    EXPECT_THAT(pixelWidths(quarter), ElementsAre(8, 16));
    autosave(quarter);
    ASSERT_TRUE(QFile::rename(artwork, moved));
    DocumentSession recovered;
    ASSERT_TRUE(load(recovered, autosavePathOf(project)));
    EXPECT_THAT(pixelWidths(recovered), ElementsAre(8, 16));
    EXPECT_TRUE(filesOf(recovered).isModified());
    EXPECT_EQ(filesOf(recovered).path(), project);

    // The autosave relies on the file's pixels, and the file is then saved at another resolution elsewhere.
    setResolution("1");
    DocumentSession whole;
    ASSERT_TRUE(load(whole));
    EXPECT_THAT(pixelWidths(whole), ElementsAre(32, 64));
    paintMouth(whole);
    autosave(whole);
    const QByteArray left = readFile(autosavePathOf(project));
    save(recovered);
    writeFileReplacing(autosavePathOf(project), left);
    DocumentSession mixed;
    ASSERT_TRUE(load(mixed, autosavePathOf(project)));
    EXPECT_THAT(pixelWidths(mixed), ElementsAre(32, 16));
}

TEST_F(ProjectLoaderTest, FollowsTheChosenResolution) {
    DocumentSession first, second, empty;
    ASSERT_TRUE(openArtwork(first));
    ASSERT_TRUE(openArtwork(second));
    const auto sessions = [&] { return std::vector<EditorSession*>{&first, &empty, &second}; };
    const WorkingResolutionWatcher watcher({.loader = loader, .preferences = preferences, .sessions = sessions});
    setResolution("8");
    setResolution("2");
    const auto isSettled = [&] { return pixelWidths(first)[0] == 16 && pixelWidths(second)[0] == 16; };
    EXPECT_TRUE(QTest::qWaitFor(isSettled));
    QTest::qWait(50);
    EXPECT_THAT(pixelWidths(first), ElementsAre(16, 32));
    EXPECT_THAT(pixelWidths(second), ElementsAre(16, 32));
    EXPECT_EQ(first.parts.document.layers.workingResolution(), 2);
    EXPECT_EQ(empty.parts.document.layers.workingResolution(), 2);
    EXPECT_FALSE(first.isLoading());
    EXPECT_TRUE(notices.notices().empty());
}

TEST_F(ProjectLoaderTest, LeavesLayersThatTheArtworkNoLongerHas) {
    DocumentSession session;
    ASSERT_TRUE(openArtwork(session));
    Vantor::Psd::TestFile file{.width = 80, .height = 80};
    file.layers = {Vantor::Psd::solidLayer("hat", {0, 0, 32, 64}, 9, 9, 9),
                   Vantor::Psd::solidLayer("mouth", {8, 8, 40, 40}, 0, 0, 200)};
    const Vantor::Psd::Bytes bytes = file.bytes();
    writeFileReplacing(artwork, QByteArrayView(bytes.data(), qsizetype(bytes.size())));
    QCoro::waitFor(loader.reloadLayersAtResolution(session, 2));
    EXPECT_THAT(pixelWidths(session), ElementsAre(16, 64));
}

}  // namespace quillo
