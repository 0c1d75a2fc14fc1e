#pragma once

#include <stdexcept>

#include <QByteArray>
#include <QByteArrayView>

namespace quillo {

/// An archive or compressed data that can't be read or written.
class ZipError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

/// Raw DEFLATE data, as ZIP entries hold it, and what it inflates to.
struct DeflatedBytes {
    QByteArray data{};
    quint32 crc32 = 0;  // of the inflated bytes
    quint64 size = 0;   // of the inflated bytes
};

quint32 crc32Of(QByteArrayView bytes);

/// Quick rather than small: people wait for it.
DeflatedBytes deflateBytes(QByteArrayView bytes);

/// The DEFLATE data of one piece of longer data: those of all pieces, put together, are one stream. `before` is what
/// stands before the piece, which may refer to it. Pieces can be made on several threads.
QByteArray deflatePiece(QByteArrayView before, QByteArrayView piece, bool isLast);

enum class DeflateForm { raw, zlib };

/// Exactly `size` bytes. Throws ZipError when the data is damaged or holds fewer, or when raw data holds more;
/// never allocates more than the data could hold.
QByteArray inflateBytes(QByteArrayView data, quint64 size, DeflateForm form = DeflateForm::raw);

}  // namespace quillo
