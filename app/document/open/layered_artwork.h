#pragma once

#include <map>

#include <QString>

#include "app/base/task.h"
#include "app/document/model/layer_pixels.h"
#include "app/document/model/layer_tree.h"

namespace quillo {

class EngineWorkerService;

/// What artwork on disk gives to a document.
struct LayeredArtwork {
    LayerDocument document{};
    std::map<int, LayerPixels> pixels{};  // by layer; a layer may lack them
};

// All read in the background, and throw std::runtime_error with a text for the artist.

/// A PSD or PSB file, with its layers' pixels at 1/`downsampleFactor` of their size. The engine reads one file at a
/// time; others wait for their turn.
Task<LayeredArtwork> loadPsdArtwork(const EngineWorkerService& workers, QString path, int downsampleFactor);

/// Every PNG and WebP picture below a folder.
Task<LayeredArtwork> loadPictureFolder(QString folder);

/// One picture, as a document of its size with a single layer.
Task<LayeredArtwork> loadPicture(QString path);

}  // namespace quillo
