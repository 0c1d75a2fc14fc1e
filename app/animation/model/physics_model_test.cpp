/*
 * Checks that physics models keep their ids, links and references consistent through reading,
 * editing and storing. The model cases feed in JSON or hand-made links and look at the nodes that
 * result. The store cases load or build models through the store, then check its notices, its
 * references to cage points and what it writes. Expected ids and link positions follow from the
 * order of the nodes in each case.
 */
#include "app/animation/model/physics_model_store.h"

#include <gmock/gmock.h>

#include "app/base/json.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {
namespace {

using testing::ElementsAre;
using testing::SizeIs;

PhysicsModel modelOf(const char* json) {
    return physicsModelFromJson(parseJson(json));
}

PhysicsModel chainOf(std::initializer_list<std::set<int>> links) {
    PhysicsModel model;
    // Sets the links directly instead of through linkNodes, so a case can have one-sided links.
    // The ids count up from 0 and equal the positions at first.
    for (const auto& linked : links) model.addNode({}).links = linked;
    return model;
}

TEST(PhysicsModel, reads_what_it_wrote) {
    // The next id of 9 lies above the highest id, 7, and must come back as it was. The second node
    // overrides two values, and only those are written for it.
    const QByteArray text =
        R"({"layerId":3,"model":"springs","params":{"enabled":false,"substeps":8,"mass":1.0,"frequency":1.41421356,)"
        R"("damping":0.5,"sag":10.0,"linkFrequency":60.0,"linkDamping":1.0,"bendFrequency":6.0,"bendDamping":0.7,)"
        R"("settle":0.25},"nextNodeId":9,"nodes":[{"id":0,"x":1.5,"y":-2.0,"fixed":true,"links":[1],)"
        R"("anchors":[{"cage":"cage_1","h":4,"w":0.75}],"bx":1.0,"by":2.0,"handles":[{"cage":"cage_1","h":5}],)"
        R"("ownedBy":{"cage":"cage_1","h":4}},{"id":7,"x":0.0,"y":0.0,"fixed":false,"damping":0.125,"bendDamping":2.0,)"
        R"("links":[0],"anchors":[],"bx":0.0,"by":0.0,"handles":[]}]})";
    EXPECT_EQ(jsonText(physicsModelToJson(physicsModelFromJson(parseJson(text)))), text);
}

TEST(PhysicsModel, reads_older_and_odd_records) {
    // No kind is given, so the masses of both the body and the node are ignored. The ids become 0,
    // 6 and 7, which outruns the stored next id, read as 2.
    const PhysicsModel old = modelOf(R"({"layerId":1,"params":{"enabled":false,"mass":5},
        "nodes":[{"x":1,"y":2,"mass":3,"links":[1,2,-1]},{"x":0,"y":0,"id":6,"links":[0]},{"x":0,"y":0,"links":[2,9]}],
        "nextNodeId":2.9})");
    EXPECT_EQ(old.params, (PhysicsParams{.enabled = false}));
    EXPECT_EQ(old.nodes[0].mass, std::nullopt);
    EXPECT_THAT(old.nodes[0].links, ElementsAre(1, 2));
    EXPECT_THAT(old.nodes[2].links, SizeIs(0));  // to itself, and outside the model
    EXPECT_EQ(old.nodes[0].id, 0);
    EXPECT_EQ(old.nodes[2].id, 7);
    EXPECT_EQ(old.nextNodeId, 8);

    // The handle equal to the owner is dropped. The one given by index stays, since without the
    // cage nothing shows which point it means.
    const PhysicsModel byIndex = modelOf(R"({"layerId":1,"model":"springs","nodes":[{"x":0,"y":0,
        "ownedBy":{"cage":"c","h":1},"handles":[{"cage":"c","h":1},{"cage":"c","i":1}],
        "anchors":[{"cage":null,"i":2}]}]})");
    EXPECT_THAT(byIndex.nodes[0].handles, ElementsAre(CageHandleRef{"c", -1, 1}));
    EXPECT_EQ(byIndex.nodes[0].anchors[0].weight, 1.0);

    // Neither number can serve as an id: the node gets 0, and the stored next id is passed over,
    // so the added node gets 1.
    PhysicsModel huge = modelOf(R"({"layerId":1,"nodes":[{"x":0,"y":0,"id":1e300}],"nextNodeId":1e300})");
    EXPECT_EQ(huge.addNode({}).id, 1);

    // In turn: no layer, a layer with a fraction part, a node without y, nodes that aren't a list,
    // a link that isn't a number and a mass given as text.
    for (const char* damaged : {R"({"nodes":[]})", R"({"layerId":1.0})", R"({"layerId":1,"nodes":[{"x":1}]})",
                                R"({"layerId":1,"nodes":{}})", R"({"layerId":1,"nodes":[{"x":0,"y":0,"links":["a"]}]})",
                                R"({"layerId":1,"model":"springs","params":{"mass":"1"}})"})
        EXPECT_THROW(modelOf(damaged), JsonError) << damaged;
}

TEST(PhysicsModel, links_follow_removed_nodes) {
    // Node 0 linked to 1 and 3; the former node 3 is now at 2, so its links read 1 and 2. The
    // others linked only to or from the removed node and end up with none.
    PhysicsModel model = chainOf({{1, 3}, {2}, {0}, {2}});
    model.removeNodeAt(2);
    EXPECT_THAT(model.nodes[0].links, ElementsAre(1, 2));
    EXPECT_THAT(model.nodes[1].links, SizeIs(0));
    EXPECT_THAT(model.nodes[2].links, SizeIs(0));

    // After id 0 goes, id 2 stands at position 1, so removing by the old positions would hit the
    // wrong node. Id 40 matches nothing, and the next id stays 4.
    PhysicsModel other = chainOf({{}, {3}, {}, {1}});
    other.removeNodesById(std::vector{0, 2, 40});
    ASSERT_THAT(other.nodes, SizeIs(2));
    EXPECT_THAT(other.nodes[0].links, ElementsAre(1));
    EXPECT_THAT(other.nodes[1].links, ElementsAre(0));
    EXPECT_EQ(other.nextNodeId, 4);
}

TEST(PhysicsModel, links_nodes_on_neighbouring_handles) {
    PhysicsModel model;
    // Handle 6 has no node, so it yields no link. The last entry uses the numbers 5 and 4 again
    // but in another cage, and must stay unlinked.
    const std::vector<PhysicsNodeOnHandle> entries = {
        {{"c", 4}, {1, 1}, {5}}, {{"c", 5}, {2, 2}, {4, 6}}, {{"other", 5}, {3, 3}, {4}}};
    model.createNodesForHandles(entries);
    EXPECT_TRUE(model.nodes[0].fixed);
    EXPECT_FALSE(model.nodes[1].fixed);
    EXPECT_THAT(model.nodes[0].links, ElementsAre(1));
    EXPECT_THAT(model.nodes[1].links, ElementsAre(0));
    EXPECT_THAT(model.nodes[2].links, SizeIs(0));
    EXPECT_EQ(model.indexOfNodeBoundTo({"c", 5}), 1);
    EXPECT_THAT(model.nodes[1].anchors, ElementsAre(PhysicsAnchor{{"c", 5}, 1.0}));
}

TEST(PhysicsModelStore, turns_point_indices_of_older_files_into_handles) {
    MeshStore meshes;
    Cage cage("c", 1, std::vector<QPointF>(2), {}, {}, {});
    // Handles that differ from the point indices show whether a reference was really translated.
    cage.setHandleIds({10, 11});
    meshes.putCage(cage);

    PhysicsModelStore store;
    // In the first node only index 1 leads to a point, handle 11; index 2 and handle 12 lead to
    // none. In the second, index 0 turns out to be the owner, and the only anchor is in a missing
    // cage. The third has an owner that no point matches.
    store.replaceFromJson(parseJson(R"([{"layerId":1,"model":"springs","nodes":[
        {"x":0,"y":0,"anchors":[{"cage":"c","i":2,"w":0.25},{"cage":"c","i":1,"w":0.5},{"cage":"c","h":12}]},
        {"x":0,"y":0,"bx":3,"ownedBy":{"cage":"c","h":10},"handles":[{"cage":"c","i":0},{"cage":"c","i":1}],
         "anchors":[{"cage":"gone","i":0}]},
        {"x":0,"y":0,"ownedBy":{"cage":"c","h":40}}]}])"));
    // Listening starts after the load, so its notice isn't counted. The second pass finds nothing
    // left to change and must stay silent.
    int notices = 0;
    const auto listening = store.listen([&] { ++notices; });
    store.resolveLegacyReferences(meshes);
    store.resolveLegacyReferences(meshes);
    EXPECT_EQ(notices, 1);

    const auto& nodes = store.modelOfLayer(1)->nodes;
    EXPECT_THAT(nodes[0].anchors, ElementsAre(PhysicsAnchor{{"c", 11}, 0.5}));
    EXPECT_THAT(nodes[1].handles, ElementsAre(CageHandleRef{"c", 11}));
    EXPECT_THAT(nodes[1].anchors, ElementsAre(PhysicsAnchor{{"c", 10}, 1.0}));
    // The stored offset of 3 went when the node was anchored to its owner again.
    EXPECT_EQ(nodes[1].bindOffset, QPointF());
    EXPECT_EQ(nodes[2].ownedBy, std::nullopt);
}

TEST(PhysicsModelStore, writes_the_models_that_say_something) {
    PhysicsModelStore store;
    store.update(9, [](PhysicsModel& model) { model.addNode({}); });
    store.update(2, [](PhysicsModel& model) { model.params = defaultPhysicsParams; });
    // Creates a model for layer 4 with neither nodes nor parameters, which must not be written;
    // layers 2 and 9 follow in the order of their ids.
    store.update(4, [](PhysicsModel&) {});
    const Json list = store.toJsonList();
    ASSERT_THAT(list, SizeIs(2));
    EXPECT_EQ(list[0]["layerId"], 2);
    EXPECT_EQ(list[1]["layerId"], 9);
    store.set(9, std::nullopt);
    EXPECT_EQ(store.modelOfLayer(9), nullptr);
}

}  // namespace
}  // namespace quillo
