/*
 * Builds a small face and checks, for several selections, which layers move with them.
 */
#include "app/tools/common/carried_layers.h"

#include <gmock/gmock.h>

#include "app/engine/context/editing_session_testing.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {
namespace {

using testing::UnorderedElementsAreArray;

TEST(CarriedLayers, GoAlongAndSoDoesWhatCarriesNothingElse) {
    enum Layer { kLid = 1, kIris, kBrow, kWhite, kLash, kNose, kEye, kLids, kHead, kGroup };
    TestEditingSession session;
    for (const int id : {kLid, kIris, kBrow, kWhite, kLash, kNose})
        session.add(std::make_unique<ImageLayer>(LayerFields{.id = id}, true));
    session.add(std::make_unique<UnifiedImageLayer>(LayerFields{.id = kLids}, OrderedSet<int>{kWhite, kLash}));
    for (const int id : {kEye, kHead}) session.add(std::make_unique<PoseLayerNode>(LayerFields{.id = id}));
    session.add(std::make_unique<GroupLayer>(LayerFields{.id = kGroup}));
    // Only these four go into the group; the unified image and both pose layers stay outside, so
    // they can join a move only by what they carry.
    for (const int id : {kLid, kIris, kWhite, kLash})
        session.document.layers.insertLayer(session.document.layers.takeLayer(id), kGroup, 0);
    auto& bindings = session.document.part<PoseBindings>();
    // The eye carries the lid, the iris and the unified lids; the head carries the same and the
    // nose too.
    for (const int child : {kLid, kIris, kLids}) bindings.bind(child, kEye);
    for (const int child : {kLid, kIris, kLids, kNose}) bindings.bind(child, kHead);

    struct Case {
        OrderedSet<int> selected;
        std::vector<int> moved;
    };
    // The group shows the chain: white and lash bring the unified lids, and these with lid and
    // iris complete the eye. The head still lacks the nose and stays until that is selected as
    // well. Lid and iris alone don't bring the eye, as the unified lids are missing.
    const Case cases[] = {
        {{kLid}, {kLid}},
        {{kLid, kIris}, {kLid, kIris}},
        {{kLids}, {kLids, kWhite, kLash}},
        {{kWhite, kLash}, {kWhite, kLash, kLids}},
        {{kGroup}, {kLid, kIris, kWhite, kLash, kLids, kEye}},
        {{kGroup, kNose}, {kLid, kIris, kWhite, kLash, kLids, kEye, kNose, kHead}},
        {{kEye}, {kEye, kLid, kIris, kLids, kWhite, kLash}},
    };
    for (const Case& c : cases) {
        session.document.selection.setAll(c.selected);
        EXPECT_THAT(withCarriedLayers(session.document, selectedLayersOf(session.document)),
                    UnorderedElementsAreArray(c.moved));
    }
}

}  // namespace
}  // namespace quillo
