/*
 * Closes a POSIX file descriptor when its holder ends; a negative number stands for none.
 */
#pragma once

#include <utility>

#include <unistd.h>

namespace quillo::platform {

/// Owns an open file.
class FileDescriptor {
public:
    explicit FileDescriptor(int number) : number_(number) {}
    // Leaves -1 behind, so that only one of the two objects closes the number.
    FileDescriptor(FileDescriptor&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
    FileDescriptor& operator=(FileDescriptor&&) = delete;
    ~FileDescriptor() {
        if (number_ >= 0) close(number_);
    }

    bool isOpen() const { return number_ >= 0; }
    int number() const { return number_; }

private:
    int number_;
};

}  // namespace quillo::platform
