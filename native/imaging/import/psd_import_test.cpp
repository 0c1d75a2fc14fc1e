/*
 * Runs the PSD importer on small files that the tests write themselves, and checks the layer tree,
 * the layer ids and the pixels left after reduction, masks and clipping. Test files list layers
 * from the bottom up, with groupEnd before a group's layers and the group itself after them, while
 * rootLayers starts at the top, so the last layer written is rootLayers[0]. Tests that use import
 * look at the returned PsdDocument. Those that call loadPsdMetadataJson look at its JSON and at
 * PsdLayerStore, which is shared by the whole process and holds the last imported document.
 */
#include "native/imaging/import/psd_import.h"

#include <gmock/gmock.h>

#include <nlohmann/json.hpp>
#include <random>
#include <sstream>

#include "native/imaging/import/psd_layer_store.h"
#include "native/imaging/psd/psd_writer_testing.h"

namespace Vantor::Psd {

namespace {

using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// The alpha of a layer's stored pixels, or nothing.
Bytes alphaOf(const LayerPixelTable& pixels, std::int32_t id) {
    Bytes alpha;
    const auto found = pixels.find(id);
    if (found == pixels.end()) return alpha;
    // Stored pixels are four bytes each with alpha last, so the walk starts at byte 3 and steps by
    // 4.
    for (std::size_t i = 3; i < found->second.size(); i += 4) alpha.push_back(found->second.bytes[i]);
    return alpha;
}

PsdDocument import(const TestFile& file, std::int32_t factor = 1) {
    // The temporary file object lives until the end of this full expression, so it outlasts the
    // read.
    return ReadPsdFile(TemporaryFile(file).path, factor);
}

TEST(PsdImport, DescribesTheDocument) {
    // The rectangle is left, top, right, bottom: columns -2 to 0 and rows 1 to 3 give the x of -2,
    // y of 1 and size of 2 by 2 expected below.
    TestLayer bottom = solidLayer("B \"1\"", {-2, 1, 0, 3}, 200, 100, 50, 128);
    bottom.opacity = 128;
    bottom.flags = 2;
    bottom.blendKey = "mul ";
    const TemporaryFile file(TestFile{20, 10, {bottom, groupEnd(), group("G")}});
    // The whole text is compared, so key order and number format count too. The group comes first
    // because it lies on top, although its id is higher. Flag value 2 makes the layer invisible,
    // and opacity 128 comes out as 128 / 255 in float precision.
    EXPECT_EQ(std::string(loadPsdMetadataJson(file.path, 1)), R"({
  "height": 10,
  "rootLayers": [
    {
      "blendMode": "normal",
      "children": [],
      "downsampleFactor": 1,
      "hasPixelData": false,
      "height": 0,
      "id": 1,
      "isClipped": false,
      "isGroup": true,
      "isVisible": true,
      "name": "G",
      "opacity": 1.0,
      "width": 0,
      "x": 0,
      "y": 0
    },
    {
      "blendMode": "multiply",
      "children": [],
      "downsampleFactor": 1,
      "hasPixelData": true,
      "height": 2,
      "id": 0,
      "isClipped": false,
      "isGroup": false,
      "isVisible": false,
      "name": "B \"1\"",
      "opacity": 0.501960813999176,
      "width": 2,
      "x": -2,
      "y": 1
    }
  ],
  "width": 20
})");
    const LayerPixels* pixels = PsdLayerStore::instance().findLayerPixels(0);
    ASSERT_TRUE(pixels);
    // Colours are stored multiplied by alpha: 200 * 128 / 255 is 100.4, cut to 100, and likewise
    // 100 gives 50 and 50 gives 25.
    EXPECT_THAT(Bytes(pixels->bytes.get(), pixels->bytes.get() + 4), ElementsAre(100, 50, 25, 128));
}

TEST(PsdImport, NumbersLayersFromTheBottom) {
    const auto layer = [](const char* name) { return solidLayer(name, {0, 0, 1, 1}, 0, 0, 0); };
    const PsdDocument document =
        import({.layers = {layer("B"), groupEnd(), layer("g2"), layer("g1"), group("G"), layer("A")}});
    // A group takes its id where its groupEnd stands, before its own layers: B is 0, G is 1, g2 is
    // 2, g1 is 3 and A is 4. The walk below goes from top to bottom, so the ids come out in
    // another order.
    std::vector<std::pair<std::string, int>> ids;
    // A lambda can't name itself, so it receives itself as the first argument in order to recurse
    // into children.
    const auto collect = [&](const auto& self, const std::vector<PsdLayerInfo>& layers) -> void {
        for (const PsdLayerInfo& each : layers) {
            ids.emplace_back(each.name, each.id);
            self(self, each.children);
        }
    };
    collect(collect, document.rootLayers);
    using Id = std::pair<std::string, int>;
    EXPECT_THAT(ids, ElementsAre(Id("A", 4), Id("G", 1), Id("g1", 3), Id("g2", 2), Id("B", 0)));
}

TEST(PsdImport, KeepsTheFormersEdgesOfOddSizes) {
    // Rows -3 to 2 make an odd height of 5, for which the expected y is -2 and not -3. Columns -4
    // to 2 make an even width of 6 and keep their left edge.
    const PsdDocument document = import({.layers = {solidLayer("", {-4, -3, 2, 2}, 0, 0, 0)}});
    EXPECT_EQ(document.rootLayers[0].x, -4);
    EXPECT_EQ(document.rootLayers[0].y, -2);
    EXPECT_EQ(document.rootLayers[0].height, 5);
}

TEST(PsdImport, ReducesPixels) {
    TestLayer layer = solidLayer("", {0, 0, 5, 3}, 0, 0, 0);
    // channels[0] is the alpha, five samples to a row. Reduced by two, the fifth column and the
    // third row fill no whole block, and their 99s must not show in the result.
    layer.channels[0].samples = {10, 20, 30, 41, 99, 10, 20, 30, 42, 99, 99, 99, 99, 99, 99};
    const PsdDocument document = import({.layers = {layer, solidLayer("", {0, 0, 1, 1}, 0, 0, 0, 7)}}, 2);
    // Each stored pixel is the mean of a 2 by 2 block, cut off: (10 + 20 + 10 + 20) / 4 is 15, and
    // (30 + 41 + 30 + 42) / 4 is 35.75, which becomes 35.
    EXPECT_THAT(alphaOf(document.pixels, 0), ElementsAre(15, 35));
    // A layer smaller than the factor still keeps one pixel.
    EXPECT_THAT(alphaOf(document.pixels, 1), ElementsAre(7));
    // The described size stays that of the full layer, 5, though only two columns are stored;
    // downsampleFactor tells the two apart.
    EXPECT_EQ(document.rootLayers[1].width, 5);
    EXPECT_EQ(document.rootLayers[1].downsampleFactor, 2);
    // A factor below one counts as one.
    EXPECT_EQ(import({.layers = {layer}}, -3).rootLayers[0].downsampleFactor, 1);
}

TEST(PsdImport, WorksMasksIntoThePixels) {
    TestLayer half = solidLayer("", {4, 4, 6, 6}, 0, 0, 0);
    // The mask covers column 5 in rows 0 to 4, and 255 applies outside it. Of the layer's four
    // pixels only the upper right one lies under it, so 102 appears once, in second place.
    addMask(half, {5, 0, 6, 5}, Bytes(5, 102), 255);
    TestLayer hidden = solidLayer("", {4, 4, 6, 6}, 0, 0, 0);
    // With an empty rectangle, the value for the outside, 0, applies to the whole layer.
    addMask(hidden, {}, {}, 0);
    const PsdDocument document = import({.layers = {half, hidden}});
    EXPECT_THAT(alphaOf(document.pixels, 0), ElementsAre(255, 102, 255, 255));
    EXPECT_THAT(alphaOf(document.pixels, 1), Each(0));
}

TEST(PsdImport, CutsLayersByTheMasksOfTheirGroups) {
    // Hides the left column and half of the next one.
    TestLayer masked = group("masked");
    addMask(masked, {0, 0, 2, 1}, {0, 102}, 255);
    TestLayer far = group("far");
    addMask(far, {3, 0, 4, 1}, {0}, 255);
    TestLayer damaged = group("damaged");
    // The rectangle needs four samples and gets one. Its outside value of 0 would hide layers if
    // the mask were used in part, so the expected 255s show that it is dropped as a whole.
    addMask(damaged, {0, 0, 4, 1}, {0}, 0);
    const TestLayer layer = solidLayer("", {0, 0, 4, 1}, 0, 0, 0);
    TestLayer clipped = layer;
    clipped.isClipped = true;
    // Ids again start at the first groupEnd. In the first case far is 0, masked is 1 and the inner
    // layer is 2, which both masks cut: masked gives 0, 102, 255, 255 and far then clears the last
    // column. In the clipped cases a group's mask must count once; applied twice, 102 would fall
    // to about 40.
    const struct {
        const char* what;
        std::vector<TestLayer> layers;
        std::map<std::int32_t, Bytes> alphas;  // by layer id
    } cases[] = {
        {"in groups",
         {groupEnd(), groupEnd(), layer, masked, far, layer},
         {{2, {0, 102, 255, 0}}, {3, {255, 255, 255, 255}}}},
        {"clipped in the group",
         {groupEnd(), layer, clipped, masked},
         {{1, {0, 102, 255, 255}}, {2, {0, 102, 255, 255}}}},
        {"clipped to nothing", {groupEnd(), clipped, masked}, {{1, {0, 102, 255, 255}}}},
        {"clipped to the group",
         {groupEnd(), layer, masked, clipped},
         {{1, {0, 102, 255, 255}}, {2, {0, 102, 255, 255}}}},
        {"with a damaged mask", {groupEnd(), layer, damaged}, {{1, {255, 255, 255, 255}}}},
    };
    for (const auto& each : cases) {
        const PsdDocument document = import({.layers = each.layers, .packing = kRaw});
        // All entries are gathered and compared as one map, so a group that wrongly got pixels
        // fails the case too.
        std::map<std::int32_t, Bytes> alphas;
        for (const auto& [id, pixels] : document.pixels) alphas[id] = alphaOf(document.pixels, id);
        EXPECT_EQ(alphas, each.alphas) << each.what;
    }
}

TEST(PsdImport, LosesOnlyTheDamagedLayersPixels) {
    TestLayer damaged = solidLayer("", {0, 0, 2, 2}, 0, 0, 0);
    // A colour channel with three of its four samples costs the layer its pixels, but the import
    // goes on.
    damaged.channels[1].samples.resize(3);
    TestLayer opaque = solidLayer("", {0, 0, 2, 2}, 0, 0, 0, 9);
    // channels[0] is the alpha. When it is damaged the layer counts as opaque, so 255 is expected
    // instead of the 9 it was made with.
    opaque.channels[0].samples.resize(3);
    const PsdDocument document = import({.layers = {damaged, opaque}, .packing = kRaw});
    // The damaged layer was written first, so it is at the bottom and comes last in rootLayers.
    EXPECT_FALSE(document.rootLayers[1].hasPixelData);
    EXPECT_THAT(alphaOf(document.pixels, 1), ElementsAre(255, 255, 255, 255));
}

TEST(PsdImport, ClipsToTheLayerBelow) {
    const auto clipped = [](const Rect& rect) {
        TestLayer layer = solidLayer("clipped", rect, 0, 0, 0);
        layer.isClipped = true;
        return layer;
    };
    TestLayer text = solidLayer("text", {0, 0, 4, 1}, 0, 0, 0);
    // This block marks the layer as text. The case over text expects the alpha of base below it,
    // so a text layer doesn't serve as a base.
    text.blocks = {{"TySh", {}}};
    const TestLayer base = solidLayer("base", {1, 0, 3, 1}, 0, 0, 0, 100);

    // The base covers columns 1 and 2 with alpha 100. The second of two clipped layers must follow
    // the base and not the clipped layer between them, which would leave column 2 empty. A group
    // serves with the joined alpha of its layers: where 100 and 51 overlap, 100 + 51 - 100 * 51 /
    // 255 gives 131.
    const struct {
        const char* what;
        std::vector<TestLayer> layers;  // the last one is looked at
        Bytes alpha;
    } cases[] = {
        {"half over the base", {base, clipped({0, 0, 4, 1})}, {0, 100, 100, 0}},
        {"the second of two", {base, clipped({1, 0, 2, 1}), clipped({0, 0, 4, 1})}, {0, 100, 100, 0}},
        {"beside the base", {base, clipped({8, 8, 10, 9})}, {0, 0}},
        {"over text", {base, text, clipped({0, 0, 4, 1})}, {0, 100, 100, 0}},
        {"without a base", {clipped({0, 0, 4, 1})}, {255, 255, 255, 255}},
        {"over an empty group", {base, groupEnd(), group("G"), clipped({0, 0, 2, 1})}, {255, 255}},
        {"over a group",
         {groupEnd(), base, solidLayer("", {2, 0, 4, 1}, 0, 0, 0, 51), group("G"), clipped({0, 0, 4, 1})},
         {0, 100, 131, 51}},
        // The rectangle around the group is far too large for any memory.
        {"over a group of layers far apart",
         {groupEnd(), solidLayer("", {-2'000'000'000, -2'000'000'000, -1'999'999'999, -1'999'999'999}, 0, 0, 0),
          solidLayer("", {2'000'000'000, 2'000'000'000, 2'000'000'001, 2'000'000'001}, 0, 0, 0), base, group("G"),
          clipped({0, 0, 4, 1})},
         {0, 100, 100, 0}},
    };
    for (const auto& each : cases) {
        const PsdDocument document = import({.layers = each.layers});
        // rootLayers[0] is the topmost layer, the last one in each case's list.
        EXPECT_EQ(alphaOf(document.pixels, document.rootLayers[0].id), each.alpha) << each.what;
    }
    // Reduced by two, the edge of the base falls into the middle of each stored pixel.
    const PsdDocument reduced = import({.layers = {solidLayer("", {1, 0, 3, 2}, 0, 0, 0), clipped({0, 0, 4, 2})}}, 2);
    // Each stored pixel spans two columns, of which the base covers one, so half of 255 is left,
    // rounded to 128.
    EXPECT_THAT(alphaOf(reduced.pixels, 1), ElementsAre(128, 128));
}

TEST(PsdImport, TellsOfLayersInTheirOrderHoweverTheyAreRead) {
    // Large enough for several threads, the slowest first.
    std::vector<TestLayer> layers;
    // Built along with the layers, in file order. The sides shrink from 1600 to 900, so later
    // layers tend to finish first, and output written as each one finishes would not match.
    std::string expected;
    for (int i = 0; i < 8; ++i) {
        const std::int32_t side = 1600 - i * 100;
        const std::string name = "L" + std::to_string(i);
        // The alpha is the layer's index, which lets the last check tell whose pixels are whose.
        layers.push_back(solidLayer(name, {0, 0, side, side}, 0, 0, 0, static_cast<std::uint8_t>(i)));
        expected += "---> Processing Layer: " + name + " (ID: " + std::to_string(i) + ")\n";
        if (i == 3) {
            layers.back().blocks = {{"SoLd", {}}};
            expected += "Layer 'L3' is a smart object — extracting its rendered raster.\n";
        }
        const std::string size = std::to_string(side);
        expected += "Extracted " + name + " at 1/1 res (" + size + "x" + size + ")\n";
    }
    const TemporaryFile file(TestFile{.layers = layers});
    testing::internal::CaptureStdout();
    const PsdDocument document = ReadPsdFile(file.path, 1);
    std::istringstream output(testing::internal::GetCapturedStdout());
    std::string told;
    for (std::string line; std::getline(output, line);) {
        // Lines about the file as a whole are left out; only what is said of layers is compared.
        if (!line.starts_with("ReadPsdFile") && !line.starts_with("Step")) told += line + '\n';
    }
    EXPECT_EQ(told, expected);
    // Pixels must land under their own id too, whichever layer was ready first.
    for (int i = 0; i < 8; ++i) EXPECT_EQ(document.pixels.at(i).bytes[3], i);
}

TEST(PsdImport, KeepsTheFormerPixelsWhenAFileIsRefused) {
    const TemporaryFile good(TestFile{.layers = {solidLayer("", {0, 0, 1, 1}, 0, 0, 0)}});
    const TemporaryFile bad(Bytes(100));
    const PsdLayerStore& store = PsdLayerStore::instance();
    loadPsdMetadataJson(good.path, 1);
    // This points into the shared store, so it holds only until an import succeeds and replaces
    // the table.
    const LayerPixels* pixels = store.findLayerPixels(0);
    ASSERT_TRUE(pixels);

    // The path has one backslash, which JSON writes as two, as the raw string below shows.
    EXPECT_STREQ(loadPsdMetadataJson("/no\\such/file.psd", 1),
                 R"({"error":true,"message":"File does not exist: /no\\such/file.psd"})");
    EXPECT_THAT(loadPsdMetadataJson(bad.path, 1), HasSubstr("not a PSD"));
    EXPECT_THAT(loadPsdMetadataJson(std::filesystem::temp_directory_path(), 1), HasSubstr("not a file"));
    // A lone 0xFF byte is not valid UTF-8, so the message carries the replacement character
    // instead and the answer remains valid JSON.
    EXPECT_THAT(loadPsdMetadataJson("\xFF", 1), HasSubstr("\uFFFD"));
    // The same address after four refused files shows that none of them touched the table.
    EXPECT_EQ(store.findLayerPixels(0), pixels);

    // Here id 0 belongs to the group, which has no pixels, so a lookup that still finds some would
    // be finding those of the former file.
    const TemporaryFile other(TestFile{.layers = {groupEnd(), group("G")}});
    loadPsdMetadataJson(other.path, 1);
    EXPECT_FALSE(store.findLayerPixels(0));
}

TEST(PsdImport, SurvivesDamagedFiles) {
    TestLayer masked = solidLayer("masked", {-3, 2, 30, 40}, 1, 2, 3, 200);
    addMask(masked, {0, 0, 20, 20}, Bytes(400, 77), 0, 16, {3, 90, 0x40, 0x10, 0, 0, 0, 0, 0, 0});
    // The clipped copy lies above the group, so masks, groups and clipping all take part in
    // reading the damaged bytes.
    TestLayer clipped = masked;
    clipped.isClipped = true;
    for (const TestPacking packing : {kRunLength, kZipWithPrediction}) {
        const Bytes sound = TestFile{64, 64, {groupEnd(), masked, group("G"), clipped}, packing}.bytes();
        const TemporaryFile file(sound);
        const auto expectSoundAnswer = [&] {
            // parse throws on malformed text, which fails the test. A damaged file may still
            // import or be refused, but the answer must be one of the two.
            const auto answer = nlohmann::json::parse(loadPsdMetadataJson(file.path, 1));
            EXPECT_TRUE(answer.contains("rootLayers") || answer.contains("error"));
        };
        // Cuts the file off at every 64th byte, starting with an empty file.
        for (std::size_t size = 0; size < sound.size(); size += 64) {
            file.write(Bytes(sound.begin(), sound.begin() + size));
            expectSoundAnswer();
        }
        // A fixed seed gives the same damage on each run, so a failure can be repeated.
        std::mt19937 random(1);
        for (int round = 0; round < 200; ++round) {
            // Each round starts again from the sound bytes, so at most four bytes differ from
            // them.
            Bytes damaged = sound;
            for (int i = 0; i < 4; ++i) damaged[random() % damaged.size()] = static_cast<std::uint8_t>(random());
            file.write(damaged);
            expectSoundAnswer();
        }
    }
}

}  // namespace

}  // namespace Vantor::Psd
