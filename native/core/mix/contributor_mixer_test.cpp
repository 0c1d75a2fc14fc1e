/*
 * Checks the mixer from outside: how deltas and appearances are blended, when a layer is released,
 * what is refused, which layers are listed and that a steady frame needs no memory. Tables of
 * wishes or looks are turned into contributors with ascending ids, so their order in a case is the
 * order in which the mixer meets them. Outputs are mostly filled with odd values beforehand, so
 * that an unwritten one shows.
 */
#include "native/core/mix/contributor_mixer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "native/core/testing/allocation_count_testing.h"

namespace Vantor::Core {
namespace {

using testing::ElementsAre;
using testing::FloatEq;
using testing::Pointwise;

constexpr std::int32_t kLayer = 5;

// The arguments of setContributor with defaults for the plain case: full weight, the whole layer,
// mixed over the baseline.
struct Wish {
    std::vector<float> deltas;
    float weight = 1;
    std::vector<std::int32_t> regions = {};
    bool replacesBaseline = false;
};

bool set(ContributorMixer& mixer, std::int32_t contributor, const Wish& wish, std::int32_t layer = kLayer) {
    // Halves the size because the deltas are pairs while the mixer counts points.
    return mixer.setContributor(contributor, layer, wish.deltas.data(), std::int32_t(wish.deltas.size() / 2),
                                wish.weight, wish.regions.data(), std::int32_t(wish.regions.size()),
                                wish.replacesBaseline);
}

TEST(ContributorMixer, MixesDeltasOverTheBaseline) {
    // Two cage nodes, the first in region 1 and the second in region 2, unless a case says otherwise.
    const std::vector<float> tens{10, 10, 10, 10}, ones{1, 2, 3, 4}, fours{4, 4, 4, 4};
    // Some results worked out: two at 0.75 count half each, so 4 and 1 give 2.5. In the region in
    // pieces, the baseline has two points but the mix three, so it is dropped and the unreached
    // middle node becomes 0. In place of the baseline, {7, 7} has too few points, so `ones` stands
    // in despite its weight of 0, and half of 1 and of 4 make 2.5.
    const struct {
        const char* name;
        std::vector<Wish> wishes;
        std::vector<float> expected;
        MixResult result = MixResult::mixed;
        std::vector<std::int32_t> regions = {1, 2};
    } cases[] = {
        {"the baseline fills the rest", {{fours, 0.25f}}, {8.5f, 8.5f, 8.5f, 8.5f}},
        {"more than the whole is scaled down", {{fours, 0.75f}, {ones, 0.75f}}, {2.5f, 3, 3.5f, 4}},
        {"weights stay within 0 and 1", {{fours, 1.7f}, {ones, -0.3f}}, fours},
        {"a region", {{fours, 1, {2}}}, {10, 10, 4, 4}},
        {"each region by itself", {{fours, 1, {1, 3}}, {ones, 1, {2}}}, {4, 4, 3, 4}},
        {"no region is reached", {{fours, 1, {7}}}, tens, MixResult::baselineOnly},
        {"a region in pieces", {{{1, 1, 2, 2, 3, 3}, 1, {4}}}, {1, 1, 0, 0, 3, 3}, MixResult::mixed, {4, 2, 4, 4}},
        {"a region beyond the last node", {{fours, 1, {3}}}, tens, MixResult::baselineOnly, {1, 2, 3}},
        {"nodes without a region", {{fours, 1, {-1, 1}}}, {4, 4, 10, 10}, MixResult::mixed, {1}},
        {"another number of nodes", {{{4, 4}, 1}}, tens, MixResult::baselineOnly},
        {"in place of the baseline", {{{7, 7}, 1, {}, true}, {ones, 0, {}, true}, {fours, 0.5f}}, {2.5f, 3, 3.5f, 4}},
        {"only in place of the baseline", {{ones, 0.1f, {}, true}}, ones},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        ContributorMixer mixer;
        mixer.setBaseline(kLayer, tens.data(), 2);
        mixer.setLayerRegions(kLayer, each.regions.data(), std::int32_t(each.regions.size()));
        std::int32_t contributor = 0;
        for (const Wish& wish : each.wishes) EXPECT_TRUE(set(mixer, contributor++, wish));
        // The expected values also set how many points are asked for.
        std::vector<float> mixed(each.expected.size(), -1);
        EXPECT_EQ(mixer.mixDeltas(kLayer, mixed.data(), std::int32_t(mixed.size() / 2)), each.result);
        EXPECT_THAT(mixed, Pointwise(FloatEq(), each.expected));
    }
}

TEST(ContributorMixer, ReleasesALayerOnce) {
    ContributorMixer mixer;
    const float baseline[] = {5, 6};
    mixer.setBaseline(kLayer, baseline, 1);
    float mixed[] = {-1, -1};
    // A baseline alone doesn't drive a layer, so nothing is written.
    EXPECT_EQ(mixer.mixDeltas(kLayer, mixed, 1), MixResult::nothing);

    set(mixer, 3, {{1, 1}});
    EXPECT_EQ(mixer.mixDeltas(kLayer, mixed, 1), MixResult::mixed);
    EXPECT_TRUE(mixer.isDriven(kLayer));
    mixer.removeContributor(3);
    // Still listed without contributors, because it has yet to be released.
    EXPECT_EQ(mixer.touchedLayers(nullptr, 0), 1);
    EXPECT_EQ(mixer.mixDeltas(kLayer, mixed, 1), MixResult::released);
    EXPECT_THAT(mixed, ElementsAre(5, 6));
    EXPECT_EQ(mixer.mixDeltas(kLayer, mixed, 1), MixResult::nothing);

    set(mixer, 3, {{1, 1}});
    mixer.mixDeltas(kLayer, mixed, 1);
    mixer.removeContributorFromLayer(3, kLayer);
    // Takes back the driven mark, so the next mix leaves the values of the last one, 1 and 1,
    // where they are.
    mixer.adopt(kLayer);
    EXPECT_EQ(mixer.mixDeltas(kLayer, mixed, 1), MixResult::nothing);
    EXPECT_THAT(mixed, ElementsAre(1, 1));

    // With the baseline emptied, a release writes zeros.
    mixer.setBaseline(kLayer, nullptr, 0);
    set(mixer, 3, {{1, 1}});
    mixer.mixDeltas(kLayer, mixed, 1);
    mixer.removeContributor(3);
    EXPECT_EQ(mixer.mixDeltas(kLayer, mixed, 1), MixResult::released);
    EXPECT_THAT(mixed, ElementsAre(0, 0));
}

TEST(ContributorMixer, RefusesWhatItCannotMix) {
    ContributorMixer mixer;
    const float delta[] = {1, 1};
    EXPECT_FALSE(mixer.setContributor(1, kLayer, nullptr, 1, 1, nullptr, 0, false));
    EXPECT_FALSE(mixer.setContributor(1, kLayer, delta, 0, 1, nullptr, 0, false));
    EXPECT_FALSE(mixer.setContributor(1, kLayer, delta, 1, NAN, nullptr, 0, false));
    EXPECT_FALSE(mixer.setContributorAppearance(1, kLayer, NAN, {}, false));
    // The refused calls haven't even created a record for the layer.
    EXPECT_FALSE(mixer.baseline(kLayer));
    EXPECT_EQ(mixer.baselineAppearance(kLayer), nullptr);
}

struct Look {
    LayerAppearance appearance;
    float weight = 1;
    bool replacesBaseline = false;
};

// Runs one case: a layer with the baseline appearance and one contributor per look, with ids from
// 0.
void expectLook(const char* name, const LayerAppearance& baseline, const std::vector<Look>& looks,
                const LayerAppearance& expected) {
    SCOPED_TRACE(name);
    ContributorMixer mixer;
    // Values that differ from the expected ones, so that fields left unset by the mix must have
    // been overwritten.
    LayerAppearance mixed{.opacity = 0.123f, .visible = false, .blend = 99};
    mixer.setBaselineAppearance(kLayer, baseline);
    // Without contributors a baseline appearance isn't handed out.
    EXPECT_FALSE(mixer.mixAppearance(kLayer, mixed));
    std::int32_t contributor = 0;
    for (const Look& look : looks)
        mixer.setContributorAppearance(contributor++, kLayer, look.weight, look.appearance, look.replacesBaseline);
    EXPECT_TRUE(mixer.mixAppearance(kLayer, mixed));
    EXPECT_EQ(mixed.opacity.has_value(), expected.opacity.has_value());
    EXPECT_FLOAT_EQ(mixed.opacity.value_or(0), expected.opacity.value_or(0));
    // Opacity was compared with a tolerance above; making it equal here lets the exact comparison
    // judge the other fields.
    mixed.opacity = expected.opacity;
    EXPECT_EQ(mixed, expected);
}

TEST(ContributorMixer, MixesAppearances) {
    using Layers = std::vector<std::int32_t>;
    // The baseline keeps half: 0.5 * 1 + 0.5 * 0.2 = 0.6. Without one, in the next case, the
    // weighted mean is 0.1 / 0.5 = 0.2.
    expectLook("opacity over the baseline's", {.opacity = 1}, {{{.opacity = 0.2f}, 0.5f}}, {.opacity = 0.6f});
    expectLook("opacity without a baseline's", {}, {{{.opacity = 0.2f}, 0.5f}}, {.opacity = 0.2f});
    // Even an empty list of clip targets counts as set, so only the weight of 0 keeps it from
    // winning here.
    expectLook("without weight", {.visible = true, .blend = 1, .clipTargets = Layers{1}},
               {{{.opacity = 0.2f, .visible = false, .blend = 2, .clipTargets = Layers{}}, 0}},
               {.visible = true, .blend = 1, .clipTargets = Layers{1}});
    expectLook("shares count contributors without opacity", {.opacity = 1}, {{{.opacity = 0}}, {{.visible = true}}},
               {.opacity = 0.5f, .visible = true});
    // For `blend`, 2 comes first, 3 only ties with it and 4 is heavier. The third look doesn't set
    // `visible`, so the first one's false stays.
    expectLook("the heaviest decides, the first on ties",
               {.visible = true, .blend = 1, .clipTargets = Layers{1}},
               {{{.visible = false, .blend = 2}, 0.5f}, {{.visible = true, .blend = 3}, 0.5f}, {{.blend = 4}, 0.6f}},
               {.visible = false, .blend = 4, .clipTargets = Layers{1}});
    // The replacement counts in full despite its weight of 0.1. Its empty clip targets override
    // the baseline's, while `visible`, which it leaves unset, comes from the baseline.
    expectLook("in place of the baseline", {.opacity = 1, .visible = true, .clipTargets = Layers{1}},
               {{{.opacity = 0.5f, .clipTargets = Layers{}}, 0.1f, true}, {{.blend = 3}, 0.2f}},
               {.opacity = 0.5f, .visible = true, .blend = 3, .clipTargets = Layers{}});
}

TEST(ContributorMixer, ForgetsALayer) {
    ContributorMixer mixer;
    for (const std::int32_t layer : {8, 2, 4}) set(mixer, 1, {{1, 1}}, layer);
    const float baseline[] = {1, 1};
    // Layer 3 has only a baseline, so it is known but never listed as touched.
    mixer.setBaseline(3, baseline, 1);
    std::int32_t touched[3] = {};
    // Room for two: the ids 2 and 4 are written, the third place stays 0, and the full count of 3
    // is still returned.
    EXPECT_EQ(mixer.touchedLayers(touched, 2), 3);
    EXPECT_THAT(touched, ElementsAre(2, 4, 0));
    mixer.removeLayer(2);
    EXPECT_EQ(mixer.touchedLayers(touched, 3), 2);
    EXPECT_THAT(touched, ElementsAre(4, 8, 0));
    mixer.clear();
    EXPECT_EQ(mixer.touchedLayers(touched, 3), 0);
    EXPECT_FALSE(mixer.baseline(3));
}

// What a tracker does: every expression is taken away and set again at each frame.
TEST(ContributorMixer, DrivesAFrameWithoutAllocating) {
    ContributorMixer mixer;
    const Wish wish{{1, 2, 3, 4}, 0.5f, {1}};
    const LayerAppearance look{.opacity = 0.5f, .visible = true, .clipTargets = {{1, 2}}};
    const std::int32_t regions[] = {1, 2};
    std::vector<float> mixed(4);
    LayerAppearance appearance;
    for (std::int32_t layer = 0; layer < 3; ++layer) {
        mixer.setLayerRegions(layer, regions, 2);
        // Contributor 100 is never removed, since a removal would give up the memory of its clip
        // targets.
        mixer.setContributorAppearance(100, layer, 1, look, false);
    }
    const auto frame = [&] {
        for (std::int32_t contributor = 0; contributor < 4; ++contributor) {
            mixer.removeContributor(contributor);
            for (std::int32_t layer = 0; layer < 3; ++layer) set(mixer, contributor, wish, layer);
        }
        for (std::int32_t layer = 0; layer < 3; ++layer) {
            mixer.mixDeltas(layer, mixed.data(), 2);
            mixer.mixAppearance(layer, appearance);
        }
    };
    // Two rounds to warm up: the first creates the records, and only the second has any to remove,
    // which is when the list of parked ones first grows.
    frame();
    frame();
    const long before = allocationCount;
    frame();
    EXPECT_EQ(allocationCount, before);
    // Four contributors at 0.5 sum to 2 and count a quarter each, which gives back 1, 2. Nobody
    // acts on region 2 and there is no baseline, so the second node is 0.
    EXPECT_THAT(mixed, ElementsAre(1, 2, 0, 0));
    EXPECT_EQ(appearance.clipTargets, look.clipTargets);
}

}  // namespace
}  // namespace Vantor::Core
