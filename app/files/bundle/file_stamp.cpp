/*
 * Takes a file's size and time of change from disk, and carries the pair to JSON and back so that
 * it can be kept and compared later.
 */
#include "app/files/bundle/file_stamp.h"

#include <QDateTime>
#include <QFileInfo>

namespace quillo {

Json FileStamp::toJson() const {
    Json json = Json::object();
    json["size"] = size;
    json["modified"] = modified;
    return json;
}

FileStamp JsonReader<FileStamp>::read(const Json& json) {
    const JsonRecord record(json);
    return {.size = record.get<qint64>("size"), .modified = record.get<qint64>("modified")};
}

std::optional<FileStamp> readFileStamp(const QString& path) {
    const QFileInfo file(path);
    // A link to a file passes too, and gives the size and time of its target.
    if (!file.isFile()) return std::nullopt;
    return FileStamp{.size = file.size(), .modified = file.lastModified().toMSecsSinceEpoch()};
}

}  // namespace quillo
