#pragma once

#include <memory>

#include <QByteArray>

namespace quillo {

/// The inflated bytes of one entry of an archive, in pieces. Keeps the file open by itself, so that it goes on when the
/// reader is gone or another file has taken the archive's name. Streams of one archive may run on several threads.
class ZipEntryStream {
public:
    struct Source {
        int file;  // an open file descriptor; the stream keeps one of its own
        quint64 offset;
        quint64 storedSize;
        quint64 size;
        quint32 crc32;
        bool isDeflated;
    };
    explicit ZipEntryStream(const Source& source);
    ~ZipEntryStream();
    ZipEntryStream(ZipEntryStream&&) noexcept;

    /// The next bytes, fewer than asked for only at the end. Throws ZipError when the entry is damaged; a wrong checksum
    /// shows with its last bytes.
    QByteArray read(qint64 size);

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace quillo
