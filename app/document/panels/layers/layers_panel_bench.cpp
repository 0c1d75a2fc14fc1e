/*
 * Measures how long the layers panel takes to open, rebuild, scroll and search in a document of
 * 1,000 layers. Each benchmark sets up its own application, document and panel and opens the panel
 * once before timing starts. The timed loops then change one thing at a time and, except for the
 * plain rebuild, process events and paint.
 */
#include <QApplication>
#include <QLineEdit>
#include <QScrollBar>
#include <benchmark/benchmark.h>

#include "app/document/panels/layers/layers_panel.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/ui/kit/kit_testing.h"
#include "app/ui/view/lazy_list.h"

namespace quillo {
namespace {

/// 1,000 layers in groups of twenty.
struct LargeDocument {
    LargeDocument() {
        int id = 0;
        for (int i = 0; i < 50; ++i) {
            // Each group takes one id and its children the next nineteen: 1 with 2 to 20, then 21
            // with 22 to 40, up to 1,000.
            auto group =
                std::make_unique<GroupLayer>(LayerFields{.id = ++id, .name = QStringLiteral("Hair %1").arg(i)});
            for (int j = 0; j < 19; ++j) {
                ++id;
                group->children.push_back(std::make_unique<ImageLayer>(LayerFields{
                    .id = id, .name = QStringLiteral("Flyaway strand %1").arg(id), .width = 8, .height = 8}));
                session.document.meshes.create(id, 8, 8);
            }
            session.add(std::move(group));
        }
    }
    TestEditingSession session;
};

struct Shown {
    Shown() {
        // Qt reads the platform while the application is constructed, so this has to be set
        // before.
        qputenv("QT_QPA_PLATFORM", "offscreen");
        app = std::make_unique<QApplication>(argc, nullptr);
        useBuiltAssets();
        document = std::make_unique<LargeDocument>();
    }
    void open() {
        // The new panel is made before the old one is destroyed, so a repeated open also measures
        // that destruction.
        panel = std::make_unique<LayersPanel>(document->session.context);
        panel->resize(250, 900);
        panel->show();
        paint();
    }
    void paint() {
        QCoreApplication::processEvents();
        panel->repaint();
    }

    // QApplication keeps a reference to argc, which must outlive it. Members are destroyed from
    // the last to the first: the panel, the document it refers to, then the application.
    int argc = 0;
    std::unique_ptr<QApplication> app;
    std::unique_ptr<LargeDocument> document;
    std::unique_ptr<LayersPanel> panel;
};

void openLayers(benchmark::State& state) {
    Shown shown;
    shown.open();  // fonts and icons
    for (auto _ : state) shown.open();
}
BENCHMARK(openLayers)->Unit(benchmark::kMillisecond);

void rebuildAfterSelection(benchmark::State& state) {
    Shown shown;
    shown.open();
    int layer = 3;
    for (auto _ : state) {
        // Switching between two layers makes each round a real change; followSelection returns
        // early for a selection it has already shown.
        shown.document->session.document.selection.select(layer = layer == 3 ? 4 : 3);
        shown.panel->rebuildNow();
    }
}
BENCHMARK(rebuildAfterSelection)->Unit(benchmark::kMillisecond);

// The argument is how many rows it moves: three for a turn of the wheel, a page for a press beside the bar.
void scrollLayers(benchmark::State& state) {
    Shown shown;
    shown.open();
    QScrollBar* bar = shown.panel->findChild<LazyList*>()->verticalScrollBar();
    for (auto _ : state) {
        // Three rows are 66 units of the bar and 38 are 836. At the end it starts again from the
        // top, so each round has somewhere to go.
        bar->setValue(bar->value() >= bar->maximum() ? 0 : bar->value() + 22 * int(state.range(0)));
        shown.paint();
    }
}
BENCHMARK(scrollLayers)->Arg(3)->Arg(38)->Unit(benchmark::kMillisecond);

void searchWhileTyping(benchmark::State& state) {
    Shown shown;
    shown.open();
    const QString text = QStringLiteral("strand 77");
    auto* field = shown.panel->findChild<QLineEdit*>();
    int length = 0;
    for (auto _ : state) {
        // The length runs from 1 to 9 and then starts over, so the timing includes the jump from
        // the full text back to one letter.
        length = length % int(text.size()) + 1;
        field->setText(text.left(length));
        // setText does not emit textEdited, so the signal is sent by hand as if someone had typed.
        field->textEdited(field->text());
        shown.paint();
    }
}
BENCHMARK(searchWhileTyping)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quillo
