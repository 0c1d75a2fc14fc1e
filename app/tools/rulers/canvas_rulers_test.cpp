/*
 * Checks tick spacing and labels by themselves, then drives CanvasRulers with press, move and
 * release as a pointer would and reads the results from the document's guides and mirror switch.
 */
#include "app/tools/rulers/canvas_rulers.h"

#include <QWidget>
#include <gmock/gmock.h>

#include "app/engine/context/editing_session_testing.h"
#include "app/engine/context/mirror_switch.h"
#include "app/tools/rulers/ruler_ticks.h"

namespace quillo {
namespace {

TEST(RulerTicks, StandOnRoundNumbers) {
    // At zoom 0.25, 60 / 0.25 = 240 lies between 200 and 500 and goes up to 500.
    for (const auto& [zoom, step] : {std::pair(1.0, 100.0), {2.0, 50.0}, {0.25, 500.0}, {200.0, 0.5}}) EXPECT_EQ(niceStep(60 / zoom), step);
    QStringList labels;
    for (const RulerTick& tick : rulerTicks(1, 30, 260))
        if (!tick.label.isEmpty()) labels << QStringLiteral("%1@%2").arg(tick.label).arg(tick.position);
    EXPECT_EQ(labels, (QStringList{"0@30", "100@130", "200@230"}));
    EXPECT_EQ(rulerTicks(200, 0, 110).back().label, "0.5");
}

struct Rulers : TestEditingSession {
    QWidget canvas;
    CanvasRulers rulers{context, canvas, [] {}};
    CanvasGuides& guides = document.part<CanvasGuides>();
    MirrorSwitch& mirror = document.part<MirrorSwitch>();

    Rulers() {
        // The widget is 28 larger than the viewport in both directions, the room of the rulers. At
        // scale 2 a canvas place is twice the document position plus 28.
        canvas.resize(428, 328);
        viewport.setSize({400, 300});
        viewport.setTransform(QTransform::fromScale(2, 2));
    }
    void drag(QPointF from, QPointF to) {
        EXPECT_TRUE(rulers.press(from));
        rulers.move(to);
        rulers.release(to);
    }
};

TEST(CanvasRulers, GiveGuidesThatCanBeMovedAndTakenAway) {
    Rulers session;
    session.drag({100, 10}, {100, 128});
    EXPECT_EQ(session.guides.lines.value(), (std::vector<CanvasGuide>{{Qt::Horizontal, 50}}));
    // The pointer goes far past the canvas, and the guide stops at its end: (328 - 28) / 2 = 150.
    session.drag({200, 130}, {200, 1000});
    EXPECT_EQ(session.guides.lines.value().front().position, 150);
    EXPECT_FALSE(session.rulers.press({200, 200}));
    // Ten pixels of travel are 5 in the document, yet the guide moves by 3, because the first
    // stretch of such a drag is not counted.
    session.drag({200, 326}, {200, 316});  // grabbed beside its line
    EXPECT_EQ(session.guides.lines.value().front().position, 147);
    // So short a way counts as a click, which removes the guide.
    session.drag({200, 322}, {201, 324});
    EXPECT_TRUE(session.guides.lines.value().empty());
}

TEST(CanvasRulers, TurnTheMirrorAxisThatIsDraggedOntoThem) {
    Rulers session;
    session.mirror.on.set(true);
    session.mirror.centre.set(QPointF(50, 20));  // at x = 128 on the canvas
    session.drag({128, 50}, {148, 60});
    EXPECT_EQ(session.mirror.centre.value()->x(), 58) << "from where the drag began";
    session.drag({148, 50}, {10, 50});
    EXPECT_EQ(session.mirror.axis.value(), MirrorAxis::horizontal);
    EXPECT_EQ(session.mirror.centre.value()->y(), 75);
}

}  // namespace
}  // namespace quillo
