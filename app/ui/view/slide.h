#pragma once

class QAbstractScrollArea;

namespace quillo {

/// Scrolls sideways by half of what is in sight, as far as there is more, and slowly enough for the eye to follow.
void slideByHalf(QAbstractScrollArea& area, bool right);

}  // namespace quillo
