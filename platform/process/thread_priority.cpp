/*
 * Lowers the calling thread's claim on the processors, by its nice value or by the idle policy.
 */
#include "platform/process/thread_priority.h"

#include <sched.h>
#include <sys/resource.h>
#include <unistd.h>

namespace quillo::platform {

void yieldToOtherThreads(Yield share) {
    if (share == Yield::all) {
        constexpr sched_param kNone{};
        sched_setscheduler(0, SCHED_IDLE, &kNone);
    } else {
        // Given a thread's id, Linux changes that thread alone.
        setpriority(PRIO_PROCESS, id_t(gettid()), share == Yield::some ? 5 : 10);
    }
}

}  // namespace quillo::platform
