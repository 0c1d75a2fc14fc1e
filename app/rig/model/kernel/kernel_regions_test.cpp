/*
 * Checks how a KernelRegionSet reads, numbers, rebuilds and completes its regions, how nodes are
 * clustered by motion, and that the kernel schema survives JSON. The cluster and rebuild tests
 * share the same two keyframes and edges, so the labels found in the first explain the regions in
 * the second. Expected ids are places in the list, not the ids that went in.
 */
#include "app/rig/model/kernel/kernel_regions.h"

#include <gmock/gmock.h>

#include "app/base/json.h"
#include "app/rig/model/kernel/kernel_schema.h"

namespace quillo {
namespace {

using testing::ElementsAre;
using testing::SizeIs;

TEST(KernelRegionSet, reads_and_writes_regions) {
    KernelRegionSet set;
    set.replaceFromJson(parseJson(R"({"regions":[{"id":3,"name":"Region 3","nodes":[[5,1],[2,9],[5,0],[5,1]]},
        {"id":7,"name":"Lips","nodes":[],"locked":true,"cloudPoints":[9,2,9],"cloudPointsManual":true},
        {"id":2,"nodes":[]}]})"));
    // Ids 3, 7 and 2 become 0, 1 and 2. The doubled node [5,1] and cloud point 9 are kept once;
    // nodes come out sorted, cloud points in the order they were read.
    const QByteArray text =
        R"({"regions":[{"id":0,"name":"Region 0","nodes":[[2,9],[5,0],[5,1]],"locked":false,"cloudPoints":[],)"
        R"("cloudPointsManual":false},{"id":1,"name":"Lips","nodes":[],"locked":true,"cloudPoints":[9,2],)"
        R"("cloudPointsManual":true},{"id":2,"name":"Region 2","nodes":[],"locked":false,"cloudPoints":[],)"
        R"("cloudPointsManual":false}]})";
    EXPECT_EQ(jsonText(set.toJson()), text);

    // One region lacks its id, one its nodes, and one has a node without a point index.
    for (const char* damaged :
         {R"({"regions":[{"nodes":[]}]})", R"({"regions":[{"id":1}]})", R"({"regions":[{"id":1,"nodes":[[1]]}]})"})
        EXPECT_THROW(set.replaceFromJson(parseJson(damaged)), JsonError) << damaged;
    EXPECT_EQ(jsonText(set.toJson()), text);

    int notices = 0;
    const Subscription watch = set.listen([&] { ++notices; });
    // An absent list reads as no regions.
    set.replaceFromJson(parseJson("{}"));
    EXPECT_THAT(set.regions(), SizeIs(0));
    EXPECT_EQ(notices, 1);
}

TEST(KernelRegionSet, follows_the_points_of_an_edited_cage) {
    KernelRegionSet set;
    set.replaceAll({{.id = 0, .nodes = {{5, 1}, {5, 2}, {6, 1}}}, {.id = 1, .nodes = {{5, 3}}}});
    const auto before = set.nodesOfLayer(5);
    // Region 0 swaps points 1 and 2 for 7, region 1 isn't named and loses point 3, and there is no
    // region 4 to take the last entry.
    set.setNodesOfLayer(5, {{0, {7}}, {4, {1}}});
    EXPECT_THAT(set.regions()[0].nodes, ElementsAre(CageNodeRef{5, 7}, CageNodeRef{6, 1}));
    EXPECT_THAT(set.regions()[1].nodes, SizeIs(0));
    set.setNodesOfLayer(5, before);
    EXPECT_THAT(set.regions()[0].nodes, ElementsAre(CageNodeRef{5, 1}, CageNodeRef{5, 2}, CageNodeRef{6, 1}));
    EXPECT_THAT(set.regions()[1].nodes, ElementsAre(CageNodeRef{5, 3}));
}

const std::vector<std::vector<QPointF>> kTwoKeyframes{
    // 0, 1 and 2 go right together, 3 and 4 against them, 5 rests
    {{1, 0}, {2, 0}, {1, 0}, {-1, 0}, {-1, 0}, {0, 0}},
    {{2, 0}, {4, 0}, {2, 0}, {-2, 0}, {-2, 0}, {0, 0}},
};
// The last two edges leave the range of six nodes and are skipped.
const std::vector<std::array<int, 2>> kChain{{0, 1}, {1, 2}, {2, 3}, {3, 4}, {4, 5}, {5, 6}, {-1, 0}};

TEST(KernelRegions, cluster_what_moves_alike_and_hangs_together) {
    // Node 1 goes twice as far as node 0, which a correlation ignores; 2 and 3 correlate at -1,
    // and 4 and the resting 5 at 0.
    EXPECT_THAT(clusterNodesByMotion(kTwoKeyframes, kChain, 6), ElementsAre(0, 0, 0, 1, 1, 2));
    const std::array<int, 2> oneEdge[] = {{0, 1}};
    // Node 2 moves like 0, and 4 like 3, but no edge joins them.
    EXPECT_THAT(clusterNodesByMotion(kTwoKeyframes, oneEdge, 6), ElementsAre(0, 0, 1, 2, 3, 4));
    EXPECT_THAT(clusterNodesByMotion(std::span(kTwoKeyframes).first(1), kChain, 3), ElementsAre(0, 0, 0));
    EXPECT_THAT(clusterNodesByMotion(kTwoKeyframes, kChain, 0), SizeIs(0));
}

TEST(KernelRegions, locked_ones_outlive_a_rebuild) {
    std::vector<CageNodeRef> nodes;
    for (int i = 0; i < 6; ++i) nodes.push_back({5, i});
    KernelRegionSet set;
    set.replaceAll({{.id = 0, .nodes = {{5, 4}}},
                    {.id = 1, .nodes = {{5, 0}}, .locked = true},
                    {.id = 2, .name = "Brow", .cloudPoints = {3}},
                    {.id = 3, .name = "Left", .nodes = {{5, 3}}, .locked = true},
                    {.id = 4, .name = "Right", .nodes = {{5, 4}}, .locked = true}});
    // The clusters are nodes 0 to 2, 3 and 4, and 5 alone. Region 1 takes nodes 1 and 2. Region 0
    // has lost its node and goes, as does the new region 5, made for the second cluster without a
    // free point. Brow stays for its cloud point. Node 5 gets region 6, which ends up at place 4.
    set.rebuildFromClusters(nodes, kTwoKeyframes, kChain);

    const auto& regions = set.regions();
    ASSERT_THAT(regions, SizeIs(5));
    EXPECT_EQ(regions[0].name, "Region 0");  // was 1; its cluster came to it
    EXPECT_THAT(regions[0].nodes, ElementsAre(nodes[0], nodes[1], nodes[2]));
    EXPECT_EQ(regions[1].name, "Brow");
    EXPECT_THAT(regions[2].nodes, ElementsAre(nodes[3]));  // two locked regions share a cluster: each keeps its own
    EXPECT_THAT(regions[3].nodes, ElementsAre(nodes[4]));
    EXPECT_EQ(regions[4].name, "Region 4");
    EXPECT_THAT(regions[4].nodes, ElementsAre(nodes[5]));
}

TEST(KernelRegions, every_point_of_a_fit_has_one) {
    KernelRegionSet set;
    // Point {5, 2} is in both regions, to show that the later one is reported.
    set.replaceAll({{.id = 0, .nodes = {{5, 1}, {5, 2}}}, {.id = 1, .nodes = {{5, 2}}}});
    const CageNodeRef nodes[] = {{5, 0}, {5, 1}, {5, 2}, {6, 1}};
    EXPECT_THAT(set.regionsOf(nodes), ElementsAre(-1, 0, 1, -1));
    const int discovery = set.discovery();
    // Points {5, 0} and {6, 1} get new regions at places 2 and 3.
    set.completeFor(nodes);
    EXPECT_THAT(set.regionsOf(nodes), ElementsAre(2, 0, 1, 3));
    EXPECT_THAT(set.regions(), SizeIs(4));
    EXPECT_EQ(set.discovery(), discovery);
}

TEST(KernelSchema, reads_what_it_wrote) {
    const KernelSchema& schema = defaultKernelSchema();
    EXPECT_EQ(schema.idText(), "arkit-52/1220");
    EXPECT_TRUE(std::is_sorted(schema.features.begin(), schema.features.end()));
    EXPECT_EQ(readJson<KernelSchema>(kernelSchemaToJson(schema)), schema);
    // The first has no cloudPoints, the second a number among its features.
    for (const char* damaged : {R"({"source":"a","features":[]})", R"({"source":"a","features":[1],"cloudPoints":1})"})
        EXPECT_THROW(readJson<KernelSchema>(parseJson(damaged)), JsonError) << damaged;
}

}  // namespace
}  // namespace quillo
