#include "platform/crash/crash_handler.h"

#include <array>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <filesystem>
#include <memory_resource>
#include <mutex>
#include <system_error>
#include <thread>

#include <cxxabi.h>
#include <semaphore.h>
#include <sys/mman.h>
#include <unistd.h>

#include "platform/crash/crash_cause.h"
#include "platform/crash/crash_text.h"
#include "platform/crash/frozen_threads.h"
#include "platform/crash/minidump.h"
#include "platform/crash/system_calls.h"
#include "platform/crash/process_map.h"
#include "platform/crash/stack_walk.h"

namespace quillo::platform {
namespace {

constexpr std::array kSignals{SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT, SIGTRAP};
constexpr int kLongestWait = 30'000;  // ms for both files
constexpr std::size_t kHandlerStack = 65536;

// All that a crash needs lies ready here.
char crashFolder[PATH_MAX];
pid_t process = 0;  // children made by fork have no writer
Crash crash;
std::atomic<pid_t> crashedThread = 0;
sem_t crashNoted;
std::atomic<bool> filesWritten = false;
std::array<struct sigaction, kSignals.size()> previousActions;
std::array<std::atomic<pid_t>, kSignals.size()> handedOnBy{};  // the thread that put the previous action back
std::terminate_handler previousTerminate = nullptr;
std::atomic<pid_t> terminatedThread = 0;
CrashCause terminationCause = kTerminated;
alignas(64) char writerMemory[32 << 20];  // takes up room only once it is used

void writeFile(const char* stem, const char* ending, std::string_view bytes) {
    char path[PATH_MAX + 64];
    std::snprintf(path, sizeof path, "%s.%s", stem, ending);
    writePrivateFile(path, bytes);
}

void writeCrashFiles(const FrozenThreads& others, std::pmr::memory_resource& memory) {
    using namespace std::chrono;
    const auto now = floor<seconds>(system_clock::now());
    const year_month_day date = floor<days>(now);
    const hh_mm_ss time(now - floor<days>(now));
    char stem[PATH_MAX + 48];
    std::snprintf(stem, sizeof stem, "%s/crash-%04d%02u%02u-%02d%02d%02d-%d", crashFolder, int(date.year()),
                  unsigned(date.month()), unsigned(date.day()), int(time.hours().count()), int(time.minutes().count()),
                  int(time.seconds().count()), process);
    const ProcessMap map(memory);
    // The dump first: whoever finds a text looks for its dump.
    try {
        writeFile(stem, "dmp", makeMinidump(crash, others, map, memory));
    } catch (const std::exception&) {
        // Too large for the memory; the text is still worth having.
    }
    writeFile(stem, "txt", describeCrash(crash, map, memory));
}

void waitForCrash() {
    while (sem_wait(&crashNoted) != 0) {
    }
    std::pmr::monotonic_buffer_resource memory(writerMemory, sizeof writerMemory, std::pmr::null_memory_resource());
    const FrozenThreads others(crash.thread, memory);
    writeCrashFiles(others, memory);
    filesWritten = true;
    // The process ends now. Only if an earlier handler saves it do the others go on.
    sleepMilliseconds(100);
}

bool startWriter() {
    if (process == getpid()) return true;
    sem_init(&crashNoted, 0, 0);
    // A thread takes over the signals that its maker blocks; these are meant for others.
    sigset_t all, before;
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, &before);
    bool started = true;
    try {
        std::thread(waitForCrash).detach();
    } catch (const std::system_error&) {
        started = false;
    }
    pthread_sigmask(SIG_SETMASK, &before, nullptr);
    if (started) process = getpid();
    return started;
}

void noteCrash(const siginfo_t& signal, ucontext_t& registers) {
    const pid_t self = gettid();
    pid_t crashed = 0;
    if (crashedThread.compare_exchange_strong(crashed, self)) {
        crash.cause = signal.si_signo == SIGABRT && terminatedThread == self ? terminationCause
                                                                             : causeOfSignal(signal, registers);
        crash.thread = self;
        crash.signal = signal;
        crash.registers = &registers;
        walkStack(registers, crash.stack);
        sem_post(&crashNoted);
    } else if (crashed == self) {
        abandonStackWalk();
    }
    // A thread that crashes later waits too, since the process would end with it.
    for (int waited = 0; !filesWritten && waited < kLongestWait; ++waited) {
        sleepMilliseconds(1);
    }
}

// Lets whoever was there before deal with the signal, or else the system, once this handler returns.
void handOn(const siginfo_t& signal) {
    for (std::size_t i = 0; i < kSignals.size(); ++i) {
        if (kSignals[i] != signal.si_signo) continue;
        const pid_t self = gettid();
        pid_t first = 0;
        if (handedOnBy[i].compare_exchange_strong(first, self)) {
            sigaction(signal.si_signo, &previousActions[i], nullptr);
        } else if (first == self) {
            constexpr struct sigaction kSystem {};  // its turn when the signal comes back
            sigaction(signal.si_signo, &kSystem, nullptr);
        }
    }
    // A failed instruction fails again; a signal that was sent has to be sent again.
    if (signal.si_code <= 0) tgkill(getpid(), gettid(), signal.si_signo);
}

void onSignal(int, siginfo_t* signal, void* registers) {
    const int error = errno;
    if (getpid() == process) noteCrash(*signal, *static_cast<ucontext_t*>(registers));
    handOn(*signal);
    errno = error;
}

// Ends in SIGABRT, as every termination does.
void onTerminate() {
    if (isCalledBy(abi::__cxa_pure_virtual)) terminationCause = kPureVirtualCall;
    terminatedThread = gettid();
    if (previousTerminate) previousTerminate();
    std::abort();
}

// Without a stack of its own, the handler of an exhausted stack could not run.
void provideHandlerStack() {
    stack_t current{};
    if (sigaltstack(nullptr, &current) == 0 && !(current.ss_flags & SS_DISABLE) && current.ss_size >= kHandlerStack)
        return;
    void* memory = mmap(nullptr, kHandlerStack, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_STACK, -1, 0);
    if (memory == MAP_FAILED) return;
    const stack_t stack{memory, 0, kHandlerStack};
    sigaltstack(&stack, nullptr);
}

void takeSignals() {
    struct sigaction action = {};
    action.sa_sigaction = onSignal;
    // The handler must hear of a fault in its own walk.
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
    for (std::size_t i = 0; i < kSignals.size(); ++i) {
        struct sigaction before = {};
        sigaction(kSignals[i], &action, &before);
        if (before.sa_sigaction != onSignal) previousActions[i] = before;
    }
    const std::terminate_handler before = std::set_terminate(onTerminate);
    if (before != onTerminate) previousTerminate = before;
}

}  // namespace

bool installCrashHandler(std::string_view folder) {
    static std::mutex mutex;
    const std::lock_guard lock(mutex);
    if (folder.size() >= sizeof crashFolder) return false;
    crashFolder[folder.copy(crashFolder, sizeof crashFolder - 1)] = '\0';
    std::error_code ignored;
    std::filesystem::create_directories(crashFolder, ignored);

    prepareCrashCauses();
    prepareStackWalk();
    if (!startWriter()) return false;
    provideHandlerStack();
    takeSignals();
    return true;
}

}  // namespace quillo::platform
