/*
 * Makes small pictures of expressions in the background and keeps them in memory and, given a
 * folder, on disk. `request` answers at once with what is there and queues an expression whose
 * picture is missing or outdated; one `makePictures` task at a time empties the queue, first
 * hashing the artwork, then trying the disk, then rendering the rest on a separate model. A
 * picture counts as present only while its stored content hash equals that of the expression and
 * the current artwork. Each task watches `guard_` and must check it after an await before touching
 * members again, since a reset or disposal may have come between.
 */
#include "app/rig/thumbnails/expression_thumbnails.h"

#include <algorithm>
#include <cmath>

#include <QCoroTimer>
#include <QCryptographicHash>
#include <QDir>

#include "app/base/files.h"
#include "app/base/guarded.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_image_cache.h"
#include "app/document/model/layer_pixel_store.h"
#include "app/engine/bindings/engine_bindings.h"
#include "app/engine/context/cover_renderer.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/engine/session/live_model_session.h"
#include "app/rig/expressions/expression_controller.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {

namespace {

constexpr int kLongerSide = 256;

// A running hash kept to 30 bits; the order of the calls counts. From 17, adding 5 gives 17 * 31 +
// 5 = 532.
class ContentHash {
public:
    template <class Value, class Add>
    void addLayers(const OrderedMap<int, Value>& layers, Add add) {
        // Copied into a sorted map, so that the order in which layers were inserted doesn't change
        // the hash.
        for (const auto& [layer, value] : std::map<int, Value>(layers.begin(), layers.end())) {
            this->add(layer);
            add(value);
        }
    }
    void add(qint64 value) { hash_ = (hash_ * 31 + quint64(value)) & 0x3fffffff; }
    quint64 value() const { return hash_; }

private:
    quint64 hash_ = 17;
};

QSize pictureSize(const LayerDocument& document) {
    const double scale = double(kLongerSide) / std::max(document.width, document.height);
    // 3000 x 1000 becomes 256 x 86, as 85.3 is rounded up. The clamp stops a rounding error from
    // making 257 of the longer side.
    const auto side = [&](int length) { return std::clamp(int(std::ceil(length * scale)), 1, kLongerSide); };
    return {side(document.width), side(document.height)};
}

/// The canvas loads the pictures of what it shows; an expression may show more.
std::vector<int> withoutPicture(EditorContext& session, LiveModelSession& model) {
    std::vector<int> layers;
    for (const ImageLayer* layer : pixelLayers(session.document.layers.document()->rootLayers))
        if (!session.images.has(layer->id) && model.layerFlag(layer->id, layer->isVisible).value())
            layers.push_back(layer->id);
    return layers;
}

}  // namespace

// Deltas count to a tenth and opacity to a thousandth, so smaller changes may keep the old
// picture. Artwork of all layers goes in, whether the expression touches them or not: repainting
// one outdates every picture. The size is part of the text, so files made at another size no
// longer match.
QString expressionContentHash(const ExpressionKeyframe& expression, const ArtworkHashes& artwork) {
    ContentHash hash;
    hash.addLayers(expression.deltas, [&](const std::vector<QPointF>& deltas) {
        for (const QPointF& delta : deltas) {
            hash.add(std::llround(delta.x() * 10));
            hash.add(std::llround(delta.y() * 10));
        }
    });
    hash.addLayers(expression.appearance.opacity, [&](double opacity) { hash.add(std::llround(opacity * 1000)); });
    hash.addLayers(expression.appearance.visibility, [&](bool isVisible) { hash.add(isVisible); });
    hash.addLayers(expression.appearance.blendMode, [&](LayerBlendMode mode) { hash.add(int(mode)); });
    hash.addLayers(expression.clipTargets, [&](const std::vector<int>& targets) {
        for (const int target : targets) hash.add(target);
    });
    for (const auto& [layer, picture] : artwork) {
        hash.add(layer);
        for (const QChar letter : picture) hash.add(letter.unicode());
    }
    return QStringLiteral("%1:%2:s%3:w").arg(hash.value(), 0, 16).arg(expression.deltas.size()).arg(kLongerSide);
}

ExpressionThumbnails::ExpressionThumbnails(EditorContext& session, Inputs inputs)
    : session_(session),
      with_(std::move(inputs)),
      removed_(session.part<ExpressionController>().removed().listen([this](const QString& id) { evict(id); })),
      repainted_(session.pixels.listen([this] { forgetArtwork(); })) {}

void ExpressionThumbnails::reset() {
    // Stops the running tasks. They leave `isWorking_` alone once stopped, so it is cleared here,
    // or no later request would start one.
    guard_.renew();
    pictures_.clear();
    artwork_.reset();
    queue_.clear();
    isWorking_ = false;
}

QImage ExpressionThumbnails::request(const ExpressionKeyframe& expression) {
    // The order matters: `isWorking_` is set only once an id has been queued, and just the call
    // that finds it false starts the task. Later ids join the queue of the running one.
    if (!isPresent(expression) && with_.openModel && queue_.insert(expression.id) && !std::exchange(isWorking_, true))
        spawn(makePictures(), "ExpressionThumbnails");
    const auto found = pictures_.find(expression.id);
    return found == pictures_.end() ? QImage() : found->second.image;
}

bool ExpressionThumbnails::isPresent(const ExpressionKeyframe& expression) const {
    const auto found = pictures_.find(expression.id);
    // Unknown artwork counts as not present, even if a picture is there; `makePictures` checks
    // again once the hashes are known.
    return artwork_ && found != pictures_.end() &&
           found->second.content == expressionContentHash(expression, *artwork_);
}

void ExpressionThumbnails::forgetArtwork() {
    // Tells a `hashArtwork` in progress that its hashes are of older pixels.
    ++repaints_;
    artwork_.reset();
    if (!pictures_.empty()) notifyListeners();  // who shows them asks again
}

Task<> ExpressionThumbnails::hashArtwork() {
    const WeakGuard alive = guard_.watch();
    // Hashes are kept only if no repaint came during the awaits: if `repaints_` was 4 at the start
    // and is 5 at the end, the round is thrown away and begins anew.
    while (!artwork_) {
        const int repaints = repaints_;
        const OrderedMap<int, LayerPixelRecordPtr> records = session_.pixels.records();
        ArtworkHashes hashes;
        for (const auto& [layer, record] : records) {
            const LayerPixelRecordPtr finest = finestOf(record);
            try {
                const QString hash = co_await contentHash(finest);
                hashes.emplace(layer, hash);
            } catch (const DamagedPixelsError&) {  // it will be another one, or none
            }
            if (!alive) co_return;
        }
        if (repaints_ == repaints) artwork_ = std::move(hashes);
    }
}

Task<> ExpressionThumbnails::makePictures() {
    const WeakGuard alive = guard_.watch();
    co_await QCoro::sleepFor(std::chrono::milliseconds(0));  // all requests of a panel together
    while (alive && !queue_.empty()) {
        co_await hashArtwork();
        if (!alive) co_return;
        // A copy, because a repaint during the rendering empties `artwork_`. The check above must
        // come first: a stopped `hashArtwork` may return without having set it.
        const ArtworkHashes artwork = *artwork_;
        std::vector<QString> missing;
        // The queue is emptied before the loop, since `load` notifies listeners, who may request
        // more; those ids wait for the next round.
        for (const QString& id : std::exchange(queue_, {})) {
            const ExpressionKeyframe* const expression = session_.document.part<ExpressionList>().findById(id);
            if (!expression || isPresent(*expression)) continue;
            if (!load(id, expressionContentHash(*expression, artwork))) missing.push_back(id);
        }
        // A failure ends this batch only; its remaining ids are tried again when next requested.
        try {
            if (!missing.empty()) co_await render(missing, artwork);
        } catch (...) {
            logCurrentError("ExpressionThumbnails");
        }
    }
    // After a reset the flag may already belong to a newer task.
    if (alive) isWorking_ = false;
}

Task<> ExpressionThumbnails::render(std::vector<QString> expressionIds, ArtworkHashes artwork) {
    const WeakGuard alive = guard_.watch();
    DocumentState& document = session_.document;
    if (!document.layers.document()) co_return;
    Task<std::unique_ptr<LiveModelSession>> opening = with_.openModel();
    const std::unique_ptr<LiveModelSession> model = co_await std::move(opening);
    if (!alive || !model) co_return;
    // On a rig at rest: what the artist shapes at this moment belongs to no expression.
    const EngineBindings& engine = session_.engine.bindings();
    for (const Cage* cage : document.part<MeshStore>().cagesByLayer()) {
        const std::vector<float> rest(2 * std::size_t(cage->pointCount()));
        engine.Live_SetAuthoredCage(model->model(), cage->layerId(), rest.data(), cage->pointCount());
    }
    const QSize size = pictureSize(*document.layers.document());
    const CoreBindings& core = model->core();
    const std::function<bool()> isWanted = [alive] { return bool(alive); };
    QByteArray worn;
    for (const QString& id : expressionIds) {
        // Looked up anew for each id, as expressions may be removed during the awaits. For the
        // same reason the hash is taken now and the pointer isn't used after them.
        const ExpressionKeyframe* const expression = document.part<ExpressionList>().findById(id);
        if (!expression) continue;
        Picture picture{.content = expressionContentHash(*expression, artwork)};
        // One model serves the whole batch, so the last expression put on comes off first: for A
        // and B, A on, A off, B on. `worn` still names A if an id between them was skipped.
        if (!worn.isEmpty()) core.Core_SetExpressionWhole(model->model(), worn, 0);
        worn = id.toUtf8();
        core.Core_SetExpressionWhole(model->model(), worn, 1);
        model->updateNow(0);
        // Must follow the update, as visibility is asked of the model wearing this expression.
        for (const int layer : withoutPicture(session_, *model)) {
            co_await session_.images.loadOnce(layer);
            if (!alive) co_return;
        }
        co_await with_.renderer->prepareInSteps(*model, size, isWanted);
        if (!alive) co_return;
        picture.image = with_.renderer->render(*model, size);
        // Ends the batch with nothing kept, so a later request tries again.
        if (picture.image.isNull()) co_return;
        // Saved first, because `store` moves the picture away.
        save(id, picture);
        store(id, std::move(picture));
        co_await QCoro::sleepFor(std::chrono::milliseconds(0));
        if (!alive) co_return;
    }
}

void ExpressionThumbnails::store(const QString& id, Picture picture) {
    // Put in place before notifying, so that a listener who calls `request` gets the new one.
    pictures_[id] = std::move(picture);
    notifyListeners();
}

// ---- On disk ----

/// Ids come from project files: one that is more than a name becomes a harmless one.
QString ExpressionThumbnails::fileOf(const QString& id, const char* ending) const {
    // Dots and slashes aren't plain, so "../x" becomes 64 hex digits, as do empty and overlong
    // ids.
    const bool isPlain = !id.isEmpty() && id.size() <= 100 && std::ranges::all_of(id, [](QChar c) {
        return (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z') || (c >= u'0' && c <= u'9') || c == u'_' || c == u'-';
    });
    const QString name =
        isPlain ? id : QString(QCryptographicHash::hash(id.toUtf8(), QCryptographicHash::Sha256).toHex());
    return QStringLiteral("%1/%2%3").arg(with_.folder, name, QLatin1StringView(ending));
}

bool ExpressionThumbnails::load(const QString& id, const QString& content) {
    if (with_.folder.isEmpty()) return false;
    try {
        // The hash is compared before the picture is decoded; an outdated or unreadable file just
        // means rendering anew.
        if (readFile(fileOf(id, ".hash")) != content.toUtf8()) return false;
        Picture picture{.image = QImage::fromData(readFile(fileOf(id, ".png"))), .content = content};
        if (picture.image.isNull()) return false;
        store(id, std::move(picture));
        return true;
    } catch (const FileError&) {
        return false;
    }
}

void ExpressionThumbnails::save(const QString& id, const Picture& picture) const {
    if (with_.folder.isEmpty()) return;
    runGuarded("ExpressionThumbnails: disk save failed", [&] {
        QDir().mkpath(with_.folder);
        // The hash goes first and comes back last: if saving breaks off between, `load` finds no
        // hash and ignores the picture.
        QFile::remove(fileOf(id, ".hash"));  // never beside another picture
        writeFileReplacing(fileOf(id, ".png"), pngOf(picture.image));
        writeFileReplacing(fileOf(id, ".hash"), picture.content.toUtf8());
    });
}

// An id still in the queue needs no removal: `makePictures` skips those it can't find in the
// document.
void ExpressionThumbnails::evict(const QString& id) {
    pictures_.erase(id);
    if (with_.folder.isEmpty()) return;
    for (const char* ending : {".hash", ".png"}) QFile::remove(fileOf(id, ending));
}

}  // namespace quillo
