/*
 * Reads a file in stretches. FileBytes owns the one stream and does a locked seek and read for
 * each request; a ByteReader holds a position, an end and its own buffer, and asks FileBytes only
 * when the buffer lacks the wanted bytes. Readers on one file therefore do not disturb each other,
 * but the FileBytes must outlive them.
 */
#include "native/imaging/psd/file_bytes.h"

#include <algorithm>
#include <stdexcept>

namespace Vantor::Psd {

namespace {

constexpr std::uint64_t kBufferSize = 64 * 1024;

}  // namespace

FileBytes::FileBytes(const std::filesystem::path& path) {
    // A pipe or device would keep the reader waiting.
    if (!std::filesystem::is_regular_file(path)) throw std::runtime_error("This is not a file");
    // Turns off the stream's own buffer, as ByteReader has one. This has to happen before opening
    // to take effect everywhere.
    stream_.rdbuf()->pubsetbuf(nullptr, 0);
    stream_.open(path, std::ios::binary);
    if (!stream_) throw std::runtime_error("The file cannot be opened for reading");
    size_ = std::filesystem::file_size(path);
}

void FileBytes::read(std::uint64_t offset, std::span<std::uint8_t> bytes) const {
    const auto wanted = static_cast<std::streamsize>(bytes.size());
    const std::scoped_lock lock(mutex_);
    // An earlier read past the end leaves error flags that would make the seek fail.
    stream_.clear();
    stream_.seekg(static_cast<std::streamoff>(offset));
    if (!stream_.read(reinterpret_cast<char*>(bytes.data()), wanted)) {
        throw std::runtime_error("The file cannot be read to its end");
    }
}

ByteReader::ByteReader(const FileBytes& file, std::uint64_t begin, std::uint64_t size)
    : file_(&file), next_(begin), end_(begin + size) {}

std::span<const std::uint8_t> ByteReader::take(std::uint64_t size) {
    // Comparing with what is left, not adding to next_, keeps a huge size from overflowing.
    if (size > left()) throw std::runtime_error("The file is damaged or incomplete");
    const std::uint64_t bufferEnd = bufferBegin_ + buffer_.size();
    if (next_ < bufferBegin_ || next_ + size > bufferEnd) {
        // Reads ahead, but not past this stretch; a larger request grows the buffer to its size.
        buffer_.resize(std::min(left(), std::max(size, kBufferSize)));
        file_->read(next_, buffer_);
        bufferBegin_ = next_;
    }
    const std::span<const std::uint8_t> bytes(buffer_.data() + (next_ - bufferBegin_), size);
    next_ += size;
    return bytes;
}

void ByteReader::skip(std::uint64_t size) {
    if (size > left()) throw std::runtime_error("The file is damaged or incomplete");
    next_ += size;
}

ByteReader ByteReader::section(std::uint64_t size) {
    const std::uint64_t begin = next_;
    skip(size);
    return ByteReader(*file_, begin, size);
}

}  // namespace Vantor::Psd
