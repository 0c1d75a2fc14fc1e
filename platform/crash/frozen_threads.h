#pragma once

#include <array>
#include <atomic>
#include <csignal>
#include <memory_resource>

#include <sys/types.h>
#include <ucontext.h>

namespace quillo::platform {

// Stops the other threads of the process where they stand: their registers and stacks can be read, and none of them
// ends the process. They go on when this object ends. One at a time.
class FrozenThreads {
public:
    // All but the calling thread and `except`.
    FrozenThreads(pid_t except, std::pmr::memory_resource& memory);
    ~FrozenThreads();
    FrozenThreads(const FrozenThreads&) = delete;
    FrozenThreads& operator=(const FrozenThreads&) = delete;

    // Calls `work(thread, registers)` for each that could be stopped; threads that block signals can't.
    template <class Work>
    void forEach(Work&& work) const {
        for (const Place& place : places_) {
            const ucontext_t* registers = place.registers;
            if (registers) work(place.thread.load(), *registers);
        }
    }

private:
    struct Place {
        std::atomic<pid_t> thread = 0;
        std::atomic<const ucontext_t*> registers = nullptr;
    };

    static void holdStill(int signal, siginfo_t* info, void* context);

    static std::array<Place, 512> places_;
    static std::atomic<bool> frozen_;
};

}  // namespace quillo::platform
