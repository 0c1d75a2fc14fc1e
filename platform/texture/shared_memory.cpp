/*
 * Wraps POSIX shared memory in an object that holds the descriptor, the mapping and the name. The
 * creator takes an exclusive flock right after making the memory and keeps it while its descriptor
 * is open; others test that lock to learn whether the creator is still there. The creator grows
 * the file, and a reader catches up by comparing the file's size with what it has mapped.
 */
#include "platform/texture/shared_memory.h"

#include <cerrno>
#include <system_error>
#include <utility>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>

namespace quillo::platform {

namespace {

[[noreturn]] void fail(int error) { throw std::system_error(error, std::generic_category(), "shared memory"); }

// The creator holds the lock alone, and the system takes it back when the process ends. Readers that try share it, so
// that they never take each other for the creator.
bool isLockedByCreator(const FileDescriptor& file) {
    if (flock(file.number(), LOCK_SH | LOCK_NB) == 0) return false;
    if (errno != EWOULDBLOCK) fail(errno);
    return true;
}

}  // namespace

SharedMemory::SharedMemory(std::string name, FileDescriptor file, bool isOwner)
    : name_(std::move(name)), file_(std::move(file)), isOwner_(isOwner) {}

// Clearing the owner flag and the pointer leaves the moved-from object nothing to unlink or unmap.
SharedMemory::SharedMemory(SharedMemory&& other) noexcept
    : name_(std::move(other.name_)),
      file_(std::move(other.file_)),
      isOwner_(std::exchange(other.isOwner_, false)),
      data_(std::exchange(other.data_, nullptr)),
      size_(std::exchange(other.size_, 0)) {}

SharedMemory::~SharedMemory() {
    // Takes away only the name: readers that have the memory open or mapped keep it.
    if (isOwner_) shm_unlink(name_.c_str());
    if (data_) munmap(data_, size_);
}

SharedMemory SharedMemory::create(std::size_t size) {
    for (int number = 0;; ++number) {
        const std::string name = "/vantor-" + std::to_string(getpid()) + "-" + std::to_string(number);
        FileDescriptor file(shm_open(name.c_str(), O_RDWR | O_CREAT | O_EXCL, 0600));
        // An earlier process with the same id may have left this name behind, so the next number
        // is tried.
        if (!file.isOpen() && errno == EEXIST) continue;
        if (!file.isOpen()) fail(errno);
        // Owned from here on, so that a failure below also removes the name.
        SharedMemory memory(name, std::move(file), true);
        if (flock(memory.file_.number(), LOCK_EX | LOCK_NB) != 0) fail(errno);
        memory.grow(size);
        return memory;
    }
}

SharedMemory SharedMemory::openForReading(const std::string& name) {
    FileDescriptor file(shm_open(name.c_str(), O_RDONLY, 0));
    if (!file.isOpen()) fail(errno);
    SharedMemory memory(name, std::move(file), false);
    // The size is still 0, so this makes the first mapping.
    memory.followGrowth();
    return memory;
}

bool SharedMemory::isInUse(const std::string& name) {
    const FileDescriptor file(shm_open(name.c_str(), O_RDONLY, 0));
    if (!file.isOpen() && errno != ENOENT) fail(errno);
    return file.isOpen() && isLockedByCreator(file);
}

void SharedMemory::remove(const std::string& name) { shm_unlink(name.c_str()); }

void SharedMemory::grow(std::size_t size) {
    int error = 0;
    // posix_fallocate returns its error instead of setting errno.
    do error = posix_fallocate(file_.number(), 0, static_cast<off_t>(size));
    while (error == EINTR);
    if (error != 0) fail(error);
    map(size);
}

void SharedMemory::followGrowth() {
    struct stat status {};
    if (fstat(file_.number(), &status) != 0) fail(errno);
    if (static_cast<std::size_t>(status.st_size) > size_) map(static_cast<std::size_t>(status.st_size));
}

bool SharedMemory::isInUse() const { return isLockedByCreator(file_); }

void SharedMemory::map(std::size_t size) {
    void* mapped = mmap(nullptr, size, isOwner_ ? PROT_READ | PROT_WRITE : PROT_READ, MAP_SHARED, file_.number(), 0);
    if (mapped == MAP_FAILED) fail(errno);
    // The old mapping goes only after the new one stands, so a failure leaves data_ and size_
    // usable.
    if (data_) munmap(data_, size_);
    data_ = static_cast<std::byte*>(mapped);
    size_ = size;
}

}  // namespace quillo::platform
