#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include <QByteArray>
#include <QDateTime>
#include <QString>

#include "app/tracker/model/tracker_frame.h"

namespace quillo {

class FrameIndex;

/// One take of the face tracker. Its frames stay in the form of a frame file, which copies share: a minute takes 27 MB.
class Recording {
public:
    /// Without an id it gets one of its own. Reads only the header of the frame file, and throws FrameFileError when
    /// that is damaged.
    Recording(QString id, QString name, QDateTime createdAt, QByteArray frameFile);
    Recording(QString id, QString name, QDateTime createdAt, std::span<const TrackerFrame> frames);
    /// The same take under an id of its own.
    Recording copy() const { return Recording({}, name_, createdAt_, frameFile_); }
    /// A take made now.
    Recording(QString name, QByteArray frameFile)
        : Recording({}, std::move(name), QDateTime::currentDateTime(), std::move(frameFile)) {}

    const QString& id() const { return id_; }
    const QString& name() const { return name_; }
    void rename(QString name) { name_ = std::move(name); }
    const QDateTime& createdAt() const { return createdAt_; }
    qint64 frameCount() const { return frameCount_; }
    qint64 duration() const { return duration_; }  // milliseconds

    const QByteArray& frameFile() const { return frameFile_; }
    /// Made when first asked for, on the thread that owns the take, and kept. Throws FrameFileError when the frame
    /// file is damaged.
    std::shared_ptr<const FrameIndex> index() const;
    /// All of them, decoded: 35 KB each.
    std::vector<TrackerFrame> frames() const;

    /// {"id", "name", "frames", "createdAt"}
    Json toJson() const;

    friend bool operator==(const Recording& a, const Recording& b);

private:
    QString id_;
    QString name_;
    QDateTime createdAt_;
    QByteArray frameFile_;
    qint64 frameCount_ = 0;
    qint64 duration_ = 0;
    mutable std::shared_ptr<const FrameIndex> index_;
};

template <>
struct JsonReader<Recording> {
    static Recording read(const Json& json);
};

/// Dates in tracker files: ISO 8601. Throws JsonError for another text.
template <>
struct JsonReader<QDateTime> {
    static QDateTime read(const Json& json);
};
QString dateTimeText(const QDateTime& time);

/// The take in a clip file (.vclip), new and made now; none when the file is another kind. Throws FileError,
/// FrameFileError or JsonError.
std::optional<Recording> readClipFile(const QString& path);

}  // namespace quillo
