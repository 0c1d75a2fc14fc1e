#pragma once

#include <optional>

#include "app/base/json_record.h"

namespace quillo {

/// What tells one state of a file on disk from another.
struct FileStamp {
    qint64 size = 0;      // bytes
    qint64 modified = 0;  // milliseconds since the epoch

    Json toJson() const;
    friend bool operator==(const FileStamp&, const FileStamp&) = default;
};

template <>
struct JsonReader<FileStamp> {
    static FileStamp read(const Json& json);
};

/// None for anything but a regular file.
std::optional<FileStamp> readFileStamp(const QString& path);

}  // namespace quillo
