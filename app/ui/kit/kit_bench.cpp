/*
 * Measures what a list of fifty rows costs, once when it is rebuilt and once when it is made from
 * nothing. Both benchmarks fill the same panel and call rebuildNow themselves, so no event loop
 * takes part in the timing.
 */
#include <QApplication>
#include <benchmark/benchmark.h>

#include "app/ui/kit/button.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/panel.h"

namespace quillo {
namespace {

/// Fifty rows of four controls, as a list of clips has them.
class Rows final : public Panel {
public:
    QStringList names;
    int active = 0;

protected:
    View build() override {
        return column({.gap = 4}, {each(names, [this](const QString& name, int i) {
                          const auto tap = [this, i] { active = i; };
                          return row({
                                         view<KText>({.text = name}).expand(),
                                         view<KIconButton>(
                                             {.icon = "play", .tooltip = name, .active = i == active, .onTap = tap}),
                                         view<KIconButton>({.icon = "x", .tooltip = name, .onTap = tap}),
                                         view<KButton>({.label = name, .onTap = tap}),
                                     })
                              .key(i);
                      })});
    }
};

// The argument tells whether one row changes.
void rebuildKit(benchmark::State& state) {
    // QApplication keeps a reference to argc, so it has to outlive the application.
    int argc = 0;
    // Has to be set before the QApplication is made, which picks its platform then.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication app(argc, nullptr);
    Rows panel;
    for (int i = 0; i < 50; ++i) panel.names << QStringLiteral("Clip %1").arg(i);
    // The first build makes the controls and stays outside the timed loop.
    panel.rebuildNow();
    for (auto _ : state) {
        // With argument 1 the mark moves on by one, from 49 back to 0, so two play buttons change:
        // the one that loses it and the one that gets it.
        if (state.range(0)) panel.active = (panel.active + 1) % 50;
        panel.rebuildNow();
    }
}
BENCHMARK(rebuildKit)->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

// The same controls made for the first time.
void makeKit(benchmark::State& state) {
    int argc = 0;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication app(argc, nullptr);
    for (auto _ : state) {
        // Made within the loop, so filling the names and destroying the panel are timed as well.
        Rows panel;
        for (int i = 0; i < 50; ++i) panel.names << QStringLiteral("Clip %1").arg(i);
        panel.rebuildNow();
    }
}
BENCHMARK(makeKit)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace quillo
