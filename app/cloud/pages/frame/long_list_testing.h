#pragma once

#include <algorithm>
#include <chrono>
#include <functional>
#include <limits>

#include <QApplication>
#include <QWheelEvent>
#include <QWidget>
#include <benchmark/benchmark.h>

#include "app/cloud/state/signed_in_cloud_testing.h"
#include "app/ui/kit/kit_testing.h"

namespace quillo {

/// The application of a benchmark: it knows how long the page with the long list takes for its rebuilds.
class LongListApplication final : public QApplication {
public:
    LongListApplication() : QApplication(argumentCount(), nullptr) { useBuiltAssets(); }

    const QWidget* page = nullptr;
    double rebuilding = 0;  // milliseconds

    bool notify(QObject* receiver, QEvent* event) override {
        if (receiver != page || event->type() <= QEvent::User) return QApplication::notify(receiver, event);
        const auto start = std::chrono::steady_clock::now();
        const bool isDone = QApplication::notify(receiver, event);
        rebuilding += std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
        return isDone;
    }

private:
    static int& argumentCount() {
        static int count = 0;
        qputenv("QT_QPA_PLATFORM", "offscreen");
        return count;
    }
};

/// Turns the wheel once over the middle of a page. False when nothing there scrolls.
inline bool turnWheel(QWidget& page) {
    const QPointF place = QRectF(page.rect()).center();
    QWidget* const below = page.childAt(place.toPoint());
    // An event of our own goes to one control only, not on to those around it.
    for (QWidget* target = below ? below : &page; target; target = target->parentWidget()) {
        QWheelEvent turn(target->mapFrom(&page, place), page.mapToGlobal(place), {}, {0, -360}, Qt::NoButton,
                         Qt::NoModifier, Qt::NoScrollPhase, false);
        if (QApplication::sendEvent(target, &turn) && turn.isAccepted()) return true;
    }
    return false;
}

/// Turns the wheel again and again. The longest time until what one turn changed is painted, in milliseconds.
inline double longestScroll(QWidget& page, int turns = 100) {
    using Clock = std::chrono::steady_clock;
    double longest = 0;
    for (int i = 0; i < turns; ++i) {
        const auto start = Clock::now();
        if (!turnWheel(page)) return std::numeric_limits<double>::infinity();
        QApplication::processEvents();
        QEvent paint(QEvent::UpdateRequest);
        QApplication::sendEvent(page.window(), &paint);
        if (i > 0) longest = std::max(longest, std::chrono::duration<double, std::milli>(Clock::now() - start).count());
    }
    return longest;
}

/// Lets the cloud tell of one changed row at a time, as it does while others work there. What is measured is the page's
/// own work.
inline void followChanges(benchmark::State& state, LongListApplication& app, QWidget& page,
                          test_cloud::TestCloud& service, const std::function<void(test_cloud::World&, int)>& change) {
    page.resize(1300, 900);
    page.show();
    waitUntil([] { return false; }, std::chrono::milliseconds(300));  // what it loads when it appears
    app.page = &page;
    int count = 0;
    for (auto _ : state) {
        app.rebuilding = 0;
        service.with([&](test_cloud::World& world) { change(world, ++count); });
        if (!waitUntil([&] { return app.rebuilding > 0; })) return state.SkipWithError("the page heard of no change");
        waitUntil([] { return false; }, std::chrono::milliseconds(60));
        state.SetIterationTime(app.rebuilding / 1000);
    }
    app.page = nullptr;
    state.counters["longest_scroll_ms"] = longestScroll(page);
}

}  // namespace quillo
