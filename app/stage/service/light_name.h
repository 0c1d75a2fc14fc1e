#pragma once

#include <QString>

#include "app/base/stage_enums.h"

namespace quillo {

/// As the artist reads it.
QString lightName(LightRole role);

}  // namespace quillo
