/*
 * Declares, with the same macro as the layer enumerations, the named choices of look, size,
 * density, tone and direction, so that code passes a checked member instead of a bare number or
 * text.
 */
#pragma once

// The variants of the app's own controls.

#include "app/base/enum_names.h"

namespace quillo {

QUILLO_ENUM(KButtonVariant, primary, subtle, danger, warning)
QUILLO_ENUM(KCardVariant, headed, standalone, outline)
QUILLO_ENUM(KRegionVariant, canvas, card, transparency)
QUILLO_ENUM(KSegmentedVariant, bar, outlined, panelRow)
QUILLO_ENUM(KIconSize, small, regular, large)
QUILLO_ENUM(KRowDensity, compact, regular, spacious)
QUILLO_ENUM(KRowActionTone, normal, danger)
QUILLO_ENUM(KTablePresentation, list, table)
QUILLO_ENUM(KChoiceMark, square, ring)
QUILLO_ENUM(KArrowDirection, up, left, right, down)

}  // namespace quillo
