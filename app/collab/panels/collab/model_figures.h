#pragma once

#include <QString>

namespace quillo {

class StageItem;

/// What a lent model has and shows, for who wonders why it isn't seen: layers, meshes, where it draws.
QString modelFigures(const StageItem& item);

}  // namespace quillo
