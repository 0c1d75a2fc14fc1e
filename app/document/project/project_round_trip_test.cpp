// Whole documents become project files and come back.

#include <limits>
#include <random>

#include <QCoroTask>
#include <QFileInfo>
#include <QTemporaryDir>
#include <gmock/gmock.h>
#include <sys/mount.h>

#include "app/base/files.h"
#include "app/base/log.h"
#include "app/base/task_testing.h"
#include "app/document/project/full_document_testing.h"
#include "app/document/project/open_project.h"
#include "app/document/project/save_project.h"
#include "app/files/bundle/bundle_format.h"
#include "app/files/bundle/killed_save_testing.h"
#include "app/files/depth/depth_maps.h"
#include "app/rig/commands/layer_removal.h"
#include "app/rig/model/live/pose_layer_registry.h"

using namespace quillo;
using namespace quillo::full_document;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Loads a bundle into an editor for the tests. After openProject it sets the file state (artwork
// path, project ids, cover) and the depth maps by hand, so a later save writes them again. A
// bundle without a layer tree opens with an empty LayerDocument; a test that needs artwork there
// calls openProject itself.
void open(TestEditor& editor, const ProjectBundle& bundle) {
    auto tree = layerTreeOf(bundle);
    openProject(editor.document, editor.pixels, editor.sections, bundle, tree ? std::move(*tree) : LayerDocument{});
    auto& files = editor.document.part<DocumentFileState>();
    files.artworkPath = bundle.psdPath;
    files.projectId = bundle.projectId.value_or(QString());
    files.cloudProjectId.set(bundle.cloudProjectId);
    files.cover.set(bundle.cover);
    // A bundle without a depth manifest leaves the editor's DepthStore as it was.
    if (bundle.depthManifest)
        finish(installBundleDepthMaps(editor.document.part<DepthStore>(), *bundle.depthManifest, bundle.depthMaps));
}

/// As it would come back from the file.
ProjectBundle finished(ProjectBundle bundle) {
    // std::exchange empties lateSections and hands over the old lists for the loop, so the result
    // carries its records only as JSON. A late list replaces a section that already has its key.
    for (const auto& [key, list] : std::exchange(bundle.lateSections, {})) bundle.sections[key] = madeJson(list);
    return bundle;
}

// The short way round: the content of an editor as a reader would get it, with no file written.
ProjectBundle contentOf(TestEditor& editor) {
    return finished(collectBundleContent(editor.document, editor.pixels, editor.sections).bundle);
}

// Gives each test a filled editor, a project path in a folder of its own and the captured log. The
// order of the members matters: path is built from folder, and log outlives editor, which is
// destroyed first.
class ProjectRoundTrip : public testing::Test {
protected:
    ProjectRoundTrip() {
        // The sink captures this, so the destructor has to clear it before the log vector is gone.
        setLogSink([this](const QString& line) { log.push_back(line); });
        fillDocument(editor);
    }
    ~ProjectRoundTrip() override { setLogSink({}); }

    // Writes the collected bundle with its late sections still unmade, unlike contentOf.
    void save(TestEditor& from) {
        writeProjectBundle(path, collectBundleContent(from.document, from.pixels, from.sections).bundle);
    }

    QTemporaryDir folder;
    QString path = folder.filePath("face.qilproject");
    std::vector<QString> log;
    TestEditor editor;
};

// Compares bytes, so a record that is dropped, reordered or rounded on the way through an editor
// shows up even if no expectation names it.
TEST_F(ProjectRoundTrip, SavesToTheSameBytesAfterOpening) {
    save(editor);
    const QByteArray first = readFile(path);

    const ProjectBundle bundle = readProjectBundle(path);
    // Collects the section keys that a current project should have: four named here and those of
    // the part table, less the ones that only older or other projects hold. Requiring content
    // under each of them keeps the byte comparison from passing merely because a section was empty
    // on both sides.
    std::set<std::string> keys{"docTree", "editorGroups", "layerAppearance", "layerTranslations"};
    for (const bundle::Part& part : bundle::kPartTable) keys.insert(part.keys.begin(), part.keys.end());
    for (const char* old : {"poseCorrections", "expressionChannels", "snapshots"}) keys.erase(old);
    keys.erase("kernelFaces");  // only in projects without pairs
    for (const std::string& key : keys)
        EXPECT_FALSE(bundle.sections.value(key, Json()).empty()) << "the test's document lacks " << key;
    EXPECT_EQ(bundle.layers.size(), 5u);

    TestEditor other;
    open(other, bundle);
    save(other);
    // Compared inside EXPECT_TRUE because EXPECT_EQ would print both files on a failure. The
    // canonical JSON on the next line gives a readable difference instead.
    EXPECT_TRUE(readFile(path) == first);
    EXPECT_EQ(encodeCanonicalJson(contentOf(other).sections), encodeCanonicalJson(contentOf(editor).sections));

    // Spot checks on the opened document itself, which two equal files would not prove. A new
    // layer id has to lie above kHead, or a new layer could take the id of an existing one.
    EXPECT_EQ(other.document.layers.looks().blendModeOf(kEye).value(), LayerBlendMode::screen);
    EXPECT_FALSE(other.document.layers.looks().flagOf(kGroup, true).value());
    EXPECT_GT(other.document.layers.newLayerId(), kHead);

    // The editor already holds the same document here. Records that were added to the old ones
    // instead of replacing them would change the bytes.
    open(other, readProjectBundle(path));  // over an open document
    save(other);
    EXPECT_TRUE(readFile(path) == first);
}

// A bundle has to stay as it was collected, although its late sections are still lists and not yet
// JSON. The test edits the document after collecting, destroys the editor, and only then writes;
// the file must still equal the first one.
TEST_F(ProjectRoundTrip, LaterEditsStayOutOfAFileBeingWritten) {
    save(editor);
    const QByteArray before = readFile(path);
    ProjectBundle bundle;
    {
        TestEditor closed;
        open(closed, readProjectBundle(path));
        bundle = collectBundleContent(closed.document, closed.pixels, closed.sections).bundle;
        // Clears the deltas of the pose keyframes, which would reach the file if the bundle shared
        // them with the live store.
        closed.document.part<PoseKeyframeStore>().updateAll([](int, PoseKeyframe& keyframe) {
            keyframe.deltas.clear();
            return true;
        });
    }
    writeProjectBundle(path, std::move(bundle));
    EXPECT_TRUE(readFile(path) == before);
}

// The filled document has a look that says screen for kEye. With the looks cleared, opening must
// give multiply and not a general default such as normal.
TEST_F(ProjectRoundTrip, AnUntouchedLayerKeepsItsBlendMode) {
    editor.document.layers.looks().clearAll();
    TestEditor other;
    open(other, contentOf(editor));
    EXPECT_EQ(other.document.layers.looks().blendModeOf(kEye).value(), LayerBlendMode::multiply);
}

// Deleting kFace must also remove it from records that refer to it by id: clip targets,
// calibration pairs and captured keyframes. Otherwise a new layer that gets the same id would
// inherit them.
TEST_F(ProjectRoundTrip, NothingWaitsForTheNextLayerWithTheIdOfADeletedOne) {
    DeleteLayerCommand(editor.document, editor.pixels, kFace).apply();
    TestEditor other;
    open(other, contentOf(editor));
    EXPECT_THAT(other.document.layers.looks().clipTargetsOf(kEye).value(), ElementsAre(kMouth));
    EXPECT_TRUE(other.document.part<CalibrationPairs>().pairs()[0].layerCageDeltas.empty());
    EXPECT_TRUE(other.document.part<MocapLibrary>().data().keyframes[0].cagePose->layerCageDeltas.empty());
}

// Follows a save, an edit and an autosave, then recovers from the autosave together with the
// project file.
TEST_F(ProjectRoundTrip, AutosavesHoldOnlyChangedTextures) {
    auto& files = editor.document.part<DocumentFileState>();
    const ProjectContent saved = collectBundleContent(editor.document, editor.pixels, editor.sections);
    // The three textures are those of kFace, kEye and kMouth, compared one by one at the end.
    EXPECT_EQ(saved.pixels.size(), 3u);
    writeProjectBundle(path, saved.bundle);
    // The edit comes after collecting, so it is not in the file. markSaved gets the edit count
    // from the moment of collecting, and therefore the document must still ask for an autosave.
    files.markModified();  // while the file was written
    // From here on, collecting with changedTexturesOnly can tell the pixel records that the file
    // holds from newer ones.
    files.rememberSavedPixels(saved.pixels);
    files.markSaved(saved.edits);
    EXPECT_TRUE(valueOf(files.needsAutosave()));

    // A new record for one layer, 16 by 16 pixels at 4 bytes each, or 1024 bytes. It is the only
    // one that the autosave should carry.
    editor.pixels.put(kMouth, QByteArray(4 * 16 * 16, 'm'), 16, 16);
    const BundleSaveOptions options{
        .includeTextures = false, .includeMocap = false, .changedTexturesOnly = true, .recoveryOf = FileStamp{1, 2}};
    const ProjectContent autosave = collectBundleContent(editor.document, editor.pixels, editor.sections, options);
    ASSERT_EQ(autosave.pixels.size(), 1u);
    EXPECT_TRUE(autosave.pixels.contains(kMouth));
    EXPECT_TRUE(autosave.bundle.tracker.isEmpty());
    // Without mocap the tracker data stays at its default and the calibration section is written
    // as an empty array.
    EXPECT_TRUE(autosave.bundle.sections["calibrationPairs"].empty());

    ProjectBundle recovered = finished(autosave.bundle);
    // The autosave names the layers but has no bytes for the unchanged ones. The returned set
    // holds those taken from the project file; kMouth is missing from it because the autosave's
    // newer picture must win.
    EXPECT_EQ(fillMissingTextures(recovered, readBundleTextures(path)), (std::set{kFace, kEye}));
    TestEditor other;
    open(other, recovered);
    for (const int layer : {kFace, kEye, kMouth})
        EXPECT_EQ(rawBytesOf(other.pixels.get(layer)->pixels()), rawBytesOf(editor.pixels.get(layer)->pixels()));
    EXPECT_EQ(derivedWorkingResolution(other.document.layers, other.pixels), 2) << "the eye's 8 of 16 pixels";
}

// Tries the four combinations of older or current, autosave or project. Only an older autosave may
// have its cage offsets on kHead dropped as a turned head; in the other three cases they are
// sculpting and have to survive as a residual.
TEST_F(ProjectRoundTrip, OnlyOlderAutosavesMayHaveATurnedHead) {
    editor.document.part<MeshStore>().setCageDeltas(QStringLiteral("cage_%1").arg(kHead), std::vector<QPointF>(4, {5, 0}));
    for (const bool isOlder : {false, true})
        for (const bool isAutosave : {false, true}) {
            ProjectBundle bundle = contentOf(editor);
            // A missing poseLayersAtRest section is what marks a bundle as older, and recoveryOf
            // is what marks it as an autosave.
            if (isOlder) bundle.sections.erase("poseLayersAtRest");
            if (isAutosave) bundle.recoveryOf = FileStamp{1, 2};
            TestEditor other;
            open(other, bundle);
            const bool isSculpted = other.document.part<PoseLayerRegistry>().residualOf(kHead);
            EXPECT_EQ(isSculpted, !(isOlder && isAutosave));
            // The two stores must agree: a head with a residual is not at rest, and one without it
            // is.
            EXPECT_EQ(other.document.part<MeshStore>().isLayerAtRest(kHead), !isSculpted);
        }
}

// Puts NaN or infinity into several kinds of records, then requires that saving succeeds, that the
// file opens, and that the replaced values are usable.
TEST_F(ProjectRoundTrip, BadNumbersDontKeepAnybodyFromSaving) {
    const double bad = std::numeric_limits<double>::quiet_NaN(), endless = std::numeric_limits<double>::infinity();
    DocumentState& document = editor.document;
    document.layers.layerNodeById(kFace)->opacity = bad;
    document.layers.looks().offsetOf(kFace).set({bad, 1});
    // Two of the eight numbers are bad, the x of the first point and the y of the last, which
    // gives the 2 in the expected log line. The bad numbers in other records don't count as cages.
    document.part<MeshStore>().setCageDeltas("cage_2", {{bad, 0}, {}, {}, {0, endless}});
    document.part<ExpressionList>().update("smile", [&](ExpressionKeyframe& e) {
        e.deltas.set(kFace, {{1, bad}, {}, {}, {}}), e.appearance.opacity.set(kFace, bad);
    });
    document.part<PhysicsModelStore>().update(kFace, [&](PhysicsModel& model) { model.params->mass = endless; });
    document.part<SavedKernelFit>().values[0] = float(bad);
    document.part<MocapLibrary>().update([&](TrackerDataSet& data) {
        const TrackerFrame frame{.points = {{bad, 0, 0}}};
        data.snapshots.push_back(frame);
        data.keyframes[0].tracking.frame = frame;
        data.keyframes[0].cagePose->layerCageDeltas.set(kFace, {{bad, 1}});
        data.keyframes[0].rigState->layers.get(kFace)->scale = bad;
    });
    // Drops earlier lines, so the message can only come from this save.
    log.clear();
    save(editor);
    EXPECT_THAT(log, Contains("ProjectBundleService: 2 numbers in cages are not finite and were replaced"));

    TestEditor other;
    open(other, readProjectBundle(path));
    // What replaces a bad number depends on the field: 1 for opacity and mass, 0 for a cage
    // offset.
    EXPECT_EQ(other.document.layers.layerNodeById(kFace)->opacity, 1) << "0 would hide it";
    // The fallback is 0, so an opacity that was lost instead of replaced fails here too.
    EXPECT_EQ(other.document.part<ExpressionList>().findById("smile")->appearance.opacity.valueOr(kFace, 0), 1);
    EXPECT_EQ(other.document.part<PhysicsModelStore>().modelOfLayer(kFace)->params->mass, 1);
    EXPECT_EQ(other.document.part<MeshStore>().firstCageOfLayer(kFace)->controlDeltas()[3], QPointF());
}

// A layer may come with more than one cage in a file, but is left with one after opening. The two
// points of the extra cage go behind the four of cage_2, so each list of offsets for kFace must
// grow from 4 to 6 or it would no longer match the cage.
TEST_F(ProjectRoundTrip, SeveralCagesOfALayerBecomeOne) {
    Cage second("extra", kFace, {{50, 50}, {60, 50}}, {{0, 1}}, {}, {}, {{5, 5}, {6, 6}});
    ProjectBundle bundle = contentOf(editor);
    // Added as JSON, behind the cages that the document wrote itself.
    bundle.sections["cages"].push_back(second.toJson());
    log.clear();
    TestEditor other;
    open(other, bundle);
    EXPECT_THAT(log, Contains("loadProject: layer 2: 1 cages merged into cage_2"));

    DocumentState& document = other.document;
    EXPECT_EQ(document.part<MeshStore>().cagesOfLayer(kFace).size(), 1u);
    // The extra cage's own offsets are expected at the end of the expression, pose, calibration
    // and captured lists as well, not zeros.
    const std::vector<QPointF> tail{{5, 5}, {6, 6}};
    const auto expectExtended = [&](const std::vector<QPointF>& deltas) {
        // ASSERT_EQ leaves only this lambda, which is enough to keep the indices 4 and 5 within
        // the list.
        ASSERT_EQ(deltas.size(), 6u);
        EXPECT_EQ((std::vector{deltas[4], deltas[5]}), tail);
    };
    expectExtended(*document.part<ExpressionList>().findById("smile")->deltas.get(kFace));
    expectExtended(*document.part<PoseKeyframeStore>().keyframesOf(kHead)[1].overrides.get(kFace));
    expectExtended(document.part<MeshStore>().firstCageOfLayer(kFace)->ownDeltas());
    expectExtended(*document.part<CalibrationPairs>().pairs()[0].layerCageDeltas.get(kFace));
    expectExtended(*document.part<MocapLibrary>().data().keyframes[0].cagePose->layerCageDeltas.get(kFace));
    EXPECT_EQ(document.part<PoseKeyframeStore>().keyframesOf(kHead)[1].deltas.size(), 4u) << "of another layer";
}

// Without docTree the tree has to come from the artwork, while the bundle's layer records decide
// which image layers remain. Old snapshots and pose corrections are converted into expressions and
// pose overrides.
TEST_F(ProjectRoundTrip, OlderProjectsTakeTheirLayersFromTheArtwork) {
    ProjectBundle bundle = contentOf(editor);
    bundle.sections.erase("docTree");
    // kMouth is still in the artwork below, but no longer has a record in the bundle, so it must
    // not appear in the opened tree.
    std::erase_if(bundle.layers, [](const BundleLayerRecord& layer) { return layer.layerId == kMouth; });
    bundle.sections["snapshots"] = parseJson(R"([{"name":"Old face","layerCageDeltas":{"2":[[1,2]]}}])");
    bundle.sections["poseCorrections"] =
        parseJson(R"([{"pose":40,"child":2,"corrections":[{"dir":[-0.51,0.1],"residual":[[9,9]]}]}])");
    ASSERT_FALSE(layerTreeOf(bundle));

    // Layers are pushed one by one because unique_ptr can't be copied out of a braced list.
    LayerList children;
    children.push_back(std::make_unique<ImageLayer>(LayerFields{.id = kMouth}, true));
    LayerDocument artwork{.width = 64, .height = 48};
    artwork.rootLayers.push_back(std::make_unique<GroupLayer>(LayerFields{.id = kGroup}, std::move(children)));
    artwork.rootLayers.push_back(std::make_unique<ImageLayer>(LayerFields{.id = kFace}, true));
    TestEditor other;
    // Called directly, since the open helper would pass an empty document here instead of the
    // artwork.
    openProject(other.document, other.pixels, other.sections, bundle, std::move(artwork));

    std::vector<int> ids;
    forEachLayer(other.document.layers.document()->rootLayers,
                 [&](const LayerNode& layer) { ids.push_back(layer.id); });
    // kUnified and kHead are not in the artwork and come from the bundle, ahead of the artwork's
    // layers. kGroup stays although its only child was dropped. kEye is missing because the
    // artwork lacks it.
    EXPECT_THAT(ids, ElementsAre(kUnified, kHead, kGroup, kFace));
    EXPECT_EQ(other.document.part<ExpressionList>().expressions().back().name, "Old face");
    // The correction for layer 2 under pose 40 ends up as the override of kFace in the second
    // keyframe of kHead, with its single point unchanged.
    EXPECT_EQ(*other.document.part<PoseKeyframeStore>().keyframesOf(kHead)[1].overrides.get(kFace),
              (std::vector<QPointF>{{9, 9}}));
}

TEST_F(ProjectRoundTrip, DamagedRecordsAreRefusedWithTheirName) {
    // Returns the message of the refusal, or "opened" when there was none. Any other type of
    // exception passes through and fails the test. Reading the layer tree happens inside open, so
    // a damaged docTree is caught here too.
    const auto refusal = [&](auto change) {
        ProjectBundle bundle = contentOf(editor);
        change(bundle.sections);
        TestEditor other;
        try {
            open(other, bundle);
        } catch (const BundleDamagedException& error) {
            return error.message().toStdString();
        }
        return std::string("opened");
    };
    EXPECT_THAT(refusal([](Json& s) { s["layerAppearance"]["2"] = 5; }), HasSubstr("layerAppearance is unreadable ("));
    EXPECT_THAT(refusal([](Json& s) {
                    s["layerAppearance"]["2"]["c"] = {1, "2"};
                }),
                HasSubstr("layerAppearance is unreadable ("));
    EXPECT_THAT(refusal([](Json& s) {
                    s["layerTranslations"]["x"] = {1, 2};
                }),
                HasSubstr("layerTranslations is unreadable ("));
    EXPECT_THAT(refusal([](Json& s) { s["poseKeyframes"][0].erase("poseLayerId"); }),
                HasSubstr("poseKeyframes is unreadable ("));
    EXPECT_THAT(refusal([](Json& s) { s["docTree"]["width"] = "wide"; }), HasSubstr("docTree is unreadable ("));
    // Some damage is tolerated: an entry for layer 99, which the document doesn't have, and an
    // opacity of the wrong type. Neither may keep the project from opening.
    EXPECT_EQ(refusal([](Json& s) { s["layerAppearance"]["99"] = 5, s["layerAppearance"]["2"]["o"] = "x"; }), "opened");
}

// Older spellings must still be understood. For layer 2, "l" false means light off, a single
// number in "c" becomes a list of one, and the unknown blend mode "?" becomes normal. For layer 3,
// true means lit. The unknown light "glow" of layer 7 also ends as lit.
TEST_F(ProjectRoundTrip, AppliesOldLooks) {
    ProjectBundle bundle = contentOf(editor);
    bundle.sections["layerAppearance"] =
        parseJson(R"({"2":{"l":false,"c":7,"b":"?"},"3":{"l":true,"s":2,"rot":1.5},"7":{"l":"glow","c":[]}})");
    TestEditor other;
    open(other, bundle);
    auto& looks = other.document.layers.looks();
    EXPECT_EQ(looks.lightModeOf(kFace).value(), LayerLight::off);
    EXPECT_THAT(looks.clipTargetsOf(kFace).value(), ElementsAre(7));
    EXPECT_EQ(looks.blendModeOf(kFace).value(), LayerBlendMode::normal);
    EXPECT_EQ(looks.lightModeOf(kEye).value(), LayerLight::lit);
    EXPECT_EQ(looks.lightModeOf(kMouth).value(), LayerLight::lit);
    // Scale and rotation from the old record go to the layer node, not to the looks.
    EXPECT_EQ(other.document.layers.layerNodeById(kEye)->scale, 2);
    EXPECT_EQ(other.document.layers.layerNodeById(kEye)->rotation, 1.5);
}

/// Every value below a place in a JSON tree.
void collect(Json& value, std::vector<Json*>& values) {
    // The value itself comes first, so the list is never empty. The pointers hold only until the
    // tree changes, which is why the caller collects anew for each damage.
    values.push_back(&value);
    if (value.is_structured())
        for (Json& element : value) collect(element, values);
}

// What opens can be saved and opened again.
TEST_F(ProjectRoundTrip, DamagedRecordsDoNoHarm) {
    // Each round damages a copy of this bundle. A round passes if opening is refused with
    // BundleDamagedException, or if the opened document can be used, saved and opened again. Any
    // other exception fails the test.
    const ProjectBundle whole = contentOf(editor);
    // Values of each JSON type, with the limits of int, one number far beyond them, the largest
    // 64-bit integer, and a cage name where something else may be expected.
    const std::vector<Json> strange = {
        nullptr,       true,           -1,     2147483647,           -2147483648LL, 1e300, 0.5, "", "cage_2",
        Json::array(), Json::object(), {0, 1}, 9223372036854775807LL};
    // A constant seed repeats the same damage in each run. The standard defines the output of
    // mt19937, and taking a remainder avoids distributions, whose results differ between
    // libraries.
    std::mt19937 random(5);
    const auto pick = [&](std::size_t size) { return std::size_t(random() % size); };
    int opened = 0;
    for (int round = 0; round < 1000; ++round) {
        ProjectBundle bundle = whole;
        for (int i = 0; i < 1 + round % 3; ++i) {
            // One to three damages per round. Each also gives some layer record an id from 0 to 7,
            // so ids can collide or name a layer that isn't there.
            bundle.layers[pick(bundle.layers.size())].layerId = int(pick(8));
            std::vector<Json*> values;
            auto section = std::next(bundle.sections.begin(), std::ptrdiff_t(pick(bundle.sections.size())));
            collect(section.value(), values);
            Json& value = *values[pick(values.size())];
            // Half of the non-empty containers lose an element; anything else is overwritten. The
            // check for empty also keeps pick from dividing by zero.
            if (value.is_structured() && !value.empty() && random() % 2) {
                value.erase(std::next(value.begin(), std::ptrdiff_t(pick(value.size()))));
            } else {
                value = strange[pick(strange.size())];
            }
        }
        TestEditor other;
        std::optional<QString> refusal;
        try {
            open(other, bundle);
        } catch (const BundleDamagedException& error) {
            refusal = error.message();
        }
        if (refusal) continue;
        ++opened;
        // The outlines are thrown away. Computing them shows that the geometry of an opened
        // document can be used at all.
        forEachLayer(other.document.layers.document()->rootLayers, [](const LayerNode& layer) { layer.outline(); });
        TestEditor again;
        ASSERT_NO_THROW(open(again, contentOf(other))) << jsonText(bundle.sections).toStdString();
    }
    // Both outcomes have to be common enough to mean something: at least 101 rounds that opened
    // and 51 that were refused.
    EXPECT_GT(opened, 100);
    EXPECT_LT(opened, 950);
}

// A save that is killed at a random moment must leave one of two complete files, never a mixture
// or a part.
TEST_F(ProjectRoundTrip, KilledWhileSavingLeavesAWholeProject) {
    // The bundles come from contentOf and the expected bytes from save, so the comparison relies
    // on both ways writing identical files.
    ProjectBundle old = contentOf(editor);
    save(editor);
    const QByteArray oldBytes = readFile(path);
    editor.document.part<ClipStore>().clear();
    // A picture of 360000 raw bytes makes the second project clearly different from the first.
    editor.pixels.put(kFace, QByteArray(4 * 300 * 300, 'f'), 300, 300);
    ProjectBundle next = contentOf(editor);
    save(editor);
    const QByteArray nextBytes = readFile(path);

    std::mt19937 random(17);
    int replaced = 0;
    for (int round = 0; round < 200; ++round) {
        killWhileSaving(random, [&] { writeProjectBundle(path, old); }, [&] { writeProjectBundle(path, next); });
        const QByteArray now = readFile(path);
        ASSERT_TRUE(now == oldBytes || now == nextBytes) << "round " << round << ": " << now.size() << " bytes";
        replaced += now == oldBytes;
    }
    // Both files must turn up among the 200 rounds, or the kills would have tested only one
    // outcome.
    EXPECT_GT(replaced, 0);
    EXPECT_LT(replaced, 200);
}

TEST_F(ProjectRoundTrip, AFullDiskKeepsTheOldProject) {
    const QByteArray disk = folder.filePath("disk").toLocal8Bit();
    QDir().mkpath(folder.filePath("disk"));
    // Mounts a file system of 64 KiB in memory. Without the right to mount, the test is skipped.
    if (mount("tmpfs", disk, "tmpfs", 0, "size=64k") != 0) GTEST_SKIP() << "only root can make a small disk";
    // Changing the fixture's path makes save write to the small disk. The filled document still
    // has to fit there.
    path = folder.filePath("disk/face.qilproject");
    save(editor);
    const QByteArray before = readFile(path);
    // Random bytes hardly compress, so these 160000 can't fit into 65536. A picture of one colour
    // might.
    QByteArray noise(4 * 200 * 200, 0);
    std::mt19937 random(1);
    for (char& byte : noise) byte = char(random());
    editor.pixels.put(kFace, noise, 200, 200);

    // If nothing is thrown, failure stays empty and the check for the system's message fails.
    std::string failure;
    try {
        save(editor);
    } catch (const FileError& error) {
        failure = error.what();
    }
    EXPECT_THAT(failure, HasSubstr(strerror(ENOSPC)));
    EXPECT_TRUE(readFile(path) == before);
    // The failed save must not leave a partial file beside the project.
    EXPECT_THAT(QDir(folder.filePath("disk")).entryList(QDir::Files), ElementsAre("face.qilproject"));
    // A lazy unmount works even if something still uses the disk, and lets the temporary folder be
    // removed.
    umount2(disk, MNT_DETACH);
}

}  // namespace
