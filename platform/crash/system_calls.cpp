/*
 * Reads and writes files, this process' memory and its list of threads by plain system calls. Each
 * function opens what it needs through OpenFile, which closes it again on every way out. A failed
 * call shows as an empty or shortened result, as false or as 0.
 */
#include "platform/crash/system_calls.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <ctime>

#include <dirent.h>
#include <fcntl.h>
#include <unistd.h>

namespace quillo::platform {
namespace {

class OpenFile {
public:
    // The mode 0600 matters only when O_CREAT makes a new file. O_CLOEXEC keeps the descriptor
    // from programs started later.
    explicit OpenFile(const char* path, int flags = O_RDONLY) : descriptor_(open(path, flags | O_CLOEXEC, 0600)) {}
    ~OpenFile() {
        if (*this) close(descriptor_);
    }
    OpenFile(const OpenFile&) = delete;
    OpenFile& operator=(const OpenFile&) = delete;

    explicit operator bool() const { return descriptor_ >= 0; }
    int descriptor() const { return descriptor_; }

private:
    int descriptor_;
};

}  // namespace

std::pmr::string readProcessFile(const char* path, std::pmr::memory_resource& memory) {
    std::pmr::string text(&memory);
    const OpenFile file(path);
    if (!file) return text;
    std::size_t length = 0;
    // The count starts at 1 to enter the loop. A failed read gives -1, which must not shorten the
    // length, hence the maximum.
    for (ssize_t count = 1; count > 0; length += std::max<ssize_t>(count, 0)) {
        // Grows to 4096, 12288, 28672 and so on. There must be room left: a read into no space
        // returns 0 and would pass for the end of the file.
        if (length == text.size()) text.resize(2 * length + 4096);
        count = read(file.descriptor(), text.data() + length, text.size() - length);
    }
    text.resize(length);
    return text;
}

bool writePrivateFile(const char* path, std::string_view bytes) {
    const OpenFile file(path, O_WRONLY | O_CREAT | O_TRUNC);
    if (!file) return false;
    while (!bytes.empty()) {
        const ssize_t count = write(file.descriptor(), bytes.data(), bytes.size());
        // A write may take only part of the bytes, and the loop sends the rest. After a failure
        // the file stays behind incomplete.
        if (count <= 0) return false;
        bytes.remove_prefix(count);
    }
    return true;
}

std::size_t readMemory(std::uintptr_t address, std::span<char> bytes) {
    // Through this file an unmapped address makes the read fail, where following a pointer would
    // raise a signal.
    const OpenFile memory("/proc/self/mem");
    const ssize_t count =
        memory ? pread(memory.descriptor(), bytes.data(), bytes.size(), static_cast<off_t>(address)) : 0;
    return count > 0 ? count : 0;
}

std::pmr::vector<pid_t> listThreads(std::pmr::memory_resource& memory) {
    std::pmr::vector<pid_t> threads(&memory);
    const OpenFile folder("/proc/self/task", O_RDONLY | O_DIRECTORY);
    if (!folder) return threads;
    alignas(dirent64) char entries[4096];
    for (ssize_t count; (count = getdents64(folder.descriptor(), entries, sizeof entries)) > 0;) {
        for (ssize_t at = 0; at < count;) {
            const auto* entry = reinterpret_cast<const dirent64*>(entries + at);
            const char* name = entry->d_name;
            // "." and ".." are entries too; they give no number and are skipped.
            if (pid_t thread = 0; std::from_chars(name, name + std::strlen(name), thread).ec == std::errc())
                threads.push_back(thread);
            // Entries differ in length, so each one tells where the next begins.
            at += entry->d_reclen;
        }
    }
    return threads;
}

void sleepMilliseconds(int duration) {
    // The nanoseconds must stay below 1,000,000,000: 999 ms still fits, 1000 ms would be refused
    // without a sleep.
    const timespec time{0, duration * 1'000'000L};
    nanosleep(&time, nullptr);
}

}  // namespace quillo::platform
