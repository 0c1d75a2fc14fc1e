#pragma once

// Where the pictures of an open document come from, and how large they are shown.

#include <map>
#include <optional>
#include <vector>

#include <QRect>
#include <QString>

#include "app/base/task.h"
#include "app/document/model/layer_pixels.h"

namespace quillo {

class EditorSession;
class EngineWorkerService;
class ImageLayer;
struct EditorContext;

/// A layer that lacks its picture, or has it in a lower resolution than is asked for.
struct WantedPicture {
    WantedPicture(const ImageLayer& layer, std::optional<QString> hash);

    int layer = 0;
    QString name{};
    QRect place{};                // in the document
    std::optional<QString> hash;  // of the picture that the layer has or had, which was
    int readAt = 1;               // read at 1/`readAt` of its size
};

/// Whether there is artwork that has pictures in any resolution.
Task<bool> isReadableArtwork(QString path);

/// Those pictures that a PSD file has, at 1/`factor` of their size. The file may have been changed: a layer is the same
/// when it has the same number and place, and the same name or picture. Throws what loadPsdArtwork() throws.
Task<std::map<int, LayerPixels>> readWantedPictures(const EngineWorkerService& workers, QString path, int factor,
                                                    std::vector<WantedPicture> wanted);

/// The layers whose pictures are coarser than 1/`factor` of their size.
std::vector<ImageLayer*> layersCoarserThan(const EditorContext& context, int factor);

/// Shows each picture at 1/`factor` of its size; the finest one is kept behind it.
Task<> showPicturesAt(EditorSession& session, int factor);

}  // namespace quillo
