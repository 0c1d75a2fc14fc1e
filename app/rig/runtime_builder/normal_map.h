#pragma once

#include <QByteArray>
#include <QImage>
#include <QRectF>
#include <QSize>

namespace quillo {

/// The part of a picture under `area`, in shares of the picture's size, as RGBA of that many pixels. Beyond its
/// edges the picture goes on with its last pixels. Throws std::invalid_argument for a picture without pixels.
QByteArray resampleBilinear(const QImage& picture, const QRectF& area, QSize size);

/// Normals scaled by their depth, as runtime files have them.
QImage scaledNormals(const QImage& baked);

/// Makes every normal face the viewer, unscaled; depth stays.
void flattenNormals(QByteArray& normalMap);

}  // namespace quillo
