/*
 * Builds the dump in one growing string, in which places are offsets from the start, so they stay
 * good when the string moves. makeMinidump begins with a header and an empty directory; the add
 * functions then append their data and fill the directory slot by slot. What a record points to,
 * such as a name, a stack or registers, is written before the record, because the record holds its
 * place. Registers and stacks come from the live process, so the other threads have to stay frozen
 * until makeMinidump returns.
 */
#include "platform/crash/minidump.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <cwchar>
#include <ctime>
#include <locale>
#include <vector>

#include <elf.h>
#include <sched.h>
#include <sys/utsname.h>
#include <unistd.h>

#include "platform/crash/minidump_format.h"
#include "platform/crash/system_calls.h"

namespace quillo::platform {
namespace {

// Error reports carry dumps of up to 1.8 MB: the crashed thread's stack matters most.
constexpr std::size_t kCrashedStack = 256 << 10;
// Beside the 256 KiB of the crashed thread, kAllStacks has room for 48 others of this size: (1024
// - 256) / 16. Threads after that keep their registers but get an empty stack.
constexpr std::size_t kOtherStack = 16 << 10;
constexpr std::size_t kAllStacks = 1 << 20;

constexpr std::uint64_t kTicksPerSecond = 10'000'000;  // of 100 ns
// 369 years with 89 leap days are 134,774 days of 86,400 seconds.
constexpr std::uint64_t kSecondsFrom1601To1970 = 11'644'473'600;

// The destructor of std::codecvt is protected; this public one lets a converter be a plain member.
struct Utf16Converter : std::codecvt<char16_t, char8_t, std::mbstate_t> {
    ~Utf16Converter() override = default;
};

class MinidumpFile {
public:
    // The directory is sized here once, right behind the header, so `streamCount` must be the
    // number of streams added later.
    MinidumpFile(std::size_t streamCount, std::pmr::memory_resource& memory) : bytes_(&memory), memory_(memory) {
        bytes_.reserve(2 << 20);
        minidump::Header header{};
        header.streamCount = static_cast<std::uint32_t>(streamCount);
        header.directory = sizeof header;
        header.time = static_cast<std::uint32_t>(std::time(nullptr));
        add(&header, sizeof header);
        bytes_.resize(bytes_.size() + streamCount * sizeof(minidump::DirectoryEntry));
    }

    minidump::Location add(const void* data, std::size_t size) {
        // Starts each piece at a multiple of 8: after 13 bytes the next begins at 16. The padding
        // is not part of the returned size.
        bytes_.resize((bytes_.size() + 7) / 8 * 8);
        const minidump::Location location{static_cast<std::uint32_t>(size), static_cast<std::uint32_t>(bytes_.size())};
        bytes_.append(static_cast<const char*>(data), size);
        return location;
    }

    std::uint32_t addText(std::string_view text) {
        // UTF-16 never takes more units than UTF-8 takes bytes, so this is long enough. The
        // conversion stops at bytes that aren't valid UTF-8, and the text before them is kept.
        std::pmr::u16string wide(text.size(), u'\0', &memory_);
        const auto* from = reinterpret_cast<const char8_t*>(text.data());
        const char8_t* fromEnd = from;
        char16_t* end = wide.data();
        std::mbstate_t state{};
        converter_.in(state, from, from + text.size(), fromEnd, wide.data(), wide.data() + wide.size(), end);
        // In bytes and without the closing zero: "ab" gives 4, followed by four bytes of text and
        // two of zero.
        const auto length = static_cast<std::uint32_t>(2 * (end - wide.data()));
        const std::uint32_t place = add(&length, sizeof length).place;
        bytes_.append(reinterpret_cast<const char*>(wide.data()), length).append(2, '\0');
        return place;
    }

    minidump::Memory addMemory(std::uintptr_t address, std::size_t size) {
        // Adding nothing aligns the end and tells the place. The memory is then read straight into
        // the file, which is cut back to what could be read, so an unreadable stack comes out
        // empty.
        const minidump::Location location = add("", 0);
        bytes_.resize(location.place + size);
        const std::size_t count = readMemory(address, {bytes_.data() + location.place, size});
        bytes_.resize(location.place + count);
        return {address, {static_cast<std::uint32_t>(count), location.place}};
    }

    template <class Record>
    void addStream(minidump::StreamType type, const Record& record) {
        addToDirectory(type, add(&record, sizeof record));
    }

    template <class Head, class Record>
    void addList(minidump::StreamType type, const Head& head, const std::pmr::vector<Record>& records) {
        // Head and records follow each other without padding, and the size is corrected below to
        // cover both.
        minidump::Location location = add(&head, sizeof head);
        bytes_.append(reinterpret_cast<const char*>(records.data()), records.size() * sizeof(Record));
        location.size = static_cast<std::uint32_t>(bytes_.size() - location.place);
        addToDirectory(type, location);
    }

    std::pmr::string take() { return std::move(bytes_); }

private:
    void addToDirectory(minidump::StreamType type, minidump::Location stream) {
        const minidump::DirectoryEntry entry{type, stream};
        std::memcpy(bytes_.data() + sizeof(minidump::Header) + written_++ * sizeof entry, &entry, sizeof entry);
    }

    std::pmr::string bytes_;
    std::pmr::memory_resource& memory_;
    std::size_t written_ = 0;
    Utf16Converter converter_;
};

minidump::Registers registersOf(const ucontext_t& context) {
    const greg_t* from = context.uc_mcontext.gregs;
    const auto value = [&](int index) { return static_cast<std::uint64_t>(from[index]); };
    minidump::Registers to{};
    // One value packs four 16-bit selectors: 0x002B000000000033 gives cs 0x33 and ss 0x2B, with gs
    // and fs 0.
    const std::uint64_t segments = value(REG_CSGSFS);
    to.cs = static_cast<std::uint16_t>(segments);
    to.gs = static_cast<std::uint16_t>(segments >> 16);
    to.fs = static_cast<std::uint16_t>(segments >> 32);
    to.ss = static_cast<std::uint16_t>(segments >> 48);
    to.eflags = static_cast<std::uint32_t>(value(REG_EFL));
    to.rax = value(REG_RAX), to.rcx = value(REG_RCX), to.rdx = value(REG_RDX), to.rbx = value(REG_RBX);
    to.rsp = value(REG_RSP), to.rbp = value(REG_RBP), to.rsi = value(REG_RSI), to.rdi = value(REG_RDI);
    to.r8 = value(REG_R8), to.r9 = value(REG_R9), to.r10 = value(REG_R10), to.r11 = value(REG_R11);
    to.r12 = value(REG_R12), to.r13 = value(REG_R13), to.r14 = value(REG_R14), to.r15 = value(REG_R15);
    to.rip = value(REG_RIP);
    if (context.uc_mcontext.fpregs) {
        to.mxcsr = context.uc_mcontext.fpregs->mxcsr;
        std::memcpy(to.floatState, context.uc_mcontext.fpregs, sizeof to.floatState);
    }
    return to;
}

// By this, symbols are found for exactly this build of a program or library.
minidump::Location addBuildId(MinidumpFile& file, const Module& module) {
    Elf64_Ehdr header;
    // The length read is checked each time; a module whose headers can't be read in full gets an
    // empty location, which means no build id.
    if (readMemory(module.begin, {reinterpret_cast<char*>(&header), sizeof header}) != sizeof header) return {};
    if (std::memcmp(header.e_ident, ELFMAG, SELFMAG) != 0) return {};
    for (int i = 0; i < header.e_phnum; ++i) {
        Elf64_Phdr segment;
        const std::uintptr_t place = module.begin + header.e_phoff + i * sizeof segment;
        if (readMemory(place, {reinterpret_cast<char*>(&segment), sizeof segment}) != sizeof segment) return {};
        if (segment.p_type != PT_NOTE) continue;
        // The first segment holds the notes, so their offset in the file is also that in memory.
        alignas(Elf64_Nhdr) char notes[1024];
        const std::size_t length =
            readMemory(module.begin + segment.p_offset, {notes, std::min<std::size_t>(segment.p_filesz, sizeof notes)});
        for (std::size_t at = 0; at + sizeof(Elf64_Nhdr) <= length;) {
            Elf64_Nhdr note;
            std::memcpy(&note, notes + at, sizeof note);
            // Name and data are each padded to 4 bytes. With a name of 4 bytes and an id of 20, a
            // note at 0 has its data at 12 + 4 = 16 and the next note at 36. A note that reaches
            // beyond what was read ends the search in this segment.
            const std::size_t data = at + sizeof note + (std::size_t(note.n_namesz) + 3) / 4 * 4;
            const std::size_t next = data + (std::size_t(note.n_descsz) + 3) / 4 * 4;
            if (next > length) break;
            if (note.n_type == NT_GNU_BUILD_ID && std::memcmp(notes + at + sizeof note, "GNU", 4) == 0) {
                char record[4 + 64] = {'L', 'E', 'p', 'B'};
                const std::size_t size = std::min<std::size_t>(note.n_descsz, 64);
                std::memcpy(record + 4, notes + data, size);
                return file.add(record, 4 + size);
            }
            at = next;
        }
    }
    return {};
}

minidump::ThreadInfo threadInfo(pid_t thread, std::pmr::memory_resource& memory) {
    char path[64] = "/proc/self/task/";
    char* end = std::to_chars(path + std::strlen(path), path + 40, thread).ptr;
    std::strcpy(end, "/stat");
    const std::pmr::string stat = readProcessFile(path, memory);
    // Behind the thread's name, which may hold anything, the numbers are separated by single blanks.
    const auto field = [&](int index) {
        // The last bracket ends the name, even if the name has brackets too. field(1) is the
        // state, the third entry of the line, so field(12) is the fourteenth, the user time. With
        // 100 ticks a second, 250 ticks become 25,000,000 units of 100 ns. An unreadable file
        // gives 0.
        std::size_t at = stat.rfind(')');
        for (int i = 0; i < index && at != stat.npos; ++i) at = stat.find(' ', at + 1);
        std::uint64_t ticks = 0;
        if (at != stat.npos) std::from_chars(stat.data() + at + 1, stat.data() + stat.size(), ticks);
        return ticks * kTicksPerSecond / static_cast<std::uint64_t>(sysconf(_SC_CLK_TCK));
    };
    const auto now = [](clockid_t clock) {
        timespec time{};
        clock_gettime(clock, &time);
        return time.tv_sec * kTicksPerSecond + time.tv_nsec / 100;
    };
    // The kernel counts a thread's start from boot, so the wall clock time of the boot, counted
    // from 1601, is added to it below.
    const std::uint64_t booted = now(CLOCK_REALTIME) - now(CLOCK_BOOTTIME) + kSecondsFrom1601To1970 * kTicksPerSecond;
    minidump::ThreadInfo info{};
    info.id = thread;
    info.userTime = field(12);
    info.kernelTime = field(13);
    info.created = booted + field(20);
    return info;
}

void addSystem(MinidumpFile& file) {
    utsname names{};
    uname(&names);
    cpu_set_t processors;
    CPU_ZERO(&processors);
    sched_getaffinity(0, sizeof processors, &processors);
    minidump::SystemInfo system{};
    // The field is one byte, so 300 processors are given as 255.
    system.processorCount = static_cast<std::uint8_t>(std::min(CPU_COUNT(&processors), 255));
    system.versionText = file.addText(names.release);
    file.addStream(minidump::kSystemInfo, system);
    minidump::MiscInfo misc{};
    misc.process = getpid();
    file.addStream(minidump::kMiscInfo, misc);
}

void addModules(MinidumpFile& file, const ProcessMap& map, std::pmr::memory_resource& memory) {
    std::pmr::vector<minidump::Module> modules(&memory);
    for (const Module& module : map.modules()) {
        minidump::Module record{};
        record.begin = module.begin;
        record.size = static_cast<std::uint32_t>(module.end - module.begin);
        record.name = file.addText(module.path);
        record.buildId = addBuildId(file, module);
        // Collected first, since names and build ids are written in between and the records have
        // to lie side by side.
        modules.push_back(record);
    }
    file.addList(minidump::kModuleList, static_cast<std::uint32_t>(modules.size()), modules);
}

// Returns where the crashed thread's registers are.
minidump::Location addThreads(MinidumpFile& file, const Crash& crash, const FrozenThreads& others,
                              const ProcessMap& map, std::pmr::memory_resource& memory) {
    std::pmr::vector<minidump::Thread> threads(&memory);
    std::pmr::vector<minidump::ThreadInfo> infos(&memory);
    std::pmr::vector<minidump::Memory> stacks(&memory);
    std::size_t room = kAllStacks;
    const auto addThread = [&](pid_t thread, const ucontext_t& context, std::size_t largestStack) {
        const minidump::Registers registers = registersOf(context);
        const Mapping mapping = map.mappingFrom(registers.rsp);
        // If the stack pointer lies below the mapping, as it can after a stack overflow, the copy
        // starts at the mapping's first byte. If the mapping ends below the pointer, the inner min
        // of the next line makes the size 0 instead of a wrapped number.
        const std::uintptr_t top = std::max<std::uintptr_t>(mapping.begin, registers.rsp);
        const std::size_t size = std::min({mapping.end - std::min(top, mapping.end), largestStack, room});
        minidump::Thread record{};
        record.id = thread;
        record.stack = file.addMemory(top, size);
        record.registers = file.add(&registers, sizeof registers);
        room -= size;
        threads.push_back(record);
        stacks.push_back(record.stack);
        infos.push_back(threadInfo(thread, memory));
    };
    // Comes first, so that it gets its full share of `room` and its registers are those of
    // front(), returned at the end.
    addThread(crash.thread, *crash.registers, kCrashedStack);
    others.forEach([&](pid_t thread, const ucontext_t& context) { addThread(thread, context, kOtherStack); });

    const auto count = static_cast<std::uint32_t>(threads.size());
    file.addList(minidump::kThreadList, count, threads);
    file.addList(minidump::kMemoryList, count, stacks);
    minidump::ThreadInfoListHead head{};
    head.count = count;
    file.addList(minidump::kThreadInfoList, head, infos);
    return threads.front().registers;
}

void addException(MinidumpFile& file, const Crash& crash, minidump::Location registers) {
    minidump::Exception exception{};
    exception.thread = crash.thread;
    // Debuggers expect the signal in a Linux dump; the code of the cause stands in the text.
    exception.code = crash.signal.si_signo;
    exception.flags = crash.signal.si_code;
    exception.address = crash.address();
    exception.registers = registers;
    if (crash.signal.si_signo == SIGSEGV) {
        // How the memory was used (0 read, 1 written, 8 run), and which.
        const greg_t fault = crash.registers->uc_mcontext.gregs[REG_ERR];
        exception.parameterCount = 2;
        // Running is tested first. A write from user code to an unmapped page has the error 6,
        // which gives 1; a jump to such a page has 20, which gives 8.
        exception.parameters[0] = fault & 16 ? 8 : fault & 2 ? 1 : 0;
        exception.parameters[1] = reinterpret_cast<std::uintptr_t>(crash.signal.si_addr);
    }
    file.addStream(minidump::kException, exception);
}

}  // namespace

std::pmr::string makeMinidump(const Crash& crash, const FrozenThreads& others, const ProcessMap& map,
                              std::pmr::memory_resource& memory) {
    // Two streams come from addSystem, three from addThreads, and one each from addException and
    // addModules.
    MinidumpFile file(7, memory);
    addSystem(file);
    // As an argument, addThreads runs before addException, which needs the place of the crashed
    // thread's registers.
    addException(file, crash, addThreads(file, crash, others, map, memory));
    addModules(file, map, memory);
    return file.take();
}

}  // namespace quillo::platform
