#pragma once

#include "platform/crash/crash.h"

namespace quillo::platform {

inline constexpr CrashCause kAborted{0xE0000A01, "CRT_ABORT"};
inline constexpr CrashCause kPureVirtualCall{0xE0000A02, "CRT_PURE_VIRTUAL_CALL"};
inline constexpr CrashCause kTerminated{0xE0000A04, "STD_TERMINATE"};

// Looks up what `causeOfSignal` needs; call it once beforehand.
void prepareCrashCauses();
// Safe in a signal handler.
CrashCause causeOfSignal(const siginfo_t& signal, const ucontext_t& registers);

}  // namespace quillo::platform
