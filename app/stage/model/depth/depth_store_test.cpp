/*
 * Checks which bakes the store keeps when others take their place, what the manifest says, and how
 * bake records are read. The short byte texts stand for pictures, as nothing here decodes them.
 */
#include "app/stage/model/depth/depth_store.h"

#include <gmock/gmock.h>

using namespace quillo;

namespace {

DepthBakeInfo bakeOf(const char* encoder) {
    return {.source = "in-app", .matched = 1, .documentLayers = 2, .flavour = "CPU", .encoder = encoder, .workingWidth = 64, .workingHeight = 32, .rangeLow = 0.25, .rangeHigh = 0.5};
}

TEST(DepthStore, KeepsTheBakesOfOtherEncoders) {
    DepthStore store;
    int notices = 0;
    const Subscription listening = store.listen([&] { ++notices; });
    store.applyLoaded({{3, {.png = "a", .sourceHash = "ha"}}}, bakeOf("small"));
    // The same encoder again: the first bake is dropped instead of being cached.
    store.applyLoaded({{3, {.png = "b"}}}, bakeOf("small"));
    EXPECT_FALSE(store.cached("small"));
    store.applyLoaded({{4, {.png = "c"}}}, bakeOf("large"));
    ASSERT_TRUE(store.cached("small"));
    // It is the second "small" bake that was stashed, with picture "b".
    EXPECT_EQ(store.cached("small")->pngs, (std::map<int, QByteArray>{{3, "b"}}));
    // One notice for each applyLoaded(); stashing sends none of its own.
    EXPECT_EQ(notices, 3);

    store.detach();
    EXPECT_TRUE(store.cached("large"));
    EXPECT_FALSE(depthManifestToJson(store));
}

TEST(DepthStore, ManifestTellsHowItWasMade) {
    DepthStore store;
    EXPECT_FALSE(depthManifestToJson(store));
    store.applyLoaded({}, bakeOf("small"));
    EXPECT_FALSE(depthManifestToJson(store)) << "no picture";
    store.applyLoaded({{12, {.sourceHash = "h"}}}, bakeOf("small"));
    const Json manifest = depthManifestToJson(store).value();
    // The canonical text has its keys in alphabetical order, and the layer id 12 becomes a text
    // key.
    EXPECT_EQ(encodeCanonicalJson(manifest),
              R"({"documentLayers":2,"encoder":"small","flavour":"CPU","layers":{"12":{"sourceHash":"h"}},"matched":1,)"
              R"("range":[0.25,0.5],"source":"in-app","unmatched":0,"version":1,"workingSize":[64,32]})");
    // The version and layers in the same object don't disturb the reading.
    EXPECT_EQ(bakeInfoFromJson(manifest), bakeOf("small"));
}

TEST(DepthBakeInfo, PassesOverOddSizes) {
    // One number is no size and null is no range, so both keep their defaults, while 2.9 is cut to
    // 2. A text of the wrong type throws instead.
    const DepthBakeInfo info = bakeInfoFromJson(parseJson(R"({"workingSize":[512],"range":null,"matched":2.9})"));
    EXPECT_EQ(info, DepthBakeInfo{.matched = 2});
    EXPECT_THROW(bakeInfoFromJson(parseJson(R"({"source":1})")), JsonError);
}

}  // namespace
