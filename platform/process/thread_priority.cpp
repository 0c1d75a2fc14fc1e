#include "platform/process/thread_priority.h"

#include <sys/resource.h>
#include <unistd.h>

namespace quillo::platform {

namespace {

constexpr int kNiceness = 10;

}  // namespace

void yieldToOtherThreads() { setpriority(PRIO_PROCESS, id_t(gettid()), kNiceness); }

}  // namespace quillo::platform
