/*
 * Checks the tracker's frame files, JSON clips, mocap files and archive entries by writing,
 * reading and damaging them. The frame file tests share frames whose values partly lie beyond what
 * the format holds, which shows its rounding and clamping. Where an older, newer or damaged
 * archive is needed, a test builds it by hand, decodes it and in some cases encodes the set again,
 * to see what survives a save.
 */
#include <random>

#include <QTemporaryDir>
#include <gmock/gmock.h>

#include "app/base/files.h"
#include "app/files/tracker/clip_json.h"
#include "app/files/tracker/frame_file.h"
#include "app/files/tracker/tracker_entries.h"
#include "app/files/zip/zip_archive.h"
#include "app/files/zip/zip_reader.h"

using namespace quillo;
using testing::ElementsAre;
using testing::ThrowsMessage;

namespace {

// The second frame goes past the limits: 1.5 and -0.2 lie outside 0 to 1, and 4 and -4 outside
// what a coordinate can hold. The first lacks a shape that the second has, and their times lie 40
// apart.
std::vector<TrackerFrame> sampleFrames() {
    TrackerFrame first{.time = 100, .blendShapes = {{"jawOpen", 0.3}}, .points = {{1, -2, 0.5}}};
    TrackerFrame second{.time = 140,
                        .blendShapes = {{"smile", 1.5}, {"jawOpen", -0.2}},
                        .points = {{4, -4, 0}},
                        .label = QStringLiteral("笑")};
    second.headTransform[12] = 0.1;
    return {first, second};
}

// A shape's weight is kept in 65534 steps from 0 to 1: 0.3 * 65534 is 19660.2, stored as 19660.
// Coordinates are kept in ten-thousandths from -32768 to 32767, so 4 comes back as 3.2767 and -4
// as -3.2768. The first frame must not gain the shape "smile" from the second.
TEST(FrameFile, KeepsFramesToItsPrecision) {
    const QByteArray file = writeVFramesFile(sampleFrames());
    const std::vector<TrackerFrame> frames = decodeAllFrames(file);
    ASSERT_EQ(frames.size(), 2u);
    EXPECT_EQ(frames[0],
              (TrackerFrame{.time = 100, .blendShapes = {{"jawOpen", 19660 / 65534.0}}, .points = {{1, -2, 0.5}}}));
    TrackerFrame second{.time = 140,
                        .blendShapes = {{"jawOpen", 0.0}, {"smile", 1.0}},
                        .points = {{3.2767, -3.2768, 0}},
                        .label = QStringLiteral("笑")};
    second.headTransform[12] = double(0.1f);
    EXPECT_EQ(frames[1], second);

    FrameFileReader reader(file);
    EXPECT_EQ(reader.duration(), 40);
    EXPECT_EQ(reader.skipFrame(), 100);
    // skipFrame() gives the time and must end exactly where the next frame starts. Skipping and
    // reading the last frame both end at the file's size, and a position noted between frames can
    // be sought again.
    const qsizetype place = reader.position();
    EXPECT_EQ(reader.readFrame().time, 140);
    EXPECT_EQ(reader.position(), file.size());
    reader.seek(place);
    EXPECT_EQ(reader.skipFrame(), 140);
    EXPECT_EQ(reader.position(), file.size());
}

// Round trips can't notice a change made to writer and reader alike. These fixed bytes do, and so
// guard files that are already saved.
TEST(FrameFile, HasItsLayout) {
    const QByteArray file = writeVFramesFile(std::vector{TrackerFrame{.time = -1, .blendShapes = {{"a", 1.0}}}});
    EXPECT_EQ(file.toHex(), QByteArray("4d524656"
                                       "0100"
                                       "0100"
                                       "0100"
                                       "61"
                                       "01000000"
                                       "00000000"
                                       "000000000088c340"
                                       "ffffffffffffffff") +
                                QByteArray("0000803f"
                                           "00000000"
                                           "00000000"
                                           "00000000"
                                           "00000000")
                                    .repeated(3) +
                                "0000803f"
                                "feff"
                                "0000"
                                "00000000");
}

TEST(FrameFile, GrowsWithATake) {
    std::vector<TrackerFrame> frames = sampleFrames();
    // One frame without any shapes and then a new name, "blink", after others were written: the
    // file still has to equal one made from all the frames at once, without a trace of the refused
    // frame.
    frames.push_back({.time = 200});
    frames.push_back({.time = 210, .blendShapes = {{"blink", 1.0}, {"jawOpen", 1.0}}, .points = {{0, 0, 1}}});
    FrameFileWriter writer;
    for (const TrackerFrame& frame : frames) writer.append(frame);
    TrackerFrame broken;
    broken.points = {{0, NAN, 0}};
    EXPECT_THROW(writer.append(broken), FrameFileError);
    EXPECT_EQ(writer.finish(), writeVFramesFile(frames)) << "names may come with any frame";
    // After finish() the frames are gone but the names stay: three names with two bytes of length
    // each, and 7 + 5 + 5 letters for jawOpen, smile and blink, make 23 bytes more than an empty
    // file.
    EXPECT_EQ(writer.finish().size(), writeVFramesFile({}).size() + 2 * 3 + 17)
        << "begins anew with the names it knows";
}

TEST(FrameFile, RefusesDamage) {
    const QByteArray file = writeVFramesFile(sampleFrames());
    EXPECT_THAT([&] { decodeAllFrames("PK\3\4...."); }, ThrowsMessage<FrameFileError>("not a VFRM clip"));
    EXPECT_THAT([&] { decodeAllFrames(QByteArray(file).replace(4, 1, "\2")); },
                ThrowsMessage<FrameFileError>("unsupported clip version 2"));
    for (qsizetype size = 0; size < file.size(); ++size)
        EXPECT_THROW(decodeAllFrames(file.left(size)), FrameFileError) << size;
    std::mt19937 random(1);
    // A changed byte may still give a valid clip, so success is fine here. What fails the test is
    // another kind of exception or a crash.
    for (int round = 0; round < 20000; ++round) {
        QByteArray bytes = file;
        bytes[qsizetype(random() % quint64(bytes.size()))] = char(random());
        try {
            decodeAllFrames(bytes);
        } catch (const FrameFileError&) {
        }
    }
    TrackerFrame broken;
    broken.points = {{NAN, 0, 0}};
    EXPECT_THROW(writeVFramesFile(std::vector{broken}), FrameFileError);
}

// Compares the streaming reader with parsing the whole text and converting each element, so that
// the two can't drift apart. A new case needs only its text, as the expected result, or that there
// is none, is worked out below.
TEST(ClipJson, ReadsFramesLikeTheWholeText) {
    for (
        const char* text :
        {R"([])",
         R"([{"t":5,"bs":{"a":1,"b":0.5},"tx":null,"pc":[[1,2,3],[1,2],"x",{"y":[1]},[1,2,3,[4]],[4,5,6,"x"]],"label":"l","more":{"pc":[[7,8,9]]}}])",
         R"([{"t":null,"pc":null},{"bs":{"a":1},"pc":[[1,2,3]]},{"tx":[1,2,3,4,5,6,7,8,9,10,11,12,13,14,15,16,17],"t":1}])",
         R"([5])",
         R"([[]])",
         R"({})",
         R"([{"t":1.5}])",
         R"([{"t":"x"}])",
         R"([{"t":1,"bs":{"a":1,"b":0.25,"a":0.5}}])",
         R"([{"t":1,"bs":{"a":"b"}}])",
         R"([{"t":1,"bs":[]}])",
         R"([{"t":1,"pc":5}])",
         R"([{"t":1,"pc":[["a",2,3]]}])",
         R"([{"t":1,"pc":[[1,null,3]]}])",
         R"([{"t":1,"pc":[[1,[2],3]]}])",
         R"([{"t":1,"tx":[1]}])",
         R"([{"t":1,"label":2}])",
         R"([{"t":1,"pc":[[1,2,3])",
         R"([{"t":1e999}])",
         "",
         "[]x"}) {
        std::optional<std::vector<TrackerFrame>> expected;
        try {
            const Json list = parseJson(text);
            // For {} the result stays empty without an exception: it is no array, and the loop
            // below finds no members in it.
            if (list.is_array()) expected.emplace();
            for (const Json& frame : list) expected->push_back(trackerFrameFromCompactJson(frame));
        } catch (const JsonError&) {
            expected.reset();
        }
        if (expected) EXPECT_EQ(readFrameList(text), *expected) << text;
        else EXPECT_THROW(readFrameList(text), JsonError) << text;
    }
}

TEST(ClipJson, ReadsARecordInPieces) {
    // The nested "frames" must not be taken for the record's own list, and the name comes only
    // after the frames.
    QByteArrayView text =
        R"({"from":{"frames":[1]},"frames":[{"t":1},{"t":2,"pc":[[0.125,2,3]]}],"name":"Take \u00fc"})";
    std::vector<TrackerFrame> frames;
    // Single bytes split the keys, the number 0.125 and the escape in the name across calls. Once
    // the text is used up the piece is empty, which ends the input.
    const auto byteByByte = [&] {
        const QByteArrayView piece = text.first(std::min<qsizetype>(1, text.size()));
        text = text.sliced(piece.size());
        return piece;
    };
    const auto name =
        readClipJson(ClipForm::record, byteByByte, [&](TrackerFrame frame) { frames.push_back(std::move(frame)); });
    EXPECT_EQ(name, QStringLiteral("Take ü"));
    ASSERT_EQ(frames.size(), 2u);
    EXPECT_EQ(frames[1].points.at(0)[0], 0.125);
}

TEST(ClipJson, RefusesAFrameThatNeverEnds) {
    const QByteArray piece = QByteArray("[1,2,3],").repeated(2000);
    const auto failure = [&](const char* start) -> std::string {
        int given = 0;
        const auto more = [&]() -> QByteArrayView {
            ++given;
            // Pieces 2 to 299 give 298 times 16000 bytes, about 4.8 MB. The 300th closes the open
            // list and object, so that the input ends even for a reader without a limit.
            return given == 1 ? start : given < 300 ? QByteArrayView(piece) : given == 300 ? "0]}" : "";
        };
        try {
            readClipJson(ClipForm::record, more, [](const TrackerFrame&) {});
        } catch (const JsonError& error) {
            return error.what();
        }
        return {};
    };
    // Outside a frame the same amount passes, so the limit is one on a single frame and not on the
    // whole text. Inside a frame it holds below "x" as well as below "pc" and "bs".
    EXPECT_EQ(failure(R"({"notes":[)"), "") << "nothing of it is kept";
    for (const char* start : {R"({"frames":[{"t":1,"pc":[)", R"({"frames":[{"t":1,"bs":[)", R"({"frames":[{"t":1,"x":[)"})
        EXPECT_EQ(failure(start), "a frame is too long") << start;
}

TEST(ClipFile, GivesItsTake) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.vclip");
    writeFileReplacing(path, QByteArray("VCLP\2hi????[{\"t\":5},{\"t\":9}]"));
    std::optional<Recording> take = readClipFile(path);
    ASSERT_TRUE(take);
    EXPECT_EQ(take->name(), "hi");
    EXPECT_EQ(take->frameCount(), 2);
    EXPECT_EQ(take->duration(), 4);
    // Each read makes a new id, so the same clip read twice gives two distinct recordings.
    EXPECT_NE(take->id(), readClipFile(path)->id());

    writeFileReplacing(path, QByteArrayView("PK\3\4"));
    EXPECT_FALSE(readClipFile(path));
    for (const char* wrong : {"VCLP", "VCLP\2hi", "VCLP\2hi????{}", "VCLP\2hi????"}) {
        writeFileReplacing(path, QByteArrayView(wrong));
        EXPECT_THROW(readClipFile(path), std::runtime_error) << wrong;
    }
}

TrackedKeyframe keyframe(const char* id) {
    return {.id = QString::fromLatin1(id),
            .tracking = {.id = "m", .name = "M", .source = "phone", .frame = {.time = 7}},
            .rigState = RigStateSnapshot{.capturedAt = 1}};
}

TEST(MocapFile, ComesBackWhole) {
    const QDateTime time = QDateTime::fromString("2024-05-01T12:30:00.250", Qt::ISODateWithMs);
    const TrackerDataSet set{.snapshots = {TrackerFrame{.time = 3}},
                             .recordings = {Recording("r1", "Take", time, sampleFrames()),
                                            Recording("r2", "Empty", time, std::span<const TrackerFrame>())},
                             .keyframes = {keyframe("k1"), keyframe("k2")},
                             .groups = {{.id = "g", .name = "G", .members = {"k1"}}}};
    const QByteArray file = encodeMocapFile(set);

    TrackerDataSet read = decodeMocapFile(file);
    EXPECT_EQ(read.snapshots, set.snapshots);
    EXPECT_EQ(read.keyframes, set.keyframes);
    EXPECT_EQ(read.groups, set.groups);
    ASSERT_EQ(read.recordings.size(), 2u);
    EXPECT_EQ(read.recordings[0].createdAt(), time);
    EXPECT_EQ(read.recordings[0].frameCount(), 2);
    EXPECT_EQ(read.recordings[0].duration(), 40);
    EXPECT_EQ(read.recordings[0].frames().back().time, 140);
    EXPECT_EQ(encodeMocapFile(read), file);

    std::vector<QString> names;
    const ZipReader archive = ZipReader::openBytes(file);
    for (const auto& [name, entry] : archive.entries()) names.push_back(name);
    EXPECT_THAT(names, ElementsAre("qilmocap", "tracker/snapshots.vframes", "tracker/clips/0.vframes",
                                   "tracker/clips/1.vframes", "tracker/clips_meta.json", "tracker/keyframes.vframes",
                                   "tracker/keyframes_meta.json", "tracker/keyframe_groups.json"));
    EXPECT_TRUE(decodeMocapFile(encodeMocapFile({.groups = set.groups})).isEmpty()) << "groups need keyframes";
}

// The keyframes must come from their JSON entry although a frame file stands beside it. A null id
// and a time with microseconds have to pass, and so has an archive without the "qilmocap" entry
// that encodeMocapFile() writes.
TEST(TrackerEntries, ReadsWhatOlderReleasesWrote) {
    ZipArchive archive;
    archive.add("tracker/snapshots.json", R"([{"t":5}])");
    archive.add("tracker/clips.json",
                R"([{"id":null,"name":"Old","frames":[{"t":1}],"createdAt":"2020-01-02T03:04:05.678901"}])");
    archive.add("tracker/keyframes.json", R"([{"id":"k","tracking":{"id":"m","name":"M","timestamp":4}}])");
    archive.add("tracker/keyframes.vframes", writeVFramesFile({}));  // of no use without its meta entry
    const TrackerDataSet set = decodeMocapFile(archive.toBytes());
    EXPECT_EQ(set.snapshots.at(0).time, 5);
    EXPECT_EQ(set.recordings.at(0).name(), "Old");
    EXPECT_EQ(set.keyframes.at(0).tracking.frame.time, 4);
}

TEST(TrackerEntries, KeepsWhatItCannotRead) {
    const QDateTime time = QDateTime::currentDateTime();
    const QByteArray newer = writeVFramesFile(sampleFrames()).replace(4, 1, "\2");
    ZipArchive archive;
    archive.add("tracker/snapshots.vframes", newer);
    archive.add("tracker/clips/0.vframes", newer);
    archive.add("tracker/clips/1.vframes", writeVFramesFile(sampleFrames()));
    archive.add("tracker/clips_meta.json",
                R"([{"id":"new","name":"New","createdAt":"2020-01-02T03:04:05","file":"tracker/clips/0.vframes"},)"
                R"({"id":"old","name":"Old","createdAt":"2020-01-02T03:04:05","file":"tracker/clips/1.vframes"}])");
    archive.add("tracker/keyframe_groups.json", "damaged");
    TrackerDataSet set = decodeMocapFile(archive.toBytes());
    ASSERT_EQ(set.recordings.size(), 1u);
    EXPECT_EQ(set.recordings[0].id(), "old");
    EXPECT_EQ(set.unread.size(), 3u);

    // Now the set has snapshots of its own, which need the name tracker/snapshots.vframes, so the
    // unread ones move below tracker/unread/. In the same way the clip "old" takes number 0 and
    // the unread "new" gets number 1.
    set.snapshots = {TrackerFrame{.time = 1}};
    // The second round shows that entries once moved are found again and neither pile up nor get
    // lost.
    for (int round = 0; round < 2; ++round) set = decodeMocapFile(encodeMocapFile(set));
    EXPECT_EQ(set.snapshots.size(), 1u);
    EXPECT_EQ(set.recordings.size(), 1u);
    ASSERT_EQ(set.unread.size(), 3u);
    ZipReader saved = ZipReader::openBytes(encodeMocapFile(set));
    for (const char* name : {"tracker/unread/snapshots.vframes", "tracker/clips/1.vframes"})
        EXPECT_EQ(saved.read(*saved.entries().get(QString::fromLatin1(name))), newer) << name;
    EXPECT_EQ(saved.read(*saved.entries().get("tracker/keyframe_groups.json")), "damaged");
}

// A group whose members are all missing is dropped elsewhere. Here "k" may be among the keyframes
// that can't be read, so the group stays. The two unread entries are the frame file and its meta
// entry.
TEST(TrackerEntries, KeepsTheGroupsOfKeyframesThatItCannotRead) {
    ZipArchive archive;
    archive.add("tracker/keyframes.vframes", "damaged");
    archive.add("tracker/keyframes_meta.json", "[]");
    archive.add("tracker/keyframe_groups.json", R"([{"id":"g","name":"Smiles","members":["k"]}])");
    const TrackerDataSet set = decodeMocapFile(encodeMocapFile(decodeMocapFile(archive.toBytes())));
    ASSERT_EQ(set.groups.size(), 1u);
    EXPECT_EQ(set.groups[0].name, "Smiles");
    EXPECT_EQ(set.unread.size(), 2u);
}

// The last group to name a keyframe gets it: "a" leaves group 1 for group 4. The member "gone" has
// no keyframe and is dropped, and groups 1 and 3, left without members, go too.
TEST(TrackerEntries, AKeyframeIsInOneGroup) {
    const TrackerDataSet set{.keyframes = {keyframe("a"), keyframe("b")},
                             .groups = {{.id = "1", .members = {"a"}},
                                        {.id = "2", .members = {"b", "gone"}},
                                        {.id = "3", .members = {"gone"}},
                                        {.id = "4", .members = {"a"}}}};
    EXPECT_THAT(decodeMocapFile(encodeMocapFile(set)).groups,
                ElementsAre(KeyframeGroup{.id = "2", .members = {"b"}}, KeyframeGroup{.id = "4", .members = {"a"}}));
}

// Frames and meta entries are paired by position as far as both reach: two frames and three
// entries give two keyframes. A clip whose frame file is not in the archive gives no recording.
TEST(TrackerEntries, PairsWhatIsThere) {
    ZipArchive archive;
    archive.add("tracker/keyframes.vframes", writeVFramesFile(sampleFrames()));
    archive.add("tracker/keyframes_meta.json", R"([{"id":"a"},{"id":"b"},{"id":"c"}])");
    archive.add("tracker/clips_meta.json",
                R"([{"id":"a","name":"A","createdAt":"2020-01-02T03:04:05","file":"tracker/clips/9.vframes"}])");
    const TrackerDataSet set = decodeMocapFile(archive.toBytes());
    EXPECT_EQ(set.keyframes.size(), 2u);
    EXPECT_TRUE(set.recordings.empty());
}

}  // namespace
