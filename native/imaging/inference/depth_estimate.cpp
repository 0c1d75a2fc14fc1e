/*
 * Turns the model's square answer into a depth map of the picture's size: it is scaled to the
 * letterbox's side, then the border is cut away.
 */
#include "native/imaging/inference/depth_estimate.h"

#include <algorithm>

#include "native/imaging/depth/resample.h"
#include "native/imaging/inference/letterbox.h"

namespace Vantor::Depth {

Field DepthEstimate::atPictureSize() const {
    if (empty() || width_ <= 0 || height_ <= 0) return {};
    const Letterbox box(width_, height_);
    Field whole = resizeField(square_, box.side, box.side);
    // A square picture has no border.
    if (whole.hasSize(width_, height_)) return whole;
    Field picture(width_, height_);
    for (std::int32_t y = 0; y < height_; ++y) {
        // Starts top rows down and left columns in, where the picture was placed.
        const auto row = whole.values.begin() + static_cast<std::ptrdiff_t>(box.top + y) * box.side + box.left;
        std::copy_n(row, width_, picture.values.begin() + static_cast<std::ptrdiff_t>(y) * width_);
    }
    return picture;
}

}  // namespace Vantor::Depth
