#pragma once

#include "app/ui/kit/segmented.h"
#include "app/ui/view/boxes.h"

namespace quillo {

/// Actions, and at their right other controls, in one row below a line. Each control takes the room of two shares, the
/// actions that of one.
View actionGroup(std::vector<KStripAction> actions, std::vector<View> others);
template <class... Others>
View actionGroup(std::vector<KStripAction> actions, Others... others) {
    std::vector<View> list;
    (list.push_back(std::move(others)), ...);
    return actionGroup(std::move(actions), std::move(list));
}

/// Which edges of a group have a line.
struct GroupEdges {
    bool top = false;
    bool bottom = false;
    bool sides = false;
};

/// Controls in one row with lines around them, as strips and fields stand together.
View edgedGroup(GroupEdges edges, Views children);

struct GroupCellStyle {
    bool expand = false;
    double width = -1;  // its own when left out
    bool centre = false;
    bool divider = false;  // a line at its right
};

/// What stands in a row group but brings no frame of its own: a text, an icon, a small button.
View groupCell(GroupCellStyle style, Views children);

/// A box within a panel, set off by its frame.
View insetBox(Views children);

}  // namespace quillo
