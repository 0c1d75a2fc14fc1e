/*
 * Holds a take as frame file bytes and turns it into JSON and back, or reads it from a clip file.
 * Frames from JSON or a clip are encoded first, so every Recording is built from a frame file
 * whose header gives its frame count and duration. Frames are decoded only on request, through
 * index() or frames().
 */
#include "app/files/tracker/recording.h"

#include <atomic>

#include "app/base/files.h"
#include "app/files/tracker/clip_json.h"
#include "app/files/tracker/frame_index.h"

namespace quillo {

namespace {

std::vector<TrackerFrame> framesFromJson(const Json& list) {
    std::vector<TrackerFrame> frames;
    frames.reserve(list.size());
    for (const Json& frame : list) frames.push_back(trackerFrameFromCompactJson(frame));
    return frames;
}

/// The time in milliseconds, or the next number that is free: several clips can be read within one millisecond.
QString newRecordingId() {
    static std::atomic<qint64> latest{0};
    qint64 before = latest;
    qint64 id;
    // With the clock and `latest` both at 1000 the id is 1001. If another thread was faster, the
    // exchange loads its number into `before` and the loop tries again.
    do id = std::max(QDateTime::currentMSecsSinceEpoch(), before + 1);
    while (!latest.compare_exchange_weak(before, id));
    return QString::number(id);
}

}  // namespace

Recording::Recording(QString id, QString name, QDateTime createdAt, QByteArray frameFile)
    : id_(id.isEmpty() ? newRecordingId() : std::move(id)),
      name_(std::move(name)),
      createdAt_(std::move(createdAt)),
      frameFile_(std::move(frameFile)) {
    // A frame that is damaged inside is not noticed here; it shows in index() or frames().
    const FrameFileReader header(frameFile_);
    frameCount_ = header.frameCount();
    duration_ = header.duration();
}

Recording::Recording(QString id, QString name, QDateTime createdAt, std::span<const TrackerFrame> frames)
    : Recording(std::move(id), std::move(name), std::move(createdAt), writeVFramesFile(frames)) {}

std::shared_ptr<const FrameIndex> Recording::index() const {
    // No lock guards this, so two threads must not ask the same take at once. If the constructor
    // throws, index_ stays empty and the next call tries again.
    if (!index_) index_ = std::make_shared<const FrameIndex>(frameFile_);
    return index_;
}

std::vector<TrackerFrame> Recording::frames() const { return decodeAllFrames(frameFile_); }

bool operator==(const Recording& a, const Recording& b) {
    // Copies that share their bytes need no comparison of the whole file.
    const bool sharesFrames = a.frameFile_.constData() == b.frameFile_.constData();
    return a.id_ == b.id_ && a.name_ == b.name_ && a.createdAt_ == b.createdAt_ &&
           (sharesFrames || a.frameFile_ == b.frameFile_);
}

Json Recording::toJson() const {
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
    // An empty id makes the constructor choose a new one; a missing date becomes the present time.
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
    // Four bytes of mark, one for the name's length, the name, then four more: a name of 6 bytes
    // puts the frames at 15.
    const qsizetype jsonStart = 9 + nameSize;  // four bytes lie between the name and the frames
    if (file.size() < jsonStart) throw FrameFileError("the clip file ends early");
    const QByteArrayView name = QByteArrayView(file).sliced(5, nameSize);
    if (!name.isValidUtf8()) throw FrameFileError("the name in the clip file is damaged");
    FrameFileWriter frames;
    QByteArrayView text = QByteArrayView(file).sliced(jsonStart);
    // The first call hands over the whole text and leaves an empty view, which the second call
    // gives as the end.
    readClipJson(
        ClipForm::list, [&] { return std::exchange(text, {}); },
        [&](const TrackerFrame& frame) { frames.append(frame); });
    return Recording(QString::fromUtf8(name), frames.finish());
}

}  // namespace quillo
