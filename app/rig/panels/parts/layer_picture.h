#pragma once

#include <QPixmap>

namespace quillo {

struct EditorContext;

/// A layer's pixels, small enough for a row; null while they are being loaded. The panel watches the session's images.
QPixmap layerPicture(EditorContext& session, int layer);

}  // namespace quillo
