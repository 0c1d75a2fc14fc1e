#pragma once

#include <QImage>

#include "app/l10n/document_messages.h"

namespace quillo {

/// Reads the first frame of a picture as premultiplied RGBA. Throws std::runtime_error with a text for the
/// artist when it can't be read or is too large for a graphics card; `name` is what the layer is called.
QImage decodeImageFile(const QString& path, const QString& name, DocumentMessages messages);

}  // namespace quillo
