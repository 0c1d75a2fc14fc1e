// From bytes, files and live engines to a `CoreModel`, and back to nothing.
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "native/core/capi/core_call.h"
#include "native/core/capi/file_bytes.h"
#include "native/core/capi/live_bases.h"
#include "native/core/engine/live_engine.h"

using namespace Vantor::Core;

namespace {

// Callers may pass no status, as the benchmark does, so the pointer is tested here once for the
// whole file.
void report(std::int32_t* status, std::int32_t value) {
    if (status) *status = value;
}

// A refused load has no model to carry the error, so the reason goes to the calling thread's
// error, where Core_LastError(nullptr) finds it. The null result lets callers refuse in one return
// statement.
CoreModel* refuseLoad(std::int32_t* status, CoreStatus value, std::string_view reason, std::string_view detail = {}) {
    threadError().set(reason, detail);
    report(status, value);
    return nullptr;
}

// Every load runs in here, so that a lack of memory is one more reason to refuse.
template <class Work>
CoreModel* guardedLoad(std::int32_t* status, Work&& work) noexcept {
    // The function is noexcept, so an exception that got past guarded would end the process. The
    // second lambda turns the reason into kCoreFailed and a null model.
    return guarded([&]() -> CoreModel* { return work(); },
                   [&](const char* reason) { return refuseLoad(status, kCoreFailed, reason); });
}

// Until release() the unique_ptr owns the model, so a refusal halfway frees it. The prepare
// callback gives the live loads a chance to change the ModelData during the load.
CoreModel* loadModel(const std::uint8_t* bytes, std::uint64_t size, std::int32_t* status,
                     const std::function<void(ModelData&)>& prepare = {}, AppearanceMemory* memory = nullptr) {
    if (!bytes || size == 0) return refuseLoad(status, kCoreBadArgument, kBadArgument, ": no bytes");
    auto model = std::make_unique<CoreModel>();
    std::string error;
    if (!model->runtime.load({bytes, static_cast<std::size_t>(size)}, error, prepare, memory)) {
        // The status hangs on the wording of the error: "not a runtime blob (bad magic)" gives
        // kCoreNoModelFile, while "runtime blob version 99 is not supported" gives kCoreFailed.
        // Rewording the reader's message changes what callers get.
        const bool isModelFile = !error.starts_with("not a runtime blob");
        return refuseLoad(status, isModelFile ? kCoreFailed : kCoreNoModelFile, error);
    }
    report(status, kCoreOk);
    return model.release();
}

}  // namespace

CoreModel* Core_LoadFromMemory(const std::uint8_t* bytes, std::uint64_t size, std::int32_t* status) {
    return guardedLoad(status, [&] { return loadModel(bytes, size, status); });
}

CoreModel* Core_LoadFromFile(const char* path, std::int32_t* status) {
    return guardedLoad(status, [&]() -> CoreModel* {
        if (!path || !*path) return refuseLoad(status, kCoreBadArgument, kBadArgument, ": no path");
        FileBytes bytes;
        if (!readFile(path, bytes)) return refuseLoad(status, kCoreBadArgument, "cannot read ", path);
        // The file's bytes go away when this lambda returns, so the model must not point into
        // them. An empty file is refused in loadModel with "no bytes".
        return loadModel(bytes.data.get(), bytes.size, status);
    });
}

CoreModel* Core_LoadLiveModel(const std::uint8_t* bytes, std::uint64_t size, const LiveBases* bases,
                              std::int32_t* status) {
    return guardedLoad(status, [&] {
        return loadModel(bytes, size, status,
                         [&](ModelData& model) { applyLiveBases(model, bases ? *bases : LiveBases{}); },
                         bases ? bases->appearanceMemory.get() : nullptr);
    });
}

void Core_Unload(CoreModel* model) { std::default_delete<CoreModel>()(model); }

CoreModel* Engine_LoadLiveModel(LiveEngine* engine, const std::uint8_t* bytes, std::uint64_t size,
                                const std::int32_t* layers, std::int32_t layerCount, std::int32_t* status) {
    // Writes just the status and leaves the thread's error as it was, so an earlier message can
    // still be read after this.
    if (!engine) {
        report(status, kCoreBadArgument);
        return nullptr;
    }
    return guardedLoad(status, [&] {
        LiveBases bases;
        // Without a layer list the set stays empty and the load goes on. Copying happens inside
        // the guard because it can run out of memory too.
        if (layers) bases = copyLiveBases(*engine, layers, layerCount);
        return loadModel(bytes, size, status, [&](ModelData& model) { applyLiveBases(model, bases); },
                         engine->appearanceMemory.get());
    });
}

// A null engine or list gives an empty set, not null. The caller owns the result and gives it back
// to LiveBasesFree.
LiveBases* Engine_CopyLiveBases(LiveEngine* engine, const std::int32_t* layers, std::int32_t layerCount) {
    return guardedCall<LiveBases*>(nullptr, [&] {
        auto bases = std::make_unique<LiveBases>();
        if (engine && layers) *bases = copyLiveBases(*engine, layers, layerCount);
        return bases.release();
    });
}

void LiveBasesFree(LiveBases* bases) { std::default_delete<LiveBases>()(bases); }
