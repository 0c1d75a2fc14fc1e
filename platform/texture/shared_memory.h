#pragma once

#include <cstddef>
#include <string>

#include "platform/texture/file_descriptor.h"

namespace quillo::platform {

/// Memory that one process writes and others read. It never shrinks, so what is mapped stays readable, also after its
/// creator's end. Every call may throw std::system_error.
class SharedMemory {
public:
    /// New memory, all zero, under a name of its own.
    static SharedMemory create(std::size_t size);
    static SharedMemory openForReading(const std::string& name);
    /// Whether the creator still has the memory of this name.
    static bool isInUse(const std::string& name);
    static void remove(const std::string& name);

    SharedMemory(SharedMemory&& other) noexcept;
    SharedMemory& operator=(SharedMemory&&) = delete;
    ~SharedMemory();

    const std::string& name() const { return name_; }
    /// Changes with `grow` and `followGrowth`.
    std::byte* data() const { return data_; }
    std::size_t size() const { return size_; }

    /// For the creator. The room is really there afterwards: writing to it cannot fail.
    void grow(std::size_t size);
    /// For readers.
    void followGrowth();
    /// For readers: whether the creator still has it.
    bool isInUse() const;

private:
    SharedMemory(std::string name, FileDescriptor file, bool isOwner);
    void map(std::size_t size);

    std::string name_;
    FileDescriptor file_;
    bool isOwner_;
    std::byte* data_ = nullptr;
    std::size_t size_ = 0;
};

}  // namespace quillo::platform
