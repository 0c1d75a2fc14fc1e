/*
 * Measures what a panel of twenty sliders and a curve costs, once when it is rebuilt and once when
 * only its values move. Both benchmarks set up an offscreen application outside the timed loop.
 */
#include <cmath>

#include <benchmark/benchmark.h>
#include <QApplication>

#include "app/ui/charts/timing_curve_painters.h"
#include "app/ui/kit/number_slider.h"
#include "app/ui/kit/plot.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/panel.h"

namespace quillo {
namespace {

/// Twenty settings and the curve of a clip, as the panels have them while something plays.
class Settings final : public Panel {
public:
    ValueNotifier<double> value{0.5};
    ValueNotifier<double> playhead{0};

protected:
    // The curve is copied into the painting, but the playhead is read at each painting. Moving it
    // therefore needs no new build.
    View build() override {
        TimingCurve curve;
        for (int i = 1; i < 8; ++i) curve.addStop({i / 8.0, std::pow(i / 8.0, 2)});
        std::vector<KNumberSlider::Props> rows;
        // All rows share one notifier, so a single set() moves twenty sliders.
        for (int i = 0; i < 20; ++i) rows.push_back({.label = QStringLiteral("Setting %1").arg(i), .value = value});
        return column(
            {alignedSliders(this, std::move(rows)),
             view<KPlot>({.painting = live(playhead,
                                           [this, curve] {
                                               return Painting(TimingCurveEditorPainter{
                                                   .curve = curve, .color = Qt::green, .playhead = playhead.value()});
                                           }),
                          .size = {600, 200}})});
    }
};

struct Shown {
    // The platform must be chosen before the QApplication exists. The events of the first showing
    // are handled here, so they are not timed.
    Shown() {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        app = std::make_unique<QApplication>(argc, nullptr);
        panel = std::make_unique<Settings>();
        panel->resize(600, 760);
        panel->show();
        QCoreApplication::processEvents();
    }
    // QApplication keeps a reference to argc, so it has to live as long as the application. The
    // panel is declared last and so goes first, as widgets must.
    int argc = 0;
    std::unique_ptr<QApplication> app;
    std::unique_ptr<Settings> panel;
};

void rebuildSettings(benchmark::State& state) {
    Shown shown;
    for (auto _ : state) shown.panel->rebuildNow();
}
BENCHMARK(rebuildSettings)->Unit(benchmark::kMicrosecond);

// One frame: nothing is rebuilt. The argument tells whether the twenty values move, too.
void showFrame(benchmark::State& state) {
    Shown shown;
    for (auto _ : state) {
        // fmod keeps the playhead below 1 however many rounds are run.
        shown.panel->playhead.set(std::fmod(shown.panel->playhead.value() + 0.01, 1));
        if (state.range(0)) shown.panel->value.set(std::fmod(shown.panel->value.value() + 0.01, 1));
        // Handles the pending repaint inside the loop; otherwise only the setting of values would
        // be timed.
        QCoreApplication::processEvents();
    }
}
BENCHMARK(showFrame)->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace quillo
