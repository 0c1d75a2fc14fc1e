#pragma once

#include <QImage>

namespace quillo {

/// Averages squares of 2^level pixels, of which the last in a row or column may be cut by the picture's edge.
/// Takes and gives 8 bits for each of four channels.
QImage reducePicture(const QImage& picture, int level);

}  // namespace quillo
