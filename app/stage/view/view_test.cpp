/*
 * Tests the selection box, the size of sent frames, the composed stage picture and the backdrop
 * video. The box tests are plain arithmetic; the picture tests paint offscreen through SentPicture
 * and read the pixels back. Layers and films get ready over time, so these tests let events run
 * and repeat until a result or a limit is reached. The video tests write their own small files
 * into a temporary folder.
 */
#include <numbers>

#include <QDeadlineTimer>
#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include "app/base/files.h"
#include "app/canvas/document_canvas_painter.h"
#include "app/canvas/painted_document_testing.h"
#include "app/settings/theme/theme_tokens.h"
#include "app/stage/service/stage_service.h"
#include "app/stage/view/backdrop_video.h"
#include "app/stage/view/stage_picture.h"
#include "app/stage/view/stage_view.h"
#include "app/stage/view/transform_box.h"

namespace quillo {
namespace {

TEST(StageTransformBox, liesOnWholePixelsOfTheScreen) {
    const StageItemTransform item{.position = {10.3, 20.7}, .document = {100.2, 50}};
    // Neither the scale nor the ratio is whole, so edges would fall between pixels without the
    // snapping.
    const StageTransformBox box(item, QTransform::fromScale(0.77, 0.77), 1.5, appThemeTokens());
    for (const double edge : {box.frame().left(), box.frame().right(), box.frame().top(), box.handleSize(), box.stroke()})
        EXPECT_NEAR(edge * 1.5, std::round(edge * 1.5), 1e-9);
    // One pixel of the screen is 1 / 1.5 logical pixels, the thinnest stroke allowed.
    EXPECT_GE(box.stroke(), 1 / 1.5 - 1e-9);
    EXPECT_EQ(box.handleAt(box.frame().bottomRight()), StageHandle::bottomRight);
    EXPECT_EQ(box.handleAt(box.frame().center()), std::nullopt);
}

TEST(StageTransformBox, scalesAndTurnsAboutTheMiddle) {
    const StageItemTransform item{.position = {100, 100}, .document = {200, 100}};
    const QPointF middle = item.centre();
    // The drag goes from 10 right of the middle to 25 below it. Only the distances matter to a
    // corner, so the scale is 25 / 10, whichever way the pointer went.
    const StageItemTransform larger = draggedHandle(item, StageHandle::topRight, middle + QPointF(10, 0), middle + QPointF(0, 25));
    EXPECT_DOUBLE_EQ(larger.scale, 2.5);
    EXPECT_EQ(larger.centre(), middle);
    // A drag from the very middle has a distance of zero to divide by, and must leave the item as
    // it was.
    EXPECT_EQ(draggedHandle(item, StageHandle::topLeft, middle, {0, 0}), item);
    // The pointer ends about 1.7 degrees short of a quarter turn, near enough for the rotation to
    // snap to it.
    const StageItemTransform turned = draggedHandle(item, StageHandle::rotate, middle + QPointF(10, 0), middle + QPointF(0.3, 10));
    EXPECT_DOUBLE_EQ(turned.rot, std::numbers::pi / 2);
}

TEST(StageFrames, haveAtMost1920Pixels) {
    // Twice too wide, so both sides are halved; the smaller stage below keeps its size.
    EXPECT_EQ(StageView::frameSize({3840, 2160}), QSize(1920, 1080));
    EXPECT_EQ(StageView::frameSize({1280, 720}), QSize(1280, 720));
}

QImage filled(QSize size, QColor color) {
    QImage image(size, QImage::Format_RGBA8888_Premultiplied);
    image.fill(color);
    return image;
}

/// What other programs receive of a stage.
struct SentPicture {
    SentPicture() {
        context.setFormat(canvasSurfaceFormat());
        EXPECT_TRUE(context.create());
        // Taken from the created context, whose format may differ from the one asked for, so that
        // surface and context match.
        surface.setFormat(context.format());
        surface.create();
    }
    ~SentPicture() {
        // What the picture holds on the card can only be released while its context is current,
        // and the members are destroyed after this body.
        context.makeCurrent(&surface);
        picture.release();
    }
    /// Pictures of layers reach the card between the paints.
    QImage paint(QSize stage) {
        QCoreApplication::processEvents();
        context.makeCurrent(&surface);
        // The same size twice: one unit of the stage is one pixel of the copy, so tests can use
        // stage points as pixels.
        picture.paint(stage, stage);
        picture.beginCopy();
        QImage copy;
        picture.takeCopy([&](std::span<const uchar> rgba, QSize size) {
            // The inner image only borrows the bytes handed to the callback; copy() gives the
            // result its own.
            copy = QImage(rgba.data(), size.width(), size.height(), QImage::Format_RGBA8888_Premultiplied).copy();
        });
        return copy;
    }

    QOpenGLContext context;
    QOffscreenSurface surface;
    StagePicture picture;
};

/// Two documents over each other, on nothing, the first row at the top.
TEST(StagePicture, showsEveryFigureWhereItStands) {
    SentPicture sent;
    PaintedDocument red(20, 20), blue(20, 20);
    red.addLayer({.id = 1}, filled({20, 20}, Qt::red));
    blue.addLayer({.id = 1}, filled({20, 20}, Qt::blue));
    const auto expectBlueAt = [&](QPoint place, QPoint redPoint) {
        // Red covers 10 to 30 across and 0 to 20 down. Blue comes later in the list and lies on
        // top where they overlap.
        sent.picture.setFigures({{.id = 1, .source = &red, .toStage = QTransform::fromTranslate(10, 0)},
                                 {.id = 2, .source = &blue, .toStage = QTransform::fromTranslate(place.x(), place.y())}});
        const auto isThere = [&](const QImage& copy) {
            return copy.pixelColor(place + QPoint(2, 5)) == QColor(Qt::blue) && copy.pixelColor(redPoint) == QColor(Qt::red) &&
                   copy.pixelColor(60, 40).alpha() == 0;
        };
        bool wasThere = false;
        // The first paints may lack the layers, so it paints until all three pixels are right, at
        // most 500 times.
        for (int i = 0; i < 500 && !wasThere; ++i) wasThere = isThere(sent.paint({100, 50}));
        EXPECT_TRUE(wasThere);
    };
    expectBlueAt({25, 10}, {12, 2});
    // The point (27, 15) was under blue in the first round, where blue began at (25, 10). Now that
    // blue has moved away, red must show there again.
    expectBlueAt({70, 30}, {27, 15});
}

TEST(StagePicture, aFigureEntersAsAWhole) {
    constexpr int kLayers = 20, kSide = 4000;
    SentPicture sent;
    PaintedDocument wide(kLayers * kSide, kSide);
    const QImage large = filled({kSide, kSide}, Qt::red);  // takes a while to get ready
    for (int i = 0; i < kLayers; ++i) wide.addLayer({.id = i + 1, .x = i * kSide}, large);
    // The document is 80000 by 4000, so at 0.001 it fills 80 by 4 pixels, and each layer is 4
    // pixels wide.
    sent.picture.setFigures({{.id = 1, .source = &wide, .toStage = QTransform::fromScale(0.001, 0.001)}});
    int seen = 0;
    // Ends with the first copy that shows anything. If layers came in one by one, that copy would
    // hold fewer than all twenty.
    for (int paints = 0; paints < 5000 && seen == 0; ++paints) {
        sent.picture.followLayers();  // it moves meanwhile
        const QImage copy = sent.paint({4 * kLayers, 4});
        // Looks at the middle of each layer's strip: layer 0 at x = 2, layer 1 at x = 6.
        for (int i = 0; i < kLayers; ++i) seen += copy.pixelColor(4 * i + 2, 2).alpha() > 0;
    }
    EXPECT_EQ(seen, kLayers);
}

/// Half a second of one colour, in a form that needs no compression.
QByteArray film(int frames = 10) {
    QByteArray film = "YUV4MPEG2 W16 H16 F20:1 Ip A1:1 C420jpeg\n";
    // Each frame is a full plane of 16 by 16 bytes, then two colour planes of half the width and
    // height, as 4:2:0 asks. Ten frames at 20 a second last half a second.
    for (int frame = 0; frame < frames; ++frame) film += "FRAME\n" + QByteArray(16 * 16, '\x60') + QByteArray(2 * 8 * 8, '\x80');
    return film;
}

TEST(BackdropVideo, playsForEveryoneAlsoWhenItsFileCameLater) {
    const QTemporaryDir folder;
    // Holds for the whole process, so anything looked up under APPDATA from here on falls into the
    // temporary folder.
    qputenv("APPDATA", folder.path().toUtf8());
    const QString path = folder.filePath("film.y4m");
    StageService stage(nullptr, {});
    BackdropVideo video(stage);
    int pictures = 0;
    // Counts only those calls at which there is a picture, not every change.
    const Subscription changes = video.listen([&] { pictures += !video.picture().isNull(); });
    const auto waitFor = [&](int wanted) {
        for (QDeadlineTimer end(5000); pictures < wanted && !end.hasExpired();) QCoreApplication::processEvents();
        return pictures >= wanted;
    };
    const auto dock = video.watch();
    stage.setBackdropVideo(path);
    // The file isn't there yet; this gives the video time to show that nothing comes.
    for (QDeadlineTimer end(200); !end.hasExpired();) QCoreApplication::processEvents();
    EXPECT_TRUE(video.picture().isNull());

    writeFileReplacing(path, film());
    auto window = video.watch();
    // Both watchers share one handle, so the film runs as long as either of them holds it.
    EXPECT_EQ(window, dock);
    // The film has ten frames, so twelve pictures mean that it began again.
    EXPECT_TRUE(waitFor(12)) << "again and again";
    EXPECT_EQ(video.picture().size(), QSize(16, 16));
    window.reset();
    EXPECT_TRUE(waitFor(pictures + 2)) << "the dock still shows it";

    const QString still = folder.filePath("still.y4m");
    writeFileReplacing(still, film(1));
    stage.setBackdropVideo(still);
    pictures = 0;
    EXPECT_TRUE(waitFor(1));
    // 200 ms are four frames at 20 a second, time enough for a second picture if the still were
    // played in a loop.
    for (QDeadlineTimer end(200); !end.hasExpired();) QCoreApplication::processEvents();
    EXPECT_EQ(pictures, 1) << "a still is read once";
}

TEST(BackdropVideo, tellsOnceOfAFilmThatCantBePlayed) {
    const QTemporaryDir folder;
    qputenv("APPDATA", folder.path().toUtf8());
    const QString damaged = folder.filePath("damaged.mp4"), missing = folder.filePath("missing.mp4");
    writeFileReplacing(damaged, "no film");
    StageService stage(nullptr, {});
    QStringList told;
    BackdropVideo video(stage, [&](const QString& text) { told << text; });
    for (const QString& path : {damaged, missing}) {
        stage.setBackdropVideo(path);
        for (int visit = 0; visit < 3; ++visit) {
            // Let go at the end of each visit, so every visit begins to watch anew, yet the
            // failure is told once for each path.
            const auto shown = video.watch();
            for (QDeadlineTimer end(100); !end.hasExpired();) QCoreApplication::processEvents();
        }
    }
    EXPECT_THAT(told, testing::ElementsAre(QStringLiteral("Could not load damaged.mp4: The file is damaged or of another kind."),
                                           QStringLiteral("Could not load missing.mp4: No such file or directory")));
    // A film that fails stays chosen in the settings.
    EXPECT_EQ(stage.settings().backgroundVideo, missing);
}

}  // namespace
}  // namespace quillo
