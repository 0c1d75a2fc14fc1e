#include "app/files/tracker/recording.h"

#include "app/base/files.h"
#include "app/base/ids.h"
#include "app/files/tracker/frame_file.h"

namespace quillo {

namespace {

std::vector<TrackerFrame> framesFromJson(const Json& list) {
    std::vector<TrackerFrame> frames;
    frames.reserve(list.size());
    for (const Json& frame : list) frames.push_back(trackerFrameFromCompactJson(frame));
    return frames;
}

}  // namespace

Recording::Recording(QString id, QString name, QDateTime createdAt, std::vector<TrackerFrame> frames)
    : id_(id.isEmpty() ? QString::number(createdAt.toMSecsSinceEpoch()) : std::move(id)),
      name_(std::move(name)), createdAt_(std::move(createdAt)), frames_(std::move(frames)) {}

Recording::Recording(QString id, QString name, QDateTime createdAt, QByteArray frameFile)
    : id_(std::move(id)), name_(std::move(name)), createdAt_(std::move(createdAt)), frameFile_(std::move(frameFile)) {
    const FrameFileReader header(frameFile_);
    storedFrameCount_ = header.frameCount();
    storedDuration_ = header.duration();
}

qint64 Recording::frameCount() const { return frames_ ? qint64(frames_->size()) : storedFrameCount_; }

qint64 Recording::duration() const {
    if (!frames_) return storedDuration_;
    return frames_->empty() ? 0 : frames_->back().time - frames_->front().time;
}

const std::vector<TrackerFrame>& Recording::frames() {
    if (!frames_) frames_ = decodeAllFrames(frameFile_);
    return *frames_;
}

void Recording::releaseFrames() {
    if (!frameFile_.isEmpty()) frames_.reset();
}

Recording Recording::stored() const {
    return Recording(id_, name_, createdAt_, frameFile_.isEmpty() ? writeVFramesFile(*frames_) : frameFile_);
}

Json Recording::toJson() {
    Json list = Json::array();
    for (const TrackerFrame& frame : frames()) list.push_back(trackerFrameToCompactJson(frame));
    Json json = Json::object();
    json["id"] = id_;
    json["name"] = name_;
    json["frames"] = std::move(list);
    json["createdAt"] = dateTimeText(createdAt_);
    return json;
}

Recording JsonReader<Recording>::read(const Json& json) {
    const JsonRecord record(json);
    return Recording(record.get<QString>("id", {}), record.get<QString>("name"),
                     record.get<QDateTime>("createdAt", QDateTime::currentDateTime()),
                     framesFromJson(record.get<Json>("frames")));
}

QDateTime JsonReader<QDateTime>::read(const Json& json) {
    const QDateTime time = QDateTime::fromString(readJson<QString>(json), Qt::ISODateWithMs);
    if (!time.isValid()) throwJsonType("a date and time", json);
    return time;
}

QString dateTimeText(const QDateTime& time) { return time.toString(Qt::ISODateWithMs); }

std::optional<Recording> readClipFile(const QString& path) {
    const QByteArray file = readFile(path);
    if (!file.startsWith("VCLP")) return std::nullopt;
    const qsizetype nameSize = file.size() > 4 ? quint8(file[4]) : 0;
    const qsizetype jsonStart = 9 + nameSize;  // four bytes lie between the name and the frames
    if (file.size() < jsonStart) throw FrameFileError("the clip file ends early");
    const QByteArrayView name = QByteArrayView(file).sliced(5, nameSize);
    if (!name.isValidUtf8()) throw FrameFileError("the name in the clip file is damaged");
    const Json frames = parseJson(QByteArrayView(file).sliced(jsonStart));
    if (!frames.is_array()) throwJsonType("a list", frames);
    // Several small clips can be read within the millisecond that tells takes apart otherwise.
    return Recording(makeTimestampedId(""), QString::fromUtf8(name), QDateTime::currentDateTime(), framesFromJson(frames));
}

}  // namespace quillo
