#pragma once

#include <optional>
#include <vector>

#include <QByteArray>
#include <QDateTime>
#include <QString>

#include "app/tracker/model/tracker_frame.h"

namespace quillo {

/// One take of the face tracker. A take from a file stays undecoded until its frames are asked for.
class Recording {
public:
    /// Without an id it gets one from the time at which it was made.
    Recording(QString id, QString name, QDateTime createdAt, std::vector<TrackerFrame> frames);
    /// Reads only the header of the frame file, and throws FrameFileError when that is damaged.
    Recording(QString id, QString name, QDateTime createdAt, QByteArray frameFile);

    const QString& id() const { return id_; }
    const QString& name() const { return name_; }
    const QDateTime& createdAt() const { return createdAt_; }
    qint64 frameCount() const;
    qint64 duration() const;  // milliseconds

    /// Decoded when first asked for, and kept. Throws FrameFileError when the frame file is damaged.
    const std::vector<TrackerFrame>& frames();
    /// Lets decoded frames go when they can be had again.
    void releaseFrames();

    /// The frame file; empty for a take that was never in one.
    const QByteArray& frameFile() const { return frameFile_; }
    /// The same take with its frames in a frame file only.
    Recording stored() const;

    /// {"id", "name", "frames", "createdAt"}
    Json toJson();

private:
    QString id_;
    QString name_;
    QDateTime createdAt_;
    std::optional<std::vector<TrackerFrame>> frames_;
    QByteArray frameFile_;
    qint64 storedFrameCount_ = 0;
    qint64 storedDuration_ = 0;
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
