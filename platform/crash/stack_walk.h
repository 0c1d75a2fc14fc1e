#pragma once

#include "platform/crash/crash.h"

namespace quillo::platform {

// Loads what a walk needs, so that the first one in a signal handler finds it ready.
void prepareStackWalk();

// Follows the callers of the code that a signal interrupted. To be called in its handler, with the handler's
// registers, which are changed and restored.
void walkStack(ucontext_t& registers, CallStack& stack);

// Ends a walk that ran into damaged memory and goes on behind it. For the signal handler, when the walking thread
// faults again; returns when no walk is running.
void abandonStackWalk();

// Whether the calling code was called by that function, directly or a few calls ago.
bool isCalledBy(void (*function)());

}  // namespace quillo::platform
