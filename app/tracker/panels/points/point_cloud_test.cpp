/*
 * Drives the view with a synthetic face, through grabs and mouse events, and reads the outcome
 * from painting() instead of from pixels. A grab has to come before a fitted zoom is checked,
 * because fitting happens while painting. The last test leaves the view out and paints frames
 * straight into an image.
 */
#include <QTest>
#include <gmock/gmock.h>

#include "app/engine/context/editing_session_testing.h"
#include "app/tracker/panels/points/mocap_point_cloud_view.h"
#include "app/ui/kit/kit_testing.h"

using namespace quillo;

namespace {

using Shows = MocapPointCloudView::Shows;

// A grid of 20 by 20 points. x and y run from -0.10 to 0.09, an extent of 0.19 each, and z grows
// with the index up to 0.399.
TrackerFrame face() {
    TrackerFrame frame;
    for (int i = 0; i < 400; ++i) frame.points.push_back({(i % 20 - 10) / 100.0, (i / 20 - 10) / 100.0, 0.001 * i});
    return frame;
}

TEST(MocapPointCloudView, FitsTurnsAndMovesTheFace) {
    TestEditingSession session;
    auto& mocap = session.context.part<MocapController>();
    MocapPointCloudView view(session.context, Shows::pointsOnly);
    view.resize(400, 300);
    EXPECT_EQ(view.painting().zoom, 1) << "nothing to fit yet";
    mocap.setManualFrame(face());
    view.grab();
    // Height is the tighter side: 240 / 228, about 1.05, against 320 / 228 for the width.
    const double whole = 300 * 0.8 / (0.19 * 1200);
    EXPECT_NEAR(view.painting().zoom, whole, 1e-9);
    // The zoom is still the fitted one, so the resize asks for a new fit, and half the height
    // gives half the zoom.
    view.resize(400, 150);
    view.grab();
    EXPECT_NEAR(view.painting().zoom, whole / 2, 1e-9) << "the docks came later";
    EXPECT_FALSE(view.painting().gaze);

    const auto drag = [&](Qt::KeyboardModifiers keys, QPoint by) {
        // The press settles whether the drag turns or pans; the single move after it then delivers
        // the whole distance at once.
        QTest::mousePress(&view, Qt::LeftButton, keys, {100, 100});
        QMouseEvent move(QEvent::MouseMove, QPointF(100, 100) + by, view.mapToGlobal(QPointF(100, 100) + by),
                         Qt::NoButton, Qt::LeftButton, keys);
        QApplication::sendEvent(&view, &move);
        QTest::mouseRelease(&view, Qt::LeftButton, keys, QPoint(100, 100) + by);
    };
    drag({}, {30, -10});
    EXPECT_EQ(view.painting().pan, QPointF(30, -10));
    // 5000 pixels would be 25 radians; the clamp leaves a quarter turn, which carries the up axis
    // onto z.
    drag(Qt::ControlModifier, {0, 5000});
    const QVector3D up = view.painting().view.map(QVector3D(0, 1, 0));
    EXPECT_NEAR(double(up.z()), 1, 1e-6) << "a quarter turn at most";

    // Changing the mode resets turn and pan, hence the empty pan expected at the end: a drag with
    // Ctrl doesn't pan in live mode either.
    mocap.goLive();
    const QMatrix4x4 ahead = view.painting().view;
    drag(Qt::ControlModifier, {100, 0});
    EXPECT_EQ(view.painting().view, ahead) << "the phone turns it";
    EXPECT_EQ(view.painting().pan, QPointF());
}

TEST(MocapPointCloudView, BeginsFromTheFrontHoweverTheHeadIsTurned) {
    TestEditingSession session;
    TrackerFrame turned = face();
    // A quarter turn about the vertical axis. It belongs to the head and must not find its way
    // into the view matrix.
    turned.headTransform = {0, 0, -1, 0, 0, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0, 1};
    session.context.part<MocapController>().setManualFrame(turned);
    MocapPointCloudView view(session.context, Shows::pointsOnly);
    EXPECT_TRUE(view.painting().view.isIdentity());
}

TEST(PointCloudPainting, ShowsNearPointsBrighterAndSurvivesOddFaces) {
    useBuiltAssets();
    const auto paint = [](TrackerFrame frame) {
        QImage image(200, 200, QImage::Format_RGB32);
        image.fill(Qt::black);
        QPainter painter(&image);
        const auto shown = std::make_shared<const TrackerFrame>(std::move(frame));
        PointCloudPainting{.frame = shown, .gaze = QPointF(0.5, 0)}.paint(painter, image.size(), appThemeTokens());
        FramePointsPainting{shown}.paint(painter, image.size(), appThemeTokens());
        return image;
    };
    // At 1200 pixels per metre, 0.05 m is 60 pixels from the centre at 100, so the points land at
    // 40 and 160. The right one has the greater z and counts as nearer.
    const QImage two = paint({.points = {{-0.05, 0, 0}, {0.05, 0, 0.1}}});
    EXPECT_GT(qGray(two.pixel(160, 100)), qGray(two.pixel(40, 100)));
    // No points, a single one, nine in the same place, and an empty head transform. Nothing is
    // compared; painting them just has to come to an end without a crash.
    for (const TrackerFrame& odd : {TrackerFrame{}, TrackerFrame{.points = {{0, 0, 0}}},
                                    TrackerFrame{.points = std::vector<TrackerFrame::Point>(9)},
                                    TrackerFrame{.headTransform = {}, .points = {{1, 1, 1}, {2, 2, 2}, {3, 3, 3}}}})
        paint(odd);
}

}  // namespace
