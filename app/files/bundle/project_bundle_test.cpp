/*
 * Saves bundles into a temporary folder and reads them back, to pin the file format and what
 * becomes of damaged, oversized, contested or interrupted files. Many tests begin with
 * sampleBundle() and the real writer; OldBundle and hand-made archives give the reader what that
 * writer would not produce. Tests of replacing compare whole files, which works because equal
 * bundles give equal bytes. The fixture collects log lines, so that a test can also check what was
 * reported.
 */
#include "app/files/bundle/project_bundle.h"

#include <csignal>
#include <random>

#include <QFile>
#include <QFileInfo>
#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <gmock/gmock.h>
#include <sys/resource.h>

#include "app/base/files.h"
#include "app/base/log.h"
#include "app/files/bundle/killed_save_testing.h"
#include "app/files/tracker/frame_file.h"
#include "app/files/zip/zip_archive.h"
#include "app/files/zip/zip_reader.h"

using namespace quillo;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

class ProjectBundleTest : public testing::Test {
protected:
    ProjectBundleTest() { setLogSink([this](const QString& line) { log.push_back(line); }); }
    // The sink holds a pointer to this fixture, so it must be taken out before the fixture goes.
    ~ProjectBundleTest() override { setLogSink({}); }

    // Must be declared before `path`, which is made from it.
    QTemporaryDir folder;
    QString path = folder.filePath("face.qilproject");
    std::vector<QString> log;
};

// Rest vertices and vertices differ, so that a mix-up of the two lists shows. The last list is a
// single triangle.
BundleMesh square() { return {{0, 0, 1, 0, 0, 1}, {0, 0, 2, 0, 0, 2}, {0, 0, 1, 0, 0, 1}, {0, 1, 2}}; }

LayerPixels pixels(int side, char value) { return {.width = side, .height = side, .raw = QByteArray(4 * side * side, value)}; }

ProjectBundle sampleBundle() {
    ProjectBundle bundle{.psdPath = "/art/face.psd", .projectId = "p1", .cloudProjectId = "c1", .recoveryOf = FileStamp{12, 34}, .cover = "cover"};
    // The three layers cover raw pixels, compressed pixels and a size without pixels. Their ids
    // are out of order on purpose of the order test: layers keep the order given here, while depth
    // maps are sorted by id.
    bundle.layers = {{.layerId = 12, .mesh = square(), .texture = pixels(8, 1)},
                     {.layerId = 3, .mesh = square(), .texture = compressPixels(pixels(4, 2))},
                     {.layerId = 5, .mesh = square(), .texture = {.width = 7, .height = 9}}};
    // Keys out of order, numbers such as 1.50 and a key that no part table knows show what
    // encoding changes and what it must carry through.
    bundle.sections = parseJson(R"({"docTree":{"width":10,"height":20,"rootLayers":[]},"cages":[{"id":"c","b":1.0,"a":1}],
        "layerTranslations":{"3":[1.0,2.0]},"animationClips":[{"id":"k"}],"poseKeyframes":[1],"calibrationPairs":[],"fromTheFuture":{"b":[1.50],"a":null}})");
    // A fixed time, since the current one would make the bytes differ from call to call.
    const QDateTime time = QDateTime::fromString("2024-05-01T12:30:00.250", Qt::ISODateWithMs);
    bundle.tracker = {.snapshots = {TrackerFrame{.time = 3}},
                      .recordings = {Recording("r", "Take", time, std::vector{TrackerFrame{}})},
                      .keyframes = {{.id = "k", .tracking = {.id = "m"}}},
                      .groups = {{.id = "g", .members = {"k"}}}};
    bundle.depthManifest = parseJson(R"({"version":1,"layers":{}})");
    bundle.depthMaps = {{12, "png12"}, {3, "png3"}};
    return bundle;
}

std::vector<QString> entriesOf(const QString& path) {
    std::vector<QString> names;
    const ZipReader archive = ZipReader::openFile(path);
    // Method 0 is ZIP's mark for an entry that is stored without compression.
    for (const auto& [name, entry] : archive.entries()) names.push_back((entry.method == 0 ? "=" : "") + name);
    return names;
}

// The archive must have an entry of this name.
QByteArray entry(const QString& path, const char* name) {
    ZipReader archive = ZipReader::openFile(path);
    return archive.read(*archive.entries().get(name));
}

TEST_F(ProjectBundleTest, HoldsItsEntriesInOrder) {
    writeProjectBundle(path, sampleBundle());
    EXPECT_THAT(entriesOf(path),  // "=" marks stored ones
                ElementsAre("=qilproject", "=cover.png", "depth/manifest.json", "=depth/layer_3.png", "=depth/layer_12.png", "rig/cages.json",
                            "rig/pose.json", "rig/animation.json", "mocap/calibration.json", "project.json", "meshes/layer_12.bin",
                            "textures/layer_12.rgba", "meshes/layer_3.bin", "textures/layer_3.rgba", "meshes/layer_5.bin",
                            "tracker/snapshots.vframes", "tracker/clips/0.vframes", "tracker/clips_meta.json", "tracker/keyframes.vframes",
                            "tracker/keyframes_meta.json", "tracker/keyframe_groups.json"));
    EXPECT_EQ(entry(path, "qilproject"), R"({"format":"qilproject","version":1})");
    // Keys come out sorted, and 1.0 stays apart from the integer 1.
    EXPECT_EQ(entry(path, "rig/cages.json"), R"({"cages":[{"a":1,"b":1.0,"id":"c"}]})");
    const Json project = parseJson(entry(path, "project.json"));
    // The list of parts is sorted by name, whereas the entries above follow the part table. Parts
    // without any of their keys, such as rig/physics.json, are in neither.
    EXPECT_EQ(jsonText(project["parts"]), R"(["mocap/calibration.json","rig/animation.json","rig/cages.json","rig/pose.json"])");
    // A layer without pixels keeps its size but gets neither a hash here nor a texture entry
    // above.
    EXPECT_EQ(jsonText(project["layers"][2]), R"({"id":5,"texHeight":9,"texWidth":7})");
    EXPECT_EQ(project["version"], "3.5.0");
    EXPECT_FALSE(project.contains("cages"));
    EXPECT_THAT(log, ElementsAre("ProjectBundleService: Saved bundle to " + path));

    // A second opinion on the archive from another program, where it is installed; without it the
    // check passes.
    const QString unzip = QStandardPaths::findExecutable("unzip");
    EXPECT_EQ(unzip.isEmpty() ? 0 : QProcess::execute(unzip, {"-tqq", path}), 0);

    // Nothing of the former file remains. Even an empty bundle gets the cages and calibration
    // parts.
    writeProjectBundle(path, {});
    EXPECT_THAT(entriesOf(path), ElementsAre("=qilproject", "rig/cages.json", "mocap/calibration.json", "project.json"));
}

TEST_F(ProjectBundleTest, OpensAndSavesToTheSameBytes) {
    writeProjectBundle(path, sampleBundle());
    const QByteArray first = readFile(path);
    const ProjectBundle bundle = readProjectBundle(path);
    EXPECT_EQ(bundle.psdPath, "/art/face.psd");
    EXPECT_EQ(bundle.recoveryOf, (FileStamp{12, 34}));
    EXPECT_EQ(bundle.cover, "cover");
    ASSERT_EQ(bundle.layers.size(), 3u);
    EXPECT_EQ(bundle.layers[0].mesh, square());
    EXPECT_EQ(rawBytesOf(bundle.layers[0].texture), pixels(8, 1).raw);
    EXPECT_FALSE(bundle.layers[2].hasPixels());
    EXPECT_EQ(bundle.depthMaps, (std::map<int, QByteArray>{{3, "png3"}, {12, "png12"}}));
    // The unknown section comes through with its null; only the order of keys and the form of 1.50
    // change.
    EXPECT_EQ(jsonText(bundle.sections["fromTheFuture"]), R"({"a":null,"b":[1.5]})");
    // "parts" tells of the bundle itself and must not come back as a section, or it would be taken
    // for project data.
    EXPECT_FALSE(bundle.sections.contains("parts"));

    // Layer 12 was saved from raw pixels and now comes from the compressed ones that were read,
    // yet the bytes must be the same.
    writeProjectBundle(path, bundle);
    EXPECT_EQ(readFile(path), first);

    ProjectBundle later = sampleBundle();  // by now the document has compressed all its pixels
    for (BundleLayerRecord& layer : later.layers)
        if (layer.hasPixels()) layer.texture = compressPixels(layer.texture);
    writeProjectBundle(path, later);
    EXPECT_EQ(readFile(path), first);

    // Layer 5 has no pixels and so is not among the textures.
    const std::map<int, DeflatedBytes> textures = readBundleTextures(path);
    ASSERT_EQ(textures.size(), 2u);
    EXPECT_EQ(inflateBytes(textures.at(3).data, textures.at(3).size), pixels(4, 2).raw);
}

// An archive as other releases may have written it.
struct OldBundle {
    // The least that can be opened: one layer of 1 x 1 pixels and its mesh. Tests change these
    // members before they call write().
    Json project = parseJson(R"({"version":"3.5.0","psdPath":"","layers":[{"id":1,"texWidth":1,"texHeight":1}]})");
    std::map<QString, QByteArray> entries = {{"meshes/layer_1.bin", encodeMesh(square())}};

    void write(const QString& path) const {
        ZipArchive archive;
        archive.add("project.json", jsonText(project));
        for (const auto& [name, bytes] : entries) archive.add(name, bytes);
        writeFileReplacing(path, archive.toBytes());
    }
};

TEST_F(ProjectBundleTest, ReadsOlderLayouts) {
    OldBundle old;
    old.project.erase("version");
    old.project["layerTranslations"]["1"] = {1, 2};
    old.project["expressionChannels"] = Json::array();
    old.project["layers"][0]["boundaryIndices"] = {0, 1.0};
    old.project["layers"][0]["meshPadding"] = 8;
    old.project["layers"][0]["pixelHash"] = "";
    // Cuts off the rest vertices, a count of 4 bytes and 6 floats of 4 bytes, 28 bytes in all.
    // What remains is the layout without them.
    old.entries["meshes/layer_1.bin"] = encodeMesh(square()).sliced(4 + 6 * 4);
    // Nine bytes, where a picture of 1 x 1 pixels needs four; the layer opens without pixels.
    old.entries["textures/layer_1.rgba"] = "not 1 x 1";
    old.write(path);
    const ProjectBundle bundle = readProjectBundle(path);
    EXPECT_EQ(bundle.layers[0].mesh.restVertices, square().vertices);
    EXPECT_EQ(bundle.layers[0].mesh.indices, square().indices);
    // The 1.0 in the list is taken as the integer 1.
    EXPECT_EQ(bundle.layers[0].boundaryIndices, (std::vector{0, 1}));
    EXPECT_EQ(bundle.layers[0].meshPadding, 8);
    EXPECT_FALSE(bundle.layers[0].texture.hash);
    EXPECT_FALSE(bundle.layers[0].hasPixels());
    // Neither layerTranslations nor the empty expressionChannels of this project comes through as
    // a section.
    EXPECT_TRUE(bundle.sections.empty());
}

TEST_F(ProjectBundleTest, RefusesWhatItCannotRead) {
    // Applies one change to a fresh OldBundle, saves it and gives the text of the error, or "read"
    // when it opens. No case sees the change of another.
    const auto refusal = [&](auto change) {
        OldBundle old;
        change(old);
        old.write(path);
        try {
            readProjectBundle(path);
        } catch (const std::exception& error) {
            return std::string(error.what());
        }
        return std::string("read");
    };
    BundleMesh large = square();
    // Two floats per vertex, so this is exactly the limit of 65535 and must still open; the next
    // size has one vertex more.
    large.vertices.resize(2 * 65535);
    EXPECT_EQ(refusal([&](OldBundle& b) { b.entries["meshes/layer_1.bin"] = encodeMesh(large); }), "read");
    large.vertices.resize(2 * 65536);
    EXPECT_EQ(refusal([&](OldBundle& b) { b.entries["meshes/layer_1.bin"] = encodeMesh(large); }),
              "BundleDamagedException: meshes/layer_1.bin has 65536 vertices, more than the editor draws (65535)");
    EXPECT_EQ(refusal([](OldBundle& b) { b.entries.clear(); }), "BundleDamagedException: meshes/layer_1.bin is missing");
    // The last list counts 3 indices, or 12 bytes, of which 11 are left.
    EXPECT_EQ(refusal([](OldBundle& b) { b.entries["meshes/layer_1.bin"].chop(1); }),
              "BundleDamagedException: meshes/layer_1.bin is unreadable (the mesh ends early)");
    EXPECT_EQ(refusal([](OldBundle& b) { b.project["readableFrom"] = "3.5.1"; }), "BundleTooNewException: format 3.5.0");
    // A missing number counts as 0, so "3.5" is no newer than 3.5.0.
    EXPECT_EQ(refusal([](OldBundle& b) { b.project["readableFrom"] = "3.5"; }), "read");
    // Neither part is in the archive, but the unknown name decides: it is told as a bundle that is
    // too new, not as a damaged one. A known part that is missing, as in the next case, is damage.
    EXPECT_EQ(refusal([](OldBundle& b) { b.project["parts"] = {"rig/cages.json", "rig/wings.json"}; }), "BundleTooNewException: format 3.5.0");
    EXPECT_EQ(refusal([](OldBundle& b) { b.project["parts"] = {"rig/cages.json"}; }), "BundleDamagedException: rig/cages.json is missing");
    EXPECT_EQ(refusal([](OldBundle& b) { b.project["parts"] = {"rig/cages.json"}, b.entries["rig/cages.json"] = "[1]"; }),
              "BundleDamagedException: rig/cages.json is unreadable (expected an object, found a list)");
    EXPECT_THAT(refusal([](OldBundle& b) { b.project.erase("psdPath"); }),
                AllOf(HasSubstr("project.json is unreadable ("), HasSubstr("psdPath")));
    EXPECT_THAT(refusal([](OldBundle& b) { b.project["layers"][0]["texWidth"] = "1"; }), HasSubstr("texWidth"));

    writeFileReplacing(path, ZipArchive().toBytes());
    EXPECT_THAT([&] { readProjectBundle(path); }, ThrowsMessage<std::runtime_error>("Invalid bundle: project.json missing"));
    EXPECT_THROW(readProjectBundle(folder.filePath("none")), FileError);
}

TEST_F(ProjectBundleTest, RefusesTextThatWouldTakeAllMemory) {
    ZipArchive archive;
    // The entry claims 1,000 times its packed size, a ratio that deflate can reach, so the ratio
    // alone proves nothing. The claimed length itself has to be refused, and the message shows
    // that it is.
    archive.addDeflated("project.json", {.data = QByteArray(500'000, 'x'), .size = 500'000'000});
    writeFileReplacing(path, archive.toBytes());
    EXPECT_THAT([&] { readProjectBundle(path); }, ThrowsMessage<BundleDamagedException>(HasSubstr("nothing is as long")));
}

TEST_F(ProjectBundleTest, LeavesOutWhatWouldTakeAllMemory) {
    // Claims 2 GB for each entry that uses it. Unlike project.json, these entries can be done
    // without, so the project must open and mark what it lacks.
    const DeflatedBytes huge{.data = QByteArray(2'000'000, 'x'), .size = 2'000'000'000};
    ZipArchive archive;
    archive.addDeflated("cover.png", huge);
    archive.add("depth/manifest.json", "{}");
    archive.addDeflated("depth/layer_1.png", huge);
    archive.add("project.json", R"({"version":"3.5.0","psdPath":"","layers":[{"id":1,"texWidth":1,"texHeight":1}]})");
    archive.addDeflated("meshes/layer_1.bin", huge);
    archive.addDeflated("tracker/keyframes.vframes", huge);
    archive.add("tracker/keyframes_meta.json", "[]");
    writeFileReplacing(path, archive.toBytes());
    const ProjectBundle bundle = readProjectBundle(path);
    EXPECT_TRUE(bundle.cover.isEmpty());
    EXPECT_TRUE(bundle.isDepthDamaged);
    EXPECT_TRUE(bundle.layers.at(0).isMeshLeftOut);
    // Two tracker entries are told as unread, though only one claims too much.
    EXPECT_EQ(bundle.tracker.unread.size(), 2u);
}

TEST_F(ProjectBundleTest, OpensWithoutDamagedDepth) {
    OldBundle old;
    // The manifest is cut short while the picture beside it is present; both are given up
    // together, with one line in the log.
    old.entries["depth/manifest.json"] = "{";
    old.entries["depth/layer_1.png"] = "png";
    old.write(path);
    const ProjectBundle bundle = readProjectBundle(path);
    EXPECT_FALSE(bundle.depthManifest);
    EXPECT_TRUE(bundle.depthMaps.empty());
    ASSERT_EQ(log.size(), 1u);
    EXPECT_TRUE(log[0].startsWith("ProjectBundleService: depth manifest unreadable ("));
}

TEST_F(ProjectBundleTest, OpensWithoutADamagedCover) {
    writeProjectBundle(path, sampleBundle());
    // The cover is stored uncompressed right after its name, so the pattern hits its content. One
    // letter changes and the length doesn't, which leaves all offsets right and only the checksum
    // wrong.
    writeFileReplacing(path, readFile(path).replace("cover.pngcover", "cover.pngc0ver"));
    const ProjectBundle bundle = readProjectBundle(path);
    EXPECT_TRUE(bundle.cover.isEmpty());
    EXPECT_EQ(bundle.layers.size(), 3u);
}

TEST_F(ProjectBundleTest, DamagedFilesDoNoHarm) {
    writeProjectBundle(path, sampleBundle());
    const QByteArray whole = readFile(path);
    const QString damaged = folder.filePath("damaged.qilproject");
    // The fixed seed makes a failing round repeatable.
    std::mt19937 random(3);
    int opened = 0;
    for (int round = 0; round < 500; ++round) {
        QByteArray bytes = whole;
        for (int i = 0; i < 2; ++i) bytes[qsizetype(random() % quint64(bytes.size()))] = char(random());
        // Every third round also loses its end, where a ZIP archive keeps its directory.
        if (round % 3 == 0) bytes.truncate(qsizetype(random() % quint64(bytes.size())));
        QFile::remove(damaged);
        QFile file(damaged);
        file.open(QIODevice::WriteOnly);
        file.write(bytes);
        file.close();
        try {
            // Opening leaves textures compressed and unchecked, so they are inflated here to meet
            // their damage too. Any exception is a fair answer; a crash or a hang is what this
            // test looks for.
            for (const BundleLayerRecord& layer : readProjectBundle(damaged).layers)
                if (layer.hasPixels()) rawBytesOf(layer.texture);
            ++opened;
        } catch (const std::exception&) {
        }
    }
    // If every round opened, the damage would have gone unnoticed throughout.
    EXPECT_LT(opened, 500);
}

TEST_F(ProjectBundleTest, KilledWhileSavingLeavesAWholeFile) {
    ProjectBundle old = sampleBundle();
    ProjectBundle next = sampleBundle();
    next.projectId = "p2";
    next.layers[0].texture = pixels(300, 9);
    // Each bundle is saved once undisturbed to learn its bytes. The old one comes last, so it is
    // what the first round finds.
    writeProjectBundle(path, next);
    const QByteArray nextBytes = readFile(path);
    writeProjectBundle(path, old);
    const QByteArray oldBytes = readFile(path);

    std::mt19937 random(11);
    int replaced = 0;
    for (int round = 0; round < 200; ++round) {
        // The child saves `next`, reports, then saves `old`, and goes on in turn until it is
        // killed. Either content may be there afterwards, but never a mixture or a part.
        killWhileSaving(random, [&] { writeProjectBundle(path, next); }, [&] { writeProjectBundle(path, old); });
        const QByteArray now = readFile(path);
        ASSERT_TRUE(now == oldBytes || now == nextBytes) << "round " << round << ": " << now.size() << " bytes";
        replaced += now == nextBytes;
    }
    // Both outcomes must occur; otherwise the kills all fell on the same side of a replacement and
    // showed little.
    EXPECT_GT(replaced, 0);
    EXPECT_LT(replaced, 200);
}

TEST_F(ProjectBundleTest, TwoProgramsMaySaveAtOnce) {
    ProjectBundle other = sampleBundle();
    other.layers[0].texture = pixels(300, 9);
    writeProjectBundle(path, other);
    const QByteArray otherBytes = readFile(path);
    writeProjectBundle(path, sampleBundle());
    const QByteArray bytes = readFile(path);
    for (int round = 0; round < 50; ++round) {
        // A thread plays the second program. Neither save states a known stamp, so both succeed
        // and the later one to be put in place wins.
        std::thread second([&] { writeProjectBundle(path, other); });
        writeProjectBundle(path, sampleBundle());
        second.join();
        const QByteArray now = readFile(path);
        ASSERT_TRUE(now == bytes || now == otherBytes) << "round " << round;
    }
    // Hidden files are listed as well, because the temporary ones have names that begin with a
    // dot.
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden), QStringList("face.qilproject"));
}

TEST_F(ProjectBundleTest, ReplacesOnlyWhatItsWriterKnows) {
    FileStamp known = writeProjectBundle(path, sampleBundle()).stamp;
    EXPECT_EQ(known, readFileStamp(path));
    std::atomic<int> replaced = 0;
    for (int round = 0; round < 20; ++round) {
        std::vector<std::thread> writers;
        for (int i = 0; i < 3; ++i) {
            writers.emplace_back([&, i] {
                ProjectBundle bundle = sampleBundle();
                // Each writer has a length of its own, from 0 to 59: writer 1 of round 2 gets 7.
                // So no two write the same content.
                bundle.psdPath = QString(round * 3 + i, 'x');
                try {
                    // All three name the same stamp. The first to take the file's place makes that
                    // stamp outdated, and the others must fail.
                    writeProjectBundle(path, bundle, {.isKnown = true, .stamp = known});
                    ++replaced;
                } catch (const FileChangedError& error) {
                    // The error carries the stamp of the file that is there now, not the one the
                    // writer expected.
                    EXPECT_NE(error.present, known);
                }
            });
        }
        // The writers read `known` by reference, so all must be done before it is set anew below.
        for (std::thread& writer : writers) writer.join();
        // The counter runs on through the rounds, so exactly one more writer has succeeded in
        // each.
        ASSERT_EQ(replaced, round + 1);
        known = *readFileStamp(path);
    }
}

TEST_F(ProjectBundleTest, FullDiskKeepsTheOldFile) {
    writeProjectBundle(path, sampleBundle());
    const QByteArray before = readFile(path);
    ProjectBundle large = sampleBundle();
    // 2,000 maps of 100 bytes, stored uncompressed, make 200,000 bytes and go well past the limit
    // of 100,000 set below.
    for (int i = 0; i < 2000; ++i) large.depthMaps[i] = QByteArray(100, 'x');

    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    // Only the soft limit is lowered; with the hard one untouched, the process may raise it again.
    const rlimit tight{100000, usual.rlim_max};
    // Writing past the limit sends SIGXFSZ, which by default ends the process. When it is ignored,
    // the write fails with EFBIG instead.
    const auto usualHandler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &tight);
    EXPECT_THAT([&] { writeProjectBundle(path, large); }, ThrowsMessage<FileError>(HasSubstr(strerror(EFBIG))));
    // Limit and handler belong to the whole process, so they are put back before anything else is
    // checked.
    setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, usualHandler);

    EXPECT_EQ(readFile(path), before);
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden), QStringList("face.qilproject"));
}

TEST(BundleMesh, DropsTrianglesThatPointOutside) {
    BundleMesh mesh = square();
    // Three vertices allow 0 to 2: the first triangle reaches 3, the third has -1, and the last
    // index has no partners. Only 0, 1, 2 remains.
    mesh.indices = {0, 1, 3, 0, 1, 2, -1, 0, 1, 2};
    // Five floats against six: the lists no longer match, so the vertices take the place of the
    // rest vertices.
    mesh.restVertices.pop_back();
    const BundleMesh read = decodeMesh(encodeMesh(mesh), MeshLayout::withRestVertices);
    EXPECT_THAT(read.indices, ElementsAre(0, 1, 2));
    EXPECT_EQ(read.restVertices, read.vertices);
}

TEST(BundleVersion, ComparesThreeNumbers) {
    // Missing numbers are 0, a fourth is ignored, and parts compare as numbers, so 10 is more than
    // 9. "x" counts as 0 and equals "0", while an empty text is older than "1".
    const struct {
        const char *version, *other;
        bool result;
    } cases[] = {{"3.5", "3.5.0", true}, {"3.5.0", "3.5.0.9", true}, {"3.10.0", "3.9.0", true}, {"3.5.0", "3.5.1", false}, {"x", "0", true}, {"", "1", false}};
    for (const auto& [version, other, result] : cases) EXPECT_EQ(versionAtLeast(version, other), result) << version << " " << other;
}

}  // namespace
