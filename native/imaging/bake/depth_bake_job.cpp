/*
 * Bakes depth on a thread that starts with the object. The model first infers every composite from
 * its colours alone, then the bake stages run and ask for a layer's depth through a callback.
 * Progress numbers and the state pass to other threads through atomics, the stage text under a
 * mutex. A failure or a stop request travels as an exception up to `run`, which keeps its text and
 * sets the failed state.
 */
#include "native/imaging/bake/depth_bake_job.h"

#include <stdexcept>
#include <utility>

namespace Vantor::Depth {

namespace {

Pixels<std::uint8_t> withoutAlpha(std::span<const std::uint8_t> rgba) {
    // Two pixels, 8 bytes, become 6: bytes 4 to 6 of the second land at 3 to 5.
    Pixels<std::uint8_t> rgb(rgba.size() / 4 * 3);
    for (std::size_t i = 0; i < rgba.size() / 4; ++i) {
        for (std::size_t c = 0; c < 3; ++c) rgb[i * 3 + c] = rgba[i * 4 + c];
    }
    return rgb;
}

}  // namespace

// `total_` counts from `request_`, because the parameter has been moved from by then. The thread
// starts last, since `run` uses the other members at once.
DepthBakeJob::DepthBakeJob(std::shared_ptr<const DepthInference> model, DepthBakeRequest request)
    : model_(std::move(model)),
      request_(std::move(request)),
      total_(static_cast<std::int32_t>(request_.composites.count() + request_.layers.count())),
      thread_([this](const std::stop_token& stop) { run(stop); }) {}

std::string DepthBakeJob::stage() const {
    // No lock is needed here: the thread doesn't touch the text again once it has set `Failed`.
    if (state_ == State::Failed) return errorText_;
    const std::lock_guard lock(stageMutex_);
    return stage_;
}

void DepthBakeJob::run(const std::stop_token& stop) {
    try {
        DepthBakeInput input = inferComposites();
        // Taken before the next line empties the shelf, which frees pictures that the later stages
        // don't use.
        const auto composites = static_cast<std::int32_t>(request_.composites.count());
        request_.composites = {};
        // `inferComposites` has read the layers for their masks, so they can move out now. Behind
        // a shared pointer, copies of this function share one shelf.
        input.layerDepth = [this,
                            layers = std::make_shared<PictureShelf>(std::move(request_.layers))](std::int32_t layer) {
            std::string errorText;
            auto estimate = model_->estimateCached(layers->picture(static_cast<std::size_t>(layer)), request_.width,
                                                   request_.height, &errorText);
            if (estimate->empty()) throw std::runtime_error("layer inference failed: " + errorText);
            return estimate;
        };
        // The inferred composites stay counted: with 4 of them, step 2 of 10 shows as 6 of 14. A
        // stop request is noticed only here, and the exception is what carries it out of the
        // stages.
        input.progress = [&, composites](std::int32_t done, std::int32_t total, const char* stage) {
            if (stop.stop_requested()) throw std::runtime_error("the bake was given up");
            setStage(stage);
            done_ = done + composites;
            total_ = total + composites;
        };
        result_ = runBakeStages(std::move(input));
        if (!result_.errorText.empty()) throw std::runtime_error(result_.errorText);
        state_ = State::Done;
    } catch (const std::exception& error) {
        errorText_ = error.what();
        state_ = State::Failed;
    }
}

DepthBakeInput DepthBakeJob::inferComposites() {
    const std::int32_t width = request_.width, height = request_.height;
    DepthBakeInput input;
    input.width = width;
    input.height = height;
    input.params = request_.params;
    input.visibleLayers = std::move(request_.visibleLayers);
    for (std::size_t i = 0; i < request_.layers.count(); ++i) {
        input.layerMasks.emplace_back(coverageOf(request_.layers.picture(i), width, height));
    }
    setStage("inferring composites");
    for (std::size_t i = 0; i < request_.composites.count(); ++i) {
        const Pixels<std::uint8_t> picture = request_.composites.picture(i);
        std::string errorText;
        Field depth = model_->infer(withoutAlpha(picture), width, height, &errorText);
        if (depth.empty()) throw std::runtime_error("composite inference failed: " + errorText);
        input.compositeDepths.push_back(std::move(depth));
        input.compositeMasks.emplace_back(coverageOf(picture, width, height));
        done_ = static_cast<std::int32_t>(i) + 1;
    }
    return input;
}

void DepthBakeJob::setStage(std::string text) {
    const std::lock_guard lock(stageMutex_);
    stage_ = std::move(text);
}

}  // namespace Vantor::Depth
