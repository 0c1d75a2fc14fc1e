#pragma once

namespace quillo::platform {

/// From now on the calling thread, and those that it starts, get out of the way of the others when there is more to do
/// than there are processors.
void yieldToOtherThreads();

}  // namespace quillo::platform
