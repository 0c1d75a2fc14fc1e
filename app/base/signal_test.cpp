/*
 * Tests what signals and notifiers promise when listeners interfere with them: a listener that
 * disconnects itself or others, notifies again, destroys the signal or throws. The listeners
 * record their calls, and the tests compare the records with the exact order expected.
 */
#include "app/base/signal.h"

#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "app/base/change_notifier.h"
#include "app/base/log.h"

using namespace quillo;
using testing::ElementsAre;

namespace {

TEST(Signal, ListenersMayChangeTheListWhileItRuns) {
    Signal<int> signal;
    std::vector<std::string> calls;
    Subscription late;
    Subscription third;
    Subscription first;
    first = signal.listen([&, payload = std::make_shared<int>(7)](int n) {
        // The payload belongs to the closure now running, and is still read three lines further
        // down.
        first.reset();  // what is captured must live on until the call returns
        third.reset();
        late = signal.listen([&](int m) { calls.push_back("late " + std::to_string(m)); });
        calls.push_back("first " + std::to_string(n * *payload));
    });
    const Subscription second = signal.listen([&](int n) {
        calls.push_back("second " + std::to_string(n));
        // Starts a second round inside the first; the condition keeps it from nesting without end.
        if (n == 1) signal.notify(2);
    });
    third = signal.listen([&](int) { calls.push_back("third"); });

    signal.notify(1);
    // Round 1 covers the three listeners there at its start: `first` gives 1 * 7, and `third` is
    // disconnected before its turn. The inner round 2 begins later, so it includes `late`, which
    // round 1 never reaches.
    EXPECT_THAT(calls, ElementsAre("first 7", "second 1", "second 2", "late 2"));
    calls.clear();
    // With no round running, the disconnected listeners are gone and `late` takes part like the
    // others.
    signal.notify(3);
    EXPECT_THAT(calls, ElementsAre("second 3", "late 3"));
}

TEST(Signal, MayBeDestroyedByAListenerAndOutlivedBySubscriptions) {
    auto signal = std::make_unique<Signal<>>();
    int calls = 0;
    const Subscription first = signal->listen([&] {
        ++calls;
        // Destroys the signal inside its own notify(), so `second` must not be called and the
        // count stays 1.
        signal.reset();
    });
    const Subscription second = signal->listen([&] { ++calls; });
    signal->notify();
    EXPECT_EQ(calls, 1);
    // A subscription turns false once the listener list is gone, though nobody reset it.
    EXPECT_FALSE(second);
}

TEST(Signal, AFailingListenerIsLoggedAndTheRestGoOn) {
    std::vector<QString> lines;
    setLogSink([&](const QString& line) { lines.push_back(line); });
    ChangeNotifier notifier;
    int calls = 0;
    ListenerScope scope;
    scope.listen(notifier, [] { throw std::runtime_error("no such cage"); });
    scope.listen(notifier, [&] { ++calls; });
    notifier.notifyListeners();
    // The sink refers to the local `lines`, so it has to be removed before the test returns.
    setLogSink({});
    EXPECT_EQ(calls, 1);
    EXPECT_THAT(lines, ElementsAre("Listener: failed: no such cage"));
    scope.clear();
    EXPECT_FALSE(notifier.hasListeners());
}

TEST(ValueNotifier, TellsOnlyOfDifferentValues) {
    ValueNotifier<std::string> name("a");
    std::vector<std::string> seen;
    const Subscription subscription = name.listen([&] { seen.push_back(name.value()); });
    for (const char* value : {"a", "b", "b", "c"}) name.set(value);
    // Setting "a" over "a" and the second "b" are silent.
    EXPECT_THAT(seen, ElementsAre("b", "c"));
}

}  // namespace
