#pragma once

#include <functional>
#include <variant>

#include <QByteArray>
#include <QString>

#include "app/base/deflate.h"
#include "app/base/ordered_map.h"

class QIODevice;

namespace quillo {

/// A ZIP archive to be written. Entries keep their order; one added under a name that is there already
/// takes the place of the old one. Names use "/"; a backslash becomes one.
class ZipArchive {
public:
    /// Compressed when the archive is written.
    void add(const QString& name, QByteArray bytes);
    void addStored(const QString& name, QByteArray bytes) { set(name, Stored{std::move(bytes)}); }
    void addDeflated(const QString& name, DeflatedBytes bytes) { set(name, std::move(bytes)); }
    /// Made on a worker thread shortly before its turn, so that large entries don't lie in memory all at once.
    void addLater(const QString& name, std::function<DeflatedBytes()> make) { set(name, std::move(make)); }

    bool contains(const QString& name) const { return entries_.contains(name); }

    /// Writes the archive to the device from where it stands. Equal entries give equal bytes, whenever and
    /// wherever they are written. Throws ZipError when the device takes no more.
    void write(QIODevice& device) const;
    QByteArray toBytes() const;

private:
    struct Stored {
        QByteArray bytes;
    };
    using Content = std::variant<Stored, DeflatedBytes, std::function<DeflatedBytes()>>;
    void set(QString name, Content content) { entries_.set(name.replace(QLatin1Char('\\'), QLatin1Char('/')), std::move(content)); }

    OrderedMap<QString, Content> entries_;
};

}  // namespace quillo
