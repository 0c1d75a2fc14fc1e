#pragma once

#include <cstdint>

#include "native/imaging/depth/field.h"

namespace Vantor::Depth {

// What a model said about one picture. It stays small, at the size the model works at, whatever the picture's size.
class DepthEstimate {
public:
    DepthEstimate() = default;  // no estimate
    // `square` shows the picture in the middle of a square as wide as its longer side.
    DepthEstimate(Field square, std::int32_t width, std::int32_t height)
        : square_(std::move(square)), width_(width), height_(height) {}

    bool empty() const { return square_.empty(); }
    Field atPictureSize() const;

private:
    Field square_;
    std::int32_t width_ = 0;
    std::int32_t height_ = 0;
};

}  // namespace Vantor::Depth
