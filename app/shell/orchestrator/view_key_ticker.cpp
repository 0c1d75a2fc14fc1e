/*
 * Pans and zooms the view smoothly while view keys are held. start() makes a first step at once,
 * then each tick turns the time since the last one into a further step. The held keys are read
 * anew in every step, which stops the ticker once none is down, the view is gone or a text is
 * being typed.
 */
#include "app/shell/orchestrator/view_key_ticker.h"

#include <cmath>

#include "app/base/guarded.h"
#include "app/engine/context/viewport.h"
#include "app/shell/orchestrator/text_focus.h"

namespace quillo {

namespace {

constexpr double kPanSpeed = 900;  // logical pixels a second
constexpr double kZoomSpeed = 3;   // times a second
constexpr double kFirstStep = 1.0 / 60;  // so that the shortest tap moves it too

constexpr AppAction kViewActions[] = {AppAction::viewPanUp,    AppAction::viewPanDown, AppAction::viewPanLeft,
                                      AppAction::viewPanRight, AppAction::viewZoomIn,  AppAction::viewZoomOut};

}  // namespace

ViewKeyTicker::ViewKeyTicker(std::function<bool(AppAction)> isHeld, std::function<Viewport*()> view)
    : isHeld_(std::move(isHeld)), view_(std::move(view)), ticker_([this](std::chrono::microseconds elapsed) {
          runGuarded("ViewKeyTicker", [&] { tick(elapsed); });
      }) {}

void ViewKeyTicker::start() {
    if (running()) return;
    lastTick_ = {};
    ticker_.start();
    step(kFirstStep);
}

void ViewKeyTicker::tick(std::chrono::microseconds elapsed) {
    const std::chrono::duration<double> since = elapsed - lastTick_;
    lastTick_ = elapsed;
    step(since.count());
}

void ViewKeyTicker::step(double seconds) {
    const bool anyHeld = std::any_of(std::begin(kViewActions), std::end(kViewActions), isHeld_);
    Viewport* const view = view_();
    if (!anyHeld || !view || primaryFocusIsTextInput()) return ticker_.stop();
    if (!(seconds > 0)) return;

    // Opposite keys cancel out. Panning left pushes the content right, hence the signs.
    const int right = isHeld_(AppAction::viewPanLeft) - isHeld_(AppAction::viewPanRight);
    const int down = isHeld_(AppAction::viewPanUp) - isHeld_(AppAction::viewPanDown);
    // Dividing by the length keeps diagonals at the same speed: a first step moves 15 pixels, or
    // about 10.6 each way.
    if (right || down) view->panBy(QPointF(right, down) * (kPanSpeed * seconds / std::hypot(right, down)));

    const int closer = isHeld_(AppAction::viewZoomIn) - isHeld_(AppAction::viewZoomOut);
    if (!closer || view->size().isEmpty()) return;
    const QPointF centre(view->size().width() / 2 + view->inset, view->size().height() / 2 + view->inset);
    // Factors multiply, so a second gives 3 times however many ticks it had.
    view->zoomAt(centre, std::pow(kZoomSpeed, closer * seconds));
}

}  // namespace quillo
