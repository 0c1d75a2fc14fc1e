#pragma once

#include <cstdint>
#include <vector>

#include "native/imaging/psd/file_bytes.h"
#include "native/imaging/psd/layer.h"

namespace Vantor::Psd {

// What a layer record means for the nesting. Records run from the bottom up, so a group's end comes first.
enum class Section { None, GroupEnd, Group };

struct LayerRecord {
    Section section = Section::None;
    Layer layer;  // without children
};

enum class ColorMode : std::uint16_t { Rgb = 3 };  // the others aren't told apart

struct FileStructure {
    bool isLargeFile = false;  // PSB
    std::int32_t width = 0;
    std::int32_t height = 0;
    int bitsPerChannel = 8;
    ColorMode colorMode = ColorMode::Rgb;
    std::vector<LayerRecord> records;  // bottom-most first
};

// Reads everything but the pixels. Throws when the file is no PSD or PSB file, or damaged.
FileStructure readStructure(const FileBytes& file);

}  // namespace Vantor::Psd
