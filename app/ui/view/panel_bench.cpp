/*
 * Measures how long a panel of 200 keyed buttons takes to describe itself again and match the
 * result to its widgets. The first build is made before the timed loop, so only rebuilds count.
 */
#include <QApplication>
#include <benchmark/benchmark.h>

#include "app/ui/view/boxes.h"
#include "app/ui/view/panel.h"

namespace quillo {
namespace {

class Button : public QWidget {
public:
    struct Props {
        QString label = {};
        bool active = false;
        std::function<void()> onTap = {};
    };
    using QWidget::QWidget;
    void setProps(Props next) {
        // Functions can't be compared, so a new onTap is stored without a repaint.
        const bool differs = next.label != props_.label || next.active != props_.active;
        props_ = std::move(next);
        if (differs) update();
    }

private:
    Props props_;
};

class Buttons : public Panel {
public:
    QStringList names;
    int active = 0;

protected:
    View build() override {
        return column(
            {.gap = 4}, {each(names, [this](const QString& name, int i) {
                return view<Button>({.label = name, .active = i == active, .onTap = [this, i] { active = i; }}).key(i);
            })});
    }
};

// Two hundred controls; the argument tells whether one of them changes.
void rebuild(benchmark::State& state) {
    int argc = 0;
    // The platform is read when the application object is made, so it has to be set before.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication app(argc, nullptr);
    Buttons panel;
    for (int i = 0; i < 200; ++i) panel.names << QStringLiteral("Button %1").arg(i);
    panel.rebuildNow();
    for (auto _ : state) {
        // Two buttons differ after each step, the old active one and the new; after 199 comes 0.
        if (state.range(0)) panel.active = (panel.active + 1) % 200;
        panel.rebuildNow();
    }
}
BENCHMARK(rebuild)->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace quillo
