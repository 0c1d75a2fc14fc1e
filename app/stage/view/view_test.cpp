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
    const StageTransformBox box(item, QTransform::fromScale(0.77, 0.77), 1.5, appThemeTokens());
    for (const double edge : {box.frame().left(), box.frame().right(), box.frame().top(), box.handleSize(), box.stroke()})
        EXPECT_NEAR(edge * 1.5, std::round(edge * 1.5), 1e-9);
    EXPECT_GE(box.stroke(), 1 / 1.5 - 1e-9);
    EXPECT_EQ(box.handleAt(box.frame().bottomRight()), StageHandle::bottomRight);
    EXPECT_EQ(box.handleAt(box.frame().center()), std::nullopt);
}

TEST(StageTransformBox, scalesAndTurnsAboutTheMiddle) {
    const StageItemTransform item{.position = {100, 100}, .document = {200, 100}};
    const QPointF middle = item.centre();
    const StageItemTransform larger = draggedHandle(item, StageHandle::topRight, middle + QPointF(10, 0), middle + QPointF(0, 25));
    EXPECT_DOUBLE_EQ(larger.scale, 2.5);
    EXPECT_EQ(larger.centre(), middle);
    EXPECT_EQ(draggedHandle(item, StageHandle::topLeft, middle, {0, 0}), item);
    const StageItemTransform turned = draggedHandle(item, StageHandle::rotate, middle + QPointF(10, 0), middle + QPointF(0.3, 10));
    EXPECT_DOUBLE_EQ(turned.rot, std::numbers::pi / 2);
}

TEST(StageFrames, haveAtMost1920Pixels) {
    EXPECT_EQ(StageView::frameSize({3840, 2160}), QSize(1920, 1080));
    EXPECT_EQ(StageView::frameSize({1280, 720}), QSize(1280, 720));
}

QImage filled(QSize size, QColor color) {
    QImage image(size, QImage::Format_RGBA8888_Premultiplied);
    image.fill(color);
    return image;
}

/// Two documents over each other, as other programs receive them: on nothing, the first row at the top.
TEST(StagePicture, showsEveryFigureWhereItStands) {
    QOpenGLContext context;
    context.setFormat(canvasSurfaceFormat());
    ASSERT_TRUE(context.create());
    QOffscreenSurface surface;
    surface.setFormat(context.format());
    surface.create();
    ASSERT_TRUE(context.makeCurrent(&surface));

    PaintedDocument red(20, 20), blue(20, 20);
    red.addLayer({.id = 1}, filled({20, 20}, Qt::red));
    blue.addLayer({.id = 1}, filled({20, 20}, Qt::blue));
    StagePicture picture;
    const auto pixelsWith = [&](QPointF bluePlace) {
        picture.setFigures({{.id = 1, .source = &red, .toStage = QTransform::fromTranslate(10, 0)},
                            {.id = 2, .source = &blue, .toStage = QTransform::fromTranslate(bluePlace.x(), bluePlace.y())}});
        QImage copy;
        for (int i = 0; i == 0 || (i < 500 && !picture.isWhole()); ++i) {  // pictures reach the card between the paints
            QCoreApplication::processEvents();
            context.makeCurrent(&surface);
            picture.paint({100, 50}, {100, 50});
        }
        picture.beginCopy();
        picture.takeCopy([&](std::span<const uchar> rgba, QSize size) {
            copy = QImage(rgba.data(), size.width(), size.height(), QImage::Format_RGBA8888_Premultiplied).copy();
        });
        return copy;
    };
    const QImage first = pixelsWith({25, 10});
    EXPECT_EQ(first.pixelColor(12, 2), QColor(Qt::red));
    EXPECT_EQ(first.pixelColor(27, 15), QColor(Qt::blue));
    EXPECT_EQ(first.pixelColor(60, 40).alpha(), 0);
    const QImage moved = pixelsWith({70, 30});
    EXPECT_EQ(moved.pixelColor(27, 15), QColor(Qt::red));
    EXPECT_EQ(moved.pixelColor(75, 45), QColor(Qt::blue));
    context.makeCurrent(&surface);
    picture.release();
}

/// Half a second of one colour, in a form that needs no compression.
QByteArray film() {
    QByteArray film = "YUV4MPEG2 W16 H16 F20:1 Ip A1:1 C420jpeg\n";
    for (int frame = 0; frame < 10; ++frame) film += "FRAME\n" + QByteArray(16 * 16, '\x60') + QByteArray(2 * 8 * 8, '\x80');
    return film;
}

TEST(BackdropVideo, playsForEveryoneAlsoWhenItsFileCameLater) {
    const QTemporaryDir folder;
    qputenv("APPDATA", folder.path().toUtf8());
    const QString path = folder.filePath("film.y4m");
    StageService stage(nullptr, {});
    BackdropVideo video(stage);
    int pictures = 0;
    const Subscription changes = video.listen([&] { pictures += !video.picture().isNull(); });
    const auto waitFor = [&](int wanted) {
        for (QDeadlineTimer end(5000); pictures < wanted && !end.hasExpired();) QCoreApplication::processEvents();
        return pictures >= wanted;
    };
    const auto dock = video.watch();
    stage.setBackdropVideo(path);
    for (QDeadlineTimer end(200); !end.hasExpired();) QCoreApplication::processEvents();
    EXPECT_TRUE(video.picture().isNull());

    writeFileReplacing(path, film());
    auto window = video.watch();
    EXPECT_EQ(window, dock);
    EXPECT_TRUE(waitFor(12)) << "again and again";
    EXPECT_EQ(video.picture().size(), QSize(16, 16));
    window.reset();
    EXPECT_TRUE(waitFor(pictures + 2)) << "the dock still shows it";
}

}  // namespace
}  // namespace quillo
