// Records of the minidump format, as far as they are written here. Places are offsets in the file.
#pragma once

#include <cstddef>
#include <cstdint>

namespace quillo::platform::minidump {

#pragma pack(push, 4)

// The value goes into a DirectoryEntry, whose location then says where the stream of that type
// lies.
enum StreamType : std::uint32_t {
    kThreadList = 3,
    kModuleList = 4,
    kMemoryList = 5,
    kException = 6,
    kSystemInfo = 7,
    kMiscInfo = 15,
    kThreadInfoList = 17,
};

// Eight bytes with the size in front of the offset; two swapped values would still compile, as
// both are 32 bits wide.
struct Location {
    std::uint32_t size;
    std::uint32_t place;
};

struct Header {
    std::uint32_t signature = 0x504D444D;  // "MDMP"
    std::uint32_t version = 0xA793;
    std::uint32_t streamCount;
    std::uint32_t directory;
    std::uint32_t checksum = 0;
    std::uint32_t time;            // seconds since 1970
    std::uint64_t flags = 0x1000;  // with thread information
};
static_assert(sizeof(Header) == 32);

struct DirectoryEntry {
    std::uint32_t type;
    Location stream;
};
static_assert(sizeof(DirectoryEntry) == 12);

// The address is one in the dumped process, while the location says where a copy of those bytes
// lies in the file.
struct Memory {
    std::uint64_t address;
    Location bytes;
};

struct Thread {
    std::uint32_t id;
    std::uint32_t suspendCount = 0;
    std::uint32_t priorityClass = 0;
    std::uint32_t priority = 0;
    std::uint64_t environment = 0;
    Memory stack;
    Location registers;
};
static_assert(sizeof(Thread) == 48);

// A reader steps through the list by these sizes: 12 is this head's own three fields, 64 is
// sizeof(ThreadInfo) and has to change with it.
struct ThreadInfoListHead {
    std::uint32_t headSize = 12;
    std::uint32_t entrySize = 64;
    std::uint32_t count;
};

// Times in units of 100 ns; the creation since 1601.
struct ThreadInfo {
    std::uint32_t id;
    std::uint32_t flags = 0;
    std::uint32_t error = 0;
    std::uint32_t exitStatus = 259;  // still running
    std::uint64_t created;
    std::uint64_t exited = 0;
    std::uint64_t kernelTime;
    std::uint64_t userTime;
    std::uint64_t startAddress = 0;
    std::uint64_t affinity = 0;
};
static_assert(sizeof(ThreadInfo) == 64);

struct Module {
    std::uint64_t begin;
    std::uint32_t size;
    std::uint32_t checksum = 0;
    std::uint32_t time = 0;
    // Only an offset, with no size beside it: the format puts the length in front of the string
    // itself.
    std::uint32_t name;
    std::uint32_t version[13] = {};
    Location buildId;  // 'BpEL' and the linker's build id
    Location unused = {};
    std::uint64_t reserved[2] = {};
};
// 24 + 52 + 8 + 8 + 16 bytes. This relies on the packing: aligned to 8, `reserved` would move from
// 92 to 96 and the record would grow to 112.
static_assert(sizeof(Module) == 108);

struct Exception {
    std::uint32_t thread;
    std::uint32_t unused = 0;
    std::uint32_t code;
    std::uint32_t flags = 0;
    std::uint64_t next = 0;
    std::uint64_t address;
    std::uint32_t parameterCount;
    std::uint32_t unused2 = 0;
    // The array has its full length in the file whatever `parameterCount` says, so the location
    // behind it stays at offset 160.
    std::uint64_t parameters[15];
    Location registers;
};
static_assert(sizeof(Exception) == 168);

struct SystemInfo {
    std::uint16_t processor = 9;  // x86-64
    std::uint16_t processorLevel = 0;
    std::uint16_t processorRevision = 0;
    std::uint8_t processorCount;
    std::uint8_t productType = 0;
    std::uint32_t major = 0;
    std::uint32_t minor = 0;
    std::uint32_t build = 0;
    std::uint32_t platform = 0x8201;  // Linux
    std::uint32_t versionText;
    std::uint16_t suite = 0;
    std::uint16_t reserved = 0;
    std::uint64_t features[3] = {};
};
static_assert(sizeof(SystemInfo) == 56);

struct MiscInfo {
    // Repeats the size of the record, which the assertion below holds at 24.
    std::uint32_t size = 24;
    std::uint32_t flags = 1;  // only the process id is given
    std::uint32_t process;
    std::uint32_t times[3] = {};
};
static_assert(sizeof(MiscInfo) == 24);

struct Registers {
    std::uint64_t home[6] = {};
    // The low four bits name the four groups; 0x100000 stands for the processor. The debug
    // registers have no bit here, so their zeros do not count as values.
    std::uint32_t flags = 0x10000F;  // x86-64: control, integer, segment and floating point registers
    std::uint32_t mxcsr = 0;
    std::uint16_t cs, ds = 0, es = 0, fs, gs, ss;
    std::uint32_t eflags;
    std::uint64_t debug[6] = {};
    // The order is the format's, with rcx and rdx before rbx, so registers have to be copied by
    // name and not as a block.
    std::uint64_t rax, rcx, rdx, rbx, rsp, rbp, rsi, rdi, r8, r9, r10, r11, r12, r13, r14, r15, rip;
    // It starts at offset 256, but the packing aligns the record to 4 bytes only. FXSAVE needs 16,
    // so a saved state has to be copied in.
    std::byte floatState[512] = {};  // as the FXSAVE instruction stores it
    std::uint64_t vectors[58] = {};
};
static_assert(sizeof(Registers) == 1232);

#pragma pack(pop)

}  // namespace quillo::platform::minidump
