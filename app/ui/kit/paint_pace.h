#pragma once

namespace quillo {

/// Keeps windows that move all the time from taking the whole thread: where painting is slow, a good part of the time is
/// left to input, timers and assistive technology, and each window has its turn. Where it is quick, nothing changes.
void installPaintPace();

}  // namespace quillo
