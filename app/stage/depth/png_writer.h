#pragma once

#include <span>

#include <QByteArray>

namespace quillo {

/// A PNG file with these pixels: straight RGBA, rows from top to bottom. Colours stay where nothing can be seen, as
/// pictures need whose alpha is no opacity. Throws std::invalid_argument when there are too few bytes.
QByteArray writePngChunks(std::span<const uchar> rgba, int width, int height);

}  // namespace quillo
