/*
 * Turns the depths of several composites and the masks of the layers into depth pictures on one
 * common range. Bake::run() brings the composites to one scale, picks for each layer the composite
 * that shows most of it, and builds the layer's depth from there. Samples gathered on the way set
 * the range, which the normals and both encoding steps then need. The stages hand their results on
 * through members indexed by layer or by composite, so their order is fixed. Encoding the
 * composites gives their depths away and therefore comes last.
 */
#include "native/imaging/bake/bake_stages.h"

#include <algorithm>
#include <random>
#include <span>
#include <utility>

#include "native/imaging/bake/layer_depth.h"
#include "native/imaging/depth/depth_picture.h"
#include "native/imaging/depth/field_filters.h"
#include "native/imaging/depth/normals.h"
#include "native/imaging/depth/statistics.h"

namespace Vantor::Depth {

namespace {

constexpr std::size_t kMostSamples = 20000;  // of one layer, for the range
constexpr float kNarrowestRange = 0.000001f;

// Where a layer is seen best.
struct BestView {
    // Stays 0 for a layer that is visible nowhere, which makes the first composite its reference.
    std::int32_t composite = 0;
    PackedMask part;
};

// The values come in pixel order, so the first ones belong to one end of the picture. That is why
// measure() shuffles before it cuts a long list short.
Pixels<float> valuesInside(const Field& depth, const DepthMask& mask) {
    Pixels<float> values;
    values.reserve(mask.setCount());
    for (std::size_t i = 0; i < mask.bytes.size(); ++i) {
        if (mask.bytes[i]) values.push_back(depth.values[i]);
    }
    return values;
}

// The standard library leaves open how its shuffle draws, and the order decides which samples are kept.
void shuffle(std::span<float> values, std::mt19937& random) {
    constexpr std::uint32_t kMost = std::mt19937::max();
    for (std::size_t i = 1; i < values.size(); ++i) {
        const auto choices = static_cast<std::uint32_t>(i + 1);
        // True when the 2^32 possible draws split evenly among the choices, as for 2; then no draw
        // has to be refused.
        const bool dividesEvenly = kMost % choices == i;
        std::uint32_t drawn = static_cast<std::uint32_t>(random());
        while (!dividesEvenly && drawn / choices >= kMost / choices) drawn = static_cast<std::uint32_t>(random());
        std::swap(values[i], values[drawn % choices]);
    }
}

DepthRange middleOf(std::span<float> values, float leftOut) {
    return {percentileOf(values, leftOut), percentileOf(values, 100 - leftOut)};
}

class Bake {
public:
    // The members are initialised in the order of their declaration: input_ must be filled before
    // params_ refers into it and depths_ takes the composites out of it. From here on
    // input_.compositeDepths is empty. A copied Bake would still refer to the parameters of the
    // one it came from.
    explicit Bake(DepthBakeInput input)
        : input_(std::move(input)), params_(input_.params), depths_(std::move(input_.compositeDepths)) {}

    // Can run once per object, since it moves the result out and uses up the depths.
    DepthBakeResult run() {
        const std::size_t composites = depths_.size();
        if (composites == 0 || input_.compositeMasks.size() != composites ||
            input_.visibleLayers.size() != composites) {
            return failed("bake needs at least one composite, with a mask and a visibility set each");
        }
        alignComposites();
        findBestViews();
        calibrateLayers();
        // Letting go of the callback here frees what it holds before the pictures are made.
        input_.layerDepth = nullptr;
        if (!findRange()) return failed("No layer had any pixels, so there is nothing to set the depth range from.");
        makeCompositeNormals();
        encodeLayers();
        encodeComposites();
        report(layerCount(), layerCount(), "done");
        return std::move(result_);
    }

private:
    static DepthBakeResult failed(const char* reason) {
        DepthBakeResult result;
        result.errorText = reason;
        return result;
    }

    std::int32_t layerCount() const { return static_cast<std::int32_t>(input_.layerMasks.size()); }

    void report(std::int32_t done, std::int32_t total, const char* stage) const {
        if (input_.progress) input_.progress(done, total, stage);
    }

    // The first composite's scale becomes everybody's.
    void alignComposites() {
        // The fit maps composite k onto composite 0 within the mask of k. If the first holds x and
        // the second 50 + 2x, the scale is 0.5 and the offset -25.
        for (std::size_t k = 1; k < depths_.size(); ++k) {
            const DepthAffine fit =
                fitDepthAffine(depths_[k], depths_[0], input_.compositeMasks[k].unpack(), kWorstShare);
            for (float& value : depths_[k].values) value = fit.scale * value + fit.offset;
        }
    }

    void findBestViews() {
        bestViews_.resize(input_.layerMasks.size());
        for (std::size_t k = 0; k < depths_.size(); ++k) {
            DepthMask covered(input_.width, input_.height);
            const std::vector<std::int32_t>& layers = input_.visibleLayers[k];
            // From the top layer down, with covered carried along, so that a layer is judged by
            // what the layers above it leave free.
            for (auto layer = layers.rbegin(); layer != layers.rend(); ++layer) {
                // Unknown layer numbers are passed over and hide nothing.
                if (*layer < 0 || *layer >= layerCount()) continue;
                const auto i = static_cast<std::size_t>(*layer);
                if (input_.layerMasks[i].setCount() == 0) continue;
                const DepthMask part = takeVisiblePart(input_.layerMasks[i].unpack(), covered);
                // Strictly greater, so between equal views the earlier composite wins, and a layer
                // without a visible pixel keeps the default view.
                if (part.setCount() > bestViews_[i].part.setCount())
                    bestViews_[i] = {static_cast<std::int32_t>(k), part};
            }
        }
    }

    void calibrateLayers() {
        // One fixed seed for the whole bake. The layers share the generator, so the draws for one
        // depend on how many the layers before it took.
        std::mt19937 random(0);
        result_.layerRanges.resize(input_.layerMasks.size());
        for (std::int32_t layer = 0; layer < layerCount(); ++layer) {
            report(layer, layerCount(), "calibrating layers");
            const auto i = static_cast<std::size_t>(layer);
            const DepthMask mask = input_.layerMasks[i].unpack();
            if (input_.layerMasks[i].setCount() == 0) {
                // An empty layer still gets an entry, which keeps layerDepths_ in step with the
                // layer numbers. Its range stays 0 to 0, and it adds neither samples nor a span.
                layerDepths_.emplace_back(mask);
                continue;
            }
            BestView& view = bestViews_[i];
            const Field& composite = depths_[static_cast<std::size_t>(view.composite)];
            // A layer hidden in all composites is treated as if its whole mask were visible. The
            // callback refers to the loop variable, so it must not be kept beyond this call.
            layerDepths_.emplace_back(mask, view.part.setCount() > 0 ? view.part.unpack() : mask, composite, params_,
                                      [&] { return input_.layerDepth ? input_.layerDepth(layer) : nullptr; });
            // The mask is no longer needed, but view.composite is: encodeLayers() must use the
            // same reference again.
            view.part = {};
            measure(i, valuesInside(layerDepths_[i].over(composite), mask), random);
        }
    }

    // Takes from the layer's depths what the range and the figures need.
    void measure(std::size_t layer, Pixels<float> values, std::mt19937& random) {
        const double coverage =
            static_cast<double>(values.size()) / (static_cast<double>(input_.width) * input_.height);
        if (values.size() > kMostSamples) shuffle(values, random);
        // A layer whose coverage reaches fullLayerCoverage counts as a background. On a canvas of
        // 32 by 32, four full columns cover 128 / 1024 = 0.125.
        std::vector<float>& samples = params_.fullLayerCoverage > coverage ? partialLayers_ : fullLayers_;
        samples.insert(samples.end(), values.begin(),
                       values.begin() + static_cast<std::ptrdiff_t>(std::min(values.size(), kMostSamples)));

        // The percentiles come from all values of the layer, not from the samples alone. The span
        // leaves out 1 percent at either end, the reported range half a percent.
        const DepthRange inner = middleOf(values, 1);
        spans_.push_back(inner.high - inner.low);
        result_.layerRanges[layer] = middleOf(values, 0.5f);
    }

    // False when no layer has pixels. Backgrounds count only when there is nothing else.
    bool findRange() {
        std::vector<float>& samples = partialLayers_.empty() ? fullLayers_ : partialLayers_;
        // Past this line spans_ has an entry too, since measure() fills both together.
        if (samples.empty()) return false;
        DepthRange range = middleOf(samples, 0.5f);

        Pixels<float> seen;
        for (std::size_t k = 0; k < depths_.size(); ++k) {
            const Pixels<float> values = valuesInside(depths_[k], input_.compositeMasks[k].unpack());
            seen.insert(seen.end(), values.begin(), values.end());
        }
        if (!seen.empty()) {
            const DepthRange composite = middleOf(seen, 0.5f);
            // The layers may go beyond what the composites show by a tenth of its extent.
            // Composites from 0 to 31 give a margin of 3.1 and limit the range to -3.1 and 34.1.
            const float margin = 0.1f * std::max(kNarrowestRange, composite.high - composite.low);
            range.low = std::max(range.low, composite.low - margin);
            range.high = std::min(range.high, composite.high + margin);
        }
        // Catches a flat drawing as well as limits that crossed above, and keeps the division
        // below away from 0.
        if (range.high - range.low < kNarrowestRange) range.high = range.low + 1;
        result_.range = range;
        result_.medianLevels = percentileOf(spans_, 50) * 256 / (range.high - range.low);
        return true;
    }

    void makeCompositeNormals() {
        report(0, static_cast<std::int32_t>(depths_.size()), "composite normals");
        for (std::size_t k = 0; k < depths_.size(); ++k) {
            const DepthMask mask = input_.compositeMasks[k].unpack();
            // Needs the final range, so findRange() has to come first.
            const Field depth = medianFilterMasked(normaliseDepth(depths_[k], result_.range.low, result_.range.high),
                                                   mask, params_.medianRadius);
            normals_.push_back(normalsFromDepth(depth, params_.gradientStep, params_.gradientScale, params_.normalZ,
                                                params_.slopeKnee, params_.slopeLimit));
            flattenNormalsAtRim(normals_.back(), mask, params_.gradientStep);
        }
    }

    void encodeLayers() {
        result_.layerPictures = PictureShelf(input_.width, input_.height);
        for (std::int32_t layer = 0; layer < layerCount(); ++layer) {
            report(layer, layerCount(), "encoding layers");
            const auto i = static_cast<std::size_t>(layer);
            const auto reference = static_cast<std::size_t>(bestViews_[i].composite);
            const Pixels<std::uint8_t> picture =
                encodeDepthRgba(layerDepths_[i].over(depths_[reference]), input_.layerMasks[i].unpack(),
                                layerDepths_[i].pinned().unpack(), normals_[reference], result_.range.low,
                                result_.range.high, params_, DepthPictureKind::Layer);
            // Empty layers get a picture as well, so that picture and layer numbers agree.
            result_.layerPictures.add(picture.data());
        }
        layerDepths_.clear();
    }

    void encodeComposites() {
        result_.compositePictures = PictureShelf(input_.width, input_.height);
        // Stands in for both masks: the whole canvas is encoded, whatever the composite's own mask
        // says.
        const DepthMask all(input_.width, input_.height, true);
        for (std::size_t k = 0; k < depths_.size(); ++k) {
            // Moves the depth out, so depths_ cannot be used after this loop.
            const Pixels<std::uint8_t> picture =
                encodeDepthRgba(std::move(depths_[k]), all, all, normals_[k], result_.range.low, result_.range.high,
                                params_, DepthPictureKind::Composite);
            result_.compositePictures.add(picture.data());
        }
    }

    DepthBakeInput input_;
    const DepthBakeParams& params_;
    std::vector<Field> depths_;  // of the composites, all on the first one's scale
    std::vector<NormalMap> normals_;
    std::vector<BestView> bestViews_;
    std::vector<LayerDepth> layerDepths_;
    std::vector<float> partialLayers_;  // samples
    std::vector<float> fullLayers_;     // of layers that cover the canvas
    std::vector<float> spans_;
    DepthBakeResult result_;
};

}  // namespace

DepthBakeResult runBakeStages(DepthBakeInput input) { return Bake(std::move(input)).run(); }

}  // namespace Vantor::Depth
