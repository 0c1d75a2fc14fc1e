#include "app/files/tracker/tracker_entries.h"

#include "app/files/tracker/frame_file.h"
#include "app/files/zip/deflate_blocks.h"
#include "app/files/zip/in_parallel.h"
#include "app/files/zip/zip_archive.h"
#include "app/files/zip/zip_reader.h"

namespace quillo {

namespace {

constexpr auto kSnapshots = "tracker/snapshots.vframes";
constexpr auto kClipsMeta = "tracker/clips_meta.json";
constexpr auto kKeyframes = "tracker/keyframes.vframes";
constexpr auto kKeyframesMeta = "tracker/keyframes_meta.json";
constexpr auto kGroups = "tracker/keyframe_groups.json";

// Written by older releases.
constexpr auto kOldSnapshots = "tracker/snapshots.json";
constexpr auto kOldClips = "tracker/clips.json";
constexpr auto kOldKeyframes = "tracker/keyframes.json";

void addJson(ZipArchive& archive, const char* name, const Json& json) {
    archive.add(QString::fromLatin1(name), encodeCanonicalJson(json));
}

void addRecordings(ZipArchive& archive, const std::vector<Recording>& recordings) {
    Json meta = Json::array();
    for (const Recording& recording : recordings) {
        const QString file = QStringLiteral("tracker/clips/%1.vframes").arg(meta.size());
        archive.add(file, recording.stored().frameFile());
        Json entry = Json::object();
        entry["id"] = recording.id();
        entry["name"] = recording.name();
        entry["createdAt"] = dateTimeText(recording.createdAt());
        entry["file"] = file;
        meta.push_back(std::move(entry));
    }
    addJson(archive, kClipsMeta, meta);
}

/// A keyframe without its frame, which lies in the frame file.
Json keyframeMeta(const TrackedKeyframe& keyframe) {
    Json entry = Json::object();
    entry["id"] = keyframe.id;
    entry["tracking"]["id"] = keyframe.tracking.id;
    entry["tracking"]["name"] = keyframe.tracking.name;
    entry["tracking"]["source"] = keyframe.tracking.source;
    if (keyframe.rigState) entry["rigState"] = keyframe.rigState->toJson();
    if (keyframe.cagePose) entry["cagePose"] = keyframe.cagePose->toJson();
    return entry;
}

void addKeyframes(ZipArchive& archive, const std::vector<TrackedKeyframe>& keyframes) {
    archive.addLater(kKeyframes, [&keyframes] {
        std::vector<TrackerFrame> frames;
        for (const TrackedKeyframe& keyframe : keyframes) {
            frames.push_back(keyframe.tracking.frame);
            frames.back().label.reset();
        }
        return deflateInBlocks(writeVFramesFile(frames));
    });
    archive.addLater(kKeyframesMeta, [&keyframes] {
        std::vector<QByteArray> meta(keyframes.size());
        inParallel(meta.size(), [&](std::size_t i) { meta[i] = encodeCanonicalJson(keyframeMeta(keyframes[i])); });
        return deflateInBlocks(joinJsonList(meta));
    });
}

class EntryReader {
public:
    explicit EntryReader(ZipReader& archive) : archive_(archive) {}

    std::optional<QByteArray> bytes(const QString& name) {
        const ZipReader::Entry* entry = archive_.entries().get(name);
        return entry ? std::optional(archive_.read(*entry)) : std::nullopt;
    }
    std::optional<QByteArray> bytes(const char* name) { return bytes(QString::fromLatin1(name)); }
    std::optional<Json> list(const char* name) {
        const std::optional<QByteArray> text = bytes(name);
        if (!text) return std::nullopt;
        Json json = parseJson(*text);
        if (!json.is_array()) throw JsonError(std::string(name) + " is no list");
        return json;
    }

private:
    ZipReader& archive_;
};

std::vector<TrackerFrame> readSnapshots(EntryReader& entries) {
    if (const auto file = entries.bytes(kSnapshots)) return decodeAllFrames(*file);
    std::vector<TrackerFrame> frames;
    if (const auto old = entries.list(kOldSnapshots))
        for (const Json& frame : *old) frames.push_back(trackerFrameFromCompactJson(frame));
    return frames;
}

std::vector<Recording> readRecordings(EntryReader& entries) {
    const auto meta = entries.list(kClipsMeta);
    if (!meta) {
        const auto old = entries.list(kOldClips);
        return old ? readJson<std::vector<Recording>>(*old) : std::vector<Recording>();
    }
    std::vector<Recording> recordings;
    for (const Json& json : *meta) {
        const JsonRecord entry(json);
        auto file = entries.bytes(entry.get<QString>("file"));
        if (!file) continue;
        recordings.emplace_back(entry.get<QString>("id"), entry.get<QString>("name"), entry.get<QDateTime>("createdAt"), std::move(*file));
    }
    return recordings;
}

TrackedKeyframe joinedKeyframe(const Json& json, TrackerFrame frame) {
    const JsonRecord entry(json);
    const JsonRecord tracking(entry.object("tracking"));
    frame.label.reset();
    return {.id = entry.get<QString>("id"),
            .tracking = {.id = tracking.get<QString>("id", {}),
                         .name = tracking.get<QString>("name", {}),
                         .source = tracking.get<QString>("source", {}),
                         .frame = std::move(frame)},
            .rigState = entry.find<RigStateSnapshot>("rigState"),
            .cagePose = entry.find<CagePoseSnapshot>("cagePose")};
}

std::vector<TrackedKeyframe> readKeyframes(EntryReader& entries) {
    const auto meta = entries.list(kKeyframesMeta);
    const auto file = entries.bytes(kKeyframes);
    if (!meta || !file) {
        const auto old = entries.list(kOldKeyframes);
        return old ? readJson<std::vector<TrackedKeyframe>>(*old) : std::vector<TrackedKeyframe>();
    }
    std::vector<TrackerFrame> frames = decodeAllFrames(*file);
    std::vector<TrackedKeyframe> keyframes;
    for (std::size_t i = 0; i < std::min(meta->size(), frames.size()); ++i)
        keyframes.push_back(joinedKeyframe((*meta)[i], std::move(frames[i])));
    return keyframes;
}

}  // namespace

void addBundleTrackerEntries(ZipArchive& archive, const TrackerDataSet& set) {
    if (!set.snapshots.empty())
        archive.addLater(kSnapshots, [&set] { return deflateInBlocks(writeVFramesFile(set.snapshots)); });
    if (!set.recordings.empty()) addRecordings(archive, set.recordings);
    if (set.keyframes.empty()) return;
    addKeyframes(archive, set.keyframes);
    if (set.groups.empty()) return;
    Json groups = Json::array();
    for (const KeyframeGroup& group : set.groups) groups.push_back(keyframeGroupToJson(group));
    addJson(archive, kGroups, groups);
}

TrackerDataSet readTrackerEntries(ZipReader& archive) {
    EntryReader entries(archive);
    TrackerDataSet set{.snapshots = readSnapshots(entries), .recordings = readRecordings(entries), .keyframes = readKeyframes(entries)};
    if (const auto groups = entries.list(kGroups)) set.groups = readJson<std::vector<KeyframeGroup>>(*groups);
    return set;
}

TrackerDataSet prepareTrackerDataForBundle(TrackerDataSet set) {
    for (Recording& recording : set.recordings) recording = recording.stored();
    return set;
}

QByteArray encodeMocapFile(const TrackerDataSet& set) {
    ZipArchive archive;
    archive.addStored(QStringLiteral("qilmocap"), R"({"format":"qilmocap","version":1})");
    addBundleTrackerEntries(archive, set);
    return archive.toBytes();
}

TrackerDataSet decodeMocapFile(const QByteArray& file) {
    ZipReader archive = ZipReader::openBytes(file);
    return readTrackerEntries(archive);
}

}  // namespace quillo
