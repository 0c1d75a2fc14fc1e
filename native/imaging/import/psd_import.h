#pragma once

#include <cstdint>
#include <string>

#include "native/imaging/import/psd_document.h"
#include "native/imaging/psd/layer.h"

namespace Vantor::Psd {

// Reads a layered PSD or PSB file with the pixels of its layers. `path` is UTF-8. The pixels are reduced by
// `downsampleFactor`; below 1 counts as 1. Throws with a message for the artist.
PsdDocument ReadPsdFile(const std::string& path, std::int32_t downsampleFactor);

// Reads the file, puts its pixels into the `PsdLayerStore` in place of the former ones and describes it in a text.
// A file that can't be read leaves the store as it was and gives a text with the error.
// The text stays until the next call.
const char* loadPsdMetadataJson(const std::string& path, std::int32_t downsampleFactor);

// The studio's name for a layer's blend mode; modes that it doesn't have become "normal".
std::string blendModeName(BlendMode mode, const std::string& layerName);

}  // namespace Vantor::Psd
