/*
 * Checks how cages, model records and flat arrays turn into soft bodies. Most cage cases build a
 * straight row of nodes with row(), change a few physics values, pass the record to bodyFromRecord
 * and read links, bends, nodes and anchors back from the body. The array cases send data through
 * bodyFromArrays and writeBodyArrays, or check what buildFromCageArrays refuses. The expected
 * numbers depend on defaults of the record and of XpbdSettings, so changing a default breaks cases
 * here.
 */
#include "native/core/softbody/cage_body.h"

#include <gmock/gmock.h>

#include <limits>
#include <numbers>
#include <stdexcept>
#include <utility>

#include "native/core/reader/model_data.h"
#include "native/core/softbody/body_arrays.h"

namespace Vantor::Core {
namespace {

using testing::ElementsAre;
using testing::Pair;

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();
constexpr float kInfinity = std::numeric_limits<float>::infinity();

// Nodes at (10 i, 0), each with its neighbours, no physics values of their own.
PhysicsRecord row(std::vector<std::vector<std::int32_t>> neighbours) {
    PhysicsRecord record;
    for (auto& links : neighbours) {
        PhysicsNodeRecord node;
        // The size is read before the push, so the first node stands at 0, the next at 10, the
        // third at 20.
        node.rx = 10 * float(record.nodes.size());
        node.links = std::move(links);
        record.nodes.push_back(node);
    }
    return record;
}

template <class Joint>
std::vector<std::pair<int, int>> pairsOf(std::span<const Joint> joints) {
    std::vector<std::pair<int, int>> pairs;
    for (const Joint& joint : joints) pairs.emplace_back(joint.a, joint.b);
    return pairs;
}

// A link comes from the end with the lower index: 4 names 1, 3 and 0 but gets none, and 2 naming 3
// twice gives two links. Bends join pairs of a node's distinct neighbours in rising order, the
// node itself included if it is named, so node 2 bends (2, 3), (2, 4) and (3, 4). The indices -1
// and 99 drop out.
TEST(CageBody, linksAndBendsComeFromTheNeighbours) {
    const XpbdBody body = bodyFromRecord(row({{}, {0}, {3, 4, 3, 2, -1, 99}, {}, {1, 3, 1, 0}}));
    EXPECT_THAT(pairsOf(body.links()), ElementsAre(Pair(2, 3), Pair(2, 4), Pair(2, 3)));
    EXPECT_THAT(pairsOf(body.bends()),
                ElementsAre(Pair(2, 3), Pair(2, 4), Pair(3, 4), Pair(0, 1), Pair(0, 3), Pair(1, 3)));
    EXPECT_EQ(body.bends()[4].centre, 4);
    // Nodes 0 and 3 stand at x = 0 and x = 30.
    EXPECT_EQ(body.bends()[4].restDistance, 30);
}

TEST(CageBody, frequenciesBecomeCompliances) {
    struct Case {
        float linkFrequency, bendFrequency, linkCompliance, bendCompliance;
    };
    // Compliance is 1 / (mass * omega²). Two masses of 1 against each other count as 1/2, so at 1
    // Hz it is 2 / (4 pi²), about 0.051, and it falls with the square of the frequency.
    constexpr float oneHertz = 2 / float(4 * std::numbers::pi * std::numbers::pi);  // for two masses of 1
    for (const auto& [link, bend, linkCompliance, bendCompliance] :
         {Case{1, 1, oneHertz, oneHertz}, Case{60, 60, 0, oneHertz / 3600},
          Case{59.9f, 0, oneHertz / 3588.01f, kBendOff}, Case{kInfinity, kInfinity, 0, 0}}) {
        // Three nodes in a chain give one bend, centred on node 1. The cases show that links turn
        // rigid at 60 Hz, while bends are still soft there and are switched off at 0.
        PhysicsRecord record = row({{1}, {0, 2}, {1}});
        record.linkFrequency = link;
        record.bendFrequency = bend;
        const XpbdBody body = bodyFromRecord(record);
        EXPECT_FLOAT_EQ(body.links()[0].compliance, linkCompliance) << link;
        EXPECT_FLOAT_EQ(body.bends()[0].compliance, bendCompliance) << bend;
    }

    // The record's frequency of 0 leaves out the link from 1 to 2. The link from 0 to 1 survives
    // because node 0 brings 2 Hz of its own, and twice the frequency means a quarter of the
    // compliance.
    PhysicsRecord stiffer = row({{1}, {2}, {}});
    stiffer.linkFrequency = 0;
    stiffer.nodes[0].linkFrequency = 2;
    stiffer.nodes[0].linkDamping = 0.5f;
    const XpbdBody body = bodyFromRecord(stiffer);
    ASSERT_EQ(body.links().size(), 1u);
    EXPECT_FLOAT_EQ(body.links()[0].compliance, oneHertz / 4);
    // 2 * ratio 0.5 * omega 4 pi * mass 1/2 = 2 pi.
    EXPECT_FLOAT_EQ(body.links()[0].damping, 2 * std::numbers::pi_v<float>);
}

// A mass of 0 is raised to 0.001, hence the inverse of 1000. Node 1 has a frequency of 0 and node
// 2 is pinned, so neither gets an anchor, and the two that remain belong to nodes 0 and 3.
TEST(CageBody, nodesTakeTheSettingsTheyDoNotHave) {
    PhysicsRecord record = row({{}, {}, {}, {}});
    record.mass = 0;
    record.frequency = 3;
    record.nodes[1].mass = 4;
    record.nodes[1].frequency = 0;
    record.nodes[2].fixed = true;
    record.nodes[3].sag = 7;
    const XpbdBody body = bodyFromRecord(record);
    EXPECT_FLOAT_EQ(body.nodes()[0].inverseMass, 1000);
    EXPECT_EQ(body.nodes()[1].inverseMass, 0.25f);
    EXPECT_EQ(body.nodes()[2].inverseMass, 0);
    ASSERT_EQ(body.anchors().size(), 2u);
    EXPECT_EQ(body.anchors()[0].sag, 10);
    EXPECT_EQ(body.anchors()[1].node, 3);
    EXPECT_EQ(body.anchors()[1].sag, 7);
}

TEST(CageBody, substepsAndSettlingStayInRange) {
    CageBodySettings settings{};
    const CageNodeSpec node{};
    const std::int32_t offsets[] = {0, 0};
    // Fractions are cut off, not rounded, and NaN ends at the lower bound like 0 and negative
    // values.
    for (const auto& [asked, used] : {std::pair{40.0f, 16}, {0.0f, 1}, {-3.0f, 1}, {kNaN, 1}, {2.9f, 2}}) {
        settings.substeps = asked;
        const XpbdBody body = buildFromCage(settings, {&node, 1}, {offsets, {}}, false);
        EXPECT_EQ(body.settings().substeps, used) << asked;
        // With limitSpeeds off the jump limit is so large that ordinary moves do not reach it.
        EXPECT_EQ(body.settings().maxJump, 1e9f);
    }
}

// The centre must be off the line by more than 2% of its length, and by more than 0.5 px. At 100
// px, 1.9 is still under 2; at 10 px, 0.4 is under 0.5. Ends that coincide have no side.
TEST(CageBody, sideOfABend) {
    EXPECT_EQ(bendSideSign({0, 0}, {50, 10}, {100, 0}), 1);
    EXPECT_EQ(bendSideSign({0, 0}, {50, -10}, {100, 0}), -1);
    EXPECT_EQ(bendSideSign({0, 0}, {50, 1.9f}, {100, 0}), 0);
    EXPECT_EQ(bendSideSign({0, 0}, {5, 0.4f}, {10, 0}), 0);
    EXPECT_EQ(bendSideSign({3, 3}, {50, 10}, {3, 3}), 0);
}

TEST(CageBody, refusesMoreBendsThanMemoryHolds) {
    std::vector<std::vector<std::int32_t>> neighbours(4000);
    // Node 0 has 4000 distinct neighbours, itself included, which makes 4000 * 3999 / 2 =
    // 7,998,000 pairs to bend between.
    for (std::int32_t i = 0; i < 4000; ++i) neighbours[0].push_back(i);
    EXPECT_THROW(bodyFromRecord(row(neighbours)), std::length_error);
}

// NaN settings come back as the defaults and 4.7 substeps as 4. The link to node 3 and the anchor
// at node -1 name no node, so they vanish together with their values, and the output arrays are
// sized for what is left.
TEST(BodyArrays, whatIsWrittenBuildsTheSameBody) {
    const float settings[] = {kNaN, 100, kNaN, 4.7f, kNaN, 12, kNaN, kNaN};
    const float nodes[] = {0, 0, 0, -1, 10, 0, 1, 2, 20, 5, 1, -1};
    const std::int32_t links[] = {0, 1, 1, 3, 1, 2}, bends[] = {0, 2}, anchors[] = {-1, 2};
    const float linkValues[] = {10, 0, 0, 1, 1, 1, 11, 0.5f, 0.25f}, bendValues[] = {20, 1, 2};
    const float anchorValues[] = {1, 1, 1, 1, 1, 20, 6, 2, 0.5f, 3};
    const auto body = bodyFromArrays(settings, nodes, 3, links, linkValues, 3, bends, bendValues, 1, anchors,
                                     anchorValues, 2);
    ASSERT_TRUE(body);

    float settingsOut[8], nodesOut[12], linkValuesOut[6], bendValuesOut[3], anchorValuesOut[5];
    std::int32_t linksOut[4], bendsOut[2], anchorsOut[1];
    writeBodyArrays(*body, settingsOut, nodesOut, linksOut, linkValuesOut, bendsOut, bendValuesOut, anchorsOut,
                    anchorValuesOut);
    EXPECT_THAT(settingsOut, ElementsAre(0, 100, 16, 4, 0.35f, 12, 400, 6000));
    EXPECT_THAT(nodesOut, testing::ElementsAreArray(nodes));
    EXPECT_THAT(linksOut, ElementsAre(0, 1, 1, 2));
    EXPECT_THAT(linkValuesOut, ElementsAre(10, 0, 0, 11, 0.5f, 0.25f));
    EXPECT_THAT(bendsOut, ElementsAre(0, 2));
    EXPECT_THAT(bendValuesOut, ElementsAre(20, 1, 2));
    EXPECT_THAT(anchorsOut, ElementsAre(2));
    EXPECT_THAT(anchorValuesOut, ElementsAre(20, 6, 2, 0.5f, 3));
    // Arrays passed as null are skipped.
    writeBodyArrays(*body, nullptr, nullptr, linksOut, nullptr, nullptr, nullptr, nullptr, nullptr);

    EXPECT_FALSE(bodyFromArrays(settings, nodes, 0, {}, {}, 0, {}, {}, 0, {}, {}, 0));
}

TEST(BodyArrays, cageArraysAreCheckedFirst) {
    const float settings[10] = {}, nodes[22] = {};
    // Offsets must start at 0 and not fall, and neighbours may not be null when offsets point into
    // them.
    const std::int32_t good[] = {0, 1, 2}, falling[] = {0, 2, 1}, late[] = {1, 1, 2}, neighbours[] = {1, 0};
    EXPECT_TRUE(buildFromCageArrays(settings, nodes, 2, good, neighbours, true));
    EXPECT_FALSE(buildFromCageArrays(settings, nodes, 2, falling, neighbours, true));
    EXPECT_FALSE(buildFromCageArrays(settings, nodes, 2, late, neighbours, true));
    EXPECT_FALSE(buildFromCageArrays(settings, nodes, 2, good, nullptr, true));
    EXPECT_FALSE(buildFromCageArrays(settings, nodes, 0, good, neighbours, true));
}

}  // namespace
}  // namespace Vantor::Core
