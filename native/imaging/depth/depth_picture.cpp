/*
 * Turns a layer's depth into the four-byte picture that lighting reads. Depth is first brought to
 * 0..1, then grown past the layer's edge, and only then differentiated, so that slopes at the rim
 * come from continued values. A composite's normals replace the layer's own before the masked
 * blur, which therefore softens both together. The depth, masks and normal maps must share one
 * canvas size, because they are indexed alike.
 */
#include "native/imaging/depth/depth_picture.h"

#include <algorithm>
#include <cmath>

#include "native/imaging/depth/field_filters.h"

namespace Vantor::Depth {

namespace {

std::uint8_t toByte(float value) { return static_cast<std::uint8_t>(std::min(255.0f, std::max(0.0f, value))); }

// Lets the composite's normals reach a little beyond the pinned pixels, where they fade into the layer's own.
void takeOverNormals(NormalMap& normals, const NormalMap& composite, const DepthMask& pinned, std::int32_t reach) {
    for (std::size_t i = 0; i < pinned.bytes.size(); ++i) {
        if (pinned.bytes[i]) std::copy_n(&composite[i * 3], 3, &normals[i * 3]);
    }
    // Growing marks pixels in its mask, so it gets a copy; the normals copied above are its seeds.
    DepthMask grown = pinned;
    growFillMasked(normals, grown, reach);
}

// Small layers keep every normal that they have.
bool isLargeEnoughToBlur(const DepthMask& layer, std::int32_t radius) {
    // For radius 4 the window is 9 wide, so the layer needs 9 * 9 * 4 = 324 set pixels.
    const std::int64_t window = 2 * static_cast<std::int64_t>(radius) + 1;
    return radius > 0 && static_cast<std::int64_t>(layer.setCount()) >= window * window * 4;
}

}  // namespace

Field normaliseDepth(Field depth, float low, float high) {
    // The floor keeps the division finite when `high` is not above `low`.
    const float scale = 1.0f / std::max(0.000001f, high - low);
    for (float& value : depth.values) value = std::min(1.0f, std::max(0.0f, (value - low) * scale));
    return depth;
}

Pixels<std::uint8_t> encodeDepthRgba(Field depth, const DepthMask& layer, const DepthMask& pinned,
                                     const NormalMap& compositeNormals, float low, float high,
                                     const DepthBakeParams& params, DepthPictureKind kind) {
    depth = normaliseDepth(std::move(depth), low, high);
    DepthMask extended = layer;
    growFillMasked(depth, extended, params.extendPasses);

    NormalMap normals = normalsFromDepth(depth, params.gradientStep, params.gradientScale, params.normalZ,
                                         params.slopeKnee, params.slopeLimit);
    if (!compositeNormals.empty()) {
        takeOverNormals(normals, compositeNormals, pinned, params.extendPasses + params.erodePasses);
    }
    if (kind == DepthPictureKind::Layer && isLargeEnoughToBlur(layer, params.normalBlurRadius)) {
        blurNormalsMasked(normals, dilateMask(layer, params.extendPasses), params.normalBlurRadius);
    }

    Pixels<std::uint8_t> rgba(depth.values.size() * 4);
    for (std::size_t i = 0; i < depth.values.size(); ++i) {
        const float* normal = &normals[i * 3];
        const float length = std::sqrt(normal[0] * normal[0] + normal[1] * normal[1] + normal[2] * normal[2]);
        const float divisor = std::max(0.000001f, length);
        // Maps -1..1 to 0..255; a component of 0 gives 127.5, which `toByte` cuts to 127.
        for (std::size_t c = 0; c < 3; ++c) rgba[i * 4 + c] = toByte((normal[c] / divisor * 0.5f + 0.5f) * 255.0f);
        rgba[i * 4 + 3] = toByte(depth.values[i] * 255.0f);
    }
    return rgba;
}

}  // namespace Vantor::Depth
