#include <atomic>
#include <cstdlib>
#include <new>

#include <gmock/gmock.h>

#include "app/base/log.h"
#include "app/engine/session/live_drive_request.h"
#include "app/engine/session/live_model_session.h"
#include "app/engine/session/sample_model_testing.h"

namespace {

std::atomic<bool> memoryIsFull = false;  // for the engine too

}  // namespace

// Not inlined: the compiler would see malloc'ed memory given to delete, and warn.
[[gnu::noinline]] void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    return memoryIsFull ? nullptr : std::malloc(size);
}
[[gnu::noinline]] void* operator new(std::size_t size) {
    void* const memory = operator new(size, std::nothrow);
    if (!memory) throw std::bad_alloc();
    return memory;
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

namespace quillo {

TEST(LiveModelSession, GoesOnAfterAFailedFrame) {
    const CoreBindings& core = builtEngine().core;
    LiveModelSession session(core, loadModel());
    session.beginUpdate(0);
    session.finishUpdate();
    QStringList logged;
    setLogSink([&](const QString& line) { logged.append(line); });

    for (int failure = 0; failure < 2; ++failure) {
        session.applyDriveRequest({.clips = {{failure ? ClipEventKind::stop : ClipEventKind::play, "nod"}}});
        memoryIsFull = true;
        core.Core_UpdateBegin(session.model(), 0.25f);
        core.Core_ClipCount(session.model());  // waits for the frame
        memoryIsFull = false;
        const int version = session.readBackVersion();
        session.beginUpdate(0.25f);  // told that the last frame failed, the engine begins this one
        session.finishUpdate();
        EXPECT_EQ(session.readBackVersion(), version + 1);
    }
    setLogSink({});
    EXPECT_THAT(logged, testing::ElementsAre("LiveModelSession: vantor_core: a frame's update failed: std::bad_alloc"));
}

}  // namespace quillo
