#pragma once

#include <gtest/gtest.h>

#include "app/engine/live/live_document_testing.h"
#include "app/rig/model/poses/pose_keyframe_store.h"

namespace quillo {

inline constexpr int kPose = kCaged + 1;

/// Two caged layers; the second is a pose layer that moves its cage by 8 pixels for a head turned aside.
struct PosedStudio : LiveStudio {
    PosedStudio() : LiveStudio(2) {
        DocumentState& state = document.state;
        state.layers.takeLayer(kPose);
        state.layers.insertLayer(std::make_unique<PoseLayerNode>(LayerFields{.id = kPose, .width = 40, .height = 40}),
                                 {}, 0);
        std::vector<PoseKeyframe> keyframes(2);
        keyframes[0].deltas.assign(4, {0, 0});
        keyframes[1].dir = {1, 0};
        keyframes[1].deltas.assign(4, {8, 0});
        state.part<PoseKeyframeStore>().setKeyframes(kPose, std::move(keyframes));
        rig.attach();
        EXPECT_TRUE(waitUntil([&] { return rig.model() != nullptr; }));
    }
    double poseCageX() { return document.cages().firstCageOfLayer(kPose)->controlDeltas().front().x(); }
    PoseDirection direction() { return *document.state.part<PoseDirectionState>().find(kPose); }

    LiveRig rig{surroundings()};
};

}  // namespace quillo
