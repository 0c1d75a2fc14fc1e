#include "native/imaging/psd/file_structure.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <limits>
#include <stdexcept>
#include <string_view>

#include "native/imaging/psd/layer_name.h"

namespace Vantor::Psd {

namespace {

// Four letters as the number that they are read as.
constexpr std::uint32_t key(std::string_view letters) {
    std::uint32_t value = 0;
    for (const char letter : letters) value = value << 8 | static_cast<std::uint8_t>(letter);
    return value;
}

// All keys of a list of four-letter words with one space between them.
template <std::size_t size>
constexpr auto keyList(const char (&words)[size]) {
    std::array<std::uint32_t, size / 5> list{};
    for (std::size_t i = 0; i < list.size(); ++i) list[i] = key({words + i * 5, 4});
    return list;
}

template <class List>
bool contains(const List& list, std::uint32_t value) {
    return std::find(list.begin(), list.end(), value) != list.end();
}

constexpr auto kBlendKeys = keyList(
    "pass norm diss dark mul  idiv lbrn dkCl lite scrn div  lddg lgCl over "
    "sLit hLit vLit lLit pLit hMix diff smud fsub fdiv hue  sat  colr lum ");

// Blocks that tell a layer's kind.
constexpr auto kSmartObjectKeys = keyList("PlLd plLd SoLd SoLE");
constexpr auto kFillKeys = keyList("SoCo GdFl PtFl vscg");
constexpr auto kVectorMaskKeys = keyList("vmsk vsms");
constexpr auto kOtherKeys = keyList(
    "TySh tySh brit levl curv expA vibA hue  hue2 blnc blwh phfl mixr clrL nvrt post thrs grdm selc");

// Blocks whose length takes eight bytes in a PSB file.
constexpr auto kLargeBlockKeys = keyList("LMsk Lr16 Lr32 Layr Mt16 Mt32 Mtrn Alph FMsk lnk2 FEid FXid PxSD");

struct Block {
    std::uint32_t key;
    ByteReader content;
};

// The next tagged block, or none at the end or where no further block can be made out.
std::optional<Block> nextBlock(ByteReader& reader, bool isLargeFile) {
    // Editors fill blocks up to twos, fours or not at all: zeros before a signature are left out.
    std::uint32_t signature = 0;
    while (signature >> 24 == 0 && reader.left() > 0) signature = signature << 8 | reader.number<std::uint8_t>();
    if (signature != key("8BIM") && signature != key("8B64") && signature != key("8ELE")) return std::nullopt;
    const auto name = reader.number<std::uint32_t>();
    const bool isLong = signature == key("8B64") || (isLargeFile && contains(kLargeBlockKeys, name));
    const std::uint64_t length = isLong ? reader.number<std::uint64_t>() : reader.number<std::uint32_t>();
    return Block{name, reader.section(length)};
}

Rect readRect(ByteReader& reader) {
    Rect rect;
    rect.top = reader.number<std::int32_t>();
    rect.left = reader.number<std::int32_t>();
    rect.bottom = reader.number<std::int32_t>();
    rect.right = reader.number<std::int32_t>();
    // Some editors write turned-round rectangles for layers without extent.
    rect.right = std::max(rect.left, rect.right);
    rect.bottom = std::max(rect.top, rect.bottom);
    constexpr std::int64_t kMost = std::numeric_limits<std::int32_t>::max();
    if (std::int64_t{rect.right} - rect.left > kMost || std::int64_t{rect.bottom} - rect.top > kMost) {
        throw std::runtime_error("A layer's size is damaged");
    }
    return rect;
}

BlendMode blendModeOf(std::uint32_t blendKey) {
    const auto found = std::find(kBlendKeys.begin(), kBlendKeys.end(), blendKey);
    if (found == kBlendKeys.end()) return BlendMode::Normal;
    return static_cast<BlendMode>(found - kBlendKeys.begin());
}

// A layer can have a painted mask, a vector mask, or both. With a vector mask the file also holds a raster of it,
// joined with the painted one.
struct MaskRecord {
    struct Part {
        Rect rect;
        std::uint8_t defaultColor = 0;
        std::uint8_t flags = 0;
    };
    struct Softness {
        std::optional<std::uint8_t> density;
        std::optional<double> feather;
    };
    Part stored;                  // of the channel `Mask`
    std::optional<Part> painted;  // of the channel `UserMask`
    Softness paintedSoftness;
    Softness vectorSoftness;
};

enum MaskFlags : std::uint8_t { kMaskDisabled = 2, kMaskFromVector = 8, kMaskHasSoftness = 16 };

MaskRecord readMask(ByteReader& reader, bool hasPaintedChannel) {
    constexpr std::uint64_t kPartSize = 18;
    MaskRecord mask;
    mask.stored.rect = readRect(reader);
    mask.stored.defaultColor = reader.number<std::uint8_t>();
    mask.stored.flags = reader.number<std::uint8_t>();
    if (hasPaintedChannel && reader.left() >= kPartSize) {
        MaskRecord::Part& painted = mask.painted.emplace();
        painted.flags = reader.number<std::uint8_t>();
        painted.defaultColor = reader.number<std::uint8_t>();
        painted.rect = readRect(reader);
    }
    if (mask.stored.flags & kMaskHasSoftness && reader.left() > 0) {
        const auto given = reader.number<std::uint8_t>();
        if (given & 1) mask.paintedSoftness.density = reader.number<std::uint8_t>();
        if (given & 2) mask.paintedSoftness.feather = reader.real();
        if (given & 4) mask.vectorSoftness.density = reader.number<std::uint8_t>();
        if (given & 8) mask.vectorSoftness.feather = reader.real();
    }
    return mask;
}

// The one mask that is to be applied to the layer's pixels.
std::optional<PixelMask> effectiveMask(const MaskRecord& record, const Layer& layer) {
    const bool isFromVector = record.stored.flags & kMaskFromVector;
    // A shape's own alpha is already cut out by its vector mask.
    const bool isPaintedOnly = layer.kind == LayerKind::Shape;
    if (isPaintedOnly && isFromVector && !record.painted) return std::nullopt;
    const bool takesPainted = isPaintedOnly && record.painted;
    const MaskRecord::Part& part = takesPainted ? *record.painted : record.stored;
    if (part.flags & kMaskDisabled) return std::nullopt;

    PixelMask mask;
    mask.channel = takesPainted ? ChannelId::UserMask : ChannelId::Mask;
    mask.rect = part.rect;
    mask.defaultColor = part.defaultColor;
    mask.density = record.paintedSoftness.density;
    mask.feather = record.paintedSoftness.feather;
    if (isFromVector && !takesPainted) {
        if (!mask.density) mask.density = record.vectorSoftness.density;
        if (!mask.feather) mask.feather = record.vectorSoftness.feather;
    }
    return mask;
}

// What follows a record's fixed fields: its mask, its names and the tagged blocks.
void readExtraData(ByteReader extra, bool isLargeFile, LayerRecord& record) {
    Layer& layer = record.layer;
    std::optional<MaskRecord> mask;
    ByteReader maskData = extra.section(extra.number<std::uint32_t>());
    if (maskData.left() > 0) mask = readMask(maskData, layer.findChannel(ChannelId::UserMask));
    extra.skip(extra.number<std::uint32_t>());  // blending ranges

    const auto nameLength = extra.number<std::uint8_t>();
    layer.name = nameFromLegacyBytes(extra.take(nameLength));
    extra.skip(std::min<std::uint64_t>(extra.left(), 3 - nameLength % 4));  // length and name fill whole fours

    bool isFill = false;
    bool hasVectorMask = false;
    while (auto block = nextBlock(extra, isLargeFile)) {
        ByteReader& content = block->content;
        if (block->key == key("luni")) {
            const std::uint64_t length = content.number<std::uint32_t>();
            layer.name = nameFromUtf16(content.take(length * 2));
        } else if (block->key == key("lsct") || block->key == key("lsdk")) {
            const auto type = content.number<std::uint32_t>();
            if (type == 3) record.section = Section::GroupEnd;
            if (type == 1 || type == 2) {
                record.section = Section::Group;
                layer.kind = LayerKind::Group;
                if (content.left() >= 8) {
                    content.skip(4);
                    layer.blendMode = blendModeOf(content.number<std::uint32_t>());
                }
            }
        } else if (contains(kVectorMaskKeys, block->key)) {
            hasVectorMask = true;
        } else if (contains(kFillKeys, block->key)) {
            isFill = true;
        } else if (layer.kind == LayerKind::Image) {
            if (contains(kSmartObjectKeys, block->key)) layer.kind = LayerKind::SmartObject;
            if (contains(kOtherKeys, block->key)) layer.kind = LayerKind::Other;
        }
    }
    if (isFill && layer.kind == LayerKind::Image) layer.kind = hasVectorMask ? LayerKind::Shape : LayerKind::Other;
    if (mask) layer.mask = effectiveMask(*mask, layer);
}

LayerRecord readRecord(ByteReader& reader, bool isLargeFile) {
    LayerRecord record;
    Layer& layer = record.layer;
    layer.rect = readRect(reader);
    const auto channelCount = reader.number<std::uint16_t>();
    for (int i = 0; i < channelCount; ++i) {
        const auto id = static_cast<ChannelId>(reader.number<std::int16_t>());
        const std::uint64_t size = isLargeFile ? reader.number<std::uint64_t>() : reader.number<std::uint32_t>();
        layer.channels.push_back({id, 0, size});
    }
    if (reader.number<std::uint32_t>() != key("8BIM")) throw std::runtime_error("A layer record is damaged");
    layer.blendMode = blendModeOf(reader.number<std::uint32_t>());
    layer.opacity = reader.number<std::uint8_t>();
    layer.isClipped = reader.number<std::uint8_t>() != 0;
    layer.isVisible = (reader.number<std::uint8_t>() & 2) == 0;
    reader.skip(1);
    readExtraData(reader.section(reader.number<std::uint32_t>()), isLargeFile, record);
    return record;
}

// The records of all layers, and behind them the channels of all layers.
std::vector<LayerRecord> readLayers(ByteReader reader, bool isLargeFile) {
    // Negative where the merged picture has an alpha channel of its own.
    const int count = std::abs(reader.number<std::int16_t>());
    std::vector<LayerRecord> records;
    for (int i = 0; i < count; ++i) records.push_back(readRecord(reader, isLargeFile));
    for (LayerRecord& record : records) {
        for (StoredChannel& channel : record.layer.channels) {
            channel.offset = reader.position();
            reader.skip(channel.size);
        }
    }
    return records;
}

}  // namespace

FileStructure readStructure(const FileBytes& file) {
    ByteReader reader(file);
    if (reader.left() < 26 || reader.number<std::uint32_t>() != key("8BPS")) {
        throw std::runtime_error("This is not a PSD or PSB file");
    }
    FileStructure structure;
    const auto version = reader.number<std::uint16_t>();
    if (version != 1 && version != 2) throw std::runtime_error("This version of the PSD format is not known");
    structure.isLargeFile = version == 2;
    reader.skip(8);  // reserved, channel count
    const auto height = reader.number<std::uint32_t>();
    const auto width = reader.number<std::uint32_t>();
    constexpr std::uint32_t kMaximumSide = 300000;
    if (width < 1 || width > kMaximumSide || height < 1 || height > kMaximumSide) {
        throw std::runtime_error("The document's size is damaged");
    }
    structure.width = static_cast<std::int32_t>(width);
    structure.height = static_cast<std::int32_t>(height);
    structure.bitsPerChannel = reader.number<std::uint16_t>();
    structure.colorMode = static_cast<ColorMode>(reader.number<std::uint16_t>());
    reader.skip(reader.number<std::uint32_t>());  // palette
    reader.skip(reader.number<std::uint32_t>());  // resources

    const auto length = [&](ByteReader& from) -> std::uint64_t {
        return structure.isLargeFile ? from.number<std::uint64_t>() : from.number<std::uint32_t>();
    };
    ByteReader layerSection = reader.section(length(reader));
    if (layerSection.left() == 0) return structure;
    ByteReader layers = layerSection.section(length(layerSection));
    if (layers.left() > 0) {
        structure.records = readLayers(std::move(layers), structure.isLargeFile);
    } else if (layerSection.left() >= 4) {
        // Files of 16 and 32 bits per channel keep their layers in a tagged block.
        layerSection.skip(layerSection.number<std::uint32_t>());  // what masks look like on the screen
        while (auto block = nextBlock(layerSection, structure.isLargeFile)) {
            if (block->key == key("Lr16") || block->key == key("Lr32")) {
                structure.records = readLayers(std::move(block->content), structure.isLargeFile);
            }
        }
    }
    return structure;
}

}  // namespace Vantor::Psd
