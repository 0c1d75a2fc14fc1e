#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace Vantor::Core {

// What one sample says of one layer.
struct LayerCell {
    std::int32_t layer;
    std::int32_t sample;
    float value;

    friend bool operator==(const LayerCell&, const LayerCell&) = default;
};

// Calls `visit` with the cells of one layer after the other. They lie by layer.
template <class Visit>
void forEachLayer(std::span<const LayerCell> cells, Visit visit) {
    for (std::size_t begin = 0, end = 0; begin < cells.size(); begin = end) {
        while (end < cells.size() && cells[end].layer == cells[begin].layer) ++end;
        visit(cells.subspan(begin, end - begin));
    }
}

}  // namespace Vantor::Core
