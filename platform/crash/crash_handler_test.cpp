// Programs that really crash, and what they leave.
#include "platform/crash/crash_handler.h"

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include <gmock/gmock.h>
#include <unistd.h>

#include "platform/crash/minidump_format.h"

namespace quillo::platform {

// With a name that others could derive from, or the compiler would settle the call itself.
struct HalfMade {
    // While this constructor runs, the object still counts as a HalfMade even when a Whole is
    // being built, so missing() has no body to go to. Making a Whole therefore ends in a pure
    // virtual call although Whole overrides the method.
    HalfMade() { callEarly(); }
    virtual ~HalfMade() = default;
    [[gnu::noipa]] void callEarly() { missing(); }
    virtual void missing() = 0;
};
struct Whole : HalfMade {
    void missing() override {}
};

namespace {

using testing::HasSubstr;
using testing::StartsWith;

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
constexpr bool kSanitized = true;  // sanitizers end some faults themselves
#else
constexpr bool kSanitized = false;
#endif

struct CrashFiles {
    std::string text;
    std::string dump;
};

std::string readFile(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// What a process leaves that calls `fail` after installing the handler.
CrashFiles crashIn(void (*fail)()) {
    // The path is settled before the child process starts, so the child that writes and the parent
    // that reads mean the same folder. The process id keeps test programs running side by side
    // apart.
    const auto place = std::filesystem::temp_directory_path() / ("crash test " + std::to_string(getpid()));
    const auto folder = place / "new";
    // The crash happens in a child process. Its second call must win: only `new` is read below, so
    // a report in `old` would count as none.
    EXPECT_DEATH(
        {
            installCrashHandler((place / "old").native());
            installCrashHandler(folder.native());
            fail();
        },
        "");
    CrashFiles files;
    std::string stem;
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        const std::filesystem::path& path = entry.path();
        EXPECT_THAT(path.filename().native(), testing::MatchesRegex("crash-[0-9]{8}-[0-9]{6}-[0-9]+\\.(txt|dmp)"));
        // The first file sets the stem and each further one must share it, so a second report
        // under another time or process id fails here.
        EXPECT_TRUE(stem.empty() || stem == path.stem());
        stem = path.stem();
        (path.extension() == ".txt" ? files.text : files.dump) = readFile(path);
    }
    std::filesystem::remove_all(place);
    return files;
}

// Volatile, or the compiler could work out the null call and the division by zero in advance and
// put something else in their place.
void (*volatile noFunction)() = nullptr;
volatile int zero = 0;

// Never returns, which the compiler need not know.
[[gnu::noinline]] int recurse(int depth) {
    // With more than 4 KiB a call, a stack of 8 MiB is used up after fewer than 2048 calls.
    // Reading `room[0]` after the inner call keeps the compiler from turning this into a loop that
    // needs no more stack.
    volatile char room[4096];
    room[0] = 1;
    return room[0] ? recurse(depth + 1) + room[0] : depth;
}

// Makes the compiler keep the text on the stack.
void keep(const char* text) { asm volatile("" : : "r"(text) : "memory"); }

TEST(CrashHandler, NamesWhatHappened) {
    struct Case {
        const char* firstLine;
        void (*fail)();
        bool sanitized = true;  // whether it can be tried in a sanitized build
    };
    const Case cases[] = {
        {"CRT_ABORT (0xE0000A01) at libc", [] { std::abort(); }},
        {"STD_TERMINATE (0xE0000A04) at libc", [] { std::thread([] { throw std::runtime_error("lost"); }).join(); }},
        {"CRT_PURE_VIRTUAL_CALL (0xE0000A02) at libc", [] { Whole(); }, false},
        {"EXCEPTION_INT_DIVIDE_BY_ZERO (0xC0000094) at platform_crash_test+0x", [] { zero = 7 / zero; }, false},
        {"EXCEPTION_STACK_OVERFLOW (0xC00000FD) at platform_crash_test+0x", [] { recurse(0); }, false},
        {"STATUS_HEAP_CORRUPTION (0xC0000374) at libc",
         [] {
             // Volatile, so that the compiler can't drop the pair of malloc and free. The second
             // free is noticed inside libc, hence the place in the expected line.
             char* volatile memory = static_cast<char*>(std::malloc(10));
             std::free(memory);
             std::free(memory);
         },
         false},
    };
    for (const Case& crash : cases) {
        if (kSanitized && !crash.sanitized) continue;
        const CrashFiles files = crashIn(crash.fail);
        EXPECT_THAT(files.text, StartsWith(crash.firstLine));
        // At least four frames must have been found; a walk that stopped at the crash itself would
        // leave only #0.
        EXPECT_THAT(files.text, HasSubstr("\n#3 "));
        EXPECT_THAT(files.dump, StartsWith("MDMP"));
    }
}

TEST(CrashHandler, FollowsACallToNowhereToItsCaller) {
    if (kSanitized) GTEST_SKIP();
    // No module holds address 0, so it is printed bare. Frame 1 has to come from the return
    // address that the call left on the stack, as there is no code at 0 to unwind from.
    EXPECT_THAT(crashIn([] { noFunction(); }).text,
                StartsWith("EXCEPTION_ACCESS_VIOLATION (0xC0000005) at 0x0\n#0 0x0\n#1 platform_crash_test+0x"));
}

TEST(CrashHandler, ReportsOnlyTheFirstOfManyCrashes) {
    const auto fail = [] {
        std::vector<std::thread> threads;
        for (int i = 0; i < 8; ++i) threads.emplace_back([] { raise(SIGBUS); });
        for (std::thread& thread : threads) thread.join();
    };
    const CrashFiles files = crashIn(fail);  // which expects a single report
    EXPECT_THAT(files.text, StartsWith("EXCEPTION_IN_PAGE_ERROR (0xC0000006) at libc"));
    EXPECT_THAT(files.dump, StartsWith("MDMP"));
}

TEST(CrashHandler, HandsTheCrashOnToTheHandlerBefore) {
    const auto folder = std::filesystem::temp_directory_path();
    const auto fail = [&] {
        // Set before the crash handler, so this must run after the report. The second installation
        // must not take the crash handler itself for the one before, or exit code 42 would not
        // come.
        std::signal(SIGILL, [](int) { _exit(42); });
        installCrashHandler((folder / "handed on").native());
        installCrashHandler((folder / "handed on").native());
        raise(SIGILL);
    };
    EXPECT_EXIT(fail(), testing::ExitedWithCode(42), "");
    // Counts what it removes: the folder, the text and the dump.
    EXPECT_EQ(std::filesystem::remove_all(folder / "handed on"), 3u);
}

template <class Record>
Record readRecord(const std::string& dump, std::size_t place) {
    Record record{};
    EXPECT_LE(place + sizeof record, dump.size());
    // EXPECT_LE notes a failure but goes on, so the copy needs its own check; a record beyond the
    // end comes back as zeros. Copying also serves places that aren't aligned for the type.
    if (place + sizeof record <= dump.size()) std::memcpy(&record, dump.data() + place, sizeof record);
    return record;
}

// A stream that is a count and as many records.
template <class Record>
std::vector<Record> readList(const std::string& dump, minidump::Location stream) {
    std::vector<Record> records(readRecord<std::uint32_t>(dump, stream.place));
    EXPECT_EQ(stream.size, 4 + records.size() * sizeof(Record));
    for (std::size_t i = 0; i < records.size(); ++i)
        records[i] = readRecord<Record>(dump, stream.place + 4 + i * sizeof(Record));
    return records;
}

TEST(CrashHandler, DumpsEveryThreadWithItsStack) {
    const auto fail = [] {
        std::thread([] {
            // Lives on this thread's stack; the second keep() behind pause() makes the compiler
            // hold it there while the thread waits.
            const char note[] = "waiting patiently";
            keep(note);
            pause();
            keep(note);
        }).detach();
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        const char note[] = "about to fail";
        keep(note);
        raise(SIGSEGV);
        keep(note);
    };
    const std::string dump = crashIn(fail).dump;
    const auto header = readRecord<minidump::Header>(dump, 0);
    EXPECT_EQ(header.signature, 0x504D444Du);
    const auto findStream = [&](std::uint32_t type) {
        for (std::uint32_t i = 0; i < header.streamCount; ++i) {
            const auto entry =
                readRecord<minidump::DirectoryEntry>(dump, header.directory + i * sizeof(minidump::DirectoryEntry));
            if (entry.type == type) return entry.stream;
        }
        ADD_FAILURE() << "no stream " << type;
        return minidump::Location{};
    };

    const auto threads = readList<minidump::Thread>(dump, findStream(minidump::kThreadList));
    const auto exception = readRecord<minidump::Exception>(dump, findStream(minidump::kException).place);
    // The crashed thread and the waiting one; the thread that writes the report must not be
    // listed. An ASSERT, because the lines below index both.
    ASSERT_EQ(threads.size(), 2u);
    EXPECT_EQ(exception.thread, threads[0].id);
    EXPECT_EQ(exception.address, readRecord<minidump::Registers>(dump, exception.registers.place).rip);
    const char* notes[] = {"about to fail", "waiting patiently"};
    for (int i = 0; i < 2; ++i) {
        const minidump::Location stack = threads[i].stack.bytes;
        // The copy of a stack starts at the stack pointer, and the notes lie above it in the
        // frames of the callers.
        EXPECT_EQ(readRecord<minidump::Registers>(dump, threads[i].registers.place).rsp, threads[i].stack.address);
        EXPECT_NE(dump.substr(stack.place, stack.size).find(notes[i]), std::string::npos) << notes[i];
    }

    bool hasProgram = false;
    for (const auto& module : readList<minidump::Module>(dump, findStream(minidump::kModuleList))) {
        // Names are UTF-16 behind a length in bytes. Taking every second byte is enough for ASCII
        // paths: for "/a" the length is 4, and bytes 0 and 2 are read.
        std::string name;
        for (std::uint32_t i = 0; i < readRecord<std::uint32_t>(dump, module.name); i += 2)
            name += dump[module.name + 4 + i];
        hasProgram |= name == std::filesystem::canonical("/proc/self/exe").native();
        if (name.ends_with("libc.so.6")) {
            // Four bytes of mark and a build id of 20 bytes.
            EXPECT_EQ(module.buildId.size, 24u);
        }
    }
    EXPECT_TRUE(hasProgram);
}

}  // namespace
}  // namespace quillo::platform
