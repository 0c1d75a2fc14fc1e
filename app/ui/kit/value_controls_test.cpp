/*
 * Drives the controls with synthetic mouse, key, wheel and hover events and compares what they
 * tell with a short log such as "start 0.55 0.6 end". Bench is a panel around one control:
 * callbacks write to its log, and for controls with a value each new one goes back into the
 * notifier they show. Reading the log empties it, while value and focus carry over, so the order
 * of steps within a test matters. Focus and keys need an active window, which the Bench
 * constructor waits for.
 */
#include <gmock/gmock.h>
#include <QApplication>
#include <QLineEdit>
#include <QTest>

#include "app/ui/kit/knob.h"
#include "app/ui/kit/number_field.h"
#include "app/ui/kit/number_slider.h"
#include "app/ui/kit/plot.h"
#include "app/ui/kit/slider.h"
#include "app/ui/kit/stick_pads.h"
#include "app/ui/kit/trainer_fit_label.h"
#include "app/ui/view/panel.h"

namespace quillo {
namespace {

/// A panel with one control, a value that follows it, and a log of what the control told.
template <class Control>
class Bench final : public Panel {
public:
    using Props = typename Control::Props;

    explicit Bench(Props props, double value = 0) : props_(std::move(props)) {
        this->value.set(value);
        resize(300, 60);
        show();
        activateWindow();
        (void)QTest::qWaitForWindowActive(this);
        if (QWidget* first = focusWidget()) first->clearFocus();
        rebuildNow();
    }

    ValueNotifier<double> value;
    QString log() { return std::exchange(log_, QString()).trimmed(); }
    void tell(const QString& text) { log_ += text + ' '; }
    Control* control() { return findChild<Control*>(); }

    void press(QPoint at, Qt::KeyboardModifiers held = {}) { mouse(QEvent::MouseButtonPress, at, held); }
    void move(QPoint at, Qt::KeyboardModifiers held = {}) { mouse(QEvent::MouseMove, at, held); }
    void release(QPoint at, Qt::KeyboardModifiers held = {}) { mouse(QEvent::MouseButtonRelease, at, held); }
    void drag(QPoint from, QPoint to, Qt::KeyboardModifiers held = {}) {
        press(from, held);
        move(from + (to - from) / 2, held);
        move(to, held);
        release(to, held);
    }
    // The hover events come first because a slider leaves the wheel alone without them, as
    // letsAListScrollPastUnderTheWheel shows. A positive count sends -120 per notch, towards the
    // user, which lowers a value.
    void wheel(int notches, Qt::KeyboardModifiers held = {}) {
        const QPointF at = control()->rect().center();
        for (const auto type : {QEvent::HoverEnter, QEvent::HoverMove}) {
            QHoverEvent hover(type, at, at, at);
            QCoreApplication::sendEvent(control(), &hover);
        }
        for (int i = 0; i < std::abs(notches); ++i) {
            QWheelEvent turn(at, control()->mapToGlobal(at), {}, {0, notches > 0 ? -120 : 120}, {}, held,
                             Qt::NoScrollPhase, false);
            QCoreApplication::sendEvent(control(), &turn);
        }
    }

protected:
    View build() override {
        Props props = props_;
        // Pads and plots have no value in their props; they keep the callbacks the test gave them.
        if constexpr (requires { props.value; }) {
            props.value = value;
            props.onChangeStart = [this] { tell("start"); };
            props.onChanged = [this](double now) {
                tell(QString::number(now, 'g', 6));
                value.set(now);
            };
            props.onChangeEnd = [this] { tell("end"); };
        }
        return view<Control>(std::move(props));
    }

private:
    void mouse(QEvent::Type type, QPoint at, Qt::KeyboardModifiers held) {
        const auto button = type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton;
        const auto buttons = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
        if (type == QEvent::MouseButtonPress && control()->focusPolicy() & Qt::ClickFocus) control()->setFocus();
        QMouseEvent event(type, QPointF(at), control()->mapToGlobal(QPointF(at)), button, buttons, held);
        QCoreApplication::sendEvent(control(), &event);
    }

    Props props_;
    QString log_;
};

KNumberField::Props duration() { return {.min = 0.1, .max = 60, .format = {.unit = " s"}}; }

// The cases run on one field, each starting from the value the last one left. A comma serves as
// decimal point, letters around a number are dropped, a second point ends it, and results are
// rounded to two places and held within 0.1 to 60. Text without a number, or the value already
// there, tells nothing.
TEST(NumberField, takesWhatIsTyped) {
    Bench<KNumberField> bench(duration(), 1.5);
    QLineEdit* edit = bench.control()->edit();
    EXPECT_EQ(edit->text(), "1.50 s");
    const struct {
        const char* typed;
        const char* shown;
        const char* log;
    } cases[] = {
        {"2,5", "2.50 s", "start 2.5 end"},
        {"  7 ", "7.00 s", "start 7 end"},
        {"abc", "7.00 s", ""},
        {"", "7.00 s", ""},
        {"x12.5y", "12.50 s", "start 12.5 end"},
        {"1.2.3", "1.20 s", "start 1.2 end"},
        {"1.2", "1.20 s", ""},
        {"-3", "0.10 s", "start 0.1 end"},
        {"1.234", "1.23 s", "start 1.23 end"},
        {"900", "60.00 s", "start 60 end"},
    };
    for (const auto& [typed, shown, log] : cases) {
        bench.press({20, 10});
        bench.release({20, 10});
        ASSERT_TRUE(edit->hasFocus());
        EXPECT_EQ(edit->selectedText(), edit->text());
        QTest::keyClicks(edit, typed);
        // Typing "" sends no key, so Backspace deletes the selected text to get an empty field.
        if (!*typed) QTest::keyClick(edit, Qt::Key_Backspace);
        QTest::keyClick(edit, Qt::Key_Return);
        EXPECT_EQ(bench.log(), log) << typed;
        EXPECT_EQ(edit->text(), shown) << typed;
        EXPECT_FALSE(edit->hasFocus());
    }
}

TEST(NumberField, escapeForgetsWhatWasTypedAndTabKeepsIt) {
    Bench<KNumberField> bench(duration(), 1.5);
    QLineEdit* edit = bench.control()->edit();
    edit->setFocus(Qt::TabFocusReason);
    QTest::keyClicks(edit, "9");
    // A value that arrives during typing does not replace the text; Escape then shows the newest
    // value, 2, and not the 1.5 from before.
    bench.value.set(2);  // meanwhile
    EXPECT_EQ(edit->text(), "9");
    QTest::keyClick(edit, Qt::Key_Escape);
    EXPECT_EQ(edit->text(), "2.00 s");
    EXPECT_EQ(bench.log(), "");

    edit->setFocus(Qt::TabFocusReason);
    QTest::keyClicks(edit, "9");
    QFocusEvent tab(QEvent::FocusOut, Qt::TabFocusReason);
    QCoreApplication::sendEvent(edit, &tab);
    EXPECT_EQ(bench.log(), "start 9 end");
}

// Four pixels make one step, and drag() stops half way: 8 pixels tell 1.6 at 4 and 1.7 at 8. Shift
// makes the step 0.01 instead of 0.1, Control makes it 1.
TEST(NumberField, isDraggedInSteps) {
    Bench<KNumberField> bench(duration(), 1.5);
    const auto drag = [&](int by, Qt::KeyboardModifiers held = {}) {
        bench.drag({100, 10}, {100 + by, 10}, held);
        return bench.log();
    };
    EXPECT_EQ(drag(8), "start 1.6 1.7 end");
    EXPECT_EQ(drag(-8, Qt::ShiftModifier), "start 1.69 1.68 end");
    EXPECT_EQ(drag(8, Qt::ControlModifier), "start 2.68 3.68 end");
    // Three pixels are too few for a step, yet too many for a click, so the field does not open
    // for typing.
    EXPECT_EQ(drag(3), "");
    EXPECT_FALSE(bench.control()->edit()->hasFocus());
    bench.value.set(60);
    EXPECT_EQ(drag(40), "");  // at its limit

    // Eight pixels to the left are two steps, 60 to 59.8. Escape tells 60 and ends the change, and
    // the rest of the drag, to 20, tells nothing.
    bench.press({100, 10});
    bench.move({92, 10});
    QTest::keyClick(bench.control(), Qt::Key_Escape);
    bench.move({20, 10});
    bench.release({20, 10});
    EXPECT_EQ(bench.log(), "start 59.8 60 end");
}

/// From 20 to 280 of 300 pixels, 0 to 1.
KSlider::Props wide() { return {.trackInset = 20}; }

// The track is 260 pixels long, so 26 pixels are 0.1: from 150 to 176 the value goes from 0.5 to
// 0.6, with 0.55 half way.
TEST(Slider, makesOneChangeOfADrag) {
    Bench<KSlider> bench(wide(), 0.5);
    bench.drag({150, 14}, {176, 14});
    EXPECT_EQ(bench.log(), "start 0.55 0.6 end");
    bench.drag({178, 14}, {178, 14});  // a tap on the thumb, a little beside its middle
    EXPECT_EQ(bench.log(), "");
    bench.drag({46, 14}, {20, 14});  // a press on the track takes the thumb there
    EXPECT_EQ(bench.log(), "start 0.1 0.05 0 end");
    bench.press({20, 14});
    bench.move({46, 14});
    QTest::keyClick(bench.control(), Qt::Key_Escape);
    bench.move({72, 14});
    bench.release({72, 14});
    EXPECT_EQ(bench.log(), "start 0.1 0 end");
}

// Wheel and arrow keys share one open change, so no end is logged between them, and Escape goes
// back to 0.5, the value before the first notch.
TEST(Slider, makesOneChangeOfSeveralSteps) {
    Bench<KSlider> bench({.step = 0.1, .trackInset = 20}, 0.5);
    bench.wheel(2);
    EXPECT_EQ(bench.log(), "start 0.4 0.3");
    QTest::keyClick(bench.control(), Qt::Key_Right);
    EXPECT_EQ(bench.log(), "0.4");
    QTest::keyClick(bench.control(), Qt::Key_Escape);
    EXPECT_EQ(bench.log(), "0.5 end");
    QTest::keyClick(bench.control(), Qt::Key_End);
    QTest::keyClick(bench.control(), Qt::Key_Return);
    EXPECT_EQ(bench.log(), "start 1 end");
    QTest::keyClick(bench.control(), Qt::Key_Home);
    // Longer than the 500 ms after which steps end by themselves.
    QTest::qWait(600);
    EXPECT_EQ(bench.log(), "start 0 end");
}

TEST(Slider, letsAListScrollPastUnderTheWheel) {
    Bench<KSlider> bench(wide(), 0.5);
    // No hover event precedes the wheel here, as when a list moves the slider under a resting
    // pointer.
    QWheelEvent turn({150, 14}, {150, 14}, {}, {0, 120}, {}, {}, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(bench.control(), &turn);
    EXPECT_EQ(bench.log(), "");
}

TEST(Slider, tellsTapsFromDragsOnATimeline) {
    // The callbacks must exist before the bench they write to, so they go through a pointer that
    // is set once it is built.
    Bench<KSlider>* bench = nullptr;
    const auto tell = [&](const QString& text) { bench->tell(text); };
    KSlider::Props props = wide();
    // Ticks at -0.2 and 1.3 lie outside 0 to 1 and answer at the ends of the track, x 20 and 280;
    // tick 1 is at 150. Only tick 1 passes the filter and can be dragged.
    props.ticks = {-0.2, 0.5, 1.3};
    props.tickFilter = [](int tick) { return tick == 1; };
    props.onTickTap = [&](int tick) { tell(QString("tick%1").arg(tick)); };
    props.onTickDragStart = [&](int tick) { tell(QString("grab%1").arg(tick)); };
    props.onTickDrag = [&](int, double share) { tell(QString::number(share)); };
    props.onTickDragEnd = [&] { tell("drop"); };
    props.onTickDragCancel = [&] { tell("back"); };
    props.onSpanTap = [&](int span, bool shift) { tell(QString(shift ? "shift%1" : "span%1").arg(span)); };
    props.onEndTap = [&](double end) { tell(QString("end%1").arg(end)); };
    props.onStretchStart = [&] { tell("hold"); };
    props.onStretch = [&](double factor) { tell(QString::number(factor)); };
    props.onStretchEnd = [&] { tell("stretched"); };
    Bench<KSlider> made(props, 0.25);
    bench = &made;
    const auto log = [&](int from, int to, Qt::KeyboardModifiers held = {}) {
        made.drag({from, 14}, {to, 14}, held);
        return made.log();
    };
    EXPECT_EQ(log(152, 153), "tick1");
    // The press is 2 pixels beside the tick, and that offset is kept: 13 pixels add 0.05 to 0.5,
    // where the bare position would give 0.56.
    EXPECT_EQ(log(152, 178), "grab1 0.55 0.6 drop");
    EXPECT_EQ(log(20, 46), "start 0 0.05 0.1 end");  // tick 0 can't be dragged, the track can
    EXPECT_EQ(log(20, 20), "tick0");
    EXPECT_EQ(log(110, 110), "span0");
    EXPECT_EQ(log(200, 200, Qt::ShiftModifier), "shift1");
    EXPECT_EQ(log(280, 280), "tick2");
    // The factor is the new length over the old: (345 - 20) / 260 = 1.25.
    EXPECT_EQ(log(280, 410), "hold 1.25 1.5 stretched");
    EXPECT_EQ(log(280, 0), "hold 0.461538 0.05 stretched");
    log(85, 280);  // the thumb, onto the handle
    // Thumb and handle now share x 280: pressed 2 pixels inside, the thumb is taken and a value
    // change starts.
    EXPECT_THAT(log(278, 150).toStdString(), testing::StartsWith("start"));
    log(150, 280);
    EXPECT_EQ(log(281, 411), "hold 1.25 1.5 stretched");
    made.press({150, 14});
    made.move({176, 14});
    QTest::keyClick(made.control(), Qt::Key_Escape);
    made.release({176, 14});
    EXPECT_EQ(made.log(), "grab1 0.6 back");
}

TEST(Slider, withoutARangeStaysAtItsMinimum) {
    Bench<KSlider> bench({.min = 3, .max = 3, .trackInset = 20}, 3);
    bench.drag({20, 14}, {200, 14});
    QTest::keyClick(bench.control(), Qt::Key_Right);
    bench.wheel(-1);
    EXPECT_EQ(bench.log(), "");
}

// 150 pixels would cross the whole range of 2, so 15 up add 0.2. A notch with Shift adds 0.005, a
// plain arrow key takes off 0.05, and both stay in one open change.
TEST(Knob, turnsUpwards) {
    Bench<KKnob> bench({.min = -1, .max = 1});
    bench.drag({15, 40}, {15, 10});
    EXPECT_EQ(bench.log(), "start 0.2 0.4 end");
    bench.wheel(-1, Qt::ShiftModifier);
    QTest::keyClick(bench.control(), Qt::Key_Down);
    EXPECT_EQ(bench.log(), "start 0.405 0.355");
}

TEST(VectorPad, springsBackToTheMiddle) {
    Bench<KVectorPad>* bench = nullptr;
    const auto tell = [&](const QString& text) { bench->tell(text); };
    Bench<KVectorPad> made({.onStart = [&] { tell("start"); },
                            .onChanged = [&](QPointF to) { tell(QString("%1,%2").arg(to.x()).arg(to.y())); },
                            .onEnd = [&] { tell("end"); }});
    bench = &made;
    // QRect::center() of an even size falls one pixel short of the true middle.
    const QPoint middle = made.control()->rect().center() + QPoint(1, 1);
    // 14 of 28 pixels give 0.5. A point far above is held at the edge, -1 being up, and the
    // release tells 0,0 before the end.
    made.press(middle + QPoint(14, 0));
    made.move(middle + QPoint(0, -400));
    made.release(middle);
    EXPECT_EQ(made.log(), "start 0.5,0 0,-1 0,0 end");
    made.press(middle);
    made.release(middle);
    EXPECT_EQ(made.log(), "");
    QTest::keyPress(made.control(), Qt::Key_Left);
    QTest::keyRelease(made.control(), Qt::Key_Left);
    EXPECT_EQ(made.log(), "start -1,0 0,0 end");
}

TEST(Plot, tellsTapsDragsAndSteps) {
    Bench<KPlot>* bench = nullptr;
    const auto tell = [&](const QString& text) { bench->tell(text); };
    const auto at = [](const PlotPoint& point) {
        return QString("%1,%2").arg(point.share().x()).arg(point.share().y());
    };
    Bench<KPlot> made({.onDragStart = [&](PlotPoint point) { tell("grab " + at(point)); },
                       .onDrag = [&](PlotPoint point) { tell(at(point)); },
                       .onDragEnd = [&] { tell("drop"); },
                       .onDragCancel = [&] { tell("back"); },
                       .onTap = [&](PlotPoint point) { tell("tap " + at(point)); },
                       .onStepsStart = [&] { tell("start"); },
                       .onWheel = [&](PlotPoint, int notches) { tell(QString::number(notches)); },
                       .onArrowKey = [&](QPointF by, Qt::KeyboardModifiers) { tell(QString::number(by.x())); },
                       .onStepsEnd = [&] { tell("end"); },
                       .onStepsCancel = [&] { tell("undone"); }});
    bench = &made;
    made.drag({150, 30}, {151, 31});
    EXPECT_EQ(made.log(), "tap 0.5,0.5");
    // Positions are shares of 300 by 60 pixels and stay within 0 to 1: half way to (450, 0) is
    // (300, 15), or 1,0.25.
    made.drag({150, 30}, {450, 0});
    EXPECT_EQ(made.log(), "grab 0.5,0.5 1,0.25 1,0 drop");
    made.wheel(2);
    QTest::keyClick(made.control(), Qt::Key_Left);
    QTest::keyClick(made.control(), Qt::Key_Escape);
    EXPECT_EQ(made.log(), "start 1 1 -1 undone");
    made.press({0, 0});
    made.move({30, 0});
    QTest::keyClick(made.control(), Qt::Key_Escape);
    made.release({30, 0});
    EXPECT_EQ(made.log(), "grab 0,0 0.1,0 back");
}

TEST(NumberSlider, movesWithItsValueAndKeepsItsColumns) {
    Bench<KNumberSlider> bench({.label = "Padding", .max = 40, .format = {.decimals = 0}}, 8);
    const auto* track = bench.findChild<KSlider*>();
    const int width = track->width();
    const auto* field = bench.findChild<KNumberField*>();
    // 0, 9 and 40 differ in width as text; the track must not give way to them.
    for (const double value : {0.0, 9.0, 40.0}) {
        bench.value.set(value);
        EXPECT_EQ(field->edit()->text(), QString::number(value));
        QCoreApplication::processEvents();
        EXPECT_EQ(track->width(), width);
    }
}

// Besides an hour in the future (-3600), the seconds lie just at or before a change of unit: 86399
// is 23 h, 86400 is 1 d.
TEST(TrainerFitLabel, countsWholeUnits) {
    const QDateTime now = QDateTime::currentDateTime();
    const std::pair<int, const char*> cases[] = {{-3600, "just now"},  {59, "just now"},    {60, "1 min ago"},
                                                 {3599, "59 min ago"}, {86399, "23 h ago"}, {86400, "1 d ago"}};
    for (const auto& [seconds, text] : cases) EXPECT_EQ(relativeAgeText(now.addSecs(-seconds), now), text);
}

// 10 is half way from 1 to 100 in powers of ten, and 500 is held at the end. The last line covers
// a minimum of 0, which has no logarithm, by going there and back.
TEST(NumberSlider, GivesSmallValuesMoreRoomWhenLogarithmic) {
    EXPECT_DOUBLE_EQ(logarithmicPosition(10, 1, 100), 0.5);
    EXPECT_DOUBLE_EQ(logarithmicValue(0.5, 1, 100), 10);
    EXPECT_EQ(logarithmicPosition(500, 1, 100), 1);
    EXPECT_NEAR(logarithmicValue(logarithmicPosition(3, 0, 10), 0, 10), 3, 1e-9);
}

}  // namespace
}  // namespace quillo
