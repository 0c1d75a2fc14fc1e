#pragma once

#include <map>
#include <memory>
#include <vector>

#include <QByteArray>
#include <QPointF>

#include "app/files/runtime/layer_chunks.h"

namespace quillo {

class DocumentState;
class LayerPixelRecord;
class LayerPixelStore;
struct FfdBasis;

/// What only an export has of each layer; gathered before, since it takes a while. Pictures are RGBA.
struct LayerPayloads {
    struct Picture {
        std::shared_ptr<const LayerPixelRecord> record;  // that it was read from
        QByteArray color{};
        QByteArray normalMap{};  // as large as `color`, or empty
    };
    std::map<int, Picture> pictures{};
    std::map<int, std::shared_ptr<const FfdBasis>> bases{};  // of the layer's first cage
};

/// A record for each layer but the groups and those that are scaled to nothing, the bottom-most first. Throws
/// RuntimeBlobError for a layer that a runtime model can't hold; the text is for the artist.
std::vector<LayerChunk> collectLayerRecords(DocumentState& document, const LayerPixelStore& pixels,
                                            const LayerPayloads& payloads = {});

/// The offsets that a layer's first cage starts from: the artist's own. Empty for pose layers and for layers without a
/// cage.
std::vector<QPointF> authoredCageDeltas(DocumentState& document, int layer, bool withDeparture);

}  // namespace quillo
