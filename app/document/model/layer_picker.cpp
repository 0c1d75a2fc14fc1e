/*
 * Turns a document point into a layer id. layersAt() walks the tree depth-first in list order and
 * gathers the visible layers that are hit; cycle() filters that list, chooses an index and keeps
 * the whole pick in last_. The next cycle() reads last_ to tell a repeated click from a first one.
 */
#include "app/document/model/layer_picker.h"

#include <algorithm>

#include <QLineF>
#include <QPainterPath>

#include "app/document/model/document_state.h"
#include "app/document/model/layer_outline.h"

namespace quillo {

namespace {

constexpr double kBoxMargin = 4;       // document pixels
constexpr double kRepeatDistance = 12;  // pixels on the screen
constexpr qint64 kRepeatTime = 1000;   // milliseconds

// Brings an index back into 0..count-1, negative ones too: -1 with 3 gives (-1 + 3) % 3 = 2. The
// count must not be 0.
int wrapped(int index, int count) { return (index % count + count) % count; }

}  // namespace

std::vector<int> LayerPicker::layersAt(QPointF point) const {
    std::vector<int> found;
    if (const LayerDocument* tree = document_.layers.document()) collectAt(point, tree->rootLayers, found);
    return found;
}

void LayerPicker::collectAt(QPointF point, const LayerList& layers, std::vector<int>& found) const {
    for (const auto& layer : layers) {
        if (!document_.layers.looks().flagOf(layer->id, layer->isVisible).value()) continue;
        if (const auto* group = layerAs<GroupLayer>(layer.get())) {
            collectAt(point, group->children, found);
            continue;
        }
        const auto* image = layerAs<ImageLayer>(layer.get());
        if ((!image || image->hasPixelData) && isHit(*layer, point)) found.push_back(layer->id);
    }
}

bool LayerPicker::isHit(const LayerNode& layer, QPointF point) const {
    const QPointF offset = document_.layers.looks().offsetOf(layer.id).value();
    // The outline comes without the live offset, so the point is moved back instead; the box below
    // already has the offset in it.
    if (const QPainterPath* outline = layer.outline()) return outline->contains(point - offset);

    const auto mesh = document_.meshes.of(layer.id);
    if (!mesh) return false;  // nothing of it is drawn
    const QRectF box = outlineBounds(layer, offset, QRectF(0, 0, mesh->width(), mesh->height()))
                           .adjusted(-kBoxMargin, -kBoxMargin, kBoxMargin, kBoxMargin);
    return point.x() >= box.left() && point.x() < box.right() && point.y() >= box.top() && point.y() < box.bottom();
}

std::optional<int> LayerPicker::cycle(QPointF point, double zoom, qint64 now, int step) {
    // The distance limit is on the screen: at a zoom of 2 it is 12 / 2 = 6 document pixels. Each
    // call renews place and time, so a series may last longer than a second.
    const bool isRepeat = last_ && !last_->candidates.empty() && now - last_->time < kRepeatTime &&
                          QLineF(last_->point, point).length() < kRepeatDistance / zoom;
    Pick pick{.candidates = layersAt(point), .point = point, .time = now};
    if (canBePicked_) std::erase_if(pick.candidates, [this](int layer) { return !canBePicked_(layer); });
    const int count = int(pick.candidates.size());
    if (count > 0) {
        const auto& ids = pick.candidates;
        const std::optional<int> selected = document_.selection.firstId();
        const int selectedAt = selected ? int(std::find(ids.begin(), ids.end(), *selected) - ids.begin()) : count;
        if (isRepeat) {
            // The layers here may have changed since, so the old index is wrapped by the present
            // count.
            pick.index = wrapped(last_->index + step, count);
        } else if (selectedAt == count) {
            pick.index = step < 0 ? count - 1 : 0;
        } else {
            // A first click forward keeps the selected layer; backwards it moves on at once, from
            // 0 of 3 to 2.
            pick.index = step < 0 ? wrapped(selectedAt + step, count) : selectedAt;
        }
    }
    last_ = std::move(pick);
    return count > 0 ? std::optional(last_->candidates[std::size_t(last_->index)]) : std::nullopt;
}

}  // namespace quillo
