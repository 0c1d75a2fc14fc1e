#pragma once

namespace quillo::platform {

/// How much of the processors a thread leaves to the others when there is more to do than there are processors.
enum class Yield { some, most, all };

/// Holds from now on for the calling thread and those that it starts. It can't be taken back.
void yieldToOtherThreads(Yield share);

}  // namespace quillo::platform
