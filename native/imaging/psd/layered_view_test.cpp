/*
 * Checks the view and the layer names on small files that are written to disk, read back through
 * `readStructure` and opened as a view. Most tests go through a table of cases or a small lambda
 * that builds a layer, opens its file and gives back the one thing to compare. The name functions
 * are also called directly, with bytes that no proper file would hold.
 */
#include "native/imaging/psd/layered_view.h"

#include <gmock/gmock.h>

#include "native/imaging/psd/layer_name.h"
#include "native/imaging/psd/psd_writer_testing.h"

namespace Vantor::Psd {

namespace {

using testing::HasSubstr;

// A file together with its view.
struct Opened {
    // The members are built in the order of their declaration, not of this list. Each needs the
    // one before it, and the view keeps a reference to `file`, so the order below must stay.
    explicit Opened(const TestFile& test) : stored(test), file(stored.path), view(file, readStructure(file)) {}

    TemporaryFile stored;
    FileBytes file;
    LayeredView view;
};

// "A B[C D]" for layers A and B, with C and D in B; top-most first.
std::string outline(const std::vector<Layer>& layers) {
    std::string text;
    for (const Layer& layer : layers) {
        if (!text.empty()) text += ' ';
        text += layer.name;
        if (layer.kind == LayerKind::Group) text += '[' + outline(layer.children) + ']';
    }
    return text;
}

TestLayer layer(std::string name) { return solidLayer(std::move(name), {0, 0, 2, 2}, 1, 2, 3); }

// The cases are a proper nesting, a group without an end, and an end without a group. Each runs as
// PSD and as PSB, since the widths of the length fields differ.
TEST(LayeredView, NestsGroups) {
    const struct {
        std::vector<TestLayer> records;
        std::string outline;
    } cases[] = {
        {{layer("a"), groupEnd(), layer("b"), groupEnd(), group("inner"), group("outer"), layer("c")},
         "c outer[inner[] b] a"},
        {{layer("a"), group("endless"), layer("b")}, "b endless[] a"},
        {{layer("a"), groupEnd(), layer("b"), layer("c")}, "c b a"},
    };
    for (const auto& each : cases) {
        for (const bool isLargeFile : {false, true}) {
            const Opened opened({.layers = each.records, .isLargeFile = isLargeFile});
            EXPECT_EQ(outline(opened.view.layers()), each.outline);
        }
    }
}

TEST(LayeredView, RefusesWhatCannotBeImported) {
    const auto refusal = [](const TestFile& file) -> std::string {
        // The braces below make a temporary; with parentheses the statement would declare a
        // variable called `file`.
        try {
            Opened{file};
        } catch (const std::exception& error) {
            return error.what();
        }
        return "";
    };
    EXPECT_THAT(refusal({}), HasSubstr("no layers"));
    EXPECT_THAT(refusal({.layers = {layer("a")}, .colorMode = 4}), HasSubstr("not RGB"));
    TestLayer deep = layer("a");
    // 2 x 2 samples of two bytes each take 8 bytes; with the 4 from `layer` the writer would read
    // past the end.
    for (TestChannel& channel : deep.channels) channel.samples.resize(8);
    EXPECT_THAT(refusal({.layers = {deep}, .bitsPerChannel = 16}), HasSubstr("16 bits"));
    // One end more than the 100 that may be open at once.
    EXPECT_THAT(refusal({.layers = std::vector<TestLayer>(101, groupEnd())}), HasSubstr("nested"));
}

// Neither a vector mask nor a fill makes a shape alone: `vmsk` by itself stays an image and `SoCo`
// by itself is `Other`, but together they are a `Shape`.
TEST(LayeredView, TellsKindsByTheirBlocks) {
    const struct {
        std::vector<std::string> blocks;
        LayerKind kind;
    } cases[] = {
        {{"lyid"}, LayerKind::Image},          {{"vmsk"}, LayerKind::Image},
        {{"PlLd", "SoLd"}, LayerKind::SmartObject}, {{"SoCo", "vmsk"}, LayerKind::Shape},
        {{"vsms", "vscg"}, LayerKind::Shape},  {{"SoCo"}, LayerKind::Other},
        {{"TySh"}, LayerKind::Other},          {{"curv"}, LayerKind::Other},
    };
    for (const auto& each : cases) {
        TestLayer tested = layer("a");
        // Three bytes are an odd length, so the writer's padding between blocks is passed as well.
        for (const std::string& key : each.blocks) tested.blocks.push_back({key, Bytes(3)});
        EXPECT_EQ(Opened({.layers = {tested}}).view.layers()[0].kind, each.kind) << each.blocks[0];
    }
}

TEST(LayeredView, GivesTheMaskThatCountsForTheKind) {
    constexpr std::uint8_t kDisabled = 2, kFromVector = 8, kHasSoftness = 16;
    // The right edges differ, 3 here and 2 for `painted`, so checking that one edge tells which
    // rectangle was taken.
    const Rect joined{1, 1, 3, 3};
    const Rect painted{0, 0, 2, 1};
    const auto maskOf = [&](std::uint8_t flags, const Bytes& rest, const char* fill, bool hasPainted) {
        TestLayer tested = layer("a");
        addMask(tested, joined, Bytes(4, 100), 7, flags, rest);
        // The writer packs this channel by the layer's 2 x 2 rectangle, not by `painted`, hence
        // four samples.
        if (hasPainted) tested.channels.push_back({ChannelId::UserMask, Bytes(4, 50)});
        if (fill) tested.blocks = {{fill, {}}, {"vmsk", {}}};
        // The mask is returned as a copy, since the opened file is gone after this statement.
        return Opened({.layers = {tested}}).view.layers()[0].mask;
    };
    // The default colour is the second byte here, while `addMask` puts it first.
    const Bytes paintedPart = ByteWriter().number<std::uint8_t>(0).number<std::uint8_t>(9).rect(painted).bytes;
    // 128 comes back as the density, and the last eight bytes are the double 3.0 with the high
    // byte first.
    const Bytes softness = {3, 128, 0x40, 0x08, 0, 0, 0, 0, 0, 0};

    EXPECT_FALSE(maskOf(kDisabled, {0, 0}, nullptr, false));

    const auto plain = maskOf(kHasSoftness, softness, nullptr, false);
    ASSERT_TRUE(plain);
    EXPECT_EQ(plain->defaultColor, 7);
    EXPECT_EQ(plain->density, 128);
    EXPECT_EQ(plain->feather, 3.0);

    // A shape's alpha is cut out already; only what was painted on top counts.
    EXPECT_FALSE(maskOf(kFromVector, {0, 0}, "SoCo", false));
    const auto shape = maskOf(kFromVector, paintedPart, "SoCo", true);
    ASSERT_TRUE(shape);
    EXPECT_EQ(shape->channel, ChannelId::UserMask);
    EXPECT_EQ(shape->defaultColor, 9);
    EXPECT_EQ(shape->rect.right, painted.right);

    // The same mask data without the fill: now the joined mask counts, not the painted one.
    const auto image = maskOf(kFromVector, paintedPart, nullptr, true);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->channel, ChannelId::Mask);
    EXPECT_EQ(image->rect.right, joined.right);
}

TEST(LayerName, IsAlwaysValidUtf8) {
    const auto unicode = [](std::u16string_view units) {
        ByteWriter writer;
        for (const char16_t unit : units) writer.number(static_cast<std::uint16_t>(unit));
        return nameFromUtf16(writer.bytes);
    };
    EXPECT_EQ(unicode(u"Haar é 髪 👽\0"), "Haar é 髪 👽");
    // A high half followed by a letter, then a low half alone. Each half is replaced by itself and
    // the letter between them survives.
    const char16_t halves[] = {0xD83D, u'a', 0xDC7D};
    EXPECT_EQ(unicode({halves, 3}), "\uFFFDa\uFFFD");

    const auto legacy = [](std::string_view bytes) { return nameFromLegacyBytes(Bytes(bytes.begin(), bytes.end())); };
    EXPECT_EQ(legacy("Haar 髪"), "Haar 髪");
    // The literal is split because `\xE7ade` would be read as one long hexadecimal escape.
    EXPECT_EQ(legacy("\x80 fa\xE7" "ade"), "€ façade");
    EXPECT_EQ(legacy("\xC0\xAF"), "À¯");          // too long a form
    EXPECT_EQ(legacy("\xED\xA0\x80"), "í\u00A0€");  // half a pair

    TestLayer named = layer("old");
    // Two units, the second a closing NUL. The name from this block must win over the short name
    // "old".
    named.blocks = {{"luni", ByteWriter().number(2).number<std::uint16_t>(0x9AEA).number<std::uint16_t>(0).bytes}};
    EXPECT_EQ(Opened({.layers = {named}}).view.layers()[0].name, "髪");
}

}  // namespace

}  // namespace Vantor::Psd
