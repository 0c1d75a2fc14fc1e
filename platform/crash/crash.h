// What the crashing thread notes about its crash.
#pragma once

#include <array>
#include <csignal>
#include <cstddef>
#include <cstdint>
#include <span>

#include <sys/types.h>
#include <ucontext.h>

namespace quillo::platform {

struct CrashCause {
    std::uint32_t code;
    const char* name;
};

// Instruction addresses, the one that failed first.
class CallStack {
public:
    void add(std::uintptr_t address) {
        if (!full()) frames_[count_++] = address;
    }
    bool full() const { return count_ == frames_.size(); }
    std::span<const std::uintptr_t> frames() const { return {frames_.data(), count_}; }

private:
    std::array<std::uintptr_t, 64> frames_{};
    std::size_t count_ = 0;
};

struct Crash {
    CrashCause cause{};
    pid_t thread = 0;
    siginfo_t signal{};
    const ucontext_t* registers = nullptr;  // valid while the thread waits in its signal handler
    CallStack stack;

    std::uintptr_t address() const { return registers->uc_mcontext.gregs[REG_RIP]; }
};

}  // namespace quillo::platform
