/*
 * Checks the dump through the C entry point, on files built in memory by ModelFileWriter. Most
 * tests compare whole lines, so they pin the order and spelling of the keys as well as the values.
 * The rest cover what changes with the file version, the order of the chunks, and which faults are
 * refused or shown.
 */
#include "native/core/dump/dump_blob.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <memory>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "native/core/reader/model_file_testing.h"
#include "native/core/reader/sample_rig_testing.h"

namespace Vantor::Core {
namespace {

using testing::HasSubstr;

// The dump, or "refused: " and the message.
std::string dumped(const std::vector<std::uint8_t>& file) {
    // Starts at neither result, so a call that never set it would read as refused.
    std::int32_t ok = -1;
    // The text comes from malloc, so it has to go back through free and not delete.
    const std::unique_ptr<char, decltype(&std::free)> text(
        dumpBlobForCaller(file.data(), static_cast<std::int64_t>(file.size()), &ok), &std::free);
    return (ok == 1 ? "" : "refused: ") + std::string(text.get());
}

// Floats are expected as f and their eight hex digits, so 1 is f3f800000. That keeps values apart
// which decimal text could blur, such as the -0 below, written as f80000000.
TEST(DumpBlob, writesEachKindOfValue) {
    const auto line = [](const auto& record) { return dumped(ModelFileWriter().add(record).bytes); };

    EXPECT_EQ(line(DocRecord{-1, 20}), "DOC {width=-1,height=20}\n");
    EXPECT_EQ(line(BaseRecord{3, {0, 1}}), "BASE{layer=3,deltas=[f00000000,f3f800000]}\n");
    EXPECT_EQ(dumped(ModelFileWriter().add({{1, 1, {255, 0, 0, 255}, {}}}, {{3, 0, 0, 0, 1, 1, false}}).bytes),
              "ATLS{atlases=[{w=1,h=1,colour=[255,0,0,255],depth=[]}],placements=[{layer=3,atlas=0,u0=f00000000,"
              "v0=f00000000,u1=f3f800000,v1=f3f800000,hasDepth=0}]}\n");

    LayerRecord layer;
    // Quote, backslash and newline must be escaped, while the byte 7f and the accented letter pass
    // through as they are.
    layer.name = "a\"b\\c\n\x7fé";
    // The largest unsigned value must not come out as -1.
    layer.texW = 4294967295u;
    layer.rotation = -0.0f;
    layer.opacity = std::numeric_limits<float>::infinity();
    EXPECT_EQ(line(layer),
              "LAYR{id=0,kind=0,name=\"a\\\"b\\\\c\\x0a\x7fé\",x=0,y=0,w=0,h=0,scale=f3f800000,scaleY=f3f800000,"
              "rotation=f80000000,opacity=f7f800000,visible=1,blend=0,tx=f00000000,ty=f00000000,clipTargets=[],"
              "parents=[],members=[],rest=[],uvs=[],indices=[],texW=4294967295,texH=0,texture=[],cageRest=[],basis=[],"
              "nodeRegion=[]}\n");

    ExpressionRecord expression;
    // The keys are out of order and one is negative, and the first list is empty. All of that must
    // survive in the text.
    expression.deltas = {{5, {}}, {-7, {1, 0}}};
    expression.visible = {{2, 255}};
    EXPECT_EQ(line(expression),
              "EXPR{id=\"\",name=\"\",deltas=[5:[],-7:[f3f800000,f00000000]],opacity=[],visible=[{layer=2,value=255}],"
              "blend=[],clips=[],weightCurve=[],opacityCurve=[],visibilityThreshold=f00000000,blendThreshold=f00000000,"
              "clipThreshold=f00000000,pairWeight=[],pairOpacity=[]}\n");

    KernelRecord kernel;
    kernel.features = {"a", "b"};
    EXPECT_THAT(line(kernel), HasSubstr("KERN{source=\"\",features=[\"a\",\"b\"],cloudPoints=0,layout=[],"));
}

TEST(DumpBlob, clipsShowWhatTheirVersionHolds) {
    ClipKeyRecord key;
    key.opacity = 1;
    key.visible = 1;
    // The lane's visible is 0 and the key's is 1, so the expected text shows which of them was
    // written. One record serves both versions.
    key.lanes = {{9, {}, 1, 0, ClipKeyRecord::kUnchanged}};
    const ClipRecord clip{"c", "", 4, true, {}, {key}};
    EXPECT_EQ(dumped(ModelFileWriter(1).add(clip).bytes),
              "CLIP{id=\"c\",name=\"\",layer=4,loop=1,timing=[],keys=[{timeMs=f00000000,easing=0,deltas=[],"
              "opacity=f3f800000,visible=1,blend=-1}]}\n");
    EXPECT_EQ(dumped(ModelFileWriter(2).add(clip).bytes),
              "CLIP{id=\"c\",name=\"\",layer=4,loop=1,timing=[],keys=[{timeMs=f00000000,easing=0,lanes=[{layer=9,"
              "deltas=[],opacity=f3f800000,visible=0,blend=-1}]}]}\n");
}

// Compares only the names of the members, since the values are the defaults and say little about
// the version.
TEST(DumpBlob, physicsShowsWhatItsVersionHolds) {
    PhysicsRecord physics;
    physics.nodes.resize(1);
    const struct {
        std::uint32_t version;
        std::string settings, node;
    } cases[] = {
        {2, "gravity,substeps,speed,bounce,bend,shape", "mass,linkCompliance,speed,bend"},
        {3, "gravity,substeps,mass,drag,stretch,speed,bend,shape", "mass,drag,stretch,speed,bend"},
        {4, "gravity,substeps,mass,drag,stretch,speed,bend,shape,settle", "mass,drag,stretch,speed,bend"},
        {5, "substeps,mass,frequency,damping,sag,linkFrequency,linkDamping,bendFrequency,bendDamping,settle",
         "mass,frequency,damping,sag,linkFrequency,linkDamping,bendFrequency,bendDamping"},
    };
    for (const auto& [version, settings, node] : cases) {
        std::string keys = dumped(ModelFileWriter(version).add(physics).bytes);
        // Cuts each value out, from its equals sign to the first character that can't belong to a
        // number. "layer=0,enabled=1," becomes "layer,enabled,". The hex digits of floats and
        // their leading f are in the set, while brackets are not, so "links=[]" keeps its list as
        // "links[]".
        for (std::size_t value; (value = keys.find_first_of("=")) != std::string::npos;)
            keys.erase(value, keys.find_first_not_of("=-0123456789abcdef", value) - value);
        EXPECT_EQ(keys, "PHYS{layer,enabled," + settings + ",nodes[{rx,ry,fixed," + node +
                            ",links[],anchors[],bx,by,bound[],ownerLayer,ownerCp}]}\n");
    }
}

// EYEP stands after KERN in the expected text although the dispatch tests for it earlier, so the
// order must come from the file.
TEST(DumpBlob, writesALineForEveryChunkInFileOrder) {
    const std::string text = dumped(modelFile(sampleRig()));
    std::string tags;
    // Jumps from line to line and stops when the last newline is also the end of the text, so it
    // relies on each line ending in one. DOC brings its own space, hence the two after it.
    for (std::size_t start = 0; start < text.size(); start = text.find('\n', start) + 1)
        tags += text.substr(start, 4) + " ";
    EXPECT_EQ(tags,
              "DOC  LAYR LAYR LAYR LAYR LAYR LAYR DPTH ATLS BASE TRAN MEMB POSE EXPR EXPR PARM CLIP KERN EYEP PHYS ");
}

// Holds a NaN scale, an index into a mesh without points, a depth map with too few pixels and a
// placement in an atlas that isn't there. The dump must still come out.
TEST(DumpBlob, showsWhatLoadingRefuses) {
    LayerRecord layer;
    layer.scale = std::numeric_limits<float>::quiet_NaN();
    layer.indices = {5};
    EXPECT_THAT(dumped(ModelFileWriter().add(layer).add(DepthRecord{1, 9, 9, {1}}).add({}, {{1, 7}}).bytes),
                testing::AllOf(HasSubstr("scale=f7fc00000"), HasSubstr("w=9,h=9,pixels=[1]"), HasSubstr("atlas=7")));
}

TEST(DumpBlob, failures) {
    EXPECT_EQ(dumped(ModelFileWriter().bytes), "");
    // Neither tag is known: the second one ends in a zero byte where the real one has a space.
    // Both chunks are skipped without an error.
    EXPECT_EQ(dumped(ModelFileWriter().chunk("NEWS", {1}).chunk({"DOC\0", 4}, {}).bytes), "");
    // The DOC chunk is sound, yet its line is missing from the result, because the C entry point
    // returns the message alone.
    EXPECT_EQ(dumped(ModelFileWriter().add(DocRecord{}).chunk("BASE", {1}).bytes), "refused: chunk BASE is malformed");
    // One past the newest version, so the test keeps working when that number goes up.
    constexpr std::uint32_t kNext = kModelFileVersion + 1;
    EXPECT_EQ(dumped(ModelFileWriter(kNext).bytes),
              "refused: runtime blob version " + std::to_string(kNext) + " is not supported");
    EXPECT_EQ(dumped({}), "refused: not a runtime blob (too short)");

    std::int32_t ok = -1;
    // The size is tested before the data is used, so the null pointer does no harm.
    const std::unique_ptr<char, decltype(&std::free)> negative(dumpBlobForCaller(nullptr, -1, &ok), &std::free);
    EXPECT_STREQ(negative.get(), "");
    EXPECT_EQ(ok, 0);
    // Passing no `ok` must work as well.
    std::free(dumpBlobForCaller(nullptr, 0, nullptr));
}

}  // namespace
}  // namespace Vantor::Core
