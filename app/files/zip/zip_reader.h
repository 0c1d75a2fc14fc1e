#pragma once

#include <limits>
#include <memory>

#include <QByteArray>
#include <QIODevice>
#include <QString>

#include "app/base/deflate.h"
#include "app/base/ordered_map.h"
#include "app/files/zip/zip_entry_stream.h"

namespace quillo {

/// An archive opened for reading. Whatever the bytes are, it reads them or throws ZipError; nothing that the
/// archive says of itself is believed unchecked.
class ZipReader {
public:
    struct Entry {
        quint16 method = 0;
        quint32 crc32 = 0;
        quint64 storedSize = 0;
        quint64 size = 0;
        quint64 offset = 0;  // of the local header
    };

    /// Throws FileError when the file can't be opened.
    static ZipReader openFile(const QString& path);
    static ZipReader openBytes(QByteArray bytes);
    /// Also takes an archive whose directory is missing or damaged: it then has the entries that can still be found.
    static ZipReader openDamagedFile(const QString& path);

    /// By name, in the archive's order.
    const OrderedMap<QString, Entry>& entries() const { return entries_; }

    /// The inflated bytes of an entry, which match its size and checksum. Refuses one with more than `most` bytes, and
    /// an archive that unfolds to more than anybody would write.
    QByteArray read(const Entry& entry, quint64 most = std::numeric_limits<quint64>::max());
    /// The same for text, which takes many times its size when it is parsed: refuses more than anybody would write.
    QByteArray readText(const Entry& entry);
    /// The data of a deflated entry as it lies in the archive, unchecked.
    DeflatedBytes readDeflated(const Entry& entry);
    /// The inflated bytes one after another, for entries that are too large to lie in memory. Only for archives opened
    /// by openFile().
    ZipEntryStream stream(const Entry& entry);

private:
    explicit ZipReader(std::unique_ptr<QIODevice> device);
    void readDirectory();
    void findEntries();
    void readEntries(quint64 start, quint64 size, quint64 count);
    QByteArray readAt(quint64 offset, quint64 size);
    QByteArray storedData(const Entry& entry);
    quint64 dataOffset(const Entry& entry);

    std::unique_ptr<QIODevice> device_;
    quint64 size_ = 0;
    quint64 unfolded_ = 0;  // what read() gave
    OrderedMap<QString, Entry> entries_;
};

}  // namespace quillo
