// The calls that load depth models and bake depth.
#include <algorithm>
#include <exception>
#include <string>

#include "native/imaging/bake/depth_registry.h"
#include "native/imaging/inference/depth_cache.h"
#include "native/rigbridge.h"

using namespace Vantor::Depth;

namespace {

void write(float* target, float value) {
    if (target) *target = value;
}

void write(int32_t* target, int32_t value) {
    if (target) *target = value;
}

// Null unless the bake is done.
const DepthBakeResult* resultOf(const std::shared_ptr<const DepthBakeJob>& job) {
    return job ? job->result() : nullptr;
}

// The shelf doesn't check the index itself. `rgba` must have space for the shelf's
// `pictureBytes()`; a null buffer or an unknown index gives 0 and writes nothing.
int32_t copyPicture(const PictureShelf& pictures, int32_t index, uint8_t* rgba) {
    if (index < 0 || static_cast<std::size_t>(index) >= pictures.count() || !rgba) return 0;
    pictures.copyTo(static_cast<std::size_t>(index), rgba);
    return 1;
}

// A count of 0 passes even with a null array, which lets a bake go without layers.
bool hasNull(const uint8_t* const* pictures, int32_t count) {
    return count > 0 && (!pictures || std::find(pictures, pictures + count, nullptr) != pictures + count);
}

// The shelf takes copies, so the caller may release its pictures once the start call has returned.
PictureShelf copied(const uint8_t* const* pictures, int32_t count, int32_t width, int32_t height) {
    PictureShelf shelf(width, height);
    for (int32_t i = 0; i < count; ++i) shelf.add(pictures[i]);
    return shelf;
}

}  // namespace

uint64_t DepthModel_Load(const char* path, int32_t preferGpu) {
    try {
        // A `std::string` can't be made from null, so a null path becomes an empty one.
        return DepthRegistry::instance().loadDepthModel(path ? path : "", preferGpu != 0);
    } catch (const std::exception&) {
        return 0;
    }
}

const char* DepthModel_LastError() {
    try {
        // Each thread has its own text, so the pointer returned stays valid until the same thread
        // calls this function again. The other calls that return text work alike, each with a text
        // of its own.
        thread_local std::string text;
        const std::string error = DepthRegistry::instance().lastError();
        text = error;
        return text.c_str();
    } catch (const std::exception&) {
        return "";
    }
}

const char* DepthModel_Provider(uint64_t model) {
    try {
        thread_local std::string text;
        const auto found = DepthRegistry::instance().findDepthModel(model);
        // The text is copied, so it stays readable after the model is destroyed.
        text = found ? found->provider().c_str() : "";
        return text.c_str();
    } catch (const std::exception&) {
        return "";
    }
}

int32_t DepthModel_InputSide(uint64_t model) {
    const auto found = DepthRegistry::instance().findDepthModel(model);
    return found ? found->inputSide() : 0;
}

// Only the registry's reference goes: a bake that is running holds its own and can finish with the
// model.
void DepthModel_Destroy(uint64_t model) { DepthRegistry::instance().removeDepthModel(model); }

void DepthCache_Clear() { DepthCache::instance().clear(); }

// Checks the arguments, copies the pictures and starts the job, all before returning; inference
// and baking then go on in the job's thread. Returns 0 for an unknown model, a size that isn't
// positive, no composites, a negative layer count or a null among the pictures. Each picture must
// hold width * height * 4 bytes, and `visibility` layerCount * compositeCount numbers.
uint64_t DepthBake_Start(uint64_t model, int32_t width, int32_t height, int32_t layerCount,
                         const uint8_t* const* layers, int32_t compositeCount, const uint8_t* const* composites,
                         const int32_t* visibility, int32_t erodePasses, int32_t fillDownsample,
                         int32_t fillRelaxPasses, int32_t extendPasses, int32_t gradientStep, float gradientScale,
                         float normalZ, float fullLayerCoverage) {
    try {
        auto loaded = DepthRegistry::instance().findDepthModel(model);
        if (!loaded || width <= 0 || height <= 0 || compositeCount <= 0 || layerCount < 0) return 0;
        if (hasNull(layers, layerCount) || hasNull(composites, compositeCount) || (layerCount > 0 && !visibility))
            return 0;

        DepthBakeRequest request;
        request.width = width;
        request.height = height;
        request.params.erodePasses = erodePasses;
        request.params.fillDownsample = fillDownsample;
        request.params.fillRelaxPasses = fillRelaxPasses;
        request.params.extendPasses = extendPasses;
        request.params.gradientStep = gradientStep;
        request.params.gradientScale = gradientScale;
        request.params.normalZ = normalZ;
        request.params.fullLayerCoverage = fullLayerCoverage;
        request.layers = copied(layers, layerCount, width, height);
        request.composites = copied(composites, compositeCount, width, height);
        // `visibility` is read straight through, one composite after the other. With 3 layers and
        // 2 composites, 1 0 1 0 1 1 gives the lists {0, 2} and {1, 2}. A composite that shows no
        // layer still gets its empty list, which keeps the lists in step with the composites.
        for (int32_t composite = 0; composite < compositeCount; ++composite) {
            std::vector<int32_t>& visible = request.visibleLayers.emplace_back();
            for (int32_t layer = 0; layer < layerCount; ++layer) {
                if (*visibility++) visible.push_back(layer);
            }
        }
        // The thread is already running when the job gets its handle, so the first state a caller
        // sees may even be a finished one.
        return DepthRegistry::instance().addBake(std::make_shared<DepthBakeJob>(std::move(loaded), std::move(request)));
    } catch (const std::exception&) {
        return 0;
    }
}

int32_t DepthBake_State(uint64_t bake) {
    const auto job = DepthRegistry::instance().findBake(bake);
    // The enum's numbers go out as they are, so changing them changes what callers receive.
    return job ? static_cast<int32_t>(job->state()) : kBakeUnknown;
}

void DepthBake_Progress(uint64_t bake, int32_t* done, int32_t* total) {
    const auto job = DepthRegistry::instance().findBake(bake);
    // Either pointer may be null if the caller wants just one number. An unknown bake reads as 0
    // of 0.
    write(done, job ? job->done() : 0);
    write(total, job ? job->total() : 0);
}

const char* DepthBake_Stage(uint64_t bake) {
    try {
        thread_local std::string text;
        const auto job = DepthRegistry::instance().findBake(bake);
        const std::string stage = job ? job->stage() : "";
        text = stage;
        return text.c_str();
    } catch (const std::exception&) {
        return "";
    }
}

void DepthBake_Range(uint64_t bake, float* low, float* high) {
    const auto job = DepthRegistry::instance().findBake(bake);
    const DepthBakeResult* result = resultOf(job);
    // Until the bake is done, and also after it failed, the range reads 0 to 1.
    write(low, result ? result->range.low : 0);
    write(high, result ? result->range.high : 1);
}

float DepthBake_MedianLevels(uint64_t bake) {
    const auto job = DepthRegistry::instance().findBake(bake);
    const DepthBakeResult* result = resultOf(job);
    return result ? result->medianLevels : 0;
}

void DepthBake_LayerRange(uint64_t bake, int32_t layer, float* low, float* high) {
    const auto job = DepthRegistry::instance().findBake(bake);
    const DepthBakeResult* result = resultOf(job);
    // The sign is checked before the cast, and the size only once there is a result.
    const bool isKnown = result && layer >= 0 && static_cast<std::size_t>(layer) < result->layerRanges.size();
    const DepthRange range = isKnown ? result->layerRanges[static_cast<std::size_t>(layer)] : DepthRange{};
    write(low, range.low);
    write(high, range.high);
}

// Returns 1 once the picture is written. Unpacking can run out of memory and throw, which becomes
// 0 here; the buffer may already have been cleared by then, so its content counts only after a 1.
int32_t DepthBake_LayerRgba(uint64_t bake, int32_t layer, uint8_t* rgba) {
    try {
        const auto job = DepthRegistry::instance().findBake(bake);
        const DepthBakeResult* result = resultOf(job);
        return result ? copyPicture(result->layerPictures, layer, rgba) : 0;
    } catch (const std::exception&) {
        return 0;
    }
}

// Gives 0 while the bake runs, because `resultOf` withholds the pictures until all of them are
// finished.
int32_t DepthBake_CompositeRgba(uint64_t bake, int32_t composite, uint8_t* rgba) {
    try {
        const auto job = DepthRegistry::instance().findBake(bake);
        const DepthBakeResult* result = resultOf(job);
        return result ? copyPicture(result->compositePictures, composite, rgba) : 0;
    } catch (const std::exception&) {
        return 0;
    }
}

// The returned reference is dropped at once, outside the registry's lock. If it was the last, the
// job's destructor asks the thread to stop and waits for it, so freeing a running bake can block
// until its next progress report. An unknown handle does nothing.
void DepthBake_Free(uint64_t bake) { DepthRegistry::instance().takeBake(bake); }
