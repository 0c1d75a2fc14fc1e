/*
 * Hands out one ZIP entry in pieces, so that memory holds the piece asked for and an input buffer,
 * not the whole entry. read() fills a piece straight from the file when the entry is stored and
 * through zlib when it is deflated. Both ways draw on readStored(), whose count of consumed bytes
 * keeps them within the entry's data. The count and checksum of what was given run on from call to
 * call and are settled at the last byte.
 */
#include "app/files/zip/zip_entry_stream.h"

#include <algorithm>
#include <new>

#include <fcntl.h>
#include <unistd.h>
#include <zlib.h>

#include "app/base/deflate.h"

namespace quillo {

namespace {
constexpr quint64 kInputSize = 256 * 1024;
constexpr qint64 kLargestPiece = 1 << 30;  // zlib counts with 32 bits
}  // namespace

struct ZipEntryStream::State {
    explicit State(const Source& given) : source(given), file(::fcntl(given.file, F_DUPFD_CLOEXEC, 0)) {
        if (file < 0) throw ZipError("the ZIP archive could not be opened again");
        // Negative window bits mean raw deflate data without a zlib header, as ZIP holds it. The
        // destructor doesn't run when a constructor throws, so the descriptor is closed by hand
        // below.
        if (inflateInit2(&inflater, -MAX_WBITS) != Z_OK) {
            ::close(file);
            throw std::bad_alloc();
        }
    }
    ~State() {
        inflateEnd(&inflater);
        ::close(file);
    }
    // zlib's inner state points back to its z_stream, so a State must stay where it is; moving a
    // stream moves the pointer to it.
    State(const State&) = delete;
    State& operator=(const State&) = delete;

    /// The next bytes as they lie in the archive.
    qint64 readStored(char* target, quint64 size) {
        size = std::min(size, source.storedSize - consumed);
        // A duplicated descriptor shares its file position with the first; pread() neither uses
        // nor moves it.
        const ssize_t got = size == 0 ? 0 : ::pread(file, target, size, off_t(source.offset + consumed));
        if (got < 0 || (got == 0 && size > 0)) throw ZipError("the ZIP archive could not be read to its end");
        consumed += quint64(got);
        return got;
    }

    qint64 inflateInto(char* target, qint64 size) {
        inflater.next_out = reinterpret_cast<Bytef*>(target);
        inflater.avail_out = uInt(size);
        while (inflater.avail_out > 0) {
            if (inflater.avail_in == 0) {
                if (input.isEmpty()) input.resize(qsizetype(kInputSize));
                // At the end of the data this gives 0 bytes; inflate() can then get no further and
                // the entry "ends early".
                inflater.avail_in = uInt(readStored(input.data(), kInputSize));
                inflater.next_in = reinterpret_cast<Bytef*>(input.data());
            }
            const int status = inflate(&inflater, Z_NO_FLUSH);
            if (status == Z_STREAM_END) break;
            if (status != Z_OK) throw ZipError(std::string("a ZIP entry is damaged: ") + (inflater.msg ? inflater.msg : "it ends early"));
        }
        return size - qint64(inflater.avail_out);
    }

    const Source source;
    const int file;
    z_stream inflater{};
    QByteArray input;
    quint64 consumed = 0;
    quint64 produced = 0;
    quint32 crc32 = 0;
};

ZipEntryStream::ZipEntryStream(const Source& source) : state_(std::make_unique<State>(source)) {}
ZipEntryStream::~ZipEntryStream() = default;
ZipEntryStream::ZipEntryStream(ZipEntryStream&&) noexcept = default;

QByteArray ZipEntryStream::read(qint64 size) {
    State& entry = *state_;
    const quint64 rest = entry.source.size - entry.produced;
    // A negative size counts as 0, and one above 1 GiB is cut to that.
    QByteArray piece(qsizetype(std::min({quint64(std::max<qint64>(size, 0)), rest, quint64(kLargestPiece)})), Qt::Uninitialized);
    qint64 filled = 0;
    while (filled < piece.size()) {
        char* const target = piece.data() + filled;
        const qint64 room = piece.size() - filled;
        const qint64 got = entry.source.isDeflated ? entry.inflateInto(target, room) : entry.readStored(target, quint64(room));
        // The deflate stream ended before the promised size.
        if (got == 0) throw ZipError("a ZIP entry is damaged: wrong size");
        filled += got;
    }
    entry.produced += quint64(filled);
    entry.crc32 = quint32(::crc32_z(entry.crc32, reinterpret_cast<const Bytef*>(piece.constData()), std::size_t(piece.size())));
    if (entry.produced == entry.source.size && entry.crc32 != entry.source.crc32) throw ZipError("a ZIP entry is damaged: wrong checksum");
    return piece;
}

}  // namespace quillo
