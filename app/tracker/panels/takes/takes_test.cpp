/*
 * Tries the transport bar and the profile strips on the controller of a test session, by presses,
 * hovers and clicks. Each test makes its panel first and loads a generated take afterwards, so a
 * panel has to pick up a take that comes later. The results are read from the controller, the tap
 * callback, the widgets and the painted pixels.
 */
#include <gmock/gmock.h>

#include "app/engine/context/editing_session_testing.h"
#include "app/files/tracker/frame_file.h"
#include "app/tracker/panels/takes/mocap_transport_bar.h"
#include "app/tracker/panels/takes/take_profile_strips.h"
#include "app/ui/kit/panel_testing.h"
#include "app/ui/kit/plot.h"
#include "app/ui/kit/slider.h"

using namespace quillo;

namespace {

struct TakePanels : testing::Test {
    TakePanels() { useBuiltAssets(); }

    TestEditingSession session;
    MocapController& mocap = session.context.part<MocapController>();

    // Builds the take in memory, its frames 20 ms apart: 101 of them run from 0 to 2000 ms. The
    // smile switches between 0 and 1 from frame to frame.
    void play(int frames) {
        FrameFileWriter file;
        for (int i = 0; i < frames; ++i)
            file.append({.time = i * 20,
                         .blendShapes = {{"mouthSmileLeft", i % 2}, {"mouthSmileRight", i % 2}},
                         .points = {{0, 0, 0}, {0.1, 0.1, 0}}});
        mocap.playRecording(Recording("Take", file.finish()));
    }
};

TEST_F(TakePanels, TransportPlaysLoopsAndSeeks) {
    MocapTransportBar bar(session.context);
    EXPECT_EQ(bar.sizeHint().height(), 0) << "no take yet";
    play(101);
    ShownPanel shown(bar, {700, 28});
    EXPECT_LE(bar.minimumSizeHint().width(), 200) << "fits into the narrowest dock";
    shown.press("Play");
    EXPECT_TRUE(mocap.isPlaying());
    shown.press("Pause");
    shown.press("Loop");
    EXPECT_TRUE(mocap.loops());
    shown.press("Frame");
    // The middle of frames 0 to 100 is 50; the tolerance admits 35 to 65.
    EXPECT_NEAR(mocap.frameIndex(), 50, 15);
    // The take stays loaded when the phone becomes the source, so the slider has to go by the
    // source and not by the frame count.
    mocap.goLive();
    shown.settle();
    EXPECT_FALSE(shown.find("Frame")->isEnabled());
}

TEST_F(TakePanels, StripsShowTheTakeAndItsFrames) {
    TakeProfileStrips strips(session.context);
    int tapped = -1;
    strips.onMarkTap = [&](int mark) { tapped = mark; };
    strips.setMarks({.frames = {0, 50}, .chosen = 1, .color = Qt::cyan});
    play(101);
    ShownPanel shown(strips, {220, 130});
    auto* const slider = strips.findChild<KSlider*>();
    const auto hover = [&](double x) {
        QHoverEvent move(QEvent::HoverMove, QPointF(x, 5), QPointF(x, 5), QPointF());
        QApplication::sendEvent(slider, &move);
        shown.settle();
    };
    hover(110);
    const auto isCardShown = [&] {
        const QList<QWidget*> widgets = strips.findChildren<QWidget*>();
        return std::any_of(widgets.begin(), widgets.end(), [](QWidget* widget) {
            return dynamic_cast<FramePreviewCard*>(widget) && widget->isVisible();
        });
    };
    EXPECT_TRUE(isCardShown());
    QHoverEvent leave(QEvent::HoverLeave, QPointF(), QPointF(), QPointF());
    QApplication::sendEvent(slider, &leave);
    EXPECT_FALSE(isCardShown());

    // 110 is half the panel's width and frame 50 half the take, so the click meets the second
    // mark, whose place is 1.
    QTest::mouseClick(slider, Qt::LeftButton, {}, {110, slider->height() / 2});
    EXPECT_EQ(tapped, 1);

    // The strips fill as soon as the profile is made.
    const auto colored = [&] {
        // Gray has saturation 0, so a value above 50 means that color was painted there.
        return strips.findChildren<KPlot*>()[0]->grab().toImage().pixelColor(111, 40).saturation() > 50;
    };
    EXPECT_TRUE(QTest::qWaitFor(colored));
}

}  // namespace
