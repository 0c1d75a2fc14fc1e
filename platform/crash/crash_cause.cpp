/*
 * Translates a Linux signal into a Windows-style exception code and name. The signal number picks
 * the branch, then its si_code, the fault address or the C library's abort text narrows it down.
 * prepareCrashCauses() has to run first, because the symbol lookup does not belong in a signal
 * handler; without it every abort counts as kAborted.
 */
#include "platform/crash/crash_cause.h"

#include <string_view>

#include <dlfcn.h>

namespace quillo::platform {
namespace {

constexpr CrashCause kAccessViolation{0xC0000005, "EXCEPTION_ACCESS_VIOLATION"};
constexpr CrashCause kStackOverflow{0xC00000FD, "EXCEPTION_STACK_OVERFLOW"};
constexpr CrashCause kMisaligned{0x80000002, "EXCEPTION_DATATYPE_MISALIGNMENT"};
constexpr CrashCause kInPageError{0xC0000006, "EXCEPTION_IN_PAGE_ERROR"};
constexpr CrashCause kIllegalInstruction{0xC000001D, "EXCEPTION_ILLEGAL_INSTRUCTION"};
constexpr CrashCause kPrivilegedInstruction{0xC0000096, "EXCEPTION_PRIV_INSTRUCTION"};
constexpr CrashCause kArrayBounds{0xC000008C, "EXCEPTION_ARRAY_BOUNDS_EXCEEDED"};
constexpr CrashCause kFloatDivision{0xC000008E, "EXCEPTION_FLT_DIVIDE_BY_ZERO"};
constexpr CrashCause kFloatInvalid{0xC0000090, "EXCEPTION_FLT_INVALID_OPERATION"};
constexpr CrashCause kIntegerDivision{0xC0000094, "EXCEPTION_INT_DIVIDE_BY_ZERO"};
constexpr CrashCause kHeapCorruption{0xC0000374, "STATUS_HEAP_CORRUPTION"};
constexpr CrashCause kStackOverrun{0xC0000409, "STATUS_STACK_BUFFER_OVERRUN"};

// The C library keeps the text with which it aborted, for debuggers.
struct AbortMessage {
    unsigned size;
    char text[1];
};
// Points to the C library's own pointer, not to the message: the address is found early, and the
// message appears there only at an abort. Either level can be null, the outer one if the symbol is
// missing.
AbortMessage* const* abortMessage = nullptr;

CrashCause causeOfAbort() {
    if (!abortMessage || !*abortMessage) return kAborted;
    const std::string_view text = (*abortMessage)->text;
    if (text.starts_with("*** stack smashing") || text.starts_with("*** buffer overflow")) return kStackOverrun;
    // Matched as beginnings, so "malloc" covers both "malloc(): " and "malloc_consolidate(): ".
    for (const char* start : {"free(): ", "malloc", "realloc(): ", "munmap_chunk(): ", "double free", "corrupted ",
                              "invalid fastbin", "break adjusted to free"}) {
        if (text.starts_with(start)) return kHeapCorruption;
    }
    return kAborted;
}

// A thread that has run out of stack faults on the guard pages, just below what it had.
bool isNearStackPointer(const siginfo_t& signal, const ucontext_t& registers) {
    constexpr std::uintptr_t kReach = 65536;
    const auto address = reinterpret_cast<std::uintptr_t>(signal.si_addr);
    const auto stack = static_cast<std::uintptr_t>(registers.uc_mcontext.gregs[REG_RSP]);
    // Adds on both sides rather than subtracting, since an unsigned difference would wrap for
    // small values. With the stack pointer at 0x100000, addresses from 0xF0001 to 0x10FFFF count
    // as near; a null pointer does not.
    return address + kReach > stack && address < stack + kReach;
}

}  // namespace

void prepareCrashCauses() { abortMessage = static_cast<AbortMessage* const*>(dlsym(RTLD_DEFAULT, "__abort_msg")); }

CrashCause causeOfSignal(const siginfo_t& signal, const ucontext_t& registers) {
    switch (signal.si_signo) {
        case SIGABRT: return causeOfAbort();
        case SIGSEGV: return isNearStackPointer(signal, registers) ? kStackOverflow : kAccessViolation;
        case SIGBUS: return signal.si_code == BUS_ADRALN ? kMisaligned : kInPageError;
        case SIGILL:
            return signal.si_code == ILL_PRVOPC || signal.si_code == ILL_PRVREG ? kPrivilegedInstruction
                                                                                : kIllegalInstruction;
        // Other codes, such as a floating-point overflow, match no inner case and leave both
        // switches for the return at the end.
        case SIGFPE:
            switch (signal.si_code) {
                case FPE_INTDIV: return kIntegerDivision;
                case FPE_FLTDIV: return kFloatDivision;
                case FPE_FLTINV: return kFloatInvalid;
                case FPE_FLTSUB: return kArrayBounds;
            }
    }
    // The signal number stands in as the code: SIGTRAP gives 5.
    return {static_cast<std::uint32_t>(signal.si_signo), "UNKNOWN_EXCEPTION"};
}

}  // namespace quillo::platform
