#pragma once

#include <vector>

#include <Qt>

#include "app/base/change_notifier.h"

namespace quillo {

/// A line across the canvas, to line things up by. Not saved.
struct CanvasGuide {
    Qt::Orientation orientation = Qt::Horizontal;
    double position = 0;  // y of a level one, x of an upright one, in the document

    friend bool operator==(const CanvasGuide&, const CanvasGuide&) = default;
};

/// `document.part<CanvasGuides>()`
struct CanvasGuides {
    ValueNotifier<std::vector<CanvasGuide>> lines;
};

}  // namespace quillo
