/*
 * Bakes depth and normals for one document at a time, as a chain of coroutine stages: load the
 * model, draw each layer, draw what is seen of them together, let the engine infer, and store the
 * results in the document. The stages hand their work on in a Run and check after their waits that
 * engine, session and document are still the same; if not, they stop quietly. Real failures are
 * thrown and end up in bake(), which turns them into a notice. Captured states add composites to
 * later bakes, and restore() takes up a cached bake without the model.
 */
#include "app/stage/depth/depth_bake_engine.h"

#include <algorithm>

#include <QCoroTimer>

#include "app/base/background.h"
#include "app/base/guarded.h"
#include "app/base/json.h"
#include "app/base/log.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_image_cache.h"
#include "app/engine/bindings/engine_bindings.h"
#include "app/engine/context/cover_renderer.h"
#include "app/engine/context/drawing_at_rest.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/editor_session.h"
#include "app/engine/context/layer_view_source.h"
#include "app/files/depth/depth_maps.h"
#include "app/l10n/document_messages.h"
#include "app/l10n/stage_messages.h"
#include "app/notices/background_task_tracker.h"
#include "app/stage/depth/bake_layers.h"

namespace quillo {

namespace {

using std::chrono::milliseconds;

constexpr milliseconds kPolling{120};

class BakeError : public std::runtime_error {
public:
    explicit BakeError(const QString& text) : std::runtime_error(text.toStdString()) {}
};

/// What the engine needs to know of the layers and of what is seen of them together.
struct BakeInput {
    QSize size;
    // `ids` and `layers` run in parallel, as do `composites` and `visible`; entries must be added
    // to both of a pair together.
    std::vector<int> ids;
    std::vector<QImage> layers;
    std::vector<QImage> composites;
    std::vector<std::set<int>> visible;  // of each composite, by the layers' places in `ids`

    // Translates ids to places, as the engine knows layers only by their order. With `ids` of 7,
    // 3, 9, the set {3, 9, 12} gives {1, 2}: a layer that wasn't drawn drops out.
    std::set<int> placesOf(const std::set<int>& layerIds) const {
        std::set<int> places;
        for (std::size_t i = 0; i < ids.size(); ++i)
            if (layerIds.contains(ids[i])) places.insert(int(i));
        return places;
    }
};

/// A bake that runs in the engine. Ending it waits for the engine, and so happens in the background.
class BakeJob {
public:
    BakeJob(const EngineBindings& engine, quint64 id) : engine_(engine), id_(id) {}
    ~BakeJob() {
        // The background call gets just the function's pointer and the id, and nothing of the job,
        // which is gone by the time it runs. An id of 0 means that the bake never started, so
        // there is nothing to free.
        const auto free = [](decltype(&DepthBake_Free) free, quint64 id) { free(id); };
        if (id_) spawn(runInBackground(free, engine_.DepthBake_Free.pointer(), id_), "DepthBakeEngine: free");
    }
    // A copy would free the same id a second time.
    BakeJob(const BakeJob&) = delete;
    BakeJob& operator=(const BakeJob&) = delete;

    quint64 id() const { return id_; }
    DepthBakeState state() const { return depthBakeState(engine_.DepthBake_State(id_)); }
    /// 0 to 1.
    double progress() const {
        std::int32_t done = 0, total = 0;
        engine_.DepthBake_Progress(id_, &done, &total);
        // A total of 0 counts as no progress, which also avoids the division by zero.
        return total > 0 ? double(done) / total : 0;
    }
    /// Null when the engine has none.
    QImage layer(int place, QSize size) const {
        // The engine isn't told how large the buffer is, so `size` must be the one that the bake
        // was started with.
        QImage picture(size, QImage::Format_RGBA8888);
        return engine_.DepthBake_LayerRgba(id_, place, picture.bits()) == 1 ? picture : QImage();
    }

private:
    const EngineBindings& engine_;
    const quint64 id_;
};

quint64 startBake(const EngineBindings& engine, quint64 model, const BakeInput& input) {
    std::vector<const std::uint8_t*> layers, composites;
    for (const QImage& layer : input.layers) layers.push_back(layer.constBits());
    for (const QImage& composite : input.composites) composites.push_back(composite.constBits());
    // One flat table, composite after composite, with a 1 or 0 for each layer. For three layers
    // and the composites {0, 2} and {1} it reads 1, 0, 1, 0, 1, 0.
    std::vector<std::int32_t> visibility;
    for (const std::set<int>& visible : input.visible)
        for (int layer = 0; layer < int(layers.size()); ++layer) visibility.push_back(visible.contains(layer));
    return engine.DepthBake_Start(model, input.size.width(), input.size.height(), std::int32_t(layers.size()), layers.data(),
                                  std::int32_t(composites.size()), composites.data(), visibility.data(), 4, 4, 240, 12, 8,
                                  3.0f, 0.12f, 0.95f);
}

QSize sizeOf(const LayerDocument& document) { return {document.width, document.height}; }

QString shortest(float number) { return QString::fromUtf8(jsonText(Json(double(number)))); }

}  // namespace

DepthBakeEngine::~DepthBakeEngine() = default;

DepthBakeEngine::Document DepthBakeEngine::documentOf(EditorSession& session) {
    return {session.watch(), session.context().document.layers.documentRevision()};
}

void DepthBakeEngine::setProgress(double progress) {
    progress_ = progress;
    notifyListeners();
}

/// `session` is null when it has ended.
bool DepthBakeEngine::fail(EditorSession* session, const QString& text) {
    notice_ = text;
    logLine("DepthBakeEngine", text);
    // The document's store hears of the failure as well, but only while there is a session to
    // reach it through. The result is always false, so that bake() can return the call directly.
    if (session) session->context().document.part<DepthStore>().fail(text);
    notifyListeners();
    return false;
}

Task<bool> DepthBakeEngine::bake(EditorSession& session, DepthEncoder encoder) {
    // Turned away without a notice, so that a call during a bake doesn't disturb what that bake
    // reports. The checks up to the model file come before `isBusy_` is set and so have nothing to
    // undo.
    if (!isOffered(encoder) || isBusy_) co_return false;
    if (!session.context().document.layers.document()) co_return fail(&session, documentMessages().noDocumentOpenSentence());
    const QString quality = qualityLabelOf(encoder);
    if (findDepthModelFile(encoder).isEmpty())
        co_return fail(&session, stageMessages().qualityLightQualityIsNotInstalledMegabytes(quality, depthModelOf(encoder).sizeMb));

    std::optional<BusyTask> task;
    if (with_.tasks) task.emplace(*with_.tasks, stageMessages().precomputingLightModuleAtQuality(quality));
    // Taken before the first wait, since afterwards neither this object nor the session can be
    // relied on to exist.
    const WeakGuard alive = guard_.watch(), open = session.watch();
    isBusy_ = true;
    notice_ = {};
    setProgress(0);
    QString failure;
    try {
        co_await run(session, encoder);
    } catch (...) {
        // Only the text is kept here. Reporting it touches members, and that has to wait until
        // `alive` has been checked.
        failure = currentErrorText();
    }
    if (!alive) co_return false;
    // Reset before anyone is notified, so that listeners who hear of the end can start the next
    // bake.
    isBusy_ = false;
    if (!failure.isEmpty()) co_return fail(open ? &session : nullptr, failure);
    notifyListeners();
    co_return bool(open);
}

Task<> DepthBakeEngine::loadModel(DepthEncoder encoder) {
    if (model_ && encoder_ == encoder) co_return;
    // The old model goes before the new one is loaded, so that the two don't take up memory
    // together. Both members are cleared, so a failed load can't pass for a loaded encoder on the
    // next call.
    model_.reset();
    encoder_.reset();
    const WeakGuard alive = guard_.watch();
    const QString path = findDepthModelFile(encoder);
    QString failure;
    std::unique_ptr<DepthModelHandle> model;
    try {
        model = co_await openDepthModel(with_.engine, path);
    } catch (...) {
        failure = currentErrorText();
    }
    if (!alive) co_return;
    if (!model) {
        // From now on findDepthModelFile() passes over this file, and the downloader fetches it
        // anew instead of taking it as present.
        distrustDepthModelFile(path);
        throw BakeError(stageMessages().theDepthModelDoesntLoad(path, failure));
    }
    model_ = std::move(model);
    encoder_ = encoder;
}

/// The document as it was drawn, like its layers: straight RGBA.
QImage DepthBakeEngine::compositeOf(EditorSession& session, QSize size) const {
    DrawingAtRest drawing(session.view());
    return with_.painter.render(drawing, size).convertToFormat(QImage::Format_RGBA8888);
}

/// What the stages of one bake hand on.
struct DepthBakeEngine::Run {
    // Only valid while `open` holds. The Run itself lives in the frame of run(), which waits for
    // each stage, so the stages may keep references to it.
    EditorSession& session;
    const DepthEncoder encoder;
    const WeakGuard alive, open;
    const Document document;
    BakeLayers collected{};
    BakeInput input{};
    double scale = 1;  // from the document's pixels to those of the bake
    std::optional<BakeJob> job{};
};

bool DepthBakeEngine::isCurrent(const Run& run) {
    // The order matters: documentOf() reads the session, which may only happen once `open` has
    // shown that it still exists.
    return run.alive && run.open && documentOf(run.session) == run.document;
}

Task<> DepthBakeEngine::run(EditorSession& session, DepthEncoder encoder) {
    Run run{session, encoder, guard_.watch(), session.watch(), documentOf(session)};
    // The engine's cache is kept between bakes of the same document and dropped as soon as another
    // one is baked.
    if (last_ && last_ != run.document) with_.engine.DepthCache_Clear();
    last_ = run.document;
    // Returns to the event loop once, so that the busy state can be shown before the work begins.
    co_await QCoro::sleepFor(milliseconds(0));
    if (isCurrent(run)) co_await loadModel(encoder);
    if (isCurrent(run)) co_await drawLayers(run);
    if (isCurrent(run)) co_await drawComposites(run);
    if (isCurrent(run)) co_await inferDepth(run);
    // The job is there by now: inferDepth() either set it or threw.
    if (isCurrent(run)) co_await takeResults(run);
}

/// Each alone.
Task<> DepthBakeEngine::drawLayers(Run& run) {
    EditorContext& context = run.session.context();
    run.collected = collectBakeLayers(run.session.view());
    const QSize documentSize = sizeOf(*context.document.layers.document());
    run.input.size = bakeSizeFor(documentSize);
    // Taken from the width and used for both axes; the height of the bake may differ from it by
    // rounding.
    run.scale = double(run.input.size.width()) / documentSize.width();
    for (std::size_t i = 0; i < run.collected.ids.size(); ++i) {
        const int id = run.collected.ids[i];
        LayerPixelFetcher fetcher(context.pixels, context.images);
        co_await fetcher.ensureLayerImage(id);
        if (!isCurrent(run)) co_return;
        // Looked up only after the wait, as the layer or its picture may have changed in the
        // meantime.
        const QImage* const picture = context.images.image(id);
        const LayerNode* const layer = context.document.layers.layerNodeById(id);
        // A layer without a picture is left out, so places in `input.ids` can differ from those in
        // `collected.ids`. If the second of three is missing, the third gets place 1.
        if (!picture || picture->isNull() || !layer) continue;
        // Drawing takes the span from 0.05 to 0.25; the third of four layers shows 0.15.
        setProgress(0.05 + 0.2 * double(i) / double(run.collected.ids.size()));
        const QTransform place = bakePlaceOf(*layer, picture->size(), run.scale);
        // Shares the pixels rather than copying them, and keeps them alive if the cache drops the
        // picture while the background thread draws it.
        const QImage copy = *picture;
        QImage page = co_await runInBackground(renderLayerForBake, copy, place, run.input.size);
        if (!isCurrent(run)) co_return;
        run.input.layers.push_back(std::move(page));
        run.input.ids.push_back(id);
    }
    if (run.input.layers.empty()) throw BakeError(stageMessages().noPixelLayersToBake());
}

/// What is seen of them together, now and at the captured moments.
Task<> DepthBakeEngine::drawComposites(Run& run) {
    setProgress(0.25);
    // Lets the painter ask during its steps whether the bake still matters. It refers to `run`,
    // which outlives the awaited call.
    const std::function<bool()> isWanted = [&run] { return isCurrent(run); };
    co_await with_.painter.prepareInSteps(run.session.view(), run.input.size, isWanted);
    if (!isCurrent(run)) co_return;
    // Lasts until the end of the function. There must be no wait after this line, or other events
    // would find the session in its state at rest.
    const SessionRestorer atRest = run.session.putAtRest();  // as the layers were drawn
    const QImage whole = compositeOf(run.session, run.input.size);
    if (whole.isNull()) throw BakeError(documentMessages().couldNotRenderTheComposite());
    run.input.composites.push_back(whole);
    run.input.visible.push_back(run.input.placesOf(run.collected.visible));
    for (const State& state : states_) {
        const std::set<int> visible = run.input.placesOf(state.visible);
        // Captures of other documents are skipped but kept. The size can differ when the document
        // was resized after the capture, and the engine takes one size for all pictures.
        if (state.document != run.document || state.picture.size() != run.input.size) continue;
        // A second composite with the same layers visible is left out. The present view was added
        // first, so it wins over a capture.
        if (std::ranges::find(run.input.visible, visible) != run.input.visible.end()) continue;
        run.input.composites.push_back(state.picture);
        run.input.visible.push_back(visible);
    }
}

Task<> DepthBakeEngine::inferDepth(Run& run) {
    setProgress(0.3);
    // The job is kept in the Run, so whichever way the bake ends, by success, error or early
    // return, its destructor frees it in the engine. The model is present here, as loadModel()
    // throws when it can't load one.
    const BakeJob& job = run.job.emplace(with_.engine, startBake(with_.engine, model_->id(), run.input));
    if (!job.id()) throw BakeError(stageMessages().theNativeBakeRefusedToStart());
    while (job.state() == DepthBakeState::running) {
        co_await QCoro::sleepFor(kPolling);
        if (!isCurrent(run)) co_return;
        // Inference takes the span from 0.3 to 0.9. When one stage ends its count at 0.5 the bar
        // is at 0.6; the next begins at 0, which would give 0.3, and the maximum holds it at 0.6.
        setProgress(std::max(progress_, 0.3 + 0.6 * job.progress()));  // the engine counts each of its stages anew
    }
    if (job.state() != DepthBakeState::done)
        throw BakeError(stageMessages().bakeFailedError(QString::fromUtf8(with_.engine.DepthBake_Stage(job.id()))));
}

Task<> DepthBakeEngine::takeResults(Run& run) {
    setProgress(0.92);
    EditorContext& context = run.session.context();
    const BakeJob& job = *run.job;
    // Collected here and stored in one go at the end, so a bake that is broken off leaves the
    // document's earlier relief untouched.
    std::map<int, LayerDepth> results;
    for (std::size_t i = 0; i < run.input.ids.size(); ++i) {
        const int id = run.input.ids[i];
        const QImage baked = job.layer(int(i), run.input.size);
        const LayerNode* const layer = context.document.layers.layerNodeById(id);
        if (baked.isNull() || !layer) continue;
        // Read before the wait, because the pointer to the layer may not outlive it. The pivot is
        // in pixels of the bake: a layer at (400, 200) with a scale of 0.5 turns about (200, 100).
        const double turn = layer->rotation;
        const QPointF pivot = QPointF(layer->x, layer->y) * run.scale;
        LayerDepth depth = co_await runInBackground(finishBakedLayer, baked, turn, pivot);
        if (!isCurrent(run)) co_return;
        // Ties the depth to the pixels that the layer has now; restore() hands such hashes to the
        // decoder along with the maps.
        if (const LayerPixelRecordPtr record = context.pixels.get(id)) depth.sourceHash = co_await contentHash(record);
        if (!isCurrent(run)) co_return;
        results[id] = std::move(depth);
    }

    float low = 0, high = 1;
    with_.engine.DepthBake_Range(job.id(), &low, &high);
    const DepthModelInfo& model = depthModelOf(run.encoder);
    logLine("DepthBakeEngine",
            QStringLiteral("%1 on %2, range [%3, %4], median layer occupies %5 of 256 levels")
                .arg(model.displayName, model_->providerName(), shortest(low), shortest(high))
                .arg(double(with_.engine.DepthBake_MedianLevels(job.id())), 0, 'f', 1));
    // Has to be filled before the results are moved into the store, as it counts them. `matched`
    // falls short of `documentLayers` when layers had no picture or the engine gave none back.
    const DepthBakeInfo info{.source = QStringLiteral("in-app ") + qualityLabelOf(run.encoder),
                             .matched = int(results.size()),
                             .documentLayers = int(run.collected.ids.size()),
                             .flavour = QStringLiteral("global, by id, ") +
                                        (model_->runsOnGpu() ? QStringLiteral("GPU") : QStringLiteral("CPU")),
                             .encoder = model.key,
                             .workingWidth = run.input.size.width(),
                             .workingHeight = run.input.size.height(),
                             .rangeLow = low,
                             .rangeHigh = high};
    auto& store = context.document.part<DepthStore>();
    store.applyLoaded(std::move(results), info);
    store.edited.notify();
    // Set without a notification, because bake() sends one right after, when the busy state has
    // ended too.
    progress_ = 1;
}

Task<bool> DepthBakeEngine::restore(EditorSession& session, DepthEncoder encoder) {
    DepthStore& store = session.context().document.part<DepthStore>();
    const QString key = depthModelOf(encoder).key;
    const DepthStore::CachedBake* const kept = store.cached(key);
    if (!kept) co_return false;
    const WeakGuard alive = store.watch();
    // The decoder works on a copy, since the store may drop or replace its cached bake during the
    // wait.
    const DepthStore::CachedBake copy = *kept;
    std::map<int, LayerDepth> layers = co_await runInBackground(decodeDepthMaps, copy.pngs, copy.sourceHashes);
    // `alive` is checked first, as the store may be gone. If the cache holds another entry for the
    // key by then, the decoded maps are outdated and are thrown away.
    if (!alive || store.cached(key) != kept) co_return false;
    store.applyLoaded(std::move(layers), copy.info);
    store.edited.notify();
    co_return true;
}

// ---- Captured moments ----

bool DepthBakeEngine::captureState(EditorSession& session) {
    const LayerDocument* const tree = session.context().document.layers.document();
    if (!tree || isBusy_) return false;
    // Drawn at the size that a bake would use, since drawComposites() passes over pictures of any
    // other size.
    State state{documentOf(session), compositeOf(session, bakeSizeFor(sizeOf(*tree))),
                collectBakeLayers(session.view()).visible};
    if (state.picture.isNull()) return false;
    // A new capture with the same layers visible replaces the older one and moves to the end of
    // the list.
    std::erase_if(states_, [&](const State& each) { return each.document == state.document && each.visible == state.visible; });
    states_.push_back(std::move(state));
    notifyListeners();
    return true;
}

void DepthBakeEngine::clearStates() {
    if (states_.empty()) return;
    states_.clear();
    notifyListeners();
}

QStringList DepthBakeEngine::stateLabels() const {
    QStringList labels;
    // Only the number is shown, so two captures with different layers of equal count get the same
    // label.
    for (const State& state : states_) labels << QStringLiteral("%1 visible").arg(state.visible.size());
    return labels;
}

}  // namespace quillo
