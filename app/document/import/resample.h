#pragma once

#include <QByteArray>
#include <QRectF>
#include <QSize>

namespace quillo {

/// Samples a part of an RGBA picture at another size, bilinearly at the pixels' centres. `part` is given in
/// shares of the picture's size; what lies outside repeats its edge. Throws std::invalid_argument for an empty
/// picture, or one with too few bytes.
QByteArray resampleBilinear(QByteArrayView rgba, QSize size, QSize wanted, const QRectF& part);

}  // namespace quillo
