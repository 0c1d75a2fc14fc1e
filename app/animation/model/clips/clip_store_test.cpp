/*
 * Tests the order, the editing and the pruning of clips in a store, and how often listeners are
 * told. Each test starts with clips a and c on layer 9 and b on layer 4. The key of a also moves
 * layer 4, which makes a touch both layers.
 */
#include "app/animation/model/clips/clip_store.h"

#include <gmock/gmock.h>

#include "app/base/json.h"

namespace quillo {
namespace {

using testing::ElementsAre;
using testing::SizeIs;

struct ClipStoreTest : testing::Test {
    ClipStoreTest() {
        store.add({.id = "a", .layerId = 9, .keys = {{.id = "k", .deltas = {{9, {{1, 1}}}, {4, {{2, 2}}}}}}});
        store.add({.id = "b", .layerId = 4});
        store.add({.id = "c", .layerId = 9});
        // Listens only after the clips are added, so each test counts from 0.
        watch = store.listen([this] { ++notices; });
    }
    std::vector<QString> idsOf(const std::vector<const AnimationClip*>& clips) {
        std::vector<QString> ids;
        for (const auto* clip : clips) ids.push_back(clip->id);
        return ids;
    }

    ClipStore store;
    // Declared after the store, and so destroyed before it.
    Subscription watch;
    int notices = 0;
};

TEST_F(ClipStoreTest, keeps_clips_by_layer_and_writes_them_sorted) {
    // Layer 9 was used first and comes first here, while the JSON below is sorted and has b of
    // layer 4 ahead of a.
    EXPECT_THAT(idsOf(store.allClips()), ElementsAre("a", "c", "b"));
    EXPECT_THAT(idsOf(store.clipsTouchingLayer(4)), ElementsAre("a", "b"));

    const QByteArray text = jsonText(store.toJson());
    EXPECT_LT(text.indexOf(R"("id":"b")"), text.indexOf(R"("id":"a")"));
    store.replaceFromJson(parseJson(text));
    EXPECT_EQ(jsonText(store.toJson()), text);
    EXPECT_EQ(notices, 1);

    // The first record is good, the second lacks its layer; none of the two may get in.
    EXPECT_THROW(store.replaceFromJson(parseJson(R"([{"layerId":1},{}])")), JsonError);
    EXPECT_THAT(store.allClips(), SizeIs(3));
}

TEST_F(ClipStoreTest, edits_in_place_and_keeps_keys_in_order) {
    EXPECT_TRUE(store.update("a", [](AnimationClip& clip) {
        // At -5 it has to end up before k, which is at 0.
        clip.keys.push_back({.id = "early", .t = -5});
        clip.id = "other";
        clip.layerId = 1;
    }));
    const AnimationClip* clip = store.findById("a");
    ASSERT_TRUE(clip);
    EXPECT_EQ(clip->layerId, 9);
    EXPECT_EQ(clip->keys[0].id, "early");
    EXPECT_EQ(clip->indexOfKey("k"), 1);
    EXPECT_FALSE(store.update("gone", [](AnimationClip&) { FAIL(); }));

    const auto before = store.clipsByLayer();
    EXPECT_TRUE(store.remove("b"));
    EXPECT_FALSE(store.remove("b"));
    // One for the update and one for the first remove; the two calls that found no clip told
    // nobody.
    EXPECT_EQ(notices, 2);
    store.restore(before);
    EXPECT_THAT(store.clipsOfLayer(4), SizeIs(1));
}

TEST_F(ClipStoreTest, prunes_layers) {
    // Both layers are kept, so nothing changes and nobody is told.
    store.pruneLayers({4, 9});
    EXPECT_EQ(notices, 0);
    store.pruneLayers({9});
    // Losing clip b and the layer 4 deltas of a makes one notice together.
    EXPECT_EQ(notices, 1);
    EXPECT_THAT(idsOf(store.allClips()), ElementsAre("a", "c"));
    EXPECT_THAT(store.findById("a")->keys[0].touchedLayers(), ElementsAre(9));
}

}  // namespace
}  // namespace quillo
