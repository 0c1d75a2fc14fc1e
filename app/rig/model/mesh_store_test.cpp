/*
 * Exercises cages, the store that keeps them by layer, and the merging of a layer's cages into
 * one. Cages are built by the helpers below or read from JSON text, put into a store local to the
 * test, and checked through lookups, written JSON, counted notices and captured log lines. Where a
 * test counts notices, the place at which it starts to listen decides which puts are counted.
 */
#include "app/rig/model/mesh_store.h"

#include <gmock/gmock.h>

#include "app/base/json.h"
#include "app/base/log.h"
#include "app/rig/model/cage_merge.h"

namespace quillo {
namespace {

using testing::ElementsAre;
using testing::SizeIs;

// Points lie at (i, 10i), so three of them are (0,0), (1,10) and (2,20). The single edge 0-1 needs
// a count of at least two, and each point gets the same delta.
Cage cageOf(const QString& id, int layerId, int pointCount, QPointF delta = {}) {
    std::vector<QPointF> points;
    for (int i = 0; i < pointCount; ++i) points.emplace_back(i, 10 * i);
    return Cage(id, layerId, points, {{0, 1}}, {}, {}, std::vector<QPointF>(std::size_t(pointCount), delta));
}

std::vector<QString> idsOf(const std::vector<const Cage*>& cages) {
    std::vector<QString> ids;
    for (const Cage* cage : cages) ids.push_back(cage->id());
    return ids;
}

// The sink holds this object's address, so the destructor replaces it before `lines` goes away; a
// later log line would otherwise write into a dead object.
struct LogLines {
    LogLines() {
        setLogSink([this](const QString& line) { lines.push_back(line); });
    }
    ~LogLines() { setLogSink({}); }
    std::vector<QString> lines;
};

TEST(Cage, reads_what_it_wrote) {
    const QByteArray text =
        R"({"id":"cage_1","layerId":7,"controlPoints":[[0.0,0.5],[1.0,2.25],[3.0,4.0]],)"
        R"("edges":[[0,1],[1,2,5],[9,0],[]],"breakpoints":[0,2],"cdtTriangles":[[0,1,2]],)"
        R"("controlDeltas":[[0.0,0.0],[0.1,-0.2],[1e-07,3.0]],"handleIds":[4,0,9]})";
    Cage cage = Cage::fromJson(parseJson(text));
    EXPECT_EQ(jsonText(cage.toJson()), text);
    // The odd edges survive writing, but are left out here: [1,2,5] counts as 1-2, [9,0] names a
    // point beyond the three, and [] has no ends.
    EXPECT_THAT(cage.validEdges(), ElementsAre(std::array{0, 1}, std::array{1, 2}));
    EXPECT_EQ(cage.indexOfHandle(9), 2);
    // The largest handle is 9, so 10 comes next. The second call gives 11 although no point has
    // taken 10.
    EXPECT_EQ(cage.allocateHandleId(), 10);
    EXPECT_EQ(cage.allocateHandleId(), 11);
}

TEST(Cage, takes_from_a_file_only_what_fits_its_points) {
    const char* record = R"({"id":"c","layerId":1,"controlPoints":[[0,0],[1,0],[2,0]],"edges":[],
        "breakpoints":[5,1,-1],"cdtTriangles":[[0,1,3],[0,1],[2,1,0]],"controlDeltas":[[9,9],[9,9]]})";
    // None of these can serve three points: they are no list, repeat an id, are too short, or hold
    // a negative number. 4294967301 is 2^32 + 5 and would pass as 5 if cut to 32 bits, and
    // 2147483647 is the largest 32-bit int, with no room for a next handle.
    for (const char* ids : {"null", "[0,2,2]", "[0,1]", "[0,-1,2]", "[0,1,4294967301]", "[2147483647,1,0]", "7"}) {
        SCOPED_TRACE(ids);
        Json json = parseJson(record);
        json["handleIds"] = parseJson(ids);
        const Cage cage = Cage::fromJson(json);
        EXPECT_THAT(cage.handleIds(), ElementsAre(0, 1, 2));
        // With three points only indices 0 to 2 hold, so 5 and -1 fall out, as do the triangle
        // that names 3 and the one with two corners. Two deltas for three points are dropped as a
        // whole and become zeros.
        EXPECT_THAT(cage.breakpoints(), ElementsAre(1));
        EXPECT_THAT(cage.cdtTriangles(), ElementsAre(CageTriangle{2, 1, 0}));
        EXPECT_THAT(cage.controlDeltas(), ElementsAre(QPointF(), QPointF(), QPointF()));
    }
}

TEST(Cage, never_gives_the_handle_of_a_removed_point_again) {
    Cage cage = cageOf("c", 1, 3);
    // The shape keeps handles 0 and 1, so 2 belonged to the point that went. The next one is 3,
    // not the freed 2.
    cage.setShape({{0, 0}, {1, 0}}, {}, {}, {}, {0, 1});
    EXPECT_EQ(cage.allocateHandleId(), 3);
}

TEST(MeshStore, keeps_cages_by_layer) {
    MeshStore store;
    int notices = 0;
    const auto listening = store.listen([&] { ++notices; });
    store.putCage(cageOf("b", 2, 3));
    store.putCage(cageOf("a", 2, 3));
    store.putCage(cageOf("c", 1, 3));
    EXPECT_THAT(idsOf(store.cagesOfLayer(2)), ElementsAre("b", "a"));
    // One cage for each layer, its first, with layer 2 before layer 1 because it was filled first.
    EXPECT_THAT(idsOf(store.cagesByLayer()), ElementsAre("b", "c"));

    store.putCage(cageOf("c", 2, 3));  // moves to another layer
    EXPECT_THAT(store.cagesOfLayer(1), SizeIs(0));
    EXPECT_EQ(store.firstCageOfLayer(1), nullptr);
    EXPECT_THAT(idsOf(store.cagesByLayer()), ElementsAre("b"));
    EXPECT_EQ(notices, 4);

    store.beginEditing(2);
    store.setSelectedNode(1);
    store.removeCage("nobody");
    // Editing and selecting give one notice each, on top of the four before; removing an unknown
    // id gives none.
    EXPECT_EQ(notices, 6);
    store.removeCage(store.cagesOfLayer(2)[0]->id());
    EXPECT_THAT(idsOf(store.cagesOfLayer(2)), ElementsAre("a", "c"));
    // Layer 2 still has two cages, but removing its first one ends the editing and the selection.
    EXPECT_EQ(store.editingLayerId(), std::nullopt);
    EXPECT_EQ(store.selectedNodeIndex(), std::nullopt);

    store.putCage(cageOf("d", 5, 2));
    store.pruneLayers({5, 6});
    EXPECT_THAT(idsOf(store.cagesByLayer()), ElementsAre("d"));
    EXPECT_EQ(store.cageById("a"), nullptr);
}

TEST(MeshStore, refuses_deltas_of_another_cage_and_says_so_once) {
    LogLines log;
    MeshStore store;
    store.putCage(cageOf("cage_1", 4, 12));
    int notices = 0;
    const auto listening = store.listen([&] { ++notices; });
    // Three refusals leave two log lines: the second 11 repeats the first and stays silent, while
    // 13 is a new count and is told.
    for (const std::size_t count : {11, 11, 13})
        EXPECT_FALSE(store.setCageDeltas("cage_1", std::vector<QPointF>(count, {1, 1})));
    EXPECT_TRUE(store.isLayerAtRest(4));
    EXPECT_EQ(notices, 0);
    EXPECT_THAT(log.lines, ElementsAre("CageState: 11 deltas for cage cage_1 on layer 4, which has 12 nodes; ignored "
                                       "(re-record the key after rebuilding the cage).",
                                       testing::_));

    std::vector<QPointF> deltas(12);
    deltas[3] = {0.01, 0};
    EXPECT_TRUE(store.setCageDeltas("cage_1", deltas));
    EXPECT_FALSE(store.isLayerAtRest(4));
    EXPECT_EQ(notices, 1);
}

TEST(MeshStore, writes_each_cage_with_its_own_deltas_in_a_fixed_order) {
    MeshStore store;
    store.putCage(cageOf("z", 10, 2));
    store.putCage(cageOf("b", 2, 2, {1, 1}));
    store.putCage(cageOf("a", 2, 2, {2, 2}));
    const Json list = store.toJsonList();
    ASSERT_THAT(list, SizeIs(3));
    // Put in as z, b, a, they come out by layer and then by id: a and b of layer 2, then z of
    // layer 10. The deltas show that each record kept its own.
    EXPECT_EQ(list[0]["id"], "a");
    EXPECT_EQ(list[1]["id"], "b");
    EXPECT_EQ(list[0]["controlDeltas"][0][0], 2.0);
    EXPECT_EQ(list[1]["controlDeltas"][0][0], 1.0);

    MeshStore loaded;
    loaded.replaceFromJson(list);
    EXPECT_EQ(jsonText(loaded.toJsonList()), jsonText(list));

    Json damaged = list;
    // The damaged record is the last one, so two good ones precede it; the store must still hold
    // its old content after the throw.
    damaged[2].erase("edges");
    EXPECT_THROW(loaded.replaceFromJson(damaged), JsonError);
    EXPECT_EQ(jsonText(loaded.toJsonList()), jsonText(list));
}

TEST(CageMerge, makes_one_cage_of_three) {
    MeshStore store;
    const auto cage = [](const char* id, std::vector<int> handles, double delta, std::vector<CageEdge> edges) {
        Cage made(id, 3, std::vector<QPointF>(handles.size()), std::move(edges), {0}, {},
                  std::vector<QPointF>(handles.size(), {delta, 0}));
        made.setHandleIds(handles);
        return made;
    };
    store.putCage(cageOf("alone", 1, 2));
    // Index 6 is beyond the four points of A but would exist in the merged cage of nine, so such
    // an edge has to be dropped before the points are joined.
    store.putCage(cage("A", {0, 1, 5, 2}, 1, {{0, 1}, {0, 6}, {-1, 2}}));  // two edges that lead nowhere
    store.putCage(cage("B", {0, 8, 3}, 2, {}));
    store.putCage(cage("C", {5, 7}, 3, {{0, 1}}));

    const auto results = mergeLayerCages(store);
    ASSERT_THAT(results, SizeIs(1));
    const CageMergeResult& result = results[0];
    EXPECT_EQ(result.cageId, "A");
    EXPECT_THAT(idsOf(store.cagesOfLayer(3)), ElementsAre("A"));
    const Cage& merged = *store.cageById("A");
    // A keeps its handles. Those of B and C clash with them, so their points get new ones after 5,
    // the largest of A: 6 to 8 for B, 9 and 10 for C.
    EXPECT_THAT(merged.handleIds(), ElementsAre(0, 1, 5, 2, 6, 7, 8, 9, 10));
    // A has four points and B three, so B starts at index 4 and C at 7. The edge 0-1 of C becomes
    // 7-8, and the breakpoint 0 of each cage becomes 0, 4 and 7.
    EXPECT_THAT(merged.edges(), ElementsAre(CageEdge{0, 1}, CageEdge{7, 8}));
    EXPECT_THAT(merged.breakpoints(), ElementsAre(0, 4, 7));
    EXPECT_EQ(merged.controlDeltas()[8], QPointF(3, 0));

    EXPECT_EQ(result.mergedIndex("C", 1), 8);
    EXPECT_EQ(result.mergedIndex("B", 3), std::nullopt);
    // Handle 8 is the second point of B, which lands at index 5, where the merged cage has handle
    // 7. Handle 9 exists in the merged cage but was never one of B's, so it leads nowhere.
    EXPECT_EQ(result.merged({"B", 8}), (CageHandleRef{"A", 7}));
    EXPECT_EQ(result.merged({"B", 9}), std::nullopt);
    EXPECT_EQ(result.merged({"alone", 1}), (CageHandleRef{"alone", 1}));

    std::vector<QPointF> deltas(4);
    // Four deltas fit the old A and grow to nine. The second call finds nine, which no longer fit
    // it, and refuses, so nothing is extended twice.
    EXPECT_TRUE(result.extend(deltas));
    EXPECT_EQ(deltas.size(), 9u);
    EXPECT_FALSE(result.extend(deltas));

    EXPECT_THAT(mergeLayerCages(store), SizeIs(0));
}

}  // namespace
}  // namespace quillo
