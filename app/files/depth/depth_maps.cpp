/*
 * Decodes the depth PNGs of a project into images and hands them to the store with the source
 * hashes found in the manifest. The manifest is read first, so the background work gets nothing
 * but the PNG bytes and the hashes. The store is used again only after the await, once the guard
 * has shown that the result is still wanted.
 */
#include "app/files/depth/depth_maps.h"

#include "app/base/background.h"
#include "app/files/depth/depth_png.h"

namespace quillo {

namespace {

/// Gives layers without a hash an empty one: what is odd in the manifest must not cost the pictures.
std::map<int, QString> sourceHashesOf(const Json& manifest, const std::map<int, QByteArray>& pngs) {
    std::map<int, QString> hashes;
    for (const auto& [layer, png] : pngs) {
        const Json::json_pointer place("/layers/" + std::to_string(layer) + "/sourceHash");
        const bool isKnown = manifest.contains(place) && manifest[place].is_string();
        hashes[layer] = isKnown ? manifest[place].get<QString>() : QString();
    }
    return hashes;
}

}  // namespace

std::map<int, LayerDepth> decodeDepthMaps(const std::map<int, QByteArray>& pngs, const std::map<int, QString>& sourceHashes) {
    std::map<int, LayerDepth> layers;
    for (const auto& [layer, png] : pngs) {
        const DepthPixels pixels = decodeDepthPng(png);
        // This QImage only borrows the buffer of `pixels`, which dies at the end of the round, so
        // the map gets a deep copy.
        const QImage view(reinterpret_cast<const uchar*>(pixels.rgba.constData()), pixels.width, pixels.height,
                          4 * qsizetype(pixels.width), QImage::Format_RGBA8888);
        const auto hash = sourceHashes.find(layer);
        layers[layer] = {.image = view.copy(), .png = png, .sourceHash = hash == sourceHashes.end() ? QString() : hash->second};
        // copy() reports failed allocation with a null image instead of an exception.
        if (layers[layer].image.isNull()) throw DepthPngError("there is no memory for a depth picture");
    }
    return layers;
}

Task<> installBundleDepthMaps(DepthStore& store, Json manifest, std::map<int, QByteArray> pngs) {
    if (pngs.empty()) co_return;
    DepthBakeInfo info = bakeInfoFromJson(manifest);
    const std::map<int, QString> hashes = sourceHashesOf(manifest, pngs);
    // Taken before the coroutine suspends, because `store` is a plain reference and may dangle by
    // the time it resumes.
    const WeakGuard alive = store.watch();
    std::map<int, LayerDepth> layers = co_await runInBackground(decodeDepthMaps, pngs, hashes);
    if (alive) store.applyLoaded(std::move(layers), std::move(info));
}

}  // namespace quillo
