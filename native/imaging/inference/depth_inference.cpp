/*
 * Runs an ONNX depth model on pictures of any shape. load opens a session and records the input
 * side, provider and file identity, and has to succeed before estimate can give a result. estimate
 * centres the picture on a grey square, scales it to the model's input, normalises the colours and
 * keeps the raw answer as a small DepthEstimate; infer brings that to the picture's size. The
 * cached variants take RGBA, lay it over grey and share results between all models through
 * DepthCache, with a key that includes the model's identity.
 */
#include "native/imaging/inference/depth_inference.h"

#include <onnxruntime_cxx_api.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <filesystem>
#include <iostream>
#include <optional>
#include <system_error>

#include "native/imaging/depth/resample.h"
#include "native/imaging/inference/depth_cache.h"
#include "native/imaging/inference/letterbox.h"

namespace Vantor::Depth {

namespace {

// Serves both as the border around pictures that aren't square and as the ground behind
// transparent pixels.
constexpr std::uint8_t kGrey = 128;
constexpr float kFarthestDepth = 1e18f;  // sums and scales of greater ones stop being numbers

// What the models were trained on.
constexpr std::array<float, 3> kColorMean{0.485f, 0.456f, 0.406f};
constexpr std::array<float, 3> kColorDeviation{0.229f, 0.224f, 0.225f};

enum class Processor { Gpu, Cpu };

// Part of the cache key, so a model file overwritten at the same path doesn't get the estimates of
// its predecessor. If the write time can't be read, both numbers become 0.
std::string identityOf(const std::string& path) {
    std::error_code error;
    const std::uintmax_t size = std::filesystem::file_size(path, error);
    const auto written = std::filesystem::last_write_time(path, error);
    if (error) return path + "|0|0";
    return path + "|" + std::to_string(size) + "|" + std::to_string(written.time_since_epoch().count());
}

// Expects width * height * 3 bytes. For a picture of 6 by 3 the side is 6 and top is 1, so its
// first row starts at byte (1 * 6 + 0) * 3 = 18 and the rows around the picture stay grey.
Pixels<std::uint8_t> letterboxed(std::span<const std::uint8_t> rgb, std::int32_t width, std::int32_t height) {
    const Letterbox box(width, height);
    const std::size_t side = static_cast<std::size_t>(box.side), rowLength = static_cast<std::size_t>(width) * 3;
    Pixels<std::uint8_t> square(side * side * 3, kGrey);
    for (std::int32_t y = 0; y < height; ++y) {
        std::copy_n(&rgb[static_cast<std::size_t>(y) * rowLength], rowLength,
                    &square[(static_cast<std::size_t>(box.top + y) * side + static_cast<std::size_t>(box.left)) * 3]);
    }
    return square;
}

// One plane a colour, as the models take it.
std::vector<float> colorPlanes(std::span<const std::uint8_t> rgb) {
    const std::size_t pixels = rgb.size() / 3;
    std::vector<float> planes(rgb.size());
    for (std::size_t c = 0; c < 3; ++c) {
        for (std::size_t i = 0; i < pixels; ++i) {
            const float value = static_cast<float>(rgb[i * 3 + c]) / 255.0f;
            // All reds come first, then all greens, then all blues. A red of 255 becomes (1 -
            // 0.485) / 0.229, about 2.25.
            planes[c * pixels + i] = (value - kColorMean[c]) / kColorDeviation[c];
        }
    }
    return planes;
}

Pixels<std::uint8_t> beforeGrey(std::span<const std::uint8_t> rgba) {
    Pixels<std::uint8_t> rgb(rgba.size() / 4 * 3);
    for (std::size_t i = 0; i < rgba.size() / 4; ++i) {
        const float alpha = static_cast<float>(rgba[i * 4 + 3]) / 255.0f;
        for (std::size_t c = 0; c < 3; ++c) {
            // The added 0.5 makes the cast below round to nearest. White with alpha 128 gives 128
            // + 63.75 + 0.5 = 192.25, so 192; with alpha 0 the result is 128 whatever the hidden
            // colour.
            const float value = static_cast<float>(rgba[i * 4 + c]) * alpha + (1 - alpha) * kGrey + 0.5f;
            rgb[i * 3 + c] = static_cast<std::uint8_t>(std::clamp(value, 0.0f, 255.0f));
        }
    }
    return rgb;
}

void tell(std::string* errorText, std::string text) {
    if (errorText) *errorText = std::move(text);
}

// The last two dimensions are the rows and columns of the depth.
Field fieldOf(const Ort::Value& output) {
    // Failures are thrown as Ort::Exception because that is the type estimate catches and turns
    // into errorText.
    if (!output.IsTensor()) throw Ort::Exception("the model gives no depth map", ORT_INVALID_GRAPH);
    const Ort::TensorTypeAndShapeInfo info = output.GetTensorTypeAndShapeInfo();
    const std::vector<std::int64_t> shape = info.GetShape();
    if (info.GetElementType() != ONNX_TENSOR_ELEMENT_DATA_TYPE_FLOAT || shape.size() < 2 ||
        info.GetElementCount() == 0) {
        throw Ort::Exception("the model gives no depth map", ORT_INVALID_GRAPH);
    }
    const float* values = output.GetTensorData<float>();
    Field field;
    field.height = static_cast<std::int32_t>(shape[shape.size() - 2]);
    field.width = static_cast<std::int32_t>(shape.back());
    // Copies the values, since the tensor is gone once estimate returns. If the leading dimensions
    // hold more than one map, only the first is taken.
    field.values.assign(values, values + shape[shape.size() - 2] * shape.back());
    // Comparisons with NaN are false, so this turns away NaN and infinities as well as values that
    // are too large.
    if (!std::all_of(field.values.begin(), field.values.end(),
                     [](float value) { return std::abs(value) <= kFarthestDepth; })) {
        throw Ort::Exception("the model gives depths that are no usable numbers", ORT_FAIL);
    }
    return field;
}

}  // namespace

struct DepthInference::Runtime {
    // Declared before the session so that it is destroyed after it; a session must not outlive its
    // environment.
    Ort::Env environment{ORT_LOGGING_LEVEL_WARNING, "VantorDepth"};
    std::optional<Ort::Session> session;
    std::string inputName;
    std::string outputName;

    void openSession(const std::string& path, Processor processor) {
        Ort::SessionOptions options;
        options.SetGraphOptimizationLevel(ORT_ENABLE_ALL);
        if (processor == Processor::Gpu) {
            // The DirectML provider works only with memory patterns off and sequential execution.
            options.DisableMemPattern();
            options.SetExecutionMode(ORT_SEQUENTIAL);
            options.AppendExecutionProvider("DML", {{"device_id", "0"}});
        } else {
            // Zero leaves the number of threads to the runtime.
            options.SetIntraOpNumThreads(0);
        }
        session.emplace(environment, path.c_str(), options);
    }
};

DepthInference::DepthInference() = default;
// Defined here, where Runtime is a complete type, because the unique_ptr has to be able to delete
// it.
DepthInference::~DepthInference() = default;

// Builds the new Runtime on the side and moves it in at the end, so a load that returns a reason
// leaves the former session in place. Nothing locks these members, so no estimate may run during a
// load.
std::string DepthInference::load(const std::string& path, bool preferGpu) {
    try {
        auto runtime = std::make_unique<Runtime>();
        Processor processor = preferGpu ? Processor::Gpu : Processor::Cpu;
        if (preferGpu) {
            // This catches whatever keeps the GPU session from opening, a bad model file included.
            // Such a file then fails again on the CPU, and the outer catch returns the reason.
            try {
                runtime->openSession(path, processor);
            } catch (const Ort::Exception& error) {
                std::cerr << std::string("[Depth] DirectML unavailable (") + error.what() + "); using CPU\n"
                          << std::flush;
                processor = Processor::Cpu;
            }
        }
        // Tests processor and not preferGpu, because the fallback above changes it.
        if (processor == Processor::Cpu) runtime->openSession(path, processor);

        const Ort::AllocatorWithDefaultOptions allocator;
        // The runtime's string is freed at the end of the statement; inputName keeps a copy.
        runtime->inputName = runtime->session->GetInputNameAllocated(0, allocator).get();
        runtime->outputName = runtime->session->GetOutputNameAllocated(0, allocator).get();
        const Ort::TypeInfo input = runtime->session->GetInputTypeInfo(0);
        if (input.GetONNXType() != ONNX_TYPE_TENSOR) return "the model takes no picture";
        const std::vector<std::int64_t> shape = input.GetTensorTypeAndShapeInfo().GetShape();
        // The shape is batch, colours, rows, columns. A model that leaves its size open states no
        // positive number here, and inputSide_ keeps its value, 518 in a new object.
        if (shape.size() == 4 && shape[2] > 0) inputSide_ = static_cast<std::int32_t>(shape[2]);

        provider_ = processor == Processor::Gpu ? "DmlExecutionProvider" : "CPUExecutionProvider";
        identity_ = identityOf(path);
        runtime_ = std::move(runtime);
        return "";
    } catch (const std::exception& error) {
        return error.what();
    }
}

DepthEstimate DepthInference::estimate(std::span<const std::uint8_t> rgb, std::int32_t width, std::int32_t height,
                                       std::string* errorText) const {
    if (!runtime_) {
        tell(errorText, "no model loaded");
        return {};
    }
    if (width <= 0 || height <= 0) {
        tell(errorText, "the picture is empty");
        return {};
    }
    try {
        const std::int32_t side = std::max(width, height);
        // The tensor below uses this memory without copying it, so planes must live until Run has
        // returned.
        std::vector<float> planes =
            colorPlanes(resizeRgb8(letterboxed(rgb, width, height), side, side, inputSide_, inputSide_));
        const std::array<std::int64_t, 4> shape{1, 3, inputSide_, inputSide_};
        const Ort::MemoryInfo memory = Ort::MemoryInfo::CreateCpu(OrtArenaAllocator, OrtMemTypeDefault);
        const Ort::Value input =
            Ort::Value::CreateTensor<float>(memory, planes.data(), planes.size(), shape.data(), shape.size());
        const char* inputName = runtime_->inputName.c_str();
        const char* outputName = runtime_->outputName.c_str();
        const std::vector<Ort::Value> outputs =
            runtime_->session->Run(Ort::RunOptions{nullptr}, &inputName, &input, 1, &outputName, 1);
        // Keeps the picture's own width and height with the square answer, as atPictureSize needs
        // them to find and cut the border.
        return {fieldOf(outputs[0]), width, height};
    } catch (const Ort::Exception& error) {
        tell(errorText, error.what());
        return {};
    }
}

std::shared_ptr<const DepthEstimate> DepthInference::estimateCached(std::span<const std::uint8_t> rgba,
                                                                    std::int32_t width, std::int32_t height,
                                                                    std::string* errorText) const {
    // Made from the RGBA bytes before blending, so a hit costs only the hash.
    const std::uint64_t key = cacheKey(rgba, width, height);
    if (auto known = DepthCache::instance().find(key)) return known;
    auto fresh = std::make_shared<const DepthEstimate>(estimate(beforeGrey(rgba), width, height, errorText));
    // A failure isn't remembered, so the next call tries again. The lock isn't held while the
    // model runs: two threads with the same new picture may both run it, and the cache keeps the
    // estimate inserted first.
    if (!fresh->empty()) DepthCache::instance().insert(key, fresh);
    return fresh;
}

Field DepthInference::infer(std::span<const std::uint8_t> rgb, std::int32_t width, std::int32_t height,
                            std::string* errorText) const {
    // After a failure the estimate is empty, and atPictureSize turns that into an empty field.
    return estimate(rgb, width, height, errorText).atPictureSize();
}

Field DepthInference::inferCached(std::span<const std::uint8_t> rgba, std::int32_t width, std::int32_t height,
                                  std::string* errorText) const {
    // The pointer is never null, since a failure comes back as an empty estimate.
    return estimateCached(rgba, width, height, errorText)->atPictureSize();
}

// FNV-1a over everything that the estimate depends on.
std::uint64_t DepthInference::cacheKey(std::span<const std::uint8_t> rgba, std::int32_t width,
                                       std::int32_t height) const {
    std::uint64_t hash = 0x14650fb0739d0383;
    const auto add = [&](std::uint8_t byte) { hash = (hash ^ byte) * 0x100000001b3; };
    for (const std::uint8_t byte : rgba) add(byte);
    // The size is hashed because the same bytes can be a picture of 4 by 2 or of 2 by 4, and
    // inputSide_ because it changes what the model sees.
    for (const std::int32_t number : {width, height, inputSide_}) {
        // Goes from the lowest byte up by shifting, so the key doesn't depend on the machine's
        // byte order.
        for (int shift = 0; shift < 32; shift += 8)
            add(static_cast<std::uint8_t>(static_cast<std::uint32_t>(number) >> shift));
    }
    for (const char character : provider_) add(static_cast<std::uint8_t>(character));
    // Separates the two strings; without it "ab" and "c" would hash like "a" and "bc".
    add(0);
    for (const char character : identity_) add(static_cast<std::uint8_t>(character));
    return hash;
}

}  // namespace Vantor::Depth
