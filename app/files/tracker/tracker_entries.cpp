/*
 * Writes a tracker data set into a ZIP archive and reads it back without losing what can't be
 * read. Each kind of data is read through an EntryReader, which falls back to the older JSON
 * entries when the present ones are missing. Entries that fail are kept as deflated bytes in
 * `unread`, and the next write puts them into the archive again. Takes and keyframes are split
 * between frame files and a JSON list, which must be joined again on reading.
 */
#include "app/files/tracker/tracker_entries.h"

#include "app/base/guarded.h"
#include "app/base/log.h"
#include "app/files/tracker/frame_file.h"
#include "app/files/zip/deflate_blocks.h"
#include "app/files/zip/in_parallel.h"
#include "app/files/zip/zip_archive.h"
#include "app/files/zip/zip_reader.h"

namespace quillo {

namespace {

const QString kTracker = QStringLiteral("tracker/");
const QString kClips = QStringLiteral("tracker/clips/");
const QString kAside = QStringLiteral("tracker/unread/");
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

void addRecordings(ZipArchive& archive, const TrackerDataSet& set) {
    Json meta = Json::array();
    // The number is the take's place in the list, so it is free as long as each file is followed
    // by its entry: the first is 0.vframes, the next 1.vframes.
    const auto nextFile = [&] { return kClips + QStringLiteral("%1.vframes").arg(meta.size()); };
    for (const Recording& recording : set.recordings) {
        const QString file = nextFile();
        archive.add(file, recording.frameFile());
        Json entry = Json::object();
        entry["id"] = recording.id();
        entry["name"] = recording.name();
        entry["createdAt"] = dateTimeText(recording.createdAt());
        entry["file"] = file;
        meta.push_back(std::move(entry));
    }
    // A take that couldn't be read still has its list entry. It gets a new number, as its old file
    // name may now belong to another take, and the entry is pointed to it.
    for (const UnreadTrackerEntry& unread : set.unread) {
        if (!unread.take) continue;
        const QString file = nextFile();
        archive.addDeflated(file, unread.bytes);
        meta.push_back(*unread.take);
        meta.back()["file"] = file;
    }
    if (!meta.empty()) addJson(archive, kClipsMeta, meta);
}

/// Where they were, or aside when there is something new.
void addUnread(ZipArchive& archive, const std::vector<UnreadTrackerEntry>& entries) {
    for (const UnreadTrackerEntry& entry : entries) {
        if (entry.take) continue;
        // When new takes have used tracker/clips/0.vframes, the kept entry of that name goes to
        // tracker/unread/clips/0.vframes.
        const QString name = archive.contains(entry.name) ? kAside + entry.name.mid(kTracker.size()) : entry.name;
        archive.addDeflated(name, entry.bytes);
    }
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
    // Both functions hold the keyframes by reference, so the vector must live unchanged until the
    // archive has called them. The frames and the list have the same order, which is all that ties
    // a frame to its keyframe.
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
        // Each call writes only its own element, so the parallel work needs no lock and the order
        // stays.
        inParallel(meta.size(), [&](std::size_t i) { meta[i] = encodeCanonicalJson(keyframeMeta(keyframes[i])); });
        return deflateInBlocks(joinJsonList(meta));
    });
}

class EntryReader {
public:
    explicit EntryReader(ZipReader& archive) : archive_(archive) {}

    // None means that there is no such entry; one that can't be read throws. The callers rely on
    // this difference: the first leads to an older form, the second to keeping the entry.
    std::optional<QByteArray> bytes(const QString& name) {
        const ZipReader::Entry* entry = archive_.entries().get(name);
        return entry ? std::optional(archive_.read(*entry)) : std::nullopt;
    }
    std::optional<QByteArray> bytes(const char* name) { return bytes(QString::fromLatin1(name)); }
    std::optional<Json> list(const char* name) {
        const ZipReader::Entry* entry = archive_.entries().get(QString::fromLatin1(name));
        if (!entry) return std::nullopt;
        Json json = parseJson(archive_.readText(*entry));
        if (!json.is_array()) throwJsonType("a list", json);
        return json;
    }

    /// Runs a function that reads entries, and keeps these for later when it fails.
    template <class Read>
    auto readOrKeep(std::initializer_list<const char*> names, Read read) -> decltype(read(*this)) {
        try {
            // One failure gives up the whole result: all the named entries are kept and an empty
            // value is returned, so nothing is half read and half kept.
            return read(*this);
        } catch (const std::exception&) {
            for (const char* name : names) keep(QString::fromLatin1(name));
            return {};
        }
    }
    /// For the exception being handled.
    void keep(const QString& name, std::optional<Json> take = {}) {
        const ZipReader::Entry* const entry = archive_.entries().get(name);
        // The names may include entries that the archive doesn't have, such as those of the older
        // form; they are passed over.
        if (!entry) return;
        logLine("TrackerEntries", QStringLiteral("%1 can't be read (%2)").arg(name, currentErrorText()));
        keep(name, *entry, std::move(take));
    }
    void keepFolder(const QString& folder) {
        for (const auto& [name, entry] : archive_.entries())
            if (name.startsWith(folder)) keep(name, entry, {});
    }
    std::vector<UnreadTrackerEntry> unread;

private:
    void keep(const QString& name, const ZipReader::Entry& entry, std::optional<Json> take) {
        constexpr quint16 kDeflated = 8;
        runGuarded("TrackerEntries", [&] {
            // Bytes that are already deflated are taken as they lie in the archive, without
            // unpacking. Others are deflated now, so `unread` holds a single form that
            // addDeflated() can take.
            DeflatedBytes bytes =
                entry.method == kDeflated ? archive_.readDeflated(entry) : deflateBytes(archive_.read(entry));
            unread.push_back({name, std::move(take), std::move(bytes)});
        });
    }

    ZipReader& archive_;
};

std::vector<TrackerFrame> readSnapshots(EntryReader& entries) {
    // The old list is looked at only when the frame file is missing, not when it is damaged; then
    // the exception goes to readOrKeep().
    if (const auto file = entries.bytes(kSnapshots)) return decodeAllFrames(*file);
    std::vector<TrackerFrame> frames;
    if (const auto old = entries.list(kOldSnapshots))
        for (const Json& frame : *old) frames.push_back(trackerFrameFromCompactJson(frame));
    return frames;
}

std::vector<Recording> readRecordings(EntryReader& entries) {
    std::optional<Json> meta;
    try {
        meta = entries.list(kClipsMeta);
    } catch (const std::exception&) {
        // Without the list nothing tells which file is which take, so the list and the whole
        // folder are kept together. This is done here because readOrKeep() knows only the old
        // entry for takes.
        entries.keep(kClipsMeta);
        entries.keepFolder(kClips);
        return {};
    }
    if (!meta) {
        const auto old = entries.list(kOldClips);
        return old ? readJson<std::vector<Recording>>(*old) : std::vector<Recording>();
    }
    std::vector<Recording> recordings;
    for (const Json& json : *meta) {
        // Found before the try block, so that the handler can name the file. An entry that is no
        // object gives an empty name.
        const Json* const file = json.is_object() ? JsonRecord(json).value("file") : nullptr;
        const QString name = file && file->is_string() ? file->get<QString>() : QString();
        try {
            const JsonRecord entry(json);
            auto frames = entries.bytes(name);
            // An entry whose file is missing is dropped, as there are no frames to keep.
            if (!frames) continue;
            recordings.emplace_back(entry.get<QString>("id"), entry.get<QString>("name"),
                                    entry.get<QDateTime>("createdAt"), std::move(*frames));
        } catch (const std::exception&) {
            // Only this take is set aside, with its list entry, and the others are still read. As
            // the name came out of an object, addRecordings() can set "file" in that entry later.
            entries.keep(name, json);
        }
    }
    return recordings;
}

TrackedKeyframe joinedKeyframe(const Json& json, TrackerFrame frame) {
    // Joins what keyframeMeta() and the frame file hold apart. The label is removed here as it is
    // on writing, so a file that has one gives the same keyframe.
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
    // Both halves are needed. If either is missing, the old list is used, or there are no
    // keyframes.
    if (!meta || !file) {
        const auto old = entries.list(kOldKeyframes);
        return old ? readJson<std::vector<TrackedKeyframe>>(*old) : std::vector<TrackedKeyframe>();
    }
    std::vector<TrackerFrame> frames = decodeAllFrames(*file);
    std::vector<TrackedKeyframe> keyframes;
    // Joined by place. With 5 entries and 4 frames, the fifth entry is left out.
    for (std::size_t i = 0; i < std::min(meta->size(), frames.size()); ++i)
        keyframes.push_back(joinedKeyframe((*meta)[i], std::move(frames[i])));
    return keyframes;
}

std::vector<KeyframeGroup> readGroups(EntryReader& entries) {
    const auto groups = entries.list(kGroups);
    return groups ? readJson<std::vector<KeyframeGroup>>(*groups) : std::vector<KeyframeGroup>();
}

}  // namespace

void TrackerDataSet::putGroup(KeyframeGroup group) {
    OrderedSet<QString> ids;
    // The ids are those of the keyframes at the time of the call, so the keyframes must be in the
    // set before its groups are put.
    for (const TrackedKeyframe& keyframe : keyframes) ids.insert(keyframe.id);
    putKeyframeGroup(groups, std::move(group), ids);
}

void addBundleTrackerEntries(ZipArchive& archive, const TrackerDataSet& set) {
    // The function refers to the set, which must therefore outlive the archive's use of it.
    if (!set.snapshots.empty())
        archive.addLater(kSnapshots, [&set] { return deflateInBlocks(writeVFramesFile(set.snapshots)); });
    addRecordings(archive, set);
    if (!set.keyframes.empty()) addKeyframes(archive, set.keyframes);
    if (!set.keyframes.empty() || !set.unread.empty()) {  // its keyframes may be among what can't be read
        Json groups = Json::array();
        for (const KeyframeGroup& group : set.groups) groups.push_back(keyframeGroupToJson(group));
        if (!groups.empty()) addJson(archive, kGroups, groups);
    }
    // Comes last, since it asks the archive which names the new entries have taken.
    addUnread(archive, set.unread);
}

TrackerDataSet readTrackerEntries(ZipReader& archive) {
    EntryReader entries(archive);
    // The four reads add to the same `unread` list, which is therefore taken over only after they
    // and the aside folder are done.
    TrackerDataSet set{
        .snapshots = entries.readOrKeep({kSnapshots, kOldSnapshots}, readSnapshots),
        .recordings = entries.readOrKeep({kOldClips}, readRecordings),
        .keyframes = entries.readOrKeep({kKeyframes, kKeyframesMeta, kOldKeyframes}, readKeyframes),
        .groups = entries.readOrKeep({kGroups}, readGroups),
    };
    // Entries set aside by an earlier write are picked up again, so they last through any number
    // of reads and writes.
    entries.keepFolder(kAside);
    set.unread = std::move(entries.unread);
    // putGroup() fills set.groups anew, so the groups are moved out first and put back one by one
    // against the ids of the keyframes. With anything unread they stay as they were read.
    if (set.unread.empty())  // else their keyframes may be among it
        for (KeyframeGroup& group : std::exchange(set.groups, {})) set.putGroup(std::move(group));
    return set;
}

QByteArray encodeMocapFile(const TrackerDataSet& set) {
    ZipArchive archive;
    archive.addStored(QStringLiteral("qilmocap"), R"({"format":"qilmocap","version":1})");
    addBundleTrackerEntries(archive, set);
    // The entries added for later still refer to `set`, which lives through this call.
    return archive.toBytes();
}

TrackerDataSet decodeMocapFile(const QByteArray& file) {
    ZipReader archive = ZipReader::openBytes(file);
    // A damaged tracker entry doesn't fail the call; it ends up in `unread` of the result.
    return readTrackerEntries(archive);
}

}  // namespace quillo
