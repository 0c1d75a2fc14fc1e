/*
 * Makes a runtime model from a file and the bases of an editor's engine. The bases are copied out
 * of the session first, on the calling thread; load() then works from that copy and the file, in a
 * worker or in place. Its result carries either a model or the engine's error text, and the text
 * becomes an exception once control is back in the coroutine.
 */
#include "app/engine/session/load_live_model.h"

#include "app/engine/bindings/engine_values.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/l10n/common_messages.h"

namespace quillo {

namespace {

struct FreeLiveBases {
    void (*free)(LiveBases*) = nullptr;
    void operator()(LiveBases* bases) const { free(bases); }
};
using LiveBasesPtr = std::unique_ptr<LiveBases, FreeLiveBases>;

struct LoadedModel {
    CoreModelPtr model;
    QString error;  // why there is none
};

// Runs in a worker too, so it gets what it needs as arguments and returns the error as text
// instead of throwing.
LoadedModel load(const EngineBindings& engine, const QByteArray& file, const LiveBasesPtr& bases) {
    CoreModelPtr model(engine.Core_LoadLiveModel(reinterpret_cast<const std::uint8_t*>(file.constData()),
                                                 std::uint64_t(file.size()), bases.get(), nullptr),
                       {engine.Core_Unload.pointer()});
    if (model) return {std::move(model), {}};
    return {nullptr, engineText(engine.Core_LastError(nullptr))};
}

}  // namespace

Task<CoreModelPtr> loadLiveModel(const EngineSessionHolder& session, const EngineWorkerService* workers,
                                 QByteArray file, std::vector<int> layers) {
    if (!session.engine()) co_return CoreModelPtr();
    const EngineBindings& engine = session.bindings();
    // Copied before the first wait, because the session may change or be destroyed while a worker
    // loads.
    LiveBasesPtr bases(engine.Engine_CopyLiveBases(session.engine(), layers.data(), int(layers.size())),
                       {engine.LiveBasesFree.pointer()});
    LoadedModel loaded;
    if (workers) {
        loaded = co_await workers->runWithEngineInWorker(load, std::move(file), std::move(bases));
    } else {
        loaded = load(engine, file, bases);
    }
    // An engine that gives no reason still leaves the user with a general sentence.
    if (!loaded.model)
        throw LiveRigError(loaded.error.isEmpty() ? commonMessages().thatDidNotWorkSentence() : loaded.error);
    co_return std::move(loaded.model);
}

}  // namespace quillo
