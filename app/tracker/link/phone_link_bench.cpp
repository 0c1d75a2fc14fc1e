#include <QCoreApplication>
#include <benchmark/benchmark.h>

#include "app/tracker/link/phone_link_service.h"
#include "app/tracker/link/tracker_service.h"
#include "app/tracker/phone_testing/simulated_phone.h"

using namespace quillo;

namespace {

/// A whole frame of a face, from the phone's datagrams on this machine's network to the take being recorded. Sixty a
/// second may take 833 µs each: 5 % of a core.
void receiveFrame(benchmark::State& state) {
    int argc = 0;
    const QCoreApplication app(argc, nullptr);
    std::vector<QString> schema;
    TrackerFrame frame;
    for (int i = 0; i < 52; ++i) schema.push_back(QStringLiteral("blendShape%1").arg(i));
    for (int i = 0; i < 1220; ++i) frame.points.push_back({i / 20000.0, 0.01, 0.02});
    SimulatedPhone phone(schema);
    PhoneLinkService link;
    MocapLibrary library;
    MocapStoreService stores([&] { return &library; });
    TrackerService tracker(link, stores);
    int received = 0;
    const Subscription viewer = link.frames.listen([&](const TrackerFramePtr&) { ++received; });
    link.connect("127.0.0.1", phone.port(), "Phone");
    while (link.state() != PhoneLinkService::State::connected) QCoreApplication::processEvents();
    tracker.startRecording();
    for (auto _ : state) {
        state.PauseTiming();
        phone.send(frame);
        state.ResumeTiming();
        const int before = received;
        while (received == before) QCoreApplication::processEvents();
    }
}
BENCHMARK(receiveFrame)->Unit(benchmark::kMicrosecond)->Iterations(2000);

}  // namespace
