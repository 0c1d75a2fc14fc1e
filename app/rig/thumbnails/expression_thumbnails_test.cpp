/*
 * Drives ExpressionThumbnails with a renderer that turns geometry into colour, so that the red of
 * a picture tells which expression the rig wore. Studio holds the document, the live rig and the
 * renderer, and counts the models opened and the pictures made. The tests ask through request()
 * until it stops answering with a null image. The counts add up through the first test, so its
 * steps depend on their order.
 */
#include "app/rig/thumbnails/expression_thumbnails.h"

#include <gmock/gmock.h>

#include <QCoroTimer>
#include <QDir>
#include <QTemporaryDir>

#include "app/engine/context/cover_renderer.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/engine/live/live_document_testing.h"
#include "app/rig/model/expressions/expression_list.h"

namespace quillo {

using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

/// "Paints" where the model brings the middle of the layer.
struct MeasuringRenderer : CoverRenderer {
    explicit MeasuringRenderer(const LayerImageCache& images) : images(images) {}
    const LayerImageCache& images;
    int pictures = 0;
    const LayerViewSource* prepared = nullptr;  // there is room for the pictures of one
    // True only when this source was also the last one prepared; another one takes the place and
    // has to come again. Two sources that asked in strict turns would never be ready.
    bool prepare(LayerViewSource& source, QSize) override { return std::exchange(prepared, &source) == &source; }
    QImage render(LayerViewSource& source, QSize size) override {
        ++pictures;
        EXPECT_TRUE(images.has(kCaged)) << "else the layer is left out";
        QImage picture(size, QImage::Format_RGBA8888);
        // Vertices lie flat as x, y, so twice the index is the x of the middle vertex. An x of 25
        // gives a red of 25.
        picture.fill(QColor(int(source.mesh(kCaged)->vertices()[2 * kMiddleVertex]), 0, 0));
        return picture;
    }
};

struct Studio : LiveStudio {
    QTemporaryDir folder;
    StillLiveRig still;
    QuietWorkspace workspace;
    Viewport viewport;
    // Members are built in this order, so session has to stand below the images, still, viewport
    // and workspace that it is given.
    LayerImageCache images{pixels};
    LiveRig rig{surroundings()};
    EditorContext session{document.state, pixels, images, commands, engine, still, viewport, workspace};
    MeasuringRenderer renderer{images};
    int models = 0;
    ExpressionList& list = document.state.part<ExpressionList>();

    std::unique_ptr<ExpressionThumbnails> thumbnails() {
        return std::make_unique<ExpressionThumbnails>(
            session, ExpressionThumbnails::Inputs{.openModel =
                                                      [this] {
                                                          ++models;
                                                          return rig.openThumbnailSession();
                                                      },
                                                  .renderer = &renderer,
                                                  .folder = folder.path()});
    }
    // Shifts every point of the cage alike, so the middle of the layer moves by just as much.
    ExpressionKeyframe moved(const char* id, double by) {
        const std::size_t points = std::size_t(document.cages().firstCageOfLayer(kCaged)->pointCount());
        return {.id = id, .deltas = {{kCaged, std::vector<QPointF>(points, {by, 0})}}};
    }
    static int redOf(const QImage& image) { return image.isNull() ? -1 : qRed(image.pixel(0, 0)); }
};

TEST(ExpressionThumbnails, ShowTheRigWearingEachExpression) {
    Studio studio;
    studio.document.moveCage({9, 0});  // of no expression
    // The id with ../ must not lead out of the folder; the count of files below would miss it.
    studio.list.replaceAll({studio.moved("ex1", 5), studio.moved("../ex2", -5)});
    auto thumbnails = studio.thumbnails();
    for (const auto& expression : studio.list.expressions()) EXPECT_TRUE(thumbnails->request(expression).isNull());
    const auto redOf = [&](int index) { return Studio::redOf(thumbnails->request(studio.list.expressions()[index])); };
    ASSERT_TRUE(waitUntil([&] { return redOf(1) >= 0; }));
    // The middle rests at 20, so 5 and -5 bring it to 25 and 15. The cage's own move by 9 must not
    // show.
    EXPECT_NEAR(redOf(0), 25, 1);
    EXPECT_NEAR(redOf(1), 15, 1);
    EXPECT_EQ(studio.models, 1) << "one for all that were asked for together";
    EXPECT_EQ(thumbnails->request(studio.list.expressions()[0]).size(), QSize(256, 256));

    // The present picture stays until the new one is there.
    studio.list.update("ex1", [&](ExpressionKeyframe& expression) { expression = studio.moved("ex1", 8); });
    EXPECT_NEAR(redOf(0), 25, 1);
    ASSERT_TRUE(waitUntil([&] { return redOf(0) > 26; }));
    studio.list.update("ex1", [&](ExpressionKeyframe& expression) { expression.name = "Smile"; });
    redOf(0);
    wait(20);
    // Two at first and one for the new deltas; the new name makes none, though wait() gave it
    // time.
    EXPECT_EQ(studio.renderer.pictures, 3);

    // The next run takes them from disk, but for one that is damaged.
    EXPECT_EQ(QDir(studio.folder.path()).entryList(QDir::Files).size(), 4);
    QFile damaged(studio.folder.filePath("ex1.png"));
    ASSERT_TRUE(damaged.open(QIODevice::WriteOnly));
    damaged.close();
    thumbnails = studio.thumbnails();
    redOf(0), redOf(1);
    ASSERT_TRUE(waitUntil([&] { return redOf(0) >= 0 && redOf(1) >= 0; }));
    // Only ex1, whose file was emptied, is painted again.
    EXPECT_EQ(studio.renderer.pictures, 4);

    // Other artwork, in this run and in the next one.
    const LayerPixelRecordPtr old = studio.pixels.get(kCaged);
    studio.pixels.put(kCaged, QByteArray(old->pixels().rawSize(), '\7'), old->width(), old->height());
    redOf(0);
    // The old picture answers at once, so it takes the count to tell that a new one was made.
    EXPECT_TRUE(waitUntil([&] { return redOf(0) >= 0 && studio.renderer.pictures == 5; }));
    thumbnails = studio.thumbnails();
    redOf(1);
    EXPECT_TRUE(waitUntil([&] { return redOf(1) >= 0; }));
    // ex2 was on disk, but with the former artwork.
    EXPECT_EQ(studio.renderer.pictures, 6);
}

TEST(ExpressionThumbnails, AreMadeOfTwoDocumentsAtOnce) {
    Studio studio;
    studio.list.replaceAll({studio.moved("ex1", 5)});
    const auto first = studio.thumbnails(), second = studio.thumbnails();
    const auto isThere = [&](ExpressionThumbnails& thumbnails) {
        return !thumbnails.request(studio.list.expressions()[0]).isNull();
    };
    // With & instead of &&, both are asked in each round, even while the first has nothing.
    EXPECT_TRUE(waitUntil([&] { return isThere(*first) & isThere(*second); }));
}

TEST(ExpressionThumbnails, KnowWhatAnExpressionLooksLike) {
    // The exact text is pinned, so a change of its form shows here.
    EXPECT_EQ(expressionContentHash({}, {}), "11:0:s256:w");
    ExpressionKeyframe expression{.deltas = {{3, {{1, -2}}}}};
    const QString before = expressionContentHash(expression, {});
    expression.name = "Smile";
    expression.weightCurve = TimingCurve();
    EXPECT_EQ(expressionContentHash(expression, {}), before);
    expression.appearance.visibility.set(3, false);
    EXPECT_NE(expressionContentHash(expression, {}), before);
}

}  // namespace
}  // namespace quillo
