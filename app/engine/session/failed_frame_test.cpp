/*
 * Makes two frames in a row run out of memory and checks that the session still reads back the
 * frame after each, and logs the repeated failure once.
 */
#include <gmock/gmock.h>

#include "app/base/log.h"
#include "app/engine/session/live_drive_request.h"
#include "app/engine/session/live_model_session.h"
#include "app/engine/session/sample_model_testing.h"
#include "native/core/testing/full_memory_testing.h"

namespace quillo {

using Vantor::Core::memoryIsFull;

TEST(LiveModelSession, GoesOnAfterAFailedFrame) {
    const CoreBindings& core = builtEngine().core;
    LiveModelSession session(core, loadModel());
    session.beginUpdate(0);
    session.finishUpdate();
    QStringList logged;
    // The sink refers to a local list, so it has to be taken out again before the test returns.
    setLogSink([&](const QString& line) { logged.append(line); });

    for (int failure = 0; failure < 2; ++failure) {
        session.applyDriveRequest({.clips = {{failure ? ClipEventKind::stop : ClipEventKind::play, "nod"}}});
        memoryIsFull = true;
        // Begun on the core directly, behind the session's back: the session has no frame to
        // finish and learns of the failure from its own next begin.
        core.Core_UpdateBegin(session.model(), 0.25f);
        // Without this wait, memory could be available again before the frame has failed.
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
