/*
 * Checks that opening, recovering and reloading projects keep each layer's own picture, whatever
 * happens to the project file or its artwork on disk. The tests save a small document, then
 * change, damage or remove files, and load or recover it in another session. They judge the
 * outcome by the widths and colours of the pictures, by the notices and by whether the document
 * counts as modified. The artwork has a "face" 64 wide as layer 0 and above it a "mouth" 32 wide
 * as layer 1, and lists of widths begin with the topmost layer.
 */
#include "app/document/saving/project_loader.h"

#include <QBuffer>

#include "app/base/files.h"
#include "app/base/task_testing.h"
#include "app/document/project/layer_clipboard.h"
#include "app/document/saving/damaged_texture_testing.h"
#include "app/document/saving/recovery.h"
#include "app/document/saving/saved_project_testing.h"
#include "app/document/saving/working_resolution_watcher.h"
#include "app/rig/commands/layer_removal.h"
#include "app/stage/model/depth/depth_store.h"

namespace quillo {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::UnorderedElementsAre;

struct ProjectLoaderTest : SavedProjectTest {
    void setResolution(const char* resolution) {
        preferences.setValue(preferences::kWorkingResolution, Json(resolution));
    }
    // One pixel stands for a whole layer, because the layers are of one colour; that also lets
    // pictures of different resolutions be compared. A layer without an image gives 0.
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
        // The first one is the topmost, the mouth. Its new pixels have the old size, 32 by 32 with
        // 4 bytes each, so a test can tell them by their contents alone.
        const int mouth = pixelLayers(session.parts.document.layers.document()->rootLayers)[0]->id;
        session.parts.pixels.put(mouth, QByteArray(32 * 32 * 4, 'm'), 32, 32);
    }
};

TEST_F(ProjectLoaderTest, KeepsWholePicturesWhileTheyAreShownSmaller) {
    TestDocumentSession session;
    ASSERT_TRUE(openArtwork(session));
    save(session);
    const auto texture = [&](int layer) { return readBundleTextures(project).at(layer).data; };
    const QByteArray mouth = texture(1);
    setResolution("4");
    TestDocumentSession quarter;
    ASSERT_TRUE(load(quarter));
    // A quarter of 32 and 64. The whole pictures stay behind these, which the save below has to
    // show by writing the same texture as before.
    EXPECT_THAT(pixelWidths(quarter), ElementsAre(8, 16));
    EXPECT_EQ(colors(quarter), colors(session));
    save(quarter);
    EXPECT_EQ(texture(1), mouth);
    EXPECT_EQ(readToldPictures(project).at(1).size, QSize(32, 32));

    // With the artwork gone, the full widths can only come from the pictures kept in memory.
    ASSERT_TRUE(QFile::remove(artwork));
    finish(loader.reloadLayersAtResolution(quarter, 1));
    EXPECT_THAT(pixelWidths(quarter), ElementsAre(32, 64));
    autosave(quarter);
    crash(quarter);
    TestDocumentSession recovered;
    ASSERT_TRUE(recover(recovered));
    // The preference is still a quarter, but reloadLayersAtResolution() refuses to go coarser
    // without artwork.
    EXPECT_THAT(pixelWidths(recovered), ElementsAre(32, 64)) << "nothing gets smaller without its artwork";
    EXPECT_TRUE(filesOf(recovered).isModified());
    EXPECT_EQ(filesOf(recovered).path(), project);
    EXPECT_TRUE(notices.notices().empty());
}

TEST_F(ProjectLoaderTest, RecoversEveryPictureWhateverTheResolution) {
    TestDocumentSession session;
    ASSERT_TRUE(openArtwork(session));
    save(session);
    TestDocumentSession whole;
    ASSERT_TRUE(load(whole));
    paintMouth(whole);
    autosave(whole);

    // The autosave relies on the file's pixels, and the file is then saved at another resolution elsewhere.
    setResolution("4");
    TestDocumentSession quarter;
    ASSERT_TRUE(openArtwork(quarter));
    save(quarter);
    ASSERT_TRUE(QFile::remove(artwork));
    crash(whole);
    TestDocumentSession mixed;
    ASSERT_TRUE(recover(mixed));
    // The painted mouth is in the autosave itself and keeps its 32. The face comes from the
    // project file, which by now has it at a quarter, 64 / 4 = 16.
    EXPECT_THAT(pixelWidths(mixed), ElementsAre(32, 16));
}

TEST_F(ProjectLoaderTest, RecoversNoPictureOfAnotherLayer) {
    TestDocumentSession session, other, recovered;
    ASSERT_TRUE(openArtwork(session));
    save(session);
    autosave(session);
    // The project is then replaced elsewhere.
    using Vantor::Psd::solidLayer;
    // The hair takes the number and the place of the mouth but has another name and colour, so
    // only these can give it away.
    writeArtwork({solidLayer("face", {0, 0, 64, 64}, 0, 200, 0), solidLayer("hair", {8, 8, 40, 40}, 9, 9, 9)});
    ASSERT_TRUE(openArtwork(other));
    save(other);
    ASSERT_TRUE(QFile::remove(artwork));
    crash(session);
    ASSERT_TRUE(recover(recovered));
    // The mouth stays empty instead of showing the hair. The face is found again by its name,
    // though its colour has changed.
    EXPECT_THAT(pixelWidths(recovered), ElementsAre(0, 64));
    ASSERT_EQ(notices.notices().size(), 1u);
    EXPECT_THAT(notices.notices()[0].message.toStdString(), HasSubstr("mouth"));
}

TEST_F(ProjectLoaderTest, TakesFinerPicturesOnlyOfTheSameLayers) {
    using Vantor::Psd::solidLayer;
    // Layers are listed from the bottom up here, while the widths below begin at the top.
    const auto face = solidLayer("face", {0, 0, 64, 64}, 200, 0, 0), mouth = solidLayer("mouth", {8, 8, 40, 40}, 0, 0, 200);
    const auto skin = solidLayer("skin", {0, 0, 64, 64}, 200, 0, 0), shade = solidLayer("shade", {0, 0, 64, 64}, 9, 9, 9);
    const struct {
        const char* change;
        std::vector<Vantor::Psd::TestLayer> layers;
        std::vector<int> widths;  // from the topmost layer
    } cases[] = {
        {"none", {face, mouth}, {32, 64}},
        {"a layer renamed", {skin, mouth}, {32, 64}},
        {"a layer added", {shade, face, mouth}, {8, 16}},
        {"another layer in its place", {shade, mouth}, {32, 16}},
        {"a layer removed", {face}, {8, 64}},
    };
    setResolution("4");
    TestDocumentSession session;
    ASSERT_TRUE(openArtwork(session));
    save(session);
    const std::vector<QRgb> painted = colors(session);
    // The project was saved at a quarter; loading it at full size makes the loader look in the
    // artwork for finer pictures.
    setResolution("1");
    for (const auto& [change, layers, widths] : cases) {
        writeArtwork(layers);
        TestDocumentSession whole;
        ASSERT_TRUE(load(whole));
        EXPECT_EQ(pixelWidths(whole), widths) << change;
        // Holds even where the shade has taken the place of the face: its colour must not turn up
        // in the document.
        EXPECT_EQ(colors(whole), painted) << change;
        // One finer picture is enough to make the document differ from its file.
        EXPECT_EQ(filesOf(whole).isModified(), widths != std::vector({8, 16})) << change;
        // The first two cases reach full size and stay silent; the others have to name the coarse
        // layers. The notices are dismissed so that the next case starts without them.
        EXPECT_EQ(notices.notices().empty(), widths == cases[0].widths) << change;
        for (const Notice& notice : std::vector(notices.notices())) notices.dismiss(notice.id);
    }
}

TEST_F(ProjectLoaderTest, TakesDamagedPicturesFromTheArtwork) {
    TestDocumentSession session;
    ASSERT_TRUE(openArtwork(session));
    save(session);
    damageTexture(project, 0);
    damageTexture(project, 1);
    const QByteArray damaged = readFile(project);
    {
        TestDocumentSession mended;
        ASSERT_TRUE(load(mended));
        EXPECT_EQ(colors(mended), colors(session));
        EXPECT_TRUE(filesOf(mended).isModified());
        ASSERT_EQ(notices.notices().size(), 1u);
        // No layer is named, because each damaged picture was found in the artwork; the notice
        // speaks of the file.
        EXPECT_THAT(notices.notices()[0].message.toStdString(), Not(HasSubstr("face")));
    }
    ASSERT_TRUE(QFile::remove(artwork));
    TestDocumentSession blank;
    ASSERT_TRUE(load(blank));
    EXPECT_THAT(pixelWidths(blank), ElementsAre(0, 0));
    // Still a single notice, although the first load had left one: both have the same key, made
    // from the project's path.
    ASSERT_EQ(notices.notices().size(), 1u);
    EXPECT_THAT(notices.notices()[0].message.toStdString(), HasSubstr("mouth, face"));

    save(blank);
    // The first save puts the damaged file aside, byte for byte. The second finds a whole project
    // file and must not put another one aside.
    EXPECT_EQ(readFile(folder.filePath(QStringLiteral("face.damaged.qilproject"))), damaged);
    save(blank);
    EXPECT_FALSE(QFile::exists(folder.filePath(QStringLiteral("face.damaged-2.qilproject"))));
}

TEST_F(ProjectLoaderTest, MendsOnlyLayersThatAreStillThere) {
    TestDocumentSession session;
    ASSERT_TRUE(openArtwork(session));
    save(session);
    ASSERT_TRUE(load(session));
    DocumentState& document = session.parts.document;
    LayerPixelStore& pixels = session.parts.pixels;
    const std::vector<QRgb> painted = colors(session);
    for (const int layer : {0, 1}) {
        const LayerPixelRecordPtr whole = pixels.get(layer);
        // The size is right but the contents can't be unpacked, so the damage comes out when the
        // picture is first needed.
        const LayerPixels damaged{.width = whole->width(), .height = whole->height(), .compressed = "????"};
        pixels.putRecord(layer, std::make_shared<LayerPixelRecord>(damaged));
    }
    DeleteLayerCommand removal(document, pixels, 0);
    const auto show = [&](int layer) { return session.parts.images.loadOnce(layer); };
    // The task is kept unfinished while layer 0 is deleted, so that the mending has to cope with a
    // layer that is gone.
    Task<> mending = show(1);
    removal.apply();
    finish(std::move(mending));
    EXPECT_THAT(pixelWidths(session), ElementsAre(32));
    // Undo brings back the damaged record, as mending leaves deleted layers alone. Showing the
    // layer then mends it from the artwork.
    removal.undo();
    finish(show(0));
    EXPECT_THAT(pixelWidths(session), ElementsAre(32, 64));
    EXPECT_EQ(colors(session), painted);
}

TEST_F(ProjectLoaderTest, WhatWasDeletedComesBackInFull) {
    TestDocumentSession session;
    ASSERT_TRUE(openArtwork(session));
    const auto show = [&](int factor) { finish(loader.reloadLayersAtResolution(session, factor)); };
    show(4);
    ASSERT_THAT(pixelWidths(session), ElementsAre(8, 16));
    DocumentState& document = session.parts.document;
    DeleteLayerCommand removal(document, session.parts.pixels, 0);
    // The copy is made while the pictures are shown at a quarter, and like the deleted layer it
    // must carry the whole one. After undo and paste there are two faces of 64 beside the mouth of
    // 32.
    const LayerClipboard copy = copyLayer(document, session.parts.pixels, 0);
    removal.apply();
    show(1);
    removal.undo();
    pasteLayerClipboard(document, session.parts.pixels, copy);
    EXPECT_THAT(pixelWidths(session), UnorderedElementsAre(32, 64, 64));
}

TEST_F(ProjectLoaderTest, OpensWithoutDamagedDepth) {
    TestDocumentSession session, next;
    ASSERT_TRUE(openArtwork(session));
    // The single byte is no PNG, so the depth can be saved but not read again.
    session.parts.document.part<DepthStore>().applyLoaded({{0, {.image = QImage(1, 1, QImage::Format_RGBA8888), .png = "-"}}},
                                                          {});
    save(session);
    ASSERT_TRUE(load(next));
    EXPECT_TRUE(next.parts.document.part<DepthStore>().layers().empty());
    ASSERT_EQ(notices.notices().size(), 1u);
    EXPECT_THAT(notices.notices()[0].message.toStdString(), HasSubstr("depth"));
}

TEST_F(ProjectLoaderTest, DropsTheReliefOfADeletedLayer) {
    TestDocumentSession session, next;
    ASSERT_TRUE(openArtwork(session));
    QByteArray png;
    QBuffer buffer(&png);
    buffer.open(QIODevice::WriteOnly);
    // A real PNG, so that a relief can only disappear for want of its layer and not because it is
    // damaged.
    QImage(1, 1, QImage::Format_RGBA8888).save(&buffer, "PNG");
    session.parts.document.part<DepthStore>().applyLoaded({{0, {.png = png}}, {1, {.png = png}}}, {});
    DeleteLayerCommand(session.parts.document, session.parts.pixels, 1).apply();
    save(session);
    ASSERT_TRUE(load(next));
    const auto& reliefs = next.parts.document.part<DepthStore>().layers();
    EXPECT_TRUE(reliefs.contains(0));
    EXPECT_FALSE(reliefs.contains(1)) << "the next new layer would get it";
}

TEST_F(ProjectLoaderTest, RecoversPicturesWhoseFileIsGone) {
    // The order matters: the first round removes the project and the artwork, and its last save
    // writes the project that the second round loads.
    for (const bool isReplaced : {false, true}) {
        TestDocumentSession session, recovered;
        ASSERT_TRUE(isReplaced ? load(session) : openArtwork(session));
        save(session);
        if (isReplaced) writeFileReplacing(project, "another program's");
        else ASSERT_TRUE(QFile::remove(project) && QFile::remove(artwork));
        // The autosave is written after the project file is gone or replaced, so it can't rely on
        // that file for its pixels.
        autosave(session);
        crash(session);
        ASSERT_TRUE(recover(recovered));
        EXPECT_THAT(pixelWidths(recovered), ElementsAre(32, 64));
        if (!isReplaced) save(recovered);
    }
}

TEST_F(ProjectLoaderTest, KnowsItsPicturesAfterARecovery) {
    TestDocumentSession session, recovered;
    ASSERT_TRUE(openArtwork(session));
    save(session);
    const std::map<int, ToldPicture> saved = readToldPictures(project);
    ASSERT_TRUE(saved.at(0).hash && saved.at(1).hash);
    paintMouth(session);
    autosave(session);
    crash(session);
    ASSERT_TRUE(recover(recovered));
    save(recovered);
    const std::map<int, ToldPicture> again = readToldPictures(project);
    // The face was taken from the project file at recovery and has to bring its hash along. The
    // painted mouth must have a hash too, but a new one.
    EXPECT_EQ(again.at(0).hash, saved.at(0).hash);
    EXPECT_TRUE(again.at(1).hash && again.at(1).hash != saved.at(1).hash);
}

TEST_F(ProjectLoaderTest, RecoversWhatIsWholeInADamagedProject) {
    TestDocumentSession session;
    ASSERT_TRUE(openArtwork(session));
    save(session);
    autosave(session);
    crash(session);
    ASSERT_TRUE(QFile::remove(artwork));
    damageTexture(project, 0);
    // Cutting off the end takes the directory of the zip file away, so the textures have to be
    // found without it.
    const QByteArray damaged = readFile(project).chopped(300);  // and its directory is gone
    writeFileReplacing(project, damaged);

    TestDocumentSession recovered;
    ASSERT_TRUE(recover(recovered));
    // The mouth is rescued from the remains. The face was damaged, and without the artwork it
    // stays empty.
    EXPECT_THAT(pixelWidths(recovered), ElementsAre(32, 0));
    ASSERT_EQ(notices.notices().size(), 1u);
    EXPECT_THAT(notices.notices()[0].message.toStdString(), HasSubstr(": face"));
    save(recovered);
    EXPECT_EQ(readFile(folder.filePath(QStringLiteral("face.damaged.qilproject"))), damaged);
    TestDocumentSession next;
    ASSERT_TRUE(load(next));
    // The project saved after the recovery opens normally, with the face still empty.
    EXPECT_THAT(pixelWidths(next), ElementsAre(32, 0));
}

TEST_F(ProjectLoaderTest, FollowsTheChosenResolution) {
    TestDocumentSession first, second, empty;
    ASSERT_TRUE(openArtwork(first));
    ASSERT_TRUE(openArtwork(second));
    const auto sessions = [&] { return std::vector<EditorSession*>{&first, &empty, &second}; };
    const WorkingResolutionWatcher watcher({.loader = loader, .preferences = preferences, .sessions = sessions});
    // The second change follows before the first one can settle. The sessions must end up at 2,
    // not at 8.
    setResolution("8");
    setResolution("2");
    const auto isSettled = [&] { return pixelWidths(first)[0] == 16 && pixelWidths(second)[0] == 16; };
    EXPECT_TRUE(QTest::qWaitFor(isSettled));
    // Gives a late reload for the earlier value time to spoil the result, if there were one.
    QTest::qWait(50);
    EXPECT_THAT(pixelWidths(first), ElementsAre(16, 32));
    EXPECT_THAT(pixelWidths(second), ElementsAre(16, 32));
    EXPECT_EQ(first.parts.document.layers.workingResolution(), 2);
    // A session without a document has no pictures to reload, but takes on the number.
    EXPECT_EQ(empty.parts.document.layers.workingResolution(), 2);
    EXPECT_FALSE(first.isLoading());
    EXPECT_TRUE(notices.notices().empty());
}

}  // namespace quillo
