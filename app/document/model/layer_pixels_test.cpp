/*
 * Tests the pixel functions, the store and the image cache built on it. The first tests call plain
 * functions; the later ones wait for coroutines through finish() and valueOf(), since compression
 * and loading go on in the background. The cache tests put records that are compressed already, so
 * the store starts no compression of its own beside the load.
 */
#include "app/document/model/layer_pixels.h"

#include <QCoroTask>
#include <QCoroTimer>
#include <gtest/gtest.h>
#include <zlib.h>

#include "app/base/task_testing.h"
#include "app/document/model/layer_image_cache.h"
#include "app/document/model/layer_model.h"

namespace quillo {
namespace {

using namespace std::chrono_literals;

QByteArray pixelsOf(char value, int width, int height) { return QByteArray(width * height * 4, value); }

LayerPixelRecordPtr compressedRecord(char value, int side) {
    return std::make_shared<LayerPixelRecord>(
        compressPixels({.width = side, .height = side, .raw = pixelsOf(value, side, side)}));
}

void waitUntilCompressed(const LayerPixelRecord& record) {
    // The record is a parameter because a coroutine keeps those itself, unlike the captures of its
    // lambda. A raw record must have been put into a store, else the loop never ends.
    const auto wait = [](const LayerPixelRecord* record) -> Task<> {
        while (!record->pixels().raw.isEmpty()) co_await QCoro::sleepFor(1ms);
    };
    finish(wait(&record));
}

TEST(LayerPixels, HashAndCoverage) {
    EXPECT_EQ(pixelHash({}), "-340d631b7bdddcdb");
    EXPECT_EQ(pixelHash("a"), "-509c23b379fe1374");
    // Three bytes hold no alpha value, so there is no sample. Below, 0x11 is 17, just above the
    // limit of 16.
    EXPECT_EQ(alphaCoverage("abc"), 0.6);
    EXPECT_EQ(alphaCoverage(QByteArray("\0\0\0\x11", 4)), 1.0);
    EXPECT_EQ(alphaCoverage(QByteArray("\0\0\0\x10", 4)), 0.0);
}

TEST(LayerPixels, CompressedFormIsWhatAZipEntryHolds) {
    QByteArray raw;
    for (quint32 i = 0; i < 300 * 200 * 4; ++i) raw += char(i * i >> 7);
    const LayerPixels compressed = compressPixels({.width = 300, .height = 200, .raw = raw});
    EXPECT_TRUE(compressed.raw.isEmpty());
    EXPECT_EQ(compressed.crc32, crc32(0, reinterpret_cast<const Bytef*>(raw.data()), uInt(raw.size())));
    EXPECT_EQ(rawBytesOf(compressed), raw);
    EXPECT_EQ(compressPixels({.width = 300, .height = 200, .raw = raw}).compressed, compressed.compressed);

    // Has neither checksum nor hash, so compressPixels() has to inflate it to fill them in.
    const LayerPixels fromFile{.width = 300, .height = 200, .compressed = compressed.compressed};
    EXPECT_EQ(compressPixels(fromFile).hash, pixelHash(raw));
}

TEST(LayerPixels, DamagedPixelsAreRefused) {
    const QByteArray good = compressPixels({.width = 8, .height = 8, .raw = pixelsOf(7, 8, 8)}).compressed;
    // These pass checkPixels(), so it is the inflating that has to fail; none carries a checksum
    // that could show the damage.
    const LayerPixels damaged[] = {
        {.width = 8, .height = 9, .compressed = good},            // too few bytes
        {.width = 8, .height = 7, .compressed = good},            // too many
        {.width = 1 << 20, .height = 1 << 20, .compressed = good},  // would ask for 4 TiB
        {.width = 8, .height = 8, .compressed = good.chopped(2)},
        {.width = 8, .height = 8, .compressed = "not deflate"},
    };
    for (const LayerPixels& pixels : damaged) EXPECT_THROW(rawBytesOf(pixels), std::runtime_error);
    // Refused on construction already: no data, a zero side, sides above the limit, and 3 bytes
    // instead of 2 * 2 * 4 = 16.
    const LayerPixels impossible[] = {
        {.width = 8, .height = 8},
        {.width = 0, .height = 8, .compressed = good},
        {.width = 0x7fffffff, .height = 0x7fffffff, .compressed = good},
        {.width = 2, .height = 2, .raw = "abc"},
    };
    for (const LayerPixels& pixels : impossible) EXPECT_THROW(LayerPixelRecord{pixels}, std::invalid_argument);
}

TEST(LayerPixelStore, AChangeDuringCompressionWins) {
    LayerModel layers;
    LayerPixelStore store(layers);
    // Replaced at once by the next record. Each compression writes only into its own record, so
    // get(1) stays the newer one whichever ends last.
    const auto older = store.put(1, pixelsOf(1, 900, 900), 900, 900);
    const auto newer = store.put(1, pixelsOf(2, 30, 30), 30, 30);
    waitUntilCompressed(*older);
    waitUntilCompressed(*newer);
    EXPECT_EQ(store.get(1), newer);
    EXPECT_EQ(valueOf(newer->rawBytes()), pixelsOf(2, 30, 30));
    for (int i = 0; i < 2; ++i) EXPECT_EQ(valueOf(contentHash(newer)), pixelHash(pixelsOf(2, 30, 30))) << "asked again";
}

TEST(LayerPixelStore, TakesOnlyFittingPixelsFromTheEngine) {
    struct Case {
        int width, height, bytes;
        bool isTaken;
    };
    // 10 * 10 * 4 = 400 bytes fit. 399 is a wrong count, 11 is wider than the layer, and 0 * 10
    // matches its count of 0 but is no picture.
    for (const Case c : {Case{10, 10, 400, true}, {10, 10, 399, false}, {11, 10, 440, false}, {0, 10, 0, false}}) {
        LayerModel layers;
        LayerDocument document;
        document.rootLayers.push_back(
            std::make_unique<ImageLayer>(LayerFields{.id = 5, .width = 10, .height = 10}, true));
        layers.setDocument(std::move(document));
        const QByteArray engineBytes = pixelsOf(9, 11, 10);
        int released = 0;
        LayerPixelStore store(layers, {.get = [&](int, int* width, int* height, int* bytes) {
                                           *width = c.width;
                                           *height = c.height;
                                           *bytes = c.bytes;
                                           return reinterpret_cast<const std::uint8_t*>(engineBytes.data());
                                       },
                                       .release = [&](int) { ++released; }});
        // Layer 6 isn't in the document, so the engine isn't even asked.
        EXPECT_FALSE(store.fetchFromEngine(6));
        EXPECT_EQ(store.fetchFromEngine(5), c.isTaken);
        EXPECT_EQ(store.contains(5), c.isTaken);
        EXPECT_EQ(released, c.isTaken ? 1 : 0);
    }
}

TEST(LayerImageCache, LoadsOnceAndShowsThePresentPixels) {
    LayerModel layers;
    LayerPixelStore store(layers);
    LayerImageCache cache(store);
    int changes = 0;
    const Subscription count = cache.listen([&] { ++changes; });

    store.putRecord(1, compressedRecord(1, 40));
    const auto first = cache.loadOnce(1);
    // Two loads overlap and only the second is awaited, yet the image must be there after a single
    // change.
    auto second = cache.loadOnce(1);
    EXPECT_EQ(cache.image(1), nullptr);
    finish(std::move(second));
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(cache.image(1)->pixelColor(3, 3).alpha(), 1);

    const auto reload = [](LayerPixelStore* store, LayerImageCache* cache) -> Task<> {
        store->putRecord(1, compressedRecord(2, 40));
        const Task<> load = cache->loadOnce(1);
        // Replaced between the call of loadOnce() and the wait for it: the image must be the
        // 50-pixel one, with only one more change.
        store->putRecord(1, compressedRecord(3, 50));
        co_await load;
    };
    EXPECT_TRUE(cache.has(1));
    finish(reload(&store, &cache));
    EXPECT_EQ(cache.image(1)->size(), QSize(50, 50));
    EXPECT_EQ(changes, 2);

    // Passes construction, where nothing is inflated. The store has no mendDamaged, so nothing
    // replaces the record, and the load must end without an image.
    const LayerPixels damaged{.width = 4, .height = 4, .compressed = "damaged"};
    store.putRecord(2, std::make_shared<LayerPixelRecord>(damaged));
    finish(cache.loadOnce(2));
    EXPECT_FALSE(cache.has(2));
    finish(cache.loadOnce(3));
}

TEST(LayerImageCache, MayGoWhileAnImageLoads) {
    LayerModel layers;
    const auto run = [](const LayerModel* layers) -> Task<> {
        auto store = std::make_unique<LayerPixelStore>(*layers);
        auto cache = std::make_unique<LayerImageCache>(*store);
        store->putRecord(1, compressedRecord(1, 400));
        const Task<> load = cache->loadOnce(1);
        // The cache goes first, since it was built on the store. No expectation follows: what
        // counts is that the load still ends.
        cache.reset();
        store.reset();
        co_await load;
    };
    finish(run(&layers));
}

}  // namespace
}  // namespace quillo
