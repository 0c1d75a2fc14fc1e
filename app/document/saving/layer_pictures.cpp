/*
 * Reads layer pictures again from the artwork and switches the shown pictures between resolutions.
 * readWantedPictures accepts a picture only if id and place still match, and for a renamed layer
 * also the hash. layersCoarserThan finds the layers whose finest picture is too small for a
 * factor. showPicturesAt reduces pictures in the background and puts them into the pixel store
 * with their finest record attached, so that full detail can be shown again later.
 */
#include "app/document/saving/layer_pictures.h"

#include <algorithm>

#include <QFileInfo>
#include <QImage>

#include "app/base/background.h"
#include "app/base/slow_drives.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_pixel_store.h"
#include "app/document/open/layered_artwork.h"
#include "app/document/project/file_names.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/editor_session.h"
#include "app/files/zip/in_parallel.h"

namespace quillo {

namespace {

QRect placeOf(const LayerNode& layer) { return {layer.x, layer.y, layer.width, layer.height}; }

/// As artwork that is read at 1/`factor` has it.
QSize sizeAt(const LayerNode& layer, int factor) {
    // Integer division would give 0 for a layer narrower than the factor: 5 pixels at 1/8 become
    // 1.
    return {std::max(layer.width / factor, 1), std::max(layer.height / factor, 1)};
}

QSize sizeOf(const LayerPixelRecord& picture) { return {picture.width(), picture.height()}; }

std::vector<WantedPicture> alikeIn(const std::map<int, LayerPixels>& pictures, std::vector<WantedPicture> wanted) {
    std::erase_if(wanted, [&](const WantedPicture& picture) {
        // A picture without a known hash never compares equal and is dropped too.
        const auto found = pictures.find(picture.layer);
        return found == pictures.end() || pixelHash(found->second.raw) != picture.hash;
    });
    return wanted;
}

/// Empty raw bytes for a picture that is damaged.
std::vector<LayerPixels> reducePictures(std::vector<std::pair<LayerPixels, QSize>> pictures) {
    // One slot per input, so the parallel jobs write to different elements and need no lock. A
    // slot whose picture is damaged keeps its empty bytes.
    std::vector<LayerPixels> reduced(pictures.size());
    inParallel(pictures.size(), [&](std::size_t i) {
        const auto& [picture, size] = pictures[i];
        try {
            const QByteArray raw = rawBytesOf(picture);
            // QImage only wraps these bytes, so raw has to live until the scaling is done.
            const QImage image(reinterpret_cast<const uchar*>(raw.constData()), picture.width, picture.height,
                               QImage::Format_RGBA8888_Premultiplied);
            // Smooth scaling may return another format, hence the conversion back.
            const QImage small = image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                                     .convertToFormat(QImage::Format_RGBA8888_Premultiplied);
            reduced[i] = {.width = small.width(),
                          .height = small.height(),
                          .raw = QByteArray(reinterpret_cast<const char*>(small.constBits()), small.sizeInBytes())};
        } catch (const DamagedPixelsError&) {
        }
    });
    return reduced;
}

}  // namespace

WantedPicture::WantedPicture(const ImageLayer& layer, std::optional<QString> hash)
    : layer(layer.id),
      name(layer.name),
      place(placeOf(layer)),
      hash(std::move(hash)),
      readAt(std::max(layer.downsampleFactor, 1)) {}

Task<bool> isReadableArtwork(QString path) {
    // The cheap check of the name comes first, then whether the drive answers. Only after that is
    // the file looked up, in the background, because a drive that hangs would block the lookup.
    const bool isThere = isLayeredArtworkPath(path) && co_await isAnswering(path);
    if (!isThere) co_return false;
    co_return co_await runInBackground([](const QString& path) { return QFileInfo(path).isFile(); }, path);
}

Task<std::map<int, LayerPixels>> readWantedPictures(const EngineWorkerService& workers, QString path, int factor,
                                                    std::vector<WantedPicture> wanted) {
    LayeredArtwork artwork = co_await loadPsdArtwork(workers, path, factor);
    std::map<int, LayerPixels> pictures;
    std::map<int, std::vector<WantedPicture>> renamed;  // by how they were read
    for (const ImageLayer* layer : pixelLayers(artwork.document.rootLayers)) {
        const auto found = std::ranges::find(wanted, layer->id, &WantedPicture::layer);
        const auto pixels = artwork.pixels.find(layer->id);
        // A layer that was moved or resized in the artwork is not taken for the wanted one, even
        // with the same id.
        if (found == wanted.end() || found->place != placeOf(*layer) || pixels == artwork.pixels.end()) continue;
        // The same name is proof enough. A renamed layer has to show by its hash that its picture
        // is unchanged, and without a hash it is left out.
        if (found->name == layer->name) pictures.insert(*pixels);
        else if (found->hash) renamed[found->readAt].push_back(*found);
    }
    for (const auto& [readAt, layers] : renamed) {
        std::map<int, LayerPixels> known = artwork.pixels;
        // Hashes only compare at the resolution at which they were made. With factor 1 and readAt
        // 4, the artwork is read once more at 1/4 for the comparison, but the picture returned is
        // the one at full size. Grouping by readAt limits this to one extra read per factor.
        if (readAt != factor) {
            LayeredArtwork asBefore = co_await loadPsdArtwork(workers, path, readAt);
            known = std::move(asBefore.pixels);
        }
        const std::vector<WantedPicture> same = co_await runInBackground(alikeIn, std::move(known), layers);
        for (const WantedPicture& picture : same) pictures[picture.layer] = artwork.pixels[picture.layer];
    }
    co_return pictures;
}

std::vector<ImageLayer*> layersCoarserThan(const EditorContext& context, int factor) {
    std::vector<ImageLayer*> layers = pixelLayers(context.document.layers.document()->rootLayers);
    std::erase_if(layers, [&](const ImageLayer* layer) {
        const LayerPixelRecordPtr finest = finestOf(context.pixels.get(layer->id));
        // Keeps a layer if its finest picture is smaller than wanted in either direction. A layer
        // of 1000 by 500 at factor 2 needs 500 by 250, so a picture of 250 by 125 is too coarse.
        // Layers without a picture are left out.
        return !finest || sizeOf(*finest).expandedTo(sizeAt(*layer, factor)) == sizeOf(*finest);
    });
    return layers;
}

Task<> showPicturesAt(EditorSession& session, int factor) {
    // Taken before the wait, to learn afterwards whether the session still exists.
    const WeakGuard alive = session.watch();
    const EditorContext& context = session.context();
    std::vector<std::pair<int, LayerPixelRecordPtr>> finest;
    std::vector<std::pair<LayerPixels, QSize>> pictures;
    for (const ImageLayer* layer : pixelLayers(context.document.layers.document()->rootLayers)) {
        const LayerPixelRecordPtr shown = context.pixels.get(layer->id), kept = finestOf(shown);
        if (!kept) continue;
        // Never enlarges: if 500 pixels are wanted but only 250 are kept, 250 are shown.
        const QSize size = sizeAt(*layer, factor).boundedTo(sizeOf(*kept));
        if (size == sizeOf(*shown)) continue;
        // The finest record can be put back at once, with nothing to compute.
        if (size == sizeOf(*kept)) {
            context.pixels.putRecord(layer->id, kept);
            continue;
        }
        // Both lists grow together, so one index fits finest, pictures and reduced.
        finest.emplace_back(layer->id, kept);
        pictures.emplace_back(kept->pixels(), size);
    }
    std::vector<LayerPixels> reduced = co_await runInBackground(reducePictures, std::move(pictures));
    // The context belongs to the session and must not be touched once that is gone.
    if (!alive) co_return;
    for (std::size_t i = 0; i < finest.size(); ++i) {
        const auto& [layer, kept] = finest[i];
        // Skips damaged pictures, and layers that got a new picture during the wait, which the
        // reduced old one would otherwise cover.
        if (reduced[i].raw.isEmpty() || finestOf(context.pixels.get(layer)) != kept) continue;
        context.pixels.putRecord(layer, std::make_shared<LayerPixelRecord>(std::move(reduced[i]), kept));
    }
}

}  // namespace quillo
