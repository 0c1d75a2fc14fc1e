#include "app/document/saving/project_loader.h"

#include "app/base/files.h"
#include "app/document/saving/saved_project_testing.h"
#include "app/document/saving/working_resolution_watcher.h"
#include "app/files/zip/zip_reader.h"
#include "app/stage/model/depth/depth_store.h"

namespace quillo {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

struct ProjectLoaderTest : SavedProjectTest {
    void setResolution(const char* resolution) {
        preferences.setValue(preferences::kWorkingResolution, Json(resolution));
    }
    void damageTexture(int layer) {
        ZipReader archive = ZipReader::openFile(project);
        const ZipReader::Entry* const entry = archive.entries().get(QStringLiteral("textures/layer_%1.rgba").arg(layer));
        QFile file(project);
        ASSERT_TRUE(entry && file.open(QIODevice::ReadWrite));
        file.seek(qint64(entry->offset) + 30 + 21 + qint64(entry->storedSize) / 2);
        file.write("????");
    }
    static std::vector<QRgb> colors(TestDocumentSession& session) {
        std::vector<QRgb> colors;
        for (const ImageLayer* layer : pixelLayers(session.parts.document.layers.document()->rootLayers)) {
            const QImage* const image = session.parts.images.image(layer->id);
            colors.push_back(image ? image->pixel(0, 0) : 0);
        }
        return colors;
    }
    /// Gives one layer pixels that no artwork has.
    void paintMouth(TestDocumentSession& session) {
        const int mouth = pixelLayers(session.parts.document.layers.document()->rootLayers)[0]->id;
        session.parts.pixels.put(mouth, QByteArray(32 * 32 * 4, 'm'), 32, 32);
    }
};

TEST_F(ProjectLoaderTest, RecoversEveryPictureWhateverTheResolution) {
    TestDocumentSession session;
    ASSERT_TRUE(openArtwork(session));
    save(session);
    const QString moved = folder.filePath(QStringLiteral("moved.psd"));

    // Opened at another resolution, the layers have other pixels than the project file.
    setResolution("4");
    TestDocumentSession quarter;
    ASSERT_TRUE(load(quarter));
    EXPECT_TRUE(quarter.isAtRest);
    EXPECT_THAT(pixelWidths(quarter), ElementsAre(8, 16));
    autosave(quarter);
    ASSERT_TRUE(QFile::rename(artwork, moved));
    crash(quarter);
    TestDocumentSession recovered;
    ASSERT_TRUE(recover(recovered));
    EXPECT_THAT(pixelWidths(recovered), ElementsAre(8, 16));
    EXPECT_TRUE(filesOf(recovered).isModified());
    EXPECT_EQ(filesOf(recovered).path(), project);

    // The autosave relies on the file's pixels, and the file is then saved at another resolution elsewhere.
    setResolution("1");
    TestDocumentSession whole;
    ASSERT_TRUE(load(whole));
    EXPECT_THAT(pixelWidths(whole), ElementsAre(32, 64));
    paintMouth(whole);
    autosave(whole);
    filesOf(recovered).fileStamp = readFileStamp(project);
    save(recovered);
    crash(whole);
    TestDocumentSession mixed;
    ASSERT_TRUE(recover(mixed));
    EXPECT_THAT(pixelWidths(mixed), ElementsAre(32, 16));
}

TEST_F(ProjectLoaderTest, TakesDamagedPicturesFromTheArtwork) {
    TestDocumentSession session;
    ASSERT_TRUE(openArtwork(session));
    save(session);
    damageTexture(0);
    damageTexture(1);
    const QByteArray damaged = readFile(project);
    {
        TestDocumentSession mended;
        ASSERT_TRUE(load(mended));
        EXPECT_EQ(colors(mended), colors(session));
        EXPECT_TRUE(filesOf(mended).isModified());
        ASSERT_EQ(notices.notices().size(), 1u);
        EXPECT_THAT(notices.notices()[0].message.toStdString(), Not(HasSubstr("face")));
    }
    ASSERT_TRUE(QFile::remove(artwork));
    TestDocumentSession blank;
    ASSERT_TRUE(load(blank));
    EXPECT_THAT(pixelWidths(blank), ElementsAre(0, 0));
    ASSERT_EQ(notices.notices().size(), 1u);
    EXPECT_THAT(notices.notices()[0].message.toStdString(), HasSubstr("mouth, face"));

    save(blank);
    EXPECT_EQ(readFile(folder.filePath(QStringLiteral("face.damaged.qilproject"))), damaged);
    save(blank);
    EXPECT_FALSE(QFile::exists(folder.filePath(QStringLiteral("face.damaged-2.qilproject"))));
}

TEST_F(ProjectLoaderTest, OpensWithoutDamagedDepth) {
    TestDocumentSession session, next;
    ASSERT_TRUE(openArtwork(session));
    session.parts.document.part<DepthStore>().applyLoaded({{0, {.image = QImage(1, 1, QImage::Format_RGBA8888), .png = "-"}}},
                                                          {});
    save(session);
    ASSERT_TRUE(load(next));
    EXPECT_TRUE(next.parts.document.part<DepthStore>().layers().empty());
    ASSERT_EQ(notices.notices().size(), 1u);
    EXPECT_THAT(notices.notices()[0].message.toStdString(), HasSubstr("depth"));
}

TEST_F(ProjectLoaderTest, RecoversWhatIsWholeInADamagedProject) {
    TestDocumentSession session;
    ASSERT_TRUE(openArtwork(session));
    save(session);
    autosave(session);
    crash(session);
    ASSERT_TRUE(QFile::remove(artwork));
    damageTexture(0);
    const QByteArray damaged = readFile(project).chopped(300);  // and its directory is gone
    writeFileReplacing(project, damaged);

    TestDocumentSession recovered;
    ASSERT_TRUE(recover(recovered));
    EXPECT_THAT(pixelWidths(recovered), ElementsAre(32, 0));
    ASSERT_EQ(notices.notices().size(), 1u);
    EXPECT_THAT(notices.notices()[0].message.toStdString(), HasSubstr(": face"));
    save(recovered);
    EXPECT_EQ(readFile(folder.filePath(QStringLiteral("face.damaged.qilproject"))), damaged);
    TestDocumentSession next;
    ASSERT_TRUE(load(next));
    EXPECT_THAT(pixelWidths(next), ElementsAre(32, 0));
}

TEST_F(ProjectLoaderTest, FollowsTheChosenResolution) {
    TestDocumentSession first, second, empty;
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
    TestDocumentSession session;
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
