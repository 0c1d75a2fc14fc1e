/*
 * Measures the processor cost of live sharing: a host and three guests run in this one process and
 * talk over loopback. The links are set up before the timed loop, which then does nothing but run
 * events for a fixed time. The frame source returns the same made-up drive at every call, so no
 * engine work enters the figure.
 */
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <QCoreApplication>
#include <QCoroTask>
#include <QDeadlineTimer>

#include "app/base/task_testing.h"
#include "app/collab/transport/collab_service.h"
#include "app/engine/session/live_drive_request.h"

using namespace quillo;

namespace {

// Adds user and system time of the whole process, so both ends of the links and the event loop
// count together.
double processorSeconds() {
    rusage used{};
    getrusage(RUSAGE_SELF, &used);
    const auto seconds = [](const timeval& time) { return double(time.tv_sec) + double(time.tv_usec) / 1e6; };
    return seconds(used.ru_utime) + seconds(used.ru_stime);
}

/// A trained rig with forty parameters.
std::optional<LiveDriveRequest> liveState() {
    LiveDriveRequest drive{.headDirection = QPointF(0.1, 0.2), .gaze = QPointF(0, 0)};
    drive.kernelWeights = {.schemaId = "face",
                           .features = std::vector<float>(52),
                           .regionWeights = std::vector(12, std::vector<float>(60))};
    for (int i = 0; i < 40; ++i) drive.parameters.set(QString::number(i), 0.5);
    return drive;
}

/// A host, a co-host and two guests, all in this process, for three seconds.
void SessionOfFour(benchmark::State& state) {
    // QCoreApplication holds a reference to argc, which must therefore outlive it. The services
    // are declared later and so end first.
    int argc = 0;
    QCoreApplication app(argc, nullptr);
    CollabService host(0), guests[3] = {CollabService(0), CollabService(0), CollabService(0)};
    const QString invites[3] = {"00112233-4455-6677-8899-aabbccddeef0", "00112233-4455-6677-8899-aabbccddeef1",
                                "00112233-4455-6677-8899-aabbccddeef2"};
    host.startHost();
    host.setAllowedInvites({std::begin(invites), std::end(invites)});
    host.setCohostInvites({invites[0]});
    host.setHostFrames(invites[0], liveState);
    for (int i = 0; i < 3; ++i) {
        host.setGuestHandler(invites[i], [](const LiveDriveRequest&) {});
        finish(guests[i].joinDirect("127.0.0.1", host.localPort(), {.frames = liveState, .invite = invites[i]}));
    }
    for (auto _ : state) {
        const double before = processorSeconds();
        // Waiting for events sleeps instead of spinning, which would itself show up as load.
        for (const QDeadlineTimer end(3000); !end.hasExpired();)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        // The 3 is the deadline above in seconds and must change with it: 0.6 processor seconds
        // give 0.6 / 3 * 100 = 20.
        state.counters["percent of a core"] = (processorSeconds() - before) / 3 * 100;
    }
    state.counters["frames"] = double(host.peers().at(0).frames);
}
BENCHMARK(SessionOfFour)->Iterations(1)->Unit(benchmark::kSecond);

}  // namespace
