/*
 * Reads artwork into a document and a map of pixels by layer id, away from the calling thread. PSD
 * files go through the engine, whose single process-wide pixel store is guarded by
 * EngineLayerStore: lock, read the layer tree, check the sizes, copy the pixels out, clear.
 * Picture folders and single pictures need no engine and so take no turn. Failures leave as
 * exceptions through the returned task.
 */
#include "app/document/open/layered_artwork.h"

#include <cstring>
#include <mutex>
#include <stdexcept>

#include "app/base/json_record.h"
#include "app/document/import/decode_picture.h"
#include "app/document/import/picture_folder.h"
#include "app/document/project/file_names.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "platform/memory/system_memory.h"

namespace quillo {

namespace {

constexpr int kMostPixelsPerSide = 16384;

QByteArray copyOf(const std::uint8_t* pixels, qsizetype size) {
    QByteArray copy(size, Qt::Uninitialized);
    // Asked for before memcpy, which is the first to write to this memory.
    platform::preferLargePages(copy.data(), std::size_t(size));
    std::memcpy(copy.data(), pixels, std::size_t(size));
    return copy;
}

/// The engine keeps the pixels of the file that it read last, for the whole process: they are one reader's until it
/// has its copy.
class EngineLayerStore {
public:
    // Waits here until no other reader holds the store.
    explicit EngineLayerStore(const EngineBindings& engine) : engine_(engine), turn_(mutex()) {}
    // The body runs before turn_ is released, so the next reader cannot load a file that this call
    // would then clear. It also runs when reading throws.
    ~EngineLayerStore() { engine_.ClearLayerPixelsFFI(); }
    EngineLayerStore(const EngineLayerStore&) = delete;
    EngineLayerStore& operator=(const EngineLayerStore&) = delete;

    LayerDocument read(const QString& path, int downsampleFactor) const {
        const char* const text = engine_.LoadPsdMetadata(path.toUtf8().constData(), downsampleFactor);
        // A null answer becomes a null Json and is refused below, since it is no object.
        const Json metadata = text ? parseJson(text) : Json();
        if (!metadata.is_object()) throw std::runtime_error("Failed to load document");
        if (metadata.value("error", Json()) == Json(true)) {
            const Json message = metadata.value("message", Json());
            throw std::runtime_error(message.is_string() ? message.get<std::string>() : "unknown error");
        }
        return LayerDocument::fromJson(metadata);
    }

    // A side of 16384 passes, one of 16385 is refused with the layer's name and size.
    void checkSize(const ImageLayer& layer, const DocumentMessages& messages) const {
        const Picture picture = pictureOf(layer.id);
        if (picture.width <= kMostPixelsPerSide && picture.height <= kMostPixelsPerSide) return;
        throw std::runtime_error(
            messages.layerLayerIsAWidthHeightPicture(layer.name, picture.width, picture.height).toStdString());
    }

    /// Moves the layer's pixels out. None when there are none, or none that fit the layer.
    std::optional<LayerPixels> take(const ImageLayer& layer) const {
        const Picture picture = pictureOf(layer.id);
        // The picture may be smaller than its layer but not larger, and its bytes must be exactly
        // four for each pixel: 10 × 5 needs 200. The product is taken in 64 bits, as 32768 × 16384
        // × 4 is already one more than a 32-bit int holds.
        const bool fits = picture.data && picture.width > 0 && picture.height > 0 && picture.width <= layer.width &&
                          picture.height <= layer.height &&
                          picture.byteCount == qint64(picture.width) * picture.height * 4;
        if (!fits) return std::nullopt;
        LayerPixels pixels{
            .width = picture.width, .height = picture.height, .raw = copyOf(picture.data, picture.byteCount)};
        // Only after copyOf, which reads the engine's memory. Releasing layer by layer keeps the
        // file's pixels from being held twice over.
        engine_.ReleaseLayerPixelsFFI(layer.id);
        return pixels;
    }

private:
    struct Picture {
        // Borrowed from the engine, and not to be read after the layer is released or the store
        // cleared.
        const std::uint8_t* data = nullptr;
        std::int32_t width = 0;
        std::int32_t height = 0;
        std::int32_t byteCount = 0;
    };
    Picture pictureOf(int layer) const {
        Picture picture;
        picture.data = engine_.GetLayerPixelsFFI(layer, &picture.width, &picture.height, &picture.byteCount);
        return picture;
    }

    static std::mutex& mutex() {
        // One for the whole process, as the engine's store is, whichever bindings a reader was
        // given.
        static std::mutex turn;
        return turn;
    }

    const EngineBindings& engine_;
    const std::scoped_lock<std::mutex> turn_;
};

LayeredArtwork readPsd(const EngineBindings& engine, const QString& path, int downsampleFactor,
                       const DocumentMessages& messages) {
    const EngineLayerStore store(engine);
    LayeredArtwork artwork{.document = store.read(path, downsampleFactor)};
    const std::vector<ImageLayer*> layers = pixelLayers(artwork.document.rootLayers);
    // All sizes are checked before the first copy, so a file with one layer too large fails early.
    for (const ImageLayer* layer : layers) store.checkSize(*layer, messages);
    for (const ImageLayer* layer : layers)
        if (auto pixels = store.take(*layer)) artwork.pixels.emplace(layer->id, std::move(*pixels));
    return artwork;
}

LayeredArtwork readPictures(const QString& folder, const DocumentMessages& messages) {
    PictureImport import = readPictureFolder(folder, messages);
    LayeredArtwork artwork{.document = std::move(import.document)};
    // The bytes are moved out of the import; a layer that has none there stays in the document
    // without pixels.
    for (const ImageLayer* layer : pixelLayers(artwork.document.rootLayers))
        if (QByteArray* raw = import.pixels.get(layer->id))
            artwork.pixels[layer->id] = {.width = layer->width, .height = layer->height, .raw = std::move(*raw)};
    return artwork;
}

LayeredArtwork readPicture(const QString& path, const DocumentMessages& messages) {
    const QString name = displayNameOf(path);
    const QImage picture = decodeImageFile(path, name, messages);
    const LayerFields fields{.id = 1, .name = name, .width = picture.width(), .height = picture.height()};
    LayeredArtwork artwork{.document = {.width = picture.width(), .height = picture.height()}};
    artwork.document.rootLayers.push_back(std::make_unique<ImageLayer>(fields, true));
    // QByteArray copies the bytes here, which is needed because the QImage goes when the function
    // returns.
    artwork.pixels[fields.id] = {
        .width = picture.width(),
        .height = picture.height(),
        .raw = QByteArray(reinterpret_cast<const char*>(picture.constBits()), picture.sizeInBytes())};
    return artwork;
}

}  // namespace

Task<LayeredArtwork> loadPsdArtwork(const EngineWorkerService& workers, QString path, int downsampleFactor) {
    // The messages are fetched here, by the caller, and handed over, so that the reader does not
    // look them up from the worker.
    return workers.runWithEngineInWorker(readPsd, std::move(path), downsampleFactor, documentMessages());
}

Task<LayeredArtwork> loadPictureFolder(QString folder) {
    return runInBackground(readPictures, std::move(folder), documentMessages());
}

Task<LayeredArtwork> loadPicture(QString path) {
    return runInBackground(readPicture, std::move(path), documentMessages());
}

}  // namespace quillo
