/*
 * Holds threads by sending each a signal whose handler, holdStill, publishes the thread's
 * registers and then sleeps until `frozen_` falls. The constructor fills `places_` and waits up to
 * 100 rounds of 1 ms; the destructor lets the threads go and empties the places. The published
 * registers belong to the running handler, so they are good only while the thread is held.
 */
#include "platform/crash/frozen_threads.h"

#include <algorithm>
#include <cerrno>

#include <unistd.h>

#include "platform/crash/system_calls.h"

namespace quillo::platform {
namespace {

constexpr int kLongestFreeze = 100;  // ms; some threads will never answer

}  // namespace

std::array<FrozenThreads::Place, 512> FrozenThreads::places_;
std::atomic<bool> FrozenThreads::frozen_ = false;

void FrozenThreads::holdStill(int, siginfo_t*, void* context) {
    // The thread goes on in the middle of its own code, which must find errno unchanged.
    const int error = errno;
    for (Place& place : places_) {
        if (place.thread != gettid()) continue;
        place.registers = static_cast<const ucontext_t*>(context);
        while (frozen_) sleepMilliseconds(1);
    }
    errno = error;
}

FrozenThreads::FrozenThreads(pid_t except, std::pmr::memory_resource& memory) {
    const int stop = SIGRTMAX - 2;
    struct sigaction action = {};
    action.sa_sigaction = holdStill;
    action.sa_flags = SA_SIGINFO | SA_RESTART;
    sigfillset(&action.sa_mask);
    if (sigaction(stop, &action, nullptr) != 0) return;

    frozen_ = true;
    std::size_t count = 0;
    for (const pid_t thread : listThreads(memory)) {
        if (thread == except || thread == gettid() || count == places_.size()) continue;
        // Written before the signal is sent, as the handler looks for its own id here. If sending
        // fails, `count` stays and the next thread takes this slot.
        places_[count].thread = thread;
        if (tgkill(getpid(), thread, stop) == 0) ++count;
    }
    const auto isStopped = [](const Place& place) { return place.registers != nullptr; };
    for (int waited = 0; waited < kLongestFreeze; ++waited) {
        if (std::all_of(places_.begin(), places_.begin() + count, isStopped)) break;
        sleepMilliseconds(1);
    }
}

FrozenThreads::~FrozenThreads() {
    frozen_ = false;
    for (Place& place : places_) {
        place.thread = 0;
        place.registers = nullptr;
    }
}

}  // namespace quillo::platform
