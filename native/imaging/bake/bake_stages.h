#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "native/imaging/bake/packed_mask.h"
#include "native/imaging/bake/picture_shelf.h"
#include "native/imaging/depth/bake_params.h"
#include "native/imaging/depth/field.h"
#include "native/imaging/inference/depth_estimate.h"

namespace Vantor::Depth {

// What a bake knows before its stages run. Everything has the canvas' size.
struct DepthBakeInput {
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::vector<PackedMask> layerMasks;  // lowest layer first

    // Views of the drawing, each with some of the layers.
    std::vector<Field> compositeDepths;
    std::vector<PackedMask> compositeMasks;
    std::vector<std::vector<std::int32_t>> visibleLayers;  // lowest first

    // What the model says about a layer alone. It is dropped as soon as no layer needs it any more.
    std::function<std::shared_ptr<const DepthEstimate>(std::int32_t layer)> layerDepth;
    std::function<void(std::int32_t done, std::int32_t total, const char* stage)> progress;
    DepthBakeParams params;
};

struct DepthRange {
    float low = 0;
    float high = 0;
};

struct DepthBakeResult {
    std::string errorText;  // when not empty, nothing else counts
    DepthRange range{0, 1};
    PictureShelf layerPictures;
    PictureShelf compositePictures;
    std::vector<DepthRange> layerRanges;
    float medianLevels = 0;  // steps of an 8-bit depth that a layer typically takes up
};

// Gives every layer a depth that agrees with the views it is seen in, also where it is hidden, and makes the pictures.
DepthBakeResult runBakeStages(DepthBakeInput input);

}  // namespace Vantor::Depth
