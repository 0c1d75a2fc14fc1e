/*
 * Holds the present depth pictures and a cache of earlier bakes by encoder. Replacing or detaching
 * a bake stashes it first, and listeners are told last, when the new state is complete.
 */
#include "app/stage/model/depth/depth_store.h"

namespace quillo {

namespace {

constexpr int kManifestVersion = 1;

}  // namespace

const DepthStore::CachedBake* DepthStore::cached(const QString& encoder) const {
    const auto found = cache_.find(encoder);
    // Points into cache_, so it must not be kept past clear() or an applyLoaded() for the same
    // encoder.
    return found == cache_.end() ? nullptr : &found->second;
}

void DepthStore::applyLoaded(std::map<int, LayerDepth> layers, DepthBakeInfo bake) {
    stashCurrentBake();
    // Comes after the stashing, so that a new bake by the same encoder also drops the one it
    // replaces.
    cache_.erase(bake.encoder);
    layers_ = std::move(layers);
    bake_ = std::move(bake);
    errorText_.reset();
    notifyListeners();
}

void DepthStore::stashCurrentBake() {
    // A bake without an encoder has no key to be found by. Of the others only the PNGs and hashes
    // are kept, not the decoded images.
    if (!bake_ || bake_->encoder.isEmpty() || layers_.empty()) return;
    CachedBake kept{.info = *bake_, .pngs = depthPngsOf(*this), .sourceHashes = {}};
    for (const auto& [layer, depth] : layers_) kept.sourceHashes[layer] = depth.sourceHash;
    cache_[bake_->encoder] = std::move(kept);
}

void DepthStore::detach() {
    if (layers_.empty() && !bake_) return;
    stashCurrentBake();
    layers_.clear();
    bake_.reset();
    errorText_.reset();
    notifyListeners();
    edited.notify();
}

void DepthStore::fail(QString errorText) {
    // The present pictures stay in use after a failure.
    errorText_ = std::move(errorText);
    notifyListeners();
}

void DepthStore::clear() {
    // Renewed even when the store is empty, since work begun earlier may still be about to
    // deliver.
    guard_.renew();
    if (layers_.empty() && !bake_ && !errorText_ && cache_.empty()) return;
    layers_.clear();
    bake_.reset();
    errorText_.reset();
    cache_.clear();
    notifyListeners();
}

std::optional<Json> depthManifestToJson(const DepthStore& store) {
    if (!store.bake() || store.layers().empty()) return std::nullopt;
    Json layers = Json::object();
    for (const auto& [layer, depth] : store.layers()) layers[std::to_string(layer)]["sourceHash"] = depth.sourceHash;
    // The bake's fields lie on the top level beside the version and layers, so bakeInfoFromJson()
    // can read the manifest directly.
    Json json = bakeInfoToJson(*store.bake());
    json["version"] = kManifestVersion;
    json["layers"] = std::move(layers);
    return json;
}

std::map<int, QByteArray> depthPngsOf(const DepthStore& store) {
    std::map<int, QByteArray> pngs;
    for (const auto& [layer, depth] : store.layers()) pngs[layer] = depth.png;
    return pngs;
}

}  // namespace quillo
