#pragma once

#include <bit>
#include <concepts>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <span>
#include <vector>

namespace Vantor::Psd {

// A file on disk, read at any place, by any thread.
class FileBytes {
public:
    // Throws when `path` is no readable file.
    explicit FileBytes(const std::filesystem::path& path);

    std::uint64_t size() const { return size_; }
    // Throws when the file has become shorter than it was.
    void read(std::uint64_t offset, std::span<std::uint8_t> bytes) const;

private:
    mutable std::mutex mutex_;  // guards the stream
    mutable std::ifstream stream_;
    std::uint64_t size_ = 0;
};

// A stretch of a file, read from front to back through a small buffer. Reading past its end throws, so
// nothing that a file says about its sizes leads outside.
class ByteReader {
public:
    explicit ByteReader(const FileBytes& file) : ByteReader(file, 0, file.size()) {}
    ByteReader(const FileBytes& file, std::uint64_t begin, std::uint64_t size);

    std::uint64_t position() const { return next_; }
    std::uint64_t left() const { return end_ - next_; }

    // The next bytes. They stay until the next call.
    std::span<const std::uint8_t> take(std::uint64_t size);
    void skip(std::uint64_t size);
    // The next bytes as a stretch of their own; this one goes on behind them.
    ByteReader section(std::uint64_t size);

    // Numbers are stored with their highest byte first.
    template <std::integral Number>
    Number number() {
        std::uint64_t value = 0;
        for (const std::uint8_t byte : take(sizeof(Number))) value = value << 8 | byte;
        return static_cast<Number>(value);
    }
    double real() { return std::bit_cast<double>(number<std::uint64_t>()); }

private:
    const FileBytes* file_;
    std::uint64_t next_;
    std::uint64_t end_;
    std::vector<std::uint8_t> buffer_;
    std::uint64_t bufferBegin_ = 0;
};

}  // namespace Vantor::Psd
